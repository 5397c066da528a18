// How a module holds the rate at which it sends its samples: it idles for some ticks between two scans.
#pragma once

#include "kvkiwano/numbers.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

// Rates are samples per second, of all channels of the module together.
struct tIdlePacing
{
    double rateWith(uint32_t idleTicks) const { return rateOf(channels, channels, idleTicks); }
    bool reaches(double rate) const
    {
        return rate <= rateWith(caps.idleTicks.least) && rate >= rateWith(caps.idleTicks.most);
    }
    uint32_t idleTicksFor(double rate) const
    {
        return nKVMEX100::roundToNearestUInt32(ticksPerSecond() * channels / rate - busyTicks(channels));
    }

    // What all modules of a chassis can hold together, by its channels and by the fewest and the most on one module.
    tLimits ratesOfChassis(uint32_t all, uint32_t fewest, uint32_t most) const
    {
        return {std::ceil(rateOf(most, fewest, caps.idleTicks.most) / (static_cast<double>(most) / all)),
                std::floor(rateOf(fewest, most, caps.idleTicks.least) / (static_cast<double>(fewest) / all))};
    }

    double ticksPerSecond() const { return ticksPerCycle * caps.clockRate; }
    // No gap follows the last sample.
    double busyTicks(uint32_t samples) const
    {
        return static_cast<double>(ticksPerCycle) * (caps.sampleCycles + caps.gapCycles) * samples - caps.gapCycles;
    }
    double rateOf(uint32_t samples, uint32_t inScanOf, uint32_t idleTicks) const
    {
        return samples * ticksPerSecond() / (busyTicks(inScanOf) + idleTicks);
    }

    const tIdleTimingCaps& caps;
    uint32_t ticksPerCycle;
    uint32_t channels;
};

}
