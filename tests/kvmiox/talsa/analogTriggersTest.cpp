/*
 * Runs analog start, reference and pause triggers on simulated modules. The helpers at the top
 * return lists of attribute settings that are joined with + and put on a task by setAll. Some
 * tests verify the task and look at the status or at the records that come of it. Others commit
 * it, put a known signal on the input and judge by the samples where the task started or paused.
 * The levels become codes of a comparator on kMOD-Q145 and a list of watched channels on
 * kMOD-Q227.
 */
#include "fixtures/storedConstants.h"
#include "fixtures/tUserScale.h"
#include "fixtures/triggeredTasks.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/timingRecords.h"

#include <cmath>

using namespace attributes;
using namespace nSimulation;
using nKVMRX100::tAnalogTriggerSettings;
namespace triggerType = values::triggerType;
namespace windowCondition = values::windowCondition;

namespace
{

// kMOD-Q145 has a comparator of 10 bits, kMOD-Q227 compares samples.
constexpr double step = 20.0 / 1024;

tSettings startEdge(double level, int32_t slope = values::edge::rising, const char16_t* source = u"mod1/ai0")
{
    return {{startTriggerType, triggerType::analogEdge},
            {startTriggerAnalogEdgeSource, source},
            {startTriggerAnalogEdgeLevel, level},
            {startTriggerAnalogEdgeSlope, slope}};
}

// The pretrigger count of 10 belongs to the helper, so in a task with this trigger the samples 0
// to 9 come before the edge.
tSettings referenceEdge(double level, int32_t slope = values::edge::rising, const char16_t* source = u"mod1/ai0")
{
    return {{referenceTriggerType, triggerType::analogEdge},
            {referenceTriggerAnalogEdgeSource, source},
            {referenceTriggerAnalogEdgeLevel, level},
            {referenceTriggerAnalogEdgeSlope, slope},
            {pretriggerSamples, 10}};
}

tSettings startWindow(double bottom, double top, int32_t condition = windowCondition::triggerInsideWindow)
{
    return {{startTriggerType, triggerType::analogWindow},
            {startTriggerAnalogWindowSource, u"mod1/ai0"},
            {startTriggerAnalogWindowBottom, bottom},
            {startTriggerAnalogWindowTop, top},
            {startTriggerAnalogWindowCondition, condition}};
}

tSettings referenceWindow(double bottom, double top, int32_t condition = windowCondition::triggerInsideWindow)
{
    return {{referenceTriggerType, triggerType::analogWindow},  {referenceTriggerAnalogWindowSource, u"mod1/ai0"},
            {referenceTriggerAnalogWindowBottom, bottom},       {referenceTriggerAnalogWindowTop, top},
            {referenceTriggerAnalogWindowCondition, condition}, {pretriggerSamples, 10}};
}

tSettings pauseLevel(double level, int32_t condition)
{
    return {{pauseTriggerType, triggerType::analogLevel},
            {pauseTriggerAnalogLevelSource, u"mod1/ai0"},
            {pauseTriggerAnalogLevel, level},
            {pauseTriggerAnalogLevelCondition, condition}};
}

tSettings pauseWindow(double bottom, double top, int32_t condition)
{
    return {{pauseTriggerType, triggerType::analogWindow},
            {pauseTriggerAnalogWindowSource, u"mod1/ai0"},
            {pauseTriggerAnalogWindowBottom, bottom},
            {pauseTriggerAnalogWindowTop, top},
            {pauseTriggerAnalogWindowCondition, condition}};
}

// Levels, slopes and hystereses are left out, so a test that does not set them gets a default for
// each source.
tSettings multiEdge(const char16_t* sources)
{
    return {{startTriggerType, triggerType::analogMultiEdge}, {startTriggerMultiEdgeSources, sources}};
}

// A sine of 8 V and 1 Hz that rises through 0 as the task starts. At 10 kHz it moves 5 mV a sample at most.
std::vector<double> readSine(tTestBench& bench, tTestTask& task, size_t count)
{
    // The commit comes before the signal, so time that it takes does not shift the phase of the
    // sine.
    task.commit();
    setSignal(bench.device("mod1"), "ai0", sine(0, 8, 1, secondsOf(now())));
    std::vector<double> samples = task.read(count).at(0);
    task.stop();
    return samples;
}

TEST(AnalogTriggers, startTheTaskWhereTheSignalMeetsTheCondition)
{
    // The sine goes from 0 up to 8 V, back through 0 and down to -8 V, which decides the crossing
    // that comes first. The window from -5 to -2.5 V is entered from above on the way down, while
    // the one from -5 to 7.5 V is left at its top on the way up.
    const struct
    {
        tSettings settings;
        double first;
        bool rises;
    } cases[] = {
        {startEdge(2.5), 2.5, true},
        {startEdge(2.5, values::edge::falling), 2.5, false},
        {startEdge(-5), -5, true},
        {startWindow(2.5, 5), 2.5, true},
        {startWindow(-5, -2.5), -2.5, false},
        {startWindow(-5, 7.5, windowCondition::triggerOutsideWindow), 7.5, true},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{"kMOD-Q145"};
        tTestTask task(u"mod1/ai0:1");
        const auto samples = readSine(bench, setAll(task.range(-10, 10).clock(10e3, 10), c.settings), 10);
        ASSERT_EQ(samples.size(), 10u);
        // The levels are whole steps of the comparator, 2.5 V being 128 steps of 20/1024 V.
        // Rounding therefore moves none of them, and 2 mV can be asked for although a step is
        // almost 20 mV.
        EXPECT_NEAR(samples.front(), c.first, 0.002);
        // The value alone does not tell the slope, as the sine passes 2.5 V once rising and once
        // falling.
        EXPECT_EQ(samples.back() > samples.front(), c.rises);
    }
}

TEST(AnalogTriggers, withHysteresisAnEdgeCountsOnlyAfterTheSignalWasFarEnoughBack)
{
    // The signal is 1, 3, 0 and 3 V for 10 ms each. Without hysteresis the jump from 1 to 3 V at
    // 10 ms passes the level of 2 V and counts. With 1.5 V the signal must first be below 0.5 V,
    // which happens at 20 ms, so the jump at 30 ms is the one that counts.
    for (const auto& [hysteresis, expected] : {std::pair{0.0, 10.0}, {1.5, 30.0}})
    {
        tTestBench bench{"kMOD-Q145"};
        tTestTask task(u"mod1/ai0:1");
        setAll(task.range(-10, 10).clock(1000, 2), startEdge(2))
            .set(startTriggerAnalogEdgeHysteresis, hysteresis)
            .commit();
        // The second channel serves as a clock: its first sample, turned back into milliseconds,
        // tells when the task started.
        const tStopwatch stopwatch(bench.device("mod1"), "ai1");
        setSignal(bench.device("mod1"), "ai0", [&](double seconds) {
            constexpr double everyTenMilliseconds[] = {1, 3, 0, 3};
            // The index stops at 3, so the signal stays at 3 V after the fourth piece instead of
            // running past the array.
            return everyTenMilliseconds[std::min(3, static_cast<int>((seconds - stopwatch.zero) * 100))];
        });
        EXPECT_NEAR(tStopwatch::millisecondsOf(task.read(2).at(1).at(0)), expected, 0.1);
    }
}

TEST(AnalogTriggers, aReferenceEdgeLiesBetweenThePretriggerSamplesAndTheRest)
{
    tTestBench bench{"kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    const auto samples = readSine(bench, setAll(task.range(-10, 10).clock(1000, 20), referenceEdge(5)), 20);
    ASSERT_EQ(samples.size(), 20u);
    // The ten pretrigger samples end at index 9, so the crossing of 5 V must lie between 9 and 10.
    EXPECT_LT(samples[9], 5);
    EXPECT_GT(samples[10], 5);
}

TEST(AnalogTriggers, aPauseLeavesOutTheSamplesThatMeetItsCondition)
{
    // The sine stays within 8 V, so a limit of 9 V stands for an open end. With the window from -9
    // to 5 V the task thus pauses only above 5 V.
    const struct
    {
        tSettings settings;
        double low, high; // no sample lies between them, and some come close to one of them
    } cases[] = {
        {pauseLevel(5, values::levelCondition::above), 5, 9},
        {pauseLevel(-2.5, values::levelCondition::below), -9, -2.5},
        {pauseWindow(-2.5, 5, windowCondition::insideWindow), -2.5, 5},
        {pauseWindow(-9, 5, windowCondition::outsideWindow), 5, 9},
    };
    for (const auto& c : cases)
    {
        tTestBench bench{"kMOD-Q145"};
        tTestTask task(u"mod1/ai0");
        const auto samples = readSine(bench, setAll(task.range(-10, 10).clock(1000), c.settings), 1000);
        // A negative margin narrows the gap and leaves room for rounding at its edges, a positive
        // one widens it. At 1 kHz the sine moves up to 50 mV from sample to sample, so some of the
        // samples that are kept must lie within 60 mV of an edge.
        const auto within = [&](double margin) {
            return std::ranges::count_if(samples, [&](double v) { return v > c.low - margin && v < c.high + margin; });
        };
        // The pause does not cost samples: the task still delivers all 1000, but needs more of the
        // signal to get them.
        EXPECT_EQ(samples.size(), 1000u) << &c - cases;
        EXPECT_EQ(within(-0.005), 0) << &c - cases;
        EXPECT_GT(within(0.06), 0) << &c - cases;
    }
}

TEST(AnalogTriggers, levelsBecomeTheNearestStepsOfTheComparatorOnTheRangeOfTheChannel)
{
    // Code 0 is the lower end of the range and 512 is 0 V. On the range of 10 V, 1 V is 51.2 steps
    // and rounds to 51, which gives code 563. On the range of 1 V a step is a tenth as large, so
    // 0.1 V gets the same code and reads back as 5.1 of the large steps.
    const struct
    {
        double range;
        tSettings settings;
        // The cases show 0 for a falling and 1 for a rising edge, 2 for the inside of a window,
        // and 3 and 4 for a rising and a falling edge with hysteresis.
        int32_t mode;
        // With hysteresis the level is one of the codes and the point to which the signal must go
        // back is the other. 3.67 V is code 700 and 0.39 V is 20 steps, so a rising edge has 700
        // over 680 and a falling one 720 over 700.
        uint32_t upper, lower;
        std::vector<std::pair<uint32_t, double>> coerced;
    } cases[] = {
        {10, startEdge(0), 1, 512, 512, {{startTriggerAnalogEdgeLevel, 0}}},
        {10, startEdge(1, values::edge::falling), 0, 563, 563, {{startTriggerAnalogEdgeLevel, 51 * step}}},
        {1, startEdge(0.1), 1, 563, 563, {{startTriggerAnalogEdgeLevel, 5.1 * step}}},
        {10,
         startEdge(3.67) + tSettings{{startTriggerAnalogEdgeHysteresis, 0.39}},
         3,
         700,
         680,
         {{startTriggerAnalogEdgeLevel, 188 * step}, {startTriggerAnalogEdgeHysteresis, 20 * step}}},
        {10,
         startEdge(3.67, values::edge::falling) + tSettings{{startTriggerAnalogEdgeHysteresis, 0.39}},
         4,
         720,
         700,
         {{startTriggerAnalogEdgeHysteresis, 20 * step}}},
        {10,
         startWindow(-10, 1),
         2,
         563,
         0,
         {{startTriggerAnalogWindowTop, 51 * step}, {startTriggerAnalogWindowBottom, -10}}},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{"kMOD-Q145"};
        tTestTask task(u"mod1/ai0");
        setAll(task.range(-c.range, c.range).clock(1000, 10), c.settings).verify();
        const auto records = task.records<tAnalogTriggerSettings>();
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(std::tuple(records[0]->mode, records[0]->upperCode, records[0]->lowerCode),
                  std::tuple(c.mode, c.upper, c.lower));
        // The attributes must read back as the rounded values, so that the user sees the level
        // that is in force.
        for (const auto& [id, value] : c.coerced) EXPECT_NEAR(task.get<double>(id), value, 1e-6);
    }
}

TEST(AnalogTriggers, theThresholdFollowsTheCalibrationOfTheChannel)
{
    // On the range of 1 V: a gain error of 2 % and an offset of 1000 codes, together 20 steps of the comparator.
    tTestBench bench{"kMOD-Q145"};
    setConverterErrors(bench.device("mod1"), "ai0", {.gain = 0.02, .offset = 1000});
    storeConstants(bench.device("mod1"), 2, 2991919, 299191942);
    tTestTask task(u"mod1/ai0");
    setAll(task.range(-1, 1).clock(100e3, 2), startEdge(0.5));
    const double level = task.get<double>(startTriggerAnalogEdgeLevel);
    // The level read back is the step nearest to 0.5 V after calibration. A step on this range is
    // 2 V / 1024, so it can be about 1 mV away.
    EXPECT_NEAR(level, 0.5, 0.001);
    // Twenty steps are some 39 mV, which is how far off the start would be if the errors of the
    // channel were ignored. At 100 kHz the sine moves 0.5 mV a sample at most, hence the narrow
    // tolerance.
    EXPECT_NEAR(readSine(bench, task, 2).at(0), level, 0.0005);
}

TEST(AnalogTriggers, levelsAreInTheUnitsOfAScaleAndAFallingOneTurnsThemRound)
{
    tTestBench bench{"kMOD-Q145"};
    // The channel gets only the address of the scale, which is declared before the task and so is
    // destroyed after it.
    tUserScale scale(-2);
    tTestTask task(u"mod1/ai0");
    task.task.completeExpertsBy([&] { task.task.channels()[0]->expert->setChildChannelExpert(&scale); });
    const auto comparator = [&] {
        const tAnalogTriggerSettings* record = task.verify().records<tAnalogTriggerSettings>().at(0);
        return std::tuple(record->mode, record->upperCode, record->lowerCode);
    };

    // A scaled level of -15 is 7.5 V, 384 steps above 512, which is code 896. The edge that rises
    // in scaled units falls in volts, so the mode is 4 and the hysteresis lies above the level:
    // 2.5 is 1.25 V or 64 steps, which gives 960.
    setAll(task.range(-10, 10).clock(1000, 10), startEdge(-15)).set(startTriggerAnalogEdgeHysteresis, 2.5);
    EXPECT_EQ(comparator(), std::tuple(4, 960u, 896u));
    EXPECT_NEAR(task.get<double>(startTriggerAnalogEdgeLevel), -15, 1e-6);
    EXPECT_NEAR(task.get<double>(startTriggerAnalogEdgeHysteresis), 2.5, 1e-6);

    // The ends of the window change places: -5 becomes 2.5 V and the upper code 640, and 10
    // becomes -5 V and the lower code 256.
    setAll(task, startWindow(-5, 10));
    EXPECT_EQ(comparator(), std::tuple(2, 640u, 256u));
    EXPECT_NEAR(task.get<double>(startTriggerAnalogWindowTop), 10, 1e-6);
}

TEST(AnalogTriggers, whatAModuleCannotDoIsRefusedWithTheAttributesAtFault)
{
    // The highest code is 1023, so a level of 10 V is refused with 9.98047 V as the most. Below a
    // level of -8 V there is room for 2 V of hysteresis, so 3 V is refused. Two triggers can share
    // the comparator if they need the same codes and the same mode: 1 V and 1.001 V both round to
    // 51 steps and pass, while 1 V and 2 V conflict.
    const struct
    {
        // The channels and sources call these modules mod1, mod2 and mod3 in the order of the
        // list.
        std::vector<std::string> modules;
        const char16_t* channels;
        tSettings settings;
        int32_t code;
        // Names the attributes and values at fault, as a part of the description. It is empty in
        // the cases that are accepted.
        std::string told;
    } cases[] = {
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(10),
         statuses::valueOutOfRange,
         "43:attribute 5014 | 36:10 | 115:9.98047 | 116:-10 | 0:\"mod1/ai0\""},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(-8) + tSettings{{startTriggerAnalogEdgeHysteresis, 3}},
         statuses::valueOutOfRange,
         "43:attribute 5013 | 36:3 | 115:2 | 116:0"},
        {{"kMOD-Q145"}, u"mod1/ai0", startWindow(-11, 0), statuses::valueOutOfRange, "43:attribute 5122 | 36:-11"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(1, 1),
         statuses::minimumNotBelowMaximum,
         "166:attribute 5123 | 83:1 | newline | 166:attribute 5122 | 83:1"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(0) + tSettings{{startTriggerAnalogEdgeCoupling, values::coupling::ac}},
         statuses::attributeNotSupported,
         "166:attribute 8755 | 83:enum of 8755 10045"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(0, 1) + tSettings{{startTriggerAnalogWindowCoupling, values::coupling::ac}},
         statuses::attributeNotSupported,
         "166:attribute 8756 | 83:enum of 8756 10045"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         pauseLevel(0, values::levelCondition::above) +
             tSettings{{pauseTriggerAnalogLevelCoupling, values::coupling::ac}},
         statuses::attributeNotSupported,
         "166:attribute 8758 | 83:enum of 8758 10045"},

        // Where the source may be.
        {{"kMOD-Q145"},
         u"mod1/ai1,mod1/ai0",
         startEdge(0),
         statuses::startSourceNotFirstChannel,
         "166:attribute 5016 | 83:\"mod1/ai0\" | newline | 42:\"mod1/ai1\""},
        {{"kMOD-Q145"}, u"mod1/ai0:1", referenceEdge(0), statuses::referenceSourceNotOnlyChannel, "45:2"},
        {{"kMOD-Q145"},
         u"mod1/ai0:2",
         pauseLevel(0, values::levelCondition::above),
         statuses::pauseSourceNotOnlyChannel,
         "45:3"},
        {{"kMOD-Q142", "kMOD-Q145", "kMOD-Q145"},
         u"mod1/ai0,mod2/ai3:4,mod3/ai5",
         startEdge(0),
         statuses::triggerSourceNotServed,
         "42:[\"mod2/ai3\", \"mod3/ai5\"]"},
        {{"kMOD-Q145"}, u"mod1/ai0", multiEdge(u"mod1/ai0"), statuses::triggerSourceNotServed, "166:attribute 12577"},

        // Two triggers, one comparator.
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(1) + referenceEdge(2),
         statuses::analogTriggersConflict,
         "86:header | newline | 166:attribute 5014 | 83:1 | newline | 166:attribute 5154 | 83:2"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(1) + referenceEdge(1, values::edge::falling),
         statuses::analogTriggersConflict,
         "166:attribute 5155"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startEdge(1) + referenceEdge(1) + tSettings{{referenceTriggerAnalogEdgeHysteresis, 1}},
         statuses::analogTriggersConflict,
         "166:attribute 5153"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(0, 1) + referenceEdge(1),
         statuses::analogTriggersConflict,
         "166:attribute 5011 | 83:enum of 5011 10103 | newline | 166:attribute 5145"},
        {{"kMOD-Q145"}, u"mod1/ai0", startEdge(1) + referenceEdge(1.001), 0, ""},
        {{"kMOD-Q145"}, u"mod1/ai0", startWindow(0, 1) + referenceWindow(0.001, 1.001), 0, ""},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(0, 1) + referenceWindow(0, 2),
         statuses::analogTriggersConflict,
         "166:attribute 5123 | 83:1 | newline | 166:attribute 5161 | 83:2"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(0, 1) + referenceWindow(-1, 1),
         statuses::analogTriggersConflict,
         "166:attribute 5122 | 83:0 | newline | 166:attribute 5160 | 83:-1"},
        {{"kMOD-Q145"},
         u"mod1/ai0",
         startWindow(0, 1) + referenceWindow(0, 1, windowCondition::triggerOutsideWindow),
         statuses::analogTriggersConflict,
         "166:attribute 5159"},

        // The module that compares samples.
        {{"kMOD-Q227"},
         u"mod1/ai0:1",
         startEdge(0, values::edge::rising, u"mod1/ai2"),
         statuses::triggerSourceNotServed,
         "42:[\"mod1/ai0\", \"mod1/ai1\"]"},
        {{"kMOD-Q227"},
         u"mod1/ai0",
         multiEdge(u"mod1/ai0") + tSettings{{acquisitionType, values::acquisitionType::continuous}},
         statuses::conflictingSettings,
         "enum of 4864 10123"},
        {{"kMOD-Q227"}, u"mod1/ai0", startWindow(0, 1), statuses::attributeNotSupported, "83:enum of 5011 10103"},
        {{"kMOD-Q227"},
         u"mod1/ai0",
         pauseLevel(1, values::levelCondition::above),
         statuses::attributeNotSupported,
         "83:enum of 4966 10101"},
        {{"kMOD-Q227", "kMOD-Q142"}, u"mod1/ai0,mod2/ai0", startEdge(0), statuses::triggerNeedsSameModuleModel, "1:"},
        {{"kMOD-Q227"},
         u"mod1/ai0:2",
         multiEdge(u"mod1/ai0:2") + tSettings{{startTriggerMultiEdgeLevels, tVector<double>{1, 2}}},
         statuses::multiEdgeListLengthsDiffer,
         "166:attribute 12577 | 45:3 | 166:attribute 12579 | 45:2"},
        {{"kMOD-Q227"},
         u"mod1/ai0:1",
         multiEdge(u"mod1/ai0:1,mod1/ai0"),
         statuses::triggerChannelTwice,
         "0:\"mod1/ai0\""},
        {{"kMOD-Q227", "kMOD-Q227"},
         u"mod1/ai0,mod2/ai0",
         multiEdge(u"mod1/ai0,mod2/ai0"),
         statuses::multiEdgeSourcesOnTwoDevices,
         "25:\"mod1/ai0,mod2/ai0\""},
        {{"kMOD-Q227"},
         u"mod1/ai0",
         multiEdge(u"mod1/ai0") + tSettings{{startTriggerMultiEdgeLevels, tVector<double>{NAN}}},
         statuses::valueOutOfRange,
         "43:attribute 12579"},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        // A new bench and task for each case keep a refused setting from reaching the next one.
        tTestBench bench(c.modules);
        tTestTask task(c.channels);
        // The settings of the case go on after the clock, so one that asks for a continuous
        // acquisition has the last word over the 100 samples.
        const tStatus2 status = setAll(task.range(-10, 10).clock(1000, 100), c.settings).verify().takeStatus();
        EXPECT_EQ(status.code(), c.code);
        EXPECT_TRUE(mentions(status, c.told));
    }
}

TEST(AnalogTriggers, followEveryChangeOfAVerifiedTask)
{
    // The steps build on each other, so their order matters. The falling slope conflicts with the
    // start trigger on the same comparator, and putting it back must make the task valid again.
    // Later the start trigger moves to mod2 with the level and slope that the reference trigger
    // has there, so both share one comparator and mod1 is free.
    const struct
    {
        tSettings change;
        int32_t code;
        std::vector<std::string> comparators; // the modules whose comparator is in use
    } steps[] = {
        {startEdge(1) + referenceEdge(1), 0, {"mod1"}},
        {{{referenceTriggerAnalogEdgeSlope, values::edge::falling}}, statuses::analogTriggersConflict, {}},
        {{{referenceTriggerAnalogEdgeSlope, values::edge::rising}}, 0, {"mod1"}},
        {{{referenceTriggerAnalogEdgeSource, u"mod2/ai0"}}, 0, {"mod1", "mod2"}},
        {startWindow(0, 1), 0, {"mod1", "mod2"}},
        {{{startTriggerType, triggerType::digitalEdge}, {startTriggerDigitalSource, u"PFI0"}}, 0, {"mod2"}},
        {startEdge(1, values::edge::rising, u"mod2/ai0"), 0, {"mod2"}},
        {{{referenceTriggerType, triggerType::none}}, 0, {"mod2"}},
        {{{startTriggerType, triggerType::none}}, 0, {}},
    };
    tTestBench bench{"kMOD-Q145", "kMOD-Q145"};
    tTestTask task(u"mod1/ai0,mod2/ai0");
    task.range(-10, 10).clock(1000, 100);
    for (const auto& s : steps)
    {
        SCOPED_TRACE(&s - steps);
        ASSERT_EQ(setAll(task, s.change).commit().takeCode(), s.code);
        if (s.code != 0) continue;
        // Sets of GUIDs make the comparison independent of the order of the records. It fails both
        // for a missing comparator and for one that an earlier step left behind.
        std::set<tGUID> inUse, expected;
        for (const auto* record : task.records<tAnalogTriggerSettings>()) inUse.insert(record->resource.getGUID());
        for (const std::string& name : s.comparators) expected.insert(bench.device(name).guid);
        EXPECT_EQ(inUse, expected);
    }
}

std::vector<nKVMRX100::tTriggerChannelEntry> watchedChannels(tTestTask& task)
{
    const auto records = task.verify().records<nKVMRX100::tInputTimingControllerSettings>();
    // Without exactly one timing record the list is empty, which the size checks of the callers
    // then report. Otherwise the entries are copied, so they do not depend on the record after the
    // return.
    if (records.size() != 1) return {};
    return {records[0]->timing.engine.triggerChannels.begin(), records[0]->timing.engine.triggerChannels.end()};
}

TEST(AnalogTriggers, aModuleThatComparesSamplesIsToldTheCodesOfEachChannel)
{
    // The 20 V from -10 to 10 V are divided into 16384 codes that are signed around 0 V. So 1 V is
    // 819.2 codes, rounded to 819, and -9.9 V is rounded to -8110.
    constexpr double code = 20.0 / 16384;
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0:3");
    setAll(task.range(-10, 10).clock(1e5, 1000), multiEdge(u"mod1/ai3,mod1/ai1"));
    task.set(startTriggerMultiEdgeLevels, tVector<double>{1, -9.9});
    task.set(startTriggerMultiEdgeSlopes, tVector<int32_t>{values::edge::falling, values::edge::rising});
    const auto watched = watchedChannels(task);
    ASSERT_EQ(watched.size(), 2u);
    const auto fieldsOf = [](const auto& e) {
        // The cast gives the level code its sign back, without which a level below 0 V would
        // compare as a huge number.
        return std::tuple(e.scanCode, static_cast<int32_t>(e.levelCode), e.hysteresisCode, e.slope);
    };
    // Unless the user says otherwise the hysteresis is a fortieth of the range, as far as there is room for it.
    EXPECT_EQ(fieldsOf(watched[0]), std::tuple(3u, 819, 205u, values::edge::falling));
    EXPECT_EQ(fieldsOf(watched[1]), std::tuple(1u, -8110, 82u, values::edge::rising));
    EXPECT_NEAR(task.get<tVector<double>>(startTriggerMultiEdgeLevels)[0], 819 * code, 1e-6);
    // The edges are found in the samples, so this module must not ask for a comparator.
    EXPECT_TRUE(task.records<tAnalogTriggerSettings>().empty());

    // Changing the same task to a single edge must drop the two entries of the list before. 0.1 V
    // is 81.9 codes, so the attribute reads back as 82 codes and not as exactly 0.1.
    setAll(task, startEdge(-1, values::edge::rising, u"mod1/ai2")).set(startTriggerAnalogEdgeHysteresis, 0.1);
    ASSERT_EQ(watchedChannels(task).size(), 1u);
    EXPECT_EQ(fieldsOf(watchedChannels(task)[0]), std::tuple(2u, -819, 82u, values::edge::rising));
    EXPECT_NEAR(task.get<double>(startTriggerAnalogEdgeHysteresis), 82 * code, 1e-6);
}

TEST(AnalogTriggers, anEdgeOnAnyOfSeveralChannelsStartsTheTask)
{
    // The second channel carries the same sine upside down. With a level of 1 V the first channel
    // gets there first and the task starts at 1 V. With 6 V the second one falls through -3 V
    // earlier, at the moment when the first is at 3 V.
    for (const auto& [levelOfFirst, expected] : {std::pair{1.0, 1.0}, {6.0, 3.0}})
    {
        tTestBench bench{"kMOD-Q227"};
        tTestTask task(u"mod1/ai0:1");
        setAll(task.range(-10, 10).clock(1e5, 10), multiEdge(u"mod1/ai0:1"));
        task.set(startTriggerMultiEdgeLevels, tVector<double>{levelOfFirst, -3});
        task.set(startTriggerMultiEdgeSlopes, tVector<int32_t>{values::edge::rising, values::edge::falling}).commit();
        setSignal(bench.device("mod1"), "ai1", sine(0, -8, 1, secondsOf(now())));
        EXPECT_NEAR(readSine(bench, task, 10).at(0), expected, 0.01);
    }
}

TEST(AnalogTriggers, listsThatTheUserLeftAloneGrowWithTheSources)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0:3");
    // One source gives one entry and three give three, although the task was already verified with
    // lists for a single source. A list set by the user is not stretched: one hysteresis for three
    // sources is refused.
    EXPECT_EQ(watchedChannels(setAll(task.clock(1e5, 1000), multiEdge(u"mod1/ai0"))).size(), 1u);
    EXPECT_EQ(watchedChannels(setAll(task, multiEdge(u"mod1/ai0:2"))).size(), 3u);
    task.set(startTriggerMultiEdgeHystereses, tVector<double>{0.1});
    EXPECT_EQ(task.verify().takeCode(), statuses::multiEdgeListLengthsDiffer);

    // The reset takes away the error of the lengths, and the next refusal comes to light: without
    // a sample count the clock makes the acquisition continuous, which this trigger does not
    // allow.
    const tStatus2 status = task.reset(startTriggerMultiEdgeHystereses).clock(1e5).verify().takeStatus();
    EXPECT_EQ(status.code(), statuses::conflictingSettings);
    EXPECT_TRUE(mentions(status, "166:attribute 4864 | 25:enum of 4864 10123"));
}

TEST(AnalogTriggers, aListThatIsResetHasAnElementForEachSourceAgain)
{
    for (const uint32_t list : {startTriggerMultiEdgeLevels, startTriggerMultiEdgeHystereses})
    {
        tTestBench bench{"kMOD-Q227"};
        tTestTask task(u"mod1/ai0:1");
        // This verify puts the user's two values to use before the reset, so values that survive
        // it would be seen below.
        setAll(task.clock(1e5, 1000), multiEdge(u"mod1/ai0:1")).set(list, tVector<double>{1, 2}).verify();
        ASSERT_EQ(task.reset(list).clock(2e5, 1000).verify().takeCode(), 0);
        const auto watched = watchedChannels(task);
        ASSERT_EQ(watched.size(), 2u);
        // The second entry is checked because a list that came back with one element would not
        // reach it. The defaults are a level of 0 V and a hysteresis of 205 codes, and the other
        // list was left alone, so both values hold whichever list was reset.
        EXPECT_EQ(std::pair(watched[1].levelCode, watched[1].hysteresisCode), std::pair(0u, 205u));
    }
}

}
