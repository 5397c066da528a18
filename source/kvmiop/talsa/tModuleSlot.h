// In which chassis a module sits, and where, as the store knows it.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "kvobxu/tGUID.h"

namespace nKVDVC100
{
class tDVHConfiguration;
}

namespace nKVMRX100
{

struct tModuleSlot
{
    const tSlotCaps& slot() const { return chassisProduct->chassisCaps->slotTable[slotIndex]; }

    tGUID chassis;
    const tProductDescriptor* chassisProduct = nullptr;
    uint32_t slotIndex = 0; // physical
};

// Empty after an error. Otherwise the chassis has slots, and this one among them.
tModuleSlot findModuleSlot(const nKVDVC100::tDVHConfiguration&, const tGUID& module, tStatus2&);

}
