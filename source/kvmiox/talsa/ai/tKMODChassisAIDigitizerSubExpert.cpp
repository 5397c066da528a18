/*
 * Treats the chassis's channels as one scan: it orders them, merges their transfer settings, and
 * works out how many bytes a scan takes and where each sample lies. computeScanSize settles the
 * widths and adds them up, and layOutScan later walks the same list again to place the samples.
 * Both start from an empty tPlaceInScan and use takePlace, so their offsets agree as long as
 * neither the order nor the widths change in between.
 */
#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"

#include "kvmiox/ai/channelInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/transferChoice.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{
namespace
{

// The channels that modules add for themselves take no part in the checks, and are named after what they measure.
bool isGroundReference(tChannelExpert& channel, tStatus2& status)
{
    // The fault is recorded in the status, which also makes the answer below false, so the channel
    // isn't moved.
    if (!castTo<iKMODAIChannelQueries>(channel.getChild())) report(status, statuses::internalFault);
    return !status.isError() && channel.getName().endsWith(internalChannelNames::groundReference) &&
           valueOfAttribute<uint32_t>(channel, attributes::takesPartInChannelChecks, status) == 0;
}

}

void tKMODChassisAIDigitizerSubExpert::moveGroundReferenceChannelFirst(tStatus2& status)
{
    // The rotation keeps the order of the other channels: a, b, ground, c becomes ground, a, b, c.
    // The element now at this position was examined before, so the loop can simply go on. Of
    // several ground references the last one found ends up first.
    for (auto* channel = _channels.begin(); channel != _channels.end() && !status.isError(); ++channel)
        if (isGroundReference(**channel, status)) std::rotate(_channels.begin(), channel, channel + 1);
}

tAITransferWishes tKMODChassisAIDigitizerSubExpert::mergeTransferAttributes(tStatus2& status)
{
    followUser(_channels, &tKMODChassisAIChannelExpert::dataRate, status);
    followUser(_channels, &tKMODChassisAIChannelExpert::requestCount, status);
    tAITransferWishes wishes;
    for (const auto& channel : _channels)
        if (!status.isError()) asAIChannel(channel).mergeTransferAttributes(wishes, status);
    // A count that no user has set is dropped, whatever the attributes hold, because the compile
    // takes anything but 0 as a request that may conflict with the buffer.
    if (!wishes.requestCountIsSet) wishes.requestCount = 0;
    return wishes;
}

tKMODChassisAIDigitizerSubExpert::tScanSize tKMODChassisAIDigitizerSubExpert::computeScanSize(bool buffered,
                                                                                              int32_t mechanism,
                                                                                              tStatus2& status)
{
    uint32_t narrowest = UINT32_MAX;
    uint32_t widest = 0;
    for (const auto& channel : _channels)
    {
        const uint32_t bytes = asAIChannel(channel).getRawSampleBytes(status);
        if (bytes == 0) report(status, statuses::internalFault);
        narrowest = std::min(narrowest, bytes);
        // In a buffered scan, 8-byte samples don't widen the others beyond 4: formats of 2 and 8
        // bytes give a common width of 4, and the samples take 4 and 8 bytes.
        widest = std::max(widest, buffered ? std::min(bytes, 4u) : bytes);
    }
    // Can only happen without a buffer, where the width isn't capped: 8-byte samples then can't
    // share a scan with narrower ones.
    if (widest == 8 && narrowest < widest) report(status, statuses::mixedSampleSizes);
    if (status.isError()) return {};

    tPlaceInScan end;
    for (const auto& channel : _channels)
    {
        asAIChannel(channel).computeTransferWidth(buffered, mechanism, widest, status);
        // Uses the width that the line above has just stored, so the two calls can't be swapped.
        asAIChannel(channel).takePlace(end, status);
    }
    return {countIn32Bits(end.byteOffset, status), widest};
}

std::array<uint32_t, 2> tKMODChassisAIDigitizerSubExpert::computeSegmentScanSizes(uint32_t sampleBytes,
                                                                                  tStatus2& status) const
{
    // With a single segment there is nothing to divide, and both sizes are 0.
    if (_context.chassisCaps().segments <= 1) return {};
    const std::array<uint32_t, 2> bytes = bytesBySegment(_channels, _context.chassisCaps(), sampleBytes, status);
    return {roundUpToWord(bytes[0], status), roundUpToWord(bytes[1], status)};
}

void tKMODChassisAIDigitizerSubExpert::layOutScan(const tAITransferWishes& values, uint32_t dataID, tStatus2& status)
{
    for (const auto& channel : _channels) asAIChannel(channel).applyTransferValues(values, status);
    // Starts again at offset 0 instead of going on from computeScanSize, whose pass only measured
    // the scan.
    tPlaceInScan place;
    for (const auto& channel : _channels) asAIChannel(channel).layOutInScan(dataID, place, status);
}

}
