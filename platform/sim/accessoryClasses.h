// What the store knows of accessories that aren't connected yet. The ID of a class is the product ID of its members.
#pragma once

#include "sim/tStates.h"

#include <cstdint>

namespace nSimulation
{

// Of the simulation.
struct tAccessoryClasses : iState
{
    std::map<uint32_t, std::string> names;
};

// Of a device.
struct tSupportedAccessories : iState
{
    std::vector<uint32_t> classIDs;
};

}
