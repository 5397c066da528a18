#include "kvmiox/talsa/chassisTiming.h"

#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tSettingsManager.h"
#include "kvmiox/talsa/transferChoice.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

namespace id = attributes;

bool chassisHasUseFor(uint32_t attributeID, const tExpertContext& context)
{
    switch (attributeID)
    {
    case id::startTriggerTimescale:
    case id::startTriggerTime:
    case id::startTriggerTimestampEnable:
    case id::startTriggerTimestampTimescale:
    case id::startTriggerTimestamp:
    case id::referenceTriggerTimestampEnable:
    case id::referenceTriggerTimestampTimescale:
    case id::referenceTriggerTimestamp:
    case id::sampleClockTimestampEnable:
    case id::sampleClockTimestampTimescale:
    case id::sampleClockTimestamp: return context.keepsTime();

    case id::transferValue1:
    case id::transferValue2: return !streamsOverLink(context) && !context.simulated;

    default: return true;
    }
}

void refreshTerminalName(iAttribute& attribute, const tTerminalNameBuilder& names, uint32_t engine, tEngineSide side,
                         tStatus2& status)
{
    switch (attribute.getID())
    {
    case id::sampleClockSource:
    {
        // Whoever has named a terminal that doesn't exist must still be able to name another.
        tStatus2 naming;
        names.buildSegmentTerminalName(attribute, naming);
        if (naming.code() == statuses::outOfMemory) status.merge(naming);
        return;
    }
    case id::sampleClockTimebaseTerminal: return names.buildSegmentTerminalName(attribute, status);
    case id::sampleClockTerminal:
    case id::startTriggerTerminal:
    case id::referenceTriggerTerminal:
    case id::pauseTriggerTerminal: return names.buildTimingEngineTerminalName(attribute, engine, side, status);
    }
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

void offerStrategies(nKVEXL200::iItemAdder<tNarrowString>& names, std::initializer_list<tStrategyOffer> offers,
                     tStatus2& status)
{
    for (const tStrategyOffer& offer : offers)
    {
        if (!offer.condition) continue;
        const tNarrowString name = offer.className;
        if (checkAllocation(name, status)) names.add(name, status);
    }
}

}
