#include "kvmiox/talsa/sync/tKMODShadowedTimingAttributes.h"

using namespace nKVSYN100;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODShadowedTimingAttributes> registration{"nKVMEX100::tKMODShadowedTimingAttributes"};

// The user sets these on the master alone, and the strategy tells the other chassis what follows from them.
constexpr uint32_t ofMasterAlone[] = {attributes::startTriggerType,
                                      attributes::syncPulseSource,
                                      attributes::syncPulseMinimumDelay,
                                      attributes::syncPulseDelay,
                                      attributes::moduleDelay,
                                      attributes::addedModuleDelay,
                                      attributes::syncPulseTerminal,
                                      attributes::startTriggerTimescale,
                                      attributes::startTriggerTime,
                                      attributes::startTriggerTimestampTimescale,
                                      attributes::referenceTriggerTimestampEnable,
                                      attributes::referenceTriggerTimestamp,
                                      attributes::referenceTriggerTimestampTimescale,
                                      attributes::syncPulseType,
                                      attributes::syncPulseTime,
                                      attributes::syncPulseTimescale,
                                      attributes::sampleClockTimestampEnable,
                                      attributes::sampleClockTimestamp,
                                      attributes::sampleClockTimestampTimescale,
                                      attributes::startTriggerTimestampEnable,
                                      attributes::startTriggerTimestamp,
                                      attributes::absoluteStartTime,
                                      attributes::absoluteStartTimescale,
                                      attributes::absoluteStartTimeOffset};

// Only chassis that keep time have these, so the others may lack them.
constexpr uint32_t ofSomeDevices[] = {attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels,
                                      attributes::outputSyncUnlocked, attributes::outputSyncUnlockedChannels};

}

iAttribute* tKMODShadowedTimingAttributes::findResult(uint32_t id)
{
    for (iAttribute* result : results())
        if (result->getID() == id) return result;
    return nullptr;
}

void tKMODShadowedTimingAttributes::clear()
{
    for (iAttribute* result : results()) result->verified = false;
}

tAttributeVector tKMODShadowedTimingAttributes::queryTimingAttributes(uint32_t id, tWideView channel, tStatus2& status)
{
    if (!channel.empty()) report(status, statuses::timingAttributeHasNoChannel).attribute(reportItem::attributeID, id);
    tAttributeVector found;
    if (iAttribute* result = findResult(id); result && result->verified)
        found.append(result);
    else
        for (const tSyncDevice& device : _devices)
        {
            if (iAttribute* attribute = device.timing->queryTimingAttributePtr(id, status)) found.append(attribute);
            if (std::ranges::count(ofMasterAlone, id)) break;
        }
    if (!checkAllocation(found, status)) return {};
    return found;
}

tAttributeVector tKMODShadowedTimingAttributes::queryDeviceAttributes(uint32_t id, tWideView channel, tStatus2& status)
{
    const tCaseInsensitiveWString name(channel);
    checkAllocation(name, status);
    tAttributeVector found;
    for (const tSyncDevice& device : _devices)
    {
        iAttribute* attribute = name.empty() ? device.expert->queryDeviceAttributePtr(id, status)
                                             : device.expert->queryDeviceAttributePtr(id, name, status);
        if (attribute)
            found.append(attribute);
        else if (!std::ranges::count(ofSomeDevices, id))
            report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, id);
    }
    if (!checkAllocation(found, status)) return {};
    return found;
}

}
