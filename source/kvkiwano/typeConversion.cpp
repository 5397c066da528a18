/*
 * Makes register words from doubles; the fixed-point form scales first and leaves checking and
 * cutting to the other.
 */
#include "kvkiwano/typeConversion.h"

#include "kvdiagu/tReport.h"

#include <cmath>

namespace nKVKIWANO_1_0
{
namespace
{

constexpr char sourceFile[] = "typeConversion";

}

uint32_t toU32Checked(double value, tStatus2& status)
{
    const bool fits = value >= INT32_MIN && value <= UINT32_MAX;
    if (!fits) report(status, statuses::internalFault, sourceFile, 87);
    // Going through int64_t turns -1 into 0xFFFFFFFF; a direct cast of a negative double is
    // undefined.
    return status.isError() ? 0 : static_cast<uint32_t>(static_cast<int64_t>(value));
}

uint32_t toFixedPoint32(double value, uint32_t fractionBits, tStatus2& status)
{
    return toU32Checked(value * std::exp2(fractionBits), status);
}

}
