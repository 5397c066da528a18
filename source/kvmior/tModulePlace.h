// Where a module is, as the store knows it: all that is needed to address its blocks outside a task.
#pragma once

#include "kvmiop/talsa/tModuleSlot.h"

namespace nKVMRX100
{

struct tModulePlace : tModuleSlot
{
    tNarrowString host; // empty for this computer
    tGUID module;
    const tProductDescriptor* product = nullptr;

    // The chassis's names for a terminal of the module's segment, and for one of its slot: "Segment2/Slot1/Timer".
    tNarrowString segmentTerminal(tNarrowView name) const;
    tNarrowString slotTerminal(tNarrowView name) const;
};

// Without a product, that of the module's entry counts. Unless the status ends with an error, both products are
// there, and the chassis has slots.
tModulePlace findModulePlace(tNarrowView host, const tGUID& module, const tProductDescriptor* product, tStatus2&);

}
