// What every buffered transfer, analog or digital, tells its DMA expert alike. The expert keeps the order in which it
// is told, and that differs from one transfer to the next: so these are single steps, and each has its own sequence.
#pragma once

#include "kvmior/records/tSettingsManager.h"
#include "kvmior/records/transferRecords.h"
#include "kvmiox/talsa/transferChoice.h"
#include "kvukpu/tDMAExpert.h"

namespace nKVMEX100
{

using nKVUKPDX100::tDMAExpert;

inline constexpr uint32_t streamWordBytes = 4;

// The functions from here on are for chassis that stream over USB or the network.

// The kinds of stream that a DMA expert tells apart.
namespace transferClasses
{
inline constexpr uint32_t usbInput = 7;
inline constexpr uint32_t usbOutput = 8;
inline constexpr uint32_t networkInput = 11;
inline constexpr uint32_t networkOutput = 12;
}

// Converts a time for the DMA expert. One that is too long gives the longest.
uint32_t wholeMilliseconds(double seconds);
// Tells how a read passes the time until its samples have come.
void tellWaitMode(tDMAExpert&, int32_t waitMode, uint32_t sleepMilliseconds, tStatus2&);
// Tells how many scans move at a time. A block size of 0 leaves the choice to the expert. Any other has to divide the
// buffer.
void tellBlockSize(tDMAExpert&, uint32_t blockSizeID, uint64_t blockSize, uint64_t bufferSize, tStatus2&,
                   const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE());
void tellBursts(tDMAExpert&, tStatus2&);
// Tells the size and the number of the requests in which a USB stream moves its samples.
void tellUsbRequests(tDMAExpert&, uint32_t size, uint32_t count, tStatus2&);
// Tells how scans lie in the packets of a stream.
void tellPacketLayout(tDMAExpert&, uint32_t sampleBytes, uint32_t scanBytes, tStatus2&);
// Tells how much of an output can be on its way: the bytes that the chassis holds, and on top of them those that may
// wait in its smallest endpoint buffer.
void tellOnboardBytes(tDMAExpert&, const tExpertContext&, uint32_t fifoBytes, tStatus2&);
// Tells how an output stream asks its timing controller for the number of scans that are out.
void tellProgressQuery(tDMAExpert&, uint32_t timingControllerID, tStatus2&);
void tellLinkVariant(tDMAExpert&, const tExpertContext&, tStatus2&);
// Tells where a network chassis is found.
void tellNetworkAddress(tDMAExpert&, const tExpertContext&, uint32_t transferClass, tStatus2&);

// The functions from here on are for controllers, whose timing chip moves the samples.

inline constexpr uint32_t chipPacketBytes = 512;

// Where the samples of such a transfer are kept.
namespace chipTransferKind
{
inline constexpr uint32_t onboardAnalog = 5;
inline constexpr uint32_t onboardDigital = 6;
inline constexpr uint32_t hostMemory = 8;
}

// Tells which engine of the chip moves the samples, and from where.
void tellChipEngine(tDMAExpert&, const tExpertContext&, uint32_t transferKind, uint32_t engineID, tStatus2&);
// Shows in the timing's attributes how much the chip moves at a time. A simulated chip doesn't tell.
void showChipLimits(const tDMAExpert&, const tExpertContext&, tAttributeHolder timing, tStatus2&);
// Prepares the record that joins the chip's transfer to the adaptors of the segments.
void initializeChipAdaptor(tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings>&, const tExpertContext&, tStatus2&);

}
