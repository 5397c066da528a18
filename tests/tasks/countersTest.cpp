// Counter tasks from the signals on a module's lines to the user's values: on counter modules, and on digital modules
// that borrow the counters of their chassis.
#include "fixtures/everyProduct.h"
#include "fixtures/triggeredTasks.h"
#include "kvmior/records/counterRecords.h"
#include "sim/routing.h"

using namespace attributes;
using namespace nSimulation;
using namespace std::chrono_literals;
namespace usage = values::usageTypeCI;

namespace
{

// Only the first has thresholds and a filter for each input, only the second all measurements.
const std::string withThresholds = "kMOD-Q195", eightCounters = "kMOD-Q197";

tSimulatedTerminal& lineOf(tTestBench& bench, int line, const char* module = "mod1")
{
    return terminalOf(bench.device(module), "PFI" + std::to_string(line));
}

// 1250 Hz from 0.1 ms on, so 25 pulses in 20 ms. The second line follows a quarter period later, or comes so much
// earlier.
void turnEncoder(tTestBench& bench, int a, int b, bool forward = true)
{
    lineOf(bench, a).apply(squareWave(1250, now() + (forward ? 100us : 300us)));
    lineOf(bench, b).apply(squareWave(1250, now() + (forward ? 300us : 100us)));
}

// At 20 ms after the start.
double measure(tTestTask& task, bool isClocked)
{
    if (isClocked) return task.read(2).at(0).at(1);
    waitUntil(now() + 20ms);
    return task.read().at(0).at(0);
}

const nKVMRX100::tCounterConfigurationList& recordOf(tTestTask& task)
{
    return task.verify().records<nKVMRX100::tKMODCartridgeCICounterSettings>().at(0)->configuration;
}

const tSettings upwards{{countDirection, values::countDirection::up}};

using EveryCounterChassis = testing::TestWithParam<std::string>;

}

TEST(CounterModules, measureTheSignalOnTheirDefaultLines)
{
    using namespace values;
    const tSettings x1{{positionEncoderType, encoderType::x1}}, x4{{positionEncoderType, encoderType::x4}};
    const tSettings averaged{{measurementLowerLimit, 100}, {measurementUpperLimit, 1e5}};
    const struct
    {
        int32_t usage;
        tSettings settings;
        double expected;
        bool forward = true;
    } cases[] = {
        {usage::countEdges, upwards, 25},
        {usage::countEdges, {{attributes::countDirection, countDirection::down}, {initialCount, 100}}, 75},
        {usage::frequency, {}, 1250},
        {usage::frequency, averaged, 1250},
        {usage::frequency, {{attributes::frequencyUnits, frequencyUnits::ticks}}, 80'000},
        {usage::period, {{periodDivisor, 7}}, 800e-6},
        {usage::dutyCycle, {}, 0.5},
        {usage::pulseWidth, {}, 400e-6},
        {usage::pulseWidth, {{pulseWidthUnits, timeUnits::ticks}, {pulseWidthActiveEdge, edge::falling}}, 40'000},
        {usage::angularPosition, x1 + tSettings{{positionPulsesPerRevolution, 100}}, 90},
        {usage::angularPosition, x4 + tSettings{{positionPulsesPerRevolution, 100}, {initialAngle, 36}}, -54, false},
        {usage::angularPosition, x4 + tSettings{{angleUnits, positionUnits::ticks}}, 100},
        {usage::linearPosition, {{positionEncoderType, encoderType::x2}, {positionDistancePerPulse, 0.002}}, 0.05},
        {usage::linearPosition, {{positionEncoderType, encoderType::twoPulse}, {initialPosition, -3}}, -3},
        {usage::angularVelocity, {{velocityPulsesPerRevolution, 25}}, 3000},
        {usage::linearVelocity,
         {{velocityDistancePerPulse, 0.002}, {velocityEncoderType, encoderType::x1}},
         -2.5,
         false},
    };
    for (const std::string& module : {withThresholds, eightCounters})
        for (const auto& c : cases)
            for (const bool isClocked : {false, true})
            {
                const bool isOffered =
                    c.usage == usage::countEdges || c.usage == usage::frequency || c.usage == usage::period;
                if (module == withThresholds && !isOffered) continue;
                SCOPED_TRACE(module + " case " + std::to_string(&c - cases) + (isClocked ? " clocked" : ""));
                tTestBench bench{module};
                tTestTask task(u"mod1/ctr1", {.usage = c.usage});
                setAll(isClocked ? task.clock(50, 2) : task, c.settings).start();
                turnEncoder(bench, 1, 5, c.forward);
                EXPECT_NEAR(measure(task, isClocked), c.expected, std::abs(c.expected) * 1e-4);
            }
}

TEST(CounterModules, measureWhatTheyWereLastAskedFor)
{
    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr1");
    setAll(task, upwards);
    for (const auto& [kind, expected] :
         {std::pair(usage::countEdges, 25.0), {usage::frequency, 1250}, {usage::pulseWidth, 400e-6}})
    {
        task.set(ciUsageType, kind).start();
        turnEncoder(bench, 1, 5);
        EXPECT_NEAR(measure(task, false), expected, expected * 1e-4);
        task.stop();
    }
}

TEST(CounterModules, takeTheDutyCycleFromTheActiveEdge)
{
    for (const auto& [edge, expected] : {std::pair(values::edge::rising, 0.3), {values::edge::falling, 0.7}})
    {
        tTestBench bench{eightCounters};
        tTestTask task(u"mod1/ctr2", {.usage = usage::dutyCycle});
        task.set(dutyCycleActiveEdge, edge).start();
        lineOf(bench, 2).apply(std::make_shared<tPulseTrain>(now() + 10us, 1000, 300us));
        EXPECT_NEAR(measure(task, false), expected, 1e-5);
    }
}

TEST(CounterModules, waitForASlowSignalWhereTheUserHasGivenNoLimits)
{
    for (const auto& [kind, expected] :
         {std::pair(usage::frequency, 4.0), {usage::period, 0.25}, {usage::pulseWidth, 0.125}})
    {
        tTestBench bench{eightCounters};
        tTestTask task(u"mod1/ctr0", {.usage = kind});
        task.start();
        lineOf(bench, 0).apply(squareWave(4, now() + 1ms));
        waitUntil(now() + 950ms);
        EXPECT_NEAR(task.read().at(0).at(0), expected, 1e-6);
    }
}

TEST(CounterModules, averageOnlyOverAsManyPeriodsAsTheyHaveTicksFor)
{
    tTestBench bench{eightCounters};
    lineOf(bench, 0).apply(squareWave(10));
    tTestTask task(u"mod1/ctr0", {.type = values::channelType::counterInput, .usage = usage::period});
    task.set(periodDivisor, 1000).start();
    waitUntil(now() + 200s);
    EXPECT_NEAR(task.read().at(0).at(0), 0.1, 1e-9);
}

TEST(CounterModules, startAnewAtEachSampleWhenItsClockResetsThem)
{
    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr0");
    setAll(task.clock(50, 3), upwards + tSettings{{countResetEnable, 1}, {countResetTerminal, u"ci/SampleClock"}});
    task.start();
    turnEncoder(bench, 0, 4);
    EXPECT_EQ(task.read(3), (tSamples{{0, 25, 25}}));
}

TEST(CounterModules, doNotTakeTheirOwnNameForALine)
{
    tTestBench bench{eightCounters};
    bench.device("mod1").name = "PFI1a";
    tTestTask task(u"PFI1a/ctr5");
    task.set(countResetEnable, 1).set(countResetTerminal, u"/PFI1a/Ctr2TerminalCount");
    const nKVMRX100::tCounterConfiguration counter = recordOf(task).counters.front();
    EXPECT_EQ(std::pair(counter.primaryInput.pfiLine, counter.resetInput.source), std::pair(5, 2));
}

TEST(CounterModules, heedDirectionPauseResetAndIndex)
{
    const struct
    {
        int32_t usage;
        tSettings settings;
        int line; // is high from 8 ms to 12 ms, for five pulses
        double expected;
    } cases[] = {
        {usage::countEdges, {{countDirection, values::countDirection::byDirectionInput}, {initialCount, 100}}, 7, 85},
        {usage::countEdges, upwards + tSettings{{countPauseEnable, 1}}, 3, 20},
        {usage::countEdges, upwards + tSettings{{countPauseEnable, 1}, {countPauseLevel, values::level::low}}, 3, 5},
        {usage::countEdges,
         upwards + tSettings{{countResetEnable, 1}, {countResetValue, 1000}, {countResetTerminal, u"pfi2"}}, 2, 1015},
        {usage::linearPosition,
         {{positionEncoderType, values::encoderType::x1}, {positionIndexEnable, 1}, {positionIndexValue, 500}},
         7,
         510}};
    for (const auto& c : cases)
    {
        tTestBench bench{eightCounters};
        tTestTask task(u"mod1/ctr0", {.usage = c.usage});
        setAll(task, c.settings).start();
        turnEncoder(bench, 0, 4);
        lineOf(bench, c.line).apply(edgesAt({now() + 8ms, now() + 12ms}));
        EXPECT_EQ(measure(task, false), c.expected) << &c - cases;
    }
}

TEST(CounterModules, giveTheUsersNumberForACounterThatHasTimedOut)
{
    tTestBench bench{eightCounters, eightCounters};
    tTestTask task(u"mod1/ctr0, mod1/ctr3, mod1/ctr7, mod2/ctr2, mod2/ctr5", {.usage = usage::frequency});
    task.set(measurementTimeout, 0.01).set(counterStatusMask, -1);
    task.set(onChannels(u"mod1/ctr0, mod1/ctr3, mod1/ctr7, mod2/ctr2"), counterStatusReporting,
             values::counterStatusReporting::on);
    EXPECT_EQ(task.get<std::string>(onChannels(u"mod1/ctr3"), companionChannelName), "mod1/_ctrStatus");
    task.start();
    lineOf(bench, 3).apply(squareWave(2000));
    waitUntil(now() + 20ms);
    const tSamples samples = task.read();
    const double expected[] = {-1, 2000, -1, -1, 0};
    for (size_t i = 0; i < samples.size(); ++i) EXPECT_DOUBLE_EQ(samples[i].at(0), expected[i]) << i;
}

TEST(CounterModules, haveTimedOutWhenTheyAreFullBeforeTheMeasurementEnds)
{
    for (const int32_t kind : {usage::frequency, usage::period, usage::pulseWidth, usage::dutyCycle})
    {
        tTestBench bench{eightCounters};
        tTestTask task(u"mod1/ctr0", {.usage = kind});
        task.set(counterStatusReporting, values::counterStatusReporting::on).set(counterStatusMask, -1).start();
        lineOf(bench, 0).apply(std::make_shared<tPulseTrain>(now() + 1s, 1 / 65.0L, 45s));
        waitUntil(now() + 67s);
        EXPECT_EQ(task.read(), tSamples{{-1}}) << kind;
    }
}

TEST(CounterModules, haveTheUsersInputsInTheirRecord)
{
    tTestBench bench{withThresholds, eightCounters};
    tTestTask task(u"mod1/ctr2");
    setAll(task, {{countInputTerminal, u"/mod1/pfi3"},
                  {countInputActiveEdge, values::edge::falling},
                  {countInputFirstThreshold, 1.4},
                  {countInputSecondThreshold, 0.5},
                  {countInputFilterMinimumPulseWidth, 1e-6},
                  {countResetEnable, 1},
                  {countResetTerminal, u"Ctr4TerminalCount"},
                  {countResetFirstThreshold, -1.5},
                  {countResetFilterEnable, 0}});
    const nKVMRX100::tCounterConfiguration counter = recordOf(task).counters.front();
    const auto &input = counter.primaryInput.levels, &reset = counter.resetInput.levels;
    EXPECT_EQ(std::tuple(counter.index, counter.isLast, counter.primaryInput.pfiLine, counter.primaryInput.inverted),
              std::tuple(2u, 1u, 3, 1));
    EXPECT_EQ(std::tuple(input.filterState, input.filterCount, input.threshold, input.hysteresis),
              std::tuple(1, 13u, 179, 64u));
    EXPECT_EQ(std::tuple(counter.resetInput.source, reset.filterState, reset.threshold), std::tuple(4, 2, -192));
    EXPECT_EQ(counter.secondInput.levels.filterState, 0) << "an input that isn't used stays 0";
    EXPECT_EQ(task.get<double>(countInputFirstThreshold), 1.3984375);
    EXPECT_DOUBLE_EQ(task.get<double>(countInputFilterMinimumPulseWidth), 1.04e-6);
    EXPECT_EQ(std::pair(task.get<std::string>(wiringPositiveInput), task.get<std::string>(wiringNegativeInput)),
              (std::pair<std::string, std::string>("6", "7")));

    tTestTask shared(u"mod2/ctr0");
    EXPECT_EQ(recordOf(shared.set(sharedThreshold, 1.5)).sharedThreshold, 3072u);
    EXPECT_EQ(recordOf(shared.set(countInputTerminalConfiguration, values::terminalConfiguration::differential))
                  .sharedThreshold,
              8192u);
}

TEST(CounterModules, workOutTheirTimesFromTheLimits)
{
    tTestBench bench{withThresholds};
    tTestTask task(u"mod1/ctr0", {.usage = usage::frequency});
    const auto times = [&] {
        const nKVMRX100::tCounterConfiguration counter = recordOf(task).counters.front();
        return std::tuple(counter.divisor, counter.measurementTicks, counter.timeoutTicks);
    };
    EXPECT_EQ(std::get<2>(times()), UINT32_MAX);
    task.set(measurementLowerLimit, 1000).set(measurementUpperLimit, 1e5);
    EXPECT_EQ(times(), std::tuple(10u, 100'000u, 150'000u));
    task.clock(1000);
    EXPECT_EQ(times(), std::tuple(10u, 66'667u, 150'000u));
    task.set(frequencyDivisor, 32).set(frequencyMeasurementTime, 0.0078125);
    EXPECT_EQ(times(), std::tuple(32u, 781'250u, 4'800'000u));
    EXPECT_EQ(task.set(measurementTimeout, 0.5).get<double>(measurementTimeout), 0.5);

    EXPECT_EQ(task.set(counterFilterFrequency, 100).get<double>(counterFilterFrequency), 177);
    EXPECT_EQ(recordOf(task).counters.front().filter.cutoffIndex, 5);
    EXPECT_EQ(task.get<double>(effectiveFilterWidth), 0.001069);
    task.set(effectiveFilterWidthUnits, values::digitalWidthUnits::sampleClockPeriods);
    EXPECT_DOUBLE_EQ(task.get<double>(effectiveFilterWidth), 1.069);
    const auto filter = [&] {
        const nKVMRX100::tFilterSettingsBlock block = recordOf(task).counters.front().filter;
        return std::pair(block.order, block.enabled);
    };
    EXPECT_EQ(filter(), std::pair(2u, true));
    task.set(counterFilterEnable, 0);
    EXPECT_EQ(filter(), std::pair(2u, false));
}

TEST(CounterModules, takeTheLimitsInTheUnitsOfTheirMeasurement)
{
    using namespace values::angularVelocityUnits;
    const auto turning = [](int32_t units) {
        return tSettings{{velocityPulsesPerRevolution, 128}, {angularVelocityUnits, units}};
    };
    // Each from 128 to 81920 events a second.
    const struct
    {
        int32_t usage;
        tSettings settings;
        double low, high;
    } cases[] = {{usage::period, {}, 1.0 / 81920, 1.0 / 128},
                 {usage::period, {{periodUnits, values::timeUnits::ticks}}, 1e8 / 81920, 1e8 / 128},
                 {usage::angularVelocity, turning(revolutionsPerMinute), 60, 640 * 60},
                 {usage::angularVelocity, turning(degreesPerSecond), 360, 640 * 360},
                 {usage::angularVelocity, turning(radiansPerSecond), 6.283185307179586, 640 * 6.283185307179586},
                 {usage::linearVelocity, {{velocityDistancePerPulse, 0.25}}, 32, 20480}};
    tTestBench bench{eightCounters};
    for (const auto& c : cases)
    {
        tTestTask task(u"mod1/ctr0", {.usage = c.usage});
        setAll(task, c.settings).set(measurementLowerLimit, c.low).set(measurementUpperLimit, c.high);
        const nKVMRX100::tCounterConfiguration counter = recordOf(task).counters.front();
        EXPECT_EQ(std::tuple(counter.divisor, counter.measurementTicks, counter.timeoutTicks),
                  std::tuple(8u, 781'250u, 1'171'875u))
            << &c - cases;
    }
}

TEST(CounterModules, haveTheKindOfEncoderAndThePhaseOfItsIndexInTheirRecord)
{
    const struct
    {
        int32_t usage;
        tSettings settings;
        std::array<int32_t, 3> modeDecodingAndPhase;
    } cases[] = {{usage::angularPosition, {{positionEncoderType, 10090}, {positionIndexPhase, 10040}}, {1, 0, 3}},
                 {usage::angularPosition, {{positionEncoderType, 10091}, {positionIndexPhase, 10041}}, {1, 1, 2}},
                 {usage::linearPosition, {{positionEncoderType, 10092}, {positionIndexPhase, 10042}}, {1, 2, 1}},
                 {usage::linearPosition, {{positionEncoderType, 10313}, {positionIndexPhase, 10043}}, {2, 0, 0}},
                 {usage::angularVelocity, {{velocityEncoderType, 10091}}, {9, 1, 0}},
                 {usage::linearVelocity, {{velocityEncoderType, 10313}}, {10, 0, 0}}};
    tTestBench bench{eightCounters};
    for (const auto& c : cases)
    {
        tTestTask task(u"mod1/ctr0", {.usage = c.usage});
        const nKVMRX100::tCounterConfiguration counter = recordOf(setAll(task, c.settings)).counters.front();
        EXPECT_EQ((std::array{counter.mode, counter.decoding, counter.indexPhase}), c.modeDecodingAndPhase);
    }
}

TEST(CounterModules, roundPositionsToWholePulses)
{
    using namespace values;
    const tSettings x4{{positionEncoderType, encoderType::x4}, {positionPulsesPerRevolution, 100}};
    const struct
    {
        tSettings settings;
        double wanted, coerced;
        int32_t count;
    } cases[] = {{x4, 1, 0, 0},
                 {x4, 9, 10.8, 12},
                 {x4, -9, -10.8, -12},
                 {{{positionEncoderType, encoderType::x1}, {angleUnits, positionUnits::ticks}}, -5.9, -5, -5}};
    tTestBench bench{eightCounters};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.wanted);
        tTestTask task(u"mod1/ctr0", {.usage = usage::angularPosition});
        setAll(task, c.settings).set(initialAngle, c.wanted).set(positionIndexValue, -c.wanted);
        const nKVMRX100::tCounterConfiguration counter = recordOf(task).counters.front();
        EXPECT_EQ(std::pair(counter.initialCount, counter.resetInput.resetCount),
                  std::pair(static_cast<uint32_t>(c.count), static_cast<uint32_t>(-c.count)));
        EXPECT_DOUBLE_EQ(task.get<double>(initialAngle), c.coerced);
        EXPECT_DOUBLE_EQ(task.get<double>(positionIndexValue), -c.coerced);
    }
}

TEST(CounterModules, refuseWhatTheyCannotDo)
{
    const tSettings directed{{countDirection, values::countDirection::byDirectionInput}};
    const struct
    {
        std::string module;
        int32_t usage;
        tSettings settings;
        int32_t code;
        std::string description{};
    } cases[] = {
        {eightCounters, usage::countEdges, {{countInputTerminal, u"/rack1/PFI0"}}, -200077, "43:attribute 6343"},
        {eightCounters,
         usage::countEdges,
         {{countResetEnable, 1}, {countResetTerminal, u"Ctr9TerminalCount"}},
         -200077,
         "43:attribute 12209"},
        {eightCounters, usage::countEdges, directed + tSettings{{countDirectionTerminal, u"PFI0"}}, -201298,
         "43:attribute 8673 | 25:\"PFI0\" | 43:attribute 6343 | 25:\"/mod1/PFI0\""},
        {eightCounters,
         usage::countEdges,
         {{countPauseEnable, 1}, {countPauseTerminal, u"PFI0"}, {countResetEnable, 1}, {countResetTerminal, u"PFI0"}},
         -201298,
         "43:attribute 12209"},
        {eightCounters,
         usage::countEdges,
         {{countPauseEnable, 1}, {countPauseTerminal, u"PFI0"}},
         -201298,
         "43:attribute 12526"},
        {eightCounters, usage::countEdges, {{countInputTerminal, u"PFI8"}}, -200077, "43:attribute 6343"},
        {eightCounters, usage::angularVelocity, {{velocityBTerminal, u"PFI0"}}, -201298, "43:attribute 12509"},
        {eightCounters,
         usage::linearPosition,
         {{positionIndexEnable, 1}, {positionIndexTerminal, u"PFI4"}},
         -201298,
         "43:attribute 8606"},
        {eightCounters, usage::linearPosition, {{initialPosition, 1e10}}, -200077, "43:attribute 2321"},
        {eightCounters,
         usage::countEdges,
         {{countInputFirstThreshold, 2}},
         -200452,
         "185:attribute 12719 | 437:attribute 12471"},
        {eightCounters, usage::countEdges, {{measurementTimeout, 1}}, -200452, "43:attribute 12437"},
        {eightCounters,
         usage::period,
         {{measurementLowerLimit, 2}, {measurementUpperLimit, 1}},
         -200082,
         "43:attribute 6301"},
        {eightCounters,
         usage::countEdges,
         {{armStartTriggerType, values::triggerType::digitalEdge},
          {armStartTriggerDigitalSource, u"/mod1/ci/SampleClock"}},
         -200254},
        {withThresholds, usage::period, {{sharedThreshold, 2}}, -200452, "185:attribute 12471 | 437:attribute 12717"},
        {withThresholds,
         usage::period,
         {{periodFirstThreshold, -9}, {periodSecondThreshold, 1}},
         -200077,
         "43:attribute 12718"},
        {withThresholds,
         usage::period,
         {{periodFirstThreshold, 9}, {periodSecondThreshold, 1}, {periodActiveEdge, values::edge::falling}},
         -200077,
         "43:attribute 12718"},
        {withThresholds, usage::countEdges, {{counterFilterFrequency, 100}}, -200452, "43:attribute 12728"},
        {withThresholds, usage::countEdges, {{counterFilterEnable, 1}}, -200452, "43:attribute 12727"},
        {withThresholds, usage::period, {{counterFilterOrder, 3}}, -200077, "43:attribute 12730"},
        {withThresholds, usage::period, {{counterFilterFrequency, 6168}}, -200077, "43:attribute 4932"},
        {withThresholds,
         usage::period,
         {{effectiveFilterWidthUnits, values::digitalWidthUnits::sampleClockPeriods}},
         -201298,
         "166:attribute 12732 | 25:"},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.module};
        tTestTask task(u"mod1/ctr0", {.usage = c.usage});
        const tStatus2 status = setAll(task, c.settings).verify().takeStatus();
        EXPECT_EQ(status.code(), c.code);
        EXPECT_EQ(descriptionText(status).substr(0, c.description.size()), c.description);
    }
    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr1");
    EXPECT_EQ(task.add(u"mod1/ctr1", {.name = u"again"}).takeCode(), statuses::physicalChannelUsedTwice);
    EXPECT_EQ(task.read(), tSamples{{0}});
}

TEST(CounterModules, wantAllUsersOfALineToAgree)
{
    const struct
    {
        std::string module;
        std::pair<uint32_t, nKVVLU100::iValue> ofSecond;
        int32_t code;
    } cases[] = {
        {eightCounters, {initialCount, 5}, 0},
        {eightCounters, {countInputTerminalConfiguration, values::terminalConfiguration::differential}, -201508},
        {eightCounters, {countInputLogicLevel, values::logicLvlBehavior::logicLevel2}, -201509},
        {eightCounters, {countInputFilterEnable, 1}, -201510},
        {eightCounters, {countInputActiveEdge, values::edge::falling}, -201467},
        {eightCounters, {sharedThreshold, 3}, -209807},
        {withThresholds, {countInputFilterMinimumPulseWidth, 4e-6}, -201510},
        {withThresholds, {countInputSecondThreshold, 0.5}, -201467},
        {withThresholds, {countInputFirstThreshold, 2}, -201467}};
    for (const auto& c : cases)
    {
        tTestBench bench{c.module};
        tTestTask task(u"mod1/ctr0:1");
        task.set(countInputTerminal, u"PFI2").set(onChannels(u"mod1/ctr1"), c.ofSecond.first, c.ofSecond.second);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), c.code) << &c - cases;
        if (c.ofSecond.first != countInputFirstThreshold) continue;
        const std::string text = descriptionText(status);
        EXPECT_NE(text.find("2:\"mod1/ctr0\" | 166:attribute 12719 | 83:0"), text.npos) << text;
        EXPECT_NE(text.find("2:\"mod1/ctr1\" | 166:attribute 12719 | 83:2"), text.npos) << text;
    }

    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr0:2");
    task.set(onChannels(u"mod1/ctr1"), sharedThreshold, 3).set(onChannels(u"mod1/ctr2"), countInputTerminal, u"PFI8");
    EXPECT_EQ(task.verify().takeCode(), -200077) << "the fault of one channel comes first";
}

TEST(CounterModules, nameTheEdgesOfTwoInputsThatDisagreeOnALine)
{
    const tSettings falling{{countInputTerminal, u"PFI3"}, {countInputActiveEdge, values::edge::falling}};
    const struct
    {
        int32_t usage;
        tSettings settings;
        uint32_t edgeID;
    } cases[] = {{usage::period, {{periodTerminal, u"PFI3"}}, 2130},
                 {usage::countEdges, {{countPauseEnable, 1}}, 12533},
                 {usage::countEdges, {{countResetEnable, 1}, {countResetTerminal, u"PFI3"}}, 12210},
                 {usage::countEdges,
                  {{countDirection, values::countDirection::byDirectionInput}, {countDirectionTerminal, u"PFI3"}},
                  1686},
                 {usage::pulseWidth, {{pulseWidthTerminal, u"PFI3"}}, 1687},
                 {usage::angularPosition, {{positionBTerminal, u"PFI3"}}, 12533}};
    tTestBench bench{eightCounters};
    for (const auto& c : cases)
    {
        tTestTask task(u"mod1/ctr0", {.usage = c.usage});
        setAll(task, c.settings).add(u"mod1/ctr1");
        for (const tSetting& setting : falling) task.set(onChannels(u"mod1/ctr1"), setting.id, setting.value);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), -201467);
        const std::string text = descriptionText(status), id = std::to_string(c.edgeID);
        EXPECT_NE(text.find("2:\"mod1/ctr0\" | 166:attribute " + id + " | 83:enum of " + id + " 10280 | newline"),
                  text.npos)
            << text;
        EXPECT_NE(text.find("2:\"mod1/ctr1\" | 166:attribute 1687 | 83:enum of 1687 10171"), text.npos) << text;
    }
}

TEST_P(EveryCounterChassis, countsOnACounterModuleInItsLastSlot)
{
    tStatus2 status;
    std::vector<std::string> products(
        nKVMRX100::findProductDescriptorByName(GetParam(), status)->chassisCaps->moduleSlots + 1);
    products.front() = GetParam();
    products.back() = eightCounters;
    for (const bool isClocked : {false, true})
    {
        tTestBench bench(products);
        tTestTask task(u"mod1/ctr6");
        setAll(isClocked ? task.clock(50, 2) : task, upwards).start();
        turnEncoder(bench, 6, 2);
        EXPECT_EQ(measure(task, isClocked), 25);
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryCounterChassis,
                         testing::ValuesIn(productsThat([](auto& p) { return p.counterCaps.chassis; })), asTestName);

TEST(BorrowedCounters, listenToTheLinesOfTheirModule)
{
    const struct
    {
        int32_t usage;
        tSettings settings;
        int a, b;
        double expected;
    } cases[] = {{usage::countEdges, upwards, 4, 6, 25},
                 {usage::countEdges, upwards + tSettings{{countInputTerminal, u"PFI7"}}, 7, 6, 25},
                 {usage::frequency, {}, 5, 6, 1250},
                 {usage::frequency, {{frequencyMethod, values::frequencyMethod::timesSeveralPeriods}}, 4, 6, 1250},
                 {usage::pulseWidth, {}, 5, 6, 400e-6},
                 {usage::angularPosition,
                  {{positionEncoderType, values::encoderType::x4}, {positionPulsesPerRevolution, 100}},
                  4,
                  6,
                  90}};
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
        for (const auto& c : cases)
        {
            SCOPED_TRACE(chassis + std::to_string(&c - cases));
            tTestBench bench{chassis, "", "kMOD-Q199"};
            tTestTask task(u"mod1/ctr1", {.usage = c.usage});
            setAll(task, c.settings).start();
            turnEncoder(bench, c.a, c.b);
            EXPECT_NEAR(measure(task, false), c.expected, c.expected * 1e-4);
        }
}

TEST(BorrowedCounters, putPulsesOutOnTheirModuleAndTellTheirTerminals)
{
    const nKVEXL200::tChannelOptions pulses{.type = values::channelType::counterOutput,
                                            .usage = values::counterOutputUsageType::pulseFrequency};
    tTestBench bench{"kMOD-Q199"};
    tTestTask output(u"mod1/ctr1", pulses);
    EXPECT_EQ(output.get<std::string>(counterOutputTerminal), "/mod1/PFI7");
    const tTime before = now();
    output.start();
    EXPECT_TRUE(lineOf(bench, 7).signal().nextEdge(tEdge::rising, before, before + 10s));

    tTestTask input(u"mod1/ctr0", {.usage = usage::period});
    EXPECT_EQ(input.get<std::string>(periodTerminal), "/mod1/PFI1");
    EXPECT_EQ(input.set(periodMethod, values::frequencyMethod::countsInGate).get<std::string>(periodTerminal),
              "/mod1/PFI0");
    EXPECT_EQ(tTestTask(u"mod1/freqout", pulses).peek<std::string>(onChannels(), counterOutputTerminal), "/mod1/PFI2");
}

TEST(BorrowedCounters, haveALineForEachInputOfTheirMeasurement)
{
    const std::tuple<int32_t, uint32_t, std::string> cases[] = {
        {usage::countEdges, countInputTerminal, "PFI3"},
        {usage::countEdges, countResetTerminal, "PFI2"},
        {usage::countEdges, countDirectionTerminal, "PFI0"},
        {usage::semiPeriod, semiPeriodTerminal, "PFI2"},
        {usage::twoEdgeSeparation, twoEdgeSeparationFirstTerminal, "PFI0"},
        {usage::twoEdgeSeparation, twoEdgeSeparationSecondTerminal, "PFI2"},
        {usage::linearPosition, positionATerminal, "PFI3"},
        {usage::linearPosition, positionBTerminal, "PFI0"},
        {usage::linearPosition, positionIndexTerminal, "PFI2"}};
    tTestBench bench{"kMOD-Q199"};
    tTestTask task(u"mod1/ctr2");
    for (const auto& [kind, id, line] : cases)
        EXPECT_EQ(task.set(ciUsageType, kind).get<std::string>(id), "/mod1/" + line) << id;

    // The user's name is the module's, also when it comes after a verification.
    EXPECT_EQ(task.set(positionBTerminal, u"PFI6").get<std::string>(positionBTerminal), "/mod1/PFI6");
}

TEST(BorrowedCounters, keepTheUsersLineWhateverElseIsSetAfterIt)
{
    tTestBench bench{"kMOD-Q199"};
    tTestTask input(u"mod1/ctr0", {.usage = usage::frequency});
    setAll(input, {{frequencyTerminal, u"PFI5"}, {frequencyMethod, values::frequencyMethod::countsInGate}});
    EXPECT_EQ(input.get<std::string>(frequencyTerminal), "/mod1/PFI5");

    tTestTask output(u"mod1/ctr0", {.type = values::channelType::counterOutput});
    setAll(output, {{counterOutputTerminal, u"PFI6"}, {coUsageType, values::counterOutputUsageType::pulseTime}});
    EXPECT_EQ(output.get<std::string>(counterOutputTerminal), "/mod1/PFI6");
}
