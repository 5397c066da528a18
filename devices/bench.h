// Sets up simulated chassis, modules and accessories for tasks. The library has to be loaded.
#pragma once

#include "simulatedProducts.h"

// Modules fill the slots of the chassis before them, and null leaves a slot empty. The devices are called rack1, rack2
// ... and mod1, mod2 ... A module without a chassis, or without a free slot, is valueOutOfRange.
void assembleBench(nSimulation::tSimulation&, std::span<const nKVMRX100::tProductDescriptor* const>, tStatus2&);

// A terminal block with cold-junction sensors gets a second entry for those.
nSimulation::tDevice& addAccessory(nSimulation::tSimulation&, const nSimulation::tDevice& module, uint32_t productID,
                                   uint32_t connector = 0);
