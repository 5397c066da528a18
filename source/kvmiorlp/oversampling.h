// How a delta-sigma converter gets from its timebase to a sample rate: timebase / (factor x divisor).
#pragma once

#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

struct tOversampling
{
    uint32_t totalDivisor() const { return mode->factor * divisor; }
    // Null for a mode that doesn't list its decimations.
    const tDecimation* decimation() const;
    // The converter's delay in ticks, by the place of the decimation or by whether it divides at all.
    uint32_t fixedDelayOfDecimation() const;
    uint32_t fixedDelay() const;
    double delayOfDivisor() const;

    const tOversampleMode* mode = nullptr;
    uint32_t divisor = 0; // 0: the rate can't be had
};

// Half a timebase period, taken as a number: the slack in all that is worked out from that timebase.
inline double toleranceOf(double timebase)
{
    return 1 / (2 * timebase);
}

// The largest divisor of the mode that gives at least the rate. 0 when that lies outside its divisors.
uint32_t findDivisorForRate(const tOversampleMode&, double timebase, double rate);
// The slowest way that gives at least the rate; of equal ones the last. There has to be a mode.
tOversampling chooseOversampling(const tOversampleCaps&, double timebase, double rate);
// The highest rate that doesn't exceed the limit.
double highestRateWithin(const tOversampleCaps&, double timebase, double limit);

}
