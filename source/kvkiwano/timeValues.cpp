#include "kvkiwano/timeValues.h"

#include "kvclkapi/kvclkapi.h"
#include "kvdiagu/tReport.h"
#include "numbers/others.h"

namespace nKVMEX100
{
namespace
{

using tU128 = unsigned __int128;

// A unit of time: how many of it make a second, or for those above a second, how many seconds it lasts.
struct tUnit
{
    uint32_t code;
    int64_t factor;
    bool isBelowASecond;
};

constexpr tUnit units[] = {
    {timeUnit::attoseconds, 1'000'000'000'000'000'000, true},
    {timeUnit::femtoseconds, 1'000'000'000'000'000, true},
    {timeUnit::picoseconds, 1'000'000'000'000, true},
    {timeUnit::nanoseconds, 1'000'000'000, true},
    {timeUnit::hundredNanoseconds, 10'000'000, true},
    {timeUnit::microseconds, 1'000'000, true},
    {timeUnit::milliseconds, 1'000, true},
    {timeUnit::seconds, 1, false},
    {timeUnit::minutes, 60, false},
    {timeUnit::hours, 3'600, false},
    {timeUnit::days, 86'400, false},
};

// An epoch, by how many seconds lie between it and 1904, in which the library's times count.
struct tEpoch
{
    uint32_t code;
    int64_t secondsSince1904;
};

constexpr tEpoch epochs[] = {
    {epoch::year1, epochOffset::from1904To1},
    {epoch::year1601, epochOffset::from1904To1601},
    {epoch::year1970, epochOffset::from1904To1970},
};

template <class Row, size_t size> const Row* lookUp(const Row (&table)[size], uint32_t wanted, tStatus2& status)
{
    for (const Row& row : table)
        if (row.code == wanted) return &row;
    report(status, statuses::unknownValue);
    return nullptr;
}

// A time as one signed number of 128 bits, in units of 2^-64 seconds. The compiler then does the carries.
tU128 bitsOf(const tSSTimeAbsolute& time)
{
    return tU128{static_cast<uint64_t>(time.seconds)} << 64 | time.fraction;
}

tSSTimeAbsolute timeOf(tU128 bits)
{
    return {static_cast<uint64_t>(bits), static_cast<int64_t>(bits >> 64)};
}

tU128 magnitudeOf(const tSSTimeAbsolute& time)
{
    return time.seconds < 0 ? -bitsOf(time) : bitsOf(time);
}

bool signsDiffer(const tSSTimeAbsolute& a, const tSSTimeAbsolute& b)
{
    return (a.seconds < 0) != (b.seconds < 0);
}

// Divides two numbers of 64.64 bits. The integer division gives the whole part of the quotient; the loop adds its 64
// fractional bits one by one, as in long division. Magnitudes are at most 2^127, so doubling a remainder can't
// overflow.
tU128 divideTimeUnsigned(tU128 dividend, tU128 divisor)
{
    tU128 quotient = dividend / divisor;
    tU128 remainder = dividend % divisor;
    for (int bit = 0; bit < 64; ++bit)
    {
        quotient <<= 1;
        remainder <<= 1;
        if (remainder < divisor) continue;
        remainder -= divisor;
        quotient |= 1;
    }
    return quotient;
}

// Tells whether rounding adds one to the whole seconds. These are the floor of the time whatever its sign: -1.5 is -2
// and a half, so rounding it toward zero goes up.
bool roundsUp(uint32_t mode, const tSSTimeAbsolute& time, tStatus2& status)
{
    constexpr uint64_t half = uint64_t{1} << 63;
    switch (mode)
    {
    case rounding::nearestEven: return time.fraction > half || (time.fraction == half && time.seconds % 2 != 0);
    case rounding::towardZero: return time.fraction != 0 && time.seconds < 0;
    case rounding::up: return time.fraction != 0;
    case rounding::down: return false;
    }
    report(status, statuses::unknownValue);
    return false;
}

}

tSSTimeAbsolute addTime(const tSSTimeAbsolute& a, const tSSTimeAbsolute& b, tStatus2& status)
{
    const tSSTimeAbsolute sum = timeOf(bitsOf(a) + bitsOf(b));
    if (!signsDiffer(a, b) && signsDiffer(a, sum)) report(status, statuses::numberTooLarge);
    return sum;
}

tSSTimeAbsolute subtractTime(const tSSTimeAbsolute& a, const tSSTimeAbsolute& b, tStatus2& status)
{
    const tSSTimeAbsolute difference = timeOf(bitsOf(a) - bitsOf(b));
    if (signsDiffer(a, b) && signsDiffer(a, difference)) report(status, statuses::numberTooLarge);
    return difference;
}

bool multiplyTime(tSSTimeAbsolute& time, const tSSTimeAbsolute& factor)
{
    const bool isNegative = signsDiffer(time, factor);
    const tU128 a = magnitudeOf(time), b = magnitudeOf(factor);
    const tU128 wholeA = a >> 64, fractionA = a & UINT64_MAX;
    const tU128 wholeB = b >> 64, fractionB = b & UINT64_MAX;

    // The product of two numbers of two words each, word by word. Whole parts are at most 2^63, so neither the middle
    // nor the top word overflows. The bit below the lowest word that is kept rounds the result.
    const tU128 lowest = fractionA * fractionB;
    const tU128 middle = wholeA * fractionB + fractionA * wholeB + (lowest >> 64) + (lowest >> 63 & 1);
    const tU128 whole = wholeA * wholeB + (middle >> 64);
    const tU128 magnitude = whole << 64 | (middle & UINT64_MAX);

    time = timeOf(isNegative ? -magnitude : magnitude);
    return whole <= UINT64_MAX && (magnitude == 0 || (time.seconds < 0) == isNegative);
}

tSSTimeAbsolute divideTime(const tSSTimeAbsolute& dividend, const tSSTimeAbsolute& divisor)
{
    if (divisor == tSSTimeAbsolute{}) return {};
    const tU128 magnitude = divideTimeUnsigned(magnitudeOf(dividend), magnitudeOf(divisor));
    return timeOf(signsDiffer(dividend, divisor) ? -magnitude : magnitude);
}

void shiftTime128(tSSTimeAbsolute& time, int32_t count, bool isSigned)
{
    const tU128 bits = bitsOf(time);
    // Shifting a negative number's complement and complementing again fills its top with ones.
    const tU128 sign = isSigned && time.seconds < 0 ? ~tU128{0} : 0;
    if (count >= 0)
        time = timeOf(count < 128 ? sign ^ ((sign ^ bits) >> count) : sign);
    else
        time = timeOf(count > -128 ? bits << -count : 0);
}

void scaleTimeByUnit(tTimeDirection direction, uint32_t unitCode, tSSTimeAbsolute& time, tStatus2& status)
{
    const tUnit* unit = lookUp(units, unitCode, status);
    if (!unit) return;
    const tSSTimeAbsolute factor{0, unit->factor};
    // Counts of a small unit are divided to get seconds; counts of a large one are multiplied. The way back is the
    // opposite.
    if (unit->isBelowASecond == (direction == tTimeDirection::toStandard))
        time = divideTime(time, factor);
    else if (!multiplyTime(time, factor))
        report(status, statuses::numberTooLarge);
}

void shiftTimeEpoch(tTimeDirection direction, uint32_t epochCode, tSSTimeAbsolute& time, tStatus2& status)
{
    const tEpoch* epoch = lookUp(epochs, epochCode, status);
    if (!epoch) return;
    const int64_t shift = direction == tTimeDirection::toStandard ? epoch->secondsSince1904 : -epoch->secondsSince1904;
    if (__builtin_add_overflow(time.seconds, shift, &time.seconds)) report(status, statuses::numberTooLarge);
}

void roundTimeToInteger(uint32_t mode, int64_t maximum, int64_t minimum, tSSTimeAbsolute& time, tStatus2& status)
{
    const bool wrapped = __builtin_add_overflow(time.seconds, roundsUp(mode, time, status) ? 1 : 0, &time.seconds);
    time.fraction = 0;
    if (wrapped || time.seconds < minimum || time.seconds > maximum) report(status, statuses::numberTooLarge);
}

int64_t timeToCount(tSSTimeAbsolute time, uint32_t unit, uint32_t mode, tStatus2& status)
{
    scaleTimeByUnit(tTimeDirection::fromStandard, unit, time, status);
    roundTimeToInteger(mode, INT64_MAX, INT64_MIN, time, status);
    return time.seconds;
}

int64_t timeToCountSinceEpoch(tSSTimeAbsolute time, uint32_t epoch, uint32_t unit, uint32_t mode, tStatus2& status)
{
    shiftTimeEpoch(tTimeDirection::fromStandard, epoch, time, status);
    return timeToCount(time, unit, mode, status);
}

tTimescaleTime splitTime(const tSSTimeAbsolute& time, uint32_t epoch, uint32_t mode, tStatus2& status)
{
    constexpr int64_t second = 1'000'000'000;
    // The fraction may round up to a whole second, which is then added to the others.
    const int64_t nanoseconds = timeToCount({time.fraction, 0}, timeUnit::nanoseconds, mode, status);
    tSSTimeAbsolute whole = addTime({0, time.seconds}, {0, nanoseconds / second}, status);
    shiftTimeEpoch(tTimeDirection::fromStandard, epoch, whole, status);
    return {whole.seconds, static_cast<uint32_t>(nanoseconds % second)};
}

tSSTimeAbsolute joinTime(const tTimescaleTime& time, uint32_t epoch, tStatus2& status)
{
    return addTime(nKVMRX100::makeTimeFromEpochValue(time.seconds, epoch, timeUnit::seconds, status),
                   nKVMRX100::makeTimeFromUnitCount(time.nanoseconds), status);
}

}

namespace nKVMRX100
{

using nKVMEX100::tTimeDirection;

tSSTimeAbsolute makeTimeValue(int64_t count, uint32_t unit, tStatus2& status)
{
    tSSTimeAbsolute time{0, count};
    scaleTimeByUnit(tTimeDirection::toStandard, unit, time, status);
    return time;
}

tSSTimeAbsolute makeTimeFromUnitCount(int64_t nanoseconds)
{
    tStatus2 neverSet;
    return makeTimeValue(nanoseconds, timeUnit::nanoseconds, neverSet);
}

tSSTimeAbsolute makeTimeFromEpochValue(int64_t value, uint32_t epoch, uint32_t unit, tStatus2& status)
{
    tSSTimeAbsolute time = makeTimeValue(value, unit, status);
    shiftTimeEpoch(tTimeDirection::toStandard, epoch, time, status);
    return time;
}

}
