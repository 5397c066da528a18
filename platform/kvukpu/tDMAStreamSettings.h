// The record of a buffered stream between a chassis and the host, in either direction: all that its DMA expert was
// told. The record of the stream's engine names it by its primitive ID.
#pragma once

#include "kvfwku/tSettingsRecord.h"

#include <optional>

namespace nKVUKPRL100
{

inline constexpr std::string_view inputStreamSupervisorClassName = "nKVUKPRL100::tDMAInputStreamSupervisor";
inline constexpr std::string_view outputStreamSupervisorClassName = "nKVUKPRL100::tDMAOutputStreamSupervisor";

enum class tDMASetting : uint32_t
{
    // The acquisition. Counts are scans.
    scanBytes,
    sampleBytes, // the widest sample of one channel
    endless,     // over USB and the network; the timing chip is told the acquisitionType
    acquisitionType,
    retriggerable,
    sampleRate, // a double
    pretriggerSamples,
    samplesPerChannel,
    referenceTrigger, // a referenceTriggerWord, for the timing chip a triggerType
    timestampID,      // the primitive that tells the time of the first scan, and the code that asks it
    timestampCode,

    // The host's buffer.
    bufferScans,
    blockScans, // transfers are multiples of it
    usesBlocks,
    overwrites, // over USB and the network; the timing chip is told the overwriteMode
    overwriteMode,
    overflowError,
    waitKind, // a dmaWaitKind; the timing chip is told the waitMode
    sleepMilliseconds,
    waitMode,
    sleepSeconds, // a double

    // How the samples cross the bus.
    channelCount,
    transferKind,
    transferCondition,
    requestSize,
    requestCount,
    usesRequestCount,
    bufferKind,
    largestBurst,
    burstKind,
    linkVariant,
    linkAlignment,
    largestPacket,
    preferredPacket,
    packetSampleBytes,
    packetAlignment,
    packetScanBytes,
    transferClass,
    networkKind,
    networkFlag,

    // The timing chip's.
    simulated,
    engineID,
    adaptorID,
    firstScan,
    usesAdaptor,

    // Output.
    regenerates, // over USB and the network; the timing chip is told the regenerationMode
    regenerationMode,
    onboardOnly,   // the buffer is sent once, and the chassis repeats it
    progressCode,  // asks the primitive of engineID how many scans are out
    writeOffset,   // scans
    onboardBytes,  // what may have left the buffer without being out yet
    primingBytes,  // what the timing chip fetches before it starts
    leastBytes,    // of one transfer
    packetFormat,  // of digital output
    mappedIntoUser // the user writes to the chip's memory
};

namespace dmaWaitKind
{
inline constexpr uint32_t yield = 2;
inline constexpr uint32_t sleep = 3;
inline constexpr uint32_t poll = 4;
}

struct tDMAStreamSettings : tSettingsRecord<tDMAStreamSettings>
{
    static tClassKey<tDMAStreamSettings> ___classID;

    struct tEntry
    {
        uint32_t setting = 0;
        uint64_t bits = 0;
        void fields(tFields& f) { f(setting, bits); }
    };

    // Empty for what wasn't told.
    std::optional<uint64_t> number(tDMASetting) const;
    std::optional<double> real(tDMASetting) const;

    // What the stream has to know, by whichever setting it was told.
    uint32_t scanBytes() const;
    uint64_t bufferScans() const;
    bool isEndless() const;
    bool overwrites() const;
    bool regenerates() const;
    // The error of a read after scans were lost.
    int32_t overflowError() const;

    tGUID device;
    tNarrowString address; // of a network chassis
    tVector<tEntry> told;  // each setting once, in the order in which they were last told
    void fields(tFields& f) { f(device, address, told); }
};

}
