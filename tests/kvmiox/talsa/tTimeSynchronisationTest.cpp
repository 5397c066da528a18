/*
 * Runs tasks on a simulated chassis against a simulated sync service and checks the times they
 * report and start at. Most tests shift the service's system timescale, so that host time and
 * domain time differ by a known span, and then compare time stamps or the first sample with the
 * span added or taken off. The fixture holds one bench and one task, and its helpers turn absolute
 * times into milliseconds since the simulation began. Other tests build their own bench to check
 * refusals, clean-up and modules of other kinds.
 */
#include "fixtures/refusedAllocations.h"
#include "fixtures/triggeredTasks.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmior/records/syncRecords.h"
#include "numbers/controls.h"
#include "sim/tSyncService.h"

#include <cmath>

using namespace attributes;
using namespace nSimulation;
using namespace std::chrono_literals;
namespace timescale = values::timescale;
namespace timestampKind = values::timestampKind;
namespace triggerType = values::triggerType;

namespace
{

// The time on the host's clock, so many milliseconds after the simulation began.
tSSTimeAbsolute timeAt(double milliseconds)
{
    // Rounding to whole nanoseconds keeps tiny parts exact: 1000 + 40e-6 ms becomes 1,000,000,040
    // ns.
    return toAbsoluteTime(tSimulatedClock::firstTimeSince1970 +
                          std::chrono::nanoseconds(std::llround(milliseconds * 1e6)));
}

double millisecondsOf(const tSSTimeAbsolute& time)
{
    // Whole seconds are subtracted as integers before the conversion, so that a double has digits
    // left for the fraction, which counts in units of 2^-64 s. The fraction of the beginning isn't
    // taken off, so the simulation has to begin on a whole second.
    return (static_cast<double>(time.seconds - timeAt(0).seconds) + std::ldexp(time.fraction, -64)) * 1000;
}

class TimeSynchronisation : public testing::Test
{
protected:
    // The chassis is rack1 and the module mod1. A derived fixture passes another module to run on
    // the same chassis.
    explicit TimeSynchronisation(const char* module = "kMOD-Q145") : bench{"kFPX-Q108", module} {}

    tSyncService& service() { return bench.states.get<tSyncService>(); }

    // A failure stays in the task's status, and the time returned is then meaningless. Tests that
    // expect a failure look at the code alone.
    double waitFor(uint32_t kind, double timeout = 10)
    {
        tSSTimeAbsolute time;
        if (auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status))
            waiter->waitForValidTimestamp(kind, timeout, time, task.status);
        return millisecondsOf(time);
    }

    // In milliseconds since the simulation began.
    double timeOfFirstSample()
    {
        // Nothing starts the task here but the read, so callers set it up first and stop it
        // afterwards. The stopwatch lets the input voltage tell the time: the first sample
        // converts to milliseconds after the stopwatch's zero, and that zero is in seconds.
        // Without samples the result is -1, which no expected time comes near.
        task.commit();
        const tStopwatch stopwatch(bench.device("mod1"));
        const auto samples = task.read(2, 10).at(0);
        return samples.empty() ? -1 : stopwatch.zero * 1000 + tStopwatch::millisecondsOf(samples[0]);
    }

    // Nothing drives PFI0 in the tests that call this, so the task runs without getting a sample
    // clock time.
    void waitForAnEdgeThatNeverComes()
    {
        task.clock(1000, 10).set(startTriggerType, triggerType::digitalEdge).set(startTriggerDigitalSource, u"PFI0");
        task.start();
    }

    // The task is declared after the bench and so is destroyed before it, while its devices still
    // exist.
    tTestBench bench;
    tTestTask task{u"mod1/ai0"};
};

TEST_F(TimeSynchronisation, timestampsTellWhenTheTaskStartedSampledAndWasTriggered)
{
    setAll(task.clock(1000, 20), {{startTriggerType, triggerType::digitalEdge},
                                  {startTriggerDigitalSource, u"PFI0"},
                                  {referenceTriggerType, triggerType::digitalEdge},
                                  {referenceTriggerDigitalSource, u"PFI0"},
                                  {referenceTriggerDigitalEdge, values::edge::falling},
                                  {startDelayUnits, values::digitalWidthUnits::seconds},
                                  {startDelay, 0.002},
                                  {startTriggerTimestampEnable, 1},
                                  {referenceTriggerTimestampEnable, 1},
                                  {referenceTriggerTimestampTimescale, timescale::domainTime}});
    task.commit();
    // The domain's clock is the chassis's; the host's is five seconds ahead.
    service().timescales[tSyncService::systemTimescale].offset = 5s;
    const tStopwatch stopwatch(bench.device("mod1"));
    // PFI0 rises at 1500 ms and falls at 1700.25 ms. The rising edge starts the task and the
    // falling one is the reference trigger.
    terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt({1500, 1700.25}));
    task.start();

    const double zero = stopwatch.zero * 1000;
    // The host is 5000 ms ahead, so the start at 1500 reads 6500, and the first sample, 2 ms of
    // delay later, 6502. The reference trigger is asked for in domain time and stays at 1700.25.
    EXPECT_NEAR(waitFor(timestampKind::startTrigger), zero + 6500, 1e-4);
    EXPECT_NEAR(waitFor(timestampKind::sampleClock), zero + 6502, 1e-4);
    EXPECT_NEAR(waitFor(timestampKind::referenceTrigger), zero + 1700.25, 1e-4);
    EXPECT_NEAR(millisecondsOf(task.get<tSSTimeAbsolute>(startTriggerTimestamp)), zero + 6500, 1e-4);
}

TEST_F(TimeSynchronisation, aWaitTakesItsTimeInRoundsOfASecond)
{
    waitForAnEdgeThatNeverComes();
    // A wait of 2.5 s reads the counters three times, for rounds of 1, 1 and 0.5 s. A timeout of
    // zero still reads them once, and none of the waits may last longer than asked.
    for (const auto& [timeout, rounds] : {std::pair{0.0, 1}, {1.0, 1}, {2.5, 3}})
    {
        bench.clearLog();
        const tTime before = now();
        waitFor(timestampKind::sampleClock, timeout);
        EXPECT_EQ(task.takeCode(), statuses::timestampNotYetValid);
        EXPECT_NEAR(secondsOf(now() - before), timeout, 1e-3);
        EXPECT_EQ(std::ranges::count(bench.log(), controls::primitive::readTimestampCounters, &tLogEntry::code),
                  rounds);
    }
}

TEST_F(TimeSynchronisation, aWaitThatCannotSucceedSaysWhy)
{
    const auto codeOfWait = [&](uint32_t kind, double timeout) {
        waitFor(kind, timeout);
        return task.takeCode();
    };
    // The task is verified but not started, so there is nothing to wait for yet.
    task.clock(1000, 10).verify();
    EXPECT_EQ(codeOfWait(timestampKind::sampleClock, 1), statuses::notAvailableWhileStopped);
    waitForAnEdgeThatNeverComes();
    EXPECT_EQ(codeOfWait(timestampKind::referenceTrigger, 1), statuses::timestampNotEnabled);
    EXPECT_EQ(codeOfWait(timestampKind::armStartTrigger, 1), statuses::attributeNotSupported);
    // The middle value is 4,294,968,000 ms, just more than the 4,294,967,295 that 32 bits can
    // hold.
    for (const double timeout : {-0.5, 4294968.0, std::nan("")})
        EXPECT_EQ(codeOfWait(timestampKind::sampleClock, timeout), statuses::invalidTimeout);
    // Unlike -0.5, a timeout of -1 is accepted. The wait then ends because the service no longer
    // confirms that it is coherent.
    bench.answer(tSyncService::name, tSyncService::isCoherent, {});
    EXPECT_EQ(codeOfWait(timestampKind::sampleClock, -1), statuses::syncLostWhileWaiting);
}

TEST_F(TimeSynchronisation, aDomainThatDoesNotStartIsTriedAgainAndMeanwhileTimesComeWithAWarning)
{
    // An empty answer to the start leaves the service without a domain, yet the task itself must
    // start.
    bench.answer(tSyncService::name, tSyncService::start, {});
    // Else the monitor's thread may report the loss first.
    task.set(syncUnlockBehavior, values::syncUnlockBehavior::ignore);
    task.clock(1000, 10).set(sampleClockTimestampTimescale, timescale::domainTime).start();
    EXPECT_TRUE(service().domains.empty());
    waitFor(timestampKind::sampleClock);
    EXPECT_EQ(task.takeCode(), statuses::timestampNotSynchronized);

    bench.clearScripts();
    // Verifying twice must not ask for a second domain or correlator, hence the counts of one
    // below.
    task.unreserve().verify().verify().start();
    EXPECT_EQ(service().domains.size(), 1u);
    EXPECT_EQ(service().correlators.size(), 1u);
    waitFor(timestampKind::sampleClock);
    EXPECT_EQ(task.takeCode(), 0);
}

TEST(SyncDomainOfATask, isGivenBackWhateverTheUserSetsItsAttributesTo)
{
    // These attributes name or describe what the task got from the service. If the task gave
    // things back by their current values, a changed name would leave the real domain behind.
    const tSettings cases[] = {{{syncDomainName, u"another"}},
                               {{syncDomainStarted, 0}},
                               {{domainTimescaleName, u"another"}},
                               {{systemTimescaleName, u"another"}}};
    tTestBench bench{"kFPX-Q108", "kMOD-Q145"};
    for (const tSettings& settings : cases)
    {
        SCOPED_TRACE(&settings - cases);
        {
            // The inner block ends the task before the bench is asked for leftovers.
            tTestTask task(u"mod1/ai0");
            task.clock(1000, 2).commit();
            ASSERT_EQ(bench.states.get<tSyncService>().domains.size(), 1u);
            setAll(task, settings).commit();
        }
        EXPECT_EQ(bench.leftovers(), std::vector<std::string>());
    }
}

TEST_F(TimeSynchronisation, onDemandThereAreNoTimestampsAndTheDefaultOneComesBackWithTheClock)
{
    using tLatch = nKVMRX100::tChassisPeltoTimestampSettings;
    // The task has no clock yet, so the time stamp is off by default. With a clock it gets one
    // record, and back on demand none. Asking for a time stamp explicitly while on demand is a
    // conflict instead of being dropped silently.
    EXPECT_EQ(task.get<uint32_t>(sampleClockTimestampEnable), 0u);
    EXPECT_EQ(task.clock(1000, 10).verify().records<tLatch>().size(), 1u);
    task.set(sampleTimingType, values::sampleTimingType::onDemand);
    EXPECT_TRUE(task.verify().records<tLatch>().empty());
    EXPECT_EQ(task.set(startTriggerTimestampEnable, 1).verify().takeCode(), statuses::conflictingSettings);
}

TEST_F(TimeSynchronisation, aTaskThatIsClockedByItsRateAloneHasItsTimestampsFromTheFirstVerification)
{
    task.set(sampleClockRate, 1000).verify();
    EXPECT_EQ(task.records<nKVMRX100::tChassisPeltoTimestampSettings>().size(), 1u);

    // The first verification must already know that the rate makes this a clocked task. Otherwise
    // the enabled time stamp would be refused as it is on demand.
    tTestTask asking(u"mod1/ai1");
    EXPECT_EQ(asking.set(sampleClockRate, 1000).set(startTriggerTimestampEnable, 1).verify().takeCode(), 0);
}

TEST_F(TimeSynchronisation, aTimeTriggerStartsTheTaskAtItsTimeInEitherTimescale)
{
    task.clock(1000, 2).verify();
    service().timescales[tSyncService::systemTimescale].offset = 100ms;
    // After a falling edge, whose inversion the route must not keep.
    setAll(task, {{startTriggerType, triggerType::digitalEdge},
                  {startTriggerDigitalSource, u"PFI0"},
                  {startTriggerDigitalEdge, values::edge::falling}})
        .commit();
    // With the host 100 ms ahead, a host time comes 100 ms earlier on the chassis's clock, so that
    // much is taken off the expected time of the sample.
    for (const auto& [scale, ahead] : {std::pair{timescale::domainTime, 0.0}, {timescale::hostTime, 100.0}})
    {
        // Half a second ahead leaves 400 ms even for the host time, so neither time is over when
        // the task starts.
        const double time = secondsOf(now()) * 1000 + 500;
        setAll(
            task,
            {{startTriggerType, triggerType::time}, {startTriggerTimescale, scale}, {startTriggerTime, timeAt(time)}});
        EXPECT_NEAR(timeOfFirstSample(), time - ahead, 0.1) << scale;
        task.stop();
    }
}

TEST_F(TimeSynchronisation, aTimeOfTheDomainBecomesTheNextTickOfTheChassis)
{
    // A tick lasts 12.5 ns.
    task.clock(1000, 2).set(startTriggerType, triggerType::time).set(startTriggerTimescale, timescale::domainTime);
    // 40 ns are 3.2 ticks, and the trigger goes to the next whole tick, the fourth, at 50 ns.
    task.set(startTriggerTime, timeAt(1000 + 40e-6));
    // The second pass starts from the time already moved to a tick. It must stay at 4 ticks and
    // not move on to the fifth.
    for (int pass = 0; pass < 2; ++pass)
    {
        const auto records = task.verify().records<nKVMRX100::tChassisPeltoTimeTriggerSettings>();
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(records[0]->triggerTicks, (tSimulatedClock::firstTimeSince1970 + 1s) / 1s * 80'000'000u + 4);
        EXPECT_NEAR(millisecondsOf(task.get<tSSTimeAbsolute>(startTriggerTime)), 1000 + 50e-6, 1e-7);
    }
}

TEST_F(TimeSynchronisation, aTimeThatCannotComeIsRefused)
{
    const struct
    {
        // In the braces of the cases the fraction comes first and the seconds second. INT64_MAX
        // seconds can't be counted in ticks of 12.5 ns within 64 bits, so that case is too large
        // rather than past.
        int32_t scale;
        tSSTimeAbsolute time;
        int32_t code;
    } cases[] = {{timescale::hostTime, timeAt(-1), statuses::triggerTimePast},
                 {timescale::hostTime, {0, INT64_MIN}, statuses::triggerTimePast},
                 {timescale::domainTime, {0, 2'082'844'800}, statuses::triggerTimePast},
                 {timescale::domainTime, {0, INT64_MAX}, statuses::numberTooLarge}};
    task.clock(1000, 2).set(startTriggerType, triggerType::time);
    for (const auto& c : cases)
        EXPECT_EQ(task.set(startTriggerTimescale, c.scale).set(startTriggerTime, c.time).verify().takeCode(), c.code);

    // Only a host time needs the correlation. The time lies 1000 s ahead, so being over can't be
    // the reason for the refusal.
    bench.answer(tSyncService::name, tSyncService::correlate, {}, statuses::noTimeCorrelation);
    task.set(startTriggerTimescale, timescale::hostTime).set(startTriggerTime, timeAt(1e6));
    EXPECT_EQ(task.verify().takeCode(), statuses::timeConversionFailed);
}

TEST(TimesThatAreOver, areRefusedByTheNextStartUntilThereIsANewOne)
{
    const nKVEXL200::tChannelOptions edges{.type = values::channelType::counterInput,
                                           .usage = values::usageTypeCI::countEdges};
    const struct
    {
        const char* module;
        const char16_t* channel;
        uint32_t typeID, timeID;
        nKVEXL200::tChannelOptions options{};
    } cases[] = {
        {"kMOD-Q142", u"mod1/ai0", startTriggerType, startTriggerTime},
        {"kMOD-Q142", u"mod1/ai0", 0, absoluteStartTime},
        {"kMOD-Q227", u"mod1/ai0", syncPulseType, syncPulseTime},
        {"kMOD-Q190", u"mod1/ao0", startTriggerType, startTriggerTime},
        {"kMOD-Q188", u"mod1/ao0", syncPulseType, syncPulseTime},
        {"kMOD-Q199", u"mod1/port0/line0", startTriggerType, startTriggerTime},
        {"kMOD-Q197", u"mod1/ctr0", startTriggerType, startTriggerTime, edges},
        {"kMOD-Q197", u"mod1/ctr0", armStartTriggerType, armStartTriggerTime, edges},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(asciiOf(c.channel) + std::string(" of ") + c.module + ", " + std::to_string(c.timeID));
        tTestBench bench{"kMOD-Q140", c.module};
        tTestTask task(c.channel, c.options);
        // Output channels are told by the "ao" in their names. They need a range and written data,
        // which the others don't.
        const bool isOutput = std::u16string_view(c.channel).find(u"ao") != std::u16string_view::npos;
        if (isOutput) task.range(-4, 4);
        task.clock(2000, 10);
        // A type of 0 marks the case with an absolute start time, which works without choosing a
        // trigger type.
        if (c.typeID != 0) task.set(c.typeID, triggerType::time);
        const auto start = [&] {
            if (isOutput) task.write({std::vector<double>(10, 1)});
            return task.start().takeCode();
        };
        // In each run a time one second ahead is good for one start. After two seconds it is over,
        // and starting again without a new one is refused. The second run shows that a new time is
        // enough to recover.
        for (int run = 0; run < 2; ++run)
        {
            task.set(c.timeID, hostTimeOf(now() + 1s));
            EXPECT_EQ(start(), 0);
            waitUntil(now() + 2s);
            task.stop();
            EXPECT_EQ(start(), statuses::triggerTimePast);
        }
    }
}

TEST_F(TimeSynchronisation, theFirstSampleIsTakenAtTheStartTimeWhateverItsDelay)
{
    const struct
    {
        // The settings pile up on one task, so a case also has what earlier cases set and it
        // doesn't. The second, for example, still starts in domain time.
        tSettings settings;
        double late; // against the time given, on the chassis's clock
        double stamped;
    } cases[] = {
        {{{absoluteStartTimescale, timescale::domainTime},
          {sampleClockTimestampTimescale, timescale::domainTime},
          {startDelayUnits, values::digitalWidthUnits::sampleClockPeriods},
          {startDelay, 2}},
         0,
         0},
        {{{startDelayUnits, values::digitalWidthUnits::seconds},
          {startDelay, 0.25},
          {sampleClockTimestampTimescale, timescale::hostTime}},
         0,
         100},
        {{{absoluteStartTimescale, timescale::hostTime},
          {startDelayUnits, values::digitalWidthUnits::timebaseTicks},
          {startDelay, 80000}},
         -100,
         0},
        {{{sampleClockTimestampTimescale, timescale::domainTime}, {absoluteStartTimeOffset, 0.003}}, -97, -100},
    };
    task.clock(1000, 2).verify();
    // The host is 100 ms ahead. A host start time thus falls 100 ms earlier on the chassis's
    // clock, and a host time stamp of a domain start reads 100 ms more. In the last case the
    // offset of 3 ms moves the sample to -97, while the time stamp is expected at -100.
    service().timescales[tSyncService::systemTimescale].offset = 100ms;
    for (const auto& c : cases)
    {
        // The time must leave room for both the 100 ms between the clocks and the delay of 250 ms,
        // since the trigger comes before the first sample by the delay.
        const double time = secondsOf(now()) * 1000 + 600;
        setAll(task, c.settings).set(absoluteStartTime, timeAt(time));
        EXPECT_NEAR(timeOfFirstSample(), time + c.late, 0.05) << &c - cases;
        EXPECT_NEAR(waitFor(timestampKind::sampleClock), time + c.stamped, 1e-4) << &c - cases;
        task.stop();
    }
}

TEST_F(TimeSynchronisation, spansOfManySecondsDoNotWrap)
{
    setAll(task.clock(1000, 2), {{absoluteStartTimescale, timescale::domainTime},
                                 {absoluteStartTime, timeAt(100'000)},
                                 {absoluteStartTimeOffset, -5},
                                 {startDelayUnits, values::digitalWidthUnits::seconds},
                                 {startDelay, 3}});
    // The trigger time is the start time plus the offset less the delay: 100 - 5 - 3 = 92 s.
    EXPECT_NEAR(millisecondsOf(task.get<tSSTimeAbsolute>(startTriggerTime)), 92'000, 1e-4);
}

TEST(AbsoluteStartTime, isRefusedBesideAnotherWayToStart)
{
    const struct
    {
        const char* module;
        uint32_t id;
        nKVVLU100::iValue value;
    } cases[] = {{"kMOD-Q142", startTriggerType, triggerType::none},
                 {"kMOD-Q142", startTriggerTime, timeAt(5000)},
                 {"kMOD-Q142", startTriggerTimescale, timescale::hostTime},
                 {"kMOD-Q142", sampleClockSource, u"PFI0"},
                 {"kMOD-Q179", syncPulseType, values::syncPulseType::digitalEdge},
                 {"kMOD-Q179", syncPulseSource, u"PFI0"}};
    for (const auto& c : cases)
    {
        tTestBench bench{"kFPX-Q108", c.module};
        tTestTask task(u"mod1/ai0");
        const tStatus2 status =
            task.clock(2000, 2).set(absoluteStartTime, timeAt(9000)).set(c.id, c.value).verify().takeStatus();
        EXPECT_EQ(status.code(), statuses::conflictingSettings) << c.id;
        // The text must name the start time's attribute first and the one that it collides with
        // second. Setting the trigger type to none explicitly also counts as another way to start.
        EXPECT_TRUE(descriptionText(status).starts_with("166:attribute 12674 | 86:attribute " + std::to_string(c.id)))
            << descriptionText(status);
    }
}

TEST(TriggeredTasks, reportEveryRefusalAndLeaveNothingBehind)
{
    // The settings take in as many kinds of resources as one task can use here, so that refusals
    // hit many places. The start time is 10,000 s ahead and isn't over in a later run on the same
    // bench.
    const tSettings settings{{startTriggerType, triggerType::time},
                             {startTriggerTime, timeAt(1e7)},
                             {startTriggerTimestampEnable, 1},
                             {startTriggerExportTerminals, tVector<tCaseInsensitiveWString>{u"PFI1"}},
                             {pauseTriggerType, triggerType::digitalLevel},
                             {pauseTriggerDigitalSource, u"PFI0"},
                             {pauseTriggerFilterEnable, 1},
                             {referenceTriggerType, triggerType::analogEdge},
                             {referenceTriggerAnalogEdgeSource, u"mod1/ai0"}};
    tTestBench bench{"kFPX-Q108", "kMOD-Q145"};
    const auto run = [&] {
        tTestTask task(u"mod1/ai0");
        return setAll(task.clock(1000, 10), settings).start().unreserve().takeCode();
    };
    // A new task is made in each run, so nothing but the bench outlives a refusal.
    expectEveryRefusedAllocationReported(run);
    bench.refuseEachInTurn(tRequest::service, run, [&](const tLogEntry& refused, int32_t code) {
        // What fails to end is the service's to clear up.
        const bool endsSomething = refused.code == tSyncService::stop || refused.code == tSyncService::deleteDomain ||
                                   refused.code == tSyncService::deleteCorrelator;
        EXPECT_EQ(code, endsSomething ? 0 : statuses::syncServiceFailed);
        if (!endsSomething) bench.expectClean();
        // A refused stop or deletion leaves its object in the service, and it would be found again
        // in the next turn unless the service is emptied.
        bench.states.get<tSyncService>() = {};
    });
}

class DeltaSigmaTimes : public TimeSynchronisation
{
protected:
    DeltaSigmaTimes() : TimeSynchronisation("kMOD-Q227") { task.clock(2000, 2); }
};

TEST_F(DeltaSigmaTimes, aStartTimeLeavesTheModulesTheirDelayAfterTheSyncPulse)
{
    task.set(absoluteStartTimescale, timescale::domainTime).set(absoluteStartTime, timeAt(3000));
    // The rate is read back instead of taken as 2000, since the expected times depend on the
    // period the module really has.
    const double period = 1000 / task.get<double>(sampleClockRate);
    const double delay = (task.get<double>(moduleDelay) + task.get<double>(addedModuleDelay)) * 1000;
    EXPECT_GT(delay, 0);
    // The start trigger comes half a period before the first sample. The sync pulse comes a whole
    // period and the modules' delay before it. At exactly 2000 Hz the trigger would be at 2999.75
    // ms.
    EXPECT_NEAR(millisecondsOf(task.get<tSSTimeAbsolute>(startTriggerTime)), 3000 - period / 2, 1e-4);
    EXPECT_NEAR(millisecondsOf(task.get<tSSTimeAbsolute>(syncPulseTime)), 3000 - delay - period, 1e-4);
    EXPECT_EQ(task.read(2).at(0).size(), 2u);
    // The second sample is due one period after 3000 ms, and the read returns about then.
    EXPECT_NEAR(secondsOf(now()) * 1000, 3000 + period, period);
}

TEST_F(DeltaSigmaTimes, aStartThatComesTooSoonAfterTheSyncPulseIsRefused)
{
    const double delay = task.get<double>(moduleDelay) * 1000;
    setAll(task, {{syncPulseType, values::syncPulseType::time},
                  {syncPulseTimescale, timescale::domainTime},
                  {syncPulseTime, timeAt(5000)},
                  {startTriggerType, triggerType::time},
                  {startTriggerTimescale, timescale::domainTime}});
    // The limit lies at the pulse plus the module's delay: one microsecond less is refused, one
    // more is accepted. A start before the pulse gets the same code.
    for (const auto& [time, code] : {std::pair{4000.0, statuses::startTimeTooCloseToSyncPulse},
                                     {5000 + delay - 0.001, statuses::startTimeTooCloseToSyncPulse},
                                     {5000 + delay + 0.001, 0}})
        EXPECT_EQ(task.set(startTriggerTime, timeAt(time)).verify().takeCode(), code) << time;
    // The times were just accepted, so it is the different timescales alone that are refused. They
    // can't be compared without a conversion.
    EXPECT_EQ(task.set(startTriggerTimescale, timescale::hostTime).verify().takeCode(), statuses::timescalesDiffer);
}

}
