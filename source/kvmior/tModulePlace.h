// Where a module is, as the configuration store knows it. That is all that is needed to address its blocks outside a
// task.
#pragma once

#include "kvmiop/talsa/tModuleSlot.h"

namespace nKVMRX100
{

struct tModulePlace : tModuleSlot
{
    tNarrowString host; // It is empty for this computer.
    tGUID module;
    const tProductDescriptor* product = nullptr;

    // The chassis's name for a terminal of the module's backplane segment, such as "Segment2/ai/SampleClock". A chassis
    // with a single segment leaves its name out.
    tNarrowString segmentTerminal(tNarrowView name) const;
    // The chassis's name for a terminal of the module's slot, such as "Segment2/Slot1/Timer".
    tNarrowString slotTerminal(tNarrowView name) const;
};

// Without a product, the one in the module's entry of the store counts. Unless the status ends with an error, both
// products are there, and the chassis has slots.
tModulePlace findModulePlace(tNarrowView host, const tGUID& module, const tProductDescriptor* product, tStatus2&);

}
