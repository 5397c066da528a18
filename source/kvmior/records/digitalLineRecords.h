// The digital lines of modules and chassis: their direction and filters, their first values, and the detection of
// changes on them. In a set of lines, bit n stands for line n.
#pragma once

#include "kvdgru/tImmedDigSettings.h"
#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Names one filter of a module's lines, by its index.
struct tKMODCartridgeLineFilterIdentifier : nKVRTL100::tValueIdentifier<tKMODCartridgeLineFilterIdentifier>
{
    static inline tClassKey<tKMODCartridgeLineFilterIdentifier> ___classID;
    uint32_t getHashCode() const override { return 0; }

    uint32_t value = 0;
};

// Names one change detector by its index.
struct tChangeDetectionResourceIdentifier : nKVRTL100::tValueIdentifier<tChangeDetectionResourceIdentifier>
{
    static inline tClassKey<tChangeDetectionResourceIdentifier> ___classID;
    uint32_t getHashCode() const override { return 0; }

    uint32_t value = 0;
};

// The one filter that all lines of a module share.
struct tKMODCartridgeLineFilterSettings : tSettingsRecord<tKMODCartridgeLineFilterSettings>
{
    // A filter of n ticks of the timebase has n / 2 - 1 here.
    uint32_t filterCount = 0;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(filterCount, resource); }
};

// Says which lines of a parallel module are driven by the module, and which by what is connected to them.
struct tKMODCartridgeDIODirectionSettings : tSettingsRecord<tKMODCartridgeDIODirectionSettings>
{
    struct tDirectionRecord
    {
        uint32_t miscID = noRuntimePrimitiveID;
        uint32_t processorID = noRuntimePrimitiveID;
        tGeneralIdentifier resource;
        uint32_t inputLines = 0;
        uint32_t outputLines = 0;
        uint32_t tristatedLines = 0;
        uint32_t undrivenLines = 0; // These are the inputs and the tristated outputs.
        uint32_t drivenLines = 0;   // These are the other outputs.
        int32_t ownerCode = 0;
        tCaseInsensitiveWString ownerName;
        uint32_t channelFlag = 0;
        tGUID chassis;
        uint32_t isEightLinePort = 0; // The module has a single port of 8 lines, which go both ways.
        void fields(tFields& f)
        {
            f(miscID, processorID, resource, inputLines, outputLines, tristatedLines, undrivenLines, drivenLines,
              ownerCode, ownerName, channelFlag, chassis, isEightLinePort);
        }
    };

    uint32_t reserved = 0;
    tDirectionRecord direction;
    void fields(tFields& f) { f(reserved, direction); }
};

// One port of a chassis, which is read and written on demand, or takes its samples from a stream. Each parallel module
// has its lines in such a port, and a serial module has ports of its own.
struct tKMODChassisImmedDigSettings : tSettingsRecord<tKMODChassisImmedDigSettings, nKVDGR110::tImmedDigSettings>
{
    static constexpr bool baseFirst = true;
    static constexpr uint32_t notStreamed = 0, streamedIn = 1, streamedOut = 2;

    // The lines of the port that belong to one module.
    struct tSlotLines
    {
        uint32_t slot = 0;
        uint32_t lines = 0;
        void fields(tFields& f) { f(slot, lines); }
    };

    tVector<tSlotLines>& getLinesBySlot(tStatus2& status)
    {
        checkAllocation(linesBySlot, status);
        return linesBySlot;
    }
    void setName(tWideView name, tStatus2& status)
    {
        if (status.isError()) return;
        ownerName.assign(name);
        checkAllocation(ownerName, status);
    }

    tVector<tSlotLines> linesBySlot;
    tCaseInsensitiveWString ownerName;
    int32_t ownerCode = 0;
    // Only a serial module has this, and the two fields below. It takes the values of its lines over its serial link.
    uint32_t spiID = 0;
    uint32_t moduleValueSteps = 0;     // This value is for the whole module, in steps of 1/100000.
    tVector<uint32_t> linePeriodTicks; // Each line has a period, in ticks of 1/50 s.
    uint32_t streamDirection = notStreamed;
    tGeneralIdentifier moduleResource; // This too is only for a serial module.
    uint32_t onDemand = 1;
    uint32_t usesOnlyOnboardMemory = 0;
    tBackplaneLayout backplane;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    void fields(tFields& f)
    {
        f(linesBySlot, ownerName, ownerCode, spiID, moduleValueSteps, linePeriodTicks, streamDirection, moduleResource,
          onDemand, usesOnlyOnboardMemory, backplane, timingControllerID);
    }
};

// Gives outputs their first values before they are driven, so that they don't jump.
struct tVardoChassisDOPrimingSettings : tSettingsRecord<tVardoChassisDOPrimingSettings>
{
    // These are the two modes. They depend on how the modules of the task are connected.
    static constexpr uint32_t parallelPorts = 1, serialPorts = 7;

    struct tPrimingRecord
    {
        uint32_t dynamic = 0; // Only a task with a clock has 1.
        uint32_t direct = 0;  // The timing chip drives the lines itself, not their module.
        uint32_t slotMask = 0;
        uint32_t mode = 0;
        tVector<uint32_t> slotLines; // There is one set for each slot of the mask, from the lowest on.
        tGeneralIdentifier resource;
        void fields(tFields& f) { f(dynamic, direct, slotMask, mode, slotLines, resource); }
    };

    uint32_t adaptorID = noRuntimePrimitiveID;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    tPrimingRecord priming;
    void fields(tFields& f) { f(adaptorID, timingControllerID, priming); }
};

// Takes a sample whenever one of the chosen lines changes. This is for a device that watches all of its ports together.
struct tChangeDetectionSettings : tSettingsRecord<tChangeDetectionSettings>
{
    uint32_t immediateSourceID = noRuntimePrimitiveID; // Without a buffer, the sample is read through this port.
    uint32_t dmaSourceID = noRuntimePrimitiveID;       // With a buffer, the sample goes into this transfer.
    uint32_t exportedSignalLine = specialValue::none;
    tGeneralIdentifier resource;
    uint32_t risingEdgeLines = 0;
    uint32_t fallingEdgeLines = 0;
    uint32_t usesDMA = 0;
    uint32_t sampleBytes = 0;
    uint32_t finite = 0;
    uint64_t samplesPerChannel = 0;
    void fields(tFields& f)
    {
        f(immediateSourceID, dmaSourceID, exportedSignalLine, resource, risingEdgeLines, fallingEdgeLines, usesDMA,
          sampleBytes, finite, samplesPerChannel);
    }
};

// The change detector of one slot of a chassis with the timing chip.
struct tTMX5ChangeDetectionSettings : tSettingsRecord<tTMX5ChangeDetectionSettings>
{
    struct tDetectionRecord
    {
        uint32_t reserved1 = 0;
        int32_t reserved2 = 0;
        uint32_t risingEdgeLines = 0;
        uint32_t fallingEdgeLines = 0;
        uint32_t reserved3 = 0;
        std::array<uint16_t, 2> reserved4{};
        std::array<uint32_t, 2> reserved5{};
        uint64_t reserved6 = 0;
        void fields(tFields& f)
        {
            f(reserved1, reserved2, risingEdgeLines, fallingEdgeLines, reserved3, reserved4, reserved5, reserved6);
        }
    };

    tDetectionRecord detection;
    tGeneralIdentifier resource;
    std::array<uint32_t, 3> reserved{0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};
    void fields(tFields& f) { f(detection, resource, reserved); }
};

// Makes one event of the changes that the detectors of several slots report.
struct tKMODMultiCartridgeChangeDetectionSettings : tSettingsRecord<tKMODMultiCartridgeChangeDetectionSettings>
{
    struct tModuleSetRecord
    {
        tGeneralIdentifier resource;
        uint32_t exportedSignalLine = specialValue::none;
        tVector<uint32_t> changeDetectionIDs;
        uint32_t combiningID = noRuntimePrimitiveID; // It reads all ports of the task at once.
        uint32_t enabled = 1;
        void fields(tFields& f) { f(resource, exportedSignalLine, changeDetectionIDs, combiningID, enabled); }
    };

    uint32_t programmedIO = 0; // With 1 the samples have no buffer.
    uint32_t sampleBytes = 0;
    uint32_t finite = 0;
    uint64_t samplesPerChannel = 0;
    uint32_t severalSegments = 0;
    uint32_t reserved = 0;
    tModuleSetRecord modules;
    void fields(tFields& f)
    {
        f(programmedIO, sampleBytes, finite, samplesPerChannel, severalSegments, reserved, modules);
    }
};

}
