/*
 * Checks arithmetic, rounding and epoch conversion of times held as whole seconds and a fraction
 * in units of 2^-64. The fraction always counts upwards, so -1.5 is written as {half, -2}.
 * Absolute times count from 1904, and conversions to or from another epoch add the distance
 * between the two. Functions with a status still compute and store a result when they report an
 * error, and the first error stays, so tests that expect several errors clear the status in
 * between. Most tests run a table of cases and name the failing one by its index or input.
 */
#include "kvkiwano/timeValues.h"

#include "kvclkapi/kvclkapi.h"
#include "kvdiagu/tReport.h"
#include "numbers/others.h"

#include <gtest/gtest.h>

#include <chrono>

using namespace nKVMEX100;
using namespace nKVMRX100;

namespace
{

// Fractions of a second in units of 2^-64, so half is 2^63.
constexpr uint64_t quarter = uint64_t{1} << 62, half = 2 * quarter, threeQuarters = 3 * quarter;

TEST(TimeValues, multiplyRoundsOnTheFirstDroppedBitAndKnowsWhatFits)
{
    // The first case is 1.5 * 2.5 = 3.75. Multiplying the smallest fraction by a half drops
    // exactly a set top bit and rounds up to 1, while half - 1 leaves that bit clear and gives 0.
    // A product that does not fit is still stored, wrapped.
    const struct
    {
        tSSTimeAbsolute a, b, product;
        bool fits = true;
    } cases[] = {
        {{half, 1}, {half, 2}, {threeQuarters, 3}},
        {{half, -2}, {half, 2}, {quarter, -4}},
        {{half, -2}, {half, -2}, {quarter, 2}},
        {{1, 0}, {half, 0}, {1, 0}},
        {{1, 0}, {half - 1, 0}, {0, 0}},
        {{UINT64_MAX, -1}, {half - 1, 0}, {0, 0}},
        {{UINT64_MAX, INT64_MAX}, {UINT64_MAX, 0}, {half - 1, INT64_MAX}},
        {{0, INT64_MIN / 2}, {0, 2}, {0, INT64_MIN}},
        {{0, INT64_MIN}, {0, -1}, {0, INT64_MIN}, false},
        // Wraps all the way round to its own sign.
        {{0, (int64_t{1} << 62) + 1}, {0, 4}, {0, 4}, false},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tSSTimeAbsolute time = c.a;
        EXPECT_EQ(multiplyTime(time, c.b), c.fits);
        EXPECT_EQ(time, c.product);
    }
}

TEST(TimeValues, divideCutsTowardsZero)
{
    // One third has no exact fraction, so its last bits are cut, and the negative quotient is the
    // exact negation of the positive one. In the fifth case the quotient lies just above -1 and is
    // cut to {1, -1}, not rounded to -1. Division by zero gives zero.
    const struct
    {
        tSSTimeAbsolute a, b, quotient;
    } cases[] = {
        {{threeQuarters, 3}, {half, 2}, {half, 1}},
        {{0, 1}, {0, 3}, {UINT64_MAX / 3, 0}},
        {{0, 1}, {0, -3}, {-(UINT64_MAX / 3), -1}},
        {{0, -3}, {threeQuarters, -1}, {0, 12}},
        {{UINT64_MAX, INT64_MAX}, {0, INT64_MIN}, {1, -1}},
        {{0, 0}, {0, -7}, {0, 0}},
        {{0, 7}, {0, 0}, {0, 0}},
    };
    for (const auto& c : cases) EXPECT_EQ(divideTime(c.a, c.b), c.quotient) << &c - cases;
}

TEST(TimeValues, shiftTakesAnyCount)
{
    // Positive counts shift right and negative ones left. The value is -1.5: one step right gives
    // -0.75 when signed, but a clear top bit and so INT64_MAX seconds when unsigned. From 128
    // steps on only copies of the sign or zeros remain. INT32_MIN is the count that cannot be
    // negated in 32 bits.
    const struct
    {
        int32_t count;
        bool isSigned;
        tSSTimeAbsolute shifted;
    } cases[] = {
        {0, true, {half, -2}},         {1, true, {quarter, -1}}, {1, false, {quarter, INT64_MAX}},
        {128, true, {UINT64_MAX, -1}}, {128, false, {0, 0}},     {-1, true, {0, -3}},
        {-64, true, {0, INT64_MIN}},   {-128, true, {0, 0}},     {INT32_MIN, true, {0, 0}},
    };
    for (const auto& c : cases)
    {
        tSSTimeAbsolute time{half, -2};
        shiftTime128(time, c.count, c.isSigned);
        EXPECT_EQ(time, c.shifted) << c.count;
    }
}

TEST(TimeValues, roundByEachMode)
{
    // In the order of the columns of byMode. Up means towards positive infinity, so -1.5 becomes
    // -1 there and -2 when rounded down.
    constexpr uint32_t modes[] = {rounding::nearestEven, rounding::towardZero, rounding::up, rounding::down};
    const struct
    {
        tSSTimeAbsolute time;
        int64_t byMode[4];
    } cases[] = {
        {{half, 1}, {2, 1, 2, 1}},      {{half, 2}, {2, 2, 3, 2}},      {{half + 1, 2}, {3, 2, 3, 2}},
        {{half, -2}, {-2, -1, -1, -2}}, {{half, -3}, {-2, -2, -2, -3}}, {{threeQuarters, -1}, {0, 0, 0, -1}},
        {{0, -3}, {-3, -3, -3, -3}},
    };
    for (const auto& c : cases)
        for (size_t m = 0; m < std::size(modes); ++m)
        {
            tSSTimeAbsolute time = c.time;
            tStatus2 status;
            // Both limits are inclusive: 2.5 rounded up gives 3 and the whole number -3 stays,
            // each without an error.
            roundTimeToInteger(modes[m], 3, -3, time, status);
            EXPECT_EQ(time, (tSSTimeAbsolute{0, c.byMode[m]})) << "case " << &c - cases << ", mode " << modes[m];
            EXPECT_EQ(status.code(), 0);
        }
}

TEST(TimeValues, roundingBeyondTheLimitsFailsButStoresTheResult)
{
    // The first time passes the upper limit only by being rounded, since just over 3 becomes 4.
    // The second is whole and lies below the lower limit from the start.
    for (auto [time, rounded] : {std::pair<tSSTimeAbsolute, int64_t>{{1, 3}, 4}, {{0, -4}, -4}})
    {
        tStatus2 status;
        roundTimeToInteger(rounding::up, 3, -3, time, status);
        EXPECT_EQ(status.code(), statuses::numberTooLarge);
        EXPECT_EQ(time.seconds, rounded);
    }
}

TEST(TimeValues, everyUnitConvertsBothWays)
{
    // Two seconds keep the attoseconds within 64 bits, which hold a little over nine seconds of
    // them. Each count is exact, so the rounding mode has no influence.
    const struct
    {
        uint32_t unit;
        int64_t seconds, count;
    } cases[] = {
        {timeUnit::attoseconds, 2, 2'000'000'000'000'000'000},
        {timeUnit::femtoseconds, 2, 2'000'000'000'000'000},
        {timeUnit::picoseconds, 2, 2'000'000'000'000},
        {timeUnit::nanoseconds, -2, -2'000'000'000},
        {timeUnit::hundredNanoseconds, 2, 20'000'000},
        {timeUnit::microseconds, 2, 2'000'000},
        {timeUnit::milliseconds, 2, 2'000},
        {timeUnit::seconds, 2, 2},
        {timeUnit::minutes, -120, -2},
        {timeUnit::hours, 7'200, 2},
        {timeUnit::days, 172'800, 2},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        // 1970 begins 24,107 days of 86,400 seconds after 1904, which makes 2,082,844,800.
        const tSSTimeAbsolute time{0, 2'082'844'800 + c.seconds};
        EXPECT_EQ(timeToCountSinceEpoch(time, epoch::year1970, c.unit, rounding::down, status), c.count);
        EXPECT_EQ(makeTimeFromEpochValue(c.count, epoch::year1970, c.unit, status), time);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST(TimeValues, epochsAgreeWithTheCalendar)
{
    using namespace std::chrono;
    for (const uint32_t epochYear : {epoch::year1, epoch::year1601, epoch::year1970})
    {
        tStatus2 status;
        // The epoch constants are the years themselves, so the calendar of the standard library
        // can work out the distance. It is negative for the two years before 1904.
        const seconds since1904 = sys_days(year(static_cast<int>(epochYear)) / 1 / 1) - sys_days(year(1904) / 1 / 1);
        EXPECT_EQ(makeTimeFromEpochValue(0, epochYear, timeUnit::seconds, status).seconds, since1904.count());
    }
}

TEST(TimeValues, countsReportWhatIsUnknownOrTooLarge)
{
    // The first three cases have one unknown argument each. With INT64_MAX seconds the shift to
    // 1601 overflows by itself, whereas in the next case the shifted time is INT64_MAX and a
    // fraction, and only rounding up overflows.
    const struct
    {
        tSSTimeAbsolute time;
        uint32_t epoch, unit, mode;
        int32_t code;
    } cases[] = {
        {{}, 1900, timeUnit::seconds, rounding::down, statuses::unknownValue},
        {{}, epoch::year1, timeUnit::attoseconds + 1, rounding::down, statuses::unknownValue},
        {{}, epoch::year1, timeUnit::seconds, 5, statuses::unknownValue},
        {{0, INT64_MAX}, epoch::year1601, timeUnit::seconds, rounding::down, statuses::numberTooLarge},
        {{1, INT64_MAX - 9'561'628'800}, epoch::year1601, timeUnit::seconds, rounding::up, statuses::numberTooLarge},
        // 19e18 wraps to a positive number.
        {{0, 2'082'844'819}, epoch::year1970, timeUnit::attoseconds, rounding::down, statuses::numberTooLarge},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        // A status that already carries endOfBlock must still take the error.
        report(status, statuses::endOfBlock);
        timeToCountSinceEpoch(c.time, c.epoch, c.unit, c.mode, status);
        EXPECT_EQ(status.code(), c.code) << &c - cases;
    }
}

TEST(TimeValues, everyStepOfABuilderRunsAndTheFirstErrorStays)
{
    tStatus2 status;
    // With an unknown unit the count is taken as seconds, and the error is reported besides.
    EXPECT_EQ(makeTimeFromEpochValue(5, epoch::year1970, 0, status), (tSSTimeAbsolute{0, 2'082'844'805}));
    EXPECT_EQ(status.code(), statuses::unknownValue);
    // The sum wraps to a negative number of seconds. That is a different error, but the status
    // keeps the one from the unknown unit.
    EXPECT_LT(makeTimeFromEpochValue(INT64_MAX, epoch::year1970, timeUnit::seconds, status).seconds, 0);
    EXPECT_EQ(status.code(), statuses::unknownValue);
}

TEST(TimeValues, spansOfAnyUnitBelongToNoEpoch)
{
    tStatus2 status;
    EXPECT_EQ(makeTimeValue(1500, timeUnit::milliseconds, status), (tSSTimeAbsolute{half, 1}));
    EXPECT_EQ(status.code(), 0);
    // The lambda gets a status of its own, so the unknown unit leaves the outer one without an
    // error for the next check.
    EXPECT_EQ(withDroppedStatus([](tStatus2& own) { return makeTimeValue(7, 0, own); }), (tSSTimeAbsolute{0, 7}));
    makeTimeValue(INT64_MAX, timeUnit::minutes, status);
    EXPECT_EQ(status.code(), statuses::numberTooLarge);
}

TEST(TimeValues, sumsCarryAndReportWhatDoesNotFit)
{
    tStatus2 status;
    // 1.5 - 2.25 is -0.75, written as a quarter above -1.
    EXPECT_EQ(addTime({half, 1}, {threeQuarters, -3}, status), (tSSTimeAbsolute{half / 2, -1}));
    EXPECT_EQ(subtractTime({0, 1}, {half, 2}, status), (tSSTimeAbsolute{half, -2}));
    EXPECT_EQ(status.code(), 0);
    // The seconds alone would fit; the carry from the two halves makes them overflow.
    addTime({half, INT64_MAX}, {half, 0}, status);
    // Clearing the status is needed, as the next error would otherwise be hidden by this one.
    EXPECT_EQ(std::exchange(status, {}).code(), statuses::numberTooLarge);
    // The borrow for the smallest fraction takes the seconds below INT64_MIN.
    subtractTime({0, INT64_MIN}, {1, 0}, status);
    EXPECT_EQ(status.code(), statuses::numberTooLarge);
}

TEST(TimeValues, nanosecondsThatRoundToASecondAreCarried)
{
    tStatus2 status;
    // The last instant before second 6 after 1970. To the nearest nanosecond its fraction is
    // 1,000,000,000, which has to become a further second and not an out-of-range count.
    const tSSTimeAbsolute almost{UINT64_MAX, 2'082'844'805};
    EXPECT_EQ(splitTime(almost, epoch::year1970, rounding::nearestEven, status), (tTimescaleTime{6, 0}));
    EXPECT_EQ(splitTime(almost, epoch::year1970, rounding::down, status), (tTimescaleTime{5, 999'999'999}));
}

TEST(TimeValues, spansAreBuiltFromNanoseconds)
{
    // 2^64 / 10^9 with its decimals cut. Half a second must still come out exact, which
    // 500,000,000 times this number would not.
    constexpr uint64_t oneNanosecond = 18'446'744'073;
    EXPECT_EQ(makeTimeFromUnitCount(1), (tSSTimeAbsolute{oneNanosecond, 0}));
    EXPECT_EQ(makeTimeFromUnitCount(-1), (tSSTimeAbsolute{-oneNanosecond, -1}));
    EXPECT_EQ(makeTimeFromUnitCount(10'500'000'000), (tSSTimeAbsolute{half, 10}));
}

}
