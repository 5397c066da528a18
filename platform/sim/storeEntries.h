// What the store knows beyond the members of a tDevice.
#pragma once

#include "sim/tStates.h"

#include <cstdint>

namespace nSimulation
{

// The state of the simulation: the kinds of accessories. The ID of a class is the product ID of its members.
struct tAccessoryClasses : iState
{
    std::map<uint32_t, std::string> names;
};

// The state of a device: the accessories that fit it.
struct tSupportedAccessories : iState
{
    std::vector<uint32_t> classIDs;
};

// The state of a device: its texts, and the objects that belong to its entry. Both go by storeProperty.
struct tEntryParts : iState
{
    struct tPart
    {
        std::map<uint32_t, uint32_t> numbers{};
        std::map<uint32_t, std::u16string> texts{};
    };

    std::map<uint32_t, std::u16string> texts;
    std::map<uint32_t, std::vector<tPart>> related;
};

// The state of a device: its lists of texts, by storeProperty.
struct tTextLists : iState
{
    std::map<uint32_t, std::vector<std::u16string>> lists;
};

}
