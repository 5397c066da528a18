// Analog-input modules that convert all channels at once, on the sample clock.
#pragma once

#include "kvmiorlp/catalogue/modules.h"

namespace nKVMRX100::catalogue
{

constexpr tModuleDraft simultaneous(const char* name, uint32_t productID)
{
    tModuleDraft m = inputModule(name, productID);
    m.module.functionType = moduleFunction::simultaneousInput;
    placeholder::makeSimultaneous(m);
    return m;
}

// The pins of the inputs as the terminal blocks label them, for each the positive and the negative one.
inline constexpr int32_t q152Pins[] = {45, 42, 36, 33, 20, 17, 12, 9, 47, 44, 38, 35, 29, 26, 27, 24};

constexpr auto q152 = [] {
    auto m = simultaneous("kMOD-Q152", 0x77AB);
    m.inputPins = q152Pins;
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::differential)>;
    m.channels.internalInput = internalInputs<run(u"_cjtemp0-_cjtemp1", in::coldJunction)>;
    m.ai->channelStatuses = placeholder::thermocoupleStatuses;
    m.ai->alwaysEmptyStatus = placeholder::q152AlwaysEmptyStatus;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-2.5, 2.5};
    m.ai->ranges = rangeList<placeholder::q152Range>;
    m.ai->inputSources = {};
    m.ai->autoZeroCount = placeholder::oneAutoZeroChannel;
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 3, 2, 4}, placeholder::fastestSimultaneousMode);
    placeholder::setTimerDivisors(*m.ai, {80000000, 16000000, 16000000, 842105});
    m.module.firmware = {"kvQ152talsa2firmware", "kvQ152talsa3firmware"};
    m.calibration->managerClass = "nKVMRX100::tQ152CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q155 = [] {
    auto m = simultaneous("kMOD-Q155", 0x71B1);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::differential)>;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    m.ai->conversionDelay = placeholder::q155ConversionDelay;
    m.module.firmware = {"kvQ155talsa2firmware", "kvQ155talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q159 = [] {
    auto m = simultaneous("kMOD-Q159", 0x72CA);
    m.channels.analogInput = moduleChannels<run(u"ai0", in::q159Universal0), run(u"ai1", in::q159Universal1),
                                            run(u"ai2", in::q159Universal2), run(u"ai3", in::q159Universal3)>;
    m.channels.internalInput = internalInputs<run(u"_cjtemp0-_cjtemp3", in::q159ColdJunction)>;
    m.ai->universal = true;
    m.ai->channelStatuses = {attributes::aiStatus5Channels};
    m.ai->resolution = 24;
    m.ai->inputLimits = {-60, 60};
    m.ai->ranges = placeholder::q159Ranges;
    m.ai->rangeRules = placeholder::q159RangeRules;
    m.product.eepromCaps = &largeEEPROM;
    setShunt(*m.ai, 20);
    m.ai->resistance = placeholder::q159Resistance;
    m.ai->bridge = placeholder::q159Bridge;
    m.ai->excitation = &placeholder::excitationTo10VOr500uA;
    m.ai->channelOption = 1;
    m.ai->autoZeroCount = placeholder::oneAutoZeroChannel;
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 3, 2, 4}, placeholder::fastestSimultaneousMode);
    m.module.firmware = {"kvQ159talsa2firmware", "kvQ159talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q160 = [] {
    auto m = simultaneous("kMOD-Q160", 0x7606);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai15", in::differential)>;
    m.ai->chainedConverters = true;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10.47, volts)>;
    placeholder::moveNegativeTerminals(*m.ai);
    m.ai->channelTicks = placeholder::q160ChannelTicks;
    m.module.firmware = sameInControllers("kvQ160talsa2firmware");
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q162 = [] {
    auto m = simultaneous("kMOD-Q162", 0x7530);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::differential)>;
    m.ai->resolution = 16;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10.6, volts)>;
    m.module.firmware = placeholder::firmwareOfQ159;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q163 = [] {
    auto m = sisterOf(q162, "kMOD-Q163", 0x7531);
    m.module.firmware = sameInControllers("kvQ163talsa2firmware");
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q164 = [] {
    auto m = simultaneous("kMOD-Q164", 0x780F);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::differential)>;
    m.ai->resolution = 24;
    m.ai->inputLimits = {-10.549, 10.549};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    m.ai->inputSources = {};
    m.ai->isSlow = true;
    setTimingModes(m, 5, {5, 6, 4, 7}, placeholder::fastestSimultaneousMode);
    placeholder::setTimerToModes(*m.ai);
    m.module.firmware = {"kvQ164_Q168talsa2firmware", "kvQ164_Q168talsa3firmware"};
    m.calibration->managerClass = "nKVMRX100::tQ164_Q168CalibrationManager";
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q168 = [] {
    auto m = sisterOf(q164, "kMOD-Q168", 0x7810);
    m.ai->inputLimits = {-63.7759, 63.7759};
    m.ai->ranges = rangeList<plusMinus(60, volts)>;
    placeholder::addDSubVariant(m);
    return m;
}();

inline constexpr tPowerCaps q241Power{
    .fractionBits = placeholder::powerFractionBits, .scales = placeholder::powerScales, .setpoints = {0, 3}};

constexpr auto q241 = [] {
    auto m = simultaneous("KTS-Q241", 0x7ACF);
    m.channels.analogInput = moduleChannels<run(u"power", in::power)>;
    m.ai->resolution = 64;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    m.module.firmware = sameInControllers("ktsQ241talsa2firmware");
    m.product.powerCaps = &q241Power;
    placeholder::makePowerModule(m);
    return m;
}();

}
