/*
 * Holds the calculations on start delays and backplane slots that chassis timing needs, and looks
 * after the record of deferred routes. That record is bound to its two ends first, then collects
 * routes, and is committed or withdrawn by what it has collected.
 */
#include "kvmiox/talsa/chassisTiming.h"

#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

#include <cmath>

namespace nKVMEX100
{

bool namesAnyTerminal(const tVector<tCaseInsensitiveWString>& names)
{
    // An empty list gives false, as does one with only empty names.
    return !std::ranges::all_of(names, &tCaseInsensitiveWString::empty);
}

double startDelayNanoseconds(tAttributeHolder timing, f64k sampleRate, f64k timebaseRate, tStatus2& status)
{
    // The attribute holds sample periods, ticks or seconds, and dividing by their rate gives the time.
    const double delay = std::ceil(valueOfAttribute<double>(timing, attributes::startDelay, status) * 1e9);
    switch (valueOfAttribute<int32_t>(timing, attributes::startDelayUnits, status))
    {
    // Ten periods at 3 MHz are 1e10 / 3e6 = 3333.3, so the delay becomes 3334 ns.
    case values::digitalWidthUnits::sampleClockPeriods: return std::ceil(delay / sampleRate.getValue(status));
    case values::digitalWidthUnits::timebaseTicks: return std::ceil(delay / timebaseRate.getValue(status));
    case values::digitalWidthUnits::seconds: return delay;
    }
    report(status, statuses::unknownValue);
    return 0;
}

uint32_t slotsOfSegment(const nKVMRX100::tBackplaneCaps& backplane, uint32_t segment)
{
    // The empty mask lets the two functions below ask for segment 1 even where the chassis has
    // only one.
    if (segment >= backplane.segments) return 0;
    // With a segment mask of 0xFF and a stride of 8, segment 1 gets 0xFF00.
    return backplane.segmentSlotMask << segment * backplane.slotStride % 32;
}

std::optional<uint8_t> firstSegmentWith(uint32_t slots, const nKVMRX100::tBackplaneCaps& backplane)
{
    for (uint8_t segment = 0; segment < 2; ++segment)
        if (slots & slotsOfSegment(backplane, segment)) return segment;
    return {};
}

bool spanBothSegments(uint32_t slots, const nKVMRX100::tBackplaneCaps& backplane)
{
    return (slots & slotsOfSegment(backplane, 0)) && (slots & slotsOfSegment(backplane, 1));
}

void bindDeferredRoutes(tDeferredRoutes& routes, const tExpertContext& context, tDeferredEnd source,
                        tDeferredEnd destination, tStatus2& status)
{
    routes.initialize(*context.task, nKVRTL100::tEnvironmentID::userMode(),
                      nKVMRX100::tDeferredRoutingSettings::supervisorName, status);
    routes.settings.sourceDriverID = source.settingsID;
    routes.settings.sourceNameKind = source.kind;
    routes.settings.destinationDriverID = destination.settingsID;
    routes.settings.destinationNameKind = destination.kind;
}

void commitIfUsed(tDeferredRoutes& routes, tStatus2& status)
{
    const auto isMade = [](const nKVMRX100::tSharedRoute& route) { return !route->isReleaseRequested(); };
    // One route still wanted is enough to commit. With none, or with release requested for all of
    // them, the record is withdrawn, also when an earlier commit had handed it over.
    std::ranges::any_of(routes.settings.routes, isMade) ? routes.commit(status) : routes.uncommit(status);
}

}
