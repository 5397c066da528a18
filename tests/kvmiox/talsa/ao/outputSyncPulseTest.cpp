// Analog-output tasks with delta-sigma modules: their common timebase, and the pulse on which they start.
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/ao/outputBench.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;

// Checks how tasks with delta-sigma modules get a common clock and the sync pulse that sets them
// going. The tests configure a task on a simulated chassis, then look at the attributes, records
// and routes that verifying or committing leaves, or start it and measure the steps. The first one
// mixes a four-output module with two delta-sigma modules and expects the same step times from all
// three. The later ones deal with refusals, the source, export and delay of the pulse, time
// triggers, and the order of the commands that are sent.
TEST(OutputSyncPulse, aDeltaSigmaModuleClocksTheWholeTask)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
        const char* timebase;
        // The task asks for 24000 and gets a higher rate that the timebase can be divided to:
        // 13.1072 MHz / 512 = 25600, or 12.8 MHz / 512 = 25000.
        double rate;
    } cases[] = {
        {usb, {}, "/mod2/ao/SampleClockTimebase", 25600},
        {usb, {{sampleClockTimebaseSource, u"/mod3/ao/SampleClockTimebase"}}, "/mod3/ao/SampleClockTimebase", 25600},
        {usb, {{sampleClockTimebaseRate, 13107200.0}}, "/mod2/ao/SampleClockTimebase", 25600},
        {controller, {}, "/rack1/13.1072MHzTimebase", 25600},
        {controller, {{sampleClockTimebaseRate, 12.8e6}}, "/rack1/12.8MHzTimebase", 25000},
        {controller, {{sampleClockTimebaseSource, u"12.8MHzTimebase"}}, "/rack1/12.8MHzTimebase", 25000},
    };
    for (const auto& each : cases)
    {
        SCOPED_TRACE("case " + std::to_string(&each - cases));
        tOutputBench bench{each.chassis, fourOutputs, deltaSigmaOutputs, deltaSigmaOutputs};
        tOutputTask task(u"mod1/ao0, mod2/ao0, mod3/ao0");
        setAll(task.clock(24000, 3), each.settings);
        EXPECT_EQ(task.get<double>(sampleClockRate), each.rate);
        EXPECT_EQ(task.get<std::string>(sampleClockTimebaseSource), each.timebase);
        // The sample clock is mod2's even in the row that takes the timebase from mod3.
        EXPECT_EQ(task.get<std::string>(sampleClockSource), "/mod2/ao/SampleClock");
        EXPECT_EQ(task.get<int32_t>(sampleClockActiveEdge), values::edge::falling);

        bench.start(task, tSamples(3, staircase(3)));
        const tTimes steps = bench.stepTimes(1000);
        ASSERT_EQ(steps.size(), 3u);
        // Three samples span two periods, 2000 / 25600 = 0.078 ms. The tolerance covers the
        // rounding of stepTimes to a microsecond.
        EXPECT_NEAR(steps[2] - steps[0], 2000 / each.rate, 0.001);
        EXPECT_EQ(bench.stepTimes(1000, "mod2"), steps);
        EXPECT_EQ(bench.stepTimes(1000, "mod3"), steps);
    }
}

TEST(OutputSyncPulse, refusesTimingThatTheModulesCannotFollow)
{
    tOutputBench bench{controller, deltaSigmaOutputs};
    const tSettings atTimes{{syncPulseType, values::syncPulseType::time},
                            {syncPulseTime, hostTimeOf(timeOf(100))},
                            {startTriggerType, triggerType::time}};
    // The pulse is fixed at 100 s and only the start moves. A start at 101 s leaves the modules
    // time enough, one a microsecond after the pulse doesn't, and both times must use the same
    // timescale.
    const auto startingAt = [&](double seconds, int32_t timescale = values::timescale::hostTime) {
        tSettings settings = atTimes;
        settings.insert(settings.end(), {{startTriggerTime, hostTimeOf(timeOf(seconds))},
                                         {syncPulseTimescale, values::timescale::hostTime},
                                         {startTriggerTimescale, timescale}});
        return settings;
    };
    // Rows with the code 0 are the ones that must pass; they show that their neighbours fail for
    // the stated reason alone.
    expectRefusals(u"mod1/ao0", 25600,
                   {{{{acquisitionType, singlePoints}}, statuses::syncPulseWithSinglePoint},
                    {{{sampleClockSource, u"PFI0"}}, statuses::sampleClockSourceNotPossible},
                    {{{sampleClockSource, u"/mod1/ao/SampleClock"}}, 0},
                    {{{sampleClockTimebaseSource, u"10MHzTimebase"}, {sampleClockTimebaseRate, 12.8e6}},
                     statuses::timebaseMismatch},
                    {{{sampleClockTimebaseSource, u"/mod1/ao/SampleClockTimebase"}, {sampleClockTimebaseRate, 12.8e6}},
                     statuses::timebaseMismatch},
                    {startingAt(101), 0},
                    {startingAt(100.000001), statuses::startTimeTooCloseToSyncPulse},
                    {startingAt(101, values::timescale::domainTime), statuses::timescalesDiffer}});

    tOutputTask task(u"mod1/ao0");
    // Only the timing type is set, without a rate, which is refused until the user allows a
    // default.
    task.set(sampleTimingType, values::sampleTimingType::sampleClock);
    EXPECT_EQ(task.verify().takeCode(), statuses::sampleClockRateMissing);
    EXPECT_EQ(task.set(allowDefaultSampleClockRate, 1u).verify().takeCode(), 0);
}

// The pulse travels on SyncPulse0 unless the user names another SyncPulse line, which then serves
// directly. Another source such as PFI0 is routed onto SyncPulse0. The chassis generates the pulse
// only if no source is given; exporting it makes no difference to that.
TEST(OutputSyncPulse, isGeneratedOrTakenFromWhereTheUserSays)
{
    const struct
    {
        tSettings settings;
        const char* line;
        const char* connection;
        bool generated;
    } cases[] = {
        {{}, "/rack1/SyncPulse0", "/rack1/Software -> /rack1/SyncPulse0", true},
        {{{syncPulseExportTerminals, nameList(u"PFI0")}},
         "/rack1/SyncPulse0",
         "/rack1/SyncPulse0 -> /rack1/PFI0",
         true},
        {{{syncPulseSource, u"PFI0"}}, "/rack1/SyncPulse0", "/rack1/PFI0 -> /rack1/SyncPulse0", false},
        {{{syncPulseSource, u"SyncPulse3"}},
         "/rack1/SyncPulse3",
         "/rack1/SyncPulse3 -> /rack1/Slot2/ConvertPulse (2)",
         false},
    };
    for (const auto& [settings, line, connection, generated] : cases)
    {
        SCOPED_TRACE(connection);
        tOutputBench bench{controller, "", deltaSigmaOutputs};
        tOutputTask task(u"mod1/ao0");
        // Routes are looked up after the commit, so the task needn't be started.
        EXPECT_EQ(setAll(task.clock(25600), settings).commit().get<std::string>(syncPulseTerminal), line);
        EXPECT_TRUE(isConnected(connection));
        EXPECT_EQ(theRecord<tKMODChassisSyncPulseGeneratorSettings>(task).generatesPulse, generated);
    }
}

TEST(OutputSyncPulse, isExportedOnlyWhereTheChassisMakesOne)
{
    const tSettings exported{{syncPulseExportTerminals, nameList(u"PFI1")}},
        none{{syncPulseExportTerminals, nameList(u"")}};
    tOutputBench bench{fourOutputs, deltaSigmaOutputs};
    // mod1 alone is no delta-sigma module, so its task has no pulse to export.
    expectRefusals(u"mod1/ao0", 25600, {{exported, -200452, "166:attribute 8764"}, {none, 0}});
    // Here there is a pulse, but it comes from PFI0 instead of being made by the chassis, so the
    // export is refused with a different code.
    expectRefusals(u"mod2/ao0", 25600,
                   {{exported + tSettings{{syncPulseSource, u"PFI0"}}, -201092, "166:attribute 8764"}});

    tOutputTask task(u"mod1/ao0");
    // The attribute can still be found on a task that has no pulse, even though setting terminals
    // for it is refused.
    EXPECT_NE(task.clock(1000).verify().attribute(onTiming(), syncPulseExportTerminals), nullptr);
}

TEST(OutputSyncPulse, fromAFastClockLetsNothingOut)
{
    tOutputBench bench{deltaSigmaOutputs};
    tOutputTask task(u"mod1/ao0");
    bench.start(task.clock(25600, 3).set(syncPulseSource, u"20MHzTimebase"), {staircase(3)});
    // An empty list means that the output never rose above half a volt in the whole second
    // watched.
    EXPECT_EQ(bench.stepTimes(1000), tTimes());
}

TEST(OutputSyncPulse, theStartWaitsWholeMillisecondsForTheModulesUnlessATriggerTellsWhen)
{
    tOutputBench bench{"", deltaSigmaOutputs, "", "", deltaSigmaOutputs};
    tOutputTask task(u"mod1/ao0, mod2/ao0");
    // Verifies anew on each call, so that the record reflects the settings made since the last
    // one.
    const auto wait = [&] {
        return theRecord<tKMODChassisSyncPulseGeneratorSettings>(task.verify()).delayMilliseconds;
    };
    const auto slowDelay = task.clock(1600).get<double>(moduleDelay);
    EXPECT_EQ(wait(), std::ceil(slowDelay * 1000));
    const auto fastDelay = task.clock(51200).get<double>(moduleDelay);
    // The delays must lie more than 2 ms apart. Then the wait for the slow clock can't be mistaken
    // for the fast one's, nor for the one that is a millisecond longer below.
    ASSERT_LT(fastDelay + 0.002, slowDelay);
    EXPECT_EQ(wait(), std::ceil(fastDelay * 1000));
    // Adds what is missing to the next whole millisecond and 0.01 ms more. A delay of 2.3 ms would
    // get 0.71 ms, making 3.01 ms, so the wait grows from 3 to 4.
    task.set(addedModuleDelay, std::ceil(fastDelay * 1000) / 1000 - fastDelay + 1e-5);
    EXPECT_EQ(wait(), std::ceil(fastDelay * 1000) + 1);
    // A delay given by the user replaces the computed one: half a second is 500 ms.
    task.set(syncPulseDelay, 0.5);
    EXPECT_EQ(wait(), 500u);

    // 0x12 has bits 1 and 4 set, for the two delta-sigma modules at the second and fifth place of
    // the bench.
    EXPECT_EQ(theRecord<tTandemKMODCartridgeSyncPulseChangeDetectionSettings>(task).slotMask, 0x12u);
    bench.start(task, {{1, 2}, {1, 2}});
    // Unreserving before the comparison brings the commands of the whole life of the task into the
    // list, whose order is part of what is checked.
    task.unreserve();
    EXPECT_EQ(commandsTo(bench, {"PulseGenerator", "PulseChangeDetection", "OutputTimingController"}),
              "PulseChangeDetection 1, PulseGenerator 1, OutputTimingController 1, "
              "OutputTimingController 4100, PulseChangeDetection 4100, PulseGenerator 4100, "
              "PulseChangeDetection 2, OutputTimingController 2, OutputTimingController 3, "
              "PulseChangeDetection 3, PulseGenerator 4101, PulseChangeDetection 4101, "
              "OutputTimingController 4101, OutputTimingController 4, PulseGenerator 4, "
              "PulseChangeDetection 4, ");
    // With a trigger to start the task, the record for detecting the pulse is gone.
    EXPECT_TRUE(
        setAll(task, startAtPFI0).verify().records<tTandemKMODCartridgeSyncPulseChangeDetectionSettings>().empty());
}

// A slave generates no pulse. Its change detection is still reserved and released, but the
// commands 2 and 3, which the test above sees around the start, do not appear.
TEST(OutputSyncPulse, isNeitherMadeNorSetOffByASlave)
{
    tOutputBench bench{deltaSigmaOutputs};
    tOutputTask task(u"mod1/ao0");
    bench.start(task.clock(25600).set(syncRole, values::syncRole::slave), {{1}});
    EXPECT_EQ(theRecord<tKMODChassisSyncPulseGeneratorSettings>(task.stop()).generatesPulse, 0u);
    EXPECT_EQ(commandsTo(bench, {"PulseChangeDetection"}),
              "PulseChangeDetection 1, PulseChangeDetection 4100, PulseChangeDetection 4101, ");
}

TEST(OutputSyncPulse, comesFromATimeTriggerThatIsGivenBackWhenItIsNoLongerWanted)
{
    tOutputBench bench{controller, deltaSigmaOutputs};
    tOutputTask task(u"mod1/ao0");
    task.clock(25600, 2).set(syncPulseType, values::syncPulseType::time).set(syncPulseTime, hostTimeOf(timeOf(2)));
    task.set(startTriggerType, triggerType::time).set(startTriggerTime, hostTimeOf(timeOf(3)));
    bench.start(task, {staircase(2)});
    EXPECT_TRUE(isConnected("/rack1/TimeTrigger0 -> /rack1/SyncPulse0"));
    EXPECT_EQ(theRecord<tKMODChassisSyncPulseGeneratorSettings>(task).generatesPulse, 0u);
    // Steps are counted from the trigger's time instead of from the call of start, which lay well
    // before it.
    bench.zero = timeOf(3);
    // The first sample comes at the trigger itself, the second a period later: 1000 / 25600 =
    // 0.0390625 ms, rounded to 0.039.
    EXPECT_EQ(bench.stepTimes(10), (tTimes{0, 0.039}));
    task.stop();
    // Each command appears twice, because both the pulse and the start have a time trigger of
    // their own.
    EXPECT_EQ(commandsTo(bench, {"TimeTrigger"}), "TimeTrigger 1, TimeTrigger 1, TimeTrigger 4100, TimeTrigger 4100, "
                                                  "TimeTrigger 2, TimeTrigger 2, TimeTrigger 4101, TimeTrigger 4101, ");

    // The same task is committed again without time triggers. The pulse must return to its
    // software source, and no time-trigger record may be left over.
    task.set(syncPulseType, values::syncPulseType::automatic).set(startTriggerType, triggerType::none).commit();
    EXPECT_TRUE(isConnected("/rack1/Software -> /rack1/SyncPulse0"));
    EXPECT_TRUE(task.records<tChassisPeltoTimeTriggerSettings>().empty());
}

// The first verification works out a timebase source and rate. If these were kept as though the
// user had set them, a rate or a source given alone later would be judged against stale values. So
// a task that was verified before must be refused with the same code as a fresh one.
TEST(OutputSyncPulse, theTimebaseOfAnEarlierVerificationDoesNotCompleteWhatTheUserSaysLater)
{
    const std::pair<tSettings, int32_t> cases[] = {{{{sampleClockTimebaseRate, 12e6}}, statuses::timebaseMismatch},
                                                   {{{sampleClockTimebaseSource, u"PFI0"}}, statuses::valueOutOfRange}};
    tOutputBench bench{deltaSigmaOutputs};
    for (const auto& [half, code] : cases)
    {
        tOutputTask fresh(u"mod1/ao0"), verified(u"mod1/ao0");
        EXPECT_EQ(setAll(fresh.clock(20000), half).verify().takeCode(), code);
        EXPECT_EQ(setAll(verified.clock(20000).verify(), half).verify().takeCode(), code);
    }
}
