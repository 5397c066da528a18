// Tasks over several chassis: which strategy they get, and whether their chassis really sample together.
#include "analogOutputs.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/tCabledBench.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvukpu/tDMAStreamSettings.h"
#include "numbers/controls.h"
#include "sim/routing.h"
#include "sim/storeEntries.h"
#include "sim/tSyncService.h"

#include <cmath>

using namespace nSimulation;
using namespace std::chrono_literals;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;
namespace id = attributes;
namespace triggerType = values::triggerType;

namespace
{

const std::string usb = "kMOD-Q123", twoSegments = "kMOD-Q135", timed = "kMOD-Q140", controller = "kFPX-Q108";
const std::string clocked = "kMOD-Q142", deltaSigma = "kMOD-Q169", withComparator = "kMOD-Q145";
const std::string slowToSettle = "kMOD-Q179";   // at its highest rate
const std::string withOtherRates = "kMOD-Q170"; // 12800 Hz, but not 10240
const std::string output = "kMOD-Q190", deltaSigmaOutput = "kMOD-Q188";

// Compares all channels with the first, scan by scan. A failed assertion leaves just this
// function, so the test that called it goes on. There has to be at least one channel.
void expectAllAlike(const tSamples& samples, size_t scans)
{
    ASSERT_EQ(samples[0].size(), scans);
    // Channels that all read nothing would be alike as well. A span of more than 1 shows that a
    // signal has really come through.
    EXPECT_GT(std::ranges::max(samples[0]) - std::ranges::min(samples[0]), 1) << "the signal is missing";
    // The assertion ends both loops at the first difference, instead of reporting thousands of
    // scans that are off for the same reason.
    for (size_t channel = 1; channel < samples.size(); ++channel)
        for (size_t scan = 0; scan < scans; ++scan)
            ASSERT_NEAR(samples[channel][scan], samples[0][scan], 5e-3) << "channel " << channel << ", scan " << scan;
}

// Of a first output that has only risen since then.
double secondsWhenReached(tDevice& module, double volts, tTime since)
{
    // The search needs an output that is below the level at the start and has reached it by now.
    // If it hasn't reached it, the result is simply the present time, which then fails the
    // comparison of the caller.
    tTime low = since, high = now();
    // Halves the interval: where the middle is still below the level the lower end moves up,
    // otherwise the upper end comes down. An interval of 5 s is down to 1 ns after about 33
    // rounds.
    while (high - low > 1ns)
        (analogOutputOf(module, "ao0").valueAt((low + high) / 2) < volts ? low : high) = (low + high) / 2;
    // The upper end is the one that is known to have reached the level, to within a nanosecond.
    return secondsOf(high);
}

// Names just the type and the source, so the direction of the edge stays at its default. Other
// settings can be appended to the result.
tSettings startOnEdgeAt(const char16_t* terminal)
{
    return {{id::startTriggerType, triggerType::digitalEdge}, {id::startTriggerDigitalSource, terminal}};
}

// What the second chassis is asked to do: the type of its start trigger, and the source of its sample clock.
std::string wishesOfSecond(tTestTask& task)
{
    // It is userDesiredValue that is compared, what the attribute has been told, and not the value
    // that a get would work out. This shows what a strategy has written into the second chassis
    // and whether it has taken it back.
    const auto* type = castTo<nKVEXL200::tAttribute<int32_t>>(task.attribute(onTiming(u"rack2"), id::startTriggerType));
    const auto* source = castTo<nKVEXL200::tAttribute<tCaseInsensitiveWString>>(
        task.attribute(onTiming(u"rack2"), id::sampleClockSource));
    // A missing attribute becomes a text that no test expects, so the comparison fails and nothing
    // is read through a null pointer.
    if (!type || !source) return "missing";
    // For example "10230, OnboardClock" while nothing has been set, or "10150 by the user,
    // /rack1/?/SampleClock" once the strategy for cables has been at work.
    return std::to_string(type->userDesiredValue) + (type->isSetByUser() ? " by the user, " : ", ") +
           asciiOf(source->userDesiredValue.units());
}

}

// The name of the strategy alone would say little, so each task also reads one signal that is fed
// to all its modules, and all channels have to agree scan by scan.
TEST(SeveralChassis, getTheStrategyThatFitsAndSampleTogether)
{
    const struct
    {
        // The names follow from the products. Modules that are all delta-sigma give the DSA names,
        // and a mixture gives the Mixed ones. Chassis that all keep time give the Time names. If
        // one of them doesn't, it takes at least two others that keep time for a Hybrid name, and
        // with fewer the task goes by cables. A single chassis needs no strategy.
        const char* strategy;
        std::vector<std::string> products;
        // Applied after the common range and clock, so a case can replace the rate of 10'240 Hz,
        // or push the task off the time by naming a timebase.
        tSettings settings{};
    } cases[] = {
        {"", {usb, clocked, clocked}},
        {"_AI", {usb, clocked, usb, clocked}},
        {"_AI", {usb, clocked, twoSegments, clocked, timed, clocked}},
        {"_AI", {twoSegments, "", "", "", "", "", "", "", clocked, usb, clocked}},
        {"_AI", {timed, clocked, usb, clocked}},
        // The second chassis has inputs in both segments, and engines of other names than the first.
        {"_AI", {controller, clocked, twoSegments, clocked, "", "", "", "", "", "", clocked}},
        {"_AI", {timed, clocked, timed, clocked}, {{id::sampleClockTimebaseSource, u"20MHzTimebase"}}},
        {"_AI_DSA", {usb, deltaSigma, usb, deltaSigma, usb, deltaSigma}},
        {"_AI_DSA", {timed, deltaSigma, usb, deltaSigma}},
        {"_AI_DSA", {timed, deltaSigma, timed, deltaSigma}, {{id::syncPulseType, values::syncPulseType::automatic}}},
        {"_AI_DSA", {controller, deltaSigma, usb, deltaSigma}},
        {"_AI_DSA", {controller, deltaSigma, twoSegments, deltaSigma, "", "", "", "", "", "", deltaSigma}},
        {"_AI_DSA",
         {usb, deltaSigma, twoSegments, deltaSigma, "", "", "", "", "", "", deltaSigma},
         {{id::syncPulseSource, u"SyncPulse1"}}},
        {"_AI_DSA", {usb, deltaSigma, usb, deltaSigma}, {{id::syncPulseSource, u"SyncPulse0"}}},
        {"_AI_DSA", {usb, deltaSigma, usb, deltaSigma}, {{id::syncPulseSource, u"SyncPulse1"}}},
        {"_AI_DSA", {twoSegments, deltaSigma, usb, deltaSigma}, {{id::syncPulseSource, u"SyncPulse1"}}},
        {"_AIMixed", {usb, deltaSigma, usb, clocked}},
        {"_AIMixed", {usb, deltaSigma, clocked, usb, deltaSigma}},
        {"_AI", {usb, clocked, usb, clocked}, {{id::requestedTimingEngine, 1}}},
        {"_DSATime", {timed, deltaSigma, timed, deltaSigma}, {{id::sampleClockTimebaseSource, u"13.1072MHzTimebase"}}},
        {"Time", {timed, clocked, timed, clocked}},
        {"Time", {controller, clocked, timed, clocked, timed, clocked}},
        {"_DSATime", {timed, deltaSigma, controller, deltaSigma}},
        {"MixedTime", {timed, deltaSigma, clocked, timed, deltaSigma}},
        {"MixedTime", {timed, deltaSigma, timed, clocked}},
        {"MixedTime", {timed, deltaSigma, timed, clocked}, {{id::addedModuleDelay, 2e-4}}},
        {"HybridTime", {timed, clocked, timed, clocked, usb, clocked}},
        {"_DSAHybridTime", {timed, deltaSigma, timed, deltaSigma, usb, deltaSigma}},
        {"MixedHybridTime", {timed, deltaSigma, timed, deltaSigma, usb, clocked}},
        {"MixedHybridTime", {timed, deltaSigma, timed, clocked, usb, clocked}},
        {"", {usb, deltaSigma, slowToSettle}, {{id::sampleClockRate, 50e3}}},
        {"_AI_DSA", {usb, deltaSigma, slowToSettle, usb, deltaSigma}, {{id::sampleClockRate, 50e3}}},
        {"_DSATime", {timed, deltaSigma, timed, slowToSettle, deltaSigma}, {{id::sampleClockRate, 50e3}}},
        // A rate that only the delta-sigma modules can't make.
        {"_AIMixed", {usb, deltaSigma, usb, clocked}, {{id::sampleClockRate, 10e3}}},
        {"MixedTime", {timed, deltaSigma, timed, clocked}, {{id::sampleClockRate, 10e3}}},
        {"MixedHybridTime", {timed, deltaSigma, timed, clocked, usb, clocked}, {{id::sampleClockRate, 10e3}}},
    };
    for (const auto& c : cases)
    {
        // Many cases share a strategy, so the index in the table is what tells them apart in a
        // failure.
        SCOPED_TRACE(std::to_string(&c - cases) + " " + c.strategy);
        tCabledBench bench(c.products);
        // feedAll puts the signal on the inputs and returns their names, so the task reads exactly
        // the channels that are fed.
        tTestTask task(bench.feedAll(sine(0, 4, 123)));
        setAll(task.range(-5, 5).clock(10'240, 100), c.settings);
        EXPECT_EQ(strategyOf(task), c.strategy);
        // What comes a minute after the commit needs a new time and a new sync pulse, and so does each further start.
        for (const auto wait : {0s, 60s, 0s})
        {
            // After an error each further round would fail for the same reason and hide the first
            // message.
            if (task.status.isError()) break;
            waitUntil(now() + wait);
            expectAllAlike(task.read(100), 100);
            // The commit belongs to the next round: the wait at its beginning then lies between
            // commit and start, which is where a prepared time or pulse could get too old.
            task.stop().commit();
        }
    }
}

// Writes the steps 1, 2, 3 to each output and finds out when each module passes the levels between
// them. Both the distance of the steps and the agreement between the modules are checked.
TEST(SeveralChassis, putOutTheSameValuesAtTheSameTimes)
{
    const struct
    {
        const char* strategy;
        std::vector<std::string> products;
        tSettings settings{};
    } cases[] = {{"_AO", {usb, output, usb, output}},
                 {"_AO_DSA", {usb, deltaSigmaOutput, usb, deltaSigmaOutput}},
                 {"_AOMixed", {usb, deltaSigmaOutput, usb, output}},
                 {"Time", {timed, output, controller, output}},
                 {"_DSATime", {timed, deltaSigmaOutput, timed, deltaSigmaOutput}},
                 {"MixedTime", {timed, deltaSigmaOutput, timed, output}},
                 // This is longer than a value takes through the converters.
                 {"MixedTime",
                  {timed, deltaSigmaOutput, timed, output},
                  {{id::sampleClockRate, 51'200.0}, {id::addedModuleDelay, 8e-4}}},
                 {"HybridTime", {timed, output, usb, output, timed, output}},
                 {"_DSAHybridTime", {timed, deltaSigmaOutput, timed, deltaSigmaOutput, usb, deltaSigmaOutput}},
                 {"MixedHybridTime", {timed, deltaSigmaOutput, timed, output, usb, output}}};
    for (const auto& [strategy, products, settings] : cases)
        for (const auto waitAfterWriting : {0s, 60s})
        {
            // Each case runs twice. After a minute of waiting, times that were worked out at the
            // write would be long past.
            SCOPED_TRACE(strategy + (" after " + std::to_string(waitAfterWriting.count()) + " s"));
            tCabledBench bench(products);
            // Products come in pairs of chassis and module here, so four of them make two outputs
            // and six make three.
            tTestTask task(products.size() == 4 ? u"mod1/ao0, mod2/ao0" : u"mod1/ao0, mod2/ao0, mod3/ao0");
            EXPECT_EQ(strategyOf(setAll(task.range(-4, 4).clock(3200, 3), settings)), strategy);
            // Read back because the task may run at another rate than the 3200 Hz asked for, and
            // the case with its own setting does. The expected period has to be that of the real
            // rate.
            const double rate = task.get<double>(id::sampleClockRate);
            task.write(tSamples(products.size() / 2, {1, 2, 3}));
            waitUntil(now() + waitAfterWriting);
            // Taken after the wait and right before the start, so the outputs haven't risen yet at
            // the lower end of the search.
            const tTime before = now();
            task.start();
            // A start by time is planned some seconds ahead, so the outputs need this long to have
            // passed all their steps.
            waitUntil(now() + 5s);
            const auto reaches = [&](const char* module, double volts) {
                return secondsWhenReached(bench.device(module), volts, before);
            };
            // The levels 1.5 and 2.5 lie in the middle of two successive steps, so they are one
            // period apart, which is 312.5 us at 3200 Hz. This would fail if the steps came at a
            // wrong rate, even if they did so on all modules alike.
            EXPECT_NEAR(reaches("mod1", 2.5) - reaches("mod1", 1.5), 1 / rate, 1e-7);
            // With two chassis mod2 is simply checked twice. The level 0.5 tells whether the
            // modules start together, and 2.5 whether they are still together at the last value.
            for (const char* module : {"mod2", products.size() == 4 ? "mod2" : "mod3"})
                for (const double volts : {0.5, 2.5})
                    EXPECT_NEAR(reaches(module, volts), reaches("mod1", volts), 1e-7) << module;
        }
}

TEST(SeveralChassis, putOutMixedValuesTogetherHalfAPeriodAfterTheStartTimeOfTheUser)
{
    // They fall differently between two periods.
    for (const tTime wait : {tTime(600ms), tTime(600'100us)})
    {
        // The two waits differ by 100 us, which is 0.32 of the period of 312.5 us. A start that
        // was rounded to whole periods could therefore not fit both of them.
        tCabledBench bench({timed, deltaSigmaOutput, timed, output});
        tTestTask task(u"mod1/ao0, mod2/ao0");
        const tTime before = now();
        // No offset is set between the timescales on this bench, so the host time of the wait can
        // be given as domain time unchanged.
        setAll(task.range(-4, 4).clock(3200, 3), {{id::startTriggerType, triggerType::time},
                                                  {id::startTriggerTimescale, values::timescale::domainTime},
                                                  {id::startTriggerTime, hostTimeOf(before + wait)}});
        EXPECT_EQ(strategyOf(task), "MixedTime");
        task.write(tSamples(2, {1, 2, 3})).start();
        // The start is due 600 ms after the earlier reading of the clock, and the three values
        // take less than 1 ms more.
        waitUntil(now() + 1s);
        for (const char* module : {"mod1", "mod2"})
            EXPECT_NEAR(secondsWhenReached(bench.device(module), 0.5, before), secondsOf(before + wait) + 0.5 / 3200,
                        1e-7)
                << module;
    }
}

TEST(SeveralChassis, pauseTheirDeltaSigmaOutputsTogether)
{
    tCabledBench bench({usb, deltaSigmaOutput, usb, deltaSigmaOutput});
    tTestTask task(u"mod1/ao0, mod2/ao0");
    setAll(task.range(-4, 4).clock(3200, 3),
           {{id::pauseTriggerType, triggerType::digitalLevel}, {id::pauseTriggerDigitalSource, u"PFI0"}});
    EXPECT_EQ(strategyOf(task), "_AO_DSA");
    task.write(tSamples(2, {1, 2, 3}));
    // The level of the first chassis counts for both, and pauses while it is high.
    const tTime before = now(), end = before + 500ms;
    // The signal begins high and falls at the given time, so the outputs are held back for the
    // first 500 ms although the task has already been started.
    terminalOf(bench.device("rack1"), "PFI0").apply(edgesAt({end}, true));
    task.start();
    waitUntil(now() + 1s);
    // The expected time with its tolerance covers the one period after the level falls, 0 to 312.5
    // us, since the sample clock may stand anywhere within its period at that moment.
    for (const char* module : {"mod1", "mod2"})
        EXPECT_NEAR(secondsWhenReached(bench.device(module), 0.5, before), secondsOf(end) + 0.5 / 3200, 0.5 / 3200)
            << module;
    // When the pause ends is known just to within a period, but the modules have to agree with
    // each other to 100 ns. The last step shows that they stay together after it.
    EXPECT_NEAR(secondsWhenReached(bench.device("mod2"), 2.5, before),
                secondsWhenReached(bench.device("mod1"), 2.5, before), 1e-7);
}

TEST(SeveralChassis, runTheirDeltaSigmaOutputsFromTheMastersOscillator)
{
    // A master that keeps no time leaves the timebase to its sync module, which is rack1-sync. One
    // that keeps time makes it itself, so the route begins at rack1.
    for (const auto& [master, oscillator] : {std::pair(usb, "/rack1-sync"), {timed, "/rack1"}})
    {
        tCabledBench bench({master, deltaSigmaOutput, usb, deltaSigmaOutput});
        tTestTask task(u"mod1/ao0, mod2/ao0");
        // Verified twice before the commit, so that the route has to survive a verification that
        // finds the settings of the strategy already in place.
        task.range(-4, 4).clock(3200, 3).verify().verify().commit();
        const std::string route =
            oscillator + std::string("/13.1072MHzTimebase -> /rack2/Slot1/ExportOversampleHF (2)");
        EXPECT_TRUE(isConnected(route));
    }
}

// The line that the user names is that of the master. The second chassis still takes the pulse in
// on its own SyncPulse0, so the second route crosses from one line to the other.
TEST(SeveralChassis, giveTheirDeltaSigmaOutputsThePulseOnTheLineThatTheUserNames)
{
    tCabledBench bench({usb, deltaSigmaOutput, usb, deltaSigmaOutput});
    tTestTask task(u"mod1/ao0, mod2/ao0");
    task.range(-4, 4).clock(3200, 3).set(id::syncPulseSource, u"SyncPulse1").commit();
    EXPECT_TRUE(isConnected("/rack1/Software -> /rack1/SyncPulse1"));
    EXPECT_TRUE(isConnected("/rack1/SyncPulse1 -> /rack2/SyncPulse0"));
}

TEST(SeveralChassis, clockTheirLinesTogether)
{
    const std::string lines = "kMOD-Q199";
    const struct
    {
        std::vector<std::string> products;
        // By cables, inputs and outputs have strategies of different names. By time, wholly or in
        // part, they share one.
        const char *ofInputs, *ofOutputs;
    } cases[] = {{{usb, lines, usb, lines, usb, lines}, "_DI", "_DO"},
                 {{timed, lines, controller, lines, timed, lines}, "Time", "Time"},
                 {{timed, lines, timed, lines, usb, lines}, "HybridTime", "HybridTime"}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.ofOutputs);
        tCabledBench bench(c.products);
        const std::pair<const char*, const char16_t*> modules[] = {
            {"mod1", u"mod1/port0/line0"}, {"mod2", u"mod2/port0/line0"}, {"mod3", u"mod3/port0/line0"}};
        {
            // The block ends the input task before the same lines are used for outputs.
            tTestTask inputs;
            for (const auto& [module, line] : modules)
            {
                inputs.add(line, lineInputs);
                // All three lines get the same wave. Its 2718 Hz don't divide the rate of 10 kHz
                // evenly, so the samples fall on changing places in the period.
                linesOf(bench, module).pin(0).apply(squareWave(2718));
            }
            EXPECT_EQ(strategyOf(inputs.clock(10e3, 200)), c.ofInputs);
            const tSamples levels = inputs.read(200);
            // The 200 samples take 20 ms, which is about 54 periods, and half of them should be
            // high. This rules out lines that agree because they read nothing.
            EXPECT_NEAR(std::ranges::count(levels[0], 1), 100, 5);
            // Levels have no tolerance as voltages do, so all lines have to be equal to the first,
            // sample for sample.
            EXPECT_EQ(levels, tSamples(3, levels[0]));
        }
        tTestTask outputs;
        for (const auto& [module, line] : modules)
        {
            outputs.add(line, lineOutputs);
            // Takes the wave of the input test off the line, so that the edge found later is the
            // one that the output makes.
            linesOf(bench, module).pin(0).apply(nullptr);
        }
        EXPECT_EQ(strategyOf(outputs.clock(10e3, 3)), c.ofOutputs);
        const tTime before = now();
        // The values 0, 1, 0 make a single rising edge on each line, and its time is compared. As
        // with the analog outputs, a minute passes between writing and starting.
        outputs.write(tSamples(3, {0, 1, 0}));
        waitUntil(now() + 60s);
        outputs.start();
        waitUntil(now() + 5s);
        const auto rise = [&](const char* module) {
            return secondsOf(linesOf(bench, module).pin(0).signal().nextEdge(tEdge::rising, before, now()).value());
        };
        for (const auto& [module, line] : modules) EXPECT_NEAR(rise(module), rise("mod1"), 1e-7) << module;
    }
}

// The trigger arrives at one chassis, by a terminal or by a comparator, and all three have to
// sample from the same moment. A stopwatch on a module gives a voltage that tells the time, so the
// first sample reveals when sampling began.
TEST(SeveralChassis, allFollowATriggerThatComesIntoAnyOfThem)
{
    const auto analogStart = [](const char16_t* channel) -> tSettings {
        return {{id::startTriggerType, triggerType::analogEdge},
                {id::startTriggerAnalogEdgeSource, channel},
                {id::startTriggerAnalogEdgeLevel, -2.5}};
    };
    // Returned as settings so that it can be added to an analog start. Ten samples before the
    // trigger are kept, and the first sample therefore lies before the event.
    const auto analogReference = [](const char16_t* channel) -> tSettings {
        return {{id::referenceTriggerType, triggerType::analogEdge},
                {id::referenceTriggerAnalogEdgeSource, channel},
                {id::referenceTriggerAnalogEdgeLevel, -2.0},
                {id::pretriggerSamples, 10}};
    };
    const tSettings reference{{id::referenceTriggerType, triggerType::digitalEdge},
                              {id::referenceTriggerDigitalSource, u"/rack2/PFI0"},
                              {id::pretriggerSamples, 10}};
    const struct
    {
        tSettings settings;
        // Samples are 1 ms apart. For an edge at 40.5 ms, the last of the ten earlier samples lies
        // between 39.5 and 40.5 ms and the first nine periods before that, between 30.5 and 31.5
        // ms. Hence 31 with a tolerance of 0.6. An analog reference at 200 ms gives 190 to 191 ms
        // in the same way.
        double firstMilliseconds, tolerance;
    } cases[] = {{startOnEdgeAt(u"/rack1/PFI0"), 20.5, 0.1},
                 {startOnEdgeAt(u"/rack2/PFI0"), 40.5, 0.1},
                 {analogStart(u"mod1/ai0"), 150, 1},
                 {analogStart(u"mod2/ai0"), 150, 1},
                 {reference, 31, 0.6},
                 {analogStart(u"mod2/ai0") + analogReference(u"mod1/ai0"), 190.5, 1.5},
                 {analogStart(u"mod2/ai0") + analogReference(u"mod3/ai0"), 190.5, 1.5}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        // They could start by time, were it not for the trigger.
        tCabledBench bench({timed, withComparator, timed, withComparator, usb, withComparator});
        tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
        EXPECT_EQ(strategyOf(setAll(task.range(-10, 10).clock(1000, 400), c.settings)), "_AI");
        // Committed before the stopwatches begin, so that the time it takes isn't part of the
        // times below.
        task.commit();
        // The second and third aren't read by name, but they put the same running voltage on the
        // other modules. Without them the channels couldn't agree.
        const tStopwatch stopwatch(bench.device("mod1")), second(bench.device("mod2")), third(bench.device("mod3"));
        terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt({20.5}));
        terminalOf(bench.device("rack2"), "PFI0").apply(stopwatch.edgesAt({40.5}));
        const tSamples samples = task.read(400);
        expectAllAlike(samples, 400);
        // The channels have already been found alike, so the first sample of the first one speaks
        // for all.
        EXPECT_NEAR(tStopwatch::millisecondsOf(samples.at(0).at(0)), c.firstMilliseconds, c.tolerance);
    }
}

TEST(SeveralChassis, startAtTheTimeThatTheUserGives)
{
    using values::timescale::domainTime, values::timescale::hostTime;
    // The lateness is in milliseconds against the 600 ms that each case asks for. A time given for
    // the host comes 100 ms early, because that clock is ahead of the domain by as much, and an
    // offset of 3 ms on top leaves -97.
    const struct
    {
        uint32_t timeID;
        tSettings settings;
        double late;
    } cases[] = {
        {id::startTriggerTime, {{id::startTriggerType, triggerType::time}, {id::startTriggerTimescale, domainTime}}, 0},
        {id::startTriggerTime,
         {{id::startTriggerType, triggerType::time}, {id::startTriggerTimescale, hostTime}},
         -100},
        {id::absoluteStartTime, {{id::absoluteStartTimescale, domainTime}}, 0},
        // It is the time of the first sample, so the start comes earlier by its delay.
        {id::absoluteStartTime,
         {{id::absoluteStartTimescale, domainTime},
          {id::startDelayUnits, values::digitalWidthUnits::sampleClockPeriods},
          {id::startDelay, 5.0}},
         0},
        {id::absoluteStartTime,
         {{id::absoluteStartTimescale, domainTime},
          {id::startDelayUnits, values::digitalWidthUnits::timebaseTicks},
          {id::startDelay, 400e3}},
         0},
        {id::absoluteStartTime, {{id::absoluteStartTimescale, hostTime}, {id::absoluteStartTimeOffset, 0.003}}, -97}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tCabledBench bench({timed, clocked, controller, clocked});
        bench.service().timescales[tSyncService::systemTimescale].offset = 100ms;
        tTestTask task(u"mod1/ai0, mod2/ai0");
        // Begun right before the time is set, so that now() + 600ms and a reading of 600 ms mean
        // the same moment. The second one gives the other module the same voltage.
        const tStopwatch stopwatch(bench.device("mod1")), twin(bench.device("mod2"));
        setAll(task.range(-10, 10).clock(1000, 400), c.settings).set(c.timeID, hostTimeOf(now() + 600ms));
        EXPECT_EQ(strategyOf(task), "Time");
        const tSamples samples = task.read(400);
        expectAllAlike(samples, 400);
        // Half a sample period at 1000 Hz.
        EXPECT_NEAR(tStopwatch::millisecondsOf(samples.at(0).at(0)), 600 + c.late, 0.5);
    }
}

// The signal rises by one volt per second, so the difference of two samples is the time between
// them. Subtracting 5 lets it begin at -5 V and stay within the range of the task for 15 s.
TEST(SeveralChassis, thatStartByTimeMayEachHaveARateOfTheirOwn)
{
    tCabledBench bench({timed, clocked, timed, clocked, usb, clocked});
    tTestTask task(bench.feedAll([](double seconds) { return seconds - 5; }));
    // Replaces the rate of the second chassis and leaves those of the others. That works since
    // this chassis starts by time and isn't clocked by the master.
    task.range(-10, 10).clock(10, 5).set(onTiming(u"rack2"), id::sampleClockRate, 2.0);
    EXPECT_EQ(strategyOf(task), "HybridTime");
    EXPECT_EQ(task.get<double>(id::sampleClockRate), 10);
    EXPECT_EQ(task.get<double>(onTiming(u"rack2"), id::sampleClockRate), 2);
    const tSamples samples = task.read(5);
    // Five samples span four periods: 0.4 s at 10 Hz, and 2 s at 2 Hz. The third chassis hangs on
    // the cables and follows the master's rate.
    for (const auto& [channel, seconds] : {std::pair(0, 0.4), {1, 2.0}, {2, 0.4}})
        EXPECT_NEAR(samples[channel][4] - samples[channel][0], seconds, 0.01) << channel;
}

TEST(SeveralChassis, onCablesKeepTheTimeOfTheFirstSampleOrRefuseIt)
{
    const tSettings namedTimebase{{id::sampleClockTimebaseSource, u"20MHzTimebase"}};
    const struct
    {
        std::string second;
        tSettings settings;
        // With a second chassis that keeps no time, the master alone holds the start time and the
        // other follows it by cable. With two chassis that keep time but are put on cables, the
        // same wish is refused.
        int32_t code;
    } cases[] = {{usb, namedTimebase, 0}, {timed, namedTimebase, -200452}, {timed, startOnEdgeAt(u"PFI0"), -200452}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tCabledBench bench({timed, clocked, c.second, clocked});
        tTestTask task(u"mod1/ai0, mod2/ai0");
        // On the second chassis, since it is the one that has to follow by cable. The first would
        // meet its own time anyway.
        const tStopwatch stopwatch(bench.device("mod2"));
        setAll(task.range(-10, 10).clock(1000, 5), c.settings)
            .set(id::absoluteStartTimescale, values::timescale::domainTime)
            .set(id::absoluteStartTime, hostTimeOf(now() + 600ms));
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), c.code);
        // A refused task can't be read, so its message is checked instead. An accepted one has to
        // begin 600 ms after the stopwatch.
        if (c.code != 0)
            EXPECT_TRUE(mentions(status, "attribute 12674"));
        else
            EXPECT_NEAR(tStopwatch::millisecondsOf(task.read(5).at(1).at(0)), 600, 0.5);
    }
}

// The same refusal is expected from a task over two chassis and from one on a single chassis that
// belongs to another host.
TEST(SeveralChassis, refuseATimeOfTheFirstSampleWithoutASyncDomainAsASingleOneDoes)
{
    const std::pair<const char16_t*, const char*> cases[] = {{u"mod1/ai0, mod2/ai0", ""}, {u"mod1/ai0", "far"}};
    for (const auto& [channels, host] : cases)
    {
        tCabledBench bench({timed, clocked, timed, clocked});
        // The service answers the request to start with nothing, so there is no domain whose time
        // the start could refer to.
        bench.answer(tSyncService::name, tSyncService::start, {});
        // Moved before the task is made, since the task is then opened under the name of that
        // host.
        if (*host) bench.moveTo(host);
        tTestTask task(channels, {}, host);
        const tStatus2 status =
            task.clock(1000, 5).set(id::absoluteStartTime, hostTimeOf(now() + 600ms)).verify().takeStatus();
        EXPECT_EQ(status.code(), -200452) << host;
        EXPECT_TRUE(mentions(status, "attribute 12674")) << host;
    }
}

TEST(SeveralChassis, thatShareOnlyTheTimeTakeNoNewRateWhileTheyRun)
{
    const std::tuple<std::string, const char16_t*, nKVEXL200::tChannelOptions> cases[] = {
        {output, u"mod1/ao0, mod2/ao0", {}}, {"kMOD-Q199", u"mod1/port0/line0, mod2/port0/line0", eachAnOutput}};
    for (const auto& [module, channels, options] : cases)
    {
        tCabledBench bench({timed, module, timed, module});
        tTestTask task(channels, options);
        if (module == output) task.range(-4, 4);
        EXPECT_EQ(strategyOf(task.clock(1000)), "Time");
        // The rate is changed while the task runs. With no clock shared between the chassis, there
        // is no single place where a new rate could take effect for both.
        task.write({{0, 1, 0}, {0, 1, 0}}).start().set(id::sampleClockRate, 2000.0);
        EXPECT_EQ(task.takeCode(), -200557) << module;
        // After the refusal the old rate has to be told, not the one that was asked for.
        EXPECT_EQ(task.get<double>(id::sampleClockRate), 1000) << module;
    }
}

// From one time that the user gives, the strategy works out the other: the start has to follow the
// sync pulse by the delay of the slowest converter and half a sample period. Both are read on the
// second chassis, which has to have got them from the strategy.
TEST(SeveralChassis, giveDeltaSigmaModulesTheirPulseAroundTheTimesOfTheUser)
{
    using values::timescale::domainTime;
    const tSettings byStart{{id::startTriggerType, triggerType::time}, {id::startTriggerTimescale, domainTime}};
    const tSettings byPulse{{id::syncPulseType, values::syncPulseType::time}, {id::syncPulseTimescale, domainTime}};
    const std::pair<uint32_t, tSettings> cases[] = {
        {id::startTriggerTime, byStart},
        {id::syncPulseTime, byPulse},
        // Each chassis converts a time of the host by itself.
        {id::startTriggerTime,
         {{id::startTriggerType, triggerType::time}, {id::startTriggerTimescale, values::timescale::hostTime}}},
        {id::absoluteStartTime, {{id::absoluteStartTimescale, domainTime}}}};
    for (const auto& [timeID, settings] : cases)
    {
        SCOPED_TRACE(timeID);
        tCabledBench bench({timed, deltaSigma, timed, slowToSettle});
        bench.service().timescales[tSyncService::systemTimescale].offset = 100ms;
        tTestTask task(u"mod1/ai0, mod2/ai0");
        // Ten seconds ahead, so that the pulse, which can lie before the given time, is still to
        // come when the task starts.
        const tSSTimeAbsolute given = hostTimeOf(now() + 10s);
        EXPECT_EQ(strategyOf(setAll(task.clock(51'200, 100), settings).set(timeID, given)), "_DSATime");
        // The time of an attribute in seconds after the given one. The whole seconds are
        // subtracted first, because a date of billions of seconds in a double would leave a
        // resolution of only about 1e-7 s. The fraction counts in units of 2 to the power of -64
        // s.
        const auto sinceGiven = [&](uint32_t id) {
            const auto time = task.peek<tSSTimeAbsolute>(onTiming(u"rack2"), id);
            return static_cast<double>(time.seconds - given.seconds) + std::ldexp(time.fraction, -64) -
                   std::ldexp(given.fraction, -64);
        };
        const double longestDelay = task.get<double>(onTiming(u"mod2"), id::moduleDelay);
        const double shortfall = longestDelay - task.get<double>(onTiming(u"mod1"), id::moduleDelay);
        // Makes sure that the modules really differ, since a shortfall of zero would prove nothing
        // in the next check.
        ASSERT_GT(shortfall, 1e-6);
        EXPECT_DOUBLE_EQ(task.get<double>(id::addedModuleDelay), shortfall);

        // The chassis round to ticks of 10 ns.
        const double halfPeriod = 0.5 / 51'200, lead = longestDelay + halfPeriod;
        // A given start is itself the zero. After a given pulse the start comes later by the lead.
        // A given first sample has the start half a period before it, which is 9.77 us at 51'200
        // Hz.
        const double start = timeID == id::startTriggerTime ? 0 : timeID == id::syncPulseTime ? lead : -halfPeriod;
        EXPECT_NEAR(sinceGiven(id::startTriggerTime), start, 12e-9);
        // The pulse precedes the start by the lead in all cases. For a given first sample it is
        // thus a whole period and the longest delay before that sample, and for a given pulse the
        // result is zero.
        EXPECT_NEAR(sinceGiven(id::syncPulseTime), start - lead, 12e-9);
        EXPECT_EQ(task.read(100).at(1).size(), 100u);
    }
}

// Each chassis has a stream of its own. Where the time has to be converted to that of the host, or
// was given by the user, both streams have to name the same source for it. Otherwise each has its
// own.
TEST(SeveralChassis, askTheMasterForTheTimeOfTheFirstSampleWhereItIsConvertedOrGiven)
{
    using values::timescale::domainTime, values::timescale::hostTime;
    const struct
    {
        tSettings settings;
        bool asksMaster;
        uint32_t code;
    } cases[] = {
        {{{id::sampleClockTimestampTimescale, domainTime}}, false, 1102},
        {{{id::sampleClockTimestampTimescale, hostTime}}, true, 1102},
        {{{id::sampleClockTimestampTimescale, domainTime}, {id::absoluteStartTime, hostTimeOf(1h)}}, true, 1103}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tCabledBench bench({timed, clocked, timed, clocked});
        tTestTask task(u"mod1/ai0, mod2/ai0");
        const auto streams = setAll(task.clock(1000, 5), c.settings).verify().records<tDMAStreamSettings>();
        // The elements are read by index below, so any other number has to end the test here.
        ASSERT_EQ(streams.size(), 2u);
        EXPECT_EQ(streams[0]->number(tDMASetting::timestampID) == streams[1]->number(tDMASetting::timestampID),
                  c.asksMaster);
        for (const auto* stream : streams) EXPECT_EQ(stream->number(tDMASetting::timestampCode), c.code);
    }
}

// The first verification knows one chassis and no sample clock. Adding the second chassis and a
// clock afterwards has to lead to the same shared source as in a task that had both from the
// beginning.
TEST(SeveralChassis, askTheMasterForThatTimeAlsoWhenItHasBeenVerifiedOnDemand)
{
    tCabledBench bench({timed, clocked, timed, clocked});
    tTestTask task(u"mod1/ai0");
    task.verify().add(u"mod2/ai0").clock(1000, 5).set(id::sampleClockTimestampTimescale, values::timescale::hostTime);
    const auto streams = task.verify().records<tDMAStreamSettings>();
    ASSERT_EQ(streams.size(), 2u);
    EXPECT_EQ(streams[0]->number(tDMASetting::timestampID), streams[1]->number(tDMASetting::timestampID));
}

TEST(SeveralChassis, exportASignalFromTheMasterUnlessTheUserHasNamedAnother)
{
    const auto ofSecond = onTiming(u"rack2");
    const struct
    {
        std::string master;
        // onTiming() means the task as a whole, and the signal then comes from the master. With
        // the scope of rack2 it has to come from that chassis, even though the terminal is the
        // same in all cases.
        nKVEXL200::tAttributeScope scope;
        uint32_t exports;
        const char* source;
    } cases[] = {{usb, onTiming(), id::startTriggerExportTerminals, "/rack1/ai/StartTrigger"},
                 {usb, onTiming(), id::sampleClockExportTerminals, "/rack1/ai/SampleClock"},
                 {usb, ofSecond, id::sampleClockExportTerminals, "/rack2/ai/SampleClock"},
                 // Its engines have other names than those of the second.
                 {controller, ofSecond, id::sampleClockExportTerminals, "/rack2/ai/SampleClock"},
                 {controller, ofSecond, id::startTriggerExportTerminals, "/rack2/ai/StartTrigger"}};
    for (const auto& c : cases)
    {
        tCabledBench bench({c.master, clocked, usb, clocked});
        tTestTask task(u"mod1/ai0, mod2/ai0");
        task.clock(1000, 5).set(c.scope, c.exports, nameList(u"/rack2/PFI1")).read(5);
        std::vector<std::string> toTerminal = connections();
        // Leaves just the routes that end at the terminal of the test. Comparing the whole list
        // then also shows that no second chassis drives it.
        std::erase_if(toTerminal, [](const std::string& route) { return !route.ends_with("/rack2/PFI1"); });
        EXPECT_EQ(toTerminal, std::vector<std::string>{c.source + std::string(" -> /rack2/PFI1")}) << &c - cases;
    }
}

// A start by time has no trigger signal from outside, yet the exported terminal still has to show
// an edge. Inputs and outputs, analog and digital, are tried with a master of either kind.
TEST(SeveralChassis, exportTheirStartAlsoWhenItComesAtATime)
{
    const std::tuple<std::string, const char16_t*, nKVEXL200::tChannelOptions, tSamples> cases[] = {
        {clocked, u"mod1/ai0, mod2/ai0", {}, {}},
        {output, u"mod1/ao0, mod2/ao0", {}, {{0, 1}, {0, 1}}},
        {"kMOD-Q199", u"mod1/port0/line0, mod2/port0/line0", eachAnInput, {}},
        {"kMOD-Q199", u"mod1/port0/line0, mod2/port0/line0", eachAnOutput, {{0, 1}, {0, 1}}}};
    for (const auto& [module, channels, options, written] : cases)
        for (const std::string& master : {timed, controller})
        {
            SCOPED_TRACE(master + ", " + asciiOf(channels) + (written.empty() ? "" : " out"));
            tCabledBench bench({master, module, timed, module});
            tTestTask task(channels, options);
            if (module == output) task.range(-4, 4);
            task.clock(1000, 2).set(id::startTriggerExportTerminals, nameList(u"/rack1/PFI1"));
            EXPECT_EQ(strategyOf(task), "Time");
            const tTime before = now();
            // The output tasks need their values before they start, and for the inputs there is
            // nothing to write.
            if (!written.empty()) task.write(written);
            task.start();
            waitUntil(now() + 5s);
            // Looks for a rising edge at any time since before the start. When it comes is left to
            // the tests of the start times.
            EXPECT_TRUE(terminalOf(bench.device("rack1"), "PFI1").signal().nextEdge(tEdge::rising, before, now()));
        }
}

TEST(SeveralChassis, areRefusedWhatNoStrategyCanDo)
{
    const tSettings pause{{id::pauseTriggerType, triggerType::digitalLevel}, {id::pauseTriggerDigitalSource, u"PFI0"}};
    // The pulse is fixed at 1 h and the start varies. A start 1 us later leaves no time for the
    // converters and is refused, while 1 s is enough. The two times also have to be in the same
    // timescale.
    const auto bothTimes = [](tTime start, int32_t timescale) -> tSettings {
        return {{id::sampleClockRate, 51'200.0},
                {id::syncPulseType, values::syncPulseType::time},
                {id::syncPulseTimescale, values::timescale::domainTime},
                {id::syncPulseTime, hostTimeOf(1h)},
                {id::startTriggerType, triggerType::time},
                {id::startTriggerTimescale, timescale},
                {id::startTriggerTime, hostTimeOf(start)}};
    };
    const struct
    {
        std::vector<std::string> products;
        // A setting that ends with a scope goes to that chassis alone, which is how the conflicts
        // between the task and one chassis are made. The others go to the task.
        tSettings settings;
        // A few cases expect 0. They stand next to a refused neighbour and show how little has to
        // change for the task to be possible, so the refusals can't be wider than meant.
        int32_t code;
    } cases[] = {
        {{usb, clocked, usb, clocked}, {{id::sampleTimingType, values::sampleTimingType::onDemand}}, -50256},
        {{usb, clocked, usb, clocked}, pause, -50256},
        {{usb, clocked, usb, deltaSigma}, {}, -201484},
        {{usb, deltaSigma, usb, withOtherRates}, {}, -201117},
        {{timed, withOtherRates, timed, deltaSigma}, {}, -201117},
        {{timed, deltaSigma, timed, withOtherRates}, {{id::sampleClockRate, 12'800.0}}, 0},
        {{usb, clocked, usb, clocked}, {{id::sampleClockRate, 500.0, onTiming(u"rack1")}}, -201117},
        {{timed, clocked, usb, clocked}, {{id::sampleClockRate, 500.0, onTiming(u"rack2")}}, -201117},
        {{usb, clocked, usb, clocked},
         {{id::sampleClockSource, u"PFI0"}, {id::sampleClockRate, 500.0, onTiming(u"rack2")}},
         -201117},
        // That clock isn't divided, so its rate isn't rounded.
        {{usb, clocked, usb, clocked},
         {{id::sampleClockSource, u"PFI0"},
          {id::sampleClockRate, 10e3},
          {id::sampleClockRate, 9999.9, onTiming(u"rack2")}},
         -201117},
        // With a clock of its own it may have a rate of its own.
        {{usb, clocked, usb, clocked},
         {{id::sampleClockSource, u"PFI0", onTiming(u"rack2")}, {id::sampleClockRate, 500.0, onTiming(u"rack2")}},
         0},
        {{timed, deltaSigma, timed, deltaSigma}, pause, -50256},
        {{timed, deltaSigma, timed, deltaSigma},
         {{id::absoluteStartTime, hostTimeOf(1h)},
          {id::startTriggerType, triggerType::time},
          {id::startTriggerTime, hostTimeOf(1h)}},
         statuses::conflictingSettings},
        {{timed, clocked, timed, clocked},
         {{id::absoluteStartTime, hostTimeOf(1h)},
          {id::startTriggerType, triggerType::time},
          {id::startTriggerTimescale, values::timescale::hostTime}},
         statuses::conflictingSettings},
        {{timed, deltaSigma, timed, deltaSigma},
         {{id::absoluteStartTime, hostTimeOf(1h)}, {id::addedModuleDelay, 1e-6}},
         statuses::conflictingSettings},
        {{timed, deltaSigma, timed, deltaSigma},
         {{id::sampleClockTimebaseSource, u"12.8MHzTimebase"}, {id::sampleClockTimebaseRate, 10e6}},
         statuses::timebaseMismatch},
        // Only a chassis that keeps time has that timebase to share.
        {{usb, deltaSigma, usb, deltaSigma}, {{id::sampleClockTimebaseRate, 10e6}}, statuses::timebaseRateNotPossible},
        {{twoSegments, deltaSigma, timed, deltaSigma},
         {{id::sampleClockTimebaseSource, u"10MHzTimebase"}},
         statuses::timebaseSourceNotPossible},
        {{timed, deltaSigma, usb, deltaSigma}, {{id::sampleClockTimebaseRate, 10e6}}, 0},
        {{timed, deltaSigma, timed, deltaSigma}, bothTimes(1h, values::timescale::hostTime), -209837},
        {{timed, deltaSigma, timed, slowToSettle}, bothTimes(1h + 1us, values::timescale::domainTime), -209841},
        {{timed, deltaSigma, timed, slowToSettle}, bothTimes(1h + 1s, values::timescale::domainTime), 0},
        {{usb, clocked, usb, clocked}, {{id::startTriggerType, triggerType::digitalLevel}}, -200077},
        {{usb, clocked, usb, clocked},
         {{id::startTriggerExportTerminals, nameList(u"/rack1/PFI1")},
          {id::sampleClockExportTerminals, nameList(u"PFI1")}},
         statuses::routeConflict}};
    for (const auto& c : cases)
    {
        tCabledBench bench(c.products);
        tTestTask task(u"mod1/ai0, mod2/ai0");
        EXPECT_EQ(setAll(task.clock(10'240, 10), c.settings).verify().takeCode(), c.code) << &c - cases;
    }
}

// The rate asked for is rounded to what the clock can make, and a chassis on cables has to agree
// with the result. Both the rounded rate and the one that was asked for are accepted on the third
// chassis, but nothing else.
TEST(SeveralChassis, onCablesTakeTheRateThatTheTaskTellsAndNoOther)
{
    const std::pair<const char*, std::string> cases[] = {{"_AI", usb}, {"HybridTime", timed}};
    for (const auto& [strategy, others] : cases)
        for (const bool keepsExperts : {false, true})
        {
            SCOPED_TRACE(strategy + std::string(keepsExperts ? " with kept experts" : ""));
            tCabledBench bench({others, clocked, others, clocked, usb, clocked});
            tTestTask task(bench.feedAll(sine(0, 4, 123)));
            // Has to be set before the first verification, so that the later ones meet what that
            // one has kept.
            task.task.keepsExperts = keepsExperts;
            EXPECT_EQ(strategyOf(task.range(-5, 5).clock(3000, 100)), strategy);
            const double told = task.get<double>(id::sampleClockRate);
            // Without rounding, the cases below would be the same rate twice, and the test would
            // show nothing.
            EXPECT_NE(told, 3000);
            // The last rate is one that is accepted, so the task can still be read after the loop.
            // Put a refused one before it if you add any.
            const std::pair<double, int32_t> rates[] = {{told, 0}, {told + 0.1, -201117}, {3000, 0}};
            for (const auto& [rate, code] : rates)
                EXPECT_EQ(task.set(onTiming(u"rack3"), id::sampleClockRate, rate).verify().takeCode(), code) << rate;
            expectAllAlike(task.read(100), 100);
        }
}

TEST(SeveralChassis, thatStartByTimeAndCablesRefuseALaterTimebaseThatNotAllOfThemMake)
{
    tCabledBench bench({timed, deltaSigma, timed, deltaSigma, usb, deltaSigma});
    tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
    // The task is first verified with its own timebases and then again with a terminal as the
    // source, so the refusal has to come from experts that already know the hybrid strategy.
    task.task.keepsExperts = true;
    EXPECT_EQ(strategyOf(task.clock(10'240, 10)), "_DSAHybridTime");
    const tStatus2 status = task.set(id::sampleClockTimebaseSource, u"/rack1/PFI0").verify().takeStatus();
    EXPECT_EQ(status.code(), -201088);
    // The message has to name both the attribute and the terminal.
    EXPECT_TRUE(mentions(status, "43:attribute 4872 | 83:\"PFI0\""));
}

TEST(SeveralChassis, thatStartByTimeAndCablesTakeALaterClockFromATerminalAndGiveItBack)
{
    // Twenty samples span 19 periods: 0.19 s on the terminal's 100 Hz, and 0.019 s on the 1000 Hz
    // of the task. Set on the task, the terminal clocks all three. Set on rack2, it leaves the
    // other two as they were.
    const std::pair<const char16_t*, std::vector<double>> cases[] = {{u"", {0.19, 0.19, 0.19}},
                                                                     {u"rack2", {0.019, 0.19, 0.019}}};
    for (const auto& [chassis, spans] : cases)
    {
        SCOPED_TRACE(asciiOf(chassis));
        tCabledBench bench({timed, clocked, timed, clocked, usb, clocked});
        // The third chassis gets no signal at its terminal. Its 0.19 s in the first case therefore
        // shows that it is clocked from elsewhere.
        for (const char* each : {"rack1", "rack2"}) terminalOf(bench.device(each), "PFI0").apply(squareWave(100));
        tTestTask task(bench.feedAll([](double seconds) { return seconds - 5; }));
        // The signal rises by one volt per second, so the difference between the first and last
        // sample is the time they span. The tolerance of 0.006 is well below the distance between
        // 0.019 and 0.19.
        const auto expectSpans = [&](const std::vector<double>& expected) {
            const tSamples samples = task.read(20);
            for (size_t channel = 0; channel < expected.size(); ++channel)
                EXPECT_NEAR(samples.at(channel).at(19) - samples.at(channel).at(0), expected[channel], 0.006)
                    << channel;
            // The source of the clock is changed between two readings, so the task is stopped
            // first.
            task.stop();
        };
        task.task.keepsExperts = true;
        EXPECT_EQ(strategyOf(task.range(-10, 10).clock(1000, 20)), "HybridTime");
        task.set(onTiming(chassis), id::sampleClockSource, u"PFI0");
        expectSpans(spans);
        // After the reset all chassis have to be back at the rate of the task, with nothing left
        // of the terminal on any of them.
        task.task.resetAttribute(onTiming(chassis), id::sampleClockSource, task.status);
        expectSpans({0.019, 0.019, 0.019});
    }
}

TEST(SeveralChassis, shareADeviceAttributeThatEachHasOrThatTellsOfTheirSynchronisation)
{
    tCabledBench bench({usb, clocked, timed, clocked});
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Set without a device name and after a verification, so the size has to reach the streams of
    // both chassis at the next one.
    task.clock(1000, 5).verify().set(onDevice(), id::inputBufferSize, 500).verify();
    for (const auto* stream : task.records<tDMAStreamSettings>()) EXPECT_EQ(stream->bufferScans(), 500u);

    // Two missing attributes would be equal as well, so this one has to exist before the pointers
    // are compared.
    ASSERT_NE(task.attribute(onDevice(u"rack2"), id::inputSyncUnlocked), nullptr);
    // The first chassis keeps no time, so the attribute of the task has to be the very object of
    // the second, the one that has a synchronisation to tell of.
    EXPECT_EQ(task.attribute(onDevice(), id::inputSyncUnlocked),
              task.attribute(onDevice(u"rack2"), id::inputSyncUnlocked));
}

TEST(SeveralChassis, takeNoDeviceAttributeThatOneOfThemLacks)
{
    tCabledBench bench({controller, clocked, timed, clocked});
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Shows that the first chassis does have the attribute. The refusal below is then due to the
    // second one, and not to a name that no device knows.
    ASSERT_NE(task.clock(1000, 5).verify().attribute(onDevice(u"rack1"), id::singlePointInputSetting), nullptr);
    // The value is of no interest. The call is there for the error that it leaves in the status of
    // the task.
    task.peek<uint32_t>(onDevice(), id::singlePointInputSetting);
    const tStatus2 status = task.takeStatus();
    EXPECT_EQ(status.code(), -200452);
    EXPECT_TRUE(mentions(status, "43:attribute " + std::to_string(id::singlePointInputSetting)));
}

TEST(SeveralChassis, keepTheSamplesOfTheirLinesAroundOneReferenceTrigger)
{
    tCabledBench bench({usb, "kMOD-Q199", usb, "kMOD-Q199"});
    tTestTask task(u"mod1/port0/line0", lineInputs);
    task.add(u"mod2/port0/line0", lineInputs).clock(1000, 8);
    setAll(task, {{id::referenceTriggerType, triggerType::digitalEdge},
                  {id::referenceTriggerDigitalSource, u"/rack2/PFI0"},
                  {id::pretriggerSamples, 3}})
        .commit();
    // Half a period beside the full milliseconds of the 1000 Hz clock, and far enough ahead for
    // the three samples before the trigger.
    const tTime event = now() + 20'500us;
    terminalOf(bench.device("rack2"), "PFI0").apply(edgesAt({event}));
    // The lines rise at the moment of the trigger, so the samples themselves show where it was:
    // three zeros before it and the remaining five of the eight as ones. Either module being off
    // by one sample would change the pattern.
    for (const char* module : {"mod1", "mod2"}) linesOf(bench, module).pin(0).apply(edgesAt({event}));
    EXPECT_EQ(task.read(8), tSamples(2, {0, 0, 0, 1, 1, 1, 1, 1}));
}

// Neither chassis is at fault here: a clocked counter task over two of them is what no strategy
// offers.
TEST(SeveralChassis, offerNoStrategyForCounters)
{
    tCabledBench bench({usb, "kMOD-Q197", usb, "kMOD-Q197"});
    EXPECT_EQ(tTestTask(u"mod1/ctr0, mod2/ctr0").clock(1000, 5).verify().takeCode(), statuses::notSupported);
}

TEST(SeveralChassis, needCablesForSignals)
{
    using tNames = std::vector<std::u16string>;
    // In these cases it is the third entry that decides. A cable there lets the task through,
    // while a list that is too short or says none, in either spelling, is refused even with cables
    // at the other places.
    const std::pair<tNames, int32_t> cases[] = {
        {{u"cable", u"None", u"none"}, -201483}, {{u"cable", u"cable"}, -201483}, {{u"None", u"None", u"cable"}, 0}};
    for (const auto& [cables, code] : cases)
    {
        tCabledBench bench({usb, clocked, usb, clocked});
        // Replaces what the sync module has stored about its connections after the bench has set
        // it up with cables.
        bench.device("rack1-sync").states.get<tTextLists>().lists[storeProperty::syncConnections] = cables;
        EXPECT_EQ(tTestTask(u"mod1/ai0, mod2/ai0").clock(1000, 5).verify().takeCode(), code) << cables.size();
    }
}

// A strategy writes into the chassis, and those values must not be mistaken for wishes of the
// user. The task goes from time to cables and back, and the second chassis is looked at before and
// after each change.
TEST(SeveralChassis, getTheUsersOwnValuesBackWhenTheTaskChanges)
{
    tCabledBench bench({timed, clocked, timed, clocked});
    tTestTask task(bench.feedAll(sine(0, 4, 123)));
    // No trigger and the clock of the chassis itself, and without "by the user", since nothing has
    // been set there.
    const std::string untouched = "10230, OnboardClock";
    EXPECT_EQ(wishesOfSecond(task.range(-5, 5).clock(10e3, 100)), untouched);

    EXPECT_EQ(strategyOf(task), "Time");
    // The value in force is a start by time, while the wish compared in the next line is still the
    // untouched one.
    EXPECT_EQ(task.peek<int32_t>(onTiming(u"rack2"), id::startTriggerType), triggerType::time);
    // The new timebase ends the strategy at once, before the next verification chooses another.
    EXPECT_EQ(wishesOfSecond(task.set(id::sampleClockTimebaseSource, u"20MHzTimebase")), untouched);

    EXPECT_EQ(strategyOf(task), "_AI");
    // The strategy for cables does write wishes: a start trigger, and the sample clock of the
    // master as the source.
    EXPECT_EQ(wishesOfSecond(task), "10150 by the user, /rack1/?/SampleClock");
    EXPECT_EQ(task.peek<double>(onTiming(u"rack2"), id::sampleClockRate), 10e3);
    expectAllAlike(task.read(100), 100);
    EXPECT_EQ(wishesOfSecond(task.stop().set(id::sampleClockTimebaseSource, u"")), untouched);

    EXPECT_EQ(strategyOf(task), "Time");
    expectAllAlike(task.read(100), 100);
    // The task has gone by time twice, but the second time it has to find the domain of the first
    // and not make another.
    EXPECT_EQ(bench.service().domains.size(), 1u);
}

TEST(SeveralChassis, takeInAChassisThatHasRunTheTaskAlone)
{
    tCabledBench bench({timed, deltaSigma, timed, deltaSigma});
    bench.feedAll(sine(0, 4, 123));
    tTestTask task(u"mod1/ai0");
    task.range(-5, 5).clock(10'240, 100).read(100);
    // The first chassis has been through a whole run with settings of its own. When the second
    // joins, range and clock are given again so that they hold for its channel too.
    EXPECT_EQ(strategyOf(task.stop().add(u"mod2/ai0").range(-5, 5).clock(10'240, 100)), "_DSATime");
    expectAllAlike(task.read(100), 100);
}

TEST(SeveralChassis, waitForATriggerThatIsSetAfterTheyHaveStartedByTime)
{
    tCabledBench bench({timed, clocked, timed, clocked, usb, clocked});
    tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
    EXPECT_EQ(strategyOf(task.range(-10, 10).clock(1000, 5)), "HybridTime");
    // The trigger comes from a cable, so the chassis that had been planned to start by time have
    // to drop those times and wait for the signal.
    EXPECT_EQ(strategyOf(setAll(task, startOnEdgeAt(u"/rack1/PFI0"))), "_AI");
    task.commit();
    // On the second chassis, while the edge goes into the first, so the reading shows that the
    // trigger has travelled.
    const tStopwatch stopwatch(bench.device("mod2"));
    terminalOf(bench.device("rack1"), "PFI0").apply(stopwatch.edgesAt({20.5}));
    EXPECT_NEAR(tStopwatch::millisecondsOf(task.read(5).at(1).at(0)), 20.5, 0.2);
}

// The service never confirms the start of the domain. As the user ignores the loss of
// synchronisation, the task goes on by cables instead of failing, and the attribute still tells
// that it isn't locked.
TEST(SeveralChassis, goByCablesWhenTheirDomainDoesNotStart)
{
    tCabledBench bench({timed, clocked, timed, clocked});
    bench.answer(tSyncService::name, tSyncService::start, {});
    tTestTask task(bench.feedAll(sine(0, 4, 123)));
    task.range(-5, 5).set(id::syncUnlockBehavior, values::syncUnlockBehavior::ignore);
    // The second rate makes the task verify anew, and it has to come to the same strategy.
    for (const double rate : {10e3, 8e3})
    {
        EXPECT_EQ(strategyOf(task.clock(rate, 100)), "_AI");
        EXPECT_EQ(task.get<uint32_t>(id::inputSyncUnlocked), 1u);
        expectAllAlike(task.read(100), 100);
        task.stop();
    }
    // Counted over both rates together, so trying again mustn't ask for more domains than these
    // two.
    EXPECT_EQ(std::ranges::count(bench.codes(tRequest::service), tSyncService::createDomain), 2);
}

TEST(SeveralChassis, onCablesKeepTheirDomainThoughItWasIncoherentAtALaterVerification)
{
    tCabledBench bench({timed, clocked, timed, clocked});
    tTestTask task(u"mod1/ai0, mod2/ai0");
    task.task.keepsExperts = true;
    EXPECT_EQ(strategyOf(setAll(task.clock(1000, 5), startOnEdgeAt(u"PFI0"))), "_AI");
    ASSERT_EQ(bench.service().domains.size(), 1u);
    // Breaks the coherence between two verifications. The trigger has put the task on cables, so
    // it doesn't depend on the domain for its samples, and the second chassis still has to report
    // it as started.
    bench.service().domains.begin()->second.endCoherence();
    EXPECT_EQ(task.clock(2000, 5).get<uint32_t>(onTiming(u"rack2"), id::syncDomainStarted), 1u);
}

TEST(SeveralChassis, allHearOfALossOfCoherenceInARun)
{
    tCabledBench bench({timed, clocked, timed, clocked});
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Monitoring is what makes the driver look at the domain while the task runs.
    task.clock(100).set(id::syncUnlockBehavior, values::syncUnlockBehavior::monitor).start();
    {
        // The monitor works in a thread of its own, so the bench is locked while its domain is
        // changed. The block releases the lock before the loop below, which waits for that thread.
        const auto guard = bench.lock();
        ASSERT_EQ(bench.service().domains.size(), 1u);
        bench.service().domains.begin()->second.endCoherence();
    }
    // A limit in real time, for the clock of the bench is moved by the loop itself and says
    // nothing about how long the test has waited.
    const auto giveUp = std::chrono::steady_clock::now() + 20s;
    // Two reports, one for each chassis, though it is a single domain that has lost its coherence.
    while (std::ranges::count(bench.codes(tRequest::primitiveOperation), controls::device::reportSyncLoss) < 2)
    {
        ASSERT_LT(std::chrono::steady_clock::now(), giveUp);
        // The monitor waits on the clock of the bench, so that has to move for it to look again.
        // The yield gives it the chance to do so.
        bench.clock.advance(100ms);
        std::this_thread::yield();
    }
    EXPECT_EQ(task.get<uint32_t>(id::inputSyncUnlocked), 1u);
}

TEST(SeveralChassis, leaveNothingBehindAndCanBeTriedAgainWhateverIsRefused)
{
    tCabledBench bench({timed, deltaSigma, timed, clocked, usb, clocked});
    const std::u16string channels = bench.feedAll(sine(0, 4, 123));
    // One complete run, from the clock to giving everything back. It returns the first status, so
    // the caller sees the refusal and not what follows from it.
    const auto run = [&](tTestTask& task) {
        // The monitor's thread would make requests of its own.
        task.clock(10'240, 2).set(id::syncUnlockBehavior, values::syncUnlockBehavior::ignore).read(2);
        const tStatus2 status = task.stop().unreserve().takeStatus();
        // The refusal may have hit the first unreserve. This one cleans up after it, and its own
        // status is dropped because the earlier one is what counts.
        withDroppedStatus([&](tStatus2& own) { task.task.unreserve(own); });
        return status;
    };
    bench.expectEveryRefusalReported(tRequest::primitiveOperation, [&] {
        tTestTask task(channels);
        const int32_t code = run(task).code();
        // A second try is needed just where the first was refused, and it uses the same task, so
        // whatever the failure has left in it would show.
        EXPECT_EQ(code != 0 ? run(task).code() : 0, 0) << "at the second try";
        return code;
    });

    // The tests of one chassis refuse every allocation. Here that would take minutes, so it is every eleventh.
    for (uint32_t n = 1; true; n += 11)
    {
        bench.clearLog();
        tTestTask task(channels);
        // Armed after the task has been made, so the count begins with the run. With steps of
        // eleven the refused allocations are the 1st, the 12th, the 23rd and so on.
        nAllocationScript::refuse(n);
        const tStatus2 status = run(task);
        // Read before the refusal is disarmed in the next line. If it is still pending, the run
        // has made fewer than n allocations, and there is nothing further to refuse.
        const bool wasRefused = !nAllocationScript::isRefusalPending();
        // Disarmed before the assertion, whose message needs memory of its own.
        nAllocationScript::refuse(0);
        ASSERT_EQ(status.code(), wasRefused ? statuses::outOfMemory : 0) << n << ": " << status.path() << status.line();
        // Ends the loop, after the assertion has shown that the run without a refusal succeeded.
        if (!wasRefused) break;
        const tStatus2 again = run(task);
        EXPECT_EQ(again.code(), 0) << n << ", second try: " << again.path() << again.line();
    }
}
