/*
 * Checks how a measuring interval is weighed against a range, and how ranges are sorted by that
 * weight. The share of the range that the interval fills is computed first, with 0 standing for a
 * range that does not hold it; the comparator then carries one interval and uses it to order pairs
 * of ranges.
 */
#include "kvmiorlp/rangeComparisons.h"

#include "numbers/others.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using rangeUnit::volts;

TEST(RangeComparisons, coverageIsTheShareOfARangeThatHoldsTheInterval)
{
    // An overrun of 5e-8 at either end is tolerated and one of 2e-7 is not. A foreign unit, mixed
    // units or a range without width give 0 and no error, while a reversed interval or range is a
    // fault, even if reversed by only 1e-9.
    const struct
    {
        double low, high;
        tKFPXScaledRange range;
        double coverage;
        int32_t status = 0;
    } cases[] = {
        {0, 1e-15, plusMinus(10, volts), 5e-17},
        {0, 10.00000005, scaledRange(0, 10, volts), 1.000000005},
        {0, 10.0000002, scaledRange(0, 10, volts), 0},
        {-0.00000005, 0, scaledRange(0, 10, volts), 5e-9},
        {0, 0.5, scaledRange(0.1, 1, volts), 0},
        {0, 1, plusMinus(10, rangeUnit::amperes), 0},
        {0, 1, {scaledQuantity(0, rangeUnit::amperes), scaledQuantity(1, volts)}, 0},
        {1, 1, scaledRange(1, 1, volts), 0},
        {1, 0.5, plusMinus(10, volts), 0, statuses::internalFault},
        {0, 0, {{1, -9, volts}, {0, 0, volts}}, 0, statuses::internalFault},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        EXPECT_DOUBLE_EQ(compareRangesWithTolerance(c.low, c.high, volts, c.range, status), c.coverage) << &c - cases;
        EXPECT_EQ(status.code(), c.status) << &c - cases;
    }
}

TEST(RangeComparisons, ordersBipolarRangesFirstAndWideOnesBeforeNarrowOnes)
{
    // With so small an interval, 1 to 2 V covers nothing and therefore precedes 0 to 10 V, whose
    // share is 1e-16.
    const tCoverageComparator zero{0, 1e-15, volts};
    const tKFPXScaledRange ordered[] = {plusMinus(10, volts), plusMinus(0.005, volts), scaledRange(1, 2, volts),
                                        scaledRange(0, 10, volts), scaledRange(0, 5, volts)};
    // Comparing each range with itself as well shows that the order is strict, as sorting
    // requires.
    for (const auto& a : ordered)
        for (const auto& b : ordered)
            EXPECT_EQ(isRangeOrderedBefore(zero, &a, &b), &a < &b) << &a - ordered << " " << &b - ordered;
    EXPECT_FALSE(isRangeOrderedBefore(zero, ordered, nullptr));
    EXPECT_FALSE(isRangeLarger(zero, nullptr, ordered));
}
