// The terminals of a module's connector are found by key. The terminals of an analog input have its number plus one of
// these offsets as their key.
#pragma once

#include <cstdint>

namespace nKVMRX100::terminalOffset
{

// The input has no such terminal.
inline constexpr int32_t none = -1;
// The positive terminal of the input.
inline constexpr int32_t input = 0;
// The negative terminal of a differential input.
inline constexpr int32_t negative = 8;
// The terminal that feeds a sensor.
inline constexpr int32_t excitation = 400;
// The terminal to which that current returns.
inline constexpr int32_t excitationReturn = 420;
// The terminal that measures the excitation at the sensor.
inline constexpr int32_t sense = 440;
// The terminal by which the module completes a quarter bridge.
inline constexpr int32_t completion = 446;

}
