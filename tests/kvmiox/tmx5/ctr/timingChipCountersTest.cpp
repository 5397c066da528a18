// Tasks on a chassis's own counters.
#include "fixtures/everyProduct.h"
#include "fixtures/genericDigital.h"
#include "fixtures/taskComparison.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvtmx5ru/counterExperts.h"
#include "sim/tSyncService.h"

#include <cmath>
#include <numbers>

using namespace attributes;
using namespace nSimulation;
namespace usage = values::usageTypeCI;
namespace output = values::counterOutputUsageType;
namespace triggerType = values::triggerType;
using values::edge::falling;
using values::sampleTimingType::implicit;

namespace
{

// One period of an 80 MHz clock, 12.5 ns. It is the default tolerance of the timing cases below,
// so a measured time may be off by a single count.
constexpr double tick = 1 / 80e6;

nKVEXL200::tChannelOptions measuring(int32_t what)
{
    return {values::channelType::counterInput, what};
}

nKVEXL200::tChannelOptions making(int32_t what)
{
    return {values::channelType::counterOutput, what};
}

// Puts a simulated chassis on a bench, reached as rack1, and lays out signals in milliseconds from
// a zero that the test picks. Most tests start the task first, then call startTheClock() and only
// then apply the signals, so that the counter already runs when the first edge comes. Tests with
// time triggers start the clock first, because their trigger times are reckoned from the same
// zero.
class TimingChipCounters : public testing::Test
{
protected:
    explicit TimingChipCounters(const char* chassis = "kMOD-Q123") : bench{chassis} {}

    // Returns a reference to the terminal of the bench itself, so a signal applied in one case of
    // a loop is still there when the next case begins, unless that case applies another.
    tSimulatedTerminal& line(const char* name) { return terminalOf(bench.device("rack1"), name); }

    // Milliseconds count from the last call of this.
    void startTheClock() { _zero = now(); }
    // Needs startTheClock() first, as the result is an offset from _zero. Times handed out earlier
    // do not move when the clock is started again.
    tTime at(double milliseconds) const { return _zero + timeOf(milliseconds / 1000); }
    double millisecondsOf(tTime time) const { return secondsOf(time - _zero) * 1000; }

    // The line changes its level at each of the times. It starts low unless told otherwise, so {2,
    // 5} rises at 2 ms and falls at 5 ms, and {2, 3, 6, 8} is high from 2 to 3 and from 6 to 8.
    void toggle(const char* name, const std::vector<double>& milliseconds, bool startsHigh = false)
    {
        std::vector<tTime> times;
        for (const double time : milliseconds) times.push_back(at(time));
        line(name).apply(edgesAt(times, startsHigh));
    }

    // Rises at 0.5 ms, 1.5 ms ...
    void pulseEachMillisecond(const char* name, double highMilliseconds = 0.25)
    {
        // The rate is 1000 a second. With the default high part of 0.25 ms the falls come at 0.75
        // ms, 1.75 ms and so on, which leaves 0.75 ms low between pulses.
        line(name).apply(std::make_shared<tPulseTrain>(at(0.5), 1000, timeOf(highMilliseconds / 1000)));
    }

    // Gives no result of its own. A wait that runs out leaves sampleMissing in the status of the
    // task, so callers that care about the end follow with takeCode(), which also clears the
    // status for the next step.
    static void waitUntilDone(tTestTask& task, double seconds)
    {
        if (auto* done = task.task.getInterface<nKVSYN100::iTaskDoneAccessor>(task.status))
            done->waitUntilDone(seconds, task.status);
    }

    tTestBench bench;

private:
    // Belongs to the last startTheClock(). Loops set it anew in each case, which lets the same
    // millisecond values serve all their cases.
    tTime _zero{};
};

TEST_F(TimingChipCounters, countEdgesAsTheyAreTold)
{
    // Counting up has to be asked for: without this setting the counter counts down, which is why
    // the case with an initial count of 100 ends at 100 - 11 = 89.
    const tSettings up{{countDirection, values::countDirection::up}};
    // By 10.6 ms PFI0 has risen 11 times (0.5 to 10.5) and fallen 10 times (0.75 to 9.75).
    // Counting down from 0 wraps at 32 bits, to 4294967296 - 11. With the direction line, 3 edges
    // count up and 8 down: 100 + 3 - 8 = 95. The reset at the fall of PFI3 at 5 ms loads 50, and 6
    // edges follow: 56. Pausing while PFI3 is high loses 3 of 11, pausing while it is low keeps
    // just those 3, and arming at 2 ms leaves the 9 from 2.5 to 10.5.
    const std::pair<tSettings, double> cases[] = {
        {up, 11},
        {up + tSettings{{countInputActiveEdge, falling}}, 10},
        {{{initialCount, 100}}, 89},
        {{}, 4294967296.0 - 11},
        // The other line is high from 2 ms to 5 ms, for three of the edges.
        {{{countDirection, values::countDirection::byDirectionInput},
          {countDirectionTerminal, u"PFI3"},
          {initialCount, 100}},
         95},
        {up + tSettings{{countResetEnable, 1},
                        {countResetTerminal, u"PFI3"},
                        {countResetActiveEdge, falling},
                        {countResetValue, 50}},
         56},
        {up + tSettings{{pauseTriggerType, triggerType::digitalLevel}, {pauseTriggerDigitalSource, u"PFI3"}}, 8},
        {up + tSettings{{pauseTriggerType, triggerType::digitalLevel},
                        {pauseTriggerDigitalSource, u"PFI3"},
                        {pauseTriggerDigitalLevel, values::level::low}},
         3},
        {up + tSettings{{armStartTriggerType, triggerType::digitalEdge}, {armStartTriggerDigitalSource, u"PFI3"}}, 9},
    };
    for (const auto& [settings, count] : cases)
    {
        SCOPED_TRACE(count);
        tTestTask task(u"rack1/_ctr2", measuring(usage::countEdges));
        // The bench outlives the loop, so the pulse train of the case before would otherwise still
        // be on PFI0 when this task starts, and its edges could get into the count.
        line("PFI0").apply(nullptr);
        setAll(task, settings).start();
        startTheClock();
        pulseEachMillisecond("PFI0");
        toggle("PFI3", {2, 5});
        // Stops between the rise at 10.5 ms and the fall at 10.75 ms, so that neither is close
        // enough to the read to make the count uncertain.
        waitUntil(at(10.6));
        EXPECT_EQ(task.read(), tSamples{{count}});
    }
}

TEST_F(TimingChipCounters, timeTheSignalToWithinATick)
{
    // One way to measure, with the value expected from a period of 1 ms that is high for 0.25 ms.
    // The tolerance is in the unit of the value, so cases that do not give seconds bring their
    // own.
    struct tCase
    {
        int32_t usage;
        tSettings settings;
        double value;
        double tolerance = tick;
    };
    // In ticks of 100 kHz a period of 1 ms is 100, give or take 1. At 1000 Hz a period has 80000
    // ticks of 80 MHz, and one more or fewer shifts the result by 0.0125 Hz, inside the 0.02
    // allowed. One edge more or fewer in 0.5 s would be 2 Hz. The separation runs from the rise of
    // PFI2 at 0.3 ms to PFI1, whose rise at 0.5 ms gives 0.2 ms and whose fall at 0.75 ms gives
    // 0.45 ms.
    const tCase cases[] = {
        {usage::period, {}, 1e-3},
        {usage::period, {{periodUnits, values::timeUnits::ticks}, {counterTimebaseSource, u"100kHzTimebase"}}, 100, 1},
        {usage::period, {{periodMethod, 10205}, {periodDivisor, 10}}, 1e-3},
        {usage::period, {{periodMethod, 10157}, {periodMeasurementTime, 0.1}}, 1e-3},
        {usage::frequency, {}, 1000, 0.02},
        {usage::frequency, {{frequencyMethod, 10205}}, 1000, 0.02},
        {usage::frequency, {{frequencyMethod, 10157}, {frequencyMeasurementTime, 0.5}}, 1000, 2},
        {usage::pulseWidth, {}, 0.25e-3},
        {usage::pulseWidth, {{pulseWidthActiveEdge, falling}}, 0.75e-3},
        {usage::semiPeriod, {}, 0.25e-3},
        {usage::twoEdgeSeparation, {}, 0.2e-3},
        {usage::twoEdgeSeparation, {{twoEdgeSeparationSecondActiveEdge, falling}}, 0.45e-3},
    };
    for (const tCase& each : cases)
    {
        SCOPED_TRACE(&each - cases);
        tTestTask task(u"rack1/_ctr0", measuring(each.usage));
        setAll(task, each.settings).start();
        startTheClock();
        pulseEachMillisecond("PFI1");
        // PFI2 has a single pulse, ahead of the first one on PFI1, so that the separation has just
        // one possible start. The other usages do not depend on it.
        toggle("PFI2", {0.3, 0.4});
        EXPECT_NEAR(task.read().at(0).at(0), each.value, each.tolerance);
    }
}

// A 32-bit count at 80 MHz is full after 4294967296 / 80e6, about 53.7 s. An interval longer than
// that must give an empty list and sampleMissing, not a value that has wrapped round and looks
// plausible.
TEST_F(TimingChipCounters, haveNoSampleOfASignalThatFillsThem)
{
    line("PFI1").apply(squareWave(0.01));
    for (const int32_t what : {usage::period, usage::frequency, usage::twoEdgeSeparation})
    {
        tTestTask task(u"rack1/_ctr0", measuring(what));
        line("PFI2").apply(squareWave(0.01, timeOf(20)));
        // The timeout is far longer than the 53.7 s that fill the counter, so the missing sample
        // comes from the full counter and not from a read that gave up early.
        EXPECT_EQ(task.start().read(1, 1000), tSamples{{}}) << what;
        EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
    }
}

TEST_F(TimingChipCounters, followAnEncoderForwardsAndBack)
{
    // Three pulses with A leading, and one the other way.
    const std::vector<double> a{1, 3, 5, 7, 9, 11, 22, 24}, b{2, 4, 6, 8, 10, 12, 21, 23};
    // With A leading there are 3 pulses of 4 edges, 12 steps forwards, then 4 steps back: 8 ticks,
    // or 2 whole pulses. Two pulses make 30 degrees, so a turn has 24 pulses by default, and 30
    // degrees are pi / 6 in the other unit. An initial angle of 5 is simply added. At 0.25 a pulse
    // the distance is 0.5. With two-pulse decoding and A moved to the silent PFI3, only the 4
    // pulses of B count, downwards: -4.
    const std::tuple<int32_t, tSettings, double> cases[] = {
        {usage::angularPosition, {}, 30},
        {usage::angularPosition, {{positionEncoderType, values::encoderType::x1}, {initialAngle, 5}}, 35},
        {usage::angularPosition,
         {{positionEncoderType, values::encoderType::x2}, {angleUnits, 10273}},
         std::numbers::pi / 6},
        {usage::linearPosition, {{lengthUnits, values::positionUnits::ticks}}, 8},
        {usage::linearPosition, {{positionDistancePerPulse, 0.25}}, 0.5},
        {usage::linearPosition,
         {{positionEncoderType, values::encoderType::twoPulse}, {positionATerminal, u"PFI3"}},
         -4},
    };
    for (const auto& [what, settings, position] : cases)
    {
        tTestTask task(u"rack1/_ctr1", measuring(what));
        setAll(task, settings).start();
        startTheClock();
        toggle("PFI0", a);
        toggle("PFI2", b);
        // The last edge comes at 24 ms, so the position has come to rest before it is read.
        waitUntil(at(30));
        EXPECT_NEAR(task.read().at(0).at(0), position, 1e-9);
    }
}

TEST_F(TimingChipCounters, takeSamplesByAClockOrByTheSignal)
{
    tTestTask counts(u"rack1/_ctr0:1", measuring(usage::countEdges));
    counts.clock(250, 3).set(sampleClockSource, u"PFI3").set(countDirection, values::countDirection::up);
    // Gives the second counter a start of its own, so that the two rows of the result can be told
    // apart although both count the same pulses.
    counts.set(onChannels(u"rack1/_ctr1"), initialCount, 10).start();
    tTestTask halves(u"rack1/_ctr2", measuring(usage::semiPeriod));
    halves.set(sampleTimingType, implicit).set(samplesPerChannel, 3).set(semiPeriodTerminal, u"PFI3");
    halves.set(semiPeriodUnits, values::timeUnits::ticks).start();

    startTheClock();
    pulseEachMillisecond("PFI0");
    toggle("PFI3", {2, 3, 6, 8, 11, 12, 13, 14});
    // PFI3 rises at 2, 6 and 11 ms, after 2, 6 and 11 pulses, and the second counter shows 10 more
    // each time. These edges set the moments of the samples, not the rate of 250. The task was
    // limited to 3 samples, so asking for 4 returns those 3 and leaves sampleMissing, although
    // PFI3 rises once more at 13 ms.
    EXPECT_EQ(counts.read(4, 1), (tSamples{{2, 6, 11}, {12, 16, 21}}));
    EXPECT_EQ(counts.takeCode(), statuses::sampleMissing);
    // The stretches between the first edges of PFI3, 2 to 3, 3 to 6 and 6 to 8 ms, high and low
    // alike. At 80000 ticks a millisecond they are 80e3, 240e3 and 160e3.
    EXPECT_EQ(halves.read(3), (tSamples{{80e3, 240e3, 160e3}}));
}

// As the connectors of synchronisation modules are probed.
TEST_F(TimingChipCounters, aSinglePulseIsCountedOnlyWhereItsLineLeads)
{
    const tTerminalHold cable = line("PFI1").connect(line("PFI0"), false);
    tTestTask source(u"rack1/_ctr0", making(output::pulseTicks));
    setAll(source, {{counterOutputTerminal, u"PFI0"}, {pulseOutputHighTicks, 100}, {pulseOutputLowTicks, 100}});
    // Both counters have to be running before the source starts, because the one pulse is over
    // after 200 ticks and would be missed.
    tTestTask wired(u"rack1/_ctr1", measuring(usage::countEdges)), loose(u"rack1/_ctr2", measuring(usage::countEdges));
    wired.set(countInputTerminal, u"PFI1").start();
    loose.set(countInputTerminal, u"PFI2").start();

    waitUntilDone(source.start(), 10);
    source.stop();
    // One edge counted down from 0 wraps to 4294967295, while the counter on the line that is not
    // connected stays at 0. A lost pulse and a counted one can thus not be confused.
    EXPECT_EQ(wired.read(), tSamples{{4294967295.0}});
    EXPECT_EQ(loose.read(), tSamples{{0}});
}

TEST_F(TimingChipCounters, makePulsesOfTheShapeAskedFor)
{
    // The times are in milliseconds from the start of the task. A case with ends set to false
    // makes pulses until it is stopped, so waiting for its end has to run out.
    struct tCase
    {
        const char16_t* counter;
        int32_t usage;
        tSettings settings;
        uint64_t pulses; // within 10.1 ms
        double firstRise, firstFall;
        bool ends = true;
    };
    // Makes a train of 3 pulses. The cases that leave out these settings and end make a single
    // pulse.
    const tSettings three{{sampleTimingType, implicit}, {samplesPerChannel, 3}};
    // Third case: at 100 kHz the delay of 100 ticks is 1 ms. The line idles high, so it first
    // falls at 1 ms, and 50 low ticks later it rises at 1.5 ms, which puts the first fall before
    // the first rise. Fourth case: the pulse waits for PFI0 to rise at 4 ms, and the default of
    // 1000 Hz with half of it high ends it at 4.5 ms. Last case: 2000 Hz rises at 0, 0.5 and so on
    // up to 10 ms, 21 times.
    const tCase cases[] = {
        {u"rack1/_ctr0", output::pulseTime, {{pulseOutputTimeDelay, 0.002}, {pulseOutputHighTime, 0.003}}, 1, 2, 5},
        {u"rack1/_ctr3", output::pulseFrequency, three + tSettings{{pulseOutputDutyCycle, 0.1}}, 3, 0, 0.1},
        {u"rack1/_ctr0", output::pulseTicks,
         three + tSettings{{pulseOutputIdleLevel, values::level::high},
                           {pulseOutputDelayTicks, 100},
                           {pulseOutputLowTicks, 50},
                           {pulseOutputHighTicks, 20},
                           {counterOutputTimebaseSource, u"100kHzTimebase"}},
         3, 1.5, 1},
        {u"rack1/_ctr0",
         output::pulseFrequency,
         {{startTriggerType, triggerType::digitalEdge}, {startTriggerDigitalSource, u"PFI0"}},
         1,
         4,
         4.5},
        {u"rack1/_freqout", output::pulseFrequency, {{pulseOutputFrequency, 2000}}, 21, 0, 0.25, false},
    };
    for (const tCase& each : cases)
    {
        SCOPED_TRACE(&each - cases);
        tTestTask task(each.counter, making(each.usage));
        setAll(task, each.settings).set(counterOutputTerminal, u"PFI3").start();
        startTheClock();
        toggle("PFI0", {4, 5});
        waitUntilDone(task, 1);
        EXPECT_EQ(task.takeCode(), each.ends ? 0 : statuses::sampleMissing);

        const iDigitalSignal& signal = line("PFI3").signal();
        EXPECT_EQ(signal.countEdges(tEdge::rising, at(0), at(10.1), countless).count, each.pulses);
        // An edge that is not found becomes never, which is far from any expected time, so a
        // missing edge fails the comparison instead of ending the test. The tolerance of 1e-4 ms
        // is 100 ns, or 8 ticks.
        EXPECT_NEAR(millisecondsOf(signal.nextEdge(tEdge::rising, at(0), at(10)).value_or(never)), each.firstRise,
                    1e-4);
        EXPECT_NEAR(millisecondsOf(signal.nextEdge(tEdge::falling, at(0), at(10)).value_or(never)), each.firstFall,
                    1e-4);
        task.stop();
        // Moves past the edges on PFI0 and the pulses of this case, so that they lie before the
        // zero of the next one. A single pulse can be over within a few milliseconds.
        waitUntil(at(20));
    }
}

TEST_F(TimingChipCounters, showOthersWhenTheyStart)
{
    tTestTask leader(u"rack1/_ctr0", making(output::pulseTime)), follower(u"rack1/_ctr1", making(output::pulseTime));
    // The leader tells the name of the terminal on which it shows its event, and the follower is
    // triggered by just that name. This checks both that the name can be used as a source and that
    // the signal arrives there.
    for (const uint32_t terminal : {startTriggerTerminal, armStartTriggerTerminal})
    {
        const std::string source = leader.get<std::string>(terminal);
        setAll(follower, {{startTriggerType, triggerType::digitalEdge},
                          {startTriggerDigitalSource, tCaseInsensitiveWString(wide(source).c_str())}});
        // The leader is not running yet, so this wait has to run out. Without this step a follower
        // that ignored its trigger would pass the check after leader.start() too.
        waitUntilDone(follower.set(counterOutputTerminal, u"PFI3").start(), 1);
        EXPECT_EQ(follower.takeCode(), statuses::sampleMissing) << source;
        leader.start();
        waitUntilDone(follower, 1);
        EXPECT_EQ(follower.takeCode(), 0) << source;
        leader.stop();
        follower.stop();
    }
}

TEST_F(TimingChipCounters, keepWhatTheirNewUsageHasToo)
{
    // Gives only the channel type and no usage, so that the settings below are made before the
    // usage is changed for the first time.
    tTestTask task(u"rack1/_ctr0", {.type = values::channelType::counterOutput});
    setAll(task, {{pulseOutputIdleLevel, values::level::high},
                  {counterOutputTimebaseSource, u"100kHzTimebase"},
                  {pulseOutputDutyCycle, 0.1}});
    // pulseFrequency comes last on purpose: the duty cycle that was set at the beginning is read
    // after the loop, and must have survived the two usages in between.
    for (const int32_t usage : {output::pulseTicks, output::pulseTime, output::pulseFrequency})
    {
        task.set(coUsageType, usage);
        EXPECT_EQ(task.get<int32_t>(pulseOutputIdleLevel), values::level::high) << usage;
        // The source was given as a bare terminal name and is read back with its device in front.
        EXPECT_EQ(task.get<std::string>(counterOutputTimebaseSource), "/rack1/100kHzTimebase") << usage;
        // An empty difference means that the task, after changing its usage, is the same as one
        // newly made, with nothing left over from the usage before.
        EXPECT_EQ(differenceFromNewTask(task.task), "") << usage;
    }
    EXPECT_EQ(task.get<double>(pulseOutputDutyCycle), 0.1);
}

TEST_F(TimingChipCounters, refuseWhatTheyCannotDo)
{
    // A high time of 1e-8 s is shorter than one tick of 12.5 ns. In the group for chassis that
    // keep time, the trigger type exists here but does not take the value for time, hence
    // valueOutOfRange, whereas the timestamp and monitoring attributes are refused as such.
    const std::tuple<nKVEXL200::tChannelOptions, tSettings, int32_t> cases[] = {
        {measuring(usage::pulseTicks), {}, statuses::notSupported},
        {measuring(usage::countEdges), {{countInputFilterEnable, 1}}, statuses::attributeNotSupported},
        {measuring(usage::countEdges), {{periodTerminal, u"PFI0"}}, statuses::attributeNotSupported},
        {measuring(usage::countEdges), {{sampleTimingType, implicit}}, statuses::attributeNotSupported},
        {measuring(usage::countEdges),
         {{sampleTimingType, values::sampleTimingType::sampleClock}},
         statuses::sampleClockSourceUnresolved},
        {measuring(usage::period), {{counterTimebaseSource, u"PFI0"}}, statuses::timebaseMismatch},
        {making(output::pulseTime), {{pulseOutputHighTime, 1e-8}}, statuses::valueOutOfRange},
        // These need a chassis that keeps time.
        {measuring(usage::countEdges), {{armStartTriggerType, triggerType::time}}, statuses::valueOutOfRange},
        {measuring(usage::countEdges), {{sampleClockTimestampEnable, 1}}, statuses::attributeNotSupported},
        {measuring(usage::countEdges),
         {{syncUnlockBehavior, values::syncUnlockBehavior::ignore}},
         statuses::attributeNotSupported},
    };
    for (const auto& each : cases)
    {
        tTestTask task(u"rack1/_ctr0", std::get<0>(each));
        EXPECT_EQ(setAll(task, std::get<1>(each)).verify().takeCode(), std::get<2>(each)) << &each - cases;
    }

    tTestTask first(u"rack1/_ctr0"), second(u"rack1/_ctr0");
    EXPECT_EQ(first.reserve().attribute(onDevice(), inputSyncUnlocked), nullptr);
    // The first task still holds the counter, so the second fails when it reserves. Its code has
    // to be taken before add() below, which is expected to fail for another reason: a name of its
    // own does not let a channel use the same counter twice.
    EXPECT_EQ(second.reserve().takeCode(), statuses::deviceTaken);
    EXPECT_EQ(second.add(u"rack1/_ctr0", {.name = u"again"}).takeCode(), statuses::physicalChannelUsedTwice);
}

TEST(TimingChipUsages, areListedAsTheCountersTakeThem)
{
    for (const char* channel : {"rack1/_ctr0", "mod1/ctr0"})
    {
        // The two channels belong to different products, so the list to compare with is looked up
        // by the first letter of the channel name.
        const bool isBorrowed = channel[0] == 'm';
        tTestBench bench{"kMOD-Q199"};
        tStatus2 status;
        const auto* product = nKVMRX100::findProductDescriptorByName(isBorrowed ? "kMOD-Q199" : "kMOD-Q123", status);
        const auto& listed = *product->channelCaps->counter[0].usageTypeList;
        for (uint32_t position = 0; position < std::size(nKVMRX100::measurementTypes); ++position)
        {
            // The usage list holds positions in measurementTypes and not the usage values
            // themselves, so the position is what is searched for below.
            const auto [type, what] = nKVMRX100::measurementTypes[position];
            if (type != values::channelType::counterInput && type != values::channelType::counterOutput) continue;
            tTestTask task(wide(channel).c_str(), {type, what});
            // Works both ways: a usage that verifies must be listed exactly once, and one that
            // fails must not be listed once. A usage missing from the list or entered twice is
            // therefore found as well.
            EXPECT_EQ(task.verify().takeCode() == 0, std::ranges::count(listed, position) == 1)
                << channel << " " << what;
        }
    }
}

// The same fixture on a chassis that takes time triggers and timestamps. It adds the conversion
// between the milliseconds of the tests and absolute time, in both directions.
class TimeAwareChipCounters : public TimingChipCounters
{
protected:
    TimeAwareChipCounters() : TimingChipCounters("kFPX-Q108") {}

    // Adds the date at which the simulated clock begins, after rounding the simulated time to
    // whole nanoseconds. Like at(), it needs startTheClock() first.
    tSSTimeAbsolute absolute(double milliseconds) const
    {
        return toAbsoluteTime(tSimulatedClock::firstTimeSince1970 +
                              std::chrono::round<std::chrono::nanoseconds>(at(milliseconds)));
    }

    // Waits up to 10 s for the event and gives its time in milliseconds from the last
    // startTheClock(). A kind that the task does not have shows in the status of the task, not in
    // the result.
    double timestampOf(tTestTask& task, uint32_t kind) const
    {
        tSSTimeAbsolute time;
        if (auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status))
            waiter->waitForValidTimestamp(kind, 10, time, task.status);
        const tSSTimeAbsolute zero = absolute(0);
        // Whole seconds are subtracted as integers, before they become a double, so that their
        // size costs the fraction no precision. The fraction counts in units of 2^-64 s, which
        // ldexp turns into seconds.
        return (static_cast<double>(time.seconds - zero.seconds) + std::ldexp(time.fraction, -64) -
                std::ldexp(zero.fraction, -64)) *
               1000;
    }
};

TEST_F(TimeAwareChipCounters, areArmedTogetherAtATimeAndStampTheirEvents)
{
    startTheClock();
    pulseEachMillisecond("PFI0");
    toggle("PFI3", {2007, 2008});
    tTestTask task(u"rack1/_ctr6:7", measuring(usage::countEdges));
    setAll(task.clock(1, 1), {{sampleClockSource, u"PFI3"},
                              {countDirection, values::countDirection::up},
                              {armStartTriggerType, triggerType::time},
                              {armStartTriggerTime, absolute(2000)},
                              {armStartTriggerTimestampEnable, 1},
                              {sampleClockTimestampEnable, 1}});
    const tStatus2 warning = task.verify().takeStatus();
    // This is a warning and not an error: the same task goes on to read its samples. Taking the
    // status here keeps the warning out of the later checks.
    EXPECT_EQ(warning.code(), statuses::sampleClockTimestampsEnabled);
    EXPECT_EQ(warning.line(), 634u);

    // Armed at 2000 ms, both counters see the rises from 2000.5 to 2006.5 ms before PFI3 takes the
    // sample at 2007 ms. The pulses of the first two seconds must not count.
    EXPECT_EQ(task.read(), (tSamples{{7}, {7}}));
    EXPECT_NEAR(timestampOf(task, values::timestampKind::armStartTrigger), 2000, 1e-3);
    EXPECT_NEAR(timestampOf(task, values::timestampKind::sampleClock), 2007, 1e-3);
    // Called only for the status it leaves, as the task has no reference trigger.
    timestampOf(task, values::timestampKind::referenceTrigger);
    EXPECT_EQ(task.takeCode(), statuses::attributeNotSupported);

    std::vector<uint32_t> flags;
    for (const auto* latch : task.records<nKVMRX100::tChassisPeltoTimestampSettings>())
        flags.push_back(latch->recordFlag);
    // Two counters with two timestamps leave two records in all, not four, and each has a flag of
    // its own.
    EXPECT_EQ(flags, (std::vector<uint32_t>{0, 1}));
}

TEST_F(TimeAwareChipCounters, aPulseStartsAtATimeUntilTheTriggerIsTakenAway)
{
    startTheClock();
    tTestTask task(u"rack1/_ctr0", making(output::pulseTime));
    setAll(task, {{counterOutputTerminal, u"PFI3"},
                  {sampleTimingType, implicit},
                  {samplesPerChannel, 2},
                  {armStartTriggerType, triggerType::time},
                  {armStartTriggerTime, absolute(1000)},
                  {startTriggerType, triggerType::time},
                  {startTriggerTime, absolute(1500)},
                  {startTriggerTimestampEnable, 1}});
    waitUntilDone(task.start(), 10);
    const auto rise = line("PFI3").signal().nextEdge(tEdge::rising, at(0), now());
    // Arming at 1000 ms makes no pulse yet. The first rise belongs to the start trigger at 1500
    // ms, and its timestamp has to agree.
    EXPECT_NEAR(millisecondsOf(rise.value_or(never)), 1500, 1e-3);
    EXPECT_NEAR(timestampOf(task, values::timestampKind::startTrigger), 1500, 1e-3);

    // The timestamp goes together with its trigger, because enabling it without one is refused as
    // a conflict. Afterwards no time trigger record may be left over from the first run.
    setAll(task.stop(), {{armStartTriggerType, triggerType::none},
                         {startTriggerType, triggerType::none},
                         {startTriggerTimestampEnable, 0}});
    waitUntilDone(task.start(), 0.01);
    EXPECT_TRUE(task.records<nKVMRX100::tChassisPeltoTimeTriggerSettings>().empty());
}

TEST_F(TimeAwareChipCounters, refuseTimesAndTimestampsThatContradictTheTask)
{
    startTheClock();
    const tSettings bothTimed{{armStartTriggerType, triggerType::time},
                              {startTriggerType, triggerType::time},
                              {startTriggerTime, absolute(5000)}};
    const tSettings monitored{{syncUnlockBehavior, values::syncUnlockBehavior::monitor}};
    // The third value is the line that the status reports. It tells apart checks that share the
    // code conflictingSettings, and has to be adjusted when those lines move in the driver. In the
    // first case the task would be armed at 6000 ms but started at 5000 ms. A timestamp without
    // its time trigger is a conflict too, and so is monitoring in either of the two timings tried
    // here.
    const std::tuple<tSettings, int32_t, uint32_t> cases[] = {
        {bothTimed + tSettings{{armStartTriggerTime, absolute(6000)}}, statuses::armStartAfterStart, 612},
        {bothTimed + tSettings{{armStartTriggerTimescale, values::timescale::domainTime}}, statuses::timescalesDiffer,
         588},
        {{{sampleClockTimestampEnable, 1}}, statuses::conflictingSettings, 521},
        {{{sampleClockTimestampEnable, 1}, {sampleTimingType, implicit}}, statuses::conflictingSettings, 521},
        {{{startTriggerTimestampEnable, 1}}, statuses::conflictingSettings, 548},
        {{{armStartTriggerTimestampEnable, 1}}, statuses::conflictingSettings, 548},
        {monitored, statuses::conflictingSettings, 193},
        {monitored + tSettings{{sampleTimingType, implicit}}, statuses::conflictingSettings, 193},
    };
    // Within this loop line is the expected number and hides the fixture's method of that name.
    for (const auto& [settings, code, line] : cases)
    {
        tTestTask task(u"rack1/_ctr0", making(output::pulseTime));
        const tStatus2 status = setAll(task, settings).verify().takeStatus();
        EXPECT_EQ(std::pair(status.code(), status.line()), std::pair(code, line));
    }
}

TEST_F(TimeAwareChipCounters, areMonitoredAndTellWhenTheChassisFellOutOfStep)
{
    using tMonitor = nKVMRX100::tKMODChassisSyncMonitorSettings;
    tTestTask task(u"rack1/_ctr0:1", measuring(usage::countEdges));
    task.clock(1000).set(sampleClockSource, u"PFI3").verify();
    // One monitor serves both channels, and it carries the ID of the first counter record.
    ASSERT_EQ(task.records<tMonitor>().size(), 1u);
    EXPECT_EQ(task.records<tMonitor>()[0]->driverID,
              task.records<nKVTMX5R100::tCounterSettings>().at(0)->getRuntimePrimitiveID(task.status));
    EXPECT_EQ(task.get<uint32_t>(inputSyncUnlocked), 0u);

    for (auto& [name, domain] : bench.states.get<tSyncService>().domains) domain.endCoherence();
    // Both channels are counter inputs, yet the loss is told by the output attribute: it lists the
    // two, and the input list stays empty.
    EXPECT_EQ(task.get<uint32_t>(outputSyncUnlocked), 1u);
    EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(outputSyncUnlockedChannels).size(), 2u);
    EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(inputSyncUnlockedChannels).size(), 0u);

    const tStatus2 excluded = task.set(timeSyncExcluded, 1).verify().takeStatus();
    EXPECT_EQ(std::pair(excluded.code(), excluded.line()), std::pair(statuses::notSupported, 260u));
    // With ignore the task verifies again, and both the monitor record and the attribute that told
    // of a loss are gone.
    task.set(syncUnlockBehavior, values::syncUnlockBehavior::ignore).verify();
    EXPECT_TRUE(task.records<tMonitor>().empty());
    EXPECT_EQ(task.attribute(onDevice(), inputSyncUnlocked), nullptr);
}

// A time trigger is the first to be prepared and the last to be let go, and fires only once the counter runs.
TEST_F(TimeAwareChipCounters, areStartedBetweenTheStepsOfTheirTimeTrigger)
{
    startTheClock();
    tTestTask task(u"rack1/_ctr0", measuring(usage::countEdges));
    setAll(task.clock(1), {{sampleClockSource, u"PFI3"},
                           {armStartTriggerType, triggerType::time},
                           {armStartTriggerTime, absolute(2000)},
                           {armStartTriggerTimestampEnable, 1}});
    // Runs the task through its whole life, since the order on the way down is checked as well as
    // the order on the way up.
    task.start().unreserve();
    const std::string sent =
        commandsTo(bench, {{"Counter", "counter"}, {"TimeTrigger", "time"}, {"Timestamp", "stamp"}});
    // The last step is what the runtime still owes at its end.
    EXPECT_EQ(sent, "time 1, stamp 1, counter 1, time 4100, stamp 4100, counter 2, time 2, "
                    "counter 3, stamp 4101, time 4101, counter 4, stamp 4, time 4, time 3, ");
}

TEST_F(TimeAwareChipCounters, storeWhatToDoOnALossOfSynchronisationAfterTheirOtherSettings)
{
    tTestTask task(u"rack1/_ctr0", measuring(usage::countEdges));
    const auto stored = [&] {
        return storedAttributes(
            [&](iObjectWriter& out) { task.task.channels()[0]->expert->exportChannelAttributes(out, task.status); });
    };
    task.set(initialCount, 5).verify();
    // Taken before the behaviour is set, this list is the reference: setting it may append one
    // entry at the end and move nothing else.
    std::vector<uint32_t> expected = stored();
    EXPECT_EQ(std::ranges::count(expected, initialCount), 1);
    expected.push_back(syncUnlockBehavior);
    task.set(syncUnlockBehavior, values::syncUnlockBehavior::ignore);
    EXPECT_EQ(stored(), expected);
}

TEST_F(TimeAwareChipCounters, areNotWatchedFromAnotherHost)
{
    // Moves the chassis to another host before the task exists. The task is made on that host
    // directly, without the wrapper that the other tests use.
    bench.device("rack1").host = bench.addHost("far").name;
    tStatus2 status;
    nKVEXL200::tTask task("far");
    task.createChannels(u"rack1/_ctr0", measuring(usage::countEdges), status);
    task.setAttribute(onTiming(), sampleTimingType, values::sampleTimingType::sampleClock, status);
    task.setAttribute(onTiming(), sampleClockSource, u"PFI3", status);
    task.verify(status);
    // Nothing has set the behaviour, so this is the default here: ignore, with no synchronisation
    // domain joined. On the test's own host a clocked task like this is monitored without being
    // asked.
    EXPECT_EQ(task.getAttribute(onChannels(), syncUnlockBehavior, status).convertTo<int32_t>(status),
              values::syncUnlockBehavior::ignore);
    EXPECT_TRUE(bench.states.get<tSyncService>().domains.empty());
    // One status goes through all the calls above, so a single check covers them. It has to come
    // before monitor is asked for, which is meant to fail.
    EXPECT_EQ(status.code(), 0);

    task.setAttribute(onChannels(), syncUnlockBehavior, values::syncUnlockBehavior::monitor, status);
    task.verify(status);
    EXPECT_EQ(std::pair(status.code(), status.line()), std::pair(statuses::notSupported, 260u));
}

}
