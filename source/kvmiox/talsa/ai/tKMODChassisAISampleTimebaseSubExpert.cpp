#include "kvmiox/talsa/ai/tKMODChassisAISampleTimebaseSubExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

using tSubExpert = tKMODChassisAISampleTimebaseSubExpert;

constexpr tRouteRow timebaseRoute{.deferred = true,
                                  .source = chosenBy(attributes::sampleClockTimebaseSource),
                                  .polarity = invertedIfFalling(attributes::sampleClockTimebaseActiveEdge),
                                  .refusesIdenticalTerminals = true};

}

void tSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                            nKVMRX100::tDeferredRoutingSettings& deferredRoutes, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &map;
    map.addAttributes(listOf(&activeEdge, &rate, &source, &dsaRate, &dsaSource, &exportTerminals, &chosenRate,
                             &chosenSource, &terminal, &multiTaskRate, &multiTaskSource),
                      status);
    terminal.setAllValues(tCaseInsensitiveWString(terminalNames::aiTimebase), status);
    multiTaskRate.setAllValues(0, status);
    multiTaskSource.setAllValues({}, status);
    chosenRate.setAllValues(0, status);
    chosenSource.setAllValues({}, status);

    const nKVMRX100::tTimebaseCaps& caps = *context.product->timebaseCaps;
    _rates.clear();
    for (const uint32_t divisor : caps.divisors) _rates.append(caps.baseRate / divisor);
    checkAllocation(_rates, status);
    std::ranges::sort(_rates);
    resetCandidates();

    _route.initialize(context, timebaseRoute, &map, status);
    _route.setCollector(deferredRoutes);
}

void tSubExpert::setSegment(uint32_t segment, tStatus2& status)
{
    if (status.isError()) return;
    _segment = segment;
    _route.setSegment(segment);
}

void tSubExpert::setBothSegments(bool both, tStatus2& status)
{
    if (!status.isError()) _route.setCrossSegmentRouting(both);
}

bool tSubExpert::isChosenByExpert() const
{
    return chosenRate.state == attributeState::setByExpert && chosenSource.state == attributeState::setByExpert;
}

bool tSubExpert::isChosenForSeveralTasks() const
{
    return isSet(multiTaskRate) && isSet(multiTaskSource);
}

const tCaseInsensitiveWString& tSubExpert::selectionOf(const tTextAttribute& ofPair) const
{
    return (isChosenForSeveralTasks() ? multiTaskSource : ofPair).userDesiredValue;
}

f64k tSubExpert::requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair,
                               tStatus2& status) const
{
    if (status.isError()) return {};
    if (isChosenForSeveralTasks()) return multiTaskRate.userDesiredValue;
    if (isSet(rateOfPair)) return rateOfPair.userDesiredValue;
    return rateOf(sourceOfPair.userDesiredValue, status);
}

f64k tSubExpert::rateOf(const tCaseInsensitiveWString& name, tStatus2& status) const
{
    if (isOnboardClock(name)) return {};
    return tTerminalNameBuilder(*_context, _segment).findTimebaseRateByName(name, status);
}

void tSubExpert::resetCandidates()
{
    _candidates = _rates;
}

void tSubExpert::narrowCandidates(f64k dividedRate, const nKVMRX100::tCountLimits& divisors, tStatus2& status)
{
    if (status.isError() || !dividedRate.isSet() || _candidates.empty()) return;
    const double wanted = dividedRate.getValue(status);
    if (wanted < _candidates.front() / divisors.most)
        _candidates = _candidates.first(1);
    else if (wanted > _candidates.back() / divisors.least)
        _candidates = _candidates.last(1);
    else
    {
        const auto fastest = std::find_if(_candidates.rbegin(), _candidates.rend(), [&](double candidate) {
            return candidate / divisors.most <= wanted && wanted <= candidate / divisors.least;
        });
        if (fastest != _candidates.rend()) _candidates = {_candidates.begin(), fastest.base()};
    }
}

tSubExpert::tTimebase tSubExpert::onboardTimebase(f64k ofRate, tStatus2& status) const
{
    tCaseInsensitiveWString name(findTimebaseNameByRate(ofRate, *_context->product, status));
    const f64k exactRate = rateOf(name, status);
    return {std::move(name), exactRate};
}

tSubExpert::tTimebase tSubExpert::fastestCandidate(tStatus2& status) const
{
    if (_candidates.empty()) report(status, statuses::internalFault);
    return status.isError() ? tTimebase() : onboardTimebase(_candidates.back(), status);
}

tSubExpert::tTimebase tSubExpert::choose(tStatus2& status)
{
    const tCaseInsensitiveWString& wanted = source.userDesiredValue;
    const bool namesSource = isSet(source) && !isOnboardClock(wanted);
    const f64k told = isSet(rate) ? rate.userDesiredValue : f64k();
    if (!namesSource && !told.isSet()) return fastestCandidate(status);

    const f64k named = namesSource ? rateOf(wanted, status) : f64k();
    if (namesSource && !named.isSet()) return {wanted, told};

    tTimebase own = onboardTimebase(namesSource ? named : told, status);
    if (told.isSet() && (!own.rate.isSet() || tTolerantDouble{own.rate.getValue(status)} != rate.userDesiredValue))
        withSetting(report(status, statuses::timebaseMismatch), source.getID(), wanted)
            .setting(rate.getID(), rate.userDesiredValue);
    return own;
}

void tSubExpert::verify(tStatus2& status)
{
    if (status.isError()) return;
    if (isChosenByExpert())
        takeAsGiven(chosenRate, chosenSource, status);
    else if (isChosenForSeveralTasks())
        takeAsGiven(multiTaskRate, multiTaskSource, status);
    else
        take(choose(status), status);
}

void tSubExpert::takeAsGiven(const tDoubleAttribute& givenRate, const tTextAttribute& givenSource, tStatus2& status)
{
    rate.setValueIfChanged(givenRate.userDesiredValue, status);
    source.setValueIfChanged(givenSource.userDesiredValue, status);
    terminal.setValueIfChanged(givenSource.userDesiredValue, status);
    _rateIsKnown = true;
}

void tSubExpert::take(const tTimebase& timebase, tStatus2& status)
{
    if (checkAllocation(timebase.source, status) && timebase.source.empty()) report(status, statuses::internalFault);
    const tCaseInsensitiveWString name = fullTerminalName(*_context, _context->chassis, timebase.source, status);
    if (status.isError()) return;
    _rateIsKnown = timebase.rate.isSet();
    rate.setValueIfChanged(_rateIsKnown ? timebase.rate.getValue(status) : 0, status);
    source.setValueIfChanged(name, status);
    terminal.setValueIfChanged(fullTerminalName(*_context, _context->chassis, engineTerminal(status), status), status);
}

f64k tSubExpert::getCoercedRate(tStatus2& status)
{
    return _rateIsKnown && !status.isError() ? rate.getValue(status) : f64k();
}

tWideView tSubExpert::engineTerminal(tStatus2& status) const
{
    const auto engine = desiredValueOfAttribute<uint32_t>(*_attributes, attributes::timingEngineInUse, status);
    return inputEngineTerminal(tEngineSignal::sampleClockTimebase, _context->chassisCaps().engineScheme, engine,
                               status);
}

void tSubExpert::commit(bool sampleClockIsExternal, tStatus2& status)
{
    tCaseInsensitiveWString from = source.getValue(status);
    if (!checkAllocation(from, status)) return;
    if (sampleClockIsExternal)
    {
        // The engine still counts its delays in ticks of a timebase.
        const tTimebase own = fastestCandidate(status);
        from = fullTerminalName(*_context, _context->chassis, own.source, status);
        if (!isChosenByExpert()) take(own, status);
    }

    tCaseInsensitiveWString to(engineTerminal(status));
    adjustTimebaseTerminal(from, to, *_context, readSyncRole(*_attributes, status) != values::syncRole::none, status);
    _route.compile(from, to, status);
}

void tSubExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    _route.addCommitControlOperations(list, status);
}

void tSubExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _route.addUncommitControlOperations(list, status);
}

}
