// Arithmetic on 64.64 times, and their conversion to and from counts of a unit since an epoch. Units, epochs and
// rounding modes are those of numbers/others.h.
//
// These functions work under an error too. An unknown unit, epoch or mode gives unknownValue. A result that doesn't fit
// gives numberTooLarge, and is stored wrapped.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/tSSTimeAbsolute.h"

#include <cstdint>

struct tTimescaleTime;

namespace nKVMEX100
{

constexpr bool isLater(const tSSTimeAbsolute& a, const tSSTimeAbsolute& b)
{
    return a.seconds != b.seconds ? a.seconds > b.seconds : a.fraction > b.fraction;
}

tSSTimeAbsolute addTime(const tSSTimeAbsolute&, const tSSTimeAbsolute&, tStatus2&);
tSSTimeAbsolute subtractTime(const tSSTimeAbsolute&, const tSSTimeAbsolute&, tStatus2&);
// The product is rounded to nearest. False when it doesn't fit.
bool multiplyTime(tSSTimeAbsolute& time, const tSSTimeAbsolute& factor);
// The quotient is cut towards zero. A divisor of zero gives zero.
tSSTimeAbsolute divideTime(const tSSTimeAbsolute& dividend, const tSSTimeAbsolute& divisor);
// To the right; a negative count shifts to the left.
void shiftTime128(tSSTimeAbsolute&, int32_t count, bool isSigned);

// "Standard" is seconds, counted from 1904.
enum class tTimeDirection : uint32_t
{
    toStandard = 1,
    fromStandard = 2
};

void scaleTimeByUnit(tTimeDirection, uint32_t unit, tSSTimeAbsolute&, tStatus2&);
void shiftTimeEpoch(tTimeDirection, uint32_t epoch, tSSTimeAbsolute&, tStatus2&);
void roundTimeToInteger(uint32_t mode, int64_t maximum, int64_t minimum, tSSTimeAbsolute&, tStatus2&);

int64_t timeToCount(tSSTimeAbsolute, uint32_t unit, uint32_t mode, tStatus2&);
int64_t timeToCountSinceEpoch(tSSTimeAbsolute, uint32_t epoch, uint32_t unit, uint32_t mode, tStatus2&);

// To and from the seconds and nanoseconds since an epoch in which the sync service counts.
tTimescaleTime splitTime(const tSSTimeAbsolute&, uint32_t epoch, uint32_t mode, tStatus2&);
tSSTimeAbsolute joinTime(const tTimescaleTime&, uint32_t epoch, tStatus2&);

}

namespace nKVMRX100
{

// A span of time.
tSSTimeAbsolute makeTimeValue(int64_t count, uint32_t unit, tStatus2&);
// The same in a unit of which every count fits.
tSSTimeAbsolute makeTimeFromUnitCount(int64_t nanoseconds);
// A point in time.
tSSTimeAbsolute makeTimeFromEpochValue(int64_t value, uint32_t epoch, uint32_t unit, tStatus2&);

}
