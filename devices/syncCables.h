// The cables between sync modules. Connector 0 of such a module receives, and the others send.
#pragma once

#include "sim/tSimulation.h"

// The store learns of it too. Neither connector may have a cable yet.
void laySyncCable(nSimulation::tDevice& source, uint32_t connector, nSimulation::tDevice& receiver);
// Those of all sync modules.
void pullSyncCables(nSimulation::tSimulation&);
// In place of the cables that there are: from connector 1 of each module to the next, and from the last to the first.
void laySyncRing(nSimulation::tSimulation&);
