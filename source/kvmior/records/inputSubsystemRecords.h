// An input subsystem ties the timing engine, the modules and the data transfer of one analog or counter input task
// together. The chassis has the record that does so, and each module only claims its own subsystem.
#pragma once

#include "kvmior/records/counterRecords.h"
#include "kvmior/records/timingRecords.h"

namespace nKVMRX100
{

// What the engine has to know of the samples that it sends.
struct tScanFormat
{
    std::array<uint32_t, 3> reserved{1, 0, 0};
    uint32_t widestSampleBytes = specialValue::none; // This is the widest sample of any channel.
    uint32_t bytesPerScan = specialValue::none;      // This is the size of a scan.
    uint8_t segment = 0;
    uint32_t bothSegments = 0;
    int32_t overflowError = statuses::inputOverflow; // The driver reports this when samples are lost.
    void fields(tFields& f) { f(reserved, widestSampleBytes, bytesPerScan, segment, bothSegments, overflowError); }
};

// Nothing more is known of this part of the counter subsystem than its defaults.
struct tCounterEvents
{
    uint64_t reserved1 = 0;
    std::array<uint32_t, 4> reserved2{0, 100, 0, 0};
    int32_t reserved3 = 1;
    std::array<uint32_t, 3> reserved4{0xFFFFFFFF, 4, 0};
    void fields(tFields& f) { f(reserved1, reserved2, reserved3, reserved4); }
};

// The resources that the subsystem of a chassis claims, and the other records that its supervisor works with.
struct tTalsaAISubsystemData
{
    tGeneralIdentifier subsystem; // The index is that of the timing engine.
    tGeneralIdentifier inputSubsystem;
    uint32_t usesAdaptors = 0;
    tGeneralIdentifier ownSegmentAdaptor;
    uint32_t isController = 0;
    tGeneralIdentifier otherSegmentAdaptor;
    uint32_t controllerTransferValue = 0;
    tGeneralIdentifier endpoint; // Only a DMA transfer has one.
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    uint32_t simulated = 0;
    uint32_t exportedSignalLine = specialValue::none;
    tVector<uint32_t> moduleTimingControllerIDs;
    // This has one record for each module: the one that describes its channels.
    tVector<uint32_t> frontEndOrCounterIDs;
    uint32_t streamFPGAID = noRuntimePrimitiveID;
    uint32_t hasWatchdog = 0;
    uint32_t bothSegments = 0;
    uint32_t engineMask = 0; // The task may get any engine whose bit is set.
    uint32_t dataID = noRuntimePrimitiveID;
    uint32_t transferBeforeTiming = 0; // With 1 the transfer starts before the engine.
    void fields(tFields& f)
    {
        f(subsystem, inputSubsystem, usesAdaptors, ownSegmentAdaptor, isController, otherSegmentAdaptor,
          controllerTransferValue, endpoint, dmaBufferID, dmaChannelID, simulated, exportedSignalLine);
        f(moduleTimingControllerIDs, frontEndOrCounterIDs, streamFPGAID, hasWatchdog, bothSegments, engineMask, dataID,
          transferBeforeTiming);
    }
};

// The fields with which every subsystem record begins.
struct tSubsystemMode
{
    int32_t transferKind = -1; // It is one of dataTransfer.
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

// The analog input of a chassis.
struct tTalsaAISubsystemSettings : tSettingsRecord<tTalsaAISubsystemSettings>
{
    struct tSubsystemRecord
    {
        tSubsystemMode mode;
        uint32_t clockedWithoutTrigger = 1;
        tScanFormat control;
        tTimingEngineBlock timing;
        // How many requests are kept pending over USB. There are several, because nobody knows how many scans will come
        // before the reference trigger.
        uint32_t usbPretriggerRequests = 0;
        tSegmentStream ownSegmentStream;
        tSegmentStream otherSegmentStream;
        tEndpointUse endpoint;
        uint32_t slotMask = 0; // These slots hold delta-sigma modules.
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

// The counter input of a chassis, with modules that have counters of their own.
struct tTalsaCISubsystemSettings : tSettingsRecord<tTalsaCISubsystemSettings>
{
    struct tSubsystemRecord
    {
        tSubsystemMode mode;
        tScanFormat control;
        // The chassis only has to know the slot of each counter. What it measures is in the record of its module.
        tCounterConfigurationList counters;
        tTimingEngineBlock timing;
        // How many requests are kept pending over USB. There are several, because nobody knows how many scans will come
        // before the reference trigger.
        uint32_t usbPretriggerRequests = 0;
        tSegmentStream otherSegmentStream;
        tCounterEvents events;
        tSegmentStream ownSegmentStream;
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

// Claims the subsystem of an analog input module.
struct tAISubsystemSettings : tSettingsRecord<tAISubsystemSettings>
{
    tSubsystemMode mode;
    uint32_t clockedWithoutTrigger = 1;
    tGeneralIdentifier subsystem;
    tGeneralIdentifier inputSubsystem;
    void fields(tFields& f) { f(mode, clockedWithoutTrigger, subsystem, inputSubsystem); }
};

// Claims the subsystem of a counter module.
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
