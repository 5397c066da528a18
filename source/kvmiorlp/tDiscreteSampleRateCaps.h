// What is known of a delta-sigma converter at one of its sample rates: above all the delay of its channels, which
// depends on how a channel is set up. The clock experts of delta-sigma modules (`kvmiox/talsa/ai/moduleClocks`) use it
// to line up modules that start in step.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include <array>
#include <span>

namespace nKVMRXLP100
{

struct tDiscreteSampleRateCaps
{
    // What the kind of measurement adds to a channel's delay.
    struct tMeasurementAddend
    {
        // One of `usagePosition`.
        int32_t measurement = 0;
        double addend = 0;
    };

    // What a setting of the channel adds to its delay: one part always, another only together with its filter.
    struct tSettingAddends
    {
        uint32_t setting = 0;
        double always = 0;
        double withFilter = 0;
    };

    // The delays of channels on one range.
    struct tEntry
    {
        // Null stands for all ranges that have no entry of their own.
        const nKVMRX100::tKFPXScaledRange* range = nullptr;
        double base = 0;
        std::span<const tMeasurementAddend> measurements{};
        std::span<const tSettingAddends> settings{};
    };

    // Answers the delay for a channel on a range, in seconds, whatever its name says: the base of the range's entry,
    // and what the measurement and the setting add to it.
    static double getRate(const tDiscreteSampleRateCaps*, const nKVMRX100::tKFPXScaledRange*, int32_t measurement,
                          uint32_t setting, bool isFiltered, tStatus2&);

    double sampleRate = 0;
    // The last entry has no range, so one always fits.
    std::span<const tEntry> entries{};
    // The part of the delay that grows with the sample period, in such periods.
    double delaySamples = 0;
    // The part of the delay that grows with the timebase's period, in such periods: for a divisor that is 1, even, or
    // odd.
    std::array<double, 3> delayTicks{};
};

}
