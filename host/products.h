// The products that the command line names.
#pragma once

#include "bench.h"
#include "options.h"

// Answers each chassis, followed by its modules, with the defaults filled in. Throws `tWrongArguments` for a product
// that doesn't exist or has no slot left.
std::vector<tBenchProduct> chooseProducts(const std::vector<tProductOption>&);

// Answers false for a chassis without settings for any kind of task.
bool runsTasks(const nKVMRX100::tProductDescriptor&);
// Answers a few words, such as "USB chassis", "controller" or "analog input".
const char* kindOf(const nKVMRX100::tProductDescriptor&);
