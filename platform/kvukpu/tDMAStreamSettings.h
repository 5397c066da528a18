// The record of a buffered stream between a chassis and the host, in either direction: all that its DMA expert was
// told. The record of the stream's engine names it by its primitive ID.
#pragma once

#include "kvfwku/tSettingsRecord.h"

#include <optional>

namespace nKVUKPRL100
{

inline constexpr std::string_view inputStreamSupervisorClassName = "nKVUKPRL100::tDMAInputStreamSupervisor";
inline constexpr std::string_view outputStreamSupervisorClassName = "nKVUKPRL100::tDMAOutputStreamSupervisor";

// The settings. Those over USB and the network have other forms than those of the timing chip, so some things can be
// told in two ways. Numbers of samples are counted in scans.
enum class tDMASetting : uint32_t
{
    // The acquisition.

    // The bytes of one scan.
    scanBytes,
    // The bytes of the widest sample of one channel.
    sampleBytes,
    // Whether the task goes on until it is stopped. The timing chip is told acquisitionType in its place.
    endless,
    // One of values::acquisitionType.
    acquisitionType,
    // Whether every start trigger counts, and not only the first.
    retriggerable,
    // Scans per second, as a double.
    sampleRate,
    pretriggerSamples,
    samplesPerChannel,
    // Whether there is a reference trigger: one of values::referenceTriggerWord, for the timing chip one of
    // values::triggerType.
    referenceTrigger,
    // The primitive that tells the time of the first scan.
    timestampID,
    // The control code that asks that primitive.
    timestampCode,

    // The host's buffer.

    // The size of the host's buffer.
    bufferScans,
    // Transfers are multiples of this.
    blockScans,
    usesBlocks,
    // Whether new samples may take the place of unread ones. The timing chip is told overwriteMode in its place.
    overwrites,
    // One of values::overwriteMode.
    overwriteMode,
    // The status code that a read reports after scans were lost.
    overflowError,
    // What a waiting thread does, one of dmaWaitKind. The timing chip is told waitMode in its place.
    waitKind,
    sleepMilliseconds,
    // One of values::waitMode.
    waitMode,
    // How long a waiting thread sleeps at a time, as a double.
    sleepSeconds,

    // How the samples cross the bus.

    // How many channels a scan has.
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

    // What only the timing chip is told.

    // Whether the device admits to being simulated.
    simulated,
    engineID,
    adaptorID,
    firstScan,
    usesAdaptor,

    // What only outputs are told.

    // Whether the output repeats its buffer. The timing chip is told regenerationMode in its place.
    regenerates,
    // One of values::regenerationMode.
    regenerationMode,
    // Whether the buffer is sent once, and the chassis repeats it.
    onboardOnly,
    // The control code that asks the primitive of engineID how many scans are out.
    progressCode,
    // Scans by which writes are offset. All experts tell 0.
    writeOffset,
    // The bytes that may have left the buffer without being out yet.
    onboardBytes,
    // The bytes that the timing chip fetches before it starts.
    primingBytes,
    // The least bytes of one transfer.
    leastBytes,
    // How packets of digital output are laid out.
    packetFormat,
    // Whether the user writes to the chip's memory.
    mappedIntoUser
};

// What a thread does while it waits for samples or for room.
namespace dmaWaitKind
{
inline constexpr uint32_t waitMode2 = 2;
inline constexpr uint32_t sleep = 3;
inline constexpr uint32_t waitMode1 = 4;
}

// The record. It keeps what it was told as a list, because each kind of chassis tells other settings.
struct tDMAStreamSettings : tSettingsRecord<tDMAStreamSettings>
{
    static tClassKey<tDMAStreamSettings> ___classID;

    // One setting and its value.
    struct tEntry
    {
        uint32_t setting = 0;
        uint64_t bits = 0;
        void fields(tFields& f) { f(setting, bits); }
    };

    // The value of a setting. Empty for what wasn't told.
    std::optional<uint64_t> number(tDMASetting) const;
    // The value of a setting that is a double. Empty for what wasn't told.
    std::optional<double> real(tDMASetting) const;

    // What the stream has to know, by whichever setting it was told.

    // The bytes of one scan.
    uint32_t scanBytes() const;
    uint64_t bufferScans() const;
    bool isEndless() const;
    bool overwrites() const;
    bool regenerates() const;
    // The error of a read after scans were lost.
    int32_t overflowError() const;

    tGUID device;
    // The address of a network chassis.
    tNarrowString address;
    // Each setting once, in the order in which they were last told.
    tVector<tEntry> told;
    void fields(tFields& f) { f(device, address, told); }
};

}
