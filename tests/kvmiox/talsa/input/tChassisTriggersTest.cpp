/*
 * Checks when triggers let an input task take its samples, by measuring the times of the samples
 * themselves. A simulated stopwatch feeds the module a signal from which each sample's time can be
 * worked out, while edges are applied to the PFI0 terminal at chosen moments. The expected times
 * follow from those edges and the 1 kHz clock. Further tests cover refusals, exported triggers,
 * terminal names, filter records and the rounding of durations. Lists of settings are joined with
 * + and applied by setAll, and a later set replaces single values.
 */
#include "fixtures/timingCases.h"
#include "fixtures/triggeredTasks.h"
#include "kvmior/records/syncRecords.h"
#include "sim/routing.h"

using namespace attributes;
using namespace nSimulation;
namespace triggerType = values::triggerType;

namespace
{

const tSettings digitalStart{{startTriggerType, triggerType::digitalEdge}, {startTriggerDigitalSource, u"PFI0"}};
const tSettings digitalReference{{referenceTriggerType, triggerType::digitalEdge},
                                 {referenceTriggerDigitalSource, u"PFI0"}};
const tSettings digitalPause{{pauseTriggerType, triggerType::digitalLevel}, {pauseTriggerDigitalSource, u"PFI0"}};

// At 1 kHz, with PFI0 changing at the times given; it starts low. Answers when each sample was taken, in milliseconds.
std::vector<double> sampleTimes(tTestBench& bench, tTestTask& task, const std::vector<double>& edges, size_t count)
{
    // Committing comes before the stopwatch is made, and the edges are timed by that stopwatch, so
    // they must be applied after it and before the read.
    task.commit();
    const tStopwatch stopwatch(bench.device("mod1"));
    terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt(edges));
    std::vector<double> times = task.read(count).at(0);
    // Stopping lets the caller change the settings and run the same task again, as the test that
    // switches a trigger off and on does.
    task.stop();
    for (double& time : times) time = tStopwatch::millisecondsOf(time);
    return times;
}

// In milliseconds, a tenth of the sample period at 1 kHz, so a sample that is one period off is
// noticed.
constexpr double closeEnough = 0.1;

// The line starts low, so the edge at 100 is rising and the one at 250 is falling. Five samples at
// 1 ms end 4 ms after the first.
TEST(ChassisTriggers, aDigitalEdgeStartsTheTaskOnEveryKindOfChassis)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
        for (const auto& [edge, expected] : {std::pair{values::edge::rising, 100.0}, {values::edge::falling, 250.0}})
        {
            tTestBench bench{chassis, "kMOD-Q145"};
            tTestTask task(u"mod1/ai0");
            setAll(task.clock(1000, 5), digitalStart).set(startTriggerDigitalEdge, edge);
            const auto times = sampleTimes(bench, task, {100, 250}, 5);
            ASSERT_EQ(times.size(), 5u) << chassis;
            EXPECT_NEAR(times[0], expected, closeEnough) << chassis;
            EXPECT_NEAR(times[4], expected + 4, closeEnough) << chassis;
        }
}

// No edge is applied to PFI0, so the read gives an empty channel together with the error.
TEST(ChassisTriggers, withoutItsTriggerATaskDeliversNothing)
{
    tTestBench bench{"kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    EXPECT_TRUE(setAll(task.clock(1000, 5), digitalStart).read(5, 10).at(0).empty());
    EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
}

// Both an analog input and a counter refuse the three kinds of trigger without a clock. The last
// entry shows that the same settings pass without a trigger, so the trigger is the cause.
TEST(ChassisTriggers, areRefusedWithoutAClock)
{
    tTestBench bench{"kMOD-Q145", "kMOD-Q197"};
    const tSettings unclocked{{sampleTimingType, values::sampleTimingType::onDemand}};
    for (const char16_t* channel : {u"mod1/ai0", u"mod2/ctr0"})
        expectRefusals(channel, 1000,
                       {{unclocked + digitalStart, statuses::triggerNeedsSampleClock},
                        {unclocked + digitalPause, statuses::triggerNeedsSampleClock},
                        {unclocked + digitalReference, statuses::triggerNeedsSampleClock},
                        {unclocked, 0}});
}

// The rising edge at 5.5 comes when only about six of the 20 pretrigger samples exist, so it is
// ignored. The one at 200.5 counts: samples 181 to 200 come before it and the remaining ten, 201
// to 210, after it.
TEST(ChassisTriggers, aReferenceTriggerKeepsItsPretriggerSamplesAndWaitsUntilItHasThem)
{
    tTestBench bench{"kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(1000, 30), digitalReference).set(pretriggerSamples, 20);
    const auto times = sampleTimes(bench, task, {5.5, 6, 200.5}, 30);
    ASSERT_EQ(times.size(), 30u);
    EXPECT_NEAR(times[0], 181, closeEnough);
    EXPECT_NEAR(times[19], 200, closeEnough);
    EXPECT_NEAR(times[29], 210, closeEnough);
}

// PFI0 is high from 2.5 to 5.5 and again from 50.5. Pausing at high drops the ticks 3, 4 and 5;
// pausing at low keeps just those and goes on at 51. The samples stay on whole milliseconds, as
// the pause leaves out ticks and does not shift them.
TEST(ChassisTriggers, aPauseTriggerHoldsTheClockAtTheLevelChosen)
{
    const struct
    {
        int32_t level;
        std::vector<double> expected;
    } cases[] = {{values::level::high, {0, 1, 2, 6, 7}}, {values::level::low, {3, 4, 5, 51, 52}}};
    for (const auto& c : cases)
    {
        tTestBench bench{"kMOD-Q145"};
        tTestTask task(u"mod1/ai0");
        setAll(task.clock(1000), digitalPause).set(pauseTriggerDigitalLevel, c.level);
        const auto times = sampleTimes(bench, task, {2.5, 5.5, 50.5}, 5);
        ASSERT_EQ(times.size(), 5u);
        for (size_t i = 0; i < times.size(); ++i) EXPECT_NEAR(times[i], c.expected[i], closeEnough) << c.level;
    }
}

TEST(ChassisTriggers, aTriggerThatIsSwitchedOffAndOnAgainLeavesNothingOfItsRouteBehind)
{
    tTestBench bench{"kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(1000, 2), digitalStart).set(startTriggerDigitalEdge, values::edge::falling);
    // Without a trigger the task starts at 0. The falling edge was set only once and must still
    // apply when the trigger comes back, giving 70 and not 30.
    for (const auto& [type, expected] :
         {std::pair{triggerType::digitalEdge, 70.0}, {triggerType::none, 0.0}, {triggerType::digitalEdge, 70.0}})
        EXPECT_NEAR(sampleTimes(bench, task.set(startTriggerType, type), {30, 70}, 2).at(0), expected, closeEnough);
}

TEST(ChassisTriggers, anExportedStartTriggerStartsAnotherTask)
{
    tTestBench bench{"kMOD-Q145", "kMOD-Q145"};
    tTestTask follower(u"mod2/ai0"), leader(u"mod1/ai0");
    // The follower waits on PFI1, which is driven only by the leader's export, so the edge on PFI0
    // can reach it by no other way.
    setAll(follower.clock(1000, 2), digitalStart).set(startTriggerDigitalSource, u"PFI1").commit();
    setAll(leader.clock(1000, 2), digitalStart)
        .set(startTriggerExportTerminals, tVector<tCaseInsensitiveWString>{u"PFI1"});
    EXPECT_EQ(leader.get<std::string>(startTriggerDigitalSource), "/rack1/PFI0");
    leader.commit();

    const tStopwatch stopwatch(bench.device("mod2"));
    terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt({40}));
    // The follower has to be started first, so that it is already waiting when the leader passes
    // its trigger on.
    follower.start();
    leader.start();
    EXPECT_NEAR(tStopwatch::millisecondsOf(follower.read(2).at(0).at(0)), 40, closeEnough);
}

TEST(ChassisTriggers, reachTheEnginesOfBothSegments)
{
    const tSettings analogStart{{startTriggerType, triggerType::analogEdge},
                                {startTriggerAnalogEdgeSource, u"mod2/ai0"},
                                {startTriggerAnalogEdgeLevel, -2.5}};
    // All cases take 30 samples, with PFI0 high from 20.5 to 60.5. The start trigger gives 20.5 to
    // 49.5. The reference trigger keeps 11 to 20 and adds 21 to 40. The pause lets through 0 to 20
    // and then 61 to 69. The analog trigger fires when the signal on mod2 reaches -2.5, at 150.
    const struct
    {
        tSettings settings;
        double first, last;
    } cases[] = {{digitalStart, 20.5, 49.5},
                 {digitalReference + tSettings{{pretriggerSamples, 10}}, 11, 40},
                 {digitalPause + tSettings{{pauseTriggerDigitalLevel, values::level::high}}, 0, 69},
                 {analogStart, 150, 179}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{"kMOD-Q135", "kMOD-Q145", "", "", "", "", "", "", "", "kMOD-Q145"};
        tTestTask task(u"mod1/ai0,mod2/ai0");
        setAll(task.range(-10, 10).clock(1000, 30), c.settings).commit();
        // The twin is never used by name, but making it gives the second module its time signal.
        // Both channels must then show the same times.
        const tStopwatch stopwatch(bench.device("mod1")), twin(bench.device("mod2"));
        terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt({20.5, 60.5}));
        for (const std::vector<double>& channel : task.read(30))
        {
            ASSERT_EQ(channel.size(), 30u);
            EXPECT_NEAR(tStopwatch::millisecondsOf(channel.front()), c.first, closeEnough);
            EXPECT_NEAR(tStopwatch::millisecondsOf(channel.back()), c.last, closeEnough);
        }
    }
}

// The engine number that was requested shows up in the names as it3. They are read after the
// commit, when the engine has been assigned.
TEST(ChassisTriggers, tellTheTerminalsOfTheEngineThatTheTaskGot)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000, 2).set(requestedTimingEngine, 3).commit();
    EXPECT_EQ(task.get<std::string>(startTriggerTerminal), "/rack1/it3/StartTrigger");
    EXPECT_EQ(task.get<std::string>(pauseTriggerTerminal), "/rack1/it3/PauseTrigger");
    EXPECT_EQ(task.get<std::string>(referenceTriggerTerminal), "/rack1/it3/ReferenceTrigger");
}

// Two triggers are active but only the reference trigger asks for a filter, so exactly one
// terminal is listed. The question mark stands where the engine's name would be.
TEST(ChassisTriggers, aFilterIsAttachedToTheTriggerThatAsksForItAndGoesWithItsType)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q145"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(1000, 20), digitalStart + digitalReference).set(referenceTriggerFilterEnable, 1);
    task.set(referenceTriggerFilterEnable + 1, 1e-5).commit();
    const auto filtered = task.records<nKVMRX100::tKMODDeferredFilterRouteSettings>();
    ASSERT_EQ(filtered.size(), 1u);
    ASSERT_EQ(filtered[0]->terminalNames.size(), 1u);
    EXPECT_EQ(asciiOf(filtered[0]->terminalNames[0]), "/rack1/?/ReferenceTrigger");

    // The filter is still enabled in the settings, yet its record has to vanish with the type of
    // the trigger.
    task.set(referenceTriggerType, triggerType::none).commit();
    EXPECT_TRUE(task.records<nKVMRX100::tKMODDeferredFilterRouteSettings>().empty());

    task.set(sampleClockSource, u"PFI0")
        .set(sampleClockFilterEnable, 1)
        .set(sampleClockFilterEnable + 1, 1e-5)
        .commit();
    const auto& names = task.records<nKVMRX100::tKMODDeferredFilterRouteSettings>().at(0)->terminalNames;
    ASSERT_EQ(names.size(), 1u);
    EXPECT_EQ(asciiOf(names[0]), "/rack1/?/SampleClock");
}

TEST(ChassisTriggers, durationsAreWholeTicksOfTheModulesOrNone)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    setAll(task.clock(1e5, 1000), digitalStart);
    // The module's timebase has 20 MHz.
    for (const auto& [asked, coerced] : {std::pair{1.01e-6, 1e-6}, {1.04e-6, 1.05e-6}, {0.0, 0.0}, {-1.0, -1.0}})
        EXPECT_DOUBLE_EQ(task.set(startTriggerFirstDuration, asked).get<double>(startTriggerFirstDuration), coerced);
    // Of the negative values tried, -1 is accepted but -0.5 is refused on verifying.
    EXPECT_EQ(task.set(referenceTriggerSecondDuration, -0.5).verify().takeCode(), statuses::invalidDuration);
}

}
