// Analog output modules: the sheets of the family, and how each product differs.
#pragma once

#include "kvmiox/initializerFor/sheets/commonLines.h"

namespace nKVMEX100::sheets
{

constexpr tLine highestUpdateRate(double hertz)
{
    return f64(id::maximumSampleClockRate, hertz, anyFinite);
}

constexpr tLine outputTerminals(int32_t configuration)
{
    return i32(id::aoTerminalConfiguration, configuration, onlyDefault);
}

constexpr auto dacRange(double low, double high)
{
    return tLines{f64(id::dacRangeHigh, high, between(low, high)), f64(id::dacRangeLow, low, between(low, high))};
}

constexpr tLine dacReference(double volts)
{
    return f64(id::aoReferenceValue, volts, between(0, volts));
}

inline constexpr tLines moduleAODevice{
    textList(id::outputStatus4Channels),
    textList(id::outputStatus3Channels),
    textList(id::outputStatus1Channels),
    textList(id::outputStatus2Channels),
};

inline constexpr tLines moduleAOTiming{
    roleInSync,
    f64(id::sampleClockRate, 0, anyFinite),
    highestUpdateRate(100000),
};

inline constexpr tLines moduleAOChannel{
    u32(307, 0, onlyDefault),
    outputTerminals(terminalConfiguration::referencedSingleEnded),
    i32(id::aoUsageType, usageTypeAO::voltage, onlyDefault),
    i32(id::aoVoltageUnits, 10348, onlyDefault),
    f64(id::aoMaximum, 0, anyFinite),
    f64(id::aoMinimum, 0, anyFinite),
    i32(id::aoCurrentUnits, 10342, onlyDefault),
    u32(6192, 0, onlyDefault),
    u32(304, 0),
    dacRange(-10, 10),
    dacReference(10),
    i32(id::aoReferenceSource, sourceSelection::internal, onlyDefault),
    text(id::aoExternalReferenceTerminal, u"", onlyDefault),
    f64(id::aoOffsetValue, 0, between(0, 0)),
    i32(id::aoOffsetSource, sourceSelection::internal, onlyDefault),
    text(id::aoExternalOffsetTerminal, u"", onlyDefault),
    i32(id::aoResolutionType, resolutionType::bits, onlyDefault),
    f64(id::aoResolution, 16, onlyDefault),
};

inline constexpr tLines deltaSigmaAOTiming{
    roleInSync,
    f64(id::sampleClockRate, 0, between(0, 51367.1875)),
    highestUpdateRate(51367.1875),
    u32(id::sampleClockTimebaseDivisor, 0),
    deltaSigmaTimebaseRate(13107200),
    text(id::sampleClockTimebaseSource, u""),
    f64(id::moduleTimebaseRate, 13107200, between(0, 13.15e6)),
    text(id::moduleTimebaseSource, u""),
    f64(id::syncPulseMinimumDelay, 0, anyFinite),
    f64(id::moduleDelay, 0, anyFinite),
    alwaysClocked,
};

inline constexpr tLines deltaSigmaAOChannel{
    moduleAOChannel,
    f64(id::aoPulseWidth, 0, anyFinite),
    delayUnits(id::aoPulseWidthUnits),
    i32(id::aoIdleOutputBehavior, idleOutputBehavior::leftOn,
        oneOf(idleOutputBehavior::off, idleOutputBehavior::leftOn)),
};

// The products

inline constexpr tLines q188{dacRange(-4.24264, 4.24264), dacReference(4.24264),
                             f64(id::aoResolution, 24, onlyDefault)};
inline constexpr tLines q188BNC{q188, outputTerminals(terminalConfiguration::differential2)};
inline constexpr tLines q188MiniXLR{q188, outputTerminals(terminalConfiguration::differential)};
inline constexpr tLines q189{highestUpdateRate(1e6)};
inline constexpr tLines q191{highestUpdateRate(25000)};
inline constexpr tLines q192{i32(id::aoUsageType, usageTypeAO::current, onlyDefault), dacRange(0, 0.02)};
inline constexpr tLines q193{q192, highestUpdateRate(24009.603842)};
inline constexpr tLines q194{outputTerminals(terminalConfiguration::differential)};

}
