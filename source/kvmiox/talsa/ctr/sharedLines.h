// A line of a counter module has one input circuit, however many counters listen to it.
#pragma once

#include "kvmiox/ctr/tCounterInputAttributes.h"

namespace nKVMEX100
{

struct tLineUser
{
    tLineUse use; // without an input for the arm-start trigger
    tWideView terminal;
    tWideView channel{};
};

// Refuses thresholds that leave the module's range, and users of one line that want it set up differently.
void checkSharedLines(std::span<const tLineUser>, const nKVMRX100::tModuleCounterCaps&, tStatus2&);

}
