// Analog-input modules with one converter for all channels.
#pragma once

#include "kvmiorlp/catalogue/modules.h"

namespace nKVMRX100::catalogue
{

constexpr tModuleDraft multiplexed(const char* name, uint32_t productID)
{
    tModuleDraft m = inputModule(name, productID);
    m.ai->multiplexed = true;
    m.ai->inputSources = {};
    m.module.functionType = placeholder::functionType::multiplexedInput;
    return m;
}

// Sets the fewest timebase ticks of a conversion, for a module that takes as long for one channel as for each of
// several.
constexpr void setConvertTicks(tModuleAICaps& ai, uint32_t least)
{
    ai.leastConvertTicks = {least, least};
}

constexpr auto q142 = [] {
    auto m = multiplexed("kMOD-Q142", 0x72C5);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::referenced)>;
    m.ai->resolution = 12;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    setConvertTicks(*m.ai, 160);
    m.module.firmware = {"kvQ142talsa2firmware", "kvQ142talsa3firmware"};
    m.connectorName = "10PinCombicon";
    m.module.variants = {};
    addVariant(m, 0x70A4, placeholder::q142Accessory);
    addVariant(m, placeholder::q142DSubModuleID, placeholder::q142DSubAccessory);
    sellVariant(m, "DSUB", 0x72C6);
    return m;
}();

constexpr auto q144 = [] {
    auto m = multiplexed("kMOD-Q144", 0x72C8);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::q144Current)>;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-1.91153, 1.91153};
    m.ai->ranges = rangeList<plusMinus(0.02, placeholder::amperes), scaledRange(0, 0.02, placeholder::amperes)>;
    setShunt(*m.ai, 95.5764);
    setConvertTicks(*m.ai, 400);
    m.module.firmware = placeholder::firmwareOfQ142;
    placeholder::addDSubVariant(m);
    return m;
}();

inline constexpr tAnalogTriggerCaps comparatorTrigger{.codeBits = 10,
                                                      .maximumHysteresis = 20,
                                                      .supervisor = "nKVMRX100::tKMODCartridgeAnalogTriggerSupervisor",
                                                      .signalModifier = specialValue::none};

// The wirings of Q145. Its user inputs can be measured as pairs, singly, or against a sense terminal. Its inner signals
// are measured against that terminal or the calibration source.
inline constexpr auto& pairOrSingle = placeholder::withSense<in::differentialOrSingleEnded>;
inline constexpr auto& singleOnly = placeholder::withSense<in::singleEnded>;
inline constexpr auto& againstSense = placeholder::alwaysAgainst<in::internalDifferential, placeholder::senseTerminal>;
inline constexpr auto& againstSource =
    placeholder::alwaysAgainst<in::internalDifferential, placeholder::calibrationSourceTerminal>;

constexpr auto q145 = [] {
    auto m = multiplexed("kMOD-Q145", 0x7265);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", pairOrSingle), run(u"ai8-ai15", singleOnly),
                                            run(u"ai16-ai23", pairOrSingle), run(u"ai24-ai31", singleOnly)>;
    m.channels.internalInput = internalInputs<
        run(u"_ai0_vs_calSrcHi", againstSource), run(u"_ai8_vs_calSrcHi", againstSource),
        run(u"_aignd_vs_aisense", againstSense), run(u"_aignd_vs_calSrcHi", againstSource),
        run(u"_calSrcHi_vs_calSrcHi", againstSource), run(u"_calref_vs_calSrcHi", againstSource),
        run(u"_boardTempSensor_vs_aignd", in::boardTemperature), run(u"_aignd_vs_aignd", in::internalReferenced),
        run(u"_calSrcHi_vs_aignd", in::internalReferenced), run(u"_calSrcMid_vs_aignd", in::internalReferenced),
        run(u"_calref_vs_aignd", in::internalReferenced)>;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts), plusMinus(5, volts), plusMinus(1, volts), plusMinus(0.2, volts)>;
    setConvertTicks(*m.ai, 320);
    m.ai->analogTrigger = &comparatorTrigger;
    m.module.firmware = {"kvQ145talsa2firmware", "kvQ145talsa3firmware"};
    m.calibration->managerClass = "nKVMRX100::tQ145CalibrationManager";
    m.calibration->calibratorClass = "nKVMRX100::tQ145BoardCalibrator";
    m.calibration->retrieverClass = "nKVMEX100::tKFPX_PCalCalibrationDataRetriever";
    m.calibration->selfCalibration = m.calibration->supportsAdjustment = true;
    m.product.eepromCaps = &largeEEPROM;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q146 = [] {
    auto m = sisterOf(placeholder::sameDesignAs(q145), "kMOD-Q146", 0x7264);
    m.module.firmware = placeholder::firmwareOfQ145;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q147 = [] {
    auto m = multiplexed("kMOD-Q147", 0x7918);
    m.channels.analogInput =
        moduleChannels<run(u"ai0-ai7", in::differential), run(u"ai8-ai15", placeholder::q147CurrentInput)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-10.4, 10.4};
    m.ai->ranges = placeholder::q147Ranges;
    m.ai->rangeRules = placeholder::q147RangeRules;
    setShunt(*m.ai, 34.01);
    placeholder::moveNegativeTerminals(*m.ai);
    setConvertTicks(*m.ai, 160000);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = placeholder::firmwareOfQ145;
    m.calibration->managerClass = "nKVMRX100::tQ147_Q148CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q148 = [] {
    auto m = multiplexed("kMOD-Q148", 0x7919);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai15", in::q147Current)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-0.74822, 0.74822};
    m.ai->ranges = rangeList<plusMinus(0.022, placeholder::amperes)>;
    setShunt(*m.ai, 34.01);
    setConvertTicks(*m.ai, 160000);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = {"kvQ148talsa2firmware", "kvQ148talsa3firmware"};
    m.calibration->managerClass = "nKVMRX100::tQ147_Q148CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q149 = [] {
    auto m = multiplexed("kMOD-Q149", 0x791A);
    m.channels.analogInput =
        moduleChannels<run(u"ai0-ai7", in::differentialOrReferenced), run(u"ai8-ai15", in::referenced),
                       run(u"ai16-ai23", in::differentialOrReferenced), run(u"ai24-ai31", in::referenced)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-10.4, 10.4};
    m.ai->ranges = rangeList<plusMinus(10.4, volts)>;
    setConvertTicks(*m.ai, 160000);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = {"kvQ149talsa2firmware", "kvQ149talsa3firmware"};
    m.calibration->managerClass = "nKVMRX100::tQ149CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q150 = [] {
    auto m = multiplexed("kMOD-Q150", 0x7A27);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::thermocouple)>;
    m.channels.internalInput =
        internalInputs<run(u"_cjtemp", in::q150ColdJunction), run(u"_aignd_vs_aignd", in::internalReferenced),
                       run(u"_calref_vs_aignd", in::internalReferenced),
                       run(u"_openThermocoupleBias_vs_aignd", in::internalReferenced)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-2.5, 2.5};
    m.ai->ranges = rangeList<placeholder::q150Range>;
    m.ai->autoZeroCount = placeholder::oneAutoZeroChannel;
    setConvertTicks(*m.ai, 5600000);
    m.ai->isSlow = true;
    m.module.firmware = placeholder::firmwareOfQ149;
    m.calibration->managerClass = "nKVMRX100::tQ150_Q151CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q151 = [] {
    auto m = sisterOf(q150, "kMOD-Q151", 0x71B0);
    m.channels.internalInput =
        internalInputs<run(u"_cjtemp", in::q151ColdJunction), run(u"_aignd_vs_aignd", in::internalReferenced),
                       run(u"_calref_vs_aignd", in::internalReferenced),
                       run(u"_openThermocoupleBias_vs_aignd", in::internalReferenced)>;
    m.module.firmware = {"kvQ151talsa2firmware", "kvQ151talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

inline constexpr tInputSource q153Sources[] = {placeholder::externalChannel,
                                               {u"_cjc_cal", placeholder::secondSourceChannel}};

constexpr auto q153 = [] {
    auto m = multiplexed("kMOD-Q153", 0x73E2);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai15", in::thermocouple)>;
    m.channels.internalInput =
        internalInputs<run(u"_cjtemp", in::q153ColdJunction), run(u"_aignd_vs_aignd", in::internalReferenced)>;
    m.ai->channelStatuses = placeholder::thermocoupleStatuses;
    m.ai->mostScansPerSecond = placeholder::q153MostScansPerSecond;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-2.5, 2.5};
    m.ai->ranges = rangeList<placeholder::q152Range>;
    m.ai->inputSources = q153Sources;
    m.ai->autoZeroCount = placeholder::oneAutoZeroChannel;
    placeholder::moveNegativeTerminals(*m.ai);
    setConvertTicks(*m.ai, 59200);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = {"kvQ153talsa2firmware", "kvQ153talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

// The pins of the inputs as the terminal block labels them, for each the positive and the negative one.
inline constexpr int32_t q154Pins[] = {45, 42, 46, 43, 47, 44, 39, 36, 40, 37, 41, 38, 33, 30, 34, 31,
                                       35, 32, 28, 25, 29, 26, 22, 19, 23, 20, 16, 13, 17, 14, 10, 11};

constexpr auto q154 = [] {
    auto m = multiplexed("kMOD-Q154", 0x752B);
    m.inputPins = q154Pins;
    m.channels.analogInput = moduleChannels<run(u"ai0-ai15", in::differential)>;
    m.channels.internalInput =
        internalInputs<run(u"_cjtemp0-_cjtemp2", in::coldJunction), run(u"_aignd_vs_aignd", in::internalReferenced)>;
    m.ai->channelStatuses = {attributes::aiStatus11Channels, attributes::aiStatus12Channels};
    m.ai->mostScansPerSecond = 100;
    m.ai->leadOffsetSwitch = true;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-2.5, 2.5};
    m.ai->ranges = rangeList<placeholder::q152Range>;
    m.ai->autoZeroCount = placeholder::oneAutoZeroChannel;
    placeholder::moveNegativeTerminals(*m.ai);
    setConvertTicks(*m.ai, 58800);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = {"kvQ154talsa2firmware", "kvQ154talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

inline constexpr auto excitation1mA = placeholder::onlyCurrent(excitations::amperes(0.001));

constexpr auto q156 = [] {
    auto m = multiplexed("kMOD-Q156", 0x77D8);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::differentialResistance)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {0, 0.4};
    m.ai->ranges = rangeList<plusMinus(500, placeholder::ohms)>;
    m.ai->resistance = placeholder::fourWiresTo500Ohms;
    m.ai->excitation = &excitation1mA;
    setConvertTicks(*m.ai, 200000);
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 4}, m.ai->leastConvertTicks.oneChannel);
    m.module.firmware = {"kvQ156talsa2firmware", "kvQ156talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q157 = [] {
    auto m = sisterOf(q156, "kMOD-Q157", 0x72C9);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::referencedResistance)>;
    m.ai->resistance = placeholder::threeOrFourWiresTo500Ohms;
    m.ai->inPlaceOfDifferential = values::terminalConfiguration::referencedSingleEnded;
    m.module.firmware = {"kvQ157talsa2firmware", "kvQ157talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q161 = [] {
    auto m = multiplexed("kMOD-Q161", 0x715F);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::referenced)>;
    m.ai->resolution = 12;
    m.ai->inputLimits = {-60, 60};
    m.ai->ranges = rangeList<plusMinus(60, volts)>;
    setConvertTicks(*m.ai, 100);
    m.module.firmware = placeholder::firmwareOfQ157;
    placeholder::addDSubVariant(m);
    return m;
}();

inline constexpr auto excitation100uA = placeholder::onlyCurrent(excitations::amperes(0.0001));

constexpr auto q166 = [] {
    auto m = sisterOf(q156, "kMOD-Q166", 0x77D9);
    m.ai->ranges = rangeList<plusMinus(5000, placeholder::ohms)>;
    m.ai->resistance = placeholder::fourWiresTo5000Ohms;
    m.ai->excitation = &excitation100uA;
    m.module.firmware = placeholder::firmwareOfQ157;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q101 = [] {
    auto m = multiplexed("bdFPX-Q101", 0x7A47);
    m.channels.analogInput =
        moduleChannels<run(u"ai0-ai7", in::differentialOrReferenced), run(u"ai8-ai15", in::referenced)>;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts), plusMinus(5, volts), plusMinus(2, volts), plusMinus(1, volts)>;
    setConvertTicks(*m.ai, 343);
    m.module.firmware = placeholder::firmwareOfQ142;
    m.connectorName = "bdFPX Connector0";
    return m;
}();

constexpr auto q237 = [] {
    auto m = sisterOf(placeholder::sameDesignAs(q145), "KTS-Q237", 0x7AD5);
    m.module.firmware = placeholder::firmwareOfQ157;
    return m;
}();

}
