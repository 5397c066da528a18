// The timing engines of chassis and modules: when samples are taken or put out, and how many. A divisor counts ticks of
// the engine's timebase from one sample to the next.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// A channel that a module's analog trigger watches. Levels are in the codes of its converter.
struct tTriggerChannelEntry
{
    uint32_t scanCode = 0;       // This is the channel's number in the module's scan list.
    uint32_t hysteresisCode = 0; // The signal has to go back by this before it can trigger again.
    uint32_t levelCode = 0;      // A negative code has its sign in all upper bits.
    int32_t slope = values::edge::rising;
    int32_t reserved = 0;
    void fields(tFields& f) { f(scanCode, hysteresisCode, levelCode, slope, reserved); }
};

// An input engine, of a chassis or of a module. Each kind of expert fills the part that its hardware has, and leaves
// the rest as it is.
struct tTimingEngineRecord
{
    static constexpr int64_t unset = -1;

    uint64_t reserved1 = 0;
    tVector<tTriggerChannelEntry> triggerChannels;
    uint32_t onDemand = 1;               // Without a sample clock, the host asks for each scan.
    uint32_t clockPeriodNanoseconds = 0; // This is the length of a tick of the module's timebase.
    int32_t exportedSignalKind = 0;      // 1 exports the sample clock, 2 the other signal, 0 none.
    int32_t reserved2 = 0;

    // The ticks from the sample clock to the first conversion.
    uint32_t convertDelayTicks = 0;
    // The ticks between two conversions, where one converter serves several channels.
    uint32_t convertDivisor = 0;
    uint32_t channelPeriodMicroseconds = 0; // The time between two channels; a single one has 0.
    uint32_t convertEnabled = 1;
    // The ticks from the start trigger to the first sample clock. Only a chassis writes this.
    uint32_t sampleClockDelayTicks = 0;
    uint32_t sampleClockDivisor = 0;
    // A chassis gives the three options constants, and nothing more is known of them.
    uint32_t firstChassisOption = 0;
    uint32_t secondChassisOption = 0;
    uint32_t timeoutWord = 0; // The low 30 bits are milliseconds, and the top bit is always set.

    // Only delta-sigma modules have this and the four fields below. Such a module starts when a sync pulse has come and
    // its converters have settled.
    uint32_t delayedStart = 0;
    int32_t timebaseTicks = 0;      // This is a period of the module's timebase, in ticks of the chassis's.
    uint32_t totalDelayCount = 1;   // This is how long the module waits, in ticks of the chassis's timebase.
    uint32_t decimationDivisor = 0; // The oversample clock is divided by this times the factor.
    uint32_t oversampleFactor = 0;

    uint32_t ratePeriodMilliseconds = 0; // This is the shortest period between two scans, rounded up.
    int32_t acquisitionMode = 1;         // 1 is continuous, 2 is finite.
    uint32_t pretriggerCount = 0;        // This is the number of scans to keep from before the reference trigger.
    uint32_t postTriggerCount = 0;       // This is the number of scans after that trigger, or in all without one.
    std::array<uint32_t, 3> reserved3{};
    uint16_t engineIndex = 0;
    uint8_t segment = 0;
    uint32_t bothSegments = 0;
    int32_t thirdChassisOption = 0;
    uint32_t singlePoint = 0; // Each scan is handled as it comes, without a buffer.

    // These last fields are for tasks that run on the timer of a module. It stores its samples in records, and begins
    // each at a trigger.
    uint32_t recordCount = 0;
    int64_t firstDelayTicks = unset;     // This is the trigger's first duration, in ticks of the module.
    int64_t secondDelayTicks = unset;    // This is the trigger's second duration, in ticks of the module.
    uint32_t usesTimerTimebase = 0;      // With 1 the chassis leaves the sample clock to the module.
    int64_t timeoutMilliseconds = unset; // This is the longest that a record can take.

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

// An engine as all records embed it.
struct tTimingEngineBlock
{
    tTimingEngineRecord engine;
    uint32_t reserved1 = 0;
    std::array<int32_t, 24> reserved2{0,  -1, 0,  0, -1, -1, -1, 0,  -1, -1, -1, 0,
                                      -1, 0,  -1, 1, 0,  -1, -1, -1, 0,  -1, -1, -1};
    void fields(tFields& f) { f(engine, reserved1, reserved2); }
};

// The clock of an analog input or counter module. The chassis's own input engine is part of its subsystem record.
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

// An output engine of a chassis. Analog and digital outputs share these engines, and so this record.
struct tOutputTimingControllerSettings : tSettingsRecord<tOutputTimingControllerSettings>
{
    struct tTimingRecord
    {
        uint32_t divisor = 0; // 0 means that the clock comes from outside.
        // The engine counts samples in loops, because some tasks have more than its counter can hold. Only the last
        // loop may be shorter than the others.
        uint32_t lastLoopSamples = 0;
        uint32_t samplesPerLoop = 0;
        uint32_t loopCount = 0;
        int32_t continuous = 0; // With 1 the engine never stops by itself.
        // Here and in reserved2 the defaults are what a task without a start trigger needs.
        std::array<int32_t, 3> reserved1{1, 1, 0};
        int32_t triggersOnce = 1; // With 0 each start trigger puts the samples out anew.
        int32_t reserved2 = 0;
        uint32_t startDelayTicks = 2; // This is the delay of the first update after the start trigger.
        std::array<int32_t, 2> reserved3{};
        int32_t buffered = 0;
        uint32_t streamsSamples = 1;        // The samples come in a stream, not as single points.
        int32_t requestCondition = 0;       // outputDataTransferCondition: 1 is halfDepth, 2 is fullDepth.
        uint32_t onboardMemoryOnly = 0;     // The device repeats what it has in its memory.
        tVector<uint32_t> channelAddresses; // An address is slot << 5 | channel.
        uint32_t usesBulkTransfer = 1;
        int32_t reserved4 = 0;
        uint32_t runsOnDemand = 0;    // The host asks the engine for each update.
        uint32_t bypassesAdaptor = 0; // The samples don't go through the adaptor of a segment.
        uint32_t engineIndex = 0;
        uint32_t bothSegments = 0;
        uint16_t slotMask = 0; // These slots hold delta-sigma modules.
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
        // This is the module's SPI or high-speed interface, when the engine serves a module outside a task.
        uint32_t interfaceID = 0;
        // This record gives digital outputs their first values, before the engine starts.
        uint32_t primingID = noRuntimePrimitiveID;
        uint32_t simulated = 0;
        uint32_t unbufferedOverUSB = 0;
        uint32_t transferID = noRuntimePrimitiveID;
        uint32_t dataID = noRuntimePrimitiveID; // This record hands the samples over.
        uint32_t engineMask = 0;                // The task may get any engine whose bit is set.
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
        uint32_t rawDataWidth = specialValue::none; // This is the size of a scan in bytes.
        void fields(tFields& f) { f(reserved1, reserved2, reserved3, reserved4, rawDataWidth); }
    };
    struct tTimingRecord
    {
        std::array<int32_t, 2> reserved1{};
        std::array<uint32_t, 3> reserved2{};
        uint32_t firstOnDemandFlag = 1; // A task with a sample clock clears this.
        int32_t hasPauseTrigger = 0;
        uint32_t postTriggerCount = 0;
        int32_t acquisitionMode = 0; // 1 is continuous, 2 is finite.
        uint32_t pretriggerCount = 0;
        uint32_t retriggerable = 0;
        uint32_t startDelayTicks = 0;
        uint32_t divisor = 0;
        uint32_t secondOnDemandFlag = 1; // A task with a sample clock clears this too.
        int32_t requestCondition = 0;    // inputDataTransferCondition: 1 is halfDepth, 0 is any other.
        // How many requests are kept pending over USB. There are several, because nobody knows how many scans will come
        // before a reference trigger.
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

// The clock of a delta-sigma output module, whose converters run on a timebase of their own.
struct tKMODCartridgeDSA_AOTimingControllerSettings : tSettingsRecord<tKMODCartridgeDSA_AOTimingControllerSettings>
{
    struct tTimingRecord
    {
        uint32_t divisor = 0;
        uint32_t timebaseSource = 3;       // 0 is from outside, 1 is the module's own.
        tVector<int32_t> zeroCodes;        // At its code a channel of the module puts out nothing.
        tVector<uint32_t> idleOutputCodes; // They say what each channel of the module does after the task.
        tVector<uint32_t> channelIndices;  // The task uses these channels.
        uint32_t timebaseRatio = 0;        // This is a period of the module's timebase, in ticks of the chassis's.
        uint32_t delayCount = 0; // From the sync pulse to the module's start, in ticks of the chassis's timebase.
        void fields(tFields& f)
        {
            f(divisor, timebaseSource, zeroCodes, idleOutputCodes, channelIndices, timebaseRatio, delayCount);
        }
    };

    tTimingRecord timing;
    tGeneralIdentifier resource;
    uint32_t miscID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(timing, resource, miscID); }
};

}
