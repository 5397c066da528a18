// Rates and delays are doubles, the hardware counts in whole ticks. Everything here is defined for NaN and infinities.
#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <concepts>
#include <cstdint>
#include <limits>

namespace nKVMEX100
{

// Absolute, in the unit of whatever is compared.
inline constexpr double defaultTolerance = 1e-7;

// Cuts toward zero like a cast, but stops at the ends of the type. NaN gives 0.
template <std::integral Integer> constexpr Integer clampedCast(double value)
{
    using tLimits = std::numeric_limits<Integer>;
    if (value >= static_cast<double>(tLimits::max())) return tLimits::max();
    if (value > static_cast<double>(tLimits::min())) return static_cast<Integer>(value);
    return value <= static_cast<double>(tLimits::min()) ? tLimits::min() : 0;
}

inline uint32_t ceilToInteger(double value)
{
    return clampedCast<uint32_t>(std::ceil(value));
}

inline uint32_t floorToInteger(double value)
{
    return clampedCast<uint32_t>(value);
}

// To the nearest, halves upwards.
inline uint32_t roundToNearestUInt32(double value)
{
    return clampedCast<uint32_t>(value + 0.5);
}

// A quotient that misses a whole number only by rounding must not cost, or gain, a tick.
inline uint32_t ceilToUInt32(double value, double tolerance = defaultTolerance)
{
    return ceilToInteger(value - tolerance);
}

inline uint32_t floorToUInt32(double value, double tolerance = defaultTolerance)
{
    return floorToInteger(value + tolerance);
}

// Compares as equal to whatever is identical, or closer than the tolerance: `tTolerantDouble{rate} <= fastest`.
struct tTolerantDouble
{
    double value = 0.0;
    double tolerance = defaultTolerance;

    constexpr std::partial_ordering operator<=>(double other) const
    {
        const bool close = value - other < tolerance && other - value < tolerance;
        return close ? std::partial_ordering::equivalent : value <=> other;
    }
    constexpr bool operator==(double other) const { return std::is_eq(*this <=> other); }

    // The smaller of the two tolerances counts.
    constexpr std::partial_ordering operator<=>(const tTolerantDouble& other) const
    {
        return tTolerantDouble{value, std::min(tolerance, other.tolerance)} <=> other.value;
    }
    constexpr bool operator==(const tTolerantDouble& other) const { return std::is_eq(*this <=> other); }
};

}
