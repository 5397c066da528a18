// Arithmetic on times of 64 bits for whole seconds and 64 for their fraction (`tSSTimeAbsolute`), and their conversion
// to and from counts of a unit since an epoch. Tasks start at such times, and clocks of chassis are compared by them.
// Units, epochs and rounding modes are those of `numbers/others.h`.
//
// Unlike most functions of the library, these work under an error too. An unknown unit, epoch or mode is reported as
// `unknownValue`. A result that doesn't fit is reported as `numberTooLarge`, and is stored wrapped.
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
// Multiplies two times as numbers of seconds, and rounds the product to the nearest. Answers false when it doesn't fit.
bool multiplyTime(tSSTimeAbsolute& time, const tSSTimeAbsolute& factor);
// Divides two times as numbers of seconds, and cuts the quotient towards zero. A divisor of zero gives zero.
tSSTimeAbsolute divideTime(const tSSTimeAbsolute& dividend, const tSSTimeAbsolute& divisor);
// Shifts the time's 128 bits to the right, or for a negative count to the left. A signed shift to the right keeps the
// sign.
void shiftTime128(tSSTimeAbsolute&, int32_t count, bool isSigned);

// "Standard" are the units and the epoch of `tSSTimeAbsolute` itself: seconds, counted from 1904.
enum class tTimeDirection : uint32_t
{
    toStandard = 1,
    fromStandard = 2
};

// Takes the seconds of the time as a count of the unit and makes them standard, or the other way round.
void scaleTimeByUnit(tTimeDirection, uint32_t unit, tSSTimeAbsolute&, tStatus2&);
// Changes the epoch from which the time counts.
void shiftTimeEpoch(tTimeDirection, uint32_t epoch, tSSTimeAbsolute&, tStatus2&);
// Rounds to whole seconds, or whatever unit the time was scaled to. A result outside the limits is reported, but kept.
void roundTimeToInteger(uint32_t mode, int64_t maximum, int64_t minimum, tSSTimeAbsolute&, tStatus2&);

// Answers how many of the units a span of time lasts.
int64_t timeToCount(tSSTimeAbsolute, uint32_t unit, uint32_t mode, tStatus2&);
// Answers how many of the units have passed between the epoch and a point in time.
int64_t timeToCountSinceEpoch(tSSTimeAbsolute, uint32_t epoch, uint32_t unit, uint32_t mode, tStatus2&);

// Converts a point in time to the form of the sync service: seconds and nanoseconds since an epoch.
tTimescaleTime splitTime(const tSSTimeAbsolute&, uint32_t epoch, uint32_t mode, tStatus2&);
// Converts a point in time from the form of the sync service: seconds and nanoseconds since an epoch.
tSSTimeAbsolute joinTime(const tTimescaleTime&, uint32_t epoch, tStatus2&);

}

namespace nKVMRX100
{

// Makes a span of time from a count of a unit.
tSSTimeAbsolute makeTimeValue(int64_t count, uint32_t unit, tStatus2&);
// Makes a span of time from nanoseconds. It needs no status, because every count of them fits.
tSSTimeAbsolute makeTimeFromUnitCount(int64_t nanoseconds);
// Makes a point in time from a count of a unit since an epoch.
tSSTimeAbsolute makeTimeFromEpochValue(int64_t value, uint32_t epoch, uint32_t unit, tStatus2&);

}
