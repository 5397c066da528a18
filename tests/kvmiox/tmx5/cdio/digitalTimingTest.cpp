// When the lines of a digital task are sampled or change: rates, timebases, triggers, engines and timestamps.
#include "digitalCases.h"
#include "fixtures/taskComparison.h"
#include "fixtures/taskRecords.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/timingRecords.h"

#include <cmath>

using namespace attributes;
using namespace digitalCases;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;
namespace units = values::digitalWidthUnits;

namespace
{

// Checks when digital tasks sample or change their lines, from the arithmetic of the divisor up to
// the moment seen on a simulated line. Some cases verify a task and compare attributes, records or
// refusals; others commit or start it and measure in milliseconds against a tLineClock, which
// shows its count on inputs and reads back the levels of outputs. Most cases run for both
// directions, since input and output have separate engines and records. Settings are laid over a
// plain clock, usually of 1 kHz, so a row names just what differs from it.
const tSettings routedClock{{sampleClockSource, u"PFI0"}};

// The same number means different times by its unit: at 1 kHz, 3 sample clock periods are 3 ms,
// while 160'000 ticks of the 80 MHz timebase are 2 ms.
tSettings delayOf(double delay, int32_t unit)
{
    return {{startDelayUnits, unit}, {startDelay, delay}};
}

// 80 MHz / 3 MHz is 26.67, so the divisor becomes 27 and the rate 2.963 MHz. A divisor must fit
// into 32 bits: 0.01 Hz would need 8e9 from 80 MHz, so an open timebase falls to 20 MHz with 2e9.
// A delay counts too, as 100 s are also 8e9 ticks of 80 MHz. A divisor set by the user wins over
// the rate, so 400 gives 200 kHz.
TEST(DigitalTiming, aRateBecomesTheNearestThatItsTimebaseCanBeDividedInto)
{
    const struct
    {
        tSettings settings;
        double rate, timebase;
        uint32_t divisor;
    } cases[] = {
        {{{sampleClockRate, 3e6}}, 80e6 / 27, 80e6, 27},
        {{{sampleClockRate, 10e6}}, 10e6, 80e6, 8},
        {{{sampleClockTimebaseDivisor, 400}}, 200e3, 80e6, 400},
        {{{sampleClockRate, 3e6}, {sampleClockTimebaseSource, u"20MHzTimebase"}}, 20e6 / 7, 20e6, 7},
        {{{sampleClockTimebaseSource, u"PFI1"}, {sampleClockTimebaseRate, 12e3}}, 1000, 12e3, 12},
        // Left to the device, the timebase is the fastest that reaches the rate and the delay.
        {{{sampleClockTimebaseSource, u""}, {sampleClockRate, 0.01}}, 0.01, 20e6, 2'000'000'000},
        {{{sampleClockTimebaseSource, u""}, {sampleClockRate, 0.001}}, 0.001, 100e3, 100'000'000},
        {tSettings{{sampleClockTimebaseSource, u""}} + delayOf(100, units::seconds), 1000, 20e6, 20'000},
        {{{sampleClockTimebaseSource, u""}, {sampleClockTimebaseRate, 100e3}}, 1000, 100e3, 100},
    };
    tTestBench bench{parallel};
    for (const auto& direction : {lineInputs, lineOutputs})
        for (const auto& c : cases)
        {
            SCOPED_TRACE(&c - cases);
            tTestTask task(u"mod1/port0", direction);
            setAll(task.clock(1000, 100), c.settings).verify();
            // Verified a second time, because the rate that was rounded by the first pass must not
            // be rounded further by the next.
            EXPECT_DOUBLE_EQ(task.verify().get<double>(sampleClockRate), c.rate);
            EXPECT_EQ(task.get<double>(sampleClockTimebaseRate), c.timebase);
            // The limit is half the timebase, but at most 10 MHz: 6 kHz for the 12 kHz timebase
            // and 10 MHz for 20 and 80 MHz.
            EXPECT_EQ(task.get<double>(maximumSampleClockRate), std::min(10e6, c.timebase / 2));
            EXPECT_EQ(direction.type == lineInputs.type
                          ? theRecord<tTMX5InputTimingControllerSettings>(task).timing.divisor
                          : theRecord<tOutputTimingControllerSettings>(task).output.divisor,
                      c.divisor);
        }
}

// OnboardClock leaves the choice to the device, and reading the attribute gives the timebase
// chosen. If that answer were kept as the user's wish, 1 MHz could not be reached from 100 kHz
// later on.
TEST(DigitalTiming, aTimebaseThatWasChosenForOneRateDoesNotBindTheNext)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    task.clock(0.001, 10).set(sampleClockTimebaseSource, u"OnboardClock");
    EXPECT_EQ(task.get<std::string>(sampleClockTimebaseSource), "/rack1/100kHzTimebase");
    EXPECT_EQ(task.set(sampleClockRate, 1e6).get<std::string>(sampleClockTimebaseSource), "/rack1/80MHzTimebase");
    EXPECT_EQ(task.get<double>(sampleClockRate), 1e6);
}

// From 20 MHz, 1 mHz would need a divisor of 2e10. The largest is 0xFFFFFFFF, which gives about
// 4.7 mHz, and the positive code shows that the task is still accepted.
TEST(DigitalTiming, aRateBelowTheSlowestOfItsTimebaseIsRaisedWithAWarning)
{
    tTestBench bench{parallel};
    for (const auto& direction : {lineInputs, lineOutputs})
    {
        tTestTask task(u"mod1/port0", direction);
        task.clock(1e-3, 10).set(sampleClockTimebaseSource, u"20MHzTimebase");
        EXPECT_EQ(task.verify().takeCode(), 200017);
        EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), 20e6 / 0xFFFFFFFF);
    }
}

// The same limit as for a task at rest, but with a warning code of its own. The slowest rate from
// 80 MHz is about 0.019 Hz.
TEST(DigitalTiming, aRunningOutputRaisesARateBelowTheSlowestWithAWarning)
{
    constexpr double slowest = 80e6 / 0xFFFFFFFF;
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    task.clock(1000).write({{1, 2}}).start();
    EXPECT_EQ(task.set(sampleClockRate, 1e-3).takeCode(), 200027);
    EXPECT_DOUBLE_EQ(task.peek<double>(onTiming(), sampleClockRate), slowest);
}

// A delay in seconds is rounded up, one in ticks or periods down: 21 µs are 2.1 ticks of 100 kHz
// and become 30 µs, while 0.029 periods are 2.9 ticks and become 0.02. A value as close to a whole
// tick as 2.99999999 counts as that tick. The steps without a new delay show that the number the
// user gave is kept: after 30 µs the faster timebase gives 21 µs again, and 2.75 ticks come back
// as 2.75 seconds.
TEST(DigitalTiming, aStartDelayBecomesWholeTicksFromWhatTheUserAskedFor)
{
    const tSettings slow{{sampleClockTimebaseSource, u"100kHzTimebase"}};
    const tSettings fast{{sampleClockTimebaseSource, u"20MHzTimebase"}};
    // Each step follows the verification of the one before.
    const std::pair<tSettings, double> steps[] = {
        {slow + delayOf(21e-6, units::seconds), 30e-6},
        {fast, 21e-6},
        {delayOf(2.99999999, units::timebaseTicks), 3},
        {delayOf(2.75, units::timebaseTicks), 2},
        {{{startDelayUnits, units::seconds}}, 2.75},
        {slow + delayOf(0.029, units::sampleClockPeriods), 0.02},
        {fast, 0.029},
    };
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    task.clock(1000, 100);
    for (const auto& step : steps)
        EXPECT_DOUBLE_EQ(setAll(task, step.first).get<double>(startDelay), step.second) << &step - steps;
}

// Goes through the limits of the engines. The onboard clock is refused above 10 MHz, while a
// routed clock gets a warning at 15 MHz and is refused above 20 MHz. A slow timebase lowers the
// limit to its half, 50 kHz for 100 kHz. A delay takes at least 2 ticks and at most 0xFFFFFFFF,
// which is 53.6871 s at 80 MHz.
TEST(DigitalTiming, whatAnEngineCannotDoIsRefusedInBothDirections)
{
    for (const bool isInput : {true, false})
    {
        // Both directions give the same codes but refuse at different lines, so a row holds one
        // line for each.
        const auto at = [&](uint32_t ofInput, uint32_t ofOutput) { return isInput ? ofInput : ofOutput; };
        expectRefusals(
            usb, isInput ? lineInputs : lineOutputs,
            {{{{sampleClockRate, 10.5e6}}, -200332, "43:attribute 4932 | 83:1.05e+07 | 115:1e+07", at(1148, 1013)},
             {routedClock + tSettings{{sampleClockRate, 15e6}}, 200036, "43:attribute 4932", at(1139, 1004)},
             {routedClock + tSettings{{sampleClockRate, 25e6}}, -200332, "43:attribute 4932 | 83:2.5e+07 | 115:2e+07",
              at(1130, 995)},
             {{{sampleClockTimebaseDivisor, 4}}, 200036, "", at(1639, 1387)},
             {{{sampleClockTimebaseSource, u"100kHzTimebase"}, {sampleClockRate, 70e3}},
              -200332,
              "43:attribute 4932 | 83:70000 | 115:50000"},
             {{{sampleClockTimebaseSource, u"80MHzTimebase"}, {sampleClockRate, 0.001}}, 200017, "", 364},
             {{{sampleClockTimebaseSource, u"PFI1"}}, -200132, "43:attribute 4867"},
             {{{sampleClockTimebaseSource, u"20MHzTimebase"}, {sampleClockTimebaseRate, 80e6}}, -200308, "", 186},
             {{{sampleClockTimebaseSource, u""}, {sampleClockTimebaseRate, 5e6}}, -200308, "", 207},
             {{{sampleClockSource, u"100kHzTimebase"}}, -201002, "81:1000"},
             {onDemand + startEdge, -200262, "43:attribute 5011", at(1569, 1336)},
             {onDemand + pauseLevel, -200262, "43:attribute 4966", at(1585, 1352)},
             {startEdge + tSettings{{startTriggerDigitalSource, u""}}, -200797, "43:attribute 5127"},
             {pauseLevel + tSettings{{pauseTriggerDigitalSource, u""}}, -200797, "43:attribute 4985"},
             {retriggered, -201320, "43:attribute 5011", at(1523, 1299), startTriggerRecordSwitch},
             {retriggered + startEdge + tSettings{{acquisitionType, values::acquisitionType::continuous}}, -201320,
              "43:attribute 4864", at(1532, 1308), startTriggerRecordSwitch},
             {delayOf(1, units::timebaseTicks), -200333, "43:attribute 6230 | 83:1 | 116:2"},
             {delayOf(60, units::seconds), -200334, "43:attribute 6230 | 83:60 | 115:53.6871"},
             {routedClock + tSettings{{startDelay, 10}}, -200436, "43:attribute 6226"},
             {tSettings{{sampleClockTimebaseSource, u"PFI1"}, {sampleClockTimebaseDivisor, 4}} +
                  delayOf(1, units::seconds),
              -200149}});
        // Needs the controller, which is the chassis that has single-point timing.
        expectRefusals(controller, isInput ? lineInputs : lineOutputs,
                       {{onDemand + singlePoint, -200997, "166:attribute 4935", at(1935, 1673)}});
    }
}

TEST(DigitalTiming, countsThatAnEngineCannotKeepAreRefused)
{
    // A reference trigger has to leave at least 2 samples after it: of 100 samples, 98 before the
    // trigger are accepted and 99 are not. An input count must stay within 4294967294; the buffer
    // is given as 1000 so that the huge count alone is at fault.
    expectRefusals(usb, lineInputs,
                   {{{{samplesPerChannel, 1}}, -200213},
                    {referenceEdge + tSettings{{pretriggerSamples, 99}}, -200213,
                     "43:attribute 5189 | 83:99 | 43:attribute 4880 | 83:100 | 85:2"},
                    {referenceEdge + tSettings{{pretriggerSamples, 98}}, 0},
                    {referenceEdge + tSettings{{acquisitionType, values::acquisitionType::continuous}}, -200358},
                    {referenceEdge + onDemand, -200262, "43:attribute 5145", 1601},
                    {{{samplesPerChannel, uint64_t{0x100000005}}, {inputBufferSize, 1000}},
                     -200077,
                     "43:attribute 4880 | 36:4294967301 | 115:4294967294 | 116:1"},
                    {changeDetection + routedClock, -201122, "43:attribute 4935", 1055}});
    // The second count is 0xFFFFFFFF times 0xFFFFFFFF, a full loop repeated as often as a 32-bit
    // loop count allows, and it is already refused.
    expectRefusals(
        usb, lineOutputs,
        {{{{samplesPerChannel, 1}}, -200077, "43:attribute 4880", 1522},
         {{{samplesPerChannel, uint64_t{0xFFFFFFFE00000001}}, {outputBufferSize, 1000}}, -200077, "", 1522}});
}

// The total is (loopCount - 1) * samplesPerLoop + lastLoopSamples. Three full loops and 5 samples
// make 4 loops, the last with 5. An exact multiple ends in a full loop and not in an empty one,
// and a count that fits into a single loop has 0 samples per loop.
TEST(DigitalTiming, anOutputCountsBeyond32BitsInLoops)
{
    constexpr uint32_t loop = 0xFFFFFFFF;
    using tCounts = std::array<uint32_t, 3>;
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    for (const auto& [samples, counts] : {std::pair<uint64_t, tCounts>{loop, {loop, 0, 1}},
                                          {loop * 3ull, {loop, loop, 3}},
                                          {loop * 3ull + 5, {5, loop, 4}}})
    {
        // The small buffer is named because the counts of up to 12.9e9 samples are far too long to
        // be held in memory.
        task.clock(1000, samples).set(outputBufferSize, 1000).verify();
        const auto& record = theRecord<tOutputTimingControllerSettings>(task).output;
        EXPECT_EQ((tCounts{record.lastLoopSamples, record.samplesPerLoop, record.loopCount}), counts);
    }
}

// PFI0 starts low and changes at the times given.
struct tTriggerCase
{
    tSettings settings;
    // Times at which the level flips. As it starts low, the first, third and fifth are rising
    // edges and those between are falling.
    tValues edges;
    tValues sampleTimes; // milliseconds
};

// Shared by inputs and outputs, which must keep the same times. The pause cases stop the samples
// while PFI0 has the level named: high from 2.5 to 5.5 leaves out 3, 4 and 5, so 6 follows 2. With
// a routed clock the edges take the samples themselves, at 3, 9, 11, 30 and 40 for rising ones. A
// start delay is added to the trigger, so 7 ms after the edge at 20 the first sample comes at 27.
const tTriggerCase triggerCases[] = {
    {{}, {}, {0, 1, 2, 3, 4}},
    {startEdge, {20, 50}, {20, 21, 22, 23, 24}},
    {startEdge + tSettings{{startTriggerDigitalEdge, values::edge::falling}}, {20, 50}, {50, 51, 52, 53, 54}},
    {startEdge + delayOf(0.007, units::seconds), {20}, {27, 28, 29, 30, 31}},
    {startEdge + delayOf(3, units::sampleClockPeriods), {20}, {23, 24, 25, 26, 27}},
    {delayOf(160'000, units::timebaseTicks), {}, {2, 3, 4, 5, 6}},
    {pauseLevel, {2.5, 5.5}, {0, 1, 2, 6, 7}},
    {pauseLevel + tSettings{{pauseTriggerDigitalLevel, values::level::low}}, {2.5, 5.5, 50.5}, {3, 4, 5, 51, 52}},
    {routedClock, {3, 4, 9, 10, 11, 12, 30, 31, 40, 41}, {3, 9, 11, 30, 40}},
    {routedClock + tSettings{{sampleClockActiveEdge, values::edge::falling}},
     {3, 4, 9, 10, 11, 12, 30, 31, 40, 41},
     {4, 10, 12, 31, 41}},
};

// A module in each segment, where there are two.
std::vector<std::string> twoModulesIn(const char* chassis)
{
    return chassisWith(chassis, parallel, {0, chassis == twoSegments ? 9u : 5u});
}

// Both modules show the count of the same clock, so the values read are the sample times
// themselves.
TEST(DigitalTiming, inputsAreSampledWhenClockAndTriggersSay)
{
    // Copied so that a reference trigger can be added, which outputs do not have. Its first edge
    // at 1.5 finds just the samples 0 and 1, one fewer than the 3 wanted, and is passed over. The
    // edge at 40.5 keeps 38, 39 and 40 and lets 41 and 42 follow.
    std::vector<tTriggerCase> cases(std::begin(triggerCases), std::end(triggerCases));
    // The first edge comes before there are three samples to keep.
    cases.push_back({referenceEdge + tSettings{{pretriggerSamples, 3}}, {1.5, 2, 40.5}, {38, 39, 40, 41, 42}});
    for (const char* chassis : {usb, twoSegments, network, controller})
        for (const tTriggerCase& c : cases)
        {
            SCOPED_TRACE(std::string(chassis) + ", case " + std::to_string(&c - cases.data()));
            tTestBench bench(twoModulesIn(chassis));
            tTestTask task(u"mod1/port0", lineInputs);
            setAll(task.add(u"mod2/port0", lineInputs).clock(1000, 5), c.settings).commit();
            // Made after the commit and right before the read that starts the task, so that the
            // count begins at 0 with the first sample.
            const tLineClock clock;
            clock.showOn(bench.device("mod1"));
            clock.showOn(bench.device("mod2"));
            clock.toggle(bench.device("rack1"), "PFI0", c.edges);
            // Equal values from both modules show that they are sampled at the same moments, even
            // in different segments.
            EXPECT_EQ(task.read(5), (tSamples{c.sampleTimes, c.sampleTimes}));
        }
}

TEST(DigitalTiming, outputsChangeWhenClockAndTriggersSay)
{
    for (const char* chassis : {usb, twoSegments, network, controller})
        for (const tTriggerCase& c : triggerCases)
        {
            SCOPED_TRACE(std::string(chassis) + ", case " + std::to_string(&c - triggerCases));
            tTestBench bench(twoModulesIn(chassis));
            tTestTask task(u"mod1/port0", lineOutputs);
            setAll(task.add(u"mod2/port0", lineOutputs).clock(1000, 5), c.settings);
            // Different values for each module, so that samples sent to the wrong one would show.
            task.write({{1, 2, 3, 4, 5}, {10, 20, 30, 40, 50}});
            const tLineClock clock;
            clock.toggle(bench.device("rack1"), "PFI0", c.edges);
            task.start();

            tValues around;
            // Looks 0.1 ms before and after each expected time: for 20 these are 19.9 and 20.1. A
            // change that comes too early or too late spoils one of the two.
            for (const double time : c.sampleTimes) around.insert(around.end(), {time - 0.1, time + 0.1});
            // Each pair is the level before a change and the level after it, starting from 0
            // before the first sample.
            EXPECT_EQ(clock.levelsAt(bench.device("mod1"), around), (tValues{0, 1, 1, 2, 2, 3, 3, 4, 4, 5}));
            EXPECT_EQ(clock.levelsAt(bench.device("mod2"), around), (tValues{0, 10, 10, 20, 20, 30, 30, 40, 40, 50}));
        }
}

TEST(DigitalTiming, theRateOfAnOutputChangesWhileItRunsAndAlsoBetweenRuns)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    // The rate changes after a verification and before the start. At 500 Hz the second sample
    // comes at 2 ms, between the two looks below; at 1 kHz it would already be out at 1.9.
    task.clock(1000).verify().set(sampleClockRate, 500).write({{1, 2, 3, 4, 5, 6}});
    const tLineClock clock;
    task.start();
    EXPECT_EQ(clock.levelsAt(bench.device("mod1"), {1.9, 2.1}), (tValues{1, 2}));

    // Emptied so that the log holds just the command for the new rate, which is also used further
    // down to find the engine.
    bench.clearLog();
    task.set(sampleClockRate, 3e6);
    ASSERT_EQ(bench.codes(tRequest::primitiveOperation), std::vector<uint32_t>{257});
    // The engine is given the divisor and not the rate: 80 MHz / 3 MHz, rounded to 27.
    EXPECT_EQ(bench.log(tRequest::primitiveOperation)[0].in, bytesOf(uint32_t{27}));
    EXPECT_EQ(task.peek<double>(onTiming(), sampleClockRate), 80e6 / 27);

    // Three ways to fail follow: a rate beyond the limit, a refusal from the driver, and an answer
    // of 0 from the engine, which gives no error.
    EXPECT_EQ(task.set(sampleClockRate, 20e6).takeCode(), -200490);
    bench.refuse(tRequest::primitiveOperation, 1, scriptedRefusal);
    EXPECT_EQ(task.set(sampleClockRate, 1e6).takeCode(), scriptedRefusal);
    // The target comes from the first logged operation, so the log must not be emptied before
    // this.
    bench.answerInTurn(bench.log(tRequest::primitiveOperation)[0].target, 257, {{bytesOf(uint32_t{0})}});
    EXPECT_EQ(task.set(sampleClockRate, 2e6).takeCode(), 0) << "the engine says no, without an error";
    // After the failed changes the attributes still tell what the engine really does, which is the
    // last rate that it accepted.
    EXPECT_EQ(task.peek<double>(onTiming(), sampleClockRate), 80e6 / 27);
    EXPECT_EQ(task.peek<uint32_t>(onTiming(), sampleClockTimebaseDivisor), 27u);

    task.stop().unreserve().set(sampleClockSource, u"PFI0").write({{1, 2}}).start();
    EXPECT_EQ(task.set(sampleClockRate, 2000).takeCode(), -200557) << "a routed clock has no divisor to change";
}

// The engine is chosen at the commit by the rate that is known then. A task committed at 1 kHz
// cannot go up to 4 MHz and keeps its rate; one committed at 4 MHz can go on to 8 MHz.
TEST(DigitalTiming, onlyAControllersFastEngineTakesAFastRateWhileItRuns)
{
    tTestBench bench{controller, parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    EXPECT_EQ(task.clock(1000).commit().set(sampleClockRate, 4e6).takeCode(), -200490);
    EXPECT_EQ(task.get<double>(sampleClockRate), 1000);
    // Unreserving gives the engine back, so the next commit can choose another for the new rate.
    EXPECT_EQ(task.unreserve().set(sampleClockRate, 4e6).commit().set(sampleClockRate, 8e6).takeCode(), 0);
    EXPECT_EQ(task.get<double>(sampleClockRate), 8e6);
}

// The user's divisor of 400 stands for 200 kHz. The rate of 1 MHz applies to the engine that is
// committed now and must not replace that setting.
TEST(DigitalTiming, aRateForTheRunningEngineLeavesTheDivisorThatTheUserHasSet)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    task.clock(1000).set(sampleClockTimebaseDivisor, 400).commit().set(sampleClockRate, 1e6);
    EXPECT_EQ(task.peek<double>(onTiming(), sampleClockRate), 1e6);
    EXPECT_EQ(differenceFromNewTask(task.task), "");
    // After the comparison with a new task the rate again follows from the divisor, 80 MHz / 400.
    EXPECT_EQ(task.peek<double>(onTiming(), sampleClockRate), 200e3);
}

// Input and output commit side by side, each with terminals named after its own engine.
TEST(DigitalTiming, aChassisKeepsAnEngineForEachDirection)
{
    const struct
    {
        std::vector<std::string> products;
        const char *inputClock, *outputTrigger;
    } cases[] = {{{usb, parallel, parallel}, "/rack1/di/SampleClock", "/rack1/do/StartTrigger"},
                 {chassisWith(twoSegments, parallel, {8, 2}), "/rack1/Segment1/di/SampleClock",
                  "/rack1/Segment2/do/StartTrigger"}};
    for (const auto& c : cases)
    {
        tTestBench bench(c.products);
        tTestTask reading(u"mod1/port0", lineInputs), writing(u"mod2/port0/line0:3", lineOutputs);
        EXPECT_EQ(reading.clock(1000).commit().get<std::string>(sampleClockTerminal), c.inputClock);
        EXPECT_EQ(writing.clock(1000).commit().get<std::string>(startTriggerTerminal), c.outputTrigger);
        // These chassis offer no choice of engine, so the attribute must be absent and not merely
        // unset.
        EXPECT_EQ(reading.attribute(onTiming(), requestedTimingEngine), nullptr);

        // The lines are free, as the writing task holds 0 to 3. What is taken is the one engine
        // for outputs.
        tTestTask second(u"mod2/port0/line4:7", lineOutputs);
        EXPECT_EQ(second.clock(1000).commit().takeCode(), statuses::deviceTaken);
    }
}

// The names of terminals contain the engine, so they cannot be told before it is known: either the
// user has requested one or the commit has chosen it.
TEST(DigitalTiming, aControllerTellsItsEngineOnceTheTaskHasOne)
{
    tTestBench bench{controller, parallel, parallel, parallel};
    tTestTask chooser(u"mod1/port0", lineInputs), first(u"mod2/port0", lineInputs), second(u"mod3/port0", lineInputs);
    EXPECT_EQ(chooser.clock(1000).set(requestedTimingEngine, 0).get<std::string>(referenceTriggerTerminal),
              "/rack1/it0/ReferenceTrigger");
    // The value is dropped, since what counts is the error that the query leaves behind.
    first.clock(1000).get<std::string>(sampleClockTerminal);
    EXPECT_EQ(first.takeCode(), -200983);

    chooser.commit();
    // Engine 0 is held by the chooser, so the next commits get 1 and 2.
    EXPECT_EQ(first.commit().get<uint32_t>(requestedTimingEngine), 1u);
    EXPECT_EQ(second.clock(1000).commit().get<std::string>(sampleClockSource), "/rack1/it2/SampleClockTimebase");
    EXPECT_EQ(second.get<std::string>(pauseTriggerTerminal), "/rack1/it2/PauseTrigger");

    // The name that was looked up must not tie the task to that engine.
    first.unreserve();
    // Engine 1 is free again, and this commit takes it although names with it2 were looked up
    // before. At 500 Hz the counts read are 0, 2 and 4.
    second.set(sampleClockRate, 500).commit();
    const tLineClock clock;
    clock.showOn(bench.device("mod3"));
    EXPECT_EQ(second.read(3).at(0), (tValues{0, 2, 4}));
    EXPECT_EQ(second.get<std::string>(sampleClockTerminal), "/rack1/it1/SampleClock");
}

// Engine 7 is the one for 4 MHz and for onboard memory, and the one that single-point timing
// cannot use. Engine 3 stands for the others.
TEST(DigitalTiming, onlyTheLastOutputEngineOfAControllerIsFastAndHasMemory)
{
    const tSettings fast{{sampleClockRate, 4e6}}, onboard{{doUseOnlyOnboardMemory, 1}};
    const tSettings third{{requestedTimingEngine, 3}}, last{{requestedTimingEngine, 7}};
    expectRefusals(controller, lineOutputs,
                   {{fast + third, -201298, "166:attribute 10790 | 36:3 | 19:7 | 86:attribute 4932 | 83:4e+06", 760},
                    {onboard + third, -201298, "166:attribute 10790 | 36:3 | 19:7 | 86:attribute 8805 | 83:1", 742},
                    {singlePoint + last, -201298, "166:attribute 10790 | 36:7 | 19:[0, 1, 2, 3, 4, 5, 6]", 724}});

    tTestBench bench{controller, parallel};
    for (const tSettings& settings : {fast, onboard})
    {
        tTestTask task(u"mod1/port0", lineOutputs);
        // Without a request, the wish for speed or memory alone must lead to the last engine.
        EXPECT_EQ(setAll(task.clock(1000, 100), settings).commit().get<uint32_t>(requestedTimingEngine), 7u);
        // Withdraws both wishes, whichever the round began with. A rate of 3.5 MHz is still within
        // what engine 3 can do.
        setAll(task.unreserve(), third).set(sampleClockRate, 3.5e6).set(doUseOnlyOnboardMemory, 0).commit();
        EXPECT_EQ(task.get<std::string>(sampleClockTerminal), "/rack1/ot3/SampleClock");
    }
}

// The digital tasks take their clock from the analog one, so its 250 Hz set the pace and their own
// 1000 is not used for it.
TEST(DigitalTiming, digitalAndAnalogTasksRunSideBySideOnOneClock)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, parallel, parallel, "kMOD-Q145"};
        tTestTask analog(u"mod3/ai0"), reading(u"mod1/port0", lineInputs), writing(u"mod2/port0", lineOutputs);
        // Committed before its terminal is asked for, because a controller cannot name it until
        // the task has an engine.
        const std::string clockOfAnalog = analog.clock(250, 4).commit().get<std::string>(sampleClockTerminal);
        const tCaseInsensitiveWString shared(std::u16string(clockOfAnalog.begin(), clockOfAnalog.end()).c_str());
        // Both digital tasks start before the analog one, which starts with its read, so they are
        // waiting when the first pulse comes.
        reading.clock(1000, 4).set(sampleClockSource, shared).start();
        writing.clock(1000, 4).set(sampleClockSource, shared).write({{1, 2, 3, 4}}).start();

        const tLineClock clock;
        const tStopwatch stopwatch(bench.device("mod3"));
        clock.showOn(bench.device("mod1"));
        // The wait shows that the started tasks do nothing without the clock: the first sample is
        // at 30 and not at 0, and the others follow 4 ms apart up to 42.
        waitUntil(clock.at(30));
        EXPECT_NEAR(tStopwatch::millisecondsOf(analog.read(4).at(0).at(3)), 42, 0.1);
        EXPECT_EQ(reading.read(4).at(0), (tValues{30, 34, 38, 42}));
        // The output changes at 30, 34, 38 and 42, and the looks lie between these times.
        EXPECT_EQ(clock.levelsAt(bench.device("mod2"), {29, 31, 35, 41, 43}), (tValues{0, 1, 2, 3, 4}));
    }
}

// Both stamps are compared with the start time that was set: the trigger falls on it, and the
// first sample clock follows after the delay of 0.25 s.
TEST(DigitalTiming, aChassisThatKeepsTimeStartsAtATimeAndStampsItsEvents)
{
    const auto timeAt = [](tTime time) {
        return toAbsoluteTime(tSimulatedClock::firstTimeSince1970 +
                              std::chrono::duration_cast<std::chrono::nanoseconds>(time));
    };
    for (const char* chassis : {timeKeeping, controller})
        for (const auto& direction : {lineInputs, lineOutputs})
        {
            SCOPED_TRACE(std::string(chassis) + (direction.type == lineInputs.type ? " in" : " out"));
            tTestBench bench{chassis, parallel};
            tTestTask task(u"mod1/port0", direction);
            // Lies ahead of the simulated now, so that the task is set up and started before its
            // time comes.
            const tSSTimeAbsolute start = timeAt(now() + timeOf(2));
            setAll(task.clock(1000, 5), delayOf(0.25, units::seconds));
            task.set(startTriggerType, triggerType::time).set(startTriggerTime, start);
            task.set(startTriggerTimestampEnable, 1).set(sampleClockTimestampEnable, 1);
            if (direction.type == lineOutputs.type) task.write({{1, 2, 3, 4, 5}});
            task.start();

            const auto secondsAfterStart = [&](uint32_t kind) {
                tSSTimeAbsolute time;
                if (auto* waiter = task.task.getInterface<nKVEXL200::iWaitForValidTimestamp>(task.status))
                    waiter->waitForValidTimestamp(kind, 10, time, task.status);
                // The whole seconds are subtracted as integers first, as a double that held an
                // absolute time would have little precision left for a tolerance of 1e-6. The
                // fraction is in units of 2^-64 s, and each is converted by itself so that their
                // difference may be negative.
                return static_cast<double>(time.seconds - start.seconds) + std::ldexp(time.fraction, -64) -
                       std::ldexp(start.fraction, -64);
            };
            EXPECT_NEAR(secondsAfterStart(values::timestampKind::startTrigger), 0, 1e-6);
            EXPECT_NEAR(secondsAfterStart(values::timestampKind::sampleClock), 0.25, 1e-6);
            // Asked for its status alone. An input knows the reference trigger but has no stamp
            // enabled for it; an output answers with another code.
            secondsAfterStart(values::timestampKind::referenceTrigger);
            EXPECT_EQ(task.takeCode(), direction.type == lineInputs.type ? statuses::timestampNotEnabled : -200452);
        }
}

// Settings that a chassis or direction lacks must be absent from the task, so that asking for them
// fails instead of giving a value without effect.
TEST(DigitalTiming, eachKindOfChassisOffersWhatItHas)
{
    const struct
    {
        const char* chassis;
        bool keepsTime, isController;
    } cases[] = {{usb, false, false}, {timeKeeping, true, false}, {controller, true, true}};
    for (const auto& c : cases)
        for (const bool isInput : {true, false})
        {
            SCOPED_TRACE(c.chassis);
            tTestBench bench{c.chassis, parallel};
            tTestTask task(u"mod1/port0", isInput ? lineInputs : lineOutputs);
            const auto has = [&](uint32_t id) { return task.attribute(nKVEXL200::anywhere, id) != nullptr; };
            for (const uint32_t id : {startTriggerTime, sampleClockTimestampEnable}) EXPECT_EQ(has(id), c.keepsTime);
            for (const uint32_t id : {singlePointWaitMode, transferValue1}) EXPECT_EQ(has(id), c.isController);
            for (const uint32_t id : {inputBufferSize, referenceTriggerType}) EXPECT_EQ(has(id), isInput);
            for (const uint32_t id : {outputWaitMode, outputBlockSize}) EXPECT_EQ(has(id), !isInput);
            // Needs both: a controller, and a task that reads.
            EXPECT_EQ(has(singlePointInputSetting), c.isController && isInput);
            // The pointer is not used; the status tells whether the interface is there.
            task.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(task.status);
            EXPECT_EQ(task.takeCode(), c.isController ? 0 : statuses::notSupported);

            nKVEXL200::tItemList<tNarrowString> offered;
            auto* strategies = task.task.getInterface<nKVEXL200::iSupportedSyncStrategies>(task.status);
            ASSERT_NE(strategies, nullptr);
            strategies->getSupportedSyncStrategies(offered, task.status);
            // A chassis that keeps time offers one strategy more, and the one named after the
            // direction stands last in either case.
            ASSERT_EQ(offered.items.size(), c.keepsTime ? 3u : 2u);
            EXPECT_STREQ(offered.items.back().c_str(),
                         isInput ? "nKVMEX100::tKMOD_DISyncStrategy" : "nKVMEX100::tKMOD_DOSyncStrategy");
        }
}

}
