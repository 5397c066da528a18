// Takes a simulated chassis through its life, as the framework would, and prints what it learns on the way.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tProductDescriptor.h"

// The library must be loaded. With the log, each step shows the control operations that it took before its outcome.
void tourChassis(const nKVMRX100::tProductDescriptor&, bool withLog, tStatus2&);

// "USB chassis", "controller" ...
const char* kindOfChassis(const nKVMRX100::tProductDescriptor&);
