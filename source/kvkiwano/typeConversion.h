// Doubles as the 32-bit words of registers and calibration constants, which may be signed or not.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVKIWANO_1_0
{

// Cuts toward zero; a negative value gives its two's complement. What fits neither kind of word is an internal fault.
uint32_t toU32Checked(double value, tStatus2&);
uint32_t toFixedPoint32(double value, uint32_t fractionBits, tStatus2&);

}
