// In which chassis a module sits, and where, as the configuration store knows it.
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
    // The catalogue's facts about the slot.
    const tSlotCaps& slot() const { return chassisProduct->chassisCaps->slotTable[slotIndex]; }

    tGUID chassis;
    const tProductDescriptor* chassisProduct = nullptr;
    uint32_t slotIndex = 0; // This is the physical index.
};

// The answer is empty after an error. Otherwise the chassis has slots, and this one among them.
tModuleSlot findModuleSlot(const nKVDVC100::tDVHConfiguration&, const tGUID& module, tStatus2&);

}
