// What starts and pauses an analog-output task.
#include "fixtures/taskRecords.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "kvtmx5ru/tFilterLineManager.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;
namespace units = values::digitalWidthUnits;

// Checks what triggers, delays and filters do to the moments at which samples leave an analog
// output. Most tests apply edges to the PFI terminals of a simulated chassis, play a short
// staircase and compare its step times in milliseconds. The edges are applied after a commit or
// start, which set the zero that they count from. Others look at refusals, at the filter records
// and timestamps a task leaves, and at an input task that is wired to the output and triggered by
// it or triggers it.
TEST(OutputTriggers, startAndPauseDecideWhenSamplesComeOut)
{
    // PFI0 is high from 3 to 5 ms, PFI1 from 1.5 to 4.5 ms.
    const std::pair<tSettings, tTimes> cases[] = {
        {startAtPFI0, {3, 4, 5}},
        {startAtPFI0 + tSettings{{startTriggerDigitalEdge, values::edge::falling}}, {5, 6, 7}},
        {startAtPFI0 + tSettings{{startDelay, 40000.0}}, {3.5, 4.5, 5.5}},
        {startAtPFI0 + tSettings{{startDelay, 0.00225}, {startDelayUnits, units::seconds}}, {5.25, 6.25, 7.25}},
        {{{startDelay, 1.5}, {startDelayUnits, units::sampleClockPeriods}}, {1.5, 2.5, 3.5}},
        {pauseByPFI1 + tSettings{{pauseTriggerDigitalLevel, values::level::high}}, {0, 1, 5}},
        {pauseByPFI1 + tSettings{{pauseTriggerDigitalLevel, values::level::low}}, {2, 3, 4}},
    };
    for (const char* chassis : {usb, twoSegments, controller})
        for (const auto& each : cases)
        {
            SCOPED_TRACE(std::string(chassis) + ", case " + std::to_string(&each - cases));
            tOutputBench bench{chassis, fourOutputs};
            tOutputTask task(u"mod1/ao0");
            // This commit comes before the edges because they need a zero; start takes it anew for
            // the measurement.
            bench.restartWatch(setAll(task.clock(1000, 3), each.first));
            bench.applyEdges("PFI0", {3, 5});
            bench.applyEdges("PFI1", {1.5, 4.5});
            bench.start(task, {staircase(3)});
            // The same times hold for every chassis. A delay of 40000 ticks moves the start from 3
            // to 3.5 ms, so a tick is 1/80 of a microsecond. A pause while PFI1 is high holds back
            // the samples due at 2, 3 and 4 ms, and the third comes at 5, still in step with the
            // clock. A pause while it is low leaves just 2, 3 and 4.
            EXPECT_EQ(bench.stepTimes(20), each.second);
        }
}

// The delay must fit the clock it is counted with. At 80 MHz, 60 s are 4.8e9 ticks, more than 32
// bits can count. A delay in seconds also can't be turned into ticks if the timebase comes from
// PFI0 and its rate is unknown.
TEST(OutputTriggers, areRefusedWithoutASourceAClockOrAPossibleDelay)
{
    tOutputBench bench{fourOutputs};
    const tSetting edge{startTriggerType, triggerType::digitalEdge};
    const tSetting level{pauseTriggerType, triggerType::digitalLevel};
    const tSetting unclocked{sampleTimingType, onDemand};
    expectRefusals(u"mod1/ao0", 1000,
                   {{{edge, unclocked}, statuses::triggerNeedsSampleClock},
                    {{level, unclocked}, statuses::triggerNeedsSampleClock},
                    {{edge, unclocked, {useOutputControllerOnDemand, 1u}}, statuses::triggerNeedsSampleClock},
                    {{edge, {startTriggerDigitalSource, u""}}, statuses::triggerSourceEmpty},
                    {{level, {pauseTriggerDigitalSource, u""}}, statuses::triggerSourceEmpty},
                    {{{startDelay, 1.0}}, statuses::startDelayTooShort},
                    {{{startDelay, 60.0}, {startDelayUnits, units::seconds}}, statuses::startDelayTooLong},
                    // Left the choice, the chassis takes a timebase slow enough for the delay.
                    {{{startDelay, 60.0}, {startDelayUnits, units::seconds}, {sampleClockTimebaseSource, u""}}, 0},
                    {{{startDelay, 8.0}, {sampleClockSource, u"PFI0"}}, statuses::startDelayConflict},
                    {{{startDelay, 1.0},
                      {startDelayUnits, units::seconds},
                      {sampleClockTimebaseSource, u"PFI0"},
                      {sampleClockTimebaseDivisor, 100u}},
                     statuses::delayNeedsTimebaseRate}});
}

TEST(OutputTriggers, filtersAreSetUpForAsLongAsTheyAreWanted)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        // The start comes from PFI0 and the sample clock from PFI1, so two different terminals
        // need a filter.
        setAll(task.clock(1000, 2), startAtPFI0).set(sampleClockSource, u"PFI1");
        task.set(startTriggerFilterEnable, 1u).set(startTriggerFilterMinimumPulseWidth, 1e-6);
        task.set(sampleClockFilterEnable, 1u).set(sampleClockFilterMinimumPulseWidth, 2e-6);
        bench.start(task, {staircase(2)});
        bench.applyEdges("PFI0", {2, 3});
        bench.applyEdges("PFI1", {1, 1.5, 4, 4.5, 6, 6.5});
        // The clock edge at 1 ms comes before the trigger at 2 ms and is ignored, so the two
        // samples come with the rising edges at 4 and 6 ms.
        EXPECT_EQ(bench.stepTimes(10), (tTimes{4, 6}));

        std::vector<double> widths;
        for (const auto& line : theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines)
            widths.push_back(std::round(line.minimumPulseWidth * 1e6));
        // Sorted because the order in which the filter lines are listed doesn't matter, only that
        // 1 and 2 microseconds are both there.
        std::ranges::sort(widths);
        EXPECT_EQ(widths, (std::vector<double>{1, 2}));
        // A controller learns only now which engine's terminals they belong to.
        const auto attachments = task.records<tKMODDeferredFilterRouteSettings>();
        EXPECT_EQ(attachments.empty() ? 0 : attachments[0]->terminalNames.size(), chassis == controller ? 2u : 0u);

        // Without a trigger and a sample clock the filters have nothing to act on. Their records
        // must go, although the attributes that enable them are still set.
        task.stop().set(startTriggerType, triggerType::none).set(sampleTimingType, onDemand).write({{7}});
        EXPECT_TRUE(task.records<nKVTMX5X100::tFilterLineSettings>().empty());
        EXPECT_TRUE(task.records<tKMODDeferredFilterRouteSettings>().empty());
    }
}

// The onboard clock comes from no terminal, so the filter's line has no source. The samples must
// come out all the same.
TEST(OutputTriggers, aFilterOnTheOnboardClockHasNoSourceLineAndLetsItsSamplesThrough)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        task.clock(1000, 2).set(sampleClockFilterEnable, 1u).set(sampleClockFilterMinimumPulseWidth, 2e-6);
        bench.start(task, {staircase(2)});
        EXPECT_EQ(theRecord<nKVTMX5X100::tFilterLineSettings>(task).lines[0].from.line, nKVTMX5X100::noLine);
        // Both times lie in the middle of a 1 ms period, well away from the steps.
        EXPECT_EQ(bench.levelsAt({0.5, 1.5}), (tLevels{1, 2}));
    }
}

TEST(OutputTriggers, aControllerStartsAtATimeAndStampsTheFirstSample)
{
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0");
    const tTime start = timeOf(2);
    task.clock(1000, 2).set(startTriggerType, triggerType::time).set(startTriggerTime, hostTimeOf(start));
    // 80000 ticks of 80 MHz are 1 ms, so the first sample follows the trigger by that much; this
    // keeps the two timestamps apart.
    task.set(startDelay, 80000.0).set(sampleClockTimestampEnable, 1u).set(startTriggerTimestampEnable, 1u);
    bench.start(task, {staircase(2)});
    // From here on, times count from the trigger, 2 s into the simulation.
    bench.zero = start;
    EXPECT_EQ(bench.stepTimes(10), (tTimes{1, 2}));

    auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status);
    ASSERT_TRUE(waiter);
    const auto millisecondsOf = [&](uint32_t kind) {
        tSSTimeAbsolute time;
        waiter->waitForValidTimestamp(kind, 1, time, task.status);
        // The fraction counts units of 2^-64 s. Only the whole seconds of the start are
        // subtracted, which is enough because it falls on a full second.
        return (static_cast<double>(time.seconds - hostTimeOf(start).seconds) + std::ldexp(time.fraction, -64)) * 1000;
    };
    EXPECT_NEAR(millisecondsOf(values::timestampKind::startTrigger), 0, 1e-3);
    EXPECT_NEAR(millisecondsOf(values::timestampKind::sampleClock), 1, 1e-3);
    // The returned number is of no interest; the call is made for the error it leaves in the
    // task's status.
    millisecondsOf(values::timestampKind::referenceTrigger);
    EXPECT_EQ(task.takeCode(), statuses::attributeNotSupported);
}

TEST(OutputTriggers, anInputWiredToTheOutputReadsItsWaveformWhicheverStartsTheOther)
{
    for (const char* chassis : {usb, network, controller})
        for (const bool outputLeads : {true, false})
        {
            SCOPED_TRACE(std::string(chassis) + (outputLeads ? ", output leads" : ", input leads"));
            tOutputBench bench{chassis, fourOutputs, "kMOD-Q155"};
            setSignal(bench.device("mod2"), "ai0", wiredTo(analogOutputOf(bench.device("mod1"), "ao0")));
            tOutputTask output(u"mod1/ao0");
            tTestTask input(u"mod2/ai0");
            output.clock(1000, 5);
            // One sample more than the output writes, because the first is taken before the output
            // has moved.
            input.clock(1000, 6);
            tTestTask& leader = outputLeads ? output : input;
            tTestTask& follower = outputLeads ? input : output;

            // The leader is committed first, and the terminal of its start trigger is then read
            // back as the source for the follower.
            const std::string trigger = leader.commit().get<std::string>(startTriggerTerminal);
            follower.set(startTriggerType, triggerType::digitalEdge);
            follower.set(startTriggerDigitalSource, std::u16string(trigger.begin(), trigger.end()).c_str());
            output.write({staircase(5)});
            // The follower starts first and waits for the leader's trigger; the other way round it
            // would miss it.
            follower.start();
            // The follower is kept waiting for 7.3 ms, not a whole number of sample periods, so
            // that the match can only come from the trigger.
            bench.clock.advance(std::chrono::microseconds(7300));
            leader.start();

            // The input samples at the trigger, a few ticks before each of the output's steps.
            tLevels read = input.read(6).at(0);
            // Rounding to whole volts removes small errors of conversion, which are far less than
            // a step.
            for (double& level : read) level = std::round(level);
            EXPECT_EQ(read, (tLevels{0, 1, 2, 3, 4, 5}));
        }
}
