/*
 * Builds the lists of range ends for analog input. For a whole device, rangesOf finds the ranges
 * of each channel, merged joins them into one set, and the result is sorted, clipped to the front
 * end's limits and sent as pairs. For a single channel the ranges of rangesOf are sent as they
 * come, one end at a time. The lists hold pointers to ranges, so the same range found twice is
 * recognised by its address.
 */
#include "kvmior/reflector/rangeLists.h"

#include "kvmiorlp/rangeComparisons.h"
#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"

namespace nKVMRX100::reflector
{
namespace
{

using nKVMRXLP100::tRangeList;

// The ranges that a channel may use are a matter of its excitation and usage type.
tRangeList rangesOf(const tModuleAICaps& ai, const tChannelCaps& channel, uint32_t usageType, tStatus2& status)
{
    nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm{.caps = ai,
                                                                  .firstSelector = channel.excitationSelectors[0],
                                                                  .secondSelector = channel.excitationSelectors[1],
                                                                  .usageType = usageType};
    algorithm.applyConstraints(status);
    return std::move(algorithm.candidates);
}

// Merges two sets of ranges into one, in the order of their addresses. The sets aren't in the order of their size, so
// this is no std::set_union. Of two ranges that are equally large the new one stays.
tRangeList merged(const tRangeList& found, const tRangeList& collected, const tCoverageComparator& order,
                  tStatus2& status)
{
    tRangeList all;
    const auto take = [&](const tKFPXScaledRange* range) {
        // Inserting at the lower bound keeps the list in address order and drops a pointer that is
        // already there.
        const auto* place = std::ranges::lower_bound(all, range);
        if (place == all.end() || *place != range) all.insert(place, range);
    };
    const auto* fresh = found.begin();
    const auto* old = collected.begin();
    while (fresh != found.end() && old != collected.end())
    {
        if (isRangeLarger(order, *old, *fresh))
        {
            take(*old++);
            continue;
        }
        // Neither is larger, so the old range is passed over without being taken and the new one
        // stands for both.
        if (!isRangeLarger(order, *fresh, *old)) ++old;
        take(*fresh++);
    }
    std::for_each(fresh, found.end(), take);
    std::for_each(old, collected.end(), take);
    checkAllocation(all, status);
    return all;
}

tLimits frontEndLimits(const tModuleAICaps& ai, int16_t unit)
{
    if (unit == rangeUnit::volts) return ai.inputLimits;
    if (unit == rangeUnit::amperes && ai.currentMeasurement) return ai.currentMeasurement->limits;
    if (unit == rangeUnit::ohms && ai.resistance) return ai.resistance->limits;
    // Other units have no limit, and infinite ends leave each range as it is when it is clipped.
    return {-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
}

// Unlike tQuestion::send, this sends after an error too.
bool sendAnyway(const tQuestion& q, tVector<double> numbers)
{
    // A list that ran out of memory while it was filled is reported here, so the loops that fill
    // one may just stop.
    checkAllocation(numbers, q.status);
    q.receiver.setValue(nKVVLU100::tValue(std::move(numbers)), q.status);
    return true;
}

}

bool buildAIRangeList(const tQuestion& q, int16_t unit, uint8_t usageType)
{
    const tModuleAICaps* ai = q.device.aiCaps.module;
    if (!ai || ai->ranges.empty()) return q.refuse(1609);

    const tCoverageComparator order{0, 1e-15, unit};
    tRangeList ranges;
    for (const tChannelCaps& channel : q.device.channelCaps->analogInput)
    {
        // The new channel's ranges come first, which makes them the ones that stay when sizes are
        // equal.
        ranges = merged(rangesOf(*ai, channel, usageType, q.status), ranges, order, q.status);
        if (q.status.isError()) return sendAnyway(q, {});
    }
    // The arguments are swapped, so the list runs in the reverse of the order that
    // isRangeOrderedBefore defines.
    std::ranges::sort(ranges, [&](auto a, auto b) { return isRangeOrderedBefore(order, b, a); });

    const tLimits limits = frontEndLimits(*ai, unit);
    tVector<double> ends;
    for (const tKFPXScaledRange* range : ranges)
    {
        // With limits of -10 and 10, a range from -10.5 to 10.5 is listed as -10, 10.
        const double pair[] = {std::max(valueToDouble(range->low), limits.low),
                               std::min(valueToDouble(range->high), limits.high)};
        // A range in another unit is skipped. Only a failed append ends the loop.
        if (range->high.unit == unit && !ends.appendAll(pair)) break;
    }
    return sendAnyway(q, std::move(ends));
}

bool buildChannelRangeEnds(const tQuestion& q, tKFPXScaledQuantity tKFPXScaledRange::*end)
{
    const tModuleAICaps* ai = q.device.aiCaps.module;
    const tChannelCaps* channel = findChannel(q, findAIChannelCaps, end == &tKFPXScaledRange::high ? 1842 : 1903);
    if (!channel || !ai) return sendAnyway(q, {});

    tVector<double> ends;
    // These ends are neither sorted nor clipped. The high and low lists come from the same call,
    // so entries at the same place belong to the same range.
    for (const tKFPXScaledRange* range : rangesOf(*ai, *channel, listEnd::measurementTypes, q.status))
        if (!ends.append(valueToDouble(range->*end))) break;
    return sendAnyway(q, std::move(ends));
}

}
