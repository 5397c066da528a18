#include "kvmiox/talsa/chassisTiming.h"

#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tSettingsManager.h"

namespace nKVMEX100
{

bool namesAnyTerminal(const tVector<tCaseInsensitiveWString>& names)
{
    return !std::ranges::all_of(names, &tCaseInsensitiveWString::empty);
}

uint32_t slotsOfSegment(const nKVMRX100::tBackplaneCaps& backplane, uint32_t segment)
{
    if (segment >= backplane.segments) return 0;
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

}
