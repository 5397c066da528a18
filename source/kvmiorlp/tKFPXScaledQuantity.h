// Voltages, currents and other quantities with their unit, for ranges and excitations. They are stored exactly, as a
// mantissa with a power of ten, because they are compared for equality; doubles would differ by rounding errors.
#pragma once

#include "kvdiagu/tStatus2.h"

#include <cstdint>

namespace nKVMRX100
{

struct tTaggedQuantity;

struct tKFPXScaledQuantity
{
    int32_t mantissa = 0;
    int16_t exponent = 0;
    // One of `rangeUnit`.
    int16_t unit = 0;

    // Brings both quantities to the lower of their exponents. This fails, and changes neither, when the units differ,
    // when the exponents aren't a multiple of three apart, or when a mantissa outgrows 32 bits.
    static void alignExponents(tKFPXScaledQuantity& a, tKFPXScaledQuantity& b, tStatus2&);

    // Compares two quantities and their kinds. Quantities that can't be aligned leave that error, and their mantissas
    // are then compared as they are.
    static bool isEqual(const tTaggedQuantity& a, const tTaggedQuantity& b, tStatus2&);
};

// A quantity of a certain kind, such as an excitation.
struct tTaggedQuantity
{
    uint32_t kind = 0;
    tKFPXScaledQuantity value;
};

struct tKFPXScaledRange
{
    tKFPXScaledQuantity low;
    tKFPXScaledQuantity high;

    static bool isEqual(const tKFPXScaledRange& a, const tKFPXScaledRange& b, tStatus2&);
};

// Answers the quantity in its plain unit. The tables use the engineering steps from femto to mega; any other exponent
// counts as 0.
constexpr double valueToDouble(const tKFPXScaledQuantity& quantity)
{
    const double mantissa = quantity.mantissa;
    switch (quantity.exponent)
    {
    case -15: return mantissa * 1e-15;
    case -12: return mantissa * 1e-12;
    case -9: return mantissa * 1e-9;
    case -6: return mantissa * 1e-6;
    case -3: return mantissa * 1e-3;
    case 3: return mantissa * 1e3;
    case 6: return mantissa * 1e6;
    default: return mantissa;
    }
}

// Writes a quantity for a table: 0.065 becomes 65 thousandths. A value with too many digits doesn't compile.
consteval tKFPXScaledQuantity scaledQuantity(double value, int16_t unit)
{
    double scale = 1;
    for (int exponent = 0;; exponent -= 3, scale *= 1000)
    {
        const auto mantissa = static_cast<int32_t>(value * scale + (value < 0 ? -0.5 : 0.5));
        if (mantissa / scale == value) return {mantissa, static_cast<int16_t>(exponent), unit};
    }
}

consteval tKFPXScaledRange scaledRange(double low, double high, int16_t unit)
{
    return {scaledQuantity(low, unit), scaledQuantity(high, unit)};
}

// Writes a range that is symmetric about zero.
consteval tKFPXScaledRange plusMinus(double high, int16_t unit)
{
    return scaledRange(-high, high, unit);
}

// Compares a range with two numbers, exactly and whatever the unit.
constexpr bool hasLimits(const tKFPXScaledRange& range, double low, double high)
{
    return valueToDouble(range.low) == low && valueToDouble(range.high) == high;
}

}
