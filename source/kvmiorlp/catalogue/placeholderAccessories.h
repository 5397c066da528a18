// Which variants of modules come with a connector that the store lists as an accessory. Made up: those are taken to do
// so whose module ID is also the product ID of a connector.
#pragma once

#include "kvmiorlp/tKMODCartridgeCaps.h"

namespace nKVMRX100::catalogue::placeholder
{

// The name of the accessory's class; null for none.
constexpr const char* integratedAccessoryOf(const tModuleVariant& variant)
{
    switch (variant.moduleID)
    {
    case 0x70A4: return "10PinCombicon";
    case 0x71A1: return "25PinDSub";
    default: return nullptr;
    }
}

}
