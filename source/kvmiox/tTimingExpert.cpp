/*
 * Sets up the sample clock of a digital-line engine. A derived expert calls _initialize, sets
 * _sampleClockRouted, then calls _selectTimebase, which names the clock's terminal, specifies its
 * route and settles its rate: divided from the timebase, or as told for a clock from a terminal.
 * Timebase, route, filter and the attributes declared here hang on one attribute map, through
 * which callers read and set them. Once specified, the routes give their control operations to the
 * lists for commit and uncommit.
 */
#include "kvmiox/tTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "numbers/attributes.h"

using nKVMRX100::tCountLimits;
using nKVMRX100::tDeferredRoutingSettings;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\tTimingExpert";

const tRegistration<tTimingExpert> registration{"nKVMEX100::tTimingExpert"};

}

// With a base rate of 1000, divisors 1, 2 and 10, and `least` to `most` of 2 to 4, the timebases
// reach 250 to 500, 125 to 250, and 25 to 50. A rate of 200 leaves divisor 2, a rate of 250 leaves
// 1 and 2, and 20 is below them all and leaves 10. The result is a view into the caller's
// divisors, which have to outlive it.
std::span<const uint32_t> selectDivisorRange(std::span<const uint32_t> divisors, double baseRate, f64k rate,
                                             double least, double most, tStatus2& status)
{
    if (!rate.isSet() || divisors.empty()) return divisors;
    const tTolerantDouble wanted{rate.getValue(status)};
    if (wanted < baseRate / (divisors.back() * most)) return divisors.last(1);
    if (wanted > baseRate / (divisors.front() * least)) return divisors.first(1);

    const auto reaches = [&](uint32_t divisor) {
        return wanted >= baseRate / (divisor * most) && wanted <= baseRate / (divisor * least);
    };
    // A rate in a gap, such as 100 in the example above, passes both checks at the ends although
    // no divisor reaches it. Then the whole list is left.
    const auto first = std::find_if(divisors.begin(), divisors.end(), reaches);
    if (first == divisors.end()) return divisors;
    // The base of the reverse iterator lies one past the last divisor that reaches the rate, which
    // is just the end that the span needs.
    return {first, std::find_if(divisors.rbegin(), divisors.rend(), reaches).base()};
}

tTimingExpert::tTimingExpert()
    : _sampleRate(attributes::sampleClockRate), _divisor(attributes::sampleClockTimebaseDivisor),
      _sampleClockTerminal(attributes::sampleClockTerminal),
      _sampleClockRoute(attributes::sampleClockSource, attributes::sampleClockActiveEdge),
      _sampleClockFilter(attributes::sampleClockFilterEnable)
{}

// The attribute map comes first, because the route and the timebase are handed it, and the filter
// lines come before the filter that works on them. The context is kept by pointer and has to
// outlive the expert.
void tTimingExpert::_initialize(const tExpertContext& context, tAttributeHash hash, tEngineSide side,
                                tWideView sampleClockTerminal, tDeferredRoutingSettings& timebaseRoutes,
                                tDeferredRoutingSettings& sampleClockRoutes, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes.initialize(context.task, hash, status);
    _attributes.addAttributes(listOf(&_sampleRate, &_divisor, &_sampleClockTerminal), status);
    _attributes.addAttributes(_sampleClockFilter.attributeList(), status);
    _sampleClockRoute.initialize(context, _attributes, &sampleClockRoutes, status);
    _timebase.initialize(context, _attributes, timebaseRoutes, status);
    _sampleClockTerminal.setAllValues(fullTerminalName(context, context.device, sampleClockTerminal, status), status);
    _filterLines.initialize(context, noRuntimePrimitiveID, side == tEngineSide::input, status);
    _sampleClockFilter.initialize(_filterLines, status);
}

iAttribute* tTimingExpert::queryTimingAttributePtr(uint32_t id, tStatus2& status)
{
    return _attributes.getAttributePtr(id, status);
}

void tTimingExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

// The filter lines need the segment too, since the filter's connections are made through them.
void tTimingExpert::setSegment(uint32_t segment, tStatus2& status)
{
    if (status.isError()) return;
    _segment = segment;
    _timebase.setSegment(segment);
    _sampleClockRoute.setSegment(segment);
    _filterLines.setSegment(segment, status);
}

void tTimingExpert::setCrossSegmentRouting(bool on, tStatus2& status)
{
    if (status.isError()) return;
    _timebase.setCrossSegmentRouting(on);
    _sampleClockRoute.setCrossSegmentRouting(on);
}

void tTimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    _timebase.addCommitControlOperations(list, status);
    _sampleClockRoute.addCommitControlOperations(list, status);
}

// Takes the reverse order of the commit, so that the sample clock goes before the timebase it may
// be divided from.
void tTimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _sampleClockRoute.addUncommitControlOperations(list, status);
    _timebase.addUncommitControlOperations(list, status);
}

void tTimingExpert::nameSampleClockTerminal(tWideView terminal, tStatus2& status)
{
    _sampleClockTerminal.setValueIfChanged(fullTerminalName(*_context, _context->device, terminal, status), status);
}

// Leaves rate and divisor as they are; only the terminal's name and the route change.
void tTimingExpert::_releaseSampleClock(tWideView sampleClockTerminal, tStatus2& status)
{
    nameSampleClockTerminal(sampleClockTerminal, status);
    _sampleClockRoute.release(status);
}

// Expects _sampleClockRouted to be decided already. After an error the answer is an unset rate,
// which differs from the 0 of a routed clock without a rate.
f64k tTimingExpert::_selectTimebase(tCountLimits divisors, tWideView sampleClockTerminal, tStatus2& status)
{
    nameSampleClockTerminal(sampleClockTerminal, status);
    _specifySampleClockRoute(sampleClockTerminal, status);
    if (status.isError()) return {};

    if (!_sampleClockRouted)
    {
        const f64k timebaseRate = _timebase.getCoercedRate(status);
        // A divisor that is no longer at its installed default is kept, and the rate follows from
        // it.
        if (_divisor.state == attributeState::installedDefault) chooseDivisor(timebaseRate, divisors, status);
        const double undivided = timebaseRate.isSet() ? timebaseRate.getValue(status) : 0;
        // The attribute now tells the rate that the divisor really gives: 3 MHz asked of a 20 MHz
        // timebase gives divisor 7 and about 2.857 MHz. An unknown timebase rate makes it 0.
        _sampleRate.setValueIfChanged(undivided / _divisor.getValue(status), status);
    }
    else if (_sampleRate.state == attributeState::installedDefault)
        _sampleRate.setValueIfChanged(0, status);
    else
        checkRateOfNamedTimebase(status);

    const double rate = _sampleRate.getValue(status);
    return status.isError() ? f64k() : rate;
}

// Rounds to the nearest divisor by adding a half before the cast. It starts from the desired rate
// and not from the current one, which _selectTimebase overwrites with the result.
void tTimingExpert::chooseDivisor(f64k timebaseRate, tCountLimits divisors, tStatus2& status)
{
    if (!timebaseRate.isSet())
    {
        constexpr uint32_t timebaseID = attributes::sampleClockTimebaseRate;
        const auto told = valueOfAttribute<double>(_attributes, timebaseID, status);
        report(status, statuses::divisorNeedsTimebaseRate, sourceFile, 347)
            .conflictingAttribute(timebaseID, told)
            .conflictingAttribute(_sampleRate.getID(), _sampleRate.currentValue)
            .conflictingAttribute(_divisor.getID(), _divisor.currentValue);
        return;
    }
    const double undivided = timebaseRate.getValue(status);
    // In 64 bits, or one that is too large would pass for the largest.
    const auto divisor = clampedCast<uint64_t>(undivided / _sampleRate.userDesiredValue + 0.5);
    if (divisor < divisors.least)
        report(status, statuses::sampleClockRateTooHigh, sourceFile, 359)
            .attributeWithValue(_sampleRate.getID(), _sampleRate.userDesiredValue)
            .item(reportItem::maximum, undivided / divisors.least);
    // With 20 MHz and at most 65535, a wish for 100 Hz would need 200000. It is cut to 65535,
    // which means about 305 Hz.
    if (divisor > divisors.most) report(status, statuses::timebaseDivisorClamped, sourceFile, 364);
    _divisor.setValueIfChanged(static_cast<uint32_t>(std::min<uint64_t>(divisor, divisors.most)), status);
}

// The name is searched for within the source, so a device in front doesn't matter:
// "/Dev1/10MHzRefClock" with a rate of 5 MHz is reported, with 10 MHz it isn't.
void tTimingExpert::checkRateOfNamedTimebase(tStatus2& status)
{
    constexpr std::pair<tWideView, double> timebases[] = {{terminalNames::timebase100kHz, 100e3},
                                                          {u"10MHzRefClock", 10e6},
                                                          {terminalNames::timebase20MHz, 20e6},
                                                          {terminalNames::timebase80MHz, 80e6},
                                                          {u"100MHzTimebase", 100e6}};
    const tCaseInsensitiveWString& source = _sampleClockRoute.source.userDesiredValue;
    for (const auto& [name, rate] : timebases)
        if (source.find(name) != source.npos && tTolerantDouble{_sampleRate.currentValue} != rate)
            report(status, statuses::sampleClockRateDiffersFromTimebase, sourceFile, 402)
                .item(reportItem::sampleClockRate, _sampleRate.currentValue)
                .item(reportItem::sourceTerminal, source);
}

void tTimingExpert::_specifySampleClockRoute(tWideView destination, tStatus2& status)
{
    tEdgeInvertibleInputRouteExpert& route = _sampleClockRoute;
    // Any spelling that counts as the default is replaced by the default itself before the route
    // reads the current value.
    if (route.sourceAttributeMatchesDefault(status)) route.source.setValueIfChanged(route.source.defaultValue, status);
    route.setSource(route.source.currentValue, status);
    route.setDestination(destination, status);

    // Stays empty unless the clock has to pass through the filter, and specifyEdge gets it either
    // way.
    tNarrowView group;
    if (_sampleClockFilter.isEnabled(status) && !isFilterableUserTerminal(route.getSource(), *_context, status))
    {
        // A default source has no line of its own to filter, so one remembered from an earlier
        // pass is dropped.
        if (route.matchesDefaultSource(route.getSource(), status))
            _sampleClockFilter.forgetSourceLine();
        else
            _sampleClockFilter.setSource(route.getSource(), status);
        _sampleClockFilter.setDestination(route.getDestination(), status);
        group = _sampleClockFilter.passthroughGroup(status);
    }
    route.specifyEdge(group, status);
}

// Call it after _specifySampleClockRoute, which sets the destination that is read here.
void tTimingExpert::_buildTriggerFilterLineSpecification(tStatus2& status)
{
    _sampleClockFilter.specifyForEngine(_sampleClockRoute.source, _sampleClockRoute.getDestination(), status);
}

}
