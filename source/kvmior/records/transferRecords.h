// How samples get from a chassis to the host and back: by DMA, or one point for each tick of the sample clock.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Joins the slots of one backplane segment to a transfer. A task has one for each segment that it uses.
struct tKMOD_DMAAdaptorSettings : tSettingsRecord<tKMOD_DMAAdaptorSettings>
{
    tSegmentStream stream;
    tGeneralIdentifier resource;
    uint32_t transferID = noRuntimePrimitiveID;
    uint32_t isController = 0;
    uint32_t timingControllerID = noRuntimePrimitiveID;
    uint32_t controllerTransferValue = 0; // Only a controller has it.
    void fields(tFields& f)
    {
        f(stream, resource, transferID, isController, timingControllerID, controllerTransferValue);
    }
};

// Merges the streams of a chassis with two backplane segments into one.
struct tStreamFpgaSettings : tSettingsRecord<tStreamFpgaSettings>
{
    struct tStreamFpgaDevice
    {
        uint32_t firstStreamEnabled = 0;
        uint32_t secondStreamEnabled = 0;
        tGUID guid;
        void fields(tFields& f) { f(firstStreamEnabled, secondStreamEnabled, guid); }
    };

    // The units that are taken from the first segment before it is the other's turn. It is 0 when the task doesn't use
    // the segment.
    uint32_t firstStreamDivisor = 0;
    // The units that are taken from the second segment before it is the other's turn. It is 0 when the task doesn't use
    // the segment.
    uint32_t secondStreamDivisor = 0;
    uint8_t firstStreamOff = 1;
    uint32_t isInput = 0;
    uint32_t unitAboveTwoBytes = 0; // A unit is the widest sample of the task.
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
    tGeneralIdentifier resource; // This is the USB or network endpoint.
    uint32_t sampleBytes = specialValue::none;
    uint32_t hasWatchdog = 0;
    uint32_t streamFPGAID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(dmaChannelID, timingControllerID, resource, sampleBytes, hasWatchdog, streamFPGAID); }
};

// The chassis's end of a transfer from a buffer on the host to analog or digital outputs.
struct tOutputDMATransferSettings : tSettingsRecord<tOutputDMATransferSettings>
{
    int32_t continuous = 0;
    uint32_t onboardMemoryOnly = 0; // The device repeats what it has in its memory.
    int32_t triggersOnce = 1;       // With 0 each start trigger puts the samples out anew.
    uint32_t regenerates = 0;
    uint32_t parallelPorts = 0;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    tDMAChannelRecord channel;
    void fields(tFields& f)
    {
        f(continuous, onboardMemoryOnly, triggersOnce, regenerates, parallelPorts, dmaBufferID, channel);
    }
};

// The chassis's end of a transfer from the timing chip's digital input to a buffer on the host.
struct tTMX5InputDMATransferSettings : tSettingsRecord<tTMX5InputDMATransferSettings>
{
    int32_t acquisitionMode = 2; // 1 is continuous, 2 is finite.
    uint32_t retriggerable = 0;
    tDMAChannelRecord channel;
    void fields(tFields& f) { f(acquisitionMode, retriggerable, channel); }
};

// The part of a hardware-timed single-point transfer that is the same for both directions. Two objects of the driver
// take part in it. The supervisor in the user's process finds them by these names, which are therefore unique.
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

// Hands over one scan at each tick of the sample clock.
struct tInputHWTSPControllerSettings : tSettingsRecord<tInputHWTSPControllerSettings>
{
    struct tControllerRecord
    {
        uint32_t rawDataWidth = 4; // This is the size of a scan in bytes.
        uint32_t singlePointSetting1 = 0;
        uint32_t singlePointInputSetting = 0;
        uint32_t singlePointSetting2 = 0;
        int32_t readWaitMode = 1;  // This is the index of a value of waitMode.
        int32_t clockWaitMode = 1; // This is the index of a value of waitMode.
        tWord128 samplePeriod;     // This is a number of seconds in 64.64 fixed point.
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

// Takes one scan at each tick of the sample clock.
struct tOutputHWTSPControllerSettings : tSettingsRecord<tOutputHWTSPControllerSettings>
{
    uint32_t frameBytes = 4; // This is the size of a scan.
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

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tBufferCoordinatorSettings : tSettingsRecord<tBufferCoordinatorSettings>
{
    std::array<uint32_t, 4> reserved{};
    void fields(tFields& f) { f(reserved); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tQernoSettings : tSettingsRecord<tQernoSettings>
{
    tGeneralIdentifier resource;
    std::array<uint32_t, 2> reserved{4091, 127};
    void fields(tFields& f) { f(resource, reserved); }
};

}
