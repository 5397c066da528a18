// Every analog-input product, from channel names to samples.
#include "analogSignals.h"
#include "fixtures/everyProduct.h"
#include "fixtures/tasks.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/tModuleAICaps.h"

#include <cmath>

using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

// What a channel needs besides its usage type to reach some of the ranges.
struct tWiring
{
    uint32_t accessory = 0;
    int32_t bridge = 0;
};

struct tMeasurement
{
    const tChannelCaps& channel;
    uint8_t usage;
    const tKFPXScaledRange& range;
    tWiring wiring;
};

// The first that the module has for a resistance or a bridge. Null when it isn't needed.
const tExcitationCapsEntry* excitationFor(const tMeasurement& measurement, const tModuleAICaps& ai)
{
    // The unit of the high end stands for the kind of signal. Volts and amperes are measured as
    // they come, so just the remaining units, such as ohms, go on to look for an excitation.
    const int16_t unit = measurement.range.high.unit;
    if (!ai.excitation || unit == rangeUnit::volts || unit == rangeUnit::amperes) return nullptr;
    // A bridge is looked up with a voltage and the rest with a current, and only an entry with a
    // fixed value will do. Null means either that no excitation is needed or that the module has
    // none that fits; the callers treat both alike.
    const int16_t wanted = usageTypeLists::bridge.contains(measurement.usage) ? rangeUnit::volts : rangeUnit::amperes;
    for (const tExcitationCapsEntry* entry : ai.excitation->supported)
        if (entry->kind == excitationKind::fixedValue && entry->value.unit == wanted) return entry;
    return nullptr;
}

// A task delivers the volts at the converter: a current has gone through the shunt, and a resistance or a bridge is
// excited.
double voltsOf(double signal, const tMeasurement& measurement, const tModuleAICaps& ai)
{
    constexpr double completionOhms = 350;
    const int16_t unit = measurement.range.high.unit;
    // Currents leave here, before any excitation is looked up. Only a range in amperes leads to
    // currentMeasurement.
    if (unit == rangeUnit::amperes) return signal * ai.currentMeasurement->shuntResistance;
    const tExcitationCapsEntry* excitation = excitationFor(measurement, ai);
    if (!excitation) return signal;
    // A resistance excited with volts is one arm of a divider with 350 ohms, measured against the
    // midpoint. 350 ohms give 350 / 700 - 0.5 = 0 and 0 ohms give 0.5, so the ratio falls as the
    // resistance rises. It is then multiplied by the excitation, like that of a bridge.
    if (unit == rangeUnit::ohms && excitation->value.unit == rangeUnit::volts)
        signal = completionOhms / (completionOhms + signal) - 0.5;
    return signal * valueToDouble(excitation->value);
}

void configure(tTestTask& task, const tMeasurement& measurement, const tModuleAICaps& ai)
{
    using namespace attributes;
    const double low = valueToDouble(measurement.range.low), high = valueToDouble(measurement.range.high);
    // The limits take in just the part from 55 % to 70 % of the range, for example 1 to 4 V of -10
    // to 10 V, so the range has to come from aiRangeLow and aiRangeHigh. They are in volts at the
    // converter, and std::minmax sorts them because a resistance in a divider turns their order
    // round.
    const auto [minimum, maximum] = std::minmax(
        {voltsOf(0.45 * low + 0.55 * high, measurement, ai), voltsOf(0.3 * low + 0.7 * high, measurement, ai)});
    task.set(aiRangeLow, low).set(aiRangeHigh, high).range(minimum, maximum);
    if (measurement.wiring.bridge != 0) task.set(bridgeConfiguration, measurement.wiring.bridge);
    if (measurement.wiring.accessory != 0) task.set(currentShuntLocation, values::currentShuntLocation::internal);
    // The same lookup as in voltsOf(), so the task is told of the very excitation that the
    // expected volts are worked out with.
    if (const tExcitationCapsEntry* excitation = excitationFor(measurement, ai))
        task.set(excitationSource, values::excitationSource::internal)
            .set(excitationVoltageOrCurrent, excitation->value.unit == rangeUnit::volts ? values::usageTypeAI::voltage
                                                                                        : values::usageTypeAI::current)
            .set(excitationValue, valueToDouble(excitation->value));
}

// False when the module doesn't offer the combination.
bool readsBack(const std::string& name, const tMeasurement& measurement)
{
    tTestBench bench{name};
    tDevice& module = bench.device("mod1");
    const tModuleAICaps& ai = *productOf(module)->aiCaps.module;
    if (measurement.wiring.accessory != 0)
        addAccessory(bench, module, measurement.wiring.accessory, static_cast<uint32_t>(measurement.channel.index));

    const double low = valueToDouble(measurement.range.low), high = valueToDouble(measurement.range.high);
    const std::u16string channel = u"mod1/" + std::u16string(measurement.channel.name);
    tTestTask task(channel.c_str(), {.usage = measurementTypes[measurement.usage].usageType});
    configure(task.clock(ai.mostScansPerSecond == 0 ? 400 : ai.mostScansPerSecond, 5), measurement, ai);
    // A combination is turned down in one of two ways: verifying fails, or the task ends up with
    // another range than the one asked for. Either way nothing was measured, and the caller tries
    // the next.
    if (task.verify().takeStatus().isError()) return false;
    if (task.get<double>(attributes::aiRangeHigh) != high || task.get<double>(attributes::aiRangeLow) != low)
        return false;

    // From near one end of the range to near the other.
    const double rate = task.get<double>(attributes::sampleClockRate);
    // Scan 0 lies at 1.23 % of the range and scan 4 at 0.0123 + 4 * 0.2437 = 98.71 %, so the five
    // scans stay inside it.
    const auto signalAt = [=](double scan) { return low + (high - low) * (0.0123 + 0.2437 * scan); };
    // Rounding to the nearest scan keeps the signal still for half a period on either side of each
    // sample. The rate has to be the one read back above, since the steps would drift away from
    // the samples if it had been coerced.
    setSignal(module, nameOf(measurement.channel),
              [=](double seconds) { return signalAt(std::round(seconds * rate)); });
    const tSamples samples = task.read(5);
    EXPECT_EQ(samples.at(0).size(), 5u);
    const double code = (high - low) / std::exp2(ai.resolution);
    for (size_t scan = 0; scan < samples[0].size(); ++scan)
    {
        const double expected = voltsOf(signalAt(scan), measurement, ai);
        // The tolerance is what one code more of the signal makes in volts at this very point,
        // because the divider's slope differs from point to point.
        EXPECT_NEAR(samples[0][scan], expected, std::abs(voltsOf(signalAt(scan) + code, measurement, ai) - expected));
    }
    return true;
}

std::vector<tWiring> wiringsFor(const tModuleAICaps& ai, uint8_t usage)
{
    namespace bridge = values::bridgeConfiguration;
    // Each element is one more run of readsBack(): a bridge is tried in three configurations, a
    // current both bare and with the accessory, and anything else just once with the defaults.
    if (ai.bridge && usageTypeLists::bridge.contains(usage))
        return {{.bridge = bridge::fullBridge}, {.bridge = bridge::halfBridge}, {.bridge = bridge::quarterBridge}};
    if (ai.accessoryPerChannel && usage == usagePosition::current) return {{}, {.accessory = accessory::q229D}};
    return {{}};
}

// It stands still around each sample, so a module may take that a little later.
tAnalogSignal inSteps(tAnalogSignal signal, double rate)
{
    return [=](double seconds) { return signal(std::round(seconds * rate) / rate); };
}

using EveryInputModule = testing::TestWithParam<std::string>;
using EveryChassis = testing::TestWithParam<std::string>;

}

TEST_P(EveryInputModule, readsItsSignalToWithinOneCodeOnEachRangeAndUsageType)
{
    tStatus2 status;
    const tProductDescriptor& product = *findProductDescriptorByName(GetParam(), status);
    const tModuleAICaps& ai = *product.aiCaps.module;
    const tChannelList channels = product.channelCaps->analogInput;
    std::set<const tKFPXScaledRange*> rangesRead;
    for (const tChannelCaps* channel : {&channels.front(), &channels.back()})
    {
        // The first and the last channel stand for the rest. The first is skipped when it shares
        // its usage types with the last, which saves a second run of the same combinations.
        if (channel != &channels.back() && channel->usageTypeList == channels.back().usageTypeList) continue;
        for (const uint8_t usage : *channel->usageTypeList)
        {
            SCOPED_TRACE(nameOf(*channel) + ", usage type " + std::to_string(measurementTypes[usage].usageType));
            bool wasRead = false;
            // A range may well be refused for one usage type, so a single success is enough here.
            // The ranges that were read are gathered across usage types and channels, and the loop
            // at the end finds those that none of them reached.
            for (const tKFPXScaledRange& range : ai.ranges)
                for (const tWiring& wiring : wiringsFor(ai, usage))
                {
                    SCOPED_TRACE("up to " + std::to_string(valueToDouble(range.high)));
                    if (!readsBack(GetParam(), {*channel, usage, range, wiring})) continue;
                    wasRead = true;
                    rangesRead.insert(&range);
                }
            EXPECT_TRUE(wasRead) << "no range serves it";
        }
    }
    for (const tKFPXScaledRange& range : ai.ranges)
        EXPECT_TRUE(rangesRead.contains(&range)) << "nothing is measured up to " << valueToDouble(range.high);
}

INSTANTIATE_TEST_SUITE_P(, EveryInputModule,
                         testing::ValuesIn(productsThat([](auto& p) { return p.aiCaps.module && !p.powerCaps; })),
                         asTestName);

TEST(InternalChannels, readTheBoardsOwnVoltagesBesideTheUsersChannel)
{
    tTestBench bench{"kMOD-Q145", "kMOD-Q159"};
    setSignal(bench.device("mod2"), "ai1", constant(0.01));
    setSignal(bench.device("mod2"), "_cjtemp1", constant(0.11));
    tTestTask task(u"mod1/_calref_vs_aignd,mod1/_aignd_vs_aignd,mod1/_boardTempSensor_vs_aignd,mod2/_cjtemp1");
    task.add(u"mod2/ai1", {.usage = values::usageTypeAI::thermocouple}).range(-0.1, 0.1, u"mod2/ai1");
    const tSamples samples = task.read();
    const double expected[] = {5, 0, 0.73, 0.11, 0.01};
    for (size_t i = 0; i < std::size(expected); ++i) EXPECT_NEAR(samples.at(i).at(0), expected[i], 20.0 / 65536);
}

TEST(InternalChannels, theNeutralOfAThreePhaseModuleKeepsItsPlaceBehindThePhases)
{
    tTestBench bench{"kMOD-Q180"};
    setSignal(bench.device("mod1"), "neutral", constant(3));
    setSignal(bench.device("mod1"), "ai2", constant(230));
    // The neutral is named first here, so a mix-up with the phase would put 230 in its place.
    tTestTask task(u"mod1/neutral,mod1/ai2");
    const tSamples samples = task.clock(2000, 2).read();
    EXPECT_NEAR(samples.at(0).at(0), 3, 1e-4);
    EXPECT_NEAR(samples.at(1).at(0), 230, 1e-4);
}

TEST(PowerModule, readsItsVoltageAndItsCurrent)
{
    tTestBench bench{"KTS-Q241"};
    setSignal(bench.device("mod1"), "power", constant(4.5));
    setSignal(bench.device("mod1"), "powerCurrent", constant(-0.25));
    tTestTask task(u"mod1/power");
    EXPECT_EQ(task.clock(100, 2).read(2), (tSamples{{4.5, 4.5}}));

    // The two coefficients turn a code into amperes, offset first and then slope, so one slope is
    // one code of tolerance. The task is stopped before each change of the sample form.
    const auto amperes = task.stop().get<tVector<double>>(attributes::powerSecondReadbackScaling);
    task.task.setSampleForm(nKVEXL200::tSampleForm::currentCodes);
    EXPECT_NEAR(amperes[0] + amperes[1] * task.read().at(0).at(0), -0.25, amperes[1]);

    task.stop().task.setSampleForm(nKVEXL200::tSampleForm::currents);
    EXPECT_EQ(task.read(2), (tSamples{{-0.25, -0.25}}));
}

TEST_P(EveryChassis, readsAModuleOfEachFamilyInItsLastSlot)
{
    tStatus2 status;
    const uint32_t slots = findProductDescriptorByName(GetParam(), status)->chassisCaps->moduleSlots;
    // Each module comes with the width of its code in volts, for example 20 / 4096 = 4.9 mV for 12
    // bits.
    const std::pair<const char*, double> families[] = {{"kMOD-Q142", 20.0 / 4096},
                                                       {"kMOD-Q155", 20.0 / 65536},
                                                       {"kMOD-Q179", 20.0 / (1 << 24)},
                                                       {"kMOD-Q149", 20.8 / (1 << 24)},
                                                       {"kMOD-Q227", 20.0 / 16384}};
    for (const auto& [module, code] : families)
    {
        SCOPED_TRACE(module);
        // Entry 0 is the chassis, and empty names are empty slots. These aren't counted in the
        // device names, so the module in the last slot is still mod1.
        std::vector<std::string> products(slots + 1);
        products.front() = GetParam();
        products.back() = module;
        tTestBench bench(products);
        tTestTask task(u"mod1/ai1,mod1/ai0");
        // The rate is read before the signal is set, because inSteps() has to step at the rate
        // that the task really uses.
        const double rate = task.clock(200, 10).get<double>(attributes::sampleClockRate);
        const tAnalogSignal signal = sine(1, 8, 37);
        setSignal(bench.device("mod1"), "ai1", inSteps(signal, rate));
        setSignal(bench.device("mod1"), "ai0", constant(-3));
        const tSamples samples = task.read(10);
        ASSERT_EQ(task.status.code(), 0);
        for (size_t scan = 0; scan < 10; ++scan)
        {
            EXPECT_NEAR(samples[0][scan], signal(scan / rate), code);
            EXPECT_NEAR(samples[1][scan], -3, code);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryChassis, testing::ValuesIn(productsThat([](auto& p) { return p.aiCaps.chassis; })),
                         asTestName);

TEST(FullChassis, givesEachChannelOfEveryKindOfModuleItsOwnSignalAtTheCoercedRate)
{
    const std::vector<std::string> kinds{"kMOD-Q145", "kMOD-Q179", "kMOD-Q155", "kMOD-Q149",
                                         "kMOD-Q142", "kMOD-Q164", "kMOD-Q174", "kMOD-Q160"};
    for (const auto& [chassis, slots] : {std::pair("kMOD-Q123", 8u), {"kMOD-Q135", 14u}, {"kFPX-Q108", 8u}})
    {
        SCOPED_TRACE(chassis);
        std::vector<std::string> products{chassis};
        for (size_t slot = 0; slot < slots; ++slot) products.push_back(kinds[slot % kinds.size()]);
        tTestBench bench(products);

        // Neither in the order of the slots nor in that of the channels, and an odd number from each module.
        constexpr double rate = 13.1072e6 / 256 / 25;
        tTestTask task;
        std::vector<std::pair<tAnalogSignal, double>> expected;
        for (const char* channel : {"ai2", "ai0", "ai3"})
            for (size_t slot = slots; slot > 0; --slot)
            {
                tDevice& module = bench.device("mod" + std::to_string(slot));
                const tModuleAICaps& ai = *productOf(module)->aiCaps.module;
                // The count so far is this channel's place in the task. It goes into the sine, so
                // no two channels share a signal and a sample that lands in the wrong place shows
                // up.
                const double place = static_cast<double>(expected.size());
                expected.emplace_back(sine(place / 20 - 1, 3, 20 + place),
                                      2 * valueToDouble(ai.ranges[0].high) / std::exp2(ai.resolution));
                setSignal(module, channel, inSteps(expected.back().first, rate));
                task.add(wide(module.name + "/" + channel).c_str());
            }
        // 2000 is asked for, and 13.1072e6 / 256 / 25 = 2048 is what the task must settle on.
        const tSamples samples = task.clock(2000, 50).read(50);
        ASSERT_EQ(task.status.code(), 0) << descriptionText(task.status);
        EXPECT_DOUBLE_EQ(task.get<double>(attributes::sampleClockRate), rate);
        for (size_t channel = 0; channel < expected.size(); ++channel)
            for (size_t scan = 0; scan < 50; ++scan)
                ASSERT_NEAR(samples[channel][scan], expected[channel].first(scan / rate), expected[channel].second)
                    << "channel " << channel << ", scan " << scan;
    }
}

TEST(FullChassis, startsItsSecondSegmentOnAWordWhenSamplesAreShort)
{
    tTestBench bench{"kMOD-Q135", "kMOD-Q142", "", "", "", "", "", "", "kMOD-Q155"};
    setSignal(bench.device("mod1"), "ai0", constant(2.5));
    setSignal(bench.device("mod2"), "ai0", constant(-5));
    for (const bool isClocked : {false, true})
    {
        tTestTask task(u"mod2/ai0,mod1/ai0");
        if (isClocked) task.clock(1000, 2);
        const tSamples samples = task.read();
        EXPECT_NEAR(samples.at(0).at(0), -5, 1e-6);
        EXPECT_NEAR(samples.at(1).at(0), 2.5, 1e-6);
    }
}
