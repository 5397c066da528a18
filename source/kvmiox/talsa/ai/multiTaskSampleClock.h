// Analog-input tasks on a chassis that keeps time can run at one rate from one timebase. The framework reads from each
// what it could do, and writes its choice back.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"

namespace nKVMEX100
{

// Refuses a task that has pinned its own clocking.
void checkSampleClockIsFree(const tAITimingParts&, tStatus2&);
// As JSON, into the attribute's current value.
void describeTimingCaps(const tAITimingParts&, tTextAttribute& caps, tStatus2&);

}
