// Conversions and comparisons between the doubles in which users state rates and delays, and the whole ticks in which
// the hardware counts them. All of them are defined for NaN and infinities too, which a division by a rate of zero
// gives.
#pragma once

#include <algorithm>
#include <cmath>
#include <compare>
#include <concepts>
#include <cstdint>
#include <limits>

namespace nKVMEX100
{

// Two numbers that are closer than this count as equal. It is an absolute difference, so it is in the unit of the
// numbers: for rates, a ten-millionth of a hertz.
inline constexpr double defaultTolerance = 1e-7;

// Cuts toward zero like a cast. A plain cast is undefined for numbers that the type can't hold; this one gives the
// nearest end of the type, and 0 for NaN.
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

// Rounds to the nearest whole number, and halves upwards.
inline uint32_t roundToNearestUInt32(double value)
{
    return clampedCast<uint32_t>(value + 0.5);
}

// Rounds a number of ticks up, unless it exceeds a whole number by no more than the tolerance. 80 MHz divided by a rate
// is often a whole number but for a rounding error, which mustn't cost a tick.
inline uint32_t ceilToUInt32(double value, double tolerance = defaultTolerance)
{
    return ceilToInteger(value - tolerance);
}

// Rounds a number of ticks down, unless it falls short of a whole number by no more than the tolerance, for the same
// reason as `ceilToUInt32`.
inline uint32_t floorToUInt32(double value, double tolerance = defaultTolerance)
{
    return floorToInteger(value + tolerance);
}

// A double whose comparisons take it as equal to whatever is identical or closer than the tolerance.
// `tTolerantDouble{rate} <= fastest` is true also for a rate that exceeds the fastest by a rounding error.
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

    // Between two tolerant numbers, the smaller of their tolerances counts.
    constexpr std::partial_ordering operator<=>(const tTolerantDouble& other) const
    {
        return tTolerantDouble{value, std::min(tolerance, other.tolerance)} <=> other.value;
    }
    constexpr bool operator==(const tTolerantDouble& other) const { return std::is_eq(*this <=> other); }
};

}
