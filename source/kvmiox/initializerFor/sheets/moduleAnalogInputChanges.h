// How each analog input module differs from the timing and channel sheets of its family. Where several products differ
// alike, the list has the name of the first.
#pragma once

#include "kvmiox/initializerFor/sheets/moduleAnalogInput.h"

namespace nKVMEX100::sheets
{

// Differences that several modules have

inline constexpr tLine noSingleConvert = u32(id::singleConvertMode, 0);
inline constexpr tLine timebaseOf12_8MHz = deltaSigmaTimebaseRate(12.8e6);
inline constexpr tLines clockOf50kHzModule{timebaseOf12_8MHz, lowestSampleRate(1612.9)};
inline constexpr tLines clockOf10kHzModule{timebaseOf12_8MHz, sampleRates(195.3125, 10547), lowestSampleRate(793.651)};
inline constexpr tLines clockOf100kHzModule{sampleRates(244.140625, 102734.375, 102734), lowestSampleRate(266.667)};

inline constexpr tLine externalChannel = text(id::aiInputSource, u"_external_channel", onlyDefault);
inline constexpr tLine sets104 = u32(104, 1, onlyDefault);
inline constexpr tLine hasChannelOption = u32(id::aiChannelOption, 1, onlyDefault);
inline constexpr tLine fourWires = i32(id::resistanceConfiguration, 4);
inline constexpr tLine ownExcitation = i32(id::excitationSource, excitationSource::internal);

inline constexpr tLines ownCurrentExcitation{
    ownExcitation,
    i32(id::excitationVoltageOrCurrent, excitationVoltageOrCurrent::current),
};

inline constexpr tAllowed twoModesOrAutomatic =
    oneOf(adcTimingMode::automatic, adcTimingMode::timingMode5, adcTimingMode::timingMode4);
inline constexpr tLine twoTimingModes = i32(id::adcTimingMode, adcTimingMode::timingMode5, twoModesOrAutomatic);
inline constexpr tLine fourTimingModes =
    i32(id::adcTimingMode, adcTimingMode::timingMode5,
        oneOf(adcTimingMode::automatic, adcTimingMode::timingMode5, adcTimingMode::timingMode2,
              adcTimingMode::timingMode3, adcTimingMode::timingMode4));
inline constexpr tLines customTimingModes{
    i32(id::adcTimingMode, adcTimingMode::automatic,
        oneOf(adcTimingMode::automatic, adcTimingMode::timingMode5, adcTimingMode::timingMode4, adcTimingMode::custom)),
    u32(id::adcTimingModeIndex, 1, between(1, 4)),
};

constexpr auto convertClock(double hertz, uint32_t divisor)
{
    return tLines{convertRate(hertz), convertDivisor(divisor)};
}

constexpr tLine autoZero(int32_t mode)
{
    return observedI32(id::autoZeroMode, mode,
                       oneOf(autoZeroMode::none, autoZeroMode::autoZeroMode1, autoZeroMode::autoZeroMode2));
}

constexpr auto thermocoupleInput(double plusMinus)
{
    return tLines{requested(plusMinus), freeInputRange(plusMinus), delivered(2.5)};
}

constexpr auto resistanceInput(double ohms, double allowedPlusMinus, double amperes)
{
    return tLines{
        requested(0, 0.4),   inputRange(0, oneOf(-allowedPlusMinus), ohms, oneOf(allowedPlusMinus)),
        delivered(0, 0.4),   ownCurrentExcitation,
        excitation(amperes), fourWires,
        twoTimingModes,
    };
}

// The module feeds the bridge itself. The first configuration is the default.
constexpr auto bridgeInput(int32_t first, auto... others)
{
    return tLines{
        ownExcitation,
        i32(id::bridgeConfiguration, first, oneOf(first, others...)),
        i32(id::aiNativeUnits, 14663, onlyDefault),
        flagOnFirst(id::excitationSetting, 1),
    };
}

inline constexpr auto threeBridges =
    bridgeInput(bridgeConfiguration::fullBridge, bridgeConfiguration::halfBridge, bridgeConfiguration::quarterBridge);
inline constexpr tLine freeBridgeSetting = flag(id::bridgeSetting, 0);

constexpr auto quarterBridgeInput(double plusMinus, double volts)
{
    return tLines{
        requested(plusMinus),
        inputRange(0.0294),
        delivered(plusMinus),
        externalChannel,
        bridgeInput(bridgeConfiguration::quarterBridge),
        freeBridgeSetting,
        excitation(volts),
    };
}

constexpr auto alwaysFiltered(const tAllowed& responses)
{
    return tLines{
        sets104,
        i32(id::digitalFilterResponse, 16152, responses),
        u32(id::digitalFilterOrder, 1),
        u32(id::digitalFilterEnable, 1, onlyDefault),
    };
}

// Multifunction modules

inline constexpr tLines q142{convertClock(500000, 160), noSingleConvert, resolution(12)};

inline constexpr tLines q144{
    convertClock(200000, 400),
    noSingleConvert,
    requested(1.91153),
    inputRange(-0.02, oneOf(-0.02, 0), 0.02, oneOf(0.02)),
    delivered(1.91153),
    resolution(16),
    shunt(95.5764),
};

inline constexpr tLines q145{
    convertClock(250000, 320),
    noSingleConvert,
    inputRange(-10, oneOf(-10, -5, -1, -0.2), 10, oneOf(0.2, 1, 5, 10)),
    sets104,
    resolution(16),
};

inline constexpr tLines q147{freeInputRange(10), delivered(10.4), shunt(34.01), twoTimingModes};
inline constexpr tLines q148{requested(0.6802), inputRange(0.02, 0.022), delivered(0.74822), shunt(34.01),
                             twoTimingModes};
inline constexpr tLines q149{inputRange(10, 10.4), delivered(10.4), twoTimingModes};
inline constexpr tLines q150{convertClock(14.2857, 5600000), autoZero(autoZeroMode::autoZeroMode1),
                             thermocoupleInput(0.08)};

inline constexpr tLines q153{
    convertClock(1351.35, 59200),
    autoZero(autoZeroMode::autoZeroMode2),
    thermocoupleInput(0.078125),
    text(id::aiInputSource, u"_external_channel", oneOf(u"_external_channel", u"_cjc_cal")),
    twoTimingModes,
};

inline constexpr tLines q154{
    convertClock(1360.54, 58800), autoZero(autoZeroMode::autoZeroMode2), thermocoupleInput(0.078125), twoTimingModes,
    u32(id::leadOffsetSwitch, 1),
};

inline constexpr tLines q156{convertClock(400, 200000), resistanceInput(400, 500, 0.001)};
inline constexpr tLines q161{convertClock(800000, 100), noSingleConvert, allIntervals(60), resolution(12)};
inline constexpr tLines q166{convertClock(400, 200000), resistanceInput(4000, 5000, 0.0001)};

inline constexpr tLines q101{
    convertClock(233236, 343),
    noSingleConvert,
    inputRange(-10, oneOf(-10, -5, -2, -1), 10, oneOf(1, 2, 5, 10)),
    sets104,
    resolution(16),
};

// Simultaneous modules

inline constexpr tLines q152{thermocoupleInput(0.078125), fourTimingModes};
inline constexpr tLines q155{sampleClockDelay(1.775e-6), noSingleConvert, resolution(16), externalChannel};

inline constexpr tLines q159{
    requested(60), freeInputRange(60), delivered(60),   externalChannel,  shunt(20),
    threeBridges,  fourWires,          fourTimingModes, hasChannelOption,
};

inline constexpr tLines q160{sampleClockDelay(0), noSingleConvert, inputRange(10, 10.47), resolution(16),
                             externalChannel};
inline constexpr tLines q162{sampleClockDelay(0), noSingleConvert, inputRange(10, 10.6), resolution(16),
                             externalChannel};
inline constexpr tLines q164{delivered(10.549), customTimingModes};
inline constexpr tLines q168{requested(60), inputRange(60), delivered(63.7759), customTimingModes};

inline constexpr tLines q241{
    sampleClockDelay(70e-6),
    noSingleConvert,
    resolution(64),
    externalChannel,
    f64(id::powerFirstSetpoint, 0, between(0, 6)),
    f64(id::powerSecondSetpoint, 3, between(0.03, 3)),
    flag(id::powerOutputSetting, 1),
};

// Delta-sigma modules

inline constexpr tLines q143{
    sampleRates(0.762, 10273.437, 10273.4),
    timebaseOf12_8MHz,
    lowestSampleRate(9.76563),
    delivered(10.5801),
    alwaysFiltered(onlyDefault),
    externalChannel,
};

inline constexpr tLines q158{
    sampleRates(390.625, 52734),
    requested(16),
    freeInputRange(16),
    delivered(60),
    externalChannel,
    shunt(3),
    bridgeInput(bridgeConfiguration::fullBridge, bridgeConfiguration::halfBridge, bridgeConfiguration::quarterBridge,
                bridgeConfiguration::bridgeConfiguration3),
    freeBridgeSetting,
};

inline constexpr tLines q165{clockOf50kHzModule, allIntervals(425), externalChannel};
inline constexpr tLines q167{clockOf50kHzModule, allIntervals(5), externalChannel, shunt(1)};
inline constexpr tLines q169{clockOf50kHzModule, allIntervals(60), externalChannel};

inline constexpr tLines q170{
    sampleRates(984.6153, 12841.797, 12841.8),
    lowestSampleRate(984.615),
    allIntervals(30),
    externalChannel,
    ownCurrentExcitation,
    hasChannelOption,
};

inline constexpr tLines q171{
    sampleRates(244.140625, 51367.1875, 51367.2),
    lowestSampleRate(266.667),
    requested(5),
    inputRange(5),
    delivered(5.12305),
    externalChannel,
    ownCurrentExcitation,
    hasChannelOption,
};

inline constexpr tLines q172{
    sampleRates(984.6153, 102734.375, 102734),
    lowestSampleRate(984.615),
    allIntervals(30),
    externalChannel,
    ownCurrentExcitation,
    hasChannelOption,
};

inline constexpr tLines q174{sampleRates(390.625, 51367.1875, 51367.2), allIntervals(5), externalChannel,
                             ownCurrentExcitation};
inline constexpr tLines q175{clockOf10kHzModule, quarterBridgeInput(0.0588, 2)};
inline constexpr tLines q176{clockOf10kHzModule, quarterBridgeInput(0.09702, 3.3)};

inline constexpr tLines q177{
    clockOf50kHzModule, sampleRates(390.625, 51360),
    requested(0.0625),  inputRange(0.025),
    delivered(0.0625),  text(id::aiInputSource, u"_external_channel", oneOf(u"_external_channel", u"_aignd_vs_aignd")),
    threeBridges,       freeBridgeSetting,
    excitation(2.5),
};

inline constexpr tLines q178{clockOf50kHzModule, allIntervals(0.5), externalChannel};
inline constexpr tLines q179{clockOf50kHzModule, externalChannel};
inline constexpr tLines q180{clockOf50kHzModule, allIntervals(500), externalChannel};
inline constexpr tLines q181{clockOf50kHzModule, allIntervals(997.5), externalChannel};
inline constexpr tLines q182{clockOf50kHzModule, allIntervals(31.25), externalChannel, shunt(1)};
inline constexpr tLines q183{clockOf50kHzModule, allIntervals(147), externalChannel, shunt(1)};

inline constexpr tLines q184{
    clockOf100kHzModule, requested(5), inputRange(5), delivered(5.10779), externalChannel, ownCurrentExcitation,
};

inline constexpr tLines q185{clockOf100kHzModule, requested(4.325), inputRange(4.325), delivered(4.32507),
                             externalChannel};

inline constexpr tLines withTwoFilterResponses{
    sampleRates(0.762, 51200),           timebaseOf12_8MHz, lowestSampleRate(9.76563),
    alwaysFiltered(oneOf(16152, 16076)), externalChannel,
};

inline constexpr tLines q186{withTwoFilterResponses, inputRange(10, 10.5801), delivered(10.5801)};

inline constexpr tLines q187{
    withTwoFilterResponses, requested(1.464), inputRange(0.02, 0.0219364),
    delivered(1.60575),     shunt(73.2),      hasChannelOption,
};

inline constexpr tLines q227{
    u32(id::aiFilterEnable, 0),
    f64(id::aiFilterDelay, 0, between(0, 4.7e6)),
    i32(id::digitalFilterResponse, 16153, onlyDefault),
    u32(id::digitalFilterOrder, 6),
    flag(id::digitalFilterEnable, 0),
    resolution(14),
    externalChannel,
    i32(id::adcTimingMode, adcTimingMode::timingMode4, twoModesOrAutomatic),
};

}
