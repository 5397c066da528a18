// Analog input modules: the sheets of the family, and the lines in which its products differ.
#pragma once

#include "kvmiox/initializerFor/sheets/commonLines.h"

namespace nKVMEX100::sheets
{

// Builds the start values and limits of an analog input module's device, timing and channel
// attributes. moduleAITiming joins a set of rates with a set of clocks, and from it come four
// finished timing sheets, one for each kind of converter. There is one channel sheet, which starts
// as a 10 V voltage input with 24 bits. The small functions before it make single lines or groups
// of lines, for that sheet and for products whose ranges, resolution, shunt or excitation differ.
inline constexpr tLines moduleAIDevice{
    textList(id::aiStatus4Channels),         textList(id::aiStatus5Channels),  textList(id::aiStatus6Channels),
    textList(id::aiStatus2Channels),         textList(id::aiStatus3Channels),  textList(id::aiStatus8Channels),
    textList(id::aiStatus7Channels),         textList(id::aiStatus11Channels), textList(id::aiStatus12Channels),
    textList(id::aiStatus9Channels),         textList(id::aiStatus1Channels),  textList(id::aiStatus10Channels),
    u32(id::frontEndSettingsID, unassigned),
};

// Timing: one sheet for each kind of converter.

// The sheet of one kind of converter. The ID of the controller settings is written twice, and the second value stands.
constexpr auto moduleAITiming(const auto& rates, const auto& clocks)
{
    // The clocks passed in must bring the sample timing type, since nothing here sets it: the four
    // sets do so with onDemandOrClocked or alwaysClocked. Keep the last line last, or the
    // controller settings would start at 0 and not as unassigned.
    return tLines{
        u32(id::moduleTimingControllerSettingsID, 0),
        u32(id::moduleChannelCount, 0),
        f64(id::moduleScanRate, largestFinite, anyFinite),
        roleInSync,
        activeEdge(id::sampleClockActiveEdge),
        rates,
        text(id::sampleClockSource, u"OnboardClock"),
        clocks,
        u32(id::moduleTimingControllerSettingsID, unassigned),
    };
}

// The upper bound is what the smallest convertDivisor gives, 80e6 / 2 = 40e6 Hz. The lower one is
// the smallest normal double cut to six digits, which keeps out 0 and negative rates.
constexpr tLine convertRate(double hertz)
{
    return f64(id::convertRate, hertz, between(2.22507e-308, 40e6));
}

// The convert clock is the 80 MHz timebase over this divisor.
constexpr tLine convertDivisor(uint32_t divisor)
{
    return u32(id::convertDivisor, divisor, between(2, largestU32));
}

constexpr tLine sampleClockDelay(double seconds)
{
    return f64(id::moduleSampleClockDelay, seconds, anyFinite);
}

// Users can read this rate but not change it. It is separate from the lower bound in sampleRates:
// deltaSigmaClocks gives 1651.61 here, while the sheet accepts rates from 390.625. Changing one
// leaves the other as it was.
constexpr tLine lowestSampleRate(double hertz)
{
    return f64(id::minimumSampleClockRate, hertz, onlyDefault);
}

// Convert rate and divisor must agree at the start: 80e6 / 160000 = 500 Hz. The convert delay of 2
// is counted in ticks, as its units line says, so the two lines belong together.
inline constexpr tLines multifunctionClocks{
    convertRate(500),
    f64(id::maximumConvertRate, 0, anyFinite),
    text(id::convertClockSource, u"ai/ConvertClockTimebase"),
    activeEdge(id::convertClockActiveEdge),
    convertDivisor(160000),
    i32(id::convertTimebaseSource, convertTimebaseSource::timebase80MHz, onlyDefault),
    f64(id::extraConvertTime, 0, anyFinite),
    f64(id::convertDelay, 2, anyFinite),
    i32(id::convertDelayUnits, timeUnits::ticks, oneOf(timeUnits::seconds, timeUnits::ticks)),
    onDemandOrClocked,
    f64(id::maximumScanRate, 0, anyFinite),
    u32(id::singleConvertMode, 1),
};

// There are no convert clock lines here, in contrast to multifunctionClocks. The delay of 25 ns
// equals two periods of an 80 MHz clock.
inline constexpr tLines simultaneousClocks{
    onDemandOrClocked,
    sampleClockDelay(25e-9),
    u32(id::singleConvertMode, 1),
};

// Both kinds of delta-sigma module begin with these lines. alwaysClocked has one allowed value, so
// neither kind can be read on demand.
inline constexpr tLines deltaSigmaSync{
    text(id::syncPulseSource, u"/Chassis/SyncPulse"),
    f64(id::syncPulseMinimumDelay, 0, anyFinite),
    f64(id::moduleDelay, 0, anyFinite),
    f64(id::addedModuleDelay, 0, anyFinite),
    activeEdge(id::sampleClockTimebaseActiveEdge),
    alwaysClocked,
};

inline constexpr tLines deltaSigmaClocks{
    deltaSigmaSync,
    text(id::sampleClockTimebaseSource, u""),
    deltaSigmaTimebaseRate(13107200),
    textList(id::sampleClockTimebaseExportTerminals),
    u32(id::sampleClockTimebaseDivisor, 0),
    lowestSampleRate(1651.61),
    sampleClockDelay(25e-9),
};

// A delta-sigma module whose fixed timebase has a source of its own.
inline constexpr tLines fixedTimebaseClocks{
    deltaSigmaSync,
    text(id::sampleClockTimebaseSource, u"Onboard Clock", onlyDefault),
    f64(id::sampleClockTimebaseRate, 20e6, onlyDefault),
    text(id::dsaTimebaseSource, u""),
    f64(id::dsaTimebaseRate, 12.8e6, onlyDefault),
    textList(id::sampleClockTimebaseExportTerminals),
    u32(id::sampleClockTimebaseDivisor, 0),
    lowestSampleRate(305.176),
    sampleClockDelay(0),
};

// With two arguments sampleRates also uses the upper bound as the highest rate that users read. A
// product whose figure differs needs the form with three.
inline constexpr auto multifunctionAITiming = moduleAITiming(sampleRates(smallestPositive, 4e6), multifunctionClocks);
inline constexpr auto simultaneousAITiming = moduleAITiming(sampleRates(smallestPositive, 40e6), simultaneousClocks);
inline constexpr auto deltaSigmaAITiming = moduleAITiming(sampleRates(390.625, 51367.2), deltaSigmaClocks);
inline constexpr auto fixedTimebaseAITiming = moduleAITiming(sampleRates(76.2939, 20e6), fixedTimebaseClocks);

// Channel: one sheet for all. Three intervals describe an input, and most of them go from -x to x.

// The interval that a task measures unless it asks for another.
constexpr auto requested(double lowest, double highest)
{
    // Any finite number is accepted, so these lines do not hold a request to the range of the
    // front end, nor do they check that the minimum lies below the maximum.
    return tLines{f64(id::aiMinimum, lowest, anyFinite), f64(id::aiMaximum, highest, anyFinite)};
}

constexpr auto requested(double plusMinus)
{
    // The argument must not be negative, or minimum and maximum would change places. The other
    // functions that take plusMinus work the same way.
    return requested(-plusMinus, plusMinus);
}

// The range to which the front end is set, in the unit of the measurement.
constexpr auto inputRange(double low, const tAllowed& lows, double high, const tAllowed& highs)
{
    // The last two numbers given to withWords are swapped between the low and the high end, so
    // neither line can be copied for the other unchanged.
    return tLines{
        f64(id::aiRangeLow, low, withWords(lows, 6, 1, 2)),
        f64(id::aiRangeHigh, high, withWords(highs, 6, 2, 1)),
    };
}

// Start value and allowed value are separate here, so a range can start at a figure that differs
// from the one in its list. Each list has one entry, which leaves a single range to choose.
constexpr auto inputRange(double plusMinus, double allowedPlusMinus)
{
    return inputRange(-plusMinus, oneOf(-allowedPlusMinus), plusMinus, oneOf(allowedPlusMinus));
}

constexpr auto inputRange(double plusMinus)
{
    return inputRange(plusMinus, plusMinus);
}

constexpr auto freeInputRange(double plusMinus)
{
    return tLines{f64(id::aiRangeLow, -plusMinus, anyFinite), f64(id::aiRangeHigh, plusMinus, anyFinite)};
}

// The interval that the converter really covers, which is often a little wider than the range.
constexpr auto delivered(double lowest, double highest)
{
    // With onlyDefault these limits can be read but not set, unlike the requested interval.
    return tLines{f64(id::aiLowerLimit, lowest, onlyDefault), f64(id::aiUpperLimit, highest, onlyDefault)};
}

constexpr auto delivered(double plusMinus)
{
    return delivered(-plusMinus, plusMinus);
}

constexpr auto allIntervals(double plusMinus)
{
    // For 5 this gives six lines, three that start at -5 and three at 5. It suits a module whose
    // converter covers exactly its range; a wider one needs delivered with its own figure.
    return tLines{requested(plusMinus), inputRange(plusMinus), delivered(plusMinus)};
}

constexpr tLine resolution(double bits)
{
    return f64(id::aiResolution, bits, onlyDefault);
}

constexpr tLine shunt(double ohms)
{
    return f64(id::currentShuntValue, ohms, anyFinite);
}

// Whether the number means volts or amperes depends on excitationVoltageOrCurrent, which
// moduleAIChannel starts as voltage. For a current, that line has to change too.
constexpr tLine excitation(double voltsOrAmperes)
{
    return f64(id::excitationValue, voltsOrAmperes, anyFinite);
}

// Much of the sheet switches off what a plain voltage input lacks: filters, excitation source and
// bridge setting allow just their default. A module that has such a feature needs a line with a
// wider list, as a new start value alone would still be the sole one allowed. The quarter bridge
// resistance starts at 350 and has a lower bound of 1e-7, which keeps it from being 0.
inline constexpr tLines moduleAIChannel{
    text(id::companionChannelName, u""),
    observedI32(id::autoZeroMode, autoZeroMode::none, onlyDefault),
    requested(10),
    i32(id::aiVoltageUnits, 10348, onlyDefault),
    inputRange(10),
    delivered(10),
    u32(104, 0, onlyDefault),
    u32(id::aiFilterEnable, 0, onlyDefault),
    f64(id::aiFilterDelay, 0, anyFinite),
    i32(id::digitalFilterResponse, 10191, onlyDefault),
    u32(id::digitalFilterOrder, 0, onlyDefault),
    f64(id::digitalFilterCutoff, 0, between(0, infinity)),
    u32(id::digitalFilterEnable, 0, onlyDefault),
    i32(id::aiResolutionType, resolutionType::bits, onlyDefault),
    resolution(24),
    u32(6392, 0),
    u32(10748, 0),
    i32(id::calibrationStepKind, 0),
    f64(id::aiChannelClockValue, 0, anyFinite),
    text(id::aiInputSource, u"", onlyDefault),
    i32(id::excitationDCorAC, coupling::dc, onlyDefault),
    shunt(249),
    i32(id::currentShuntLocation, sourceSelection::external,
        oneOf(sourceSelection::internal, sourceSelection::external)),
    i32(id::excitationSource, excitationSource::external, onlyDefault),
    excitation(0),
    i32(id::excitationVoltageOrCurrent, excitationVoltageOrCurrent::voltage),
    f64(id::excitationValueForScaling, 0, anyFinite),
    i32(id::excitationIdleOutputBehavior, idleOutputBehavior::leftOn),
    i32(id::strainGageBridgeType, 10183),
    i32(id::bridgeConfiguration, bridgeConfiguration::bridgeConfiguration3),
    u32(id::bridgeSetting, 0, onlyDefault),
    i32(id::shuntCalibrationSelect, 12513, onlyDefault),
    i32(id::aiNativeUnits, 10348, onlyDefault),
    u32(id::excitationSetting, 0),
    f64(id::quarterBridgeResistance, 350, between(1e-7, infinity)),
    f64(id::powerFirstSetpoint, 0, anyFinite),
    f64(id::powerSecondSetpoint, 0, anyFinite),
    flag(id::powerOutputSetting, 0),
    i32(id::powerOutputState, powerOutputState::off,
        oneOf(powerOutputState::off, powerOutputState::overloaded, powerOutputState::constantCurrent,
              powerOutputState::constantVoltage)),
    i32(id::powerIdleOutputBehavior, idleOutputBehavior::leftOn,
        oneOf(idleOutputBehavior::leftOn, powerOutputState::off)),
    i32(id::powerSense, 16095, oneOf(16095, 16096)),
    flag(id::powerReset, 0),
    flag(id::powerSetpointCodeMode, 0),
    flag(id::temperatureReadEnable, 0),
    flag(id::powerSetting4118, 0),
    i32(id::resistanceConfiguration, 2),
    i32(id::adcTimingMode, adcTimingMode::timingMode5),
    u32(id::adcTimingModeIndex, 0),
    u32(id::leadOffsetSwitch, 0),
    f64(id::aiChannelDelay, 0, anyFinite),
    delayUnits(id::aiChannelDelayUnits),
    f64(id::lowerThreshold, 0, between(0, infinity)),
    f64(id::upperThreshold, 0, between(0, infinity)),
    u32(id::aiModuleOption, 0),
    u32(id::thresholdErrorsReported, 0),
    u32(id::aiChannelOption, 0, onlyDefault),
};

}
