// A line of a counter module has one input circuit, however many counters listen to it. So all of them have to want it
// set up in the same way.
#pragma once

#include "kvmiox/ctr/tCounterInputAttributes.h"

namespace nKVMEX100
{

// A counter that listens to a line, or the arm-start trigger.
struct tLineUser
{
    // What this user wants of the line. For the arm-start trigger it has no input.
    tLineUse use;
    tWideView terminal;
    tWideView channel{};
};

// Refuses thresholds that leave the module's range, and users of one line that want it set up differently.
void checkSharedLines(std::span<const tLineUser>, const nKVMRX100::tModuleCounterCaps&, tStatus2&);

}
