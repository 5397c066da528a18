/*
 * Measures what share of an input range a signal interval fills, and orders ranges by that share.
 * The coverage function first checks that both ends of the interval lie in the range; both
 * orderings rest on it, so a smaller share means a larger range.
 */
#include "kvmiorlp/rangeComparisons.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/numbers.h"

namespace nKVMRX100
{

bool rangeContains(const tKFPXScaledRange& range, double value)
{
    const nKVMEX100::tTolerantDouble tolerant{value};
    return tolerant >= valueToDouble(range.low) && tolerant <= valueToDouble(range.high);
}

double compareRangesWithTolerance(double low, double high, int32_t unit, const tKFPXScaledRange& range,
                                  tStatus2& status)
{
    if (status.isError() || range.low.unit != unit || range.high.unit != unit) return 0;
    if (!rangeContains(range, low) || !rangeContains(range, high)) return 0;
    const double width = valueToDouble(range.high) - valueToDouble(range.low);
    if (high < low || width < 0)
    {
        report(status, statuses::internalFault);
        return 0;
    }
    // The interval 2 to 6 in a range of 0 to 10 gives 4 / 10 = 0.4. A range without width gives 0
    // instead of a division by zero.
    return width == 0 ? 0 : (high - low) / width;
}

bool isRangeLarger(const tCoverageComparator& interval, const tKFPXScaledRange* a, const tKFPXScaledRange* b)
{
    const auto coverage = [&](const tKFPXScaledRange& range) {
        // Each range gets a fresh status, so a faulty one just has coverage 0 and doesn't spoil
        // the next comparison.
        tStatus2 dropped;
        return compareRangesWithTolerance(interval.low, interval.high, interval.unit, range, dropped);
    };
    return a && b && coverage(*a) < coverage(*b);
}

bool isRangeOrderedBefore(const tCoverageComparator& interval, const tKFPXScaledRange* a, const tKFPXScaledRange* b)
{
    if (!a || !b) return false;
    const bool aIsBipolar = a->low.mantissa < 0;
    const bool bIsBipolar = b->low.mantissa < 0;
    return aIsBipolar == bIsBipolar ? isRangeLarger(interval, a, b) : aIsBipolar;
}

}
