/*
 * Checks the numeric helpers that must cope with rounding noise, infinities and unknown values.
 * Conversions to integers clamp to the range of their target, and the tolerant ones first accept a
 * nearby whole number. tTolerantDouble applies a similar tolerance to comparisons. The f64k type
 * carries a possibly unset double through arithmetic, and the loss is reported into a status when
 * the value is finally needed.
 */
#include "kvkiwano/numbers.h"

#include "kvkiwano/f64k.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMEX100;

namespace
{

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();

}

TEST(Numbers, becomeCountsWithinTheirRange)
{
    constexpr uint32_t most = 4294967295;
    const struct
    {
        double value;
        uint32_t floor, ceiling, tolerantFloor, tolerantCeiling;
    } cases[] = {
        {3.0000000001, 3, 4, 3, 3},
        {2.99999999995, 2, 3, 3, 3},
        {3.001, 3, 4, 3, 4},
        {-0.5, 0, 0, 0, 0},
        {-infinity, 0, 0, 0, 0},
        {4294967294.5, most - 1, most, most - 1, most},
        {4294967295.2, most, most, most, most},
        {infinity, most, most, most, most},
        {notANumber, 0, 0, 0, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(
            std::tuple(floorToInteger(c.value), ceilToInteger(c.value), floorToUInt32(c.value), ceilToUInt32(c.value)),
            std::tuple(c.floor, c.ceiling, c.tolerantFloor, c.tolerantCeiling))
            << c.value;

    // The largest 64-bit numbers are no doubles: the double nearest to them is one too many.
    EXPECT_EQ(clampedCast<int64_t>(0x1p63), INT64_MAX);
    EXPECT_EQ(clampedCast<uint64_t>(0x1p64), UINT64_MAX);
    EXPECT_EQ(clampedCast<int64_t>(-1e30), INT64_MIN);
    EXPECT_EQ(clampedCast<int16_t>(notANumber), 0);
}

TEST(TolerantDouble, isEqualToWhatIsCloserThanTheTolerance)
{
    EXPECT_TRUE(tTolerantDouble{1.0} <= 0.99999995);
    EXPECT_FALSE(tTolerantDouble{1.0} <= 0.9);
    // The gap is exactly 0.5, which is not closer than a tolerance of 0.5, so the order counts;
    // with 0.6 both are equal.
    EXPECT_TRUE((5.0 < tTolerantDouble{5.5, 0.5}));
    EXPECT_FALSE((5.0 < tTolerantDouble{5.5, 0.6}));
    // The gap of 0.5 exceeds the tolerance of the right side, and the larger one on the left does
    // not make them equal.
    EXPECT_TRUE((tTolerantDouble{5.5, 0.6} > tTolerantDouble{5.0, 0.1}));
    // Infinity minus infinity is not a number, so a test of the distance alone would miss this
    // equality.
    EXPECT_TRUE(tTolerantDouble{infinity} == infinity);
    EXPECT_FALSE(tTolerantDouble{notANumber} <= 1.0 || tTolerantDouble{notANumber} >= 1.0);
}

TEST(OptionalDouble, calculatesWithKnownValuesAndReportsAnUnknownOne)
{
    tStatus2 status;
    EXPECT_EQ((f64k(3.0) * 4.0 / 2.0).getValue(status), 6.0);
    EXPECT_FALSE((f64k(3.0) * f64k()).isSet() || (f64k() / 3.0).isSet());
    // 3 lies a quarter of the way from 2 to 6, and a quarter of the way from 10 to 30 is 15.
    EXPECT_EQ(interpolate(3.0, {2.0, 6.0}, {10.0, 30.0}, status), 15.0);
    EXPECT_TRUE(f64kGreaterThan({5.0, 2.0}, status));
    EXPECT_FALSE(f64kGreaterThan({2.0, 2.0}, status));
    EXPECT_EQ(status.code(), 0);

    // The first value is subtracted from the second; the unset one counts as 0 and is reported.
    EXPECT_EQ(f64kDifference({{}, 5.0}, status), 5.0);
    EXPECT_EQ(status.code(), statuses::optionalValueUnset);
    // The error from before is still held, so the answer is 0 and not 3.
    EXPECT_EQ(f64kDifference({2.0, 5.0}, status), 0.0);

    status.clear();
    EXPECT_EQ(interpolate(3.0, {2.0, {}}, {10.0, 30.0}, status), 0.0);
    EXPECT_EQ(status.code(), statuses::optionalValueUnset);
}
