// What the timing chip's attribute reflector answers: nothing, unless a test fills this state of the simulation.
#pragma once

#include "kvaqxfu/tValue.h"
#include "sim/tStates.h"

namespace nSimulation
{

struct tTimingChipAttributes : iState
{
    std::map<uint32_t, nKVVLU100::iValue> values;
};

}
