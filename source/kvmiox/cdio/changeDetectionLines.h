// From the user's two lists of lines to the edges that the hardware watches. A listed line needn't be in the task.
#pragma once

#include "kvmiox/cdio/correlatedParts.h"

namespace nKVMEX100
{

// Where device experts differ.
struct tEdgeListRules
{
    const char* sourceFile;
    uint32_t lineOfEmptyLists = 0;
    uint32_t lineOfForeignChannel = 0;
    uint32_t lineOfUnknownLine = 0;
    // Reports noChangeDetectionLines in place of deviceNotFound.
    bool hidesUnknownDevice = false;
    // May refuse a line that the device has. The name is the chassis's.
    void (*checkLine)(const tCDIOParts&, tWideView name, uint32_t subdevice, tStatus2&) = nullptr;
};

// Marks the task's lines, and puts the others into the masks of the device node. The holder has both lists and the
// timing type.
void setUpChangeDetection(const tCDIOParts&, tAttributeHolder timing, const tEdgeListRules&, tStatus2&);

// One word for each port of the device. Those of the chassis's own ports stay 0.
struct tEdgeMasks
{
    tVector<uint32_t> rising;
    tVector<uint32_t> falling;
    tVector<uint32_t> outside; // the watched lines that aren't in the task
};

tEdgeMasks collectEdgeMasks(const tCDIOParts&, tStatus2&);

}
