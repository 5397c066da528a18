// What the rules by which chassis pick their data transfers have in common.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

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
// For a read that has no buffer to wait for. The caller may add why.
nKVDIAG100::tReport refuseSleeping(tStatus2&);

enum class tBufferWish
{
    byDefault,
    none,
    sized
};

// The smallest buffer with which a USB or network chassis streams.
inline constexpr uint64_t leastChassisBufferSize = 34;

tBufferWish bufferWishOf(tU64Attribute& bufferSize, tStatus2&);
uint64_t defaultInputBufferSize(bool continuous, uint64_t samplesPerChannel, f64k rate, tStatus2&);
// Unless the user has set it. Only a finite task without pre-trigger samples keeps all that it acquires.
void defaultOverwriteMode(tEnumAttribute& overwriteMode, bool continuous, uint64_t pretriggerSamples, tStatus2&);

// Scans travel in words of four bytes.
uint32_t roundUpToWord(uint64_t bytes, tStatus2&);
// Too large a count gives numberTooLarge.
uint32_t countIn32Bits(uint64_t count, tStatus2&);

}
