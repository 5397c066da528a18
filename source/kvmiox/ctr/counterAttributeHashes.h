// The attributes that each of the counter experts serves, in the order in which they are exported. An attribute that
// isn't listed here can't be added to the expert's map.
#pragma once

#include "kvmiox/tAttributeHash.h"
#include "numbers/attributes.h"

namespace nKVMEX100::hashes
{

using namespace attributes;

using tKMODCartridgeCIChannelExpertAttributeHash =
    tAttributeHashOf<ciUsageType, physicalChannelName, counterTimebaseRate, effectiveFilterWidth,
                     effectiveFilterWidthUnits, counterFilterEnable, counterFilterFrequency, counterFilterOrder,
                     counterFilterResponse, measurementLowerLimit, measurementUpperLimit, measurementTimeout,
                     counterStatusReporting, counterStatusMask, sharedThreshold, companionChannelName>;

using tKMODCartridgeCIDeviceExpertAttributeHash = tAttributeHashOf<counterSettingsID>;

using tKMODCartridgeCITimingExpertAttributeHash =
    tAttributeHashOf<moduleTimingControllerSettingsID, armStartFromBackplane, moduleChannelCount,
                     armStartTriggerFilterEnable, armStartTriggerFilterMinimumPulseWidth, armStartTriggerDigitalEdge,
                     armStartTriggerDigitalSource, sampleClockActiveEdge, maximumSampleClockRate, sampleClockRate,
                     sampleClockSource, sampleTimingType>;

using tKMODChassisCIChannelExpertAttributeHash =
    tAttributeHashOf<channelType, 6438, syncUnlockBehavior, ciRawSampleFormat, aiChannelOffset, slotNumber,
                     takesPartInChannelChecks, ciTransferMechanism, ciTransferCondition, 11986, ciUsbRequestSize,
                     ciUsbRequestCount>;

using tKMODChassisCIDeviceExpertAttributeHash =
    tAttributeHashOf<inputBufferSize, inputOnboardBufferSize, overwriteMode, inputWaitMode, inputWaitTime,
                     inputSyncUnlockedChannels, inputSyncUnlocked>;

using tKMODChassisCITimingExpertAttributeHash = tAttributeHashOf<
    armStartTriggerTerminal, armStartTriggerType, armStartTriggerDigitalSource, armStartTriggerDigitalEdge,
    armStartTriggerFilterEnable, armStartTriggerFilterMinimumPulseWidth, armStartTriggerFilterTimebaseRate,
    armStartTriggerFilterTimebaseSource, armStartTriggerFilterSecondEnable, startTriggerFilterEnable,
    startTriggerFilterMinimumPulseWidth, startTriggerFilterTimebaseRate, startTriggerFilterTimebaseSource,
    startTriggerFilterSecondEnable, referenceTriggerDigitalEdge, referenceTriggerDigitalSource,
    referenceTriggerFilterEnable, referenceTriggerFilterMinimumPulseWidth, referenceTriggerFilterTimebaseRate,
    referenceTriggerFilterTimebaseSource, referenceTriggerFilterSecondEnable, startTriggerDigitalEdge,
    startTriggerDigitalSource, pauseTriggerFilterEnable, pauseTriggerFilterMinimumPulseWidth,
    pauseTriggerFilterTimebaseRate, pauseTriggerFilterTimebaseSource, pauseTriggerFilterSecondEnable,
    pauseTriggerDigitalSource, pauseTriggerDigitalLevel, pauseTriggerExportTerminals, referenceTriggerExportTerminals,
    samplePulseSource, sampleClockExportTerminals, sampleClockTimebaseExportTerminals, startTriggerExportTerminals,
    sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp, firstConversionTime,
    channelConversionRate, timingControllerSettingsID, sourceTimingControllerSettingsID, timeSyncExcluded,
    controllerTransferValue, transferValue1, transferValue2, inputBlockSize, watchdogTaskFlag,
    sampleClockTimestampControlCode, sampleClockTimestampSettingsID, sampleClockTimestampIsExternal, timingEngineInUse,
    syncDomainSuppressed, syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName,
    triggerCoordinatorSettingsID, pauseTriggerTerminal, pauseTriggerType, pretriggerSamples, referenceTriggerTerminal,
    referenceTriggerType, sampleClockActiveEdge, sampleClockFilterEnable, sampleClockFilterMinimumPulseWidth,
    sampleClockFilterTimebaseRate, sampleClockFilterTimebaseSource, sampleClockFilterSecondEnable,
    maximumSampleClockRate, sampleClockRate, sampleClockSource, sampleClockTerminal, sampleClockTimebaseActiveEdge,
    sampleClockTimebaseDivisor, sampleClockTimebaseRate, sampleClockTimebaseSource, sampleClockTimebaseTerminal,
    acquisitionType, samplesPerChannel, requestedTimingEngine, sampleTimingType, startDelay, startDelayUnits,
    startTriggerTerminal, startTriggerType, armStartTriggerTimescale, armStartTriggerTime,
    armStartTriggerTimestampEnable, armStartTriggerTimestampTimescale, armStartTriggerTimestamp,
    referenceTriggerTimestampEnable, referenceTriggerTimestampTimescale, referenceTriggerTimestamp,
    startTriggerTimestampEnable, startTriggerTimestampTimescale, startTriggerTimestamp, startTriggerTimescale,
    startTriggerTime, exportedSignalLine, exportedSignal, timingTimeout>;

using tKMODDutyCycleMeasurementExpertAttributeHash =
    tAttributeHashOf<dutyCycleLogicLevel, dutyCycleActiveEdge, dutyCycleTerminal, dutyCycleTerminalConfiguration,
                     dutyCycleFilterEnable, dutyCycleFilterMinimumPulseWidth>;

using tKMODEventCountingExpertAttributeHash =
    tAttributeHashOf<countInputActiveEdge, countDirectionFilterEnable, countDirectionFilterMinimumPulseWidth,
                     countDirectionSecondThreshold, countDirectionLogicLevel, countDirectionTerminalConfiguration,
                     countDirectionFirstThreshold, countResetFilterEnable, countResetFilterMinimumPulseWidth,
                     countResetActiveEdge, countResetEnable, countResetSecondThreshold, countResetLogicLevel,
                     countResetValue, countResetTerminal, countResetTerminalConfiguration, countResetFirstThreshold,
                     countInputFilterEnable, countInputFilterMinimumPulseWidth, countDirection, countDirectionTerminal,
                     countPauseFilterEnable, countPauseFilterMinimumPulseWidth, countPauseEnable,
                     countPauseSecondThreshold, countPauseLogicLevel, countPauseTerminal,
                     countPauseTerminalConfiguration, countPauseFirstThreshold, countPauseLevel,
                     countInputSecondThreshold, initialCount, countInputLogicLevel, countInputTerminal,
                     countInputTerminalConfiguration, countInputFirstThreshold>;

using tKMODFrequencyMeasurementExpertAttributeHash =
    tAttributeHashOf<frequencyUnits, frequencyTerminal, frequencyTerminalConfiguration, frequencyActiveEdge,
                     frequencyMethod, frequencyMeasurementTime, frequencyDivisor, frequencyLogicLevel,
                     frequencyFirstThreshold, frequencySecondThreshold, frequencyFilterEnable,
                     frequencyFilterMinimumPulseWidth, periodUnits, periodTerminal, periodTerminalConfiguration,
                     periodActiveEdge, periodMethod, periodMeasurementTime, periodDivisor, periodLogicLevel,
                     periodFirstThreshold, periodSecondThreshold, periodFilterEnable, periodFilterMinimumPulseWidth>;

using tKMODPositionMeasurementExpertAttributeHash =
    tAttributeHashOf<positionEncoderType, positionALogicLevel, positionATerminal, positionATerminalConfiguration,
                     positionBLogicLevel, positionBTerminal, positionBTerminalConfiguration, positionIndexLogicLevel,
                     positionIndexTerminal, positionIndexTerminalConfiguration, positionIndexEnable, positionIndexValue,
                     positionIndexPhase, positionAFilterEnable, positionAFilterMinimumPulseWidth, positionBFilterEnable,
                     positionBFilterMinimumPulseWidth, positionIndexFilterEnable, positionIndexFilterMinimumPulseWidth,
                     initialAngle, angleUnits, positionPulsesPerRevolution, positionDistancePerPulse, initialPosition,
                     lengthUnits>;

using tKMODPulseWidthMeasurementExpertAttributeHash =
    tAttributeHashOf<pulseWidthLogicLevel, pulseWidthActiveEdge, pulseWidthTerminal, pulseWidthTerminalConfiguration,
                     pulseWidthUnits, pulseWidthFilterEnable, pulseWidthFilterMinimumPulseWidth>;

using tKMODVelocityMeasurementExpertAttributeHash =
    tAttributeHashOf<velocityAFilterEnable, velocityAFilterMinimumPulseWidth, velocityALogicLevel, velocityATerminal,
                     velocityATerminalConfiguration, velocityBFilterEnable, velocityBFilterMinimumPulseWidth,
                     velocityBLogicLevel, velocityBTerminal, velocityBTerminalConfiguration, velocityEncoderType,
                     velocityPulsesPerRevolution, angularVelocityUnits, velocityDistancePerPulse, linearVelocityUnits,
                     velocityDivisor, velocityMeasurementTime>;

}
