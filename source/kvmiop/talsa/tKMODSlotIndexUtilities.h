// Slots are numbered in two ways. Users and the store have logical numbers, which count only the slots that take a
// module. The backplane has physical ones, which also count the positions between two segments. These two functions
// turn the one into the other, and nothing else has to know the difference.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tProductDescriptor.h"

namespace nKVMEX100::tKMODSlotIndexUtilities
{

// The answer is always a position that the chassis has. It is 0 after an error.
uint32_t toPhysicalSlotIndex(const nKVMRX100::tProductDescriptor& chassis, uint32_t logicalSlot, tStatus2&);
// The answer is -1 after an error.
int32_t toLogicalSlotIndex(const nKVMRX100::tProductDescriptor& chassis, uint32_t physicalSlot, tStatus2&);

}
