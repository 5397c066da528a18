// Puts products of the catalogue into the simulation, which knows nothing of the catalogue. They pass for real devices.
#pragma once

#include "kvmiorlp/tProductDescriptor.h"
#include "sim/tSimulation.h"

// A chassis or controller, with the driver classes that the catalogue names. It wants a detection thread, and its
// sensors read 31.5 degrees, each further one a degree more.
nSimulation::tDevice& addChassis(nSimulation::tSimulation&, const nKVMRX100::tProductDescriptor&, std::string name);

// Only an entry of the store: it has no driver classes.
nSimulation::tDevice& addModule(nSimulation::tSimulation&, const nSimulation::tDevice& chassis, uint32_t slot,
                                const nKVMRX100::tProductDescriptor&, std::string name);
