// Finds the product of a module by the number that the configuration store has for it.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// That number is usually a product ID. For a module in a controller it may also be the module ID, by which the module
// identifies itself, so that is tried first.
inline const tProductDescriptor* findModuleProduct(uint32_t storedID, bool isInController, tStatus2& status)
{
    if (status.isError()) return nullptr;
    tStatus2 dropped;
    const tProductDescriptor* parent = isInController ? findParentProductDescriptor(storedID, dropped) : nullptr;
    return parent ? parent : getProductDescriptorByID(storedID, status);
}

}
