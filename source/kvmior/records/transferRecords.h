// How samples get from a chassis to the host and back: by DMA, or one point for each tick of the sample clock.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Joins the slots of one backplane segment to a transfer.
struct tKMOD_DMAAdaptorSettings : tSettingsRecord<tKMOD_DMAAdaptorSettings>
{
    tWordAndBytesRecord stream;
    tGeneralIdentifier resource;
    uint32_t transferID = noRuntimePrimitiveID;
    uint32_t isController = 0;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    uint32_t controllerTransferValue = 0;
    void fields(tFields& f)
    {
        f(stream, resource, transferID, isController, timingControllerID, controllerTransferValue);
    }
};

// Merges the streams of a chassis with two segments.
struct tStreamFpgaSettings : tSettingsRecord<tStreamFpgaSettings>
{
    struct tStreamFpgaDevice
    {
        uint32_t firstStreamEnabled = 0;
        uint32_t secondStreamEnabled = 0;
        tGUID guid;
        void fields(tFields& f) { f(firstStreamEnabled, secondStreamEnabled, guid); }
    };

    uint32_t firstStreamDivisor = 0;
    uint32_t secondStreamDivisor = 0;
    uint8_t firstStreamOff = 1;
    uint32_t isInput = 0;
    uint32_t unitAboveTwoBytes = 0;
    tStreamFpgaDevice device;
    void fields(tFields& f)
    {
        f(firstStreamDivisor, secondStreamDivisor, firstStreamOff, lowByte(isInput), lowByte(unitAboveTwoBytes),
          device);
    }
};

// The part of a DMA transfer that is the same for both directions.
struct tDMAChannelRecord
{
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    tGeneralIdentifier resource;
    uint32_t sampleBytes = specialValue::none;
    uint32_t hasWatchdog = 0;
    uint32_t streamFPGAID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(dmaChannelID, timingControllerID, resource, sampleBytes, hasWatchdog, streamFPGAID); }
};

struct tOutputDMATransferSettings : tSettingsRecord<tOutputDMATransferSettings>
{
    int32_t continuous = 0;
    uint32_t onboardMemoryOnly = 0;
    int32_t triggersOnce = 1;
    uint32_t regenerates = 0;
    uint32_t parallelPorts = 0;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    tDMAChannelRecord channel;
    void fields(tFields& f)
    {
        f(continuous, onboardMemoryOnly, triggersOnce, regenerates, parallelPorts, dmaBufferID, channel);
    }
};

struct tTMX5InputDMATransferSettings : tSettingsRecord<tTMX5InputDMATransferSettings>
{
    int32_t acquisitionMode = 2; // 1 continuous, 2 finite
    uint32_t retriggerable = 0;
    tDMAChannelRecord channel;
    void fields(tFields& f) { f(acquisitionMode, retriggerable, channel); }
};

// The part of a hardware-timed single-point transfer that is the same for both directions. The user's side finds the
// two supervisors by their names.
struct tHWTSPLink
{
    uint32_t controllerTransferValue = specialValue::none;
    uint32_t simulated = 0;
    uint32_t timingID = noRuntimePrimitiveID;
    tNarrowString waitSupervisorName;
    tNarrowString streamSupervisorName;
    void fields(tFields& f)
    {
        f(controllerTransferValue, simulated, timingID, waitSupervisorName, streamSupervisorName);
    }
};

struct tInputHWTSPControllerSettings : tSettingsRecord<tInputHWTSPControllerSettings>
{
    struct tControllerRecord
    {
        uint32_t rawDataWidth = 4;
        uint32_t singlePointSetting1 = 0;
        uint32_t singlePointInputSetting = 0;
        uint32_t singlePointSetting2 = 0;
        int32_t readWaitMode = 1;
        int32_t clockWaitMode = 1;
        tWord128 samplePeriod; // seconds, as 64.64
        uint32_t periodIsValid = 0;
        uint32_t option = 1;
        void fields(tFields& f)
        {
            f(rawDataWidth, singlePointSetting1, singlePointInputSetting, singlePointSetting2, readWaitMode,
              clockWaitMode, samplePeriod, periodIsValid, option);
        }
    };

    tControllerRecord controller;
    tGeneralIdentifier resource;
    uint32_t reserved = 0xFFFFFFFF;
    tHWTSPLink link;
    void fields(tFields& f) { f(controller, resource, reserved, link); }
};

struct tOutputHWTSPControllerSettings : tSettingsRecord<tOutputHWTSPControllerSettings>
{
    uint32_t frameBytes = 4;
    uint32_t singlePointSetting1 = 100;
    uint32_t singlePointSetting2 = 0;
    int32_t clockWaitMode = 1;
    int32_t reserved1 = 1;
    tGeneralIdentifier resource;
    std::array<uint32_t, 2> reserved2{0xFFFFFFFF, 0xFFFFFFFF};
    tHWTSPLink link;
    void fields(tFields& f)
    {
        f(frameBytes, singlePointSetting1, singlePointSetting2, clockWaitMode, reserved1, resource, reserved2, link);
    }
};

struct tBufferCoordinatorSettings : tSettingsRecord<tBufferCoordinatorSettings>
{
    std::array<uint32_t, 4> reserved{};
    void fields(tFields& f) { f(reserved); }
};

struct tQernoSettings : tSettingsRecord<tQernoSettings>
{
    tGeneralIdentifier resource;
    std::array<uint32_t, 2> reserved{4091, 127};
    void fields(tFields& f) { f(resource, reserved); }
};

}
