// Users and the store number the slots that take a module. The backplane also numbers the positions between two
// segments, which take none. Only these two functions know the difference.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100::tKMODSlotIndexUtilities
{

// Always a position that the chassis has; 0 after an error.
uint32_t toPhysicalSlotIndex(const nKVMRX100::tProductDescriptor& chassis, uint32_t logicalSlot, tStatus2&);
// -1 after an error.
int32_t toLogicalSlotIndex(const nKVMRX100::tProductDescriptor& chassis, uint32_t physicalSlot, tStatus2&);

}
