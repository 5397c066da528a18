// The timing engines of chassis and modules: when samples are taken or put out, and how many.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// A channel that an analog trigger watches.
struct tTriggerChannelEntry
{
    uint32_t scanCode = 0;
    uint32_t hysteresisCode = 0;
    uint32_t levelCode = 0; // sign-extended
    int32_t slope = values::edge::rising;
    int32_t reserved = 0;
    void fields(tFields& f) { f(scanCode, hysteresisCode, levelCode, slope, reserved); }
};

// An input engine, of a chassis or of a module. Each kind of expert fills the part that its hardware has.
struct tTimingEngineRecord
{
    static constexpr int64_t unset = -1;

    uint64_t reserved1 = 0;
    tVector<tTriggerChannelEntry> triggerChannels;
    uint32_t onDemand = 1;
    uint32_t clockPeriodNanoseconds = 0;
    int32_t exportedSignalKind = 0;
    int32_t reserved2 = 0;

    uint32_t convertDelayTicks = 0; // this and the next: written by the clocks of modules
    uint32_t convertDivisor = 0;
    uint32_t channelPeriodMicroseconds = 0;
    uint32_t convertEnabled = 1;
    uint32_t sampleClockDelayTicks = 0; // written only by a chassis
    uint32_t sampleClockDivisor = 0;
    uint32_t firstChassisOption = 0;
    uint32_t secondChassisOption = 0;
    uint32_t timeoutWord = 0; // milliseconds in the low 30 bits, with the top bit set

    // Delta-sigma modules.
    uint32_t delayedStart = 0;
    int32_t timebaseTicks = 0;
    uint32_t totalDelayCount = 1;
    uint32_t decimationDivisor = 0;
    uint32_t oversampleFactor = 0;

    uint32_t ratePeriodMilliseconds = 0;
    int32_t acquisitionMode = 1; // 1 continuous, 2 finite
    uint32_t pretriggerCount = 0;
    uint32_t postTriggerCount = 0;
    std::array<uint32_t, 3> reserved3{};
    uint16_t engineIndex = 0;
    uint8_t segment = 0;
    uint32_t bothSegments = 0;
    int32_t thirdChassisOption = 0;
    uint32_t singlePoint = 0;

    // Tasks that run on the timers of their modules.
    uint32_t recordCount = 0;
    int64_t firstDelayTicks = unset;
    int64_t secondDelayTicks = unset;
    uint32_t usesTimerTimebase = 0;
    int64_t timeoutMilliseconds = unset;

    void fields(tFields& f)
    {
        f(reserved1, triggerChannels, onDemand, clockPeriodNanoseconds, exportedSignalKind, reserved2);
        f(convertDelayTicks, convertDivisor, channelPeriodMicroseconds, convertEnabled, sampleClockDelayTicks,
          sampleClockDivisor, firstChassisOption, secondChassisOption, timeoutWord);
        f(delayedStart, timebaseTicks, totalDelayCount, decimationDivisor, oversampleFactor);
        f(ratePeriodMilliseconds, acquisitionMode, pretriggerCount, postTriggerCount, reserved3, engineIndex, segment,
          bothSegments, thirdChassisOption, singlePoint);
        f(recordCount, firstDelayTicks, secondDelayTicks, usesTimerTimebase, timeoutMilliseconds);
    }
};

struct tTimingEngineBlock
{
    tTimingEngineRecord engine;
    uint32_t reserved1 = 0;
    std::array<int32_t, 24> reserved2{0,  -1, 0,  0, -1, -1, -1, 0,  -1, -1, -1, 0,
                                      -1, 0,  -1, 1, 0,  -1, -1, -1, 0,  -1, -1, -1};
    void fields(tFields& f) { f(engine, reserved1, reserved2); }
};

struct tInputTimingControllerSettings : tSettingsRecord<tInputTimingControllerSettings>
{
    tTimingEngineBlock timing;
    tGeneralIdentifier resource;
    uint32_t reserved = 0xFFFFFFFF;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    uint32_t usesSPI = 1;
    void fields(tFields& f) { f(timing, resource, reserved, miscID, processorID, spiID, usesSPI); }
};

// Serves analog and digital output.
struct tOutputTimingControllerSettings : tSettingsRecord<tOutputTimingControllerSettings>
{
    struct tTimingRecord
    {
        uint32_t divisor = 0;
        // Counts beyond 32 bits are put out in several loops.
        uint32_t lastLoopSamples = 0;
        uint32_t samplesPerLoop = 0;
        uint32_t loopCount = 0;
        int32_t continuous = 0;
        std::array<int32_t, 3> reserved1{1, 1, 0}; // this and reserved2: as a task without a start trigger needs them
        int32_t triggersOnce = 1;
        int32_t reserved2 = 0;
        uint32_t startDelayTicks = 2;
        std::array<int32_t, 2> reserved3{};
        int32_t buffered = 0;
        uint32_t streamsSamples = 1;
        int32_t requestCondition = 0;
        uint32_t onboardMemoryOnly = 0;
        tVector<uint32_t> channelAddresses; // slot << 5 | channel
        uint32_t usesBulkTransfer = 1;
        int32_t reserved4 = 0;
        uint32_t runsOnDemand = 0;
        uint32_t bypassesAdaptor = 0;
        uint32_t engineIndex = 0;
        uint32_t bothSegments = 0;
        uint16_t slotMask = 0;
        uint64_t samplesPerChannel = 0;
        int32_t isDigital = 0;
        uint32_t singlePoint = 0;
        void fields(tFields& f)
        {
            f(divisor, lastLoopSamples, samplesPerLoop, loopCount, continuous);
            f(reserved1, triggersOnce, reserved2, startDelayTicks, reserved3);
            f(buffered, streamsSamples, requestCondition, onboardMemoryOnly, channelAddresses, usesBulkTransfer,
              reserved4, runsOnDemand, bypassesAdaptor);
            f(engineIndex, bothSegments, slotMask, samplesPerChannel, isDigital, singlePoint);
        }
    };
    struct tControllerRecord
    {
        tGeneralIdentifier resource;
        uint32_t reserved = 0xFFFFFFFF;
        uint32_t interfaceID = 0;                  // the module's SPI or high-speed interface
        uint32_t primingID = noRuntimePrimitiveID; // of digital output
        uint32_t simulated = 0;
        uint32_t unbufferedOverUSB = 0;
        uint32_t transferID = noRuntimePrimitiveID;
        uint32_t dataID = noRuntimePrimitiveID;
        uint32_t engineMask = 0;
        uint32_t hasWatchdog = 0;
        uint32_t usesSPI = 1;
        void fields(tFields& f)
        {
            f(resource, reserved, interfaceID, primingID, simulated, unbufferedOverUSB, transferID, dataID, engineMask,
              hasWatchdog, usesSPI);
        }
    };

    tTimingRecord output;
    tControllerRecord controller;
    void fields(tFields& f) { f(output, controller); }
};

// The engine of the timing chip's digital input.
struct tTMX5InputTimingControllerSettings : tSettingsRecord<tTMX5InputTimingControllerSettings>
{
    struct tClockRecord
    {
        int32_t reserved1 = 0;
        std::array<uint32_t, 6> reserved2{4};
        uint64_t reserved3 = 0;
        uint32_t reserved4 = 0;
        uint32_t rawDataWidth = specialValue::none;
        void fields(tFields& f) { f(reserved1, reserved2, reserved3, reserved4, rawDataWidth); }
    };
    struct tTimingRecord
    {
        std::array<int32_t, 2> reserved1{};
        std::array<uint32_t, 3> reserved2{};
        uint32_t firstOnDemandFlag = 1; // a sample clock clears both
        int32_t hasPauseTrigger = 0;
        uint32_t postTriggerCount = 0;
        int32_t acquisitionMode = 0; // 1 continuous, 2 finite
        uint32_t pretriggerCount = 0;
        uint32_t retriggerable = 0;
        uint32_t startDelayTicks = 0;
        uint32_t divisor = 0;
        uint32_t secondOnDemandFlag = 1;
        int32_t requestCondition = 0;
        uint32_t usbPretriggerRequests = 0;
        std::array<uint32_t, 2> reserved3{};
        tClockRecord clock;
        uint32_t engineIndex = 0;
        uint32_t bothSegments = 0;
        int32_t sampleClocked = 0;
        uint32_t singlePoint = 0;
        void fields(tFields& f)
        {
            f(reserved1, reserved2, firstOnDemandFlag, hasPauseTrigger, postTriggerCount, acquisitionMode,
              pretriggerCount, retriggerable, startDelayTicks, divisor, secondOnDemandFlag, requestCondition,
              usbPretriggerRequests, reserved3, clock, engineIndex, bothSegments, sampleClocked, singlePoint);
        }
    };
    struct tTMX5ControllerRecord
    {
        tGeneralIdentifier resource;
        uint32_t exportsSignal = 0;
        uint32_t exportedSignalLine = specialValue::none;
        std::array<uint32_t, 5> reserved{};
        uint32_t transferID = noRuntimePrimitiveID;
        uint32_t dataID = noRuntimePrimitiveID;
        uint32_t engineMask = 0;
        uint32_t hasWatchdog = 0;
        void fields(tFields& f)
        {
            f(resource, exportsSignal, exportedSignalLine, reserved, transferID, dataID, engineMask, hasWatchdog);
        }
    };

    tTimingRecord timing;
    tTMX5ControllerRecord controller;
    void fields(tFields& f) { f(timing, controller); }
};

// The timing of a delta-sigma output module.
struct tKMODCartridgeDSA_AOTimingControllerSettings : tSettingsRecord<tKMODCartridgeDSA_AOTimingControllerSettings>
{
    struct tTimingRecord
    {
        uint32_t divisor = 0;
        uint32_t timebaseSource = 3; // 0 from outside, 1 the module's own
        tVector<int32_t> calibrationCoefficients;
        tVector<uint32_t> idleOutputCodes;
        tVector<uint32_t> channelIndices;
        uint32_t timebaseRatio = 0;
        uint32_t delayCount = 0;
        void fields(tFields& f)
        {
            f(divisor, timebaseSource, calibrationCoefficients, idleOutputCodes, channelIndices, timebaseRatio,
              delayCount);
        }
    };

    tTimingRecord timing;
    tGeneralIdentifier resource;
    uint32_t miscID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(timing, resource, miscID); }
};

}
