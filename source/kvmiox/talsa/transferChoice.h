// What the rules by which chassis pick and set up their data transfers have in common.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

namespace nKVUKPDX100
{
class tDMAExpert;
}

namespace nKVMEX100
{

struct tExpertContext;

// USB and network chassis stream through DMA experts of their own, the others through the timing chip's.
bool streamsOverLink(const tExpertContext&);

// For a task whose channels name no dataTransferActiveTransferMode.
int32_t defaultMechanism(const tExpertContext&, bool onDemand);
// The dataTransfer of a buffered task.
int32_t streamedTransferKind(const tExpertContext&);
// For the size or count of requests, when a user has set it.
void refuseRequestSettingOffUsb(const tExpertContext&, uint32_t attributeID, tStatus2&);

enum class tBufferWish
{
    byDefault,
    none,
    sized
};

tBufferWish bufferWishOf(tU64Attribute& bufferSize, tStatus2&);
uint64_t defaultInputBufferSize(bool continuous, uint64_t samplesPerChannel, f64k rate, tStatus2&);
// Unless the user has set it. Only a finite task without pre-trigger samples keeps all that it acquires.
void defaultOverwriteMode(tEnumAttribute& overwriteMode, bool continuous, uint64_t pretriggerSamples, tStatus2&);

// Scans travel in words of four bytes.
uint32_t roundUpToWord(uint64_t bytes, tStatus2&);
// Too large a count gives numberTooLarge.
uint32_t countIn32Bits(uint64_t count, tStatus2&);

// These tell the DMA expert of a USB or network chassis. A block size of 0 leaves it the choice.
void setWaitMode(nKVUKPDX100::tDMAExpert&, int32_t waitMode, double sleepSeconds, tStatus2&);
void setWaitKind(nKVUKPDX100::tDMAExpert&, int32_t waitMode, uint32_t sleepMilliseconds, tStatus2&);
void setBlockSize(nKVUKPDX100::tDMAExpert&, uint32_t blockSizeID, uint64_t blockSize, uint64_t bufferSize, tStatus2&,
                  const char* path = __builtin_FILE(), uint32_t line = __builtin_LINE());
// The bytes that the chassis holds, and on top of them those that may wait in its smallest endpoint buffer.
void setOnboardBytes(nKVUKPDX100::tDMAExpert&, const tExpertContext&, uint32_t fifoBytes, tStatus2&);
// How an output stream asks its timing controller for the scans that are out.
void setProgressQuery(nKVUKPDX100::tDMAExpert&, uint32_t timingControllerID, tStatus2&);
void setLinkVariant(nKVUKPDX100::tDMAExpert&, const tExpertContext&, tStatus2&);
void setNetworkAddress(nKVUKPDX100::tDMAExpert&, const tExpertContext&, uint32_t transferClass, tStatus2&);

}
