#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"

#include "kvmiox/ai/channelInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/transferChoice.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{
namespace
{

using tDigitizer = tKMODChassisAIDigitizerSubExpert;

// The channels that modules add for themselves take no part in the checks, and are named after what they measure.
bool isGroundReference(tChannelExpert& channel, tStatus2& status)
{
    if (!castTo<iKMODAIChannelQueries>(channel.getChild())) report(status, statuses::internalFault);
    return !status.isError() && channel.getName().endsWith(internalChannelNames::groundReference) &&
           valueOfAttribute<uint32_t>(channel, attributes::takesPartInChannelChecks, status) == 0;
}

}

tKMODChassisAIChannelExpert* tDigitizer::createChannelExpert(
    const tCaseInsensitiveWString& name, const nKVEXL200::tPhysicalChannelConfiguration& configuration,
    nKVEXL200::iChannelExpert* parent, tStatus2& status)
{
    if (status.isError()) return nullptr;
    auto owned = takeNew(new tKMODChassisAIChannelExpert, status);
    tKMODChassisAIChannelExpert* channel = owned.get();
    if (!channel) return nullptr;

    channel->setUp(_context, name, configuration, parent, channels.empty() ? nullptr : &asAIChannel(channels.front()),
                   status);
    if (!status.isError() && !channels.tryAppend(std::move(owned))) report(status, statuses::outOfMemory);
    if (status.isError()) return nullptr;
    if (parent) parent->setChildChannelExpert(channel);
    return channel;
}

void tDigitizer::moveGroundReferenceChannelFirst(tStatus2& status)
{
    for (auto* channel = channels.begin(); channel != channels.end() && !status.isError(); ++channel)
        if (isGroundReference(**channel, status)) std::rotate(channels.begin(), channel, channel + 1);
}

tAITransferWishes tDigitizer::mergeTransferAttributes(tStatus2& status)
{
    tAITransferWishes wishes;
    for (const auto& channel : channels)
        if (!status.isError()) asAIChannel(channel).mergeTransferAttributes(wishes, status);
    if (!wishes.requestCountIsSet) wishes.requestCount = 0;
    return wishes;
}

tDigitizer::tScanSize tDigitizer::computeScanSize(bool buffered, int32_t mechanism, tStatus2& status)
{
    uint32_t narrowest = UINT32_MAX;
    uint32_t widest = 0;
    for (const auto& channel : channels)
    {
        const uint32_t bytes = asAIChannel(channel).getRawSampleBytes(status);
        if (bytes == 0) report(status, statuses::internalFault);
        narrowest = std::min(narrowest, bytes);
        widest = std::max(widest, buffered ? std::min(bytes, 4u) : bytes);
    }
    if (widest == 8 && narrowest < widest) report(status, statuses::mixedSampleSizes);
    if (status.isError()) return {};

    tPlaceInScan end;
    for (const auto& channel : channels)
    {
        asAIChannel(channel).computeTransferWidth(buffered, mechanism, widest, status);
        asAIChannel(channel).takePlace(end, status);
    }
    return {countIn32Bits(end.byteOffset, status), widest};
}

std::array<uint32_t, 2> tDigitizer::computeSegmentScanSizes(uint32_t sampleBytes, tStatus2& status) const
{
    if (_context.chassisCaps().segments <= 1) return {};
    const std::array<uint32_t, 2> bytes = bytesBySegment(channels, _context.chassisCaps(), sampleBytes, status);
    return {roundUpToWord(bytes[0], status), roundUpToWord(bytes[1], status)};
}

void tDigitizer::layOutScan(const tAITransferValues& values, uint32_t dataID, tStatus2& status)
{
    for (const auto& channel : channels) asAIChannel(channel).applyTransferValues(values, status);
    tPlaceInScan place;
    for (const auto& channel : channels) asAIChannel(channel).layOutInScan(dataID, place, status);
}

}
