// One of the sample rates of a delta-sigma converter, with a figure that depends on how the channel is set up. The
// clock experts take it for the channel's delay, in seconds.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include <array>
#include <span>

namespace nKVMRXLP100
{

struct tDiscreteSampleRateCaps
{
    struct tModeAddend
    {
        int32_t mode = 0;
        double addend = 0;
    };

    struct tSettingAddends
    {
        uint32_t setting = 0;
        double always = 0;
        double withFlag = 0;
    };

    struct tEntry
    {
        const nKVMRX100::tKFPXScaledRange* range = nullptr;
        double base = 0;
        std::span<const tModeAddend> modes{};
        std::span<const tSettingAddends> settings{};
    };

    // The base of the range's entry, and what the mode and the setting add to it.
    static double getRate(const tDiscreteSampleRateCaps*, const nKVMRX100::tKFPXScaledRange*, int32_t mode,
                          uint32_t setting, bool flag, tStatus2&);

    double sampleRate = 0;
    std::span<const tEntry> entries{}; // the last has no range: it stands for all others
    double delaySamples = 0;
    std::array<double, 3> delayTicks{}; // for a divisor that is 1, even, odd
};

}
