/*
 * Places the channels of an output task in the scan and passes transfer settings to all of them.
 * The layout gives each channel its offset and, if the allocation is accepted, leaves the
 * addresses in the controller's record. Timing values are asked of the timing expert when needed
 * and not kept here.
 */
#include "kvmiox/talsa/ao/tOutputSubsystem.h"

#include "kvmiox/tExpertContext.h"

namespace nKVMEX100
{

uint32_t tOutputSubsystem::controllerTransferValue(tStatus2& status) const
{
    return context.numbersEngines() ? timingValue<uint32_t>(attributes::controllerTransferValue, status)
                                    : specialValue::none;
}

void tOutputSubsystem::layOutScan(uint32_t streamID, uint32_t sampleBytes, uint32_t alignment, tStatus2& status)
{
    if (status.isError()) return;
    tVector<uint32_t> addresses;
    uint32_t offset = 0;
    uint32_t segment = 0;
    for (const auto& channel : channels)
    {
        const uint32_t itsSegment = segmentOf(*channel, context.chassisCaps(), status);
        // With 2-byte samples and an alignment of 4, three channels of segment 0 end at offset 6,
        // so the first of segment 1 begins at 8. A scan that starts in segment 1 still begins at
        // 0, since 0 is aligned already.
        if (std::exchange(segment, itsSegment) != itsSegment) offset = (offset + alignment - 1) / alignment * alignment;
        asAOChannel(channel).placeInScan(streamID, offset);
        offset += sampleBytes;
        addresses.append(asAOChannel(channel).getAddress());
    }
    // The list replaces the old one as a whole, so repeated layouts don't pile up addresses.
    if (checkAllocation(addresses, status)) controller->settings.output.channelAddresses = std::move(addresses);
}

void tOutputSubsystem::setTransferCondition(int32_t condition, tStatus2& status)
{
    for (const auto& channel : channels) asAOChannel(channel).condition.setValueIfChanged(condition, status);
}

void tOutputSubsystem::refuseWaitModeIfSet(tStatus2& status) const
{
    if (!isSet(waitMode)) return;
    const auto timingType = timingValue<int32_t>(attributes::sampleTimingType, status);
    const auto acquisitionType = timingValue<int32_t>(attributes::acquisitionType, status);
    report(status, statuses::waitModeNotAllowed)
        .conflictingAttribute(waitMode.getID(), waitMode.currentValue)
        .conflictingAttribute(attributes::sampleTimingType, timingType)
        .conflictingAttribute(attributes::acquisitionType, acquisitionType)
        .conflictingAttribute(bufferSize.getID(), bufferSize.currentValue)
        .conflictingAttribute(attributes::aoTransferMechanism, firstChannel().mechanism.currentValue);
}

}
