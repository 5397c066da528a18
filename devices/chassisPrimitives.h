// The small helpers on a chassis's backplane: the generator of sync pulses, the timer of a slot, and the filters of
// triggers.
#pragma once

#include "sim/tSimulation.h"

// Answers the terminals that were given a filter while a task was reserved, by `nSimulation::terminalLine` and in the
// order of their filters. The simulated filters pass everything, so this is all that tests can see of them.
std::vector<uint32_t> terminalsWithFiltersAttached(nSimulation::tSimulation&);
