// A task with change detection takes a sample whenever one of certain lines changes. The user lists the lines whose
// rising edges count, and those whose falling edges do. This makes of the two lists the edges that the hardware
// watches. A listed line needn't be in the task: then it is watched, but not read.
#pragma once

#include "kvmiox/cdio/correlatedParts.h"

namespace nKVMEX100
{

// How the device experts differ in what they refuse, and in the places by which users know the errors. Without places
// of the driver's own numbering, errors tell the line that makes the rules.
struct tEdgeListRules
{
    const char* sourceFile = __builtin_FILE();
    uint32_t lineOfEmptyLists = __builtin_LINE();
    uint32_t lineOfForeignChannel = __builtin_LINE();
    uint32_t lineOfUnknownLine = __builtin_LINE();
    // For an unknown device, noChangeDetectionLines is reported in place of deviceNotFound.
    bool hidesUnknownDevice = false;
    // This may refuse a line that the device has. It gets the line's name on the chassis.
    void (*checkLine)(const tCDIOParts&, tWideView name, uint32_t subdevice, tStatus2&) = nullptr;
};

// Reads the two lists, which are attributes of the timing expert. Lines of the task are marked in their nodes, and the
// others go into the masks of the device node.
void setUpChangeDetection(const tCDIOParts&, tAttributeHolder timing, const tEdgeListRules&, tStatus2&);

// The watched lines, with one word for each port of the device. Lines of the chassis's own ports can't be watched, and
// their words stay 0.
struct tEdgeMasks
{
    tVector<uint32_t> rising;
    tVector<uint32_t> falling;
    tVector<uint32_t> outside; // The lines of either mask that aren't in the task.
};

// Gathers the marks and masks that setUpChangeDetection has left.
tEdgeMasks collectEdgeMasks(const tCDIOParts&, tStatus2&);

}
