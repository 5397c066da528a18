/*
 * Turns the name of an input channel into the index under which its calibration data is kept. The
 * name is split into device and channel, the channel is looked up in the product's capabilities,
 * and the hardware index found there is either used as it is or closed up by a table of banks. The
 * terminal configuration in the context decides which.
 */
#include "kvmior/talsa/cal/channelIndex.h"

#include "kvaqxfu/channelNames.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMRX100
{
namespace
{

constexpr uint32_t channelsPerBank = 8;

// Differential inputs use every second bank of terminals, so their numbers have gaps. The cold-junction sensors are a
// bank of their own.
constexpr struct
{
    uint32_t firstHardwareIndex;
    uint32_t firstChannelIndex;
} banks[] = {{16, 8}, {32, 16}, {48, 24}, {274, 0}};

// Hardware index 35 is in the bank that starts at 32, so it becomes 16 + (35 - 32) = 19. An index
// outside the banks stays as it is.
uint32_t withoutGaps(uint32_t hardwareIndex)
{
    for (const auto& bank : banks)
        if (hardwareIndex >= bank.firstHardwareIndex && hardwareIndex < bank.firstHardwareIndex + channelsPerBank)
            return bank.firstChannelIndex + (hardwareIndex - bank.firstHardwareIndex);
    return hardwareIndex;
}

bool isSingleEnded(const nKVCLB110::tCalibrationContext& context)
{
    tStatus2 mayBeAbsent;
    const auto configuration = context.getValue<int32_t>(attributes::aiTerminalConfiguration, mayBeAbsent);
    return configuration == values::terminalConfiguration::referencedSingleEnded;
}

}

// On a failure the answer is 0, which is also a valid index, so the status has to be looked at
// first.
uint32_t getChannelIndexFromName(tWideView physicalChannel, const nKVCLB110::tCalibrationContext& context,
                                 const tProductDescriptor* product, tStatus2& status)
{
    if (!product)
    {
        report(status, statuses::missingObject);
        return 0;
    }

    tCaseInsensitiveWString device, channel;
    nKVTAI100::parseNameToComponentsW(physicalChannel, device, channel, status);
    const tChannelCaps* caps =
        product->channelCaps ? findAIChannelCaps(*product->channelCaps, channel, status) : nullptr;
    if (!caps)
    {
        report(status, statuses::internalFault);
        return 0;
    }

    const auto index = static_cast<uint32_t>(caps->index);
    return isSingleEnded(context) ? index : withoutGaps(index);
}

}
