// A command to one primitive of a runtime: the hardware block that was made from a settings record.
#pragma once

#include <cstdint>

namespace nKVRTL100
{

// Stands for no primitive.
inline constexpr uint32_t noRuntimePrimitiveID = 0xFFFFFFFF;

// The receiver and the code, which is one of controls::supervisor or controls::primitive.
struct tControlOperation
{
    uint32_t runtimePrimitiveID = noRuntimePrimitiveID;
    uint32_t code = 0;

    friend bool operator==(const tControlOperation&, const tControlOperation&) = default;
};

}
