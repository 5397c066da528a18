// The products that the command line names. The library must be loaded, since it tells which chassis have drivers.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "options.h"

// Each chassis, then its modules, with the defaults filled in. Throws tWrongArguments.
std::vector<const nKVMRX100::tProductDescriptor*> chooseProducts(const std::vector<tProductOption>&);

// Not a chassis without settings for any kind of task.
bool runsTasks(const nKVMRX100::tProductDescriptor&);
// "USB chassis", "controller", "analog input" ...
const char* kindOf(const nKVMRX100::tProductDescriptor&);
