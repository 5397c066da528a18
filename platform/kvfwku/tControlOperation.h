// A command to one primitive of a runtime: the hardware block that was made from a settings record.
#pragma once

#include <cstdint>

namespace nKVRTL100
{

inline constexpr uint32_t noRuntimePrimitiveID = 0xFFFFFFFF;

struct tControlOperation
{
    uint32_t runtimePrimitiveID = noRuntimePrimitiveID;
    uint32_t code = 0;

    friend bool operator==(const tControlOperation&, const tControlOperation&) = default;
};

}
