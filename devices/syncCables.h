// The cables between sync modules, through which chassis share clocks and triggers. Connector 0 of such a module
// receives, and the others send.
#pragma once

#include "sim/tSimulation.h"

// Lays one cable and enters it in the store. Neither connector may have a cable yet.
void laySyncCable(nSimulation::tDevice& source, uint32_t connector, nSimulation::tDevice& receiver);
// Removes the cables of all sync modules.
void pullSyncCables(nSimulation::tSimulation&);
// Replaces all cables by a ring: from connector 1 of each module to the next module, and from the last to the first.
void laySyncRing(nSimulation::tSimulation&);
