// What calibration has to know about each range of a module: how its constants are scaled, and how far they may stray.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include <optional>
#include <span>

namespace nKVMRXLP100
{

struct tCalConstantLimits
{
    double upper = 0;
    double nominal = 0;
    double lower = 0;
};

struct tCalLimits
{
    tCalConstantLimits offset{};
    tCalConstantLimits gain{};
};

struct tCalRanges
{
    using tRange = nKVMRX100::tKFPXScaledRange;

    struct tInputEntry
    {
        tRange range{};
        tCalLimits limits{};
    };

    // A constant is stored in units of ten to the power of its exponent.
    struct tScalingEntry
    {
        tRange range{};
        int32_t offsetExponent = 0;
        int32_t gainExponent = 0;
    };

    struct tOutputEntry
    {
        int32_t mode = 0; // stands for the reference of the output
        tCalLimits limits{};
    };

    // Each answers the first entry that matches. Finding none is no error; having no table is.
    static const tInputEntry* findRangeByID(const tCalRanges*, const tRange*, tStatus2&);
    static const tScalingEntry* findRangeByKey(const tCalRanges*, const tRange*, tStatus2&);
    static const tOutputEntry* findByMode(const tCalRanges*, int32_t mode, tStatus2&);
    // The narrowest range that holds the interval. One of which it covers next to nothing doesn't count.
    static const tScalingEntry* findBestRange(const tCalRanges*, double low, double high, int32_t unit, tStatus2&);

    // The scalings are in the order of the module's ranges, and so of their constants in its EEPROM.
    std::optional<size_t> indexOfRange(double low, double high) const;

    std::span<const tInputEntry> inputLimits{};
    std::span<const tScalingEntry> scalings{};
    std::span<const tOutputEntry> outputLimits{};
};

}
