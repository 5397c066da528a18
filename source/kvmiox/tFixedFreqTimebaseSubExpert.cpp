#include "kvmiox/tFixedFreqTimebaseSubExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

tFixedFreqTimebaseSubExpert::tFixedFreqTimebaseSubExpert(const tConflictPlaces& places)
    : _places(places), _rate(attributes::sampleClockTimebaseRate),
      _route(attributes::sampleClockTimebaseSource, attributes::sampleClockTimebaseActiveEdge, true)
{}

void tFixedFreqTimebaseSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                             nKVMRX100::tDeferredRoutingSettings& routes, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &map;
    map.addAttribute(_rate, status);
    _route.initialize(context, map, &routes, status);
}

void tFixedFreqTimebaseSubExpert::setSegment(uint32_t segment, bool bothSegments)
{
    _segment = segment;
    _route.setSegment(segment);
    _route.setCrossSegmentRouting(bothSegments);
}

f64k tFixedFreqTimebaseSubExpert::getCoercedRate(tStatus2& status)
{
    if (!_rateIsKnown) return {};
    const double rate = _rate.getValue(status);
    return status.isError() ? f64k() : rate;
}

void tFixedFreqTimebaseSubExpert::reportRateConflict(uint32_t line, tStatus2& status)
{
    report(status, statuses::timebaseMismatch, _places.sourceFile, line)
        .conflictingAttribute(_route.source.getID(), _route.source.currentValue)
        .conflictingAttribute(_rate.getID(), _rate.currentValue);
}

// A source that is a clock of the chassis decides the rate. With no source, the rate decides which clock it is. Any
// other source is a terminal, whose rate only the user knows. The answer is the source.
tWideView tFixedFreqTimebaseSubExpert::settleSourceAndRate(uint32_t divisor, tStatus2& status)
{
    const tWideView source = _route.source.getValue(status);
    if (const f64k named = tTerminalNameBuilder(*_context, _segment).findTimebaseRateByName(source, status);
        named.isSet())
    {
        if (isRateChosen() && tTolerantDouble{_rate.getValue(status)} != named.getValue(status))
            reportRateConflict(_places.otherRateLine, status);
        _rate.setValueIfChanged(named.getValue(status), status);
        return source;
    }
    if (!_route.sourceAttributeMatchesDefault(status))
    {
        _rateIsKnown = isRateChosen();
        return source;
    }
    const double rate = isRateChosen() ? _rate.getValue(status) : getBaseRate() / divisor;
    const tWideView picked = findTimebaseNameByRate(rate, *_context->product, status);
    if (picked.empty()) reportRateConflict(_places.unknownRateLine, status);
    _rate.setValueIfChanged(rate, status);
    return picked;
}

tCaseInsensitiveWString tFixedFreqTimebaseSubExpert::settleSource(uint32_t divisor, tStatus2& status)
{
    _rateIsKnown = true;
    tCaseInsensitiveWString source =
        fullTerminalName(*_context, _context->device, settleSourceAndRate(divisor, status), status);
    _route.source.setValueIfChanged(source, status);
    return source;
}

void tFixedFreqTimebaseSubExpert::compileRoute(tWideView from, tWideView to, tStatus2& status)
{
    _route.setSource(from, status);
    _route.setDestination(to, status);
    _route.specifyEdge({}, status);
}

void tFixedFreqTimebaseSubExpert::specifyTimebaseRoute(uint32_t divisor, tWideView destination, tStatus2& status)
{
    if (status.isError()) return;
    // An earlier analysis has left its choices in the current values, and they mustn't pass for wishes of the user.
    returnToWish(_route.source, status);
    returnToWish(_rate, status);
    tCaseInsensitiveWString from = settleSource(divisor, status);
    tCaseInsensitiveWString to(destination);
    const int32_t role = readSyncRole(*_attributes, status);
    adjustTimebaseTerminal(from, to, *_context, role == values::syncRole::master || role == values::syncRole::slave,
                           status);
    compileRoute(from, to, status);
}

void tFixedFreqTimebaseSubExpert::specifyMasterTimebaseRoute(tWideView destination, tStatus2& status)
{
    if (status.isError()) return;
    _rateIsKnown = true;
    _rate.setValueIfChanged(getBaseRate(), status);
    _route.setDestination(destination, status);
    _route.source.setValueIfChanged(_context->product->timebaseCaps->names.front(), status);
    _route.setSource(_route.source.getValue(status), status);
    _route.specifyEdge({}, status);
}

}
