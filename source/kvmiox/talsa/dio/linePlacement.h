// Where the lines of modules stand among the ports of their chassis, and where those ports stand in a raw scan.
//
// A line is at home in the port of its slot. When the timing chip's own FIFO drives it, it has to be in one of the
// chassis's own ports: each segment has two, with a byte for each slot, and the second serves its first slots.
#pragma once

#include "kvmiox/cdio/correlatedParts.h"

namespace nKVMEX100
{

// Answers the port at which the line is at home, wherever it stands.
const nKVDGX100::tDigSubdeviceCaps& homePortOf(const tCDIOParts&, const nKVDGX100::tLineNode&);

// Has all lines of the task stand on the chassis's own ports, or on the ports of their slots. Ports that lose their
// lines stay in the tree.
void placeLines(const tCDIOParts&, bool onOwnPorts, tStatus2&);

// Sets the places of the ports in a raw scan, on a backplane with several segments: each segment fills whole words.
void layOutSegments(const tCDIOParts&);

}
