// The host buffer that a continuous task gets when its user names no size.
#pragma once

#include <algorithm>
#include <cstdint>

namespace nKVEXS200
{

inline constexpr uint32_t leastContinuousBufferSize = 10000;

// The size in samples per channel: those of one second, as far as 32 bits hold them, but never too few.
constexpr uint32_t getDefaultContinuousBufferSize(double rate)
{
    return rate > leastContinuousBufferSize ? static_cast<uint32_t>(std::min(rate, double{UINT32_MAX}))
                                            : leastContinuousBufferSize;
}

}
