// Turns doubles into the 32-bit words of registers and calibration constants. Such a word may hold a signed or an
// unsigned number, so both are accepted.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVKIWANO_1_0
{

// Cuts toward zero. A negative value gives its two's complement. A value that fits neither a signed nor an unsigned
// word is reported as an internal fault.
uint32_t toU32Checked(double value, tStatus2&);
// Converts to a fixed-point number with that many bits behind the point, by the same rules.
uint32_t toFixedPoint32(double value, uint32_t fractionBits, tStatus2&);

}
