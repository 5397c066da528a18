// What calibration has to know about each range of a module: how its constants are scaled, and how far they may stray
// from those of a perfect converter.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include <optional>
#include <span>

namespace nKVMRXLP100
{

// The limits of one constant.
struct tCalConstantLimits
{
    double upper = 0;
    // The constant of a perfect converter.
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

    // The limits of an input range's constants.
    struct tInputEntry
    {
        tRange range{};
        tCalLimits limits{};
    };

    // How the constants of a range are scaled: a constant counts in units of ten to the power of its exponent.
    struct tScalingEntry
    {
        tRange range{};
        int32_t offsetExponent = 0;
        int32_t gainExponent = 0;
    };

    // The limits of the constants of an output with a certain reference.
    struct tOutputEntry
    {
        // Stands for the reference of the output.
        int32_t mode = 0;
        tCalLimits limits{};
    };

    // Finds the limits for exactly this range. Finding none is no error, but a null table is.
    static const tInputEntry* findRangeByID(const tCalRanges*, const tRange*, tStatus2&);
    // Finds the scaling for exactly this range. Finding none is no error, but a null table is.
    static const tScalingEntry* findRangeByKey(const tCalRanges*, const tRange*, tStatus2&);
    // Finds the limits for an output by its mode. Finding none is no error, but a null table is.
    static const tOutputEntry* findByMode(const tCalRanges*, int32_t mode, tStatus2&);
    // Finds the scaling of the narrowest range that holds the interval. A range of which the interval covers next to
    // nothing doesn't count. Finding none is no error, but a null table is.
    static const tScalingEntry* findBestRange(const tCalRanges*, double low, double high, int32_t unit, tStatus2&);

    // Answers the position of a range among the scalings.
    std::optional<size_t> indexOfRange(double low, double high) const;

    std::span<const tInputEntry> inputLimits{};
    // In the order of the module's ranges, and so of their constants in its EEPROM.
    std::span<const tScalingEntry> scalings{};
    std::span<const tOutputEntry> outputLimits{};
};

}
