// The small primitives of a chassis's backplane: sync-pulse generator, slot timer and trigger filters.
#pragma once

#include "sim/tSimulation.h"

// Those that were attached at run time, by nSimulation::terminalLine, in the order of their filters.
std::vector<uint32_t> terminalsWithFiltersAttached(nSimulation::tSimulation&);
