// Sets up simulated chassis, modules and accessories for tasks, as a bench in a laboratory. The library has to be
// loaded, because the devices' channels are learned from it.
#pragma once

#include "simulatedProducts.h"

// A product as it is sold.
struct tBenchProduct
{
    tBenchProduct(const nKVMRX100::tProductDescriptor* itsProduct = nullptr,
                  const nKVMRX100::tModuleVariant* itsVariant = nullptr)
        : product(itsProduct), variant(itsVariant)
    {}

    const nKVMRX100::tProductDescriptor* product;
    // The variant of a module that is sold under a name of its own, such as "kMOD-Q142 (DSUB)". Null for all others.
    const nKVMRX100::tModuleVariant* variant;
};

// These find a product or a variant of one. They report what the catalogue reports.
tBenchProduct findBenchProduct(std::string_view name, tStatus2&);
tBenchProduct findBenchProduct(uint32_t productID, tStatus2&);

// Adds the products in turn. Modules fill the slots of the chassis before them, and null leaves a slot empty. The
// devices are called rack1, rack2 ... and mod1, mod2 ... A module without a chassis, or without a free slot, is
// reported as `valueOutOfRange`.
void assembleBench(nSimulation::tSimulation&, std::span<const tBenchProduct>, tStatus2&);

// Plugs a terminal block onto one of a module's connectors. One with cold-junction sensors gets a second entry in the
// store for those.
nSimulation::tDevice& addAccessory(nSimulation::tSimulation&, const nSimulation::tDevice& module, uint32_t productID,
                                   uint32_t connector = 0);
