/*
 * Looks up calibration data by range, by output mode or by the interval to be measured. The static
 * finders take their list from one helper, which reports a null table and gives an empty list
 * under any error; their loops then don't run and they answer null. What they find points into the
 * table's own lists, so it is valid only as long as those are.
 */
#include "kvmiorlp/tCalRanges.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/numbers.h"
#include "kvmiorlp/rangeComparisons.h"

namespace nKVMRXLP100
{
namespace
{

// Answers one of the table's lists, which is empty under an error.
template <class tEntry>
std::span<const tEntry> listOf(const tCalRanges* table, std::span<const tEntry> tCalRanges::*list, tStatus2& status)
{
    if (!table) report(status, statuses::missingObject);
    return status.isError() ? std::span<const tEntry>() : table->*list;
}

template <class tEntry>
const tEntry* findByRange(std::span<const tEntry> entries, const tCalRanges::tRange* range, tStatus2& status)
{
    if (!range) return nullptr;
    // A comparison whose exponents can't be aligned leaves an error and compares the bare
    // mantissas, so a match under an error is refused.
    for (const tEntry& entry : entries)
        if (tCalRanges::tRange::isEqual(entry.range, *range, status)) return status.isError() ? nullptr : &entry;
    return nullptr;
}

}

auto tCalRanges::findRangeByID(const tCalRanges* table, const tRange* range, tStatus2& status) -> const tInputEntry*
{
    return findByRange(listOf(table, &tCalRanges::inputLimits, status), range, status);
}

auto tCalRanges::findRangeByKey(const tCalRanges* table, const tRange* range, tStatus2& status) -> const tScalingEntry*
{
    return findByRange(listOf(table, &tCalRanges::scalings, status), range, status);
}

auto tCalRanges::findByMode(const tCalRanges* table, int32_t mode, tStatus2& status) -> const tOutputEntry*
{
    for (const tOutputEntry& entry : listOf(table, &tCalRanges::outputLimits, status))
        if (entry.mode == mode) return &entry;
    return nullptr;
}

auto tCalRanges::findBestRange(const tCalRanges* table, double low, double high, int32_t unit, tStatus2& status)
    -> const tScalingEntry*
{
    const tScalingEntry* best = nullptr;
    // Starting at 0 shuts out ranges that don't hold the interval, since their coverage is 0.
    double bestFit = 0;
    for (const tScalingEntry& entry : listOf(table, &tCalRanges::scalings, status))
    {
        // For the interval -1 to 1, a range of -10 to 10 gives 0.1 and one of -2 to 2 gives 0.5,
        // so the second takes over. Of ranges with equal coverage the first stays.
        const double fit = nKVMRX100::compareRangesWithTolerance(low, high, unit, entry.range, status);
        // The tolerance is absolute or relative, whichever is wider.
        if (fit - bestFit <= nKVMEX100::defaultTolerance * std::max(fit, 1.0)) continue;
        best = &entry;
        bestFit = fit;
    }
    return best;
}

std::optional<size_t> tCalRanges::indexOfRange(double low, double high) const
{
    for (size_t i = 0; i < scalings.size(); ++i)
        if (hasLimits(scalings[i].range, low, high)) return i;
    return {};
}

}
