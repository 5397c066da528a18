/*
 * Chooses the timebase from which the sample clock is divided, and routes it to the timing engine.
 * initialize lists the rates that the chassis offers, and narrowing cuts that list down to those
 * from which a wanted rate can be divided. verify then settles on a timebase and writes it into
 * the attributes, from which the coerced rate and the route are later taken, so it has to come
 * before a commit. Narrowing never brings a candidate back, so a fresh round starts with
 * resetCandidates.
 */
#include "kvmiox/talsa/input/tInputSampleTimebase.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{
namespace
{

constexpr tRouteRow timebaseRoute{.deferred = true,
                                  .source = chosenBy(attributes::sampleClockTimebaseSource),
                                  .polarity = invertedIfFalling(attributes::sampleClockTimebaseActiveEdge),
                                  .refusesIdenticalTerminals = true};

}

void tInputSampleTimebase::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                      nKVMRX100::tDeferredRoutingSettings& deferredRoutes, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &map;
    map.addAttributes(listOf(&activeEdge, &rate, &source, &exportTerminals, &terminal), status);
    terminal.setAllValues(tCaseInsensitiveWString(terminalNames::aiTimebase), status);

    const nKVMRX100::tTimebaseCaps& caps = *context.product->timebaseCaps;
    // A base rate of 80 MHz with the divisors 1, 4 and 800 gives 80 MHz, 20 MHz and 100 kHz.
    // Narrowing and _fastestCandidate rely on the sorting below, as they take the front for the
    // slowest and the back for the fastest.
    for (const uint32_t divisor : caps.divisors) _rates.append(caps.baseRate / divisor);
    checkAllocation(_rates, status);
    std::ranges::sort(_rates);
    // _candidates is a view into _rates, so it is set once the list is complete and sorted.
    // Appending to _rates later could leave it dangling.
    resetCandidates();

    _route.initialize(context, timebaseRoute, &map, status);
    _route.setCollector(deferredRoutes);
}

f64k tInputSampleTimebase::_requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair,
                                          tStatus2& status) const
{
    if (status.isError()) return {};
    // A rate that was told takes precedence over the one that the name of the source implies.
    return isSet(rateOfPair) ? rateOfPair.userDesiredValue : rateOf(sourceOfPair.userDesiredValue, status);
}

void tInputSampleTimebase::setSegment(uint32_t segment, bool bothSegments)
{
    _segment = segment;
    _route.setSegment(segment);
    _route.setCrossSegmentRouting(bothSegments);
}

f64k tInputSampleTimebase::rateOf(const tCaseInsensitiveWString& name, tStatus2& status) const
{
    // The onboard clock names no particular timebase, so it has no rate here, and choose treats it
    // like a source that wasn't set.
    if (isOnboardClock(name)) return {};
    return tTerminalNameBuilder(*_context, _segment).findTimebaseRateByName(name, status);
}

void tInputSampleTimebase::resetCandidates()
{
    _candidates = _rates;
}

void tInputSampleTimebase::narrowCandidates(f64k dividedRate, const nKVMRX100::tCountLimits& divisors, tStatus2& status)
{
    if (status.isError() || !dividedRate.isSet() || _candidates.empty()) return;
    const double wanted = dividedRate.getValue(status);
    // A rate out of reach leaves the candidate that comes nearest to it.
    if (wanted < _candidates.front() / divisors.most)
        _candidates = _candidates.first(1);
    else if (wanted > _candidates.back() / divisors.least)
        _candidates = _candidates.last(1);
    else
    {
        // With divisors from 2 to 1000 and a wanted rate of 50 kHz, a candidate has to lie between
        // 100 kHz and 50 MHz. Of 100 kHz, 20 MHz and 80 MHz, the last is dropped.
        const auto fits = [&](double candidate) {
            return candidate / divisors.most <= wanted && wanted <= candidate / divisors.least;
        };
        const auto fastest = std::find_if(_candidates.rbegin(), _candidates.rend(), fits);
        // The rate may fall into a gap between two candidates, which leaves the list as it was.
        // With 100 kHz and 80 MHz and the same divisors, 60 kHz is too fast for the one, which
        // reaches 50 kHz, and too slow for the other, which starts at 80 kHz.
        if (fastest == _candidates.rend()) return;
        const auto slowest = _keepsSlowCandidates() ? _candidates.begin() : std::ranges::find_if(_candidates, fits);
        // In a sorted list the fitting candidates are neighbours, so two ends describe them. The
        // base of the reverse iterator points just past the fastest one, which is the open end
        // that the span needs.
        _candidates = {slowest, fastest.base()};
    }
}

tInputSampleTimebase::tTimebase tInputSampleTimebase::onboardTimebase(f64k ofRate, tStatus2& status) const
{
    tCaseInsensitiveWString name(findTimebaseNameByRate(ofRate, *_context->product, status));
    // Looking the rate up again by the name gives the timebase's own rate instead of the number
    // that was passed in.
    const f64k exactRate = rateOf(name, status);
    return {std::move(name), exactRate};
}

tInputSampleTimebase::tTimebase tInputSampleTimebase::_fastestCandidate(tStatus2& status) const
{
    // Reported before back() is reached, since that is undefined for an empty span.
    if (_candidates.empty()) report(status, statuses::internalFault);
    return status.isError() ? tTimebase() : onboardTimebase(_candidates.back(), status);
}

tInputSampleTimebase::tTimebase tInputSampleTimebase::choose(tStatus2& status)
{
    // The user may name a source, tell a rate, or do both, and then they have to agree. A source that the chassis
    // doesn't know is external, and only the user can tell its rate.
    const tCaseInsensitiveWString& wanted = source.userDesiredValue;
    const bool namesSource = isSet(source) && !isOnboardClock(wanted);
    const f64k told = isSet(rate) ? rate.userDesiredValue : f64k();
    if (!namesSource && !told.isSet()) return _fastestCandidate(status);

    const f64k named = namesSource ? rateOf(wanted, status) : f64k();
    // An external source keeps the rate that the user told, or an unknown one if none was told.
    if (namesSource && !named.isSet()) return {wanted, told};

    tTimebase own = onboardTimebase(namesSource ? named : told, status);
    // The comparison allows for rounding. A source of 20 MHz together with a told rate of 10 MHz
    // is refused, and so is a told rate for which no timebase with a known rate is found.
    if (told.isSet() && (!own.rate.isSet() || tTolerantDouble{own.rate.getValue(status)} != rate.userDesiredValue))
        withSetting(report(status, statuses::timebaseMismatch), source.getID(), wanted)
            .setting(rate.getID(), rate.userDesiredValue);
    return own;
}

void tInputSampleTimebase::verify(tStatus2& status)
{
    if (!status.isError()) _take(choose(status), status);
}

void tInputSampleTimebase::_take(const tTimebase& timebase, tStatus2& status)
{
    // An empty name counts as a fault only if the allocation succeeded, so that a lack of memory
    // is reported as such.
    if (checkAllocation(timebase.source, status) && timebase.source.empty()) report(status, statuses::internalFault);
    const tCaseInsensitiveWString name = fullTerminalName(*_context, _context->chassis, timebase.source, status);
    if (status.isError()) return;
    _rateIsKnown = timebase.rate.isSet();
    // An unknown rate reads back as 0. getCoercedRate goes by _rateIsKnown, so that 0 is never
    // taken for a rate.
    rate.setValueIfChanged(_rateIsKnown ? timebase.rate.getValue(status) : 0, status);
    source.setValueIfChanged(name, status);
    terminal.setValueIfChanged(fullTerminalName(*_context, _context->chassis, engineTerminal(status), status), status);
}

f64k tInputSampleTimebase::getCoercedRate(tStatus2& status)
{
    return _rateIsKnown && !status.isError() ? rate.getValue(status) : f64k();
}

tWideView tInputSampleTimebase::engineTerminal(tStatus2& status) const
{
    const auto engine = desiredValueOfAttribute<uint32_t>(*_attributes, attributes::timingEngineInUse, status);
    return inputEngineTerminal(tEngineSignal::sampleClockTimebase, _context->chassisCaps().engineScheme, engine,
                               status);
}

void tInputSampleTimebase::_compileRoute(bool sampleClockIsExternal, bool isShared, tStatus2& status)
{
    // This is a copy, so source still shows the timebase that verify took, even where another one
    // is routed below.
    tCaseInsensitiveWString from = source.getValue(status);
    if (!checkAllocation(from, status)) return;
    // An external clock isn't divided, but the engine still counts its delays in ticks of a timebase.
    if (sampleClockIsExternal)
        from = fullTerminalName(*_context, _context->chassis, _fastestCandidate(status).source, status);
    tCaseInsensitiveWString to(engineTerminal(status));
    adjustTimebaseTerminal(from, to, *_context, isShared, status);
    _route.compile(from, to, status);
}

void tInputSampleTimebase::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    _route.addControlOperations(step, list, status);
}

}
