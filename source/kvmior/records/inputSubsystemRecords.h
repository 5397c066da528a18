// An input subsystem ties the timing engine, the modules and the data transfer of one analog or counter input task
// together. Chassis and modules have records of their own for it.
#pragma once

#include "kvmior/records/counterRecords.h"
#include "kvmior/records/timingRecords.h"

namespace nKVMRX100
{

// What the engine has to know of the samples that it sends.
struct tWordsAndFlagRecord
{
    std::array<uint32_t, 3> reserved{1, 0, 0};
    uint32_t widestSampleBytes = specialValue::none; // of one channel
    uint32_t bytesPerScan = specialValue::none;      // of all channels together
    uint8_t segment = 0;
    uint32_t bothSegments = 0;
    int32_t overflowError = statuses::inputOverflow; // what the driver reports when samples are lost
    void fields(tFields& f) { f(reserved, widestSampleBytes, bytesPerScan, segment, bothSegments, overflowError); }
};

struct tCountAndWordsRecord
{
    uint64_t reserved1 = 0;
    std::array<uint32_t, 4> reserved2{0, 100, 0, 0};
    int32_t reserved3 = 1;
    std::array<uint32_t, 3> reserved4{0xFFFFFFFF, 4, 0};
    void fields(tFields& f) { f(reserved1, reserved2, reserved3, reserved4); }
};

// The resources and records that the subsystem of a chassis works with.
struct tTalsaAISubsystemData
{
    tGeneralIdentifier subsystem;
    tGeneralIdentifier inputSubsystem;
    uint32_t usesAdaptors = 0;
    tGeneralIdentifier ownSegmentAdaptor;
    uint32_t isController = 0;
    tGeneralIdentifier otherSegmentAdaptor;
    uint32_t controllerTransferValue = 0;
    tGeneralIdentifier endpoint;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    uint32_t simulated = 0;
    uint32_t exportedSignalLine = specialValue::none;
    tVector<uint32_t> moduleTimingControllerIDs;
    tVector<uint32_t> frontEndOrCounterIDs; // for each module, the record that describes its channels
    uint32_t streamFPGAID = noRuntimePrimitiveID;
    uint32_t hasWatchdog = 0;
    uint32_t bothSegments = 0;
    uint32_t engineMask = 0;
    uint32_t dataID = noRuntimePrimitiveID;
    uint32_t transferBeforeTiming = 0;
    void fields(tFields& f)
    {
        f(subsystem, inputSubsystem, usesAdaptors, ownSegmentAdaptor, isController, otherSegmentAdaptor,
          controllerTransferValue, endpoint, dmaBufferID, dmaChannelID, simulated, exportedSignalLine);
        f(moduleTimingControllerIDs, frontEndOrCounterIDs, streamFPGAID, hasWatchdog, bothSegments, engineMask, dataID,
          transferBeforeTiming);
    }
};

// How every subsystem record begins.
struct tSubsystemMode
{
    int32_t transferKind = -1; // dataTransfer
    uint32_t segment = 0;
    uint32_t startsWithoutTrigger = 1;
    void fields(tFields& f) { f(transferKind, segment, startsWithoutTrigger); }
};

// The USB or network endpoint that a DMA transfer goes through.
struct tEndpointUse
{
    uint32_t isUsed = 0;
    uint32_t widthBits = 32;
    void fields(tFields& f) { f(isUsed, widthBits); }
};

struct tTalsaAISubsystemSettings : tSettingsRecord<tTalsaAISubsystemSettings>
{
    struct tSubsystemRecord
    {
        tSubsystemMode mode;
        uint32_t clockedWithoutTrigger = 1;
        tWordsAndFlagRecord control;
        tTimingEngineBlock timing;
        uint32_t usbPretriggerRequests = 0;
        tWordAndBytesRecord ownSegmentStream;
        tWordAndBytesRecord otherSegmentStream;
        tEndpointUse endpoint;
        uint32_t slotMask = 0;
        void fields(tFields& f)
        {
            f(mode, clockedWithoutTrigger, control, timing, usbPretriggerRequests, ownSegmentStream, otherSegmentStream,
              endpoint, slotMask);
        }
    };

    tSubsystemRecord subsystem;
    tTalsaAISubsystemData data;
    void fields(tFields& f) { f(subsystem, data); }
};

struct tTalsaCISubsystemSettings : tSettingsRecord<tTalsaCISubsystemSettings>
{
    struct tSubsystemRecord
    {
        tSubsystemMode mode;
        tWordsAndFlagRecord control;
        tCounterConfigurationList counters;
        tTimingEngineBlock timing;
        uint32_t usbPretriggerRequests = 0;
        tWordAndBytesRecord otherSegmentStream;
        tCountAndWordsRecord events;
        tWordAndBytesRecord ownSegmentStream;
        tEndpointUse endpoint;
        void fields(tFields& f)
        {
            f(mode, control, counters, timing, usbPretriggerRequests, otherSegmentStream, events, ownSegmentStream,
              endpoint);
        }
    };

    tSubsystemRecord subsystem;
    tTalsaAISubsystemData data;
    void fields(tFields& f) { f(subsystem, data); }
};

// The two records of modules only claim the module's subsystem.
struct tAISubsystemSettings : tSettingsRecord<tAISubsystemSettings>
{
    tSubsystemMode mode;
    uint32_t clockedWithoutTrigger = 1;
    tGeneralIdentifier subsystem;
    tGeneralIdentifier inputSubsystem;
    void fields(tFields& f) { f(mode, clockedWithoutTrigger, subsystem, inputSubsystem); }
};

struct tCISubsystemSettings : tSettingsRecord<tCISubsystemSettings>
{
    tSubsystemMode mode;
    tGeneralIdentifier subsystem;
    tGeneralIdentifier inputSubsystem;
    void fields(tFields& f) { f(mode, subsystem, inputSubsystem); }
};

// Makes the signals of a controller's subsystem available to routes.
struct tInputRoutableResourceSettings : tSettingsRecord<tInputRoutableResourceSettings>
{
    tGeneralIdentifier resource;
    uint32_t subsystemID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(resource, subsystemID); }
};

}
