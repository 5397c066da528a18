// The supervisors that belong to the driver's side, and so have no class in this process: tSimulatedPrimitive plays
// them. A runtime refuses a name that is neither one of these nor registered, so that a misspelt one shows.
#pragma once

#include <string_view>

namespace nSimulation
{

class tSimulation;

// Whether the name is that of a supervisor on the driver's side.
bool isPlayedSupervisor(std::string_view className);
// Makes one more name known, for a test with primitives of its own.
void playSupervisor(tSimulation&, std::string_view className);

}
