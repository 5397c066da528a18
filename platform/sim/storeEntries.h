// What the store knows beyond the members of a tDevice, and only a storage session reads.
#pragma once

#include "sim/tStates.h"

#include <cstdint>

namespace nSimulation
{

// Of the simulation. The ID of a class is the product ID of its members.
struct tAccessoryClasses : iState
{
    std::map<uint32_t, std::string> names;
};

// Of a device.
struct tSupportedAccessories : iState
{
    std::vector<uint32_t> classIDs;
};

// Of a device, by storeProperty.
struct tTextLists : iState
{
    std::map<uint32_t, std::vector<std::u16string>> lists;
};

}
