#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"

#include "kvdiagu/tReport.h"

using nKVMRX100::tBackplaneCaps;
using nKVMRX100::tProductDescriptor;

namespace nKVMEX100::tKMODSlotIndexUtilities
{
namespace
{

const tBackplaneCaps* backplaneOf(const tProductDescriptor& chassis, tStatus2& status)
{
    const tBackplaneCaps* backplane = chassis.chassisCaps;
    if (!backplane || backplane->slotsPerSegment == 0 || backplane->slotStride == 0)
        report(status, statuses::internalFault);
    return status.isError() ? nullptr : backplane;
}

}

uint32_t toPhysicalSlotIndex(const tProductDescriptor& chassis, uint32_t logicalSlot, tStatus2& status)
{
    const tBackplaneCaps* backplane = backplaneOf(chassis, status);
    if (!backplane) return 0;
    const uint64_t segment = logicalSlot / backplane->slotsPerSegment;
    const uint64_t position = segment * backplane->slotStride + logicalSlot % backplane->slotsPerSegment;
    // The store gives a module without a slot a number that ends here too.
    if (position >= backplane->slotPositions)
    {
        report(status, statuses::internalFault, "source\\kvmiop\\talsa\\tKMODSlotIndexUtilities", 35);
        return 0;
    }
    return static_cast<uint32_t>(position);
}

int32_t toLogicalSlotIndex(const tProductDescriptor& chassis, uint32_t physicalSlot, tStatus2& status)
{
    const tBackplaneCaps* backplane = backplaneOf(chassis, status);
    if (!backplane) return -1;
    const uint32_t withinSegment = physicalSlot % backplane->slotStride;
    if (physicalSlot >= backplane->slotPositions || withinSegment >= backplane->slotsPerSegment)
    {
        report(status, statuses::internalFault);
        return -1;
    }
    return static_cast<int32_t>(physicalSlot / backplane->slotStride * backplane->slotsPerSegment + withinSegment);
}

}
