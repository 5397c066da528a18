// The attributes that the timing chip's digital experts serve, in the order in which they are exported.
#pragma once

#include "kvmiox/tAttributeHash.h"
#include "numbers/attributes.h"

namespace nKVMEX100::hashes
{

using namespace attributes;

using tTMX5CDIODeviceExpertAttributeHash =
    tAttributeHashOf<inputBufferSize, inputOnboardBufferSize, outputBufferSize, outputOnboardBufferSize, overwriteMode,
                     inputWaitTime, inputSyncUnlockedChannels, inputSyncUnlocked, inputWaitMode, singlePointSetting2,
                     singlePointSetting1, singlePointInputSetting, singlePointWaitMode, outputStatus2Channels,
                     outputStatus2Reported, dioModuleStatus, regenerationMode, outputWaitTime,
                     outputSyncUnlockedChannels, outputSyncUnlocked, outputWaitMode, 11976, portWidth>;

using tTMX5CDIOInputTimingExpertAttributeHash = tAttributeHashOf<
    fallingEdgeLines, risingEdgeLines, changeDetectionFlag, referenceTriggerFilterEnable,
    referenceTriggerFilterMinimumPulseWidth, referenceTriggerFilterTimebaseRate, referenceTriggerFilterTimebaseSource,
    referenceTriggerFilterSecondEnable, referenceTriggerDigitalEdge, referenceTriggerDigitalSource,
    startTriggerFilterEnable, startTriggerFilterMinimumPulseWidth, startTriggerFilterTimebaseRate,
    startTriggerFilterTimebaseSource, startTriggerFilterSecondEnable, startTriggerDigitalEdge,
    startTriggerDigitalSource, pauseTriggerFilterEnable, pauseTriggerFilterMinimumPulseWidth,
    pauseTriggerFilterTimebaseRate, pauseTriggerFilterTimebaseSource, pauseTriggerFilterSecondEnable,
    pauseTriggerDigitalSource, pauseTriggerDigitalLevel, 8814, changeDetectionExportTerminals,
    pauseTriggerExportTerminals, referenceTriggerExportTerminals, sampleClockExportTerminals,
    startTriggerExportTerminals, sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp,
    segmentIndex, timeSyncExcluded, controllerTransferValue, transferValue1, transferValue2, inputBlockSize,
    watchdogTaskFlag, sampleClockTimestampControlCode, sampleClockTimestampSettingsID, sampleClockTimestampIsExternal,
    syncDomainSuppressed, timingEngineInUse, sourceTimingControllerSettingsID, timingControllerSettingsID,
    syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName, triggerCoordinatorSettingsID,
    pauseTriggerTerminal, pauseTriggerType, inputOverflow, singlePointSetting2, singlePointSetting1,
    singlePointWaitMode, dsaTimebaseRate, dsaTimebaseSource, pretriggerSamples, referenceTriggerTerminal,
    referenceTriggerType, sampleClockActiveEdge, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth,
    sampleClockFilterTimebaseRate, sampleClockFilterTimebaseSource, sampleClockFilterSecondEnable,
    maximumSampleClockRate, sampleClockRate, sampleClockSource, sampleClockTerminal, sampleClockTimebaseActiveEdge,
    sampleClockTimebaseDivisor, sampleClockTimebaseRate, sampleClockTimebaseSource, sampleClockTimebaseTerminal,
    acquisitionType, samplesPerChannel, requestedTimingEngine, sampleTimingType, startDelay, startDelayUnits,
    startTriggerRecordSwitch, startTriggerTerminal, startTriggerType, referenceTriggerTimestampEnable,
    referenceTriggerTimestampTimescale, referenceTriggerTimestamp, startTriggerTimestampEnable,
    startTriggerTimestampTimescale, startTriggerTimestamp, startTriggerTimescale, startTriggerTime, exportedSignalLine,
    exportedSignal, timingTimeout, 12160>;

using tTMX5CDIOOutputTimingExpertAttributeHash = tAttributeHashOf<
    startTriggerFilterEnable, startTriggerFilterMinimumPulseWidth, startTriggerFilterTimebaseRate,
    startTriggerFilterTimebaseSource, startTriggerFilterSecondEnable, startTriggerDigitalEdge,
    startTriggerDigitalSource, pauseTriggerFilterEnable, pauseTriggerFilterMinimumPulseWidth,
    pauseTriggerFilterTimebaseRate, pauseTriggerFilterTimebaseSource, pauseTriggerFilterSecondEnable,
    pauseTriggerDigitalSource, pauseTriggerDigitalLevel, 8814, pauseTriggerExportTerminals, sampleClockExportTerminals,
    startTriggerExportTerminals, sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp,
    segmentIndex, timeSyncExcluded, controllerTransferValue, transferValue1, transferValue2, outputBlockSize,
    watchdogTaskFlag, syncDomainSuppressed, timingEngineInUse, sourceTimingControllerSettingsID,
    timingControllerSettingsID, syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName,
    triggerCoordinatorSettingsID, pauseTriggerTerminal, pauseTriggerType, singlePointSetting2, singlePointSetting1,
    singlePointWaitMode, dsaTimebaseRate, dsaTimebaseSource, sampleClockActiveEdge, sampleClockFilterEnable,
    sampleClockFilterMinimumPulseWidth, sampleClockFilterTimebaseRate, sampleClockFilterTimebaseSource,
    sampleClockFilterSecondEnable, maximumSampleClockRate, 12028, sampleClockRate, sampleClockSource,
    sampleClockTerminal, sampleClockTimebaseActiveEdge, sampleClockTimebaseDivisor, sampleClockTimebaseRate,
    sampleClockTimebaseSource, sampleClockTimebaseTerminal, 10593, allowDefaultSampleClockRate, acquisitionType,
    samplesPerChannel, requestedTimingEngine, sampleTimingType, startDelay, startDelayUnits, startTriggerRecordSwitch,
    startTriggerTerminal, startTriggerType, startTriggerTimestampEnable, startTriggerTimestampTimescale,
    startTriggerTimestamp, startTriggerTimescale, startTriggerTime, 12160>;

}
