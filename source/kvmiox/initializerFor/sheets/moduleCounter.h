// Counter modules: device, timing, channel, and one sheet for each kind of measurement.
#pragma once

#include "kvmiox/initializerFor/sheets/commonLines.h"

namespace nKVMEX100::sheets
{

inline constexpr tLines moduleCIDevice{u32(id::counterSettingsID, unassigned)};

// The ID of the controller settings is written twice, and the second value stands.
inline constexpr tLines moduleCITiming{
    u32(id::moduleTimingControllerSettingsID, 0),
    flag(id::armStartFromBackplane, 0),
    u32(id::moduleChannelCount, 0),
    flag(id::armStartTriggerFilterEnable, 0),
    f64(id::armStartTriggerFilterMinimumPulseWidth, 0, anyFinite),
    activeEdge(id::armStartTriggerDigitalEdge),
    text(id::armStartTriggerDigitalSource, u""),
    activeEdge(id::sampleClockActiveEdge),
    sampleRates(smallestPositive, 40e6),
    text(id::sampleClockSource, u""),
    onDemandOrClocked,
    u32(id::moduleTimingControllerSettingsID, unassigned),
};

inline constexpr tLines moduleCIChannel{
    i32(id::ciUsageType, usageTypeCI::countEdges,
        oneOf(usageTypeCI::countEdges, usageTypeCI::frequency, usageTypeCI::period)),
    f64(id::counterTimebaseRate, 100e6, onlyDefault),
    i32(id::counterFilterResponse, 16076, onlyDefault),
    u32(id::counterFilterOrder, 2),
    f64(id::counterFilterFrequency, 0, between(0, infinity)),
    flag(id::counterFilterEnable, 1),
    f64(id::effectiveFilterWidth, 0, anyFinite),
    delayUnits(id::effectiveFilterWidthUnits),
    f64(id::measurementLowerLimit, 0, anyFinite),
    f64(id::measurementUpperLimit, 0, anyFinite),
    f64(id::measurementTimeout, 1, between(0, 42.94967295)),
    observedI32(id::counterStatusReporting, counterStatusReporting::off,
                oneOf(counterStatusReporting::off, counterStatusReporting::on)),
    i32(id::counterStatusMask, 0),
    f64(id::sharedThreshold, 2.5, between(1, 4)),
    text(id::companionChannelName, u""),
};

inline constexpr tLines q197{
    i32(id::ciUsageType, usageTypeCI::countEdges,
        oneOf(usageTypeCI::countEdges, usageTypeCI::dutyCycle, usageTypeCI::frequency, usageTypeCI::period,
              usageTypeCI::angularPosition, usageTypeCI::linearPosition, usageTypeCI::pulseWidth,
              usageTypeCI::angularVelocity, usageTypeCI::linearVelocity)),
    i32(id::counterFilterResponse, 10191, onlyDefault),
    u32(id::counterFilterOrder, 0, onlyDefault),
    u32(id::counterFilterEnable, 0, onlyDefault),
};

// The inputs of a module are all alike, whatever they serve. But there are two kinds of module, whose inputs have one
// threshold or two.

constexpr auto inputLogicLevel(uint32_t attribute)
{
    return tLines{
        only(profile::twoThresholds, i32(attribute, logicLvlBehavior::none, onlyDefault)),
        only(profile::oneThreshold,
             i32(attribute, logicLvlBehavior::none, oneOf(logicLvlBehavior::none, logicLvlBehavior::logicLevel2))),
    };
}

constexpr auto inputTerminals(uint32_t attribute)
{
    const int32_t differential = terminalConfiguration::differential;
    const int32_t singleEnded = terminalConfiguration::referencedSingleEnded;
    return tLines{
        only(profile::twoThresholds, i32(attribute, differential, oneOf(differential, singleEnded))),
        only(profile::oneThreshold, i32(attribute, singleEnded, oneOf(singleEnded, differential))),
    };
}

constexpr auto inputFilter(uint32_t enable, uint32_t minimumPulseWidth)
{
    const double widest = 0.0052428;
    return tLines{
        only(profile::twoThresholds, flag(enable, 1), f64(minimumPulseWidth, 500e-9, between(80e-9, widest))),
        only(profile::oneThreshold, flag(enable, 0), f64(minimumPulseWidth, widest, between(80e-9, widest))),
    };
}

constexpr auto firstThreshold(uint32_t attribute)
{
    return tLines{
        only(profile::twoThresholds, f64(attribute, 0, between(-9.5, 9.5))),
        only(profile::oneThreshold, f64(attribute, 0, between(1, 4))),
    };
}

constexpr auto secondThreshold(uint32_t attribute)
{
    return only(profile::twoThresholds, f64(attribute, 0.031, between(0, 5)));
}

constexpr auto encoderInput(uint32_t terminal, uint32_t configuration, uint32_t logicLevel)
{
    return tLines{text(terminal, u""), inputTerminals(configuration), inputLogicLevel(logicLevel)};
}

inline constexpr tLines moduleCountEdges{
    activeEdge(id::countInputActiveEdge),
    inputLogicLevel(id::countDirectionLogicLevel),
    inputTerminals(id::countDirectionTerminalConfiguration),
    activeEdge(id::countResetActiveEdge),
    flag(id::countResetEnable, 0),
    inputLogicLevel(id::countResetLogicLevel),
    u32(id::countResetValue, 0),
    text(id::countResetTerminal, u""),
    inputTerminals(id::countResetTerminalConfiguration),
    counterDirection,
    text(id::countDirectionTerminal, u""),
    u32(id::initialCount, 0),
    inputLogicLevel(id::countInputLogicLevel),
    inputTerminals(id::countInputTerminalConfiguration),
    text(id::countInputTerminal, u""),
    flag(id::countPauseEnable, 0),
    inputLogicLevel(id::countPauseLogicLevel),
    i32(id::countPauseLevel, level::high, oneOf(level::high, level::low)),
    text(id::countPauseTerminal, u""),
    inputTerminals(id::countPauseTerminalConfiguration),
    inputFilter(id::countResetFilterEnable, id::countResetFilterMinimumPulseWidth),
    inputFilter(id::countInputFilterEnable, id::countInputFilterMinimumPulseWidth),
    inputFilter(id::countDirectionFilterEnable, id::countDirectionFilterMinimumPulseWidth),
    inputFilter(id::countPauseFilterEnable, id::countPauseFilterMinimumPulseWidth),
    firstThreshold(id::countInputFirstThreshold),
    firstThreshold(id::countDirectionFirstThreshold),
    firstThreshold(id::countResetFirstThreshold),
    firstThreshold(id::countPauseFirstThreshold),
    secondThreshold(id::countInputSecondThreshold),
    secondThreshold(id::countDirectionSecondThreshold),
    secondThreshold(id::countResetSecondThreshold),
    secondThreshold(id::countPauseSecondThreshold),
};

inline constexpr tLines moduleFrequency{
    u32(id::frequencyDivisor, 4, between(0, largestU32)),
    inputLogicLevel(id::frequencyLogicLevel),
    i32(id::frequencyMethod, 16065, onlyDefault),
    f64(id::frequencyMeasurementTime, 0.001, between(0, infinity)),
    activeEdge(id::frequencyActiveEdge),
    text(id::frequencyTerminal, u""),
    inputTerminals(id::frequencyTerminalConfiguration),
    counterFrequencyUnits,
    u32(id::periodDivisor, 4, between(0, largestU32)),
    inputLogicLevel(id::periodLogicLevel),
    i32(id::periodMethod, 16065, onlyDefault),
    f64(id::periodMeasurementTime, 0.001, between(0, infinity)),
    activeEdge(id::periodActiveEdge),
    text(id::periodTerminal, u""),
    inputTerminals(id::periodTerminalConfiguration),
    counterTimeUnits(id::periodUnits),
    inputFilter(id::frequencyFilterEnable, id::frequencyFilterMinimumPulseWidth),
    inputFilter(id::periodFilterEnable, id::periodFilterMinimumPulseWidth),
    firstThreshold(id::frequencyFirstThreshold),
    firstThreshold(id::periodFirstThreshold),
    secondThreshold(id::frequencySecondThreshold),
    secondThreshold(id::periodSecondThreshold),
};

inline constexpr tLines modulePosition{
    encoderDecoding(id::positionEncoderType),
    encoderInput(id::positionATerminal, id::positionATerminalConfiguration, id::positionALogicLevel),
    encoderInput(id::positionBTerminal, id::positionBTerminalConfiguration, id::positionBLogicLevel),
    encoderInput(id::positionIndexTerminal, id::positionIndexTerminalConfiguration, id::positionIndexLogicLevel),
    encoderIndex,
    f64(id::initialAngle, 0, between(-infinity, infinity)),
    counterAngleUnits,
    u32(id::positionPulsesPerRevolution, 24, between(1, largestU32)),
    f64(id::positionDistancePerPulse, 1, between(nearlyZero, infinity)),
    f64(id::initialPosition, 0, between(-infinity, infinity)),
    counterLengthUnits,
    inputFilter(id::positionAFilterEnable, id::positionAFilterMinimumPulseWidth),
    inputFilter(id::positionBFilterEnable, id::positionBFilterMinimumPulseWidth),
    inputFilter(id::positionIndexFilterEnable, id::positionIndexFilterMinimumPulseWidth),
};

inline constexpr tLines moduleDutyCycle{
    inputLogicLevel(id::dutyCycleLogicLevel),
    activeEdge(id::dutyCycleActiveEdge),
    text(id::dutyCycleTerminal, u""),
    inputTerminals(id::dutyCycleTerminalConfiguration),
    inputFilter(id::dutyCycleFilterEnable, id::dutyCycleFilterMinimumPulseWidth),
};

inline constexpr tLines modulePulseWidth{
    inputLogicLevel(id::pulseWidthLogicLevel),
    activeEdge(id::pulseWidthActiveEdge),
    text(id::pulseWidthTerminal, u""),
    inputTerminals(id::pulseWidthTerminalConfiguration),
    counterTimeUnits(id::pulseWidthUnits),
    inputFilter(id::pulseWidthFilterEnable, id::pulseWidthFilterMinimumPulseWidth),
};

inline constexpr tLines moduleVelocity{
    u32(id::velocityDivisor, 4, between(0, largestU32)),
    f64(id::velocityMeasurementTime, 0.001, between(0, infinity)),
    encoderDecoding(id::velocityEncoderType),
    encoderInput(id::velocityATerminal, id::velocityATerminalConfiguration, id::velocityALogicLevel),
    encoderInput(id::velocityBTerminal, id::velocityBTerminalConfiguration, id::velocityBLogicLevel),
    u32(id::velocityPulsesPerRevolution, 24, between(1, largestU32)),
    i32(id::angularVelocityUnits, angularVelocityUnits::revolutionsPerMinute,
        oneOf(angularVelocityUnits::revolutionsPerMinute, angularVelocityUnits::radiansPerSecond,
              angularVelocityUnits::degreesPerSecond, 10065)),
    f64(id::velocityDistancePerPulse, 1, between(nearlyZero, infinity)),
    i32(id::linearVelocityUnits, linearVelocityUnits::lengthPerSecond1,
        oneOf(linearVelocityUnits::lengthPerSecond1, linearVelocityUnits::lengthPerSecond2, 10065)),
    inputFilter(id::velocityAFilterEnable, id::velocityAFilterMinimumPulseWidth),
    inputFilter(id::velocityBFilterEnable, id::velocityBFilterMinimumPulseWidth),
};

}
