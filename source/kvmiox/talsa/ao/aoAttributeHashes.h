// The attributes that each of the analog-output experts serves, in the order in which they are exported.
#pragma once

#include "kvmiox/tAttributeHash.h"
#include "numbers/attributes.h"

namespace nKVMEX100::hashes
{

using namespace attributes;

using tKMODCartridgeAOChannelExpertAttributeHash =
    tAttributeHashOf<aoUsageType, aoCurrentUnits, aoExternalOffsetTerminal, aoOffsetSource, aoOffsetValue, 6192, 304,
                     aoExternalReferenceTerminal, aoReferenceSource, aoReferenceValue, dacRangeHigh, dacRangeLow,
                     aoCalibrationCoefficients, aoPulseWidth, aoPulseWidthUnits, aoIdleOutputBehavior, aoMaximum,
                     aoMinimum, 307, aoResolution, aoResolutionType, aoTerminalConfiguration, aoVoltageUnits,
                     physicalChannelName>;

using tKMODCartridgeAODeviceExpertAttributeHash =
    tAttributeHashOf<outputStatus3Channels, outputStatus1Channels, outputStatus2Channels, outputStatus4Channels>;

using tKMODCartridgeAOTimingExpertAttributeHash =
    tAttributeHashOf<sampleTimingType, maximumSampleClockRate, sampleClockRate, sampleClockTimebaseDivisor,
                     sampleClockTimebaseRate, sampleClockTimebaseSource, moduleTimebaseSource, moduleTimebaseRate,
                     syncRole, syncPulseTerminal, syncPulseMinimumDelay, moduleDelay>;

using tKMODChassisAOChannelExpertAttributeHash =
    tAttributeHashOf<channelType, aoTransferMechanism, aoTransferCondition, 6287, aoUsbRequestCount, aoUsbRequestSize,
                     aoUseOnlyOnboardMemory, 6438, syncUnlockBehavior, dacSettingsID, aoRawSampleFormat, aoRouteMode,
                     aoHasIdleOutput, slotNumber>;

using tKMODChassisAODeviceExpertAttributeHash =
    tAttributeHashOf<outputBufferSize, outputOnboardBufferSize, outputStatus3Channels, outputStatus3Reported,
                     outputStatus1Channels, outputStatus1Reported, outputStatus2Channels, outputStatus2Reported,
                     outputStatus4Channels, outputStatus4Reported, regenerationMode, outputWaitTime,
                     outputSyncUnlockedChannels, outputSyncUnlocked, outputWaitMode>;

using tKMODChassisAOTimingExpertAttributeHash = tAttributeHashOf<
    startTriggerFilterEnable, startTriggerFilterMinimumPulseWidth, startTriggerFilterTimebaseRate,
    startTriggerFilterTimebaseSource, startTriggerFilterSecondEnable, startTriggerDigitalEdge,
    startTriggerDigitalSource, pauseTriggerFilterEnable, pauseTriggerFilterMinimumPulseWidth,
    pauseTriggerFilterTimebaseRate, pauseTriggerFilterTimebaseSource, pauseTriggerFilterSecondEnable,
    pauseTriggerDigitalSource, pauseTriggerDigitalLevel, pauseTriggerExportTerminals, sampleClockExportTerminals,
    sampleClockTimebaseExportTerminals, startTriggerExportTerminals, syncPulseExportTerminals,
    sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp, segmentIndex,
    sourceSyncPulseGeneratorSettingsID, syncPulseGeneratorSettingsID, syncRole, timeSyncExcluded,
    controllerTransferValue, transferValue1, transferValue2, outputBlockSize, watchdogTaskFlag, syncDomainSuppressed,
    syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName, triggerCoordinatorSettingsID,
    syncPulseCoordinatorSettingsID, useOutputControllerOnDemand, pauseTriggerTerminal, pauseTriggerType,
    sampleClockActiveEdge, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth, sampleClockFilterTimebaseRate,
    sampleClockFilterTimebaseSource, sampleClockFilterSecondEnable, maximumSampleClockRate, sampleClockRate,
    sampleClockSource, sampleClockTerminal, sampleClockTimebaseActiveEdge, sampleClockTimebaseDivisor,
    sampleClockTimebaseRate, sampleClockTimebaseSource, sampleClockTimebaseTerminal, allowDefaultSampleClockRate,
    acquisitionType, samplesPerChannel, sampleTimingType, startDelay, startDelayUnits, startTriggerRecordSwitch,
    startTriggerTerminal, startTriggerType, syncPulseDelay, addedModuleDelay, moduleDelay, syncPulseSource,
    syncPulseMinimumDelay, syncPulseTerminal, syncPulseTimescale, syncPulseTime, syncPulseType,
    startTriggerTimestampEnable, startTriggerTimestampTimescale, startTriggerTimestamp, startTriggerTimescale,
    startTriggerTime, requestedTimingEngine, sourceTimingControllerSettingsID, timingControllerSettingsID,
    timingEngineInUse, singlePointSetting1, singlePointSetting2, singlePointWaitMode>;

}
