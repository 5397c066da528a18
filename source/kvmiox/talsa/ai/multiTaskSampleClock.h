// Analog-input tasks on a chassis that keeps time can run at one rate from one timebase. The framework reads from each
// what it could do, and writes its choice back.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"

namespace nKVMEX100
{

// Refuses a task that couldn't follow a clock chosen for several tasks, since it has a clock from outside, a divisor of
// the user, or a strategy of its own. The report names the first setting that is in the way.
void checkSampleClockIsFree(const tAITimingParts&, tStatus2&);
// Writes as JSON what the task could do into the attribute's current value.
void describeTimingCaps(const tAITimingParts&, tTextAttribute& caps, tStatus2&);

}
