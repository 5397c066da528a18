/*
 * Combines the sample clock, its timebase, the start and pause triggers and the filter lines of
 * one engine side. _initialize hands out three route collectors, which _clearRoutes empties,
 * _addDeferredRoutes turns into commands and _withdrawRoutes uncommits. A timebase is chosen by
 * narrowing the product's divisors, first by the sample period, then by the start delay.
 */
#include "kvmiox/talsa/tTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/settingReports.h"

using nKVMRX100::tCountLimits;

namespace nKVMEX100
{
namespace
{

const tRegistration<tTimingExpert> registration{"nKVMEX100::tTimingExpert"};

}

// Narrows an ascending list of divisors to those whose timebase makes the rate when divided again
// by `least` to `most`. Take a base rate of 1000000, divisors 1, 10 and 100, and limits 2 and 100:
// a rate of 3000 fits 10 (1000 to 50000) and 100 (100 to 5000), so these two are left. A rate of
// 50 gives just 100, one of 600000 just 1. An unset rate, or one in a gap between the ranges,
// gives the whole list, so the result is empty only for an empty list.
std::span<const uint32_t> selectDivisorRange(std::span<const uint32_t> divisors, double baseRate, f64k rate,
                                             double least, double most, tStatus2& status)
{
    if (!rate.isSet() || divisors.empty()) return divisors;
    const tTolerantDouble wanted{rate.getValue(status)};
    if (wanted < baseRate / (divisors.back() * most)) return divisors.last(1);
    if (wanted > baseRate / (divisors.front() * least)) return divisors.first(1);

    // The slowest sample clock of a timebase is divided by `most`, the fastest by `least`.
    const auto reaches = [&](uint32_t divisor) {
        return wanted >= baseRate / (divisor * most) && wanted <= baseRate / (divisor * least);
    };
    const auto first = std::find_if(divisors.begin(), divisors.end(), reaches);
    if (first == divisors.end()) return divisors;
    // The search from the back finds the last divisor that reaches the rate, and base() points
    // just behind it, as the end of a span requires.
    return {first, std::find_if(divisors.rbegin(), divisors.rend(), reaches).base()};
}

tTimingExpert::tTimingExpert(tEngineSide side, uint32_t engineOfChassis, const tReportPlace& unknownTimestamp,
                             const tFixedFreqTimebaseSubExpert::tConflictPlaces& timebaseConflicts)
    : tChassisTimingExpert(side, unknownTimestamp), _engineOfChassis(engineOfChassis), _timebase(timebaseConflicts)
{}

void tTimingExpert::_initialize(const tExpertContext& context, tAttributeHash hash, uint32_t controllerID,
                                tStatus2& status)
{
    tChassisTimingExpert::_initialize(context, hash, controllerID, status);
    _attributes.addAttributes(listOf(&timingType, &acquisitionType, &samplesPerChannel, &_rate, &_maximumRate,
                                     &_divisor, &_clockTerminal, &_timebaseTerminal,
                                     context.numbersEngines() ? &_requestedEngine : nullptr),
                              status);
    _attributes.addAttributes(_clockFilter.attributeList(), status);
    bindDeferredRoutes(_clockRoutes, context, _engineEnd, _engineEnd, status);
    _filterLines.initialize(context, controllerID, _side == tEngineSide::input, status);

    // Until an engine is selected, the terminals have the names that they have on a chassis.
    const auto terminalOf = _side == tEngineSide::input ? inputEngineTerminal : outputEngineTerminal;
    const auto named = [&](tEngineSignal signal) {
        return terminalOf(signal, chassisKind::chassis, _engineOfChassis, status);
    };
    // The collector given to a sub-expert decides its turn in _addDeferredRoutes: the timebase
    // fills _clockRoutes, the start trigger _startRoutes, and the clock, its export and the pause
    // trigger share _triggerRoutes.
    _timebase.initialize(context, _attributes, _clockRoutes.settings, status);
    _timebaseTerminal.setAllValues(_qualified(named(tEngineSignal::sampleClockTimebase), status), status);
    _clock.initialize(context, _attributes, &_triggerRoutes.settings, status);
    _clockTerminal.setAllValues(_qualified(named(tEngineSignal::sampleClock), status), status);
    _clockFilter.initialize(_filterLines, status);
    _clockExport.initialize(context, _attributes, &_triggerRoutes.settings, status);
    _startTrigger.initialize(context, _attributes, named(tEngineSignal::startTrigger), _startRoutes.settings,
                             _filterLines, status);
    _pauseTrigger.initialize(context, _attributes, named(tEngineSignal::pauseTrigger), _triggerRoutes.settings,
                             _filterLines, status);
}

void tTimingExpert::setSegment(uint8_t segment, bool bothSegments, tStatus2& status)
{
    _setSegment(segment, status);
    // On an error the parts below all keep their former segment, instead of some being moved and
    // others not.
    if (status.isError()) return;
    _filterLines.setSegment(segment);
    _bothSegments = bothSegments;
    _timebase.setSegment(segment, bothSegments);
    for (tRoute* route : std::initializer_list<tRoute*>{&_clock, &_clockExport})
    {
        route->setSegment(segment);
        route->setCrossSegmentRouting(bothSegments);
    }
    _startTrigger.setSegment(segment, bothSegments);
    _pauseTrigger.setSegment(segment, bothSegments);
}

void tTimingExpert::_refuseSinglePointOnDemand(const tReportPlace& place, tStatus2& status)
{
    if (isOnDemand() && isSinglePoint())
        withSetting(report(status, statuses::singlePointOnDemand, place.path, place.line), timingType.getID(),
                    timingType.currentValue)
            .setting(acquisitionType.getID(), acquisitionType.currentValue);
}

void tTimingExpert::_takeEngine(uint32_t engineOfController, tStatus2& status)
{
    _requestedEngine.setValueIfChanged(engineOfController, status);
    _engine.set(attributeState::setByExpert, engineOfController, status);
}

void tTimingExpert::_aimStartTrigger(tStatus2& status)
{
    // The ID comes from _sourceControllerID and not from _engineEnd, which lends just its kind.
    _startTrigger.setEngineTerminal(_engineTerminal(tEngineSignal::startTrigger, status),
                                    {_sourceControllerID.userDesiredValue, _engineEnd.kind}, status);
}

void tTimingExpert::_clearRoutes(tStatus2& status)
{
    for (tDeferredRoutes* routes : {&_clockRoutes, &_triggerRoutes, &_startRoutes}) routes->settings.clear(status);
    _filterLines.clearAttachments(status);
}

double tTimingExpert::_slowestRate(uint32_t mostTicks) const
{
    const nKVMRX100::tTimebaseCaps& timebases = *_context->product->timebaseCaps;
    // The last divisor has to be the largest. With a base rate of 1000000, a last divisor of 100
    // and 300 ticks this makes 33.3 and answers 33.
    return std::floor(timebases.baseRate / timebases.divisors.back() / mostTicks);
}

bool tTimingExpert::_sourceIsEngineTimebase(tStatus2& status) const
{
    return _names().isEngineTimebase(_clock.source.currentValue, _side, _engineOfChassis, status);
}

uint32_t tTimingExpert::_fastestTimebase(f64k rate, tCountLimits periodTicks, double leastDelayTicks, tStatus2& status)
{
    const nKVMRX100::tTimebaseCaps& timebases = *_context->product->timebaseCaps;
    // First comes the sample period, then, among the timebases that are left, the start delay.
    const auto forPeriod =
        selectDivisorRange(timebases.divisors, timebases.baseRate, rate, periodTicks.least, periodTicks.most, status);
    // The delay is matched within what the period has left, so it can't bring back a timebase that
    // was ruled out. If 10 and 100 are left at a base rate of 1000000, a delay rate of 200 with
    // limits 2 and 100 picks 100, and an unset one picks 10, the faster. The product needs at
    // least one divisor for front() to answer.
    const f64k delayRate = _startTrigger.getDelayRate(rate, status);
    return selectDivisorRange(forPeriod, timebases.baseRate, delayRate, leastDelayTicks, periodTicks.most, status)
        .front();
}

void tTimingExpert::_withdrawRoutes(tStatus2& status)
{
    for (tDeferredRoutes* routes : {&_clockRoutes, &_triggerRoutes, &_startRoutes}) routes->uncommit(status);
}

void tTimingExpert::_specifyTriggerFilters(tStatus2& status)
{
    _startTrigger.buildFilterLineSpecification(status);
    _pauseTrigger.buildFilterLineSpecification(status);
}

// The specifications have to be in place before the lines are compiled. Without an engine the
// lines are released, but compile and commit still follow, so that the release is handed on as
// well.
void tTimingExpert::_compileFilters(tStatus2& status)
{
    if (status.isError() || !_filterLines.isPresent()) return;
    if (_usesEngine)
    {
        _specifyTriggerFilters(status);
        _clockFilter.specifyForEngine(_clock.source, _clock.getDestination(), status);
    }
    else
        _filterLines.releaseAll(status);
    _filterLines.compile(status);
    _filterLines.commitAttachments(status);
}

void tTimingExpert::_addDeferredRoutes(tStep step, tControlList& list, tStatus2& status) const
{
    // The order of these arguments sets the turns: the start trigger's routes stand first and the
    // clock's last.
    addInTurn(step, list, status, _startRoutes, _triggerRoutes, _clockRoutes);
}

}
