// The numbers by which the store knows the terminals of a device. Hold the simulation's lock.
#pragma once

#include "sim/tDevice.h"

namespace nSimulation
{

// The number of a terminal. It is the same for the same name, in any case, and has nothing to do with the digits in the
// name.
uint32_t terminalLine(tDevice&, std::string_view localName);
bool isTerminalInGroup(tDevice&, uint32_t line, std::string_view group);

}
