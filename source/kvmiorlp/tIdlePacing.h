// How some modules hold the rate at which they send their samples: they idle for some ticks between two scans.
#pragma once

#include "kvkiwano/numbers.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

// Converts between idle ticks and sample rates. Rates are samples per second, of all channels of the module together.
struct tIdlePacing
{
    // The rate that the module has when it idles for so long.
    double rateWith(uint32_t idleTicks) const { return rateOf(channels, channels, idleTicks); }
    // Tells whether some number of idle ticks gives the rate.
    bool reaches(double rate) const
    {
        return rate <= rateWith(caps.idleTicks.least) && rate >= rateWith(caps.idleTicks.most);
    }
    // The number of idle ticks that comes closest to the rate.
    uint32_t idleTicksFor(double rate) const
    {
        return nKVMEX100::roundToNearestUInt32(ticksPerSecond() * channels / rate - busyTicks(channels));
    }

    // The slowest and the fastest rate that all modules of a chassis can hold together. `all` is the number of channels
    // in the task; `fewest` and `most` are the numbers on the modules with the fewest and the most.
    tLimits ratesOfChassis(uint32_t all, uint32_t fewest, uint32_t most) const
    {
        return {std::ceil(rateOf(most, fewest, caps.idleTicks.most) / (static_cast<double>(most) / all)),
                std::floor(rateOf(fewest, most, caps.idleTicks.least) / (static_cast<double>(fewest) / all))};
    }

    double ticksPerSecond() const { return ticksPerCycle * caps.clockRate; }
    // The ticks that sending so many samples takes. There is a gap after each sample but the last.
    double busyTicks(uint32_t samples) const
    {
        return static_cast<double>(ticksPerCycle) * (caps.sampleCycles + caps.gapCycles) * samples - caps.gapCycles;
    }
    // The rate of `samples` samples that are sent once in every scan of `inScanOf` samples.
    double rateOf(uint32_t samples, uint32_t inScanOf, uint32_t idleTicks) const
    {
        return samples * ticksPerSecond() / (busyTicks(inScanOf) + idleTicks);
    }

    const tIdleTimingCaps& caps;
    // How many ticks a cycle of the module's clock has.
    uint32_t ticksPerCycle;
    uint32_t channels;
};

}
