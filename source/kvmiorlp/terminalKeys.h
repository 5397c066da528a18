// A connector's terminals are found by key. Those of an analog input are its own number plus one of these.
#pragma once

#include <cstdint>

namespace nKVMRX100::terminalOffset
{

inline constexpr int32_t none = -1; // no such terminal
inline constexpr int32_t input = 0;
inline constexpr int32_t negative = 8;
inline constexpr int32_t excitation = 400;
inline constexpr int32_t excitationReturn = 420;
inline constexpr int32_t sense = 440;
inline constexpr int32_t completion = 446;

}
