// Which terminals are connected. The routing primitive makes and breaks connections, and a reset of a device breaks
// those that end on it.
#pragma once

#include "sim/tDevice.h"

namespace nSimulation
{

// All connections as text, one line for each, sorted: "/rack/PFI0 -> /rack/Slot1/Timer", followed by " (2)" for signal
// modifiers other than 0.
std::vector<std::string> connections();

// Breaks the connections of a routing primitive, even when a script makes this answer an error.
int32_t disconnect(uint32_t primitiveID);

// Breaks the connections that end on those terminals of the device whose names begin like this, such as "Slot1/".
void breakConnectionsTo(tDevice&, std::string_view beginning);

}
