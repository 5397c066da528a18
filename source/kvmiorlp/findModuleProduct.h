// The product of a module, from the number that the store has for it.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMRX100
{

// A controller may have stored the ID by which the module identifies itself.
inline const tProductDescriptor* findModuleProduct(uint32_t storedID, bool isInController, tStatus2& status)
{
    if (status.isError()) return nullptr;
    tStatus2 dropped;
    const tProductDescriptor* parent = isInController ? findParentProductDescriptor(storedID, dropped) : nullptr;
    return parent ? parent : getProductDescriptorByID(storedID, status);
}

}
