// Chooses how a delta-sigma converter gets from its timebase to a sample rate. The converter samples much faster than
// asked (by its mode's factor), and delivers one sample for so many; so the sample rate is timebase / (factor x
// divisor).
#pragma once

#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

// A choice of mode and divisor.
struct tOversampling
{
    uint32_t totalDivisor() const { return mode->factor * divisor; }
    // The entry of the divisor in the mode's list. Null for a mode that can divide by any number, and so has no list.
    const tDecimation* decimation() const;
    // The fixed part of the converter's delay, in ticks of the chassis, by the place of the decimation in the mode's
    // list.
    uint32_t fixedDelayOfDecimation() const;
    // The fixed part of the delay, in ticks of the chassis, by whether the converter divides at all.
    uint32_t fixedDelay() const;
    // The part of the delay that grows with the divisor.
    double delayOfDivisor() const;

    const tOversampleMode* mode = nullptr;
    // 0 means that the rate can't be had.
    uint32_t divisor = 0;
};

// How far a quotient of the timebase may be off and still count as a whole number. It is half a period of the timebase,
// taken as a plain number.
inline double toleranceOf(double timebase)
{
    return 1 / (2 * timebase);
}

// Answers the largest divisor of the mode that still gives at least the rate, or 0 when that lies outside the mode's
// divisors.
uint32_t findDivisorForRate(const tOversampleMode&, double timebase, double rate);
// Picks the mode and divisor that give the slowest rate which is at least the wanted one. Of equal ones the last mode
// wins. The caps need at least one mode.
tOversampling chooseOversampling(const tOversampleCaps&, double timebase, double rate);
// Answers the highest rate that doesn't exceed the limit.
double highestRateWithin(const tOversampleCaps&, double timebase, double limit);

}
