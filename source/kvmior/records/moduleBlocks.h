// Fills in what the records of a module's blocks hold whatever the module is used for: which block of which slot they
// mean, the batch they travel in, and what the catalogue says of the module's interface. Experts and the runtime side
// both start from here, and then write what is particular to their job.
#pragma once

#include "kvmior/records/moduleRecords.h"
#include "kvmiorlp/moduleFirmware.h"

namespace nKVMRX100
{

struct tProductDescriptor;

// A module in its slot, as the fillBlock functions need to know it.
struct tSlottedModule
{
    const tProductDescriptor& product;
    const tProductDescriptor& chassisProduct;
    tGUID chassis;
    uint32_t slotIndex; // This is the physical index.
    uint32_t batchID;   // The batch's record has or will get this ID.
};

// Who uses a module's interface. Another task that finds it taken reports both to its user.
struct tInterfaceOwner
{
    uint32_t code = 0;
    tWideView name{};
};

void fillBlock(tTandemBatchSettings&, const tSlottedModule&);
void fillBlock(tKMODCartridgeFIFOSettings&, const tSlottedModule&, tStatus2&);
void fillBlock(tKMODCartridgeMiscSettings&, const tSlottedModule&, tStatus2&);
void fillBlock(tKMODCartridgeProcessorSettings&, const tSlottedModule&, tStatus2&);
// This leaves out parameter2, which only input tasks send.
void fillBlock(tKMODCartridgeSPISettings&, const tSlottedModule&, const tInterfaceOwner&, tStatus2&);
// This leaves out the parameters, which input and output tasks have in different places.
void fillBlock(tKMODCartridgeHSISettings&, const tSlottedModule&, const tInterfaceOwner&, tStatus2&);

// For a module with analog outputs.
void fillOutputModes(tKMODCartridgeMiscSettings&, const tProductDescriptor&, bool isStreamed);
// For a module with analog outputs. Without streamed channels, each value travels in a frame of its own.
void fillOutputLink(tKMODCartridgeHSISettings&, const tProductDescriptor&, bool isTimed, size_t streamedChannels);

// Replaces the firmware of an earlier use, also when there is no image for this one.
void loadFirmware(tKMODCartridgeProcessorSettings&, const tModuleFirmware*, tStatus2&);

tBackplaneLayout backplaneLayoutOf(const tProductDescriptor& chassisProduct);

}
