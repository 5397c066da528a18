// The digital lines of modules: their direction and filters, their first values, and the detection of changes on them.
// In a set of lines, bit n stands for line n.
#pragma once

#include "kvdgru/tImmedDigSettings.h"
#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// The value is the filter's index.
struct tKMODCartridgeLineFilterIdentifier : nKVRTL100::tValueIdentifier<tKMODCartridgeLineFilterIdentifier>
{
    static inline tClassKey<tKMODCartridgeLineFilterIdentifier> ___classID;
    uint32_t getHashCode() const override { return 0; }

    uint32_t value = 0;
};

struct tChangeDetectionResourceIdentifier : nKVRTL100::tValueIdentifier<tChangeDetectionResourceIdentifier>
{
    static inline tClassKey<tChangeDetectionResourceIdentifier> ___classID;
    uint32_t getHashCode() const override { return 0; }

    uint32_t value = 0;
};

struct tKMODCartridgeLineFilterSettings : tSettingsRecord<tKMODCartridgeLineFilterSettings>
{
    uint32_t filterCount = 0; // half the filter's ticks of the timebase, less one
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(filterCount, resource); }
};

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
        uint32_t undrivenLines = 0; // inputs, and tristated outputs
        uint32_t drivenLines = 0;
        int32_t ownerCode = 0;
        tCaseInsensitiveWString ownerName;
        uint32_t channelFlag = 0;
        tGUID chassis;
        uint32_t isEightLinePort = 0;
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

// Reads and writes one port on demand.
struct tKMODChassisImmedDigSettings : tSettingsRecord<tKMODChassisImmedDigSettings, nKVDGR110::tImmedDigSettings>
{
    static constexpr bool baseFirst = true;
    static constexpr uint32_t notStreamed = 0, streamedIn = 1, streamedOut = 2;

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
    // Of a module that serves its lines itself, over its serial link.
    uint32_t spiID = 0;
    uint32_t moduleValueSteps = 0;
    tVector<uint32_t> linePeriodTicks;
    uint32_t streamDirection = notStreamed;
    tGeneralIdentifier moduleResource;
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

// Gives outputs their first values before they are driven.
struct tVardoChassisDOPrimingSettings : tSettingsRecord<tVardoChassisDOPrimingSettings>
{
    static constexpr uint32_t parallelPorts = 1, serialPorts = 7; // the modes

    struct tPrimingRecord
    {
        uint32_t dynamic = 0;
        uint32_t direct = 0;
        uint32_t slotMask = 0;
        uint32_t mode = 0;
        tVector<uint32_t> slotLines; // one set for each slot of the mask
        tGeneralIdentifier resource;
        void fields(tFields& f) { f(dynamic, direct, slotMask, mode, slotLines, resource); }
    };

    uint32_t adaptorID = noRuntimePrimitiveID;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    tPrimingRecord priming;
    void fields(tFields& f) { f(adaptorID, timingControllerID, priming); }
};

struct tChangeDetectionSettings : tSettingsRecord<tChangeDetectionSettings>
{
    uint32_t immediateSourceID = noRuntimePrimitiveID;
    uint32_t dmaSourceID = noRuntimePrimitiveID;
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

// The same on the timing chip, for one port.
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

// Makes one event of the changes that several modules detect.
struct tKMODMultiCartridgeChangeDetectionSettings : tSettingsRecord<tKMODMultiCartridgeChangeDetectionSettings>
{
    struct tModuleSetRecord
    {
        tGeneralIdentifier resource;
        uint32_t exportedSignalLine = specialValue::none;
        tVector<uint32_t> changeDetectionIDs;
        uint32_t combiningID = noRuntimePrimitiveID;
        uint32_t enabled = 1;
        void fields(tFields& f) { f(resource, exportedSignalLine, changeDetectionIDs, combiningID, enabled); }
    };

    uint32_t programmedIO = 0;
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
