// The attributes that each of the analog-input experts serves, in the order in which they are exported. An attribute
// that isn't listed here can't be added to the expert's map.
#pragma once

#include "kvmiox/tAttributeHash.h"
#include "numbers/attributes.h"

namespace nKVMEX100::hashes
{

using namespace attributes;

using tAIWiringSubExpertAttributeHash =
    tAttributeHashOf<wiringLabel, wiringConnectorName, wiringNegativeCurrentExcitation, wiringNegativeVoltageExcitation,
                     wiringNegativeExternalExcitation, wiringNegativeInput, wiringPositiveCurrentExcitation,
                     wiringPositiveVoltageExcitation, wiringPositiveExternalExcitation, wiringPositiveInput,
                     wiringBridgeCompletionOrSense, bridgeAccessoryName>;

using tKMODCartridgeAIChannelExpertAttributeHash = tAttributeHashOf<
    aiUsageType, adcTimingModeIndex, adcTimingMode, autoZeroMode, bridgeConfiguration, quarterBridgeResistance,
    bridgeSetting, shuntCalibrationSelect, aiCoupling, currentShuntLocation, currentShuntValue,
    aiCalibrationCoefficients, digitalFilterEnable, digitalFilterResponse, digitalFilterOrder, digitalFilterCutoff, 104,
    excitationValueForScaling, excitationDCorAC, excitationIdleOutputBehavior, excitationSource, excitationSetting,
    excitationValue, excitationVoltageOrCurrent, aiChannelDelay, aiChannelDelayUnits, 6392, 6168,
    thresholdErrorsReported, lowerThreshold, upperThreshold, aiInputSource, aiFilterDelay, aiFilterEnable, aiMaximum,
    aiMinimum, leadOffsetSwitch, aiChannelOption, aiModuleOption, aiDataJustification, aiRawSampleSize,
    resistanceConfiguration, aiResolution, aiResolutionType, aiRangeHigh, aiRangeLow, strainGageBridgeType,
    aiTerminalConfiguration, aiVoltageUnits, sensorRangeInitializerClass, aiUpperLimit, aiLowerLimit,
    calibrationStepKind, powerSetpointCodeMode, aiChannelOffset, slotNumber, aiNativeUnits, companionChannelName,
    cjcChannelName, cjcCapability, 9048, aiChannelClockValue, takesPartInChannelChecks, powerReset,
    temperatureReadEnable, powerSetting4118, aiSelfCalibrationConstants, 10748, rawTemperature, physicalChannelName,
    powerSecondReadbackScaling, powerSecondSetpoint, powerIdleOutputBehavior, powerOutputSetting, powerOutputState,
    powerSense, powerFirstReadbackScaling, powerFirstSetpoint, cjcSensorType>;

using tKMODCartridgeAIDeviceExpertAttributeHash =
    tAttributeHashOf<frontEndSettingsID, aiStatus12Channels, aiStatus2Channels, aiStatus3Channels, aiStatus4Channels,
                     aiStatus11Channels, aiStatus5Channels, aiStatus6Channels, aiStatus7Channels, aiStatus8Channels,
                     aiStatus9Channels, aiStatus10Channels, aiStatus1Channels>;

using tKMODCartridgeAITimingExpertAttributeHash = tAttributeHashOf<
    convertClockActiveEdge, maximumConvertRate, convertRate, convertClockSource, convertDivisor, convertTimebaseSource,
    attributes::convertDelay, convertDelayUnits, sampleClockTimebaseExportTerminals, extraConvertTime,
    singleConvertMode, moduleTimingControllerSettingsID, moduleChannelCount, moduleScanRate, maximumScanRate,
    minimumSampleClockRate, moduleSampleClockDelay, syncRole, dsaTimebaseSource, dsaTimebaseRate, sampleClockActiveEdge,
    maximumSampleClockRate, sampleClockRate, sampleClockSource, sampleClockTimebaseActiveEdge,
    sampleClockTimebaseDivisor, sampleClockTimebaseRate, sampleClockTimebaseSource, sampleTimingType, syncPulseSource,
    syncPulseMinimumDelay, moduleDelay, addedModuleDelay>;

using tKMODChassisAIChannelExpertAttributeHash =
    tAttributeHashOf<channelType, aiTransferRequestResult, aiDataRate, aiTransferMechanism, aiTransferCondition,
                     aiTransferRequestCount, aiDataJustification, aiRawSampleSize, aiUsbRequestCount, aiUsbRequestSize,
                     6438, syncUnlockBehavior, aiRawSampleFormat, aiChannelOffset, slotNumber,
                     takesPartInChannelChecks>;

using tKMODChassisAIDeviceExpertAttributeHash =
    tAttributeHashOf<inputBufferSize, inputOnboardBufferSize, aiStatus1Channels, aiStatus1Reported, aiStatus12Channels,
                     aiStatus12Reported, aiStatus2Channels, aiStatus2Reported, aiStatus3Channels, aiStatus3Reported,
                     aiStatus8Channels, aiStatus8Reported, aiStatus4Channels, aiStatus4Reported, aiStatus11Channels,
                     aiStatus11Reported, aiStatus6Channels, aiStatus6Reported, aiStatus5Channels, aiStatus5Reported,
                     overwriteMode, aiStatus9Reported, aiStatus9Channels, aiStatus10Reported, aiStatus10Channels,
                     aiStatus7Channels, aiStatus7Reported, inputWaitTime, inputSyncUnlockedChannels, inputSyncUnlocked,
                     inputWaitMode, singlePointInputSetting>;

using tKMODChassisAITimingExpertAttributeHash = tAttributeHashOf<
    referenceTriggerAnalogEdgeCoupling, referenceTriggerAnalogEdgeHysteresis, referenceTriggerAnalogEdgeLevel,
    referenceTriggerAnalogEdgeSlope, referenceTriggerAnalogEdgeSource, startTriggerAnalogEdgeCoupling,
    startTriggerAnalogEdgeHysteresis, startTriggerAnalogEdgeLevel, startTriggerAnalogEdgeSlope,
    startTriggerAnalogEdgeSource, pauseTriggerAnalogLevelCoupling, pauseTriggerAnalogLevelHysteresis,
    pauseTriggerAnalogLevel, pauseTriggerAnalogLevelSource, pauseTriggerAnalogLevelCondition,
    referenceTriggerMultiEdgeCouplings, referenceTriggerMultiEdgeHystereses, referenceTriggerMultiEdgeLevels,
    referenceTriggerMultiEdgeSlopes, referenceTriggerMultiEdgeSources, startTriggerMultiEdgeCouplings,
    startTriggerMultiEdgeHystereses, startTriggerMultiEdgeLevels, startTriggerMultiEdgeSlopes,
    startTriggerMultiEdgeSources, pauseTriggerAnalogWindowBottom, pauseTriggerAnalogWindowCoupling,
    pauseTriggerAnalogWindowSource, pauseTriggerAnalogWindowTop, pauseTriggerAnalogWindowCondition,
    referenceTriggerAnalogWindowBottom, referenceTriggerAnalogWindowCoupling, referenceTriggerAnalogWindowSource,
    referenceTriggerAnalogWindowTop, referenceTriggerAnalogWindowCondition, startTriggerAnalogWindowBottom,
    startTriggerAnalogWindowCoupling, startTriggerAnalogWindowSource, startTriggerAnalogWindowTop,
    startTriggerAnalogWindowCondition, startTriggerFilterEnable, startTriggerFilterMinimumPulseWidth,
    startTriggerFilterTimebaseRate, startTriggerFilterTimebaseSource, startTriggerFilterSecondEnable,
    referenceTriggerDigitalEdge, referenceTriggerDigitalSource, referenceTriggerFilterEnable,
    referenceTriggerFilterMinimumPulseWidth, referenceTriggerFilterTimebaseRate, referenceTriggerFilterTimebaseSource,
    referenceTriggerFilterSecondEnable, startTriggerDigitalEdge, startTriggerDigitalSource, pauseTriggerFilterEnable,
    pauseTriggerFilterMinimumPulseWidth, pauseTriggerFilterTimebaseRate, pauseTriggerFilterTimebaseSource,
    pauseTriggerFilterSecondEnable, pauseTriggerDigitalSource, pauseTriggerDigitalLevel, pauseTriggerExportTerminals,
    referenceTriggerExportTerminals, samplePulseSource, sampleClockExportTerminals, sampleClockTimebaseExportTerminals,
    startTriggerExportTerminals, syncPulseExportTerminals, absoluteStartTimeOffset, absoluteStartTimescale,
    absoluteStartTime, sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp, segmentIndex,
    hasFastModule, chosenTimebaseRate, chosenTimebaseSource, sourceSyncPulseGeneratorSettingsID,
    sourceTimingControllerSettingsID, anyDeviceHasFastModule, anyDeviceIsController, firstConversionTime,
    channelConversionRate, syncPulseGeneratorSettingsID, timingControllerSettingsID, timeSyncExcluded,
    controllerTransferValue, transferValue1, transferValue2, inputBlockSize, watchdogTaskFlag,
    sampleClockTimestampControlCode, sampleClockTimestampSettingsID, sampleClockTimestampIsExternal,
    multiTaskSampleClockRate, multiTaskTimebaseRate, multiTaskTimebaseSource, timingEngineInUse, syncDomainSuppressed,
    syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName, syncPulseCoordinatorSettingsID,
    triggerCoordinatorSettingsID, multiTaskTimingCaps, pauseTriggerTerminal, pauseTriggerType, dsaTimebaseRate,
    dsaTimebaseSource, referenceTriggerRecordCount, pretriggerSamples, referenceTriggerRecordSwitch,
    referenceTriggerSecondDuration, referenceTriggerTerminal, referenceTriggerFirstDuration, referenceTriggerType,
    sampleClockActiveEdge, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth, sampleClockFilterTimebaseRate,
    sampleClockFilterTimebaseSource, sampleClockFilterSecondEnable, maximumSampleClockRate, sampleClockRate,
    sampleClockSource, sampleClockTerminal, sampleClockTimebaseActiveEdge, sampleClockTimebaseDivisor,
    sampleClockTimebaseRate, sampleClockTimebaseSource, sampleClockTimebaseTerminal, acquisitionType, samplesPerChannel,
    requestedTimingEngine, sampleTimingType, startDelay, startDelayUnits, startTriggerRecordCount,
    startTriggerRecordSwitch, startTriggerSecondDuration, startTriggerTerminal, startTriggerFirstDuration,
    startTriggerType, syncPulseDelay, moduleDelay, addedModuleDelay, syncPulseSource, syncPulseMinimumDelay,
    syncPulseTerminal, syncPulseTimescale, syncPulseTime, syncPulseType, exportedSignalLine, exportedSignal,
    timingTimeout, referenceTriggerTimestampEnable, referenceTriggerTimestampTimescale, referenceTriggerTimestamp,
    startTriggerTimestampEnable, startTriggerTimestampTimescale, startTriggerTimestamp, startTriggerTimescale,
    startTriggerTime, syncRole, singlePointSetting1, singlePointSetting2, singlePointWaitMode>;

}
