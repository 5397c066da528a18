// The rules by which chassis pick their data transfers, as far as all kinds of task share them. The device experts of
// chassis use them when they compile.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tExpertContext;

// Whether samples reach the host over USB or the network. Such a chassis has DMA experts of its own, any other uses the
// timing chip's.
bool streamsOverLink(const tExpertContext&);

// The dataTransferActiveTransferMode of a task whose channels name none.
int32_t defaultMechanism(const tExpertContext&, bool onDemand);
// The kind of transfer that a buffered task gets, as one of dataTransfer.
int32_t streamedTransferKind(const tExpertContext&);
// Refuses a size or count of USB requests that a user has set for a chassis on another bus.
void refuseRequestSettingOffUsb(const tExpertContext&, uint32_t attributeID, tStatus2&);
// Refuses a read that is to sleep until samples come, where there is no buffer to wait for. The caller may add why.
nKVDIAG100::tReport refuseSleeping(tStatus2&);

// What the user has said about the buffer: nothing, that there shall be none, or its size.
enum class tBufferWish
{
    byDefault,
    none,
    sized
};

// The smallest buffer with which a USB or network chassis streams.
inline constexpr uint64_t leastChassisBufferSize = 34;

tBufferWish bufferWishOf(tU64Attribute& bufferSize, tStatus2&);
// The size that an input buffer gets when the user has set none, in samples per channel.
uint64_t defaultInputBufferSize(bool continuous, uint64_t samplesPerChannel, f64k rate, tStatus2&);
// Decides whether new samples may overwrite those that weren't read yet, unless the user has. Only a finite task
// without pre-trigger samples keeps all that it acquires.
void defaultOverwriteMode(tEnumAttribute& overwriteMode, bool continuous, uint64_t pretriggerSamples, tStatus2&);

// The bytes that a scan takes in a stream, which travels in words of four bytes.
uint32_t roundUpToWord(uint64_t bytes, tStatus2&);
// Narrows a count for a record. One that is too large gives numberTooLarge.
uint32_t countIn32Bits(uint64_t count, tStatus2&);

}
