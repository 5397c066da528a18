// What a verification makes of a channel's settings, on the real products.
#include "channelCases.h"
#include "fixtures/tUserScale.h"

#include <set>

using namespace channelCases;

namespace
{

// The hardware of one row. It is an aggregate with defaults behind the module, so a row may be as
// short as {"kMOD-Q145"} and then means that module with ai0 and no accessory.
struct tBench
{
    const char* module;
    const char16_t* channels = u"mod1/ai0";
    // Zero stands for none, and withTask then skips addAccessory.
    uint32_t accessory = 0;
};

// Delta-sigma modules need a clock, and the others take one.
template <class Check> void withTask(const tBench& wanted, const tSettings& settings, Check check)
{
    // The bench is declared before the task, so the hardware is there when the task names its
    // channels and, as locals are destroyed in reverse order, outlives it. The accessory is put on
    // before the task is made, too.
    tTestBench bench{wanted.module};
    if (wanted.accessory != 0) addAccessory(bench, bench.device("mod1"), wanted.accessory);
    tTestTask task(wanted.channels);
    // The string_view makes this a comparison of text, where two plain pointers would be compared
    // by address. The rows about cutoffs count on the rate chosen here: half of 10000 is the 5000
    // they expect by default.
    const bool isFast =
        wanted.module == std::string_view("kMOD-Q186") || wanted.module == std::string_view("kMOD-Q227");
    // Settings are applied but not verified here, so that a check can first see whether setting
    // them went through.
    setAll(task.clock(isFast ? 10000 : 1, 10), settings);
    check(task);
}

// As a channel list, two opens both channels in one task, while first and second pick out one of
// them. A setting with onFirst or onSecond is meant for that channel alone.
constexpr char16_t two[] = u"mod1/ai0:1", first[] = u"mod1/ai0", second[] = u"mod1/ai1";
const auto onFirst = onChannels(first), onSecond = onChannels(second);
constexpr double external = values::excitationSource::external;
constexpr double none = values::excitationSource::none;
constexpr double amperes = values::excitationVoltageOrCurrent::current;
constexpr double volts = values::excitationVoltageOrCurrent::voltage;
constexpr double quarter = values::bridgeConfiguration::quarterBridge;

// The limit is in volts and not a ratio: 0.025 at an excitation of 2.5 is a ratio of 0.01. The
// common settings go in front of those in more, so that an entry there for the same attribute
// comes later in the list, as {excitationValue, 5, onSecond} does. The parameter volts hides the
// constant of that name, so the excitation is the number passed in.
tSettings excitedBridge(double volts, double limit, tSettings more = {})
{
    more.insert(
        more.begin(),
        {{aiUsageType, usageTypeAI::strainGage}, {excitationValue, volts}, {aiMinimum, -limit}, {aiMaximum, limit}});
    return more;
}

}

TEST(ChannelSettings, areCoercedToWhatTheModuleHas)
{
    // For a quarter bridge the range is in ohms, and the gage stands in the divider 350 / (350 +
    // R) - 0.5. With R = 0 that is 0.5, which at 2.5 volts gives the maximum of 1.25. With R = 390
    // it is 350 / 740 - 0.5, or about -0.027, which gives the minimum. The low end of the range
    // thus makes the high limit.
    const struct
    {
        // Several of these read on from the row before, such as "or for another excitation", so a
        // row that is moved can lose its sense.
        const char* what;
        tBench bench;
        // The excitation asked for decides the range, and the one that is given decides the
        // limits. At 7.5 volts, 0.05 is a ratio of 0.0067 and fits the range of 0.0078125, though
        // at the 5 volts given it would be 0.01 and would not. The maximum is then 5 * 0.0078125 =
        // 0.0390625.
        tSettings settings;
        // Attributes left out here are not compared. An entry with a scope is read from that
        // channel, which is how the rows with two channels tell them apart.
        tSettings expected;
    } cases[] = {
        {"the narrowest range that holds the signal",
         {"kMOD-Q145"},
         {{aiMinimum, -2}, {aiMaximum, 2}},
         {{aiMinimum, -5}, {aiMaximum, 5}, {aiRangeLow, -5}, {aiRangeHigh, 5}, {aiUpperLimit, 10}}},
        {"its ends count, with a tolerance",
         {"kMOD-Q145"},
         {{aiMinimum, 0}, {aiMaximum, 1.00000005}},
         {{aiRangeLow, -1}, {aiRangeHigh, 1}}},
        {"the ends of the range take the place of minimum and maximum",
         {"kMOD-Q145"},
         {{aiRangeLow, -0.2}, {aiRangeHigh, 0.2}},
         {{aiMinimum, -0.2}, {aiMaximum, 0.2}}},
        {"limits that nobody has set are rounded",
         {"kMOD-Q144"},
         {},
         {{aiMinimum, -0.02 * 95.5764}, {aiMaximum, 0.02 * 95.5764}, {aiRangeLow, -0.02}}},
        {"or meant for another measurement, and follow the range",
         {"kMOD-Q159"},
         {{aiUsageType, usageTypeAI::current}, {aiMaximum, 0.1}},
         {{aiMinimum, -0.5}, {aiMaximum, 0.5}}},
        {"or for another excitation",
         {"kMOD-Q159"},
         {{aiUsageType, usageTypeAI::resistance}, {excitationVoltageOrCurrent, volts}, {excitationValue, 2.5}},
         {{aiRangeHigh, 10500}, {aiMaximum, 2.5 * 10500}}},
        {"a current is the voltage across the shunt",
         {"kMOD-Q159"},
         {{aiUsageType, usageTypeAI::current}, {aiMinimum, -0.1}, {aiMaximum, 0.1}},
         {{aiRangeHigh, 0.025}, {aiMaximum, 0.5}, {excitationValue, 0}}},
        {"an accessory's shunt too",
         {"kMOD-Q158", first, accessory::q229F},
         {{aiUsageType, usageTypeAI::current},
          {currentShuntLocation, values::currentShuntLocation::internal},
          {aiMinimum, -0.01},
          {aiMaximum, 0.01}},
         {{aiRangeHigh, 0.02}, {aiMaximum, 0.06}}},
        {"a resistance is the voltage that the current makes",
         {"kMOD-Q159"},
         {{aiUsageType, rtd},
          {excitationVoltageOrCurrent, amperes},
          {excitationValue, 0.0005},
          {aiMinimum, 0},
          {aiMaximum, 0.2}},
         {{aiRangeHigh, 505}, {aiMaximum, 0.2525}}},
        {"a bridge is a ratio of its excitation",
         {"kMOD-Q159"},
         excitedBridge(2.5, 0.025),
         {{aiRangeHigh, 0.0625}, {aiMaximum, 0.15625}}},
        {"a voltage is rounded down, and the ratio is that of the voltage asked for",
         {"kMOD-Q159"},
         excitedBridge(7.5, 0.05),
         {{excitationValue, 5}, {aiRangeHigh, 0.0078125}, {aiMaximum, 0.0390625}}},
        {"the highest voltage has a tolerance",
         {"kMOD-Q159"},
         excitedBridge(10.00000005, 0.05),
         {{excitationValue, 10}}},
        {"an external voltage is as it is said to be",
         {"kMOD-Q177"},
         excitedBridge(4.2, 0.1, {{excitationSource, external}}),
         {{excitationValue, 4.2}, {aiMaximum, 0.105}}},
        {"a measured excitation scales in place of the nominal one",
         {"kMOD-Q177"},
         excitedBridge(2.5, 0.01, {{excitationValueForScaling, 2}}),
         {{excitationValue, 2.5}, {aiMaximum, 0.05}}},
        {"also where the module feeds nothing",
         {"kMOD-Q159"},
         excitedBridge(2.5, 0.01, {{excitationSource, none}, {excitationValueForScaling, 2}}),
         {{excitationValue, 0}, {aiRangeHigh, 0.0078125}, {aiMaximum, 0.015625}}},
        {"a quarter bridge is completed from the resistance of its gage, which runs the other way",
         {"kMOD-Q159"},
         excitedBridge(2.5, 0.025, {{bridgeConfiguration, quarter}}),
         {{aiRangeLow, 0}, {aiRangeHigh, 390}, {aiMinimum, 2.5 * (350. / 740 - 0.5)}, {aiMaximum, 1.25}}},
        {"a smaller completion resistance makes do with the smaller range",
         {"kMOD-Q159"},
         excitedBridge(2.5, 0.025, {{bridgeConfiguration, quarter}, {quarterBridgeResistance, 120}}),
         {{aiRangeHigh, 150}}},
        {"twelve volts only feed a sensor",
         {"kMOD-Q158"},
         {{aiUsageType, excitedVoltage}, {excitationValue, 12}, {aiMinimum, -4}, {aiMaximum, 4}},
         {{aiRangeHigh, 5}, {aiMaximum, 5}}},
        {"of any other voltage it gives a part",
         {"kMOD-Q158"},
         {{aiUsageType, excitedVoltage}, {excitationValue, 5}},
         {{aiRangeHigh, 0.022}, {aiMaximum, 0.11}, {aiUpperLimit, 0.11}}},
        {"a microphone is fed with current",
         {"kMOD-Q158"},
         {{aiUsageType, soundPressure}, {excitationValue, 0.002}, {aiCoupling, coupling::ac}},
         {{excitationVoltageOrCurrent, amperes}, {excitationValue, 0.002}}},
        {"a module without differential inputs takes the word for its own",
         {"kMOD-Q157"},
         {{aiTerminalConfiguration, values::terminalConfiguration::differential}},
         {{aiTerminalConfiguration, values::terminalConfiguration::referencedSingleEnded}}},
        {"the cutoff is half the rate unless it is set", {"kMOD-Q186"}, {}, {{digitalFilterCutoff, 5000}}},
        {"it is rounded up", {"kMOD-Q186"}, {{digitalFilterCutoff, 1300}}, {{digitalFilterCutoff, 2500}}},
        {"but not for a thousandth of a hertz",
         {"kMOD-Q186"},
         {{digitalFilterCutoff, 1250.0005}},
         {{digitalFilterCutoff, 1250}}},
        {"a fixed cutoff too", {"kMOD-Q227"}, {{digitalFilterCutoff, 200e3}}, {{digitalFilterCutoff, 1e6}}},
        {"channels may differ in excitation where each has its own",
         {"kMOD-Q159", two},
         excitedBridge(2.5, 0.01, {{excitationValue, 5, onSecond}}),
         {{excitationValue, 2.5, onFirst}, {excitationValue, 5, onSecond}}},
        {"a channel without auto-zeroing goes with one that has it",
         {"kMOD-Q153", two},
         {{autoZeroMode, values::autoZeroMode::none, onFirst}},
         {{autoZeroMode, values::autoZeroMode::none, onFirst},
          {autoZeroMode, values::autoZeroMode::autoZeroMode2, onSecond}}},
        {"a grounded bridge goes with one that isn't",
         {"kMOD-Q177", two},
         {{aiCoupling, coupling::ground, onFirst}},
         {{aiCoupling, coupling::ground, onFirst}, {aiCoupling, coupling::dc, onSecond}}},
        {"the chains of converters can serve these", {"kMOD-Q160", u"mod1/ai0:2"}, {}, {{aiMaximum, 10}}},
    };
    // The init-captures below give the lambda ordinary variables, since C++ before C++20 doesn't
    // let a lambda capture a structured binding.
    for (const auto& [what, bench, settings, expected] : cases)
        withTask(bench, settings, [&, what = what, expected = expected](tTestTask& task) {
            // The second pass starts from values that the first has coerced and must leave them
            // alone. A maximum of 0.0390625 at 5 volts, for instance, is exactly the end of the
            // range of 0.0078125, so it must not push the channel into the next one.
            for (const char* pass : {"first", "second"})
            {
                task.verify();
                // The margin of 1e-9 is narrower than the tolerances under test. An excitation
                // left at 10.00000005 would be 5e-8 away from 10 and fail, so the nominal value
                // must really have taken its place.
                for (const auto& [id, value, scope] : expected)
                    EXPECT_NEAR(task.get<double>(scope, id), value.convertTo<double>(task.status), 1e-9)
                        << what << ": attribute " << id << " after the " << pass << " verification";
            }
            // Values can be right while a status is left behind, so the code has to be 0 as well.
            const tStatus2 status = task.takeStatus();
            EXPECT_EQ(status.code(), 0) << what << ": " << descriptionText(status);
        });
}

// The counterpart of the test above: settings that can't be coerced, or that contradict each
// other, must be reported with the attributes and values at fault.
TEST(ChannelSettings, refusalsAndConflictsNameTheirAttributes)
{
    const struct
    {
        tBench bench;
        // Rounding doesn't reconcile channels that must agree. Cutoffs of 1000 and 1000.0000001
        // would both round up to 1250 at this rate, and yet they are refused.
        tSettings settings;
        int32_t code;
        // Entries of a number and a text, separated by bars. Attributes appear by number: a
        // maximum of 10.1 is answered with attribute 6109 and 36:10.1. Rows of the same code quote
        // more or less of the text, from a single entry to the whole list of permitted values.
        const char* explanation;
    } cases[] = {
        // Ranges
        {{"kMOD-Q145"},
         {{aiMinimum, 1}, {aiMaximum, 1}},
         -200082,
         "43:attribute 6110 | 83:1 | 43:attribute 6109 | 83:1"},
        {{"kMOD-Q145"}, {{aiMaximum, 10.1}}, -200077, "166:attribute 6109 | 36:10.1 | 152:-10 | 153:10"},
        {{"kMOD-Q159"}, {{aiRangeHigh, 100}}, -200077, "43:attribute 6165 | 36:100 | 19:[60, 15, 4, 1, 0.125]"},
        {{"kMOD-Q159"}, {{aiRangeLow, -100}}, -200077, "43:attribute 6166 | 36:-100 | 19:[-60, -15, -4, -1, -0.125]"},
        {{"kMOD-Q177"}, excitedBridge(2.5, 0.07), -200077, "166:attribute 6110 | 36:-0.07 | 152:-0.0625 | 153:0.0625"},
        {{"kMOD-Q177"}, excitedBridge(0, 0.01, {{excitationSource, external}}), -200077, "166:attribute 6110"},
        // Excitation
        {{"kMOD-Q159"}, excitedBridge(10.5, 0.01), -200077, "43:attribute 6133 | 36:10.5 | 19:[0, 2.5, 3.3, 5, 10]"},
        {{"kMOD-Q159"}, excitedBridge(-1, 0.01), -200077, "43:attribute 6133 | 36:-1"},
        {{"kMOD-Q177"}, excitedBridge(2, 0.01), -200077, "43:attribute 6133 | 36:2 | 19:2.5"},
        {{"kMOD-Q158"},
         {{aiUsageType, 10323}, {excitationSource, none}, {excitationValue, 5}},
         -200077,
         "166:attribute 6110"},
        {{"kMOD-Q159"},
         {{aiUsageType, usageTypeAI::resistance}, {excitationSource, none}, {excitationValue, 0.001}},
         -200077,
         "166:attribute 6110"},
        {{"kMOD-Q177"}, {{excitationSource, none}}, -200077, "36:enum of 6132 10230 | 19:enum of 6132 [10167, 10200]"},
        {{"kMOD-Q174"}, {{excitationSource, external}}, -200077, "19:enum of 6132 [10200, 10230]"},
        {{"kMOD-Q177"},
         {{excitationVoltageOrCurrent, amperes}},
         -200077,
         "36:enum of 6134 10134 | 19:enum of 6134 10322"},
        {{"kMOD-Q177"}, {{excitationSetting, 0}}, -201127, "0:\"mod1/ai0\""},
        {{"kMOD-Q177"},
         {{excitationIdleOutputBehavior, values::idleOutputBehavior::off}},
         -200077,
         "36:enum of 12472 12526 | 19:enum of 12472 12528"},
        {{"kMOD-Q177", two},
         {{excitationSource, external, onSecond}, {excitationValue, 5, onSecond}},
         -200257,
         "166:attribute 6132 | 83:enum of 6132 10167 | newline | 166:attribute 6133 | 83:5 | newline | 0:\"mod1/ai1\""},
        {{"kMOD-Q174", two},
         {{aiCoupling, coupling::ac}, {excitationValue, 0.002, onSecond}},
         -200257,
         "83:0.002 | newline | 166:attribute 6134 | 83:enum of 6134 10134"},
        // Coupling and wires
        {{"kMOD-Q174"},
         {{excitationValue, 0.002}},
         -201172,
         "166:attribute 6133 | 83:0.002 | newline | 166:attribute 100 | 83:enum of 100 10050"},
        {{"kMOD-Q158"}, {{excitationValue, 5}, {aiCoupling, coupling::ac}}, -201498, "166:attribute 6133 | 83:5"},
        {{"kMOD-Q158"}, excitedBridge(2.5, 0.01, {{aiCoupling, coupling::ac}}), -201498, "19:enum of 100 10050"},
        {{"kMOD-Q156"}, {{resistanceConfiguration, 3}}, -200077, "36:enum of 6273 3 | 19:enum of 6273 4"},
        {{"kMOD-Q157"}, {{resistanceConfiguration, 5}}, -200077, "19:enum of 6273 [3, 4]"},
        // Filters
        {{"kMOD-Q186"},
         {{digitalFilterCutoff, 5001}},
         -200077,
         "43:attribute 4932 | 83:10000 | 304:attribute 12660 | 36:5001 | 19:[625, 1250, 2500, 5000]"},
        {{"kMOD-Q186"}, {{digitalFilterOrder, 3}}, -200077, "43:attribute 12662 | 36:enum of 12662 3"},
        {{"kMOD-Q186", two},
         {{digitalFilterCutoff, 1000}, {digitalFilterCutoff, 1000.0000001, onSecond}},
         -200106,
         "43:attribute 12660"},
        {{"kMOD-Q186", two}, {{digitalFilterResponse, 16076, onSecond}}, -200106, "43:attribute 12661"},
        {{"kMOD-Q186", two}, {{digitalFilterOrder, 2, onSecond}}, -200106, "43:attribute 12662 | 83:2"},
        {{"kMOD-Q227", two}, {{digitalFilterEnable, 1, onSecond}}, -200106, "43:attribute 12659 | 83:1"},
        {{"kMOD-Q227"},
         {{aiFilterEnable, 1}, {digitalFilterEnable, 1}},
         -200077,
         "43:attribute 6146 | 83:1 | 43:attribute 12659 | 83:1"},
        // What the channels of a module share
        {{"kMOD-Q153", two},
         {{autoZeroMode, values::autoZeroMode::autoZeroMode1, onSecond}},
         -201098,
         "83:enum of 5984 10164 | newline | 166:attribute 5984 | 83:enum of 5984 10244"},
        {{"kMOD-Q153", u"mod1/_cjtemp"},
         {{autoZeroMode, values::autoZeroMode::autoZeroMode1}},
         -200077,
         "36:enum of 5984 10244 | 19:enum of 5984 10230"},
        {{"kMOD-Q153", two},
         {{adcTimingMode, values::adcTimingMode::timingMode4, onSecond}},
         -200106,
         "43:attribute 10745"},
        {{"kMOD-Q164", two}, {{adcTimingModeIndex, 2, onSecond}}, -200106, "43:attribute 12139 | 83:enum of 12139"},
        {{"kMOD-Q154", two}, {{leadOffsetSwitch, 0, onSecond}}, -200106, "43:attribute 12146 | 83:enum of 12146 0"},
        {{"kMOD-Q159", u"mod1/ai1, mod1/_cjtemp1"},
         {},
         -201187,
         "0:\"mod1/ai1\" | 238:enum of 1685 10322 | newline | 148:\"mod1/_cjtemp1\""},
        // Accessories
        {{"kMOD-Q158", first, accessory::q229L}, {}, -201421, "43:attribute 1685"},
        {{"kMOD-Q158", first, accessory::q230L},
         excitedBridge(2, 0.01, {{bridgeConfiguration, quarter}}),
         -201421,
         "43:attribute 6124 | 36:350 | 19:120 | 0:\"mod1/ai0\" | 295:\"KV Q230L\""},
        {{"kMOD-Q158", first, accessory::q230L},
         excitedBridge(2.5, 0.01, {{bridgeConfiguration, quarter}, {quarterBridgeResistance, 120}}),
         -201421,
         "43:attribute 6133 | 36:2.5 | 19:2"},
    };
    for (const auto& refused : cases)
    {
        // Modules and codes recur in the table, so the explanation is needed to tell which row has
        // failed.
        SCOPED_TRACE(std::string(refused.bench.module) + " " + refused.explanation);
        withTask(refused.bench, refused.settings, [&](tTestTask& task) {
            // The settings alone must not raise anything. Otherwise the refusal below could come
            // from a setter and not from the verification.
            EXPECT_EQ(task.takeCode(), 0) << "refused before the verification";
            // A refused verification must not leave coerced values behind, or the second one would
            // pass. The status is taken in each pass, so the second refusal has to be raised anew.
            for (int pass = 0; pass < 2; ++pass)
                expectRefusal(task.verify().takeStatus(), refused.code, refused.explanation);
        });
    }
}

// Input source and coupling describe the same wiring of a bridge, so setting either one must show
// in the other.
TEST(ChannelSettings, theInputSourceIsTheModulesAndABridgesCouplingFollowsIt)
{
    // The source is set on the second channel alone, while the first keeps "_external_channel". As
    // the module has one source for its channels, the explanation quotes both values.
    withTask({"kMOD-Q153", two}, {}, [](tTestTask& task) {
        task.set(onChannels(second), aiInputSource, u"_cjc_cal").verify();
        expectRefusal(task.takeStatus(), -200573, "83:\"_external_channel\" | 43:attribute 8600 | 83:\"_cjc_cal\"");
    });
    withTask({"kMOD-Q177"}, {}, [](tTestTask& task) {
        // The name is written in mixed case on purpose of the comparison: it has to be recognized
        // as the "_aignd_vs_aignd" that the last case reads back.
        task.set(aiInputSource, u"_AIGND_vs_aignd");
        EXPECT_EQ(task.get<int32_t>(aiCoupling), coupling::ground);
        // The grounded input must reach the front end too. There the channel is no longer
        // addressed as 0, the number that ai0 would have.
        EXPECT_EQ(frontEndOf(task).channels[0].bridgeGrounded, 1u);
        EXPECT_NE(frontEndOf(task).channels[0].physicalChannel, 0);
        // The source set above still grounds the bridge, so asking for dc now contradicts it and
        // is refused, not silently preferred.
        EXPECT_EQ(task.set(aiCoupling, coupling::dc).verify().takeCode(), -201125);
    });
    // The other direction: here the coupling is set and the source has to follow.
    withTask({"kMOD-Q177"}, {{aiCoupling, coupling::ground}},
             [](tTestTask& task) { EXPECT_EQ(task.get<std::string>(aiInputSource), "_aignd_vs_aignd"); });
}

TEST(ChannelSettings, thePhysicalNameCanBeReadButNotSet)
{
    withTask({"kMOD-Q145", u"mod1/ai17"}, {}, [](tTestTask& task) {
        EXPECT_EQ(task.get<std::string>(physicalChannelName), "mod1/ai17");
        // The status is taken after both calls, so the test doesn't fix whether the setter or the
        // verification refuses the name.
        expectRefusal(task.set(physicalChannelName, u"mod1/ai1").verify().takeStatus(), -200452, "43:attribute 6389");
    });
}

TEST(ChannelSettings, anAccessoryNamesItsOwnTerminals)
{
    // Two volts and 120 ohms are what this accessory takes. The refusals above show that it turns
    // down 2.5 volts, and also the gage of 350 ohms that applies when no resistance is set.
    const tSettings gage = excitedBridge(2, 0.01, {{bridgeConfiguration, quarter}, {quarterBridgeResistance, 120}});
    withTask({"kMOD-Q158", first, accessory::q230L}, gage, [](tTestTask& task) {
        EXPECT_EQ(task.get<std::string>(wiringPositiveInput), "6");
        EXPECT_EQ(task.get<std::string>(wiringPositiveVoltageExcitation), "1");
        EXPECT_EQ(task.get<std::string>(wiringBridgeCompletionOrSense), "3a");
        // A part of the name is enough here, so the rest of its wording may change.
        EXPECT_NE(task.get<std::string>(wiringConnectorName).find("Q230"), std::string::npos);
    });
}

// Two wires on one terminal, or a wire without a terminal, would mislead whoever connects the
// sensor. Both show as a name that can't be inserted into a set.
TEST(ChannelSettings, everyWireOfAnExcitedSensorHasATerminalOfItsOwn)
{
    constexpr uint32_t plus = wiringPositiveInput, minus = wiringNegativeInput;
    // A bridge is fed with voltage and a resistance with current, so the two lists differ in the
    // excitation wires they ask for.
    const std::vector<uint32_t> ofBridge{plus, minus, wiringPositiveVoltageExcitation, wiringNegativeVoltageExcitation},
        ofResistance{plus, minus, wiringPositiveCurrentExcitation, wiringNegativeCurrentExcitation};
    const std::tuple<const char*, tSettings, std::vector<uint32_t>> cases[] = {
        {"kMOD-Q156", {}, ofResistance},
        {"kMOD-Q157", {}, ofResistance},
        {"kMOD-Q159", excitedBridge(2.5, 0.01), ofBridge},
        {"kMOD-Q175", {}, {plus, wiringPositiveVoltageExcitation, wiringBridgeCompletionOrSense}},
        {"kMOD-Q177", {}, ofBridge}};
    for (const auto& [module, settings, wires] : cases)
        withTask({module, two}, settings, [name = module, &ids = wires](tTestTask& task) {
            // The empty name is in the set from the start, so a wire without a terminal fails like
            // a duplicate.
            std::set<std::string> terminals{""};
            // The set is kept across both channels, so ai1 may not reuse a terminal of ai0 either.
            for (const char16_t* channel : {first, second})
                for (const uint32_t id : ids)
                    EXPECT_TRUE(terminals.insert(task.get<std::string>(onChannels(channel), id)).second)
                        << name << " " << id;
        });
    // Opened on ai1 so that the channel number in the completion terminal can be told from a fixed
    // text. The terminal for external excitation carries no number.
    withTask({"kMOD-Q177", second}, {{bridgeConfiguration, quarter}, {excitationSource, external}},
             [](tTestTask& task) {
                 EXPECT_EQ(task.get<std::string>(wiringBridgeCompletionOrSense), "CH1/QTR");
                 EXPECT_EQ(task.get<std::string>(wiringPositiveExternalExcitation), "EX+");
             });
}

// A threshold is coerced to a whole code, upwards: 0.004 / step is 11950.18 and becomes 11951,
// where rounding to the nearest would give 11950.
TEST(ChannelSettings, theThresholdsOfACurrentInputReachItsRecord)
{
    // Sixteen bits for 0 to 21.9364 mA.
    constexpr double step = 0.0219364 / 65536;
    // A hundredth of a step is close enough to tell neighbouring codes apart.
    withTask({"kMOD-Q187"}, {{lowerThreshold, 0.004}, {thresholdErrorsReported, 1}}, [&](tTestTask& task) {
        EXPECT_NEAR(task.get<double>(lowerThreshold), 11951 * step, step / 100);
        // The upper threshold isn't set in this test, so 59751 comes from its default. It matches
        // 20 mA, which is 59750.92 steps rounded up.
        const tFrontEndChannel& record = frontEndOf(task).channels[0];
        EXPECT_EQ(std::tuple(record.lowerThresholdCode, record.upperThresholdCode, record.channelOption),
                  std::tuple(11951u, 59751u, 1u));
    });
}

TEST(ChannelSettings, theThresholdsOfAScaledChannelAreInTheUnitsOfItsScale)
{
    // The same step as in the test above, now in milliamperes.
    constexpr double step = 21.9364 / 65536;
    // The scale is given the volts across the module's shunt.
    tUserScale milliamperes(1000 / 73.2);
    tTestBench bench{"kMOD-Q187"};
    tTestTask task(u"mod1/ai0");
    // The scale has to be hooked up before the thresholds are set, which withTask wouldn't allow,
    // as it applies the settings before it calls the check. The expert is handed a bare pointer,
    // so the scale is declared ahead of bench and task and outlives both.
    task.task.completeExpertsBy([&] { task.task.channels()[0]->expert->setChildChannelExpert(&milliamperes); });
    task.clock(1000, 10).set(lowerThreshold, 4.0).set(upperThreshold, 20.0).set(thresholdErrorsReported, 1);
    EXPECT_NEAR(task.get<double>(lowerThreshold), 11951 * step, step / 100);
    const tFrontEndChannel& record = frontEndOf(task).channels[0];
    EXPECT_EQ(std::pair(record.lowerThresholdCode, record.upperThresholdCode), std::pair(11951u, 59751u));

    // The value and its limits must be told in the units of the scale as well, so full scale reads
    // 21.9364 and not 0.0219364.
    expectRefusal(task.set(upperThreshold, 30.0).verify().takeStatus(), -200077,
                  "166:attribute 12684 | 36:30 | 152:-21.9364 | 153:21.9364");
}

// Which attributes exist depends on the module and on the measurement together. The same kMOD-Q159
// has bridge settings as a strain gage and resistance settings as an RTD, but neither as a plain
// voltage input.
TEST(ChannelSettings, aChannelAnswersOnlyForWhatItsModuleAndMeasurementHave)
{
    const struct
    {
        tBench bench;
        int32_t usage;
        // An attribute in neither list is not checked, and an empty list makes no claim.
        std::vector<uint32_t> present, absent;
    } cases[] = {
        {{"kMOD-Q145"},
         usageTypeAI::voltage,
         {aiMaximum, slotNumber, aiCalibrationCoefficients},
         {excitationValue, bridgeConfiguration, currentShuntLocation, adcTimingMode, aiChannelDelay,
          digitalFilterCutoff, aiFilterDelay, powerFirstSetpoint, rawTemperature, leadOffsetSwitch, lowerThreshold,
          aiChannelOption, 10748, aiDataRate}},
        {{"kMOD-Q145"}, usageTypeAI::current, {currentShuntLocation}, {}},
        {{"kMOD-Q159"},
         usageTypeAI::voltage,
         {excitationValue, adcTimingMode, aiChannelOption},
         {bridgeConfiguration, resistanceConfiguration, adcTimingModeIndex}},
        {{"kMOD-Q159"},
         usageTypeAI::strainGage,
         {bridgeConfiguration, strainGageBridgeType},
         {resistanceConfiguration}},
        {{"kMOD-Q159"}, excitedVoltage, {bridgeConfiguration}, {strainGageBridgeType}},
        {{"kMOD-Q159"}, rtd, {resistanceConfiguration}, {bridgeConfiguration}},
        {{"kMOD-Q164"}, usageTypeAI::voltage, {adcTimingModeIndex}, {}},
        {{"kMOD-Q154"}, usageTypeAI::voltage, {leadOffsetSwitch}, {}},
        {{"kMOD-Q227"}, usageTypeAI::voltage, {aiFilterDelay, digitalFilterCutoff, aiChannelDelay, aiDataRate}, {}},
        {{"kMOD-Q187"},
         usageTypeAI::current,
         {lowerThreshold, upperThreshold, thresholdErrorsReported, aiModuleOption, aiChannelOption},
         {}},
        {{"KTS-Q241", u"mod1/power"},
         usageTypeAI::power,
         {powerFirstSetpoint, rawTemperature},
         {aiMaximum, aiRangeLow, upperThreshold}},
    };
    for (const auto& row : cases)
        withTask(row.bench, {{aiUsageType, static_cast<double>(row.usage)}}, [&](tTestTask& task) {
            // A null pointer is how a channel says that it doesn't have the attribute, as opposed
            // to having it with some default value.
            for (const uint32_t id : row.present)
                EXPECT_NE(task.attribute(onChannels(), id), nullptr) << row.bench.module << " lacks " << id;
            for (const uint32_t id : row.absent)
                EXPECT_EQ(task.attribute(onChannels(), id), nullptr) << row.bench.module << " has " << id;
        });
}

// The attributes may read correctly while the front end is given something else, so these cases
// look at the record itself.
TEST(ChannelSettings, reachTheFrontEndRecord)
{
    // The records are in the order of the task's channels and carry the number on the module:
    // channels[0] is ai3 here. The terminal setting is for ai4 alone, so the two terminal codes
    // must differ.
    withTask({"kMOD-Q145", u"mod1/ai3:4"},
             {{aiTerminalConfiguration, values::terminalConfiguration::referencedSingleEnded, onChannels(u"mod1/ai4")}},
             [](tTestTask& task) {
                 const auto& channels = frontEndOf(task.verify()).channels;
                 EXPECT_EQ(std::pair(channels[0].physicalChannel, channels[0].terminalCode), std::pair(3, 11));
                 EXPECT_EQ(std::pair(channels[1].physicalChannel, channels[1].terminalCode), std::pair(4, 257));
                 EXPECT_EQ(std::pair(channels[0].measurementType, channels[0].bridgeConfiguration), std::pair(8, 4));
             });
    // Both channels first get the settings of the bridge, and the entries for the second turn it
    // into an RTD fed with current. The record must keep the two apart in type, excitation and
    // unit.
    withTask({"kMOD-Q159", two},
             excitedBridge(3.3, 0.01,
                           {{bridgeConfiguration, values::bridgeConfiguration::halfBridge},
                            {aiUsageType, rtd, onSecond},
                            {resistanceConfiguration, 3, onSecond},
                            {excitationVoltageOrCurrent, amperes, onSecond},
                            {excitationValue, 0.0005, onSecond},
                            {excitationIdleOutputBehavior, values::idleOutputBehavior::off, onSecond},
                            {aiMinimum, 0, onSecond}}),
             [](tTestTask& task) {
                 const auto& channels = frontEndOf(task.verify()).channels;
                 EXPECT_EQ(std::pair(channels[0].measurementType, channels[0].bridgeConfiguration), std::pair(3, 1));
                 EXPECT_DOUBLE_EQ(valueToDouble(channels[0].excitation), 3.3);
                 // The range of a bridge is a ratio, so its unit is volts per volt although the
                 // limits were given in volts.
                 EXPECT_EQ(channels[0].range.high.unit, rangeUnit::voltsPerVolt);
                 EXPECT_EQ(std::pair(channels[1].measurementType, channels[1].resistanceConfiguration),
                           std::pair(5, 3));
                 EXPECT_EQ(channels[1].excitation.unit, rangeUnit::amperes);
                 EXPECT_EQ(channels[1].excitationIdleBehavior, values::idleOutputBehavior::off);
             });
    withTask({"kMOD-Q174"}, {{aiCoupling, coupling::ac}},
             [](tTestTask& task) { EXPECT_EQ(frontEndOf(task.verify()).channels[0].acCoupled, 1); });
    // Both values are tried, so a field that is stuck at either of them fails.
    for (const uint32_t enabled : {0u, 1u})
        withTask({"kMOD-Q227"}, {{aiFilterEnable, static_cast<double>(enabled)}},
                 [&](tTestTask& task) { EXPECT_EQ(frontEndOf(task.verify()).channels[0].filterEnabled, enabled); });
    // Choosing a response and a cutoff is enough for the record to have the filter enabled, as
    // digitalFilterEnable isn't set here.
    withTask({"kMOD-Q186"}, {{digitalFilterResponse, 16076}, {digitalFilterCutoff, 1300}}, [](tTestTask& task) {
        const auto& filter = frontEndOf(task.verify()).channels[0].filter;
        EXPECT_EQ(std::tuple(filter.rowIndex, filter.cutoffIndex, filter.enabled), std::tuple(1, 1, true));
    });
}

// The end of a range goes through three states here: coerced, refused, and locked once the task is
// reserved.
TEST(ChannelSettings, anEndOfTheRangeIsCoercedByTheNextVerificationAndNotUnderATaskThatHoldsItsHardware)
{
    withTask({"kMOD-Q159"}, {{aiMinimum, -1}, {aiMaximum, 1}}, [](tTestTask& task) {
        // The ranges of this module end at 60, 15, 4, 1 and 0.125 volts, so 3 becomes 4.
        EXPECT_EQ(task.verify().set(aiRangeHigh, 3).get<double>(aiRangeHigh), 4);
        // The low end wasn't touched, yet it must follow, because a range is taken as a whole.
        EXPECT_EQ(task.peek<double>(onChannels(), aiRangeLow), -4);
        // 505 belongs to a resistance range, and the channel still measures voltage.
        expectRefusal(task.set(aiRangeHigh, 505).verify().takeStatus(), -200077, "43:attribute 6165");

        setAll(task, {{aiUsageType, rtd},
                      {excitationVoltageOrCurrent, amperes},
                      {excitationValue, 0.0005},
                      {aiMinimum, 0},
                      {aiMaximum, 0.1}});
        // The same 505 is right now that the channel is an RTD: 0.1 volts at 0.0005 amperes are
        // 200 ohms, which that range holds.
        EXPECT_EQ(task.get<double>(aiRangeHigh), 505);
        // No verification is asked for: with the task reserved, the setter itself has to refuse.
        expectRefusal(task.reserve().set(aiRangeHigh, 5050).takeStatus(), -200557, "43:attribute 6165");
    });
}

// With keepsExperts set, the coercion has to happen in the setter. The values are therefore peeked
// at directly after set, with no verification in between.
TEST(ChannelSettings, endsOfTheRangeAreCoercedOrRefusedAsTheyAreSetWhereVerifiedExpertsAreKept)
{
    withTask({"kMOD-Q159"}, {{aiMinimum, -1}, {aiMaximum, 1}}, [](tTestTask& task) {
        task.task.keepsExperts = true;
        // The verification comes first so that there are verified experts to keep.
        EXPECT_EQ(task.verify().set(aiRangeHigh, 3).peek<double>(onChannels(), aiRangeHigh), 4);
        EXPECT_EQ(task.set(aiRangeLow, -3).peek<double>(onChannels(), aiRangeLow), -4);
        // Far outside the widest range of 60 volts, so there is nothing to coerce to and the
        // setter refuses.
        expectRefusal(task.set(aiRangeLow, -100).takeStatus(), -200077, "43:attribute 6166");
        // The refused value must not replace the one that was there.
        EXPECT_EQ(task.peek<double>(onChannels(), aiRangeLow), -4);
    });
}
