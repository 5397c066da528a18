// The sheets for analog input on chassis and controllers: device, timing and channel. What the module adds stands in
// moduleAnalogInput.h.
#pragma once

#include "kvmiox/initializerFor/sheets/chassisLines.h"

namespace nKVMEX100::sheets
{

inline constexpr tLines chassisAIDevice{
    inputBuffers,
    readWaitMode(waitMode::waitMode1),
    waitTime(id::inputWaitTime),
    reported(id::aiStatus4Reported, id::aiStatus4Channels),
    reported(id::aiStatus5Reported, id::aiStatus5Channels),
    reported(id::aiStatus6Reported, id::aiStatus6Channels),
    reported(id::aiStatus2Reported, id::aiStatus2Channels),
    reported(id::aiStatus3Reported, id::aiStatus3Channels),
    reported(id::aiStatus7Reported, id::aiStatus7Channels),
    reported(id::aiStatus8Reported, id::aiStatus8Channels),
    reported(id::aiStatus11Reported, id::aiStatus11Channels),
    reported(id::aiStatus12Reported, id::aiStatus12Channels),
    inputSyncUnlocked,
    reported(id::aiStatus9Reported, id::aiStatus9Channels),
    reported(id::aiStatus1Reported, id::aiStatus1Channels),
    reported(id::aiStatus10Reported, id::aiStatus10Channels),
    only(profile::controller, u32(id::singlePointInputSetting, 0)),
};

constexpr tLine analogTriggerSource(uint32_t attribute)
{
    return text(attribute, u"APFI0");
}

constexpr tLine analogTriggerCoupling(uint32_t attribute)
{
    return i32(attribute, coupling::dc, oneOf(coupling::ac, coupling::dc));
}

constexpr auto analogEdgeTrigger(uint32_t source, uint32_t slope, uint32_t level, uint32_t hysteresis,
                                 uint32_t coupling)
{
    return tLines{
        analogTriggerSource(source),     activeEdge(slope),
        f64(level, 0, anyFinite),        f64(hysteresis, 0, between(0, infinity)),
        analogTriggerCoupling(coupling),
    };
}

constexpr auto analogWindowTrigger(uint32_t source, uint32_t condition, uint32_t top, uint32_t bottom,
                                   uint32_t coupling)
{
    return tLines{
        analogTriggerSource(source),
        i32(condition, windowCondition::triggerInsideWindow,
            oneOf(windowCondition::triggerInsideWindow, windowCondition::triggerOutsideWindow)),
        f64(top, 0, anyFinite),
        f64(bottom, 0, anyFinite),
        analogTriggerCoupling(coupling),
    };
}

constexpr tLine triggerDuration(uint32_t attribute)
{
    return f64(attribute, -1, between(-1, 15768000000));
}

inline constexpr tLines aiStartTrigger{
    allStartTypes,
    startDelay,
    digitalStartTrigger(u"PFI0"),
    triggerDuration(id::startTriggerFirstDuration),
    triggerDuration(id::startTriggerSecondDuration),
    u32(id::startTriggerRecordCount, 0, between(0, largestU32)),
    analogEdgeTrigger(id::startTriggerAnalogEdgeSource, id::startTriggerAnalogEdgeSlope,
                      id::startTriggerAnalogEdgeLevel, id::startTriggerAnalogEdgeHysteresis,
                      id::startTriggerAnalogEdgeCoupling),
    analogWindowTrigger(id::startTriggerAnalogWindowSource, id::startTriggerAnalogWindowCondition,
                        id::startTriggerAnalogWindowTop, id::startTriggerAnalogWindowBottom,
                        id::startTriggerAnalogWindowCoupling),
    analogTriggerSource(id::startTriggerMultiEdgeSources),
};

inline constexpr tLines aiReferenceTrigger{
    allReferenceTypes,
    pretriggerSamples,
    triggerDuration(id::referenceTriggerFirstDuration),
    triggerDuration(id::referenceTriggerSecondDuration),
    u32(id::referenceTriggerRecordCount, 0, between(0, largestU32)),
    digitalReferenceTrigger(u"PFI1"),
    analogEdgeTrigger(id::referenceTriggerAnalogEdgeSource, id::referenceTriggerAnalogEdgeSlope,
                      id::referenceTriggerAnalogEdgeLevel, id::referenceTriggerAnalogEdgeHysteresis,
                      id::referenceTriggerAnalogEdgeCoupling),
    analogWindowTrigger(id::referenceTriggerAnalogWindowSource, id::referenceTriggerAnalogWindowCondition,
                        id::referenceTriggerAnalogWindowTop, id::referenceTriggerAnalogWindowBottom,
                        id::referenceTriggerAnalogWindowCoupling),
    analogTriggerSource(id::referenceTriggerMultiEdgeSources),
};

inline constexpr tLines aiPauseTrigger{
    allPauseTypes,
    digitalPauseTrigger,
    analogTriggerSource(id::pauseTriggerAnalogLevelSource),
    i32(id::pauseTriggerAnalogLevelCondition, levelCondition::above,
        oneOf(levelCondition::above, levelCondition::below)),
    f64(id::pauseTriggerAnalogLevel, 0, anyFinite),
    f64(id::pauseTriggerAnalogLevelHysteresis, 0, between(0, infinity)),
    analogTriggerCoupling(id::pauseTriggerAnalogLevelCoupling),
    analogTriggerSource(id::pauseTriggerAnalogWindowSource),
    i32(id::pauseTriggerAnalogWindowCondition, windowCondition::insideWindow,
        oneOf(windowCondition::insideWindow, windowCondition::outsideWindow)),
    f64(id::pauseTriggerAnalogWindowTop, 0, anyFinite),
    f64(id::pauseTriggerAnalogWindowBottom, 0, anyFinite),
    analogTriggerCoupling(id::pauseTriggerAnalogWindowCoupling),
};

inline constexpr tLines chassisAITiming{
    timebaseDivisor(1),
    sampleClockInput,
    singlePoint,
    sampleRateUpTo(26666666.7),
    highestSampleRate(26666700, 26666666.7),
    text(id::dsaTimebaseSource, u""),
    f64(id::dsaTimebaseRate, 0, anyFinite),
    aiStartTrigger,
    aiReferenceTrigger,
    aiPauseTrigger,
    roleInSync,
    startTriggerTime,
    syncPulseTypes,
    timestampEnable(id::sampleClockTimestampEnable, 1),
    sampleClockTimestamp,
    startTriggerTimestamp,
    referenceTriggerTimestamp,
    externalTimestamp,
    only(profile::timed, f64(id::absoluteStartTimeOffset, 0, between(-10, 10))),
    pointInTime(id::absoluteStartTimescale, id::absoluteStartTime),
    acquisition,
    i32(id::sampleTimingType, sampleTimingType::onDemand),
    text(id::sampleClockSource, u"OnboardClock"),
    inputClockExports,
    syncPulse,
    textList(id::sampleClockTimebaseExportTerminals),
    sharedInputEngine(oneOf(0, 1, 2)),
    timeSyncWithSyncPulse,
};

inline constexpr tLines chassisAIChannel{
    text(6438, u""),
    i32(id::channelType, channelType::analogInput, onlyDefault),
    u32(id::aiRawSampleSize, 32, onlyDefault),
    i32(id::aiDataJustification, 10279, onlyDefault),
    inputMechanism(id::aiTransferMechanism),
    u32(id::aiTransferRequestCount, 0, onlyDefault),
    i32(id::aiTransferCondition, inputCondition::standard,
        oneOf(inputCondition::standard, 10236, inputCondition::halfDepth, 10238, inputCondition::cartridgeTimer)),
    f64(id::aiDataRate, 8e6, between(2440.996537, 131764705)),
    usbRequestSize(id::aiUsbRequestSize),
    requestCount(id::aiUsbRequestCount),
    u32(id::aiTransferRequestResult, 256, between(6, 2047)),
    only(profile::timed, onSyncUnlock),
    placeInScan,
    i32(id::aiRawSampleFormat, 0),
};

}
