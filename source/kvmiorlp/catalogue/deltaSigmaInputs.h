// Analog-input modules whose converters run freely on an oversample clock.
#pragma once

#include "kvmiorlp/catalogue/modules.h"

namespace nKVMRX100::catalogue
{

// Tells by what the converter divides its timebase in all. This starts the oversampling anew, so whatever else is known
// of it has to be set afterwards.
constexpr void setTotalDivisors(tModuleAICaps& ai, uint32_t smallest, uint32_t largest)
{
    ai.oversample = {.smallestDivisor = smallest, .largestDivisor = largest};
    // The factor is worked out from the record that was just assigned, so the divisors have to be
    // in place before the mode is added.
    placeholder::addOversampleMode(*ai.oversample, placeholder::oversampleFactor(*ai.oversample));
}

// The common start of the drafts below, apart from q173 and those copied with sisterOf. Each draft
// overrides only what differs. With the default divisors, a timebase of 12.8 MHz is divided down
// to between 50 kHz (256) and about 1.6 kHz (7936); 13.1072 MHz gives 51.2 kHz at the top.
constexpr tModuleDraft deltaSigma(const char* name, uint32_t productID, const tTimebaseCaps& timebase)
{
    tModuleDraft m = inputModule(name, productID, timebase);
    m.ai->resolution = 24;
    m.ai->leastConvertTicks = placeholder::deltaSigmaConvertTicks;
    setTotalDivisors(*m.ai, 256, 7936);
    m.module.functionType = placeholder::functionType::deltaSigmaInput;
    return m;
}

// The digital filters of Q186. Q143 has only the first.
inline constexpr tFilterCaps decimatingFilters[] = {
    {.response = 16152, .order = 1, .divisors = placeholder::filterDivisors},
    {.response = 16076, .order = placeholder::secondFilterOrder, .divisors = placeholder::filterDivisors}};

constexpr auto q143 = [] {
    auto m = deltaSigma("kMOD-Q143", 0x788D, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai15", in::differential)>;
    m.ai->inputLimits = {-10.5801, 10.5801};
    // The nominal range ends at 10 V, while the limits above reach on to 10.5801 V. The two are
    // separate fields and needn't agree.
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    placeholder::moveNegativeTerminals(*m.ai);
    // Replaces the divisors from deltaSigma: 12.8 MHz / 1280 is 10 kHz, and 12.8 MHz / 1310720 is
    // about 9.8 Hz.
    setTotalDivisors(*m.ai, 1280, 1310720);
    // This is a view of the shared array and not a copy, so a change to its first entry reaches
    // Q186 and Q187 as well.
    m.ai->filters = std::span(decimatingFilters).first(1);
    m.module.firmware = {"kvQ143talsa2firmware", "kvQ143talsa3firmware"};
    m.calibration->managerClass = placeholder::filteringModuleCalibrationManager;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q158 = [] {
    auto m = deltaSigma("kMOD-Q158", 0x777A, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai1", in::q158Universal)>;
    m.ai->accessoryPerChannel = true;
    m.ai->channelStatuses = {attributes::aiStatus2Channels, attributes::aiStatus4Channels};
    m.ai->inputLimits = {-60, 60};
    m.ai->ranges = placeholder::q158Ranges;
    m.ai->rangeRules = placeholder::q158RangeRules;
    setShunt(*m.ai, 3);
    m.ai->bridge = placeholder::q158Bridge;
    m.ai->excitation = &placeholder::excitationTo12V;
    m.module.firmware = {"kvQ158talsa2firmware", "kvQ158talsa3firmware"};
    m.product.tedsCaps = &placeholder::teds;
    return m;
}();

// The end of the name has an effect: completed looks for "(DSUB)" there and then takes the
// connector from dSubPinout instead of pinout. Renaming this product could therefore change its
// pins.
constexpr auto q158DSub = sisterOf(q158, "kMOD-Q158 (DSUB)", 0x7779);

constexpr auto q165 = [] {
    auto m = deltaSigma("kMOD-Q165", 0x7388, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai2", in::differential)>;
    m.ai->inputLimits = {-425, 425};
    m.ai->ranges = rangeList<plusMinus(425, volts)>;
    m.module.firmware = placeholder::firmwareOfQ158;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q167 = [] {
    auto m = deltaSigma("kMOD-Q167", 0x7420, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::q167Current)>;
    // The limits are volts and the range is amperes. They are the same number here only because
    // the shunt is 1; see q187 for a case where they differ.
    m.ai->inputLimits = {-5, 5};
    m.ai->ranges = rangeList<plusMinus(5, placeholder::amperes)>;
    setShunt(*m.ai, 1);
    m.module.firmware = placeholder::firmwareOfQ158;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q169 = [] {
    auto m = deltaSigma("kMOD-Q169", 0x72FA, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::differential)>;
    m.ai->inputLimits = {-60, 60};
    m.ai->ranges = rangeList<plusMinus(60, volts)>;
    m.module.firmware = placeholder::firmwareOfQ158;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q170 = [] {
    auto m = deltaSigma("kMOD-Q170", 0x77CE, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai2", in::soundAndVibration)>;
    m.ai->inputLimits = {-30, 30};
    m.ai->ranges = rangeList<plusMinus(30, volts)>;
    m.ai->excitation = &placeholder::noneOr2mA;
    m.ai->channelOption = 1;
    m.ai->channelStatuses = placeholder::soundStatuses;
    setTotalDivisors(*m.ai, 1024, 13312);
    // Has to stay after setTotalDivisors, since that call replaces the whole oversample record and
    // would discard any settling stored there.
    placeholder::settleForFixedDelay(*m.ai);
    placeholder::limitByRate(*m.ai);
    m.module.firmware = placeholder::firmwareOfQ158;
    m.product.tedsCaps = &placeholder::teds;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q171 = [] {
    auto m = deltaSigma("kMOD-Q171", 0x7931, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::soundAndVibration)>;
    m.ai->inputLimits = {-5.12305, 5.12305};
    m.ai->ranges = rangeList<plusMinus(5, volts)>;
    m.ai->excitation = &placeholder::noneOr2mA;
    m.ai->channelOption = 1;
    m.ai->channelStatuses = placeholder::soundStatuses;
    // Only the largest divisor differs from the default. It takes the lowest rate from about 1.65
    // kHz (13.1072 MHz / 7936) down to about 267 Hz (13.1072 MHz / 49152).
    setTotalDivisors(*m.ai, 256, 49152);
    m.module.firmware = {"kvQ171talsa2firmware", "kvQ171talsa3firmware"};
    m.product.tedsCaps = &placeholder::teds;
    placeholder::addDSubVariant(m);
    return m;
}();

constexpr auto q172 = [] {
    auto m = sisterOf(q170, "kMOD-Q172", 0x7559);
    // Lowering the smallest divisor from the 1024 of Q170 to 128 raises the highest rate from 12.8
    // kHz to 102.4 kHz. It also drops the oversample record that was copied from q170, which is
    // why settleForFixedDelay is called again below.
    setTotalDivisors(*m.ai, 128, 13312);
    placeholder::settleForFixedDelay(*m.ai);
    m.module.firmware = {"kvQ172talsa2firmware", "kvQ172talsa3firmware"};
    placeholder::addDSubVariant(m);
    return m;
}();

// Sets no divisors of its own, so the 256 to 7936 from deltaSigma hold.
constexpr auto q174 = [] {
    auto m = deltaSigma("kMOD-Q174", 0x7263, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::soundAndVibration)>;
    m.ai->inputLimits = {-5, 5};
    m.ai->ranges = rangeList<plusMinus(5, volts)>;
    m.ai->excitation = &placeholder::noneOr2mA;
    m.module.firmware = {"kvQ174talsa2firmware", "kvQ174talsa3firmware"};
    m.product.tedsCaps = &placeholder::teds;
    return m;
}();

constexpr auto q175 = [] {
    auto m = deltaSigma("kMOD-Q175", 0x7381, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::q175Bridge)>;
    // The limits are volts, while the range is a ratio to the excitation. One follows from the
    // other: 0.0294 V/V * 2 V = 0.0588 V. Change the range or the excitation, and the limits have
    // to change with it.
    m.ai->inputLimits = {-0.0588, 0.0588};
    m.ai->ranges = rangeList<plusMinus(0.0294, placeholder::voltsPerVolt)>;
    m.ai->bridge = placeholder::q175Bridge;
    m.ai->excitation = &placeholder::excitation2V;
    setTotalDivisors(*m.ai, 1280, 16128);
    m.module.firmware = placeholder::firmwareOfQ174;
    m.product.tedsCaps = &placeholder::teds;
    return m;
}();

constexpr auto q176 = [] {
    auto m = sisterOf(q175, "kMOD-Q176", 0x7382);
    // The range of q175 is kept, but the higher excitation moves the limits: 0.0294 V/V * 3.3 V =
    // 0.09702 V.
    m.ai->inputLimits = {-0.09702, 0.09702};
    m.ai->excitation = &placeholder::excitation3V3;
    m.module.firmware = {"kvQ176talsa2firmware", "kvQ176talsa3firmware"};
    return m;
}();

// In place of its inputs, this module can measure its own ground.
inline constexpr tInputSource q177Sources[] = {placeholder::externalChannel,
                                               {u"_aignd_vs_aignd", placeholder::secondSourceChannel}};

constexpr auto q177 = [] {
    auto m = deltaSigma("kMOD-Q177", 0x7285, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::q177Bridge)>;
    m.connectorName = "KV-Q177";
    // Again range times excitation: 0.025 V/V * 2.5 V = 0.0625 V.
    m.ai->inputLimits = {-0.0625, 0.0625};
    m.ai->ranges = rangeList<plusMinus(0.025, placeholder::voltsPerVolt)>;
    m.ai->bridge = placeholder::q177Bridge;
    m.ai->excitation = &placeholder::excitation2V5;
    m.ai->inputSources = q177Sources;
    m.module.firmware = {"kvQ177talsa2firmware", "kvQ177talsa3firmware"};
    return m;
}();

constexpr auto q178 = [] {
    auto m = deltaSigma("kMOD-Q178", 0x7751, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::differential)>;
    m.ai->inputLimits = {-0.5, 0.5};
    m.ai->ranges = rangeList<plusMinus(0.5, volts)>;
    m.module.firmware = placeholder::firmwareOfQ177;
    return m;
}();

constexpr auto q179 = [] {
    auto m = deltaSigma("kMOD-Q179", 0x72CB, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::differential)>;
    // Writes into the oversample record that deltaSigma has already made. If this draft ever gets
    // divisors of its own, set them before this line, or the value is lost.
    m.ai->oversample->settlingAtSmallestDivisor = placeholder::q179SettlingAtSmallestDivisor;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    m.module.firmware = placeholder::firmwareOfQ177;
    return m;
}();

constexpr auto q180 = [] {
    auto m = deltaSigma("kMOD-Q180", 0x7749, timebase12M8Hz);
    // The order of the runs matters. After ai0 to ai2, the neutral channel has index 3, which is
    // the number given to nonReferencedTo. completed takes the channel count from the size of this
    // table, so the neutral is counted too.
    m.channels.analogInput = moduleChannels<run(u"ai0-ai2", placeholder::nonReferencedTo<in::nonReferenced, 3>),
                                            run(u"neutral", in::referenced)>;
    m.ai->inputLimits = {-500, 500};
    m.ai->ranges = rangeList<plusMinus(500, volts)>;
    m.module.firmware = placeholder::firmwareOfQ177;
    m.calibration->managerClass = "nKVMRX100::tQ180_Q181CalibrationManager";
    return m;
}();

// Channels, firmware and calibration manager come from q180 with the copy, so a change there
// applies here too. Only the voltages differ.
constexpr auto q181 = [] {
    auto m = sisterOf(q180, "kMOD-Q181", 0x770F);
    m.ai->inputLimits = {-997.5, 997.5};
    m.ai->ranges = rangeList<plusMinus(997.5, volts)>;
    return m;
}();

constexpr auto q182 = [] {
    auto m = deltaSigma("kMOD-Q182", 0x77F6, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai2", in::alternatingCurrent)>;
    m.ai->inputLimits = {-31.25, 31.25};
    m.ai->ranges = rangeList<plusMinus(31.25, placeholder::amperes)>;
    setShunt(*m.ai, 1);
    m.module.firmware = placeholder::firmwareOfQ177;
    return m;
}();

constexpr auto q183 = [] {
    auto m = sisterOf(q182, "kMOD-Q183", 0x77E7);
    m.ai->inputLimits = {-147, 147};
    m.ai->ranges = rangeList<plusMinus(147, placeholder::amperes)>;
    // The value is the same as in q182, but the call is repeated after the limits and the range
    // were replaced. The other drafts with a shunt also set it after both.
    setShunt(*m.ai, 1);
    return m;
}();

// The ID given here is a special value, because this module is sold by its connector. The ID of
// the product itself goes to the variant at the end.
constexpr auto q184 = [] {
    auto m = deltaSigma("kMOD-Q184", specialValue::variantProductID, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai1", in::soundAndVibration)>;
    m.ai->inputLimits = {-5.10779, 5.10779};
    m.ai->ranges = rangeList<plusMinus(5, volts)>;
    m.ai->excitation = &placeholder::noneOr2mA;
    setTotalDivisors(*m.ai, 128, 49152);
    m.module.firmware = placeholder::firmwareOfQ177;
    m.product.tedsCaps = &placeholder::teds;
    // sellVariant changes the variant that was added last, so there has to be one by now, although
    // this draft adds none itself. It becomes "kMOD-Q184 (BNC)" with the ID 0x77EC.
    sellVariant(m, "BNC", 0x77EC);
    return m;
}();

constexpr auto q185 = [] {
    auto m = deltaSigma("kMOD-Q185", specialValue::variantProductID, timebase13M1072Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai1", in::differentialACOrDC)>;
    m.ai->inputLimits = {-4.32507, 4.32507};
    m.ai->ranges = rangeList<plusMinus(4.325, volts)>;
    setTotalDivisors(*m.ai, 128, 49152);
    m.module.firmware = {"kvQ185talsa2firmware", "kvQ185talsa3firmware"};
    sellVariant(m, "Mini XLR", 0x77EB);
    return m;
}();

constexpr auto q186 = [] {
    auto m = deltaSigma("kMOD-Q186", 0x79C9, timebase12M8Hz);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::differential)>;
    m.ai->inputLimits = {-10.5801, 10.5801};
    // Unlike in q143, which has the same limits, the range here is as wide as the limits.
    m.ai->ranges = rangeList<plusMinus(10.5801, volts)>;
    setTotalDivisors(*m.ai, 256, 1310720);
    m.ai->filters = decimatingFilters;
    m.module.firmware = {"kvQ186talsa2firmware", "kvQ186talsa3firmware"};
    m.calibration->managerClass = placeholder::filteringModuleCalibrationManager;
    return m;
}();

// Takes the divisors, both filters and the calibration manager from q186. The inputs measure
// current instead of voltage, so the channels, limits and range are all replaced.
constexpr auto q187 = [] {
    auto m = sisterOf(q186, "kMOD-Q187", 0x79C5);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai7", in::q187Current)>;
    m.ai->inputLimits = {-1.60575, 1.60575};
    m.ai->ranges = rangeList<plusMinus(0.0219364, placeholder::amperes)>;
    // The shunt links the two numbers above: 0.0219364 A * 73.2 ohms is about 1.60574 V, which the
    // limits round up to 1.60575. Keep the three in step.
    setShunt(*m.ai, 73.2);
    m.ai->channelStatuses = placeholder::thresholdStatuses;
    m.ai->thresholdBits = placeholder::q187ThresholdBits;
    m.ai->thresholdDefault = placeholder::q187UpperThreshold;
    m.ai->channelOption = 1;
    m.module.firmware = {"kvQ187talsa2firmware", "kvQ187talsa3firmware"};
    return m;
}();

inline constexpr const char16_t* q227ClockNames[] = {u"Onboard Clock"};
// The converters of Q227 run on 20 MHz, and need a reference clock of 12.8 MHz.
inline constexpr tTimebaseCaps q227Timebase{.baseRate = 20e6,
                                            .secondRate = 20e6,
                                            .deltaSigma = true,
                                            .singleReference = true,
                                            .referenceClockRate = clockRate::timebase12M8Hz,
                                            .referenceClockNames = q227ClockNames};
inline constexpr tFilterCaps q227Filter{
    .response = 16153, .order = 6, .frequencies = placeholder::q227FilterFrequencies};
// The 14 bits are the same as the resolution that q227 sets for its samples.
inline constexpr tAnalogTriggerCaps sampleCompareTrigger{.codeBits = 14,
                                                         .maximumHysteresis = 5,
                                                         .defaultHysteresisFraction = 0.025,
                                                         .multiEdge = true,
                                                         .sampleCompare = true,
                                                         .signalModifier = 1};

constexpr auto q227 = [] {
    // completed derives the sample rates from the secondRate of this timebase. The divisors below
    // therefore divide 20 MHz and not the 12.8 MHz of the reference clock: 1 leaves 20 MHz, and
    // 65536 gives about 305 Hz.
    auto m = deltaSigma("kMOD-Q227", 0x78A0, q227Timebase);
    m.channels.analogInput = moduleChannels<run(u"ai0-ai3", in::referenced)>;
    m.ai->channelStatuses = {attributes::aiStatus3Channels};
    // Overrides the 24 bits that deltaSigma has set.
    m.ai->resolution = 14;
    m.ai->inputLimits = {-10, 10};
    m.ai->ranges = rangeList<plusMinus(10, volts)>;
    setTotalDivisors(*m.ai, 1, 65536);
    // Reads the smallest divisor back from the oversample record, so it has to come after
    // setTotalDivisors. Called earlier, it would get the default of 256 instead of 1.
    setTimingModes(m, 4, {5, 4}, m.ai->oversample->smallestDivisor);
    placeholder::addSlowerMode(*m.ai, q227Timebase.baseRate);
    // Writes through timingModes, so it has to follow the calls above that set the modes up.
    m.ai->timingModes->filterFollowsMode = true;
    // A span over a single object. It refers to q227Filter, which therefore has to be a constant
    // at namespace scope and not a local of this lambda.
    m.ai->filters = {&q227Filter, 1};
    m.ai->analogTrigger = &sampleCompareTrigger;
    m.ai->timerLimits = &placeholder::q227TimerLimits;
    m.ai->channelTicks = placeholder::q227ChannelTicks;
    m.ai->idleTiming = &placeholder::q227IdleTiming;
    m.module.hsi = placeholder::highSpeedLink;
    m.module.timebaseExport = placeholder::q227TimebaseExport;
    m.module.firmware = {"kvQ227talsa2firmware", "kvQ227talsa3firmware"};
    return m;
}();

// This module is known only well enough to be recognised and refused.
constexpr auto q173 = [] {
    // Starts from analogModule and not from deltaSigma, so no resolution, divisors or ranges are
    // claimed here. describeModule still gives the product its module record, with the function
    // type and the firmware.
    auto m = analogModule("kMOD-Q173", 0x71E7);
    m.product.unsupported = true;
    m.product.busCaps = nullptr;
    // With this pointer null, the draft must not get an oversample record: completed would then
    // read secondRate through it.
    m.product.timebaseCaps = nullptr;
    m.module.functionType = placeholder::functionType::deltaSigmaInput;
    m.module.firmware = {"kvQ173talsa2firmware", "kvQ173talsa3firmware"};
    return m;
}();

}
