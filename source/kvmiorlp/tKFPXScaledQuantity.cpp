/*
 * Compares scaled quantities exactly by first bringing them to a common exponent. Equality works
 * on copies, so aligning them leaves the caller's quantities as they were.
 */
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include "kvdiagu/tReport.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace nKVMRX100
{
namespace
{

std::optional<tKFPXScaledQuantity> withExponent(const tKFPXScaledQuantity& quantity, int16_t lowerExponent)
{
    // Steps are factors of 1000: 5 with exponent 0 becomes 5000 with exponent -3, but can never
    // reach -2.
    if ((quantity.exponent - lowerExponent) % 3 != 0) return std::nullopt;
    int64_t mantissa = quantity.mantissa;
    for (int exponent = quantity.exponent; exponent > lowerExponent; exponent -= 3)
    {
        mantissa *= 1000;
        // Checked after each step, so the 64-bit product can't overflow. A mantissa of 3,000,000
        // fails at once, as 3,000,000,000 exceeds 32 bits.
        if (!std::in_range<int32_t>(mantissa)) return std::nullopt;
    }
    return tKFPXScaledQuantity{static_cast<int32_t>(mantissa), lowerExponent, quantity.unit};
}

bool areEqual(tKFPXScaledQuantity a, tKFPXScaledQuantity b, tStatus2& status)
{
    // Tested first because alignment would report differing units as a fault, while here they just
    // mean unequal.
    if (a.unit != b.unit) return false;
    tKFPXScaledQuantity::alignExponents(a, b, status);
    return a.mantissa == b.mantissa;
}

}

void tKFPXScaledQuantity::alignExponents(tKFPXScaledQuantity& a, tKFPXScaledQuantity& b, tStatus2& status)
{
    if (status.isError()) return;
    // Going to the lower exponent only multiplies, so no digits are lost.
    const int16_t exponent = std::min(a.exponent, b.exponent);
    const auto alignedA = withExponent(a, exponent);
    const auto alignedB = withExponent(b, exponent);
    if (a.unit != b.unit || !alignedA || !alignedB)
    {
        report(status, statuses::internalFault);
        return;
    }
    a = *alignedA;
    b = *alignedB;
}

bool tKFPXScaledQuantity::isEqual(const tTaggedQuantity& a, const tTaggedQuantity& b, tStatus2& status)
{
    return a.kind == b.kind && areEqual(a.value, b.value, status);
}

bool tKFPXScaledRange::isEqual(const tKFPXScaledRange& a, const tKFPXScaledRange& b, tStatus2& status)
{
    return areEqual(a.low, b.low, status) && areEqual(a.high, b.high, status);
}

}
