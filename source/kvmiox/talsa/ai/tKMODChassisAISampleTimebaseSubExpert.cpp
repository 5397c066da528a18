/*
 * Settles which of several competing rate and source pairs becomes the timebase of the task.
 * Initialization registers the pairs in the attribute map, verification copies a given pair into
 * the task's own attributes or leaves the search to the base class, and commit compiles the route.
 * The same precedence helpers serve the getters, so a pair counts only when both its halves are
 * set.
 */
#include "kvmiox/talsa/ai/tKMODChassisAISampleTimebaseSubExpert.h"

#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/values.h"

namespace nKVMEX100
{

void tKMODChassisAISampleTimebaseSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                                       nKVMRX100::tDeferredRoutingSettings& deferredRoutes,
                                                       tStatus2& status)
{
    tInputSampleTimebase::initialize(context, map, deferredRoutes, status);
    map.addAttributes(listOf(&dsaRate, &dsaSource, &chosenRate, &chosenSource, &multiTaskRate, &multiTaskSource),
                      status);
    multiTaskRate.setAllValues(0, status);
    multiTaskSource.setAllValues({}, status);
    chosenRate.setAllValues(0, status);
    chosenSource.setAllValues({}, status);
}

// A rate without a source, or the reverse, doesn't count, and verify then goes on to the next
// pair.
bool tKMODChassisAISampleTimebaseSubExpert::isChosenByExpert() const
{
    return chosenRate.state == attributeState::setByExpert && chosenSource.state == attributeState::setByExpert;
}

bool tKMODChassisAISampleTimebaseSubExpert::isChosenForSeveralTasks() const
{
    return isSet(multiTaskRate) && isSet(multiTaskSource);
}

// The pair for several tasks replaces whichever pair the caller names, so both source getters then
// give the same answer.
const tCaseInsensitiveWString& tKMODChassisAISampleTimebaseSubExpert::selectionOf(const tTextAttribute& ofPair) const
{
    return (isChosenForSeveralTasks() ? multiTaskSource : ofPair).userDesiredValue;
}

f64k tKMODChassisAISampleTimebaseSubExpert::requestedRate(const tDoubleAttribute& rateOfPair,
                                                          const tTextAttribute& sourceOfPair, tStatus2& status) const
{
    if (!status.isError() && isChosenForSeveralTasks()) return multiTaskRate.userDesiredValue;
    return _requestedRate(rateOfPair, sourceOfPair, status);
}

void tKMODChassisAISampleTimebaseSubExpert::verify(tStatus2& status)
{
    if (status.isError()) return;
    if (isChosenByExpert())
        takeAsGiven(chosenRate, chosenSource, status);
    else if (isChosenForSeveralTasks())
        takeAsGiven(multiTaskRate, multiTaskSource, status);
    else
        tInputSampleTimebase::verify(status);
}

// A given pair skips the base class's search, so the terminal is simply the source, and the rate
// is marked as known here.
void tKMODChassisAISampleTimebaseSubExpert::takeAsGiven(const tDoubleAttribute& givenRate,
                                                        const tTextAttribute& givenSource, tStatus2& status)
{
    rate.setValueIfChanged(givenRate.userDesiredValue, status);
    source.setValueIfChanged(givenSource.userDesiredValue, status);
    terminal.setValueIfChanged(givenSource.userDesiredValue, status);
    _rateIsKnown = true;
}

void tKMODChassisAISampleTimebaseSubExpert::commit(bool sampleClockIsExternal, tStatus2& status)
{
    // An external clock needs no timebase, but the engine gets the fastest for its delays, and the user reads that
    // back.
    if (sampleClockIsExternal && !isChosenByExpert()) _take(_fastestCandidate(status), status);
    // Comes last because the step above may have replaced the timebase that is to be routed.
    _compileRoute(sampleClockIsExternal, readSyncRole(*_attributes, status) != values::syncRole::none, status);
}

}
