/*
 * Turns the slot numbers of channels into masks, segments and byte counts, and collects the
 * control operations of the modules. Slot numbers start at 1 and are made into indexes from 0
 * first, on which the masks and segments rest. Results count only while the status has no error.
 */
#include "kvmiox/talsa/chassisChannels.h"

#include "kvaqxfu/iTimingExpert.h"
#include "kvmiorlp/chassisCaps.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{
namespace
{

uint32_t slotIndexOf(tChannelExpert& channel, tStatus2& status)
{
    return valueOfAttribute<uint32_t>(channel, attributes::slotNumber, status) - 1;
}

}

uint16_t slotMaskOf(const tChassisChannels& channels, tStatus2& status)
{
    uint32_t mask = 0;
    for (const auto& channel : channels)
    {
        const uint32_t slot = slotIndexOf(*channel, status);
        if (status.isError()) break;
        // Slot number 3 has index 2 and sets bit 2, and several channels in one slot set the same
        // bit.
        mask |= 1u << (slot % 16);
    }
    return static_cast<uint16_t>(mask);
}

uint32_t segmentOf(tChannelExpert& channel, const nKVMRX100::tBackplaneCaps& backplane, tStatus2& status)
{
    const uint32_t slot = slotIndexOf(channel, status);
    // With a stride of 8, slot number 10 has index 9 and lies in segment 1.
    return backplane.segments > 1 && !status.isError() ? slot / backplane.slotStride : 0;
}

std::array<uint32_t, 2> bytesBySegment(const tChassisChannels& channels, const nKVMRX100::tBackplaneCaps& backplane,
                                       uint32_t sampleBytes, tStatus2& status)
{
    std::array<uint32_t, 2> bytes{};
    for (const auto& channel : channels)
        if (const uint32_t segment = segmentOf(*channel, backplane, status); segment < bytes.size())
            bytes[segment] += sampleBytes;
    return bytes;
}

nKVEXL200::iTimingExpert* timingExpertOf(nKVEXL200::iDeviceExpert& module, tStatus2& status)
{
    return interfaceOf<nKVEXL200::iTimingExpert>(module, status);
}

void addOperationsOfModules(const tModuleExperts& modules, tOrder order, tStep step, tControlList& list,
                            tStatus2& status)
{
    for (size_t i = 0; i < modules.size(); ++i)
        addOperationsOfDevice(*modules[order == tOrder::asAdded ? i : modules.size() - 1 - i], step, list, status);
}

}
