// When the samples of an analog-output task come out: its clock and its engine.
#include "fixtures/taskComparison.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "numbers/controls.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

// Verifies the task on each call, so this is more than a read. The reference leads into the task's
// records, and the callers read a field from it at once instead of keeping it over another
// verification.
const tOutputTimingControllerSettings& engineOf(tTestTask& task)
{
    return theRecord<tOutputTimingControllerSettings>(task.verify());
}

}

TEST(OutputClock, samplesComeAtTheNearestRateThatTheTimebaseGives)
{
    const struct
    {
        tSettings settings;
        // The divisor is rounded to the nearest whole number and the rate follows from it. 80e6 /
        // 7000 is 11428.57, so 11429 gives 6999.74 Hz; 1e5 / 3000 is 33.33, so 33 gives 3030.3 Hz.
        // A divisor set by the user wins over the 1000 Hz of the clock: 80e6 / 40000 is 2000.
        double rate;
        // A slow rate moves to a slower timebase because the divisor has 32 bits. For 0.01 Hz, 80
        // MHz would need 8e9, which does not fit, while 20 MHz needs 2e9. For 0.001 Hz even 20 MHz
        // would need 2e10, so 100 kHz is taken with 1e8.
        const char* timebase;
    } cases[] = {
        {{{sampleClockRate, 7000.0}}, 80e6 / 11429, "/rack1/80MHzTimebase"},
        {{{sampleClockRate, 3000.0}, {sampleClockTimebaseSource, u"100kHzTimebase"}},
         1e5 / 33,
         "/rack1/100kHzTimebase"},
        {{{sampleClockRate, 7000.0}, {sampleClockTimebaseSource, u""}, {sampleClockTimebaseRate, 20e6}},
         20e6 / 2857,
         "/rack1/20MHzTimebase"},
        {{{sampleClockTimebaseDivisor, 40000u}}, 2000, "/rack1/80MHzTimebase"},
        {{{sampleClockRate, 0.01}, {sampleClockTimebaseSource, u"OnboardClock"}}, 0.01, "/rack1/20MHzTimebase"},
        {{{sampleClockRate, 0.001}, {sampleClockTimebaseSource, u"OnboardClock"}}, 0.001, "/rack1/100kHzTimebase"},
        {{{sampleClockRate, 300.0}, {sampleClockTimebaseSource, u"PFI0"}, {sampleClockTimebaseRate, 50e3}},
         50e3 / 167,
         "/rack1/PFI0"},
    };
    for (const char* chassis : {usb, controller})
        for (const auto& [settings, rate, timebase] : cases)
        {
            SCOPED_TRACE(std::string(chassis) + " " + timebase + " " + std::to_string(rate));
            tOutputBench bench{chassis, fourOutputs};
            // Present in every case, but only the last one counts it: 50e3 / 300 is 166.67, which
            // becomes 167.
            terminalOf(bench.device("rack1"), "PFI0").apply(squareWave(50e3));
            tOutputTask task(u"mod1/ao0");
            // The settings of the case come after the clock, so that a rate among them replaces
            // the 1000 Hz.
            setAll(task.clock(1000, 3), settings);
            EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), rate);
            EXPECT_EQ(task.get<std::string>(sampleClockTimebaseSource), timebase);

            bench.start(task, {staircase(3)});
            // Times are in milliseconds, so 5000 / rate is five sample periods, enough for the
            // three samples at any of the rates.
            const tTimes steps = bench.stepTimes(5000 / rate);
            ASSERT_EQ(steps.size(), 3u);
            // Measures the two periods between the first and the third step, which leaves the
            // delay of the start out of it.
            EXPECT_NEAR(steps[2] - steps[0], 2000 / rate, 0.002);
        }
}

TEST(OutputClock, aLaterVerificationStartsFromWhatWasAskedFor)
{
    tOutputBench bench{fourOutputs};
    tOutputTask task(u"mod1/ao0");
    task.clock(7000, 3).set(sampleClockTimebaseSource, u"100kHzTimebase").verify();
    // The 100 kHz timebase had turned 7000 into 1e5 / 14, about 7142.86. Had the new calculation
    // begun there, 80 MHz would have given 7142.86 again, so the result shows that it began at
    // 7000.
    EXPECT_DOUBLE_EQ(task.set(sampleClockTimebaseSource, u"").get<double>(sampleClockRate), 80e6 / 11429);
    EXPECT_EQ(task.set(sampleClockRate, 0.001).get<std::string>(sampleClockTimebaseSource), "/rack1/100kHzTimebase");
}

TEST(OutputClock, aClockFromOutsideIsFollowedOnItsEdgeAndCanBePassedOn)
{
    for (const char* chassis : {usb, controller})
        for (const auto& [edge, times] :
             {std::pair(values::edge::rising, tTimes{3, 10, 30}), {values::edge::falling, {5, 14, 31}}})
        {
            tOutputBench bench{chassis, fourOutputs};
            tOutputTask task(u"mod1/ao0");
            task.clock(1000, 3).set(sampleClockSource, u"PFI0").set(sampleClockActiveEdge, edge);
            task.set(sampleClockExportTerminals, nameList(u"PFI1"));
            bench.start(task, {staircase(3)});
            // The edges alternate: the line rises at 3, 10, 30 and 40 and falls at 5, 14, 31 and
            // 41. The last pair comes after the third sample and must cause no further step.
            bench.applyEdges("PFI0", {3, 5, 10, 14, 30, 31, 40, 41});
            EXPECT_EQ(bench.stepTimes(50), times) << chassis;
            EXPECT_TRUE(isConnected(task.get<std::string>(sampleClockTerminal) + " -> /rack1/PFI1"));
        }
}

TEST(OutputClock, aTimebaseIsInvertedToCountItsFallingEdges)
{
    tOutputBench bench{fourOutputs};
    tOutputTask task(u"mod1/ao0");
    task.clock(250).set(sampleClockTimebaseSource, u"PFI0").set(sampleClockTimebaseRate, 500.0);
    // Falling comes first, so that the second commit of the same task has to take the inversion
    // away again.
    for (const auto& [edge, polarity] : {std::pair(values::edge::falling, " (2)"), {values::edge::rising, ""}})
    {
        task.set(sampleClockTimebaseActiveEdge, edge).commit();
        const std::string route = std::string("/rack1/PFI0 -> /rack1/ao/SampleClockTimebase") + polarity;
        EXPECT_TRUE(isConnected(route));
    }
}

TEST(OutputClock, aTimebaseTakesTheFastPathsWhenItIsSharedOrComesFromAfar)
{
    const struct
    {
        // The same source can lead to different terminals. A role in synchronisation moves the 20
        // MHz and the timebase of mod2 to the paths that end in HF, while some other sources use
        // them without any role.
        const char16_t* source;
        int32_t role;
        const char* connection;
    } cases[] = {
        {u"20MHzTimebase", values::syncRole::none, "/rack1/20MHzTimebase -> /rack1/ot0/SampleClockTimebase"},
        {u"20MHzTimebase", values::syncRole::master, "/rack1/20MHzTimebaseHF -> /rack1/ot0/SampleClockTimebaseHF"},
        {u"10MHzTimebase", values::syncRole::none, "/rack1/10MHzTimebase -> /rack1/ot0/SampleClockTimebaseHF"},
        {u"/mod2/ao/SampleClockTimebase", values::syncRole::none,
         "/mod2/ao/SampleClockTimebase -> /rack1/ot0/SampleClockTimebase"},
        {u"/mod2/ao/SampleClockTimebase", values::syncRole::slave,
         "/mod2/OversampleHF -> /rack1/ot0/SampleClockTimebaseHF"},
        {u"/mod2/port0line3", values::syncRole::none, "/mod2/port0line3HF -> /rack1/ot0/SampleClockTimebaseHF"},
        {u"/mod3/ao/SampleClockTimebase", values::syncRole::none,
         "/mod3/OversampleHF -> /rack1/ot0/SampleClockTimebaseHF"},
    };
    // The second chassis in this list takes the module after it, so mod3 sits in another chassis
    // than mod1. That is why its timebase takes the HF path without a role, unlike that of mod2.
    tOutputBench bench{controller, fourOutputs, deltaSigmaOutputs, usb, deltaSigmaOutputs};
    for (const auto& [source, role, connection] : cases)
    {
        tOutputTask task(u"mod1/ao0");
        task.clock(1000).set(sampleClockTimebaseSource, source).set(sampleClockTimebaseDivisor, 1000u);
        // The terminal reads the same in every case, even where the connection really ends at the
        // HF one, so only the check of the connection tells the paths apart.
        EXPECT_EQ(task.set(syncRole, role).commit().get<std::string>(sampleClockTimebaseTerminal),
                  "/rack1/ot0/SampleClockTimebase");
        EXPECT_TRUE(isConnected(connection));
    }
}

TEST(OutputClock, refusesWhatTheChassisCannotMake)
{
    tOutputBench bench{fourOutputs, "kMOD-Q124"};
    // Four channels need a divisor of at least 14, which makes the chassis' limit 80e6 / 14, about
    // 5.71 MHz. A divisor of 13 fails there, while 14 passes it and fails at the module's lower
    // limit. Cases with code 0 are the accepted neighbours of refused ones: 100 kHz beside 100.1
    // kHz, and one sample fewer than 4096 * 16777215.
    expectRefusals(
        u"mod1/ao0:3", 1000,
        {{{{sampleClockRate, 6e6}},
          statuses::sampleClockRateTooHigh,
          "43:attribute 4932 | 83:6e+06 | 136:5.71429e+06 | 45:4"},
         {{{sampleClockTimebaseDivisor, 13u}},
          statuses::sampleClockRateTooHigh,
          "43:attribute 6379 | 83:13 | 116:14 | 136:"},
         {{{sampleClockTimebaseDivisor, 14u}}, statuses::rateAboveModuleMaximum},
         {{{sampleClockRate, 100.1e3}}, statuses::rateAboveModuleMaximum},
         {{{sampleClockRate, 100e3}}, 0},
         {{{sampleClockRate, 0.01}}, statuses::timebaseDivisorClamped},
         {{{sampleClockRate, 90e3}, {sampleClockTimebaseSource, u"100kHzTimebase"}}, statuses::sampleClockRateTooHigh},
         {{{sampleClockTimebaseSource, u"20MHzTimebase"}, {sampleClockTimebaseRate, 80e6}}, statuses::timebaseMismatch},
         {{{sampleClockTimebaseSource, u""}, {sampleClockTimebaseRate, 1e6}}, statuses::timebaseMismatch},
         {{{sampleClockTimebaseSource, u"PFI0"}}, statuses::divisorNeedsTimebaseRate},
         {{{sampleClockTimebaseSource, u"/rack2/20MHzTimebase"}}, statuses::valueOutOfRange},
         {{{sampleClockTimebaseExportTerminals, nameList(u"PFI0")}}, statuses::attributeNotSupported},
         {{{useOutputControllerOnDemand, 1u}}, statuses::controllerOptionNeedsOnDemand},
         {{{samplesPerChannel, uint64_t{1}}}, statuses::valueOutOfRange},
         {{{samplesPerChannel, uint64_t{4096} * 16777215}}, statuses::valueOutOfRange},
         {{{samplesPerChannel, uint64_t{4096} * 16777215 - 1}}, 0}});

    tOutputTask task(u"mod1/ao0:3");
    // Reports the limit of the module, as it is far below what the chassis could do with four
    // channels.
    EXPECT_EQ(task.clock(1000).get<double>(maximumSampleClockRate), 100e3);
}

TEST(OutputClock, aFiniteTaskEndsAfterItsCountHoweverManyLoopsThatTakes)
{
    // The counts lie at and around multiples of 4096, where a count split into loops could come
    // out one sample wrong.
    for (const uint64_t samples : {2u, 4096u, 4097u, 2 * 4096u, 20000u})
    {
        tOutputBench bench{fourOutputs};
        tOutputTask task(u"mod1/ao0");
        bench.start(task.clock(100e3, samples), {staircase(7)});
        // The seven written values repeat until the count is reached, so the final level tells
        // which sample was last. For 4097 samples, 4096 % 7 + 1 is 2; for 20000 it is 1. The
        // longest run takes 200 ms at 100 kHz, so at 300 ms each one has ended.
        EXPECT_EQ(bench.levelsAt({300}), tLevels{static_cast<double>((samples - 1) % 7 + 1)}) << samples;
    }
}

TEST(OutputRateChange, takesEffectWhileTheTaskRunsAndStaysForTheNextRun)
{
    for (const char* chassis : {usb, network, controller})
    {
        SCOPED_TRACE(chassis);
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        // Verified, so that the rate has its way to the engine, but without an engine yet.
        task.clock(10, 6).verify().set(sampleClockRate, 1000.0);
        bench.start(task, {staircase(6)});
        bench.runUntil(2.5);
        // 80e6 / 250.00001 rounds to a divisor of 320000, so the rate reads back as exactly 250.
        task.set(sampleClockRate, 250.00001);
        EXPECT_EQ(task.get<double>(sampleClockRate), 250);
        EXPECT_EQ(task.get<uint32_t>(sampleClockTimebaseDivisor), 320000u);
        // The change comes at 2.5 ms, in the middle of a period. That period still ends at 3 by
        // the old rate, and only then do the steps come 4 ms apart.
        EXPECT_EQ(bench.stepTimes(20), (tTimes{0, 1, 2, 3, 7, 11}));
        // Unreserved and verified anew, the task must still hold the changed divisor for its next
        // run.
        EXPECT_EQ(engineOf(task.unreserve()).output.divisor, 320000u);
    }
}

TEST(OutputRateChange, givesWayToTheUsersDivisorAtTheNextVerification)
{
    tOutputBench bench{fourOutputs};
    tOutputTask task(u"mod1/ao0");
    // The divisor of 80000 means 1000 Hz and overrides the 10 Hz of the clock. The rate is changed
    // only after the reservation, so it goes to the engine and not through a verification.
    task.clock(10).set(sampleClockTimebaseDivisor, 80000u).reserve().set(sampleClockRate, 250.0);
    EXPECT_EQ(task.get<uint32_t>(sampleClockTimebaseDivisor), 320000u);
    // Unreserving ends the effect of the change: the next verification calculates from the user's
    // divisor again, and 80e6 / 80000 is 1000 Hz.
    EXPECT_EQ(task.unreserve().get<uint32_t>(sampleClockTimebaseDivisor), 80000u);
    EXPECT_EQ(task.get<double>(sampleClockRate), 1000);
    // The change must leave nothing behind in the task that a new one with the same settings would
    // not have.
    EXPECT_EQ(differenceFromNewTask(task.task), "");
}

TEST(OutputRateChange, thatIsRefusedLeavesTheOldRate)
{
    const std::string engine = "nKVMRX100::tOutputTimingControllerSupervisor";
    tOutputBench bench{fourOutputs, fourOutputs};
    tOutputTask task(u"mod1/ao0:3, mod2/ao0");
    bench.start(task.clock(1000, 5).set(sampleClockTimebaseSource, u"20MHzTimebase"), {5, staircase(5)});
    // Two answers are prepared for three attempts, because the first rate is refused before the
    // engine is asked. The engine then refuses once by status and once by answering with a divisor
    // of 0.
    bench.answerInTurn(engine, controls::primitive::setSampleClockDivisor,
                       {{.status = scriptedRefusal}, {bytesOf(uint32_t{0})}});

    // The first would become 5 MHz, but five channels take 17 ticks of 80 MHz.
    for (const auto& [rate, code] : {std::pair(4.6e6, statuses::updateRateTooHigh), {500, scriptedRefusal}, {500, 0}})
    {
        // 4.6 MHz itself is below the limit of 80e6 / 17, about 4.71 MHz. It is the rounding of
        // 20e6 / 4.6e6 from 4.35 to 4 that takes it over. The last attempt reports no error, and
        // still the old rate has to stay.
        EXPECT_EQ(task.set(sampleClockRate, rate).takeCode(), code);
        EXPECT_EQ(task.get<double>(sampleClockRate), 1000);
        EXPECT_EQ(task.get<uint32_t>(sampleClockTimebaseDivisor), 20000u);
    }
    EXPECT_EQ(bench.stepTimes(20), (tTimes{0, 1, 2, 3, 4}));
}

TEST(OutputRateChange, isRefusedUnlessTheEngineDividesATimebaseOfKnownRate)
{
    tOutputBench bench{fourOutputs, deltaSigmaOutputs};
    // In the first case the engine divides nothing, as the clock comes from outside; in the second
    // the module is a delta-sigma one. In the third the engine does divide, but only the divisor
    // is given, so the rate of the timebase is unknown.
    const std::pair<const char16_t*, tSettings> cases[] = {
        {u"mod1/ao0", {{sampleClockSource, u"PFI0"}}},
        {u"mod2/ao0", {}},
        {u"mod1/ao0", {{sampleClockTimebaseSource, u"PFI0"}, {sampleClockTimebaseDivisor, 50u}}}};
    for (const auto& [channel, settings] : cases)
    {
        tOutputTask task(channel);
        bench.start(setAll(task.clock(25600), settings), {staircase(3)});
        // Read back and not assumed, since the rate may differ from the 25600 that was asked for.
        const auto before = task.get<double>(sampleClockRate);
        EXPECT_EQ(task.set(sampleClockRate, 12800.0).takeCode(), statuses::attributeReadOnly);
        EXPECT_EQ(task.get<double>(sampleClockRate), before);
    }
}

TEST(OutputEngines, aChassisHasOneForAnalogOutput)
{
    tOutputBench bench{fourOutputs, fourOutputs};
    tOutputTask first(u"mod1/ao0"), second(u"mod2/ao0");
    EXPECT_EQ(first.clock(1000).reserve().get<std::string>(sampleClockTerminal), "/rack1/ao/SampleClock");
    EXPECT_EQ(first.get<std::string>(sampleClockSource), "/rack1/ao/SampleClockTimebase");
    // The first task still holds the engine by its reservation, so the second cannot have it.
    EXPECT_EQ(second.clock(1000).reserve().takeCode(), statuses::deviceTaken);
    // On demand the second task needs no engine and runs although the first has not let go of it.
    bench.start(second.set(sampleTimingType, onDemand), {{3}});
    EXPECT_EQ(bench.levelsAt({1}, "mod2"), tLevels{3});
}

TEST(OutputEngines, aControllerHandsOutAFreeOneUnlessTheTaskNeedsACertainOne)
{
    tOutputBench bench{controller, fourOutputs, fourOutputs, fourOutputs, fourOutputs};
    tOutputTask chosen(u"mod1/ao0"), any(u"mod2/ao0"), fromMemory(u"mod3/ao0");
    chosen.clock(1000, 2).set(requestedTimingEngine, 0u);
    // The requested engine is known from the start, so its terminals have names before anything is
    // reserved. The next task has made no request and gets an error for the same kind of question.
    EXPECT_EQ(chosen.get<std::string>(pauseTriggerTerminal), "/rack1/ot0/PauseTrigger");
    any.clock(500, 2).get<std::string>(sampleClockTerminal);
    EXPECT_EQ(any.takeCode(), statuses::runtimeNotAvailable);
    fromMemory.clock(250, 2).set(aoUseOnlyOnboardMemory, 1u).set(outputBufferSize, uint64_t{2});

    for (tTestTask* task : {&chosen, &any, &fromMemory}) bench.restartWatch(task->write({staircase(2)}));
    for (tTestTask* task : {&chosen, &any, &fromMemory}) task->start();
    // Engine 0 was asked for by the first task, so this one is given engine 1, and its terminals
    // can now be named.
    EXPECT_EQ(any.get<std::string>(sampleClockTerminal), "/rack1/ot1/SampleClock");
    EXPECT_EQ(any.get<std::string>(sampleClockSource), "/rack1/ot1/SampleClockTimebase");
    // A task that uses only onboard memory is given engine 6, even though lower ones are free.
    EXPECT_EQ(fromMemory.get<std::string>(startTriggerTerminal), "/rack1/ot6/StartTrigger");
    // The three tasks run at the same time at 1000, 500 and 250 Hz, so their steps lie 1, 2 and 4
    // ms apart.
    EXPECT_EQ(bench.stepTimes(9, "mod1"), (tTimes{0, 1}));
    EXPECT_EQ(bench.stepTimes(9, "mod2"), (tTimes{0, 2}));
    EXPECT_EQ(bench.stepTimes(9, "mod3"), (tTimes{0, 4}));

    const tSetting singlePoint{acquisitionType, singlePoints};
    // Engine 7 is accepted for ordinary samples but not for single points. Use of only the onboard
    // memory conflicts with engine 5, and the message names both the 5 that was asked for and the
    // 6 that is needed.
    expectRefusals(u"mod4/ao0", 1000,
                   {{{{requestedTimingEngine, 7u}}, 0},
                    {{{requestedTimingEngine, 7u}, singlePoint}, statuses::conflictingSettings},
                    {{{requestedTimingEngine, 5u}, {aoUseOnlyOnboardMemory, 1u}},
                     statuses::conflictingSettings,
                     "166:attribute 10790 | 36:5 | 19:6 | 86:attribute 6202 | 83:1"},
                    {{singlePoint, {sampleTimingType, onDemand}}, statuses::singlePointOnDemand}});
    tOutputTask last(u"mod4/ao0");
    EXPECT_EQ(engineOf(last.clock(1000)).controller.engineMask, 0xFFu);
    // Each engine has a bit in the mask. 0xFF offers engines 0 to 7, and 0x7F leaves out engine 7,
    // in keeping with its refusal for single points above.
    EXPECT_EQ(engineOf(last.set(acquisitionType, singlePoints)).controller.engineMask, 0x7Fu);
}

TEST(OutputEngines, theSegmentOfTheFirstModuleClocksAndTriggersBoth)
{
    // The first module is the first in the chassis, not in the channel list: with mod2 named
    // before mod1, the engine is still that of segment 1.
    for (const auto& [channels, engine] :
         {std::pair(u"mod2/ao0", "/rack1/Segment2/ao/"), {u"mod2/ao0, mod1/ao0", "/rack1/Segment1/ao/"}})
    {
        tOutputBench bench{twoSegments, fourOutputs, "", "", "", "", "", "", "", fourOutputs};
        tOutputTask task(channels);
        setAll(task.clock(1000, 3), startAtPFI0 + pauseByPFI1).set(pauseTriggerDigitalLevel, values::level::high);
        EXPECT_EQ(task.get<std::string>(startTriggerTerminal), engine + std::string("StartTrigger"));
        EXPECT_EQ(task.get<std::string>(sampleClockSource), engine + std::string("SampleClockTimebase"));
        // There are one or two channels, so one less gives the expected flag: 0 for mod2 alone, 1
        // when both segments take part.
        EXPECT_EQ(engineOf(task).output.bothSegments, task.task.channels().size() - 1);
        bench.start(task, tSamples(task.task.channels().size(), staircase(3)));
        bench.applyEdges("PFI0", {2, 3});
        // The line is high from 3.5 to 5.5 and so pauses the task. The third sample, due at 4,
        // comes at 6.
        bench.applyEdges("PFI1", {3.5, 5.5});
        EXPECT_EQ(bench.stepTimes(10, "mod2"), (tTimes{2, 3, 6}));
        // In the case without mod1 its output must not move at all, although the chassis clocks
        // the other segment.
        EXPECT_EQ(bench.stepTimes(10, "mod1").size(), task.task.channels().size() == 2 ? 3u : 0u);
    }
}

TEST(OutputTiming, aModuleWhoseChannelsWereTakenBackHasNoSayUntilItGetsAnother)
{
    for (const char* slowOrDeltaSigma : {"kMOD-Q191", deltaSigmaOutputs})
    {
        SCOPED_TRACE(slowOrDeltaSigma);
        tOutputBench bench{fourOutputs, slowOrDeltaSigma};
        tOutputTask task(u"mod1/ao0");
        // Calls the base class's add directly. It fails because mod1/ao0 is already in the task,
        // and the channel of mod2 that was named before it has to be taken back as well.
        ASSERT_EQ(task.tTestTask::add(u"mod2/ao0, mod1/ao0", {.name = u"undone"}).takeCode(),
                  statuses::aoChannelUsedTwice);
        bench.start(task.clock(40000, 3), {staircase(3)});
        EXPECT_EQ(task.takeCode(), 0);
        // At 40000 Hz the steps are 0.025 ms apart, so the module whose channel was taken back has
        // not affected the rate.
        EXPECT_EQ(bench.stepTimes(100), (tTimes{0, 0.025, 0.05}));
        EXPECT_EQ(theRecord<tOutputTimingControllerSettings>(task).output.slotMask, 0);

        task.unreserve();
        task.add(u"mod2/ao0");
        // The attribute comes with a delta-sigma module only, so it shows that mod2 counts again
        // now that it has a channel.
        EXPECT_EQ(task.attribute(onTiming(), syncPulseDelay) != nullptr, slowOrDeltaSigma == deltaSigmaOutputs);
        bench.start(task.clock(12800, 3), {staircase(3), staircase(3)});
        EXPECT_EQ(bench.stepTimes(100, "mod2").size(), 3u);
    }
}

TEST(OutputTiming, attributesAndStrategiesFollowTheChassisAndItsModules)
{
    const struct
    {
        const char* chassis;
        const char16_t* channels;
        // Must be in the order in which the loop below asks for the attributes, because the two
        // lists are compared element by element.
        std::vector<uint32_t> present;
        // Holds the class names cut down as below, each followed by a space. With both kinds of
        // module in one task only the mixed strategies remain.
        std::string strategies;
    } cases[] = {
        {usb, u"mod1/ao0", {}, "HybridTime MixedHybridTime _AO _AOMixed "},
        {usb, u"mod2/ao0", {syncPulseDelay}, "_DSAHybridTime MixedHybridTime _AO_DSA _AOMixed "},
        {controller,
         u"mod1/ao0",
         {startTriggerTime, sampleClockTimestampEnable, requestedTimingEngine, transferValue1},
         "Time MixedTime HybridTime MixedHybridTime _AO _AOMixed "},
        {controller,
         u"mod1/ao0, mod2/ao0",
         {syncPulseDelay, syncPulseTime, startTriggerTime, sampleClockTimestampEnable, requestedTimingEngine,
          transferValue1},
         "MixedTime MixedHybridTime _AOMixed "},
    };
    for (const auto& [chassis, channels, present, strategies] : cases)
    {
        tOutputBench bench{chassis, fourOutputs, deltaSigmaOutputs};
        tOutputTask task(channels);
        std::vector<uint32_t> found;
        for (const uint32_t id : {syncPulseDelay, syncPulseTime, startTriggerTime, sampleClockTimestampEnable,
                                  requestedTimingEngine, transferValue1})
            if (task.attribute(onTiming(), id)) found.push_back(id);
        EXPECT_EQ(found, present);

        nKVEXL200::tItemList<tNarrowString> names;
        auto* offer = task.task.getInterface<nKVEXL200::iSupportedSyncStrategies>(task.status);
        // Stops here if the task has no such interface, as the next line calls through the
        // pointer.
        ASSERT_TRUE(offer);
        offer->getSupportedSyncStrategies(names, task.status);
        std::string offered;
        for (const tNarrowString& name : names.items)
        {
            std::string_view middle = name.c_str();
            middle.remove_prefix(strlen("nKVMEX100::tKMOD"));
            // Cuts the name at the last SyncStrategy in it, so
            // nKVMEX100::tKMODMixedTimeSyncStrategy becomes MixedTime.
            offered += std::string(middle.substr(0, middle.rfind("SyncStrategy"))) + " ";
        }
        EXPECT_EQ(offered, strategies);
    }
}
