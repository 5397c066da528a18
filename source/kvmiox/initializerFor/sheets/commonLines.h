// Lines that read alike on chassis, modules and the counters of the timing chip.
#pragma once

#include "kvmiox/initializerFor/notation.h"

namespace nKVMEX100::sheets
{

constexpr tLine flag(uint32_t attribute, uint32_t start)
{
    return u32(attribute, start, oneOf(0, 1));
}

// The same flag, but errors list its allowed values as 1 and 0.
constexpr tLine flagOnFirst(uint32_t attribute, uint32_t start)
{
    return u32(attribute, start, oneOf(1, 0));
}

constexpr tLine activeEdge(uint32_t attribute)
{
    return i32(attribute, edge::rising, oneOf(edge::rising, edge::falling));
}

constexpr tLine timescaleOf(uint32_t attribute)
{
    return i32(attribute, timescale::hostTime, oneOf(timescale::domainTime, timescale::hostTime));
}

constexpr tLine delayUnits(uint32_t attribute)
{
    return i32(attribute, digitalWidthUnits::seconds,
               oneOf(digitalWidthUnits::seconds, digitalWidthUnits::sampleClockPeriods));
}

// A time in seconds. The driver takes it as milliseconds in 32 bits, and from that comes the longest one.
constexpr tLine waitTime(uint32_t attribute)
{
    return f64(attribute, 0.001, between(0, 4294967.295));
}

constexpr tLine usbRequestSize(uint32_t attribute)
{
    return u32(attribute, 32768, withWords(inSteps(1024, 524288, 512), 0, 2));
}

constexpr tLine usbRequestCount(uint32_t attribute)
{
    return u32(attribute, 4, between(1, 16));
}

// A condition that a device reports, and the names of the channels that have it.
constexpr auto reported(uint32_t flagAttribute, uint32_t channelsAttribute)
{
    return tLines{u32(flagAttribute, 0), textList(channelsAttribute)};
}

inline constexpr auto inputSyncUnlocked = reported(id::inputSyncUnlocked, id::inputSyncUnlockedChannels);
inline constexpr auto outputSyncUnlocked = reported(id::outputSyncUnlocked, id::outputSyncUnlockedChannels);

inline constexpr tLine onSyncUnlock = i32(id::syncUnlockBehavior, syncUnlockBehavior::monitor,
                                          oneOf(syncUnlockBehavior::monitor, syncUnlockBehavior::ignore));

inline constexpr tLine roleInSync =
    i32(id::syncRole, syncRole::none, oneOf(syncRole::master, syncRole::slave, syncRole::none));

inline constexpr tLines syncDomain{
    u32(id::syncDomainStarted, 0),
    text(id::syncDomainName, u""),
    text(id::domainTimescaleName, u""),
    text(id::systemTimescaleName, u""),
};

inline constexpr tLine onDemandOrClocked = i32(id::sampleTimingType, sampleTimingType::onDemand,
                                               oneOf(sampleTimingType::sampleClock, sampleTimingType::onDemand));

inline constexpr tLine alwaysClocked = i32(id::sampleTimingType, sampleTimingType::sampleClock, onlyDefault);

constexpr tLine readWaitMode(int32_t start)
{
    return i32(id::inputWaitMode, start,
               oneOf(waitMode::waitMode0, waitMode::waitMode1, waitMode::waitMode2, waitMode::sleep));
}

inline constexpr tLines writeWaiting{
    i32(id::outputWaitMode, waitMode::sleep, oneOf(waitMode::waitMode1, waitMode::waitMode2, waitMode::sleep)),
    waitTime(id::outputWaitTime),
};

inline constexpr tLines transferValues{u32(id::transferValue1, 0), u32(id::transferValue2, 0)};
inline constexpr tLines singlePointSettings{u32(id::singlePointSetting1, 100), u32(id::singlePointSetting2, 0)};

// The sample clock of a module. What users read as its highest rate is often the upper bound cut to six digits.
constexpr auto sampleRates(double lowerBound, double upperBound, double highest)
{
    return tLines{
        f64(id::sampleClockRate, 1000, between(lowerBound, upperBound)),
        f64(id::maximumSampleClockRate, highest, anyFinite),
    };
}

constexpr auto sampleRates(double lowerBound, double upperBound)
{
    return sampleRates(lowerBound, upperBound, upperBound);
}

constexpr tLine deltaSigmaTimebaseRate(double hertz)
{
    return f64(id::sampleClockTimebaseRate, hertz, between(1e6, 13.15e6));
}

// Units and decoding of counters

constexpr tLine counterTimeUnits(uint32_t attribute)
{
    return i32(attribute, timeUnits::seconds, oneOf(timeUnits::seconds, timeUnits::ticks, 10065));
}

constexpr tLine encoderDecoding(uint32_t attribute)
{
    return i32(attribute, encoderType::x4,
               oneOf(encoderType::x1, encoderType::x2, encoderType::x4, encoderType::twoPulse));
}

inline constexpr tLine counterFrequencyUnits =
    i32(id::frequencyUnits, frequencyUnits::hertz, oneOf(frequencyUnits::hertz, frequencyUnits::ticks, 10065));
inline constexpr tLine counterLengthUnits =
    i32(id::lengthUnits, 10219, oneOf(10219, 10379, positionUnits::ticks, 10065));
inline constexpr tLine counterAngleUnits = i32(id::angleUnits, 10146, oneOf(10146, 10273, positionUnits::ticks, 10065));

inline constexpr tLine counterDirection =
    i32(id::countDirection, countDirection::down,
        oneOf(countDirection::down, countDirection::up, countDirection::byDirectionInput));

inline constexpr tLines encoderIndex{
    flagOnFirst(id::positionIndexEnable, 0),
    f64(id::positionIndexValue, 0, between(-infinity, infinity)),
    i32(id::positionIndexPhase, encoderZIndexPhase::indexPhase3,
        oneOf(encoderZIndexPhase::indexPhase3, encoderZIndexPhase::indexPhase2, encoderZIndexPhase::indexPhase1,
              encoderZIndexPhase::indexPhase0)),
};

// The lowest value of a counter's rates and distances. It lies a little above smallestPositive.
inline constexpr double nearlyZero = 2.23e-308;

}
