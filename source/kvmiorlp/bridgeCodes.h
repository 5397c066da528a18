// The codes by which the range tables of modules know a bridge configuration.
#pragma once

#include "numbers/values.h"

#include <utility>

namespace nKVMRX100::bridgeCode
{

inline constexpr uint32_t full = 0;
inline constexpr uint32_t half = 1;
inline constexpr uint32_t quarter = 2;
inline constexpr uint32_t unknown = 4;

// Use it with `codeOf` and `valueOfCode`.
inline constexpr std::pair<int32_t, uint32_t> table[] = {{values::bridgeConfiguration::fullBridge, full},
                                                         {values::bridgeConfiguration::halfBridge, half},
                                                         {values::bridgeConfiguration::quarterBridge, quarter},
                                                         {values::bridgeConfiguration::bridgeConfiguration3, 3}};

}
