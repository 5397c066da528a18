// What the clocks of modules make of a task's rate, and how they get its clock to their slots.
#include "analogSignals.h"
#include "fixtures/products.h"
#include "fixtures/tAlteredInputModule.h"
#include "fixtures/tasks.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/timingRecords.h"
#include "sim/routing.h"
#include "sim/terminals.h"

#include <algorithm>

using namespace attributes;
using namespace nKVMRX100;
using namespace values::adcTimingMode;
using values::timeUnits::seconds, values::timeUnits::ticks;

namespace
{

// Binds a setting to the timing of mod1, so in a task over two modules it names that one rather
// than the whole task.
const nKVEXL200::tAttributeScope onModule = onTiming(u"mod1");

// Verifies the task on every call, so a test can change an attribute and read the derived record
// straight away. The index counts the task's module records from 0, not slots. The engine is
// returned by value, so a copy that a test keeps stays as it was when the task changes later.
tTimingEngineRecord timingRecord(tTestTask& task, size_t module = 0)
{
    return task.verify().records<tInputTimingControllerSettings>().at(module)->timing.engine;
}

// Lists the physical channels of the first front end in the order in which the module scans them,
// which need not be the order in which the task names them.
std::vector<int32_t> scanOrder(tTestTask& task)
{
    std::vector<int32_t> order;
    for (const auto& channel : task.verify().records<tAIScanningFrontEndSettings>().at(0)->frontEnd.channels)
        order.push_back(channel.physicalChannel);
    return order;
}

// The fastest conversion of a kMOD-Q142 takes 160 ticks of 80 MHz, and the chassis itself delays by 2.

TEST(ConvertClock, takesWholeTicksAndNeverRunsSlowerThanAsked)
{
    tTestBench bench{"kMOD-Q142"};
    // Divisors are cut to whole ticks of 80 MHz, so the clock runs a little fast rather than slow:
    // 80e6 / 300e3 = 266.67 becomes 266, which gives about 300.75 kHz. An extra time is rounded up
    // instead and added to the fastest conversion: 1.001 microseconds are 80.08 ticks, so 81 + 160
    // = 241.
    const std::tuple<uint32_t, double, uint32_t> cases[] = {{convertRate, 100e3, 800},
                                                            {convertRate, 300e3, 266},
                                                            {convertRate, 500e3, 160},
                                                            {convertDivisor, 1234, 1234},
                                                            {extraConvertTime, 1.001e-6, 241}};
    for (const auto& [id, value, divisor] : cases)
    {
        tTestTask task(u"mod1/ai0:1");
        task.clock(1000, 10).set(onModule, id, value);
        EXPECT_EQ(timingRecord(task).convertDivisor, divisor) << value;
        // The attribute reads back the rate that the divisor really gives, not the one that was
        // asked for.
        EXPECT_EQ(task.get<double>(onModule, convertRate), 80e6 / divisor);
    }
}

TEST(ConvertClock, cutsADelayTo10NanosecondsAndRoundsItUpToTicks)
{
    tTestBench bench{"kMOD-Q142"};
    // The cut to 10 ns comes before the rounding up. 1.259 microseconds become 1.25, which are
    // exactly 100 ticks; without the cut they would be 100.72 and end as 101. Likewise 1.234567891
    // becomes 1.23, or 98.4 ticks, and then 99.
    const std::tuple<int32_t, double, uint32_t> cases[] = {
        {seconds, 1.234567891e-6, 99}, {seconds, 1.25e-6, 100}, {seconds, 1.259e-6, 100}, {ticks, 6.5, 7}};
    for (const auto& [unit, delay, expected] : cases)
    {
        tTestTask task(u"mod1/ai0");
        task.clock(1000, 10).set(onModule, convertDelayUnits, unit).set(onModule, convertDelay, delay);
        // The record holds the delay less the 2 ticks that the chassis adds anyway, while the
        // attribute below still tells the whole delay in the unit that was set.
        EXPECT_EQ(timingRecord(task).convertDelayTicks, expected - 2) << delay;
        EXPECT_EQ(task.get<double>(onModule, convertDelay), unit == ticks ? expected : expected / 80e6);
    }
}

TEST(ConvertClock, refusesWhatTheModuleCannotDoAndTellsItsLimit)
{
    tTestBench bench{"kMOD-Q142"};
    // The limits follow from the 160 ticks of a conversion and the 2 of the chassis: 80e6 / 160 =
    // 500 kHz, so a divisor of 159 is just too fast, and a delay of 1 tick just too short. A
    // convert clock from a PFI terminal is refused with the slot's own timer named in the
    // explanation.
    const std::tuple<uint32_t, nKVVLU100::iValue, int32_t, std::string> cases[] = {
        {convertRate, 600e3, statuses::convertRateOutOfRange, "166:attribute 6216 | 83:600000 | 115:500000"},
        {convertDivisor, 159u, statuses::convertRateOutOfRange, "166:attribute 4917 | 83:159 | 115:160"},
        {convertDelay, 1.0, statuses::convertDelayTooShort, "166:attribute 4887 | 83:1 | 116:2"},
        {convertClockSource, tCaseInsensitiveWString(u"/rack1/PFI0"), statuses::valueOutOfRange, "/rack1/Slot1/Timer"}};
    for (const auto& [id, value, code, explanation] : cases)
    {
        tTestTask task(u"mod1/ai0");
        const tStatus2 status = task.clock(1000, 10).set(onModule, id, value).verify().takeStatus();
        EXPECT_EQ(status.code(), code);
        EXPECT_TRUE(mentions(status, explanation));
    }
}

TEST(ConvertClock, ofAModuleWithShortCountersWarnsOfASlowRateAndRefusesALongDelay)
{
    tAlteredInputModule module("kMOD-Q142");
    // Lowers both upper limits to 1000 ticks, so that they can be reached with ordinary rates. 80
    // kHz divides by exactly 1000 and passes without a warning, as does a delay of 1000 ticks.
    module.ai.convertDivisors.most = module.ai.delayTicks.most = 1000;
    tTestTask& task = module.task.clock(10, 10);
    EXPECT_EQ(task.set(onModule, convertRate, 80e3).set(onModule, convertDelay, 1000.0).verify().takeCode(), 0);
    // 50 kHz would need 1600 ticks. The divisor stays at 1000 and the task goes on with a positive
    // code, a warning, whereas a delay that is too long is an error: a conversion may come sooner
    // than asked, but the delay is not shortened.
    EXPECT_EQ(task.set(onModule, convertRate, 50e3).verify().takeCode(), 200018);
    EXPECT_EQ(timingRecord(task).convertDivisor, 1000u);

    const tStatus2 status = task.set(onModule, convertDelay, 1001.0).verify().takeStatus();
    EXPECT_EQ(status.code(), -200337);
    EXPECT_TRUE(mentions(status, "166:attribute 4887 | 83:1001 | 115:1000"));
}

TEST(MultiplexedClock, spacesTheChannelsByTheConvertClockAndLimitsTheRateByTheScan)
{
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai5, mod1/ai1, mod1/ai3");
    // Conversions are 10 microseconds apart and the first waits 2400 ticks, or 30 microseconds.
    // The third channel of the list, ai3, therefore converts at 30 + 2 * 10 = 50, whatever its
    // channel number.
    task.clock(1000, 10).set(onModule, convertRate, 100e3).set(onModule, convertDelay, 2400.0);
    EXPECT_EQ(scanOrder(task), (std::vector{5, 1, 3}));
    EXPECT_DOUBLE_EQ(task.get<double>(onChannels(u"mod1/ai5"), aiChannelClockValue), 30e-6);
    EXPECT_DOUBLE_EQ(task.get<double>(onChannels(u"mod1/ai3"), aiChannelClockValue), 50e-6);
    // The shortest scan is the longer of two times: the delay plus the gaps between channels, or
    // one conversion per channel. Here the delay decides, with 30 + 2 * 10 = 50 microseconds at
    // the rate that was set and 30 + 2 * 2 = 34 at the fastest.
    EXPECT_DOUBLE_EQ(task.get<double>(onModule, maximumScanRate), 1 / 50e-6);
    EXPECT_DOUBLE_EQ(task.get<double>(onModule, maximumSampleClockRate), 1 / 34e-6);

    // With the delay down to 25 ns the conversions decide: three of 10 microseconds at the rate
    // that was set, or three of 2 at the fastest.
    task.set(onModule, convertDelay, 2.0);
    EXPECT_DOUBLE_EQ(task.get<double>(onModule, maximumScanRate), 100e3 / 3);
    EXPECT_DOUBLE_EQ(task.get<double>(onModule, maximumSampleClockRate), 500e3 / 3);
}

TEST(MultiplexedClock, withAutoZeroingOnceScansTheGroundFirstAndLeavesOtherHelpersOut)
{
    tTestBench bench{"kMOD-Q153"};
    tTestTask task(u"mod1/ai0, mod1/_cjtemp, mod1/ai1");
    // The product's own list of internal channels supplies the expected indices, so the test
    // doesn't repeat them as numbers.
    const tChannelList internal = productNamed("kMOD-Q153").channelCaps->internalInput;
    task.clock(10, 10).set(onModule, singleConvertMode, 0u).set(onModule, convertRate, 250.0);
    task.set(onChannels(u"mod1/_cjtemp"), takesPartInChannelChecks, 0u);
    task.set(onChannels(u"mod1/ai0:1"), autoZeroMode, values::autoZeroMode::autoZeroMode1);
    // Auto-zeroing puts one more channel, internal[1], before those that the task names. The
    // channel _cjtemp is scanned in its place between ai0 and ai1, as internal[0], although it is
    // left out of the checks.
    EXPECT_EQ(scanOrder(task), (std::vector{internal[1].index, 0, internal[0].index, 1}));
    // This kind of module does at most 100 scans a second.
    EXPECT_NEAR(task.get<double>(onModule, maximumConvertRate), 300, 0.01);
    EXPECT_EQ(task.get<double>(onChannels(u"mod1/_cjtemp"), aiChannelClockValue), 0);
    // ai1 is the third channel that counts, so it comes two periods of 4 ms after the first, plus
    // the 2 ticks of the chassis. _cjtemp has no place in this timing and tells 0.
    EXPECT_DOUBLE_EQ(task.get<double>(onChannels(u"mod1/ai1"), aiChannelClockValue), 2 / 250.0 + 25e-9);
}

TEST(SlowModule, runsAtItsOwnPaceBesideAFasterClockAndWarnsOfAFarFasterOne)
{
    // The first module converts its two channels one after the other, 160000 ticks each, and so
    // reaches 250 scans a second. The second converts both at once in 800 ticks and reaches 100
    // kHz.
    for (const auto& [module, scanRate] :
         {std::pair("kMOD-Q149", 80e6 / 160000 / 2), std::pair("kMOD-Q159", 80e6 / 800)})
    {
        SCOPED_TRACE(module);
        tTestBench bench{module};
        tTestTask task(u"mod1/ai0:1");
        task.clock(50e3, 10);
        // The task's clock keeps its 50 kHz even where the module manages just 250 scans a second.
        // The module's own pace is told by moduleScanRate, and no warning comes at this rate.
        EXPECT_EQ(task.get<double>(sampleClockRate), 50e3);
        EXPECT_EQ(task.get<uint32_t>(onModule, singleConvertMode), 1u);
        EXPECT_NEAR(task.get<double>(onModule, moduleScanRate), scanRate, scanRate / 100);
        EXPECT_EQ(task.get<double>(onChannels(u"mod1/ai1"), aiChannelClockValue), 0);
        EXPECT_EQ(task.takeCode(), 0);
        EXPECT_EQ(task.clock(200e3, 10).verify().takeCode(), statuses::rateAboveSingleConvertRate);
    }
}

TEST(ADCTimingMode, isTheNamedOneOrElseTheSlowestThatKeepsUp)
{
    // Both zeros are markers for this table and are never set as attributes: onDemand leaves the
    // task without a clock, and unnamed leaves the mode untouched. The latter differs from
    // automatic, as the rows at 1 Hz on the kMOD-Q149 show, where the default depends on the
    // chassis.
    constexpr double onDemand = 0;
    constexpr int32_t unnamed = 0;
    const struct
    {
        const char* chassis;
        const char* module;
        double rate;
        int32_t asked;
        // For the kMOD-Q149 the times add up over the two channels: 2 * 128 ms allow 3.906 scans a
        // second, so 3.9 still gets mode 4 and 4 gets mode 5. At 1000 no mode keeps up, and
        // automatic settles for the fastest. A mode that is named stays, even when it is too slow.
        int32_t chosen;
    } cases[] = {// A conversion takes 2 ms in mode 5 and 128 ms in mode 4.
                 {"kMOD-Q123", "kMOD-Q149", 1, unnamed, timingMode5},
                 {"kMOD-Q123", "kMOD-Q149", 3.9, automatic, timingMode4},
                 {"kMOD-Q123", "kMOD-Q149", 4, automatic, timingMode5},
                 {"kMOD-Q123", "kMOD-Q149", 1000, automatic, timingMode5},
                 {"kMOD-Q123", "kMOD-Q149", 1000, timingMode4, timingMode4},
                 {"kMOD-Q123", "kMOD-Q149", onDemand, automatic, timingMode5},
                 {"kMOD-Q123", "kMOD-Q149", onDemand, timingMode4, timingMode4},
                 {"kFPX-Q108", "kMOD-Q149", 1, unnamed, timingMode4},
                 // 10, 40, 160 and 640 microseconds in modes 5, 3, 2 and 4, for all channels at once.
                 {"kMOD-Q123", "kMOD-Q159", 25e3, automatic, timingMode3},
                 {"kMOD-Q123", "kMOD-Q159", 26e3, automatic, timingMode5},
                 {"kMOD-Q123", "kMOD-Q159", 2e3, automatic, timingMode2},
                 {"kFPX-Q108", "kMOD-Q159", 1e3, unnamed, timingMode4},
                 {"kMOD-Q123", "kMOD-Q164", 40e3, automatic, custom},
                 // Divides by 1 in mode 5 and by 4 in mode 4.
                 {"kMOD-Q123", "kMOD-Q227", 1e3, unnamed, timingMode4},
                 {"kMOD-Q123", "kMOD-Q227", 1e3, timingMode5, timingMode5},
                 {"kMOD-Q123", "kMOD-Q227", 100e3, automatic, timingMode4},
                 {"kMOD-Q123", "kMOD-Q227", 10e6, automatic, timingMode5}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.module << " in " << c.chassis << " at " << c.rate << ", " << c.asked);
        tTestBench bench{c.chassis, c.module};
        tTestTask task(u"mod1/ai0:1");
        if (c.rate != onDemand) task.clock(c.rate, 10);
        if (c.asked != unnamed) task.set(adcTimingMode, c.asked);
        // Read from the second channel, to show that the choice holds for it and not just for the
        // first.
        EXPECT_EQ(task.get<int32_t>(onChannels(u"mod1/ai1"), adcTimingMode), c.chosen);
    }
}

TEST(SimultaneousClock, sortsItsChannelsAndIsLimitedByTheLastToConvert)
{
    tTestBench bench{"kMOD-Q160"};
    tTestTask task(u"mod1/ai9, mod1/ai0, mod1/ai3");
    // One and a half ticks are no whole number, so the record gets 2. Unlike with the convert
    // clock above, nothing is taken off for the chassis.
    task.clock(1000, 10).set(onModule, moduleSampleClockDelay, 1.5 / 80e6);
    EXPECT_EQ(scanOrder(task), (std::vector{0, 3, 9}));
    // The limit follows from the highest channel number, not from how many channels there are: ai9
    // is the tenth to convert at 64 ticks each, so a scan takes 640 ticks and the rate is at most
    // 125 kHz, although the task has three channels.
    EXPECT_EQ(task.get<double>(onModule, maximumSampleClockRate), 80e6 / (10 * 64));
    EXPECT_EQ(task.get<double>(onChannels(u"mod1/ai9"), aiChannelClockValue), 0);
    EXPECT_EQ(timingRecord(task).convertDelayTicks, 2u);
}

TEST(SimultaneousClock, setsTheSlotsTimerForAModuleThatPacesItself)
{
    // The divisor depends on the module and its mode, not on the task's clock, whose period at 10
    // Hz would be 8000000 ticks. A mode of 0 means that none is set. The kMOD-Q155 doesn't pace
    // itself, and its divisor stays 0.
    const std::tuple<const char*, int32_t, uint32_t> cases[] = {{"kMOD-Q152", timingMode4, 842105},
                                                                {"kMOD-Q152", timingMode2, 16000000},
                                                                {"kMOD-Q164", timingMode4, 51200},
                                                                {"kMOD-Q159", timingMode5, 40800000},
                                                                {"kMOD-Q155", 0, 0}};
    for (const auto& [module, mode, divisor] : cases)
    {
        tTestBench bench{module};
        tTestTask task(u"mod1/ai0");
        if (mode != 0) task.set(adcTimingMode, mode);
        EXPECT_EQ(timingRecord(task.clock(10, 10)).convertDivisor, divisor) << module;
    }
}

TEST(DeltaSigmaClock, dividesItsTimebaseDownToTheNextRateAbove)
{
    const struct
    {
        const char* module;
        double timebase, asked;
        uint32_t factor, divisor;
    } cases[] = {{"kMOD-Q179", 12.8e6, 50e3, 256, 1},    {"kMOD-Q179", 12.8e6, 25001, 256, 1},
                 {"kMOD-Q179", 12.8e6, 25e3, 256, 2},    {"kMOD-Q179", 12.8e6, 3000, 256, 16},
                 {"kMOD-Q179", 12.8e6, 1000, 256, 31},   {"kMOD-Q174", 13.1072e6, 10e3, 256, 5},
                 {"kMOD-Q170", 13.1072e6, 5e3, 1024, 2}, {"kMOD-Q175", 12.8e6, 10e3, 256, 5},
                 {"kMOD-Q227", 20e6, 300e3, 4, 16}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.module << " at " << c.asked);
        tTestBench bench{c.module};
        tTestTask task(u"mod1/ai0");
        const tTimingEngineRecord record = timingRecord(task.clock(c.asked, 10));
        EXPECT_EQ(std::pair(record.oversampleFactor, record.decimationDivisor), std::pair(c.factor, c.divisor));
        EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), c.timebase / (c.factor * c.divisor));
        EXPECT_EQ(task.get<uint32_t>(onModule, sampleClockTimebaseDivisor), c.factor * c.divisor);
    }
}

TEST(DeltaSigmaClock, waitsForItsConverterToSettleAndForTheDelayThatIsAdded)
{
    // At its highest rate a kMOD-Q179 needs 97 periods of 6.25 ticks. Both wait one period, 7 ticks, less 2.
    tTestBench bench{"kMOD-Q179", "kMOD-Q169"};
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Reads both modules' counts in one go, verifying the task anew, so it can be called again
    // after each change.
    const auto delayCounts = [&] {
        return std::pair(timingRecord(task, 0).totalDelayCount, timingRecord(task, 1).totalDelayCount);
    };
    task.clock(50e3, 10);
    EXPECT_EQ(timingRecord(task).timebaseTicks, 7);
    EXPECT_EQ(timingRecord(task).ratePeriodMilliseconds, 1u) << "rounded up";
    // 97 * 6.25 = 606.25 gives 606 ticks for settling, and 606 + 7 - 2 = 611. The other module has
    // no such time at this rate and keeps 7 - 2 = 5.
    EXPECT_EQ(delayCounts(), std::pair(611u, 5u));
    EXPECT_DOUBLE_EQ(task.get<double>(onModule, moduleDelay), 606 / 80e6);

    // Below the highest rate the settling time is gone, and both modules wait alike: 0.99
    // microseconds are 79.2 ticks, rounded up to 80, and 80 + 5 = 85. A whole millisecond would be
    // 80000 ticks, which the chassis refuses.
    task.clock(25e3, 10).set(onTiming(), addedModuleDelay, 0.99e-6);
    EXPECT_EQ(delayCounts(), std::pair(85u, 85u));
    EXPECT_EQ(task.set(onTiming(), addedModuleDelay, 1e-3).verify().takeCode(), statuses::delayTooLongForChassis);
}

TEST(DeltaSigmaClock, samplesLaterByTheDelayThatIsAdded)
{
    tTestBench bench{"kMOD-Q169"};
    const auto firstSampleAfterPulse = [&](double delay) {
        tTestTask task(u"mod1/ai0");
        task.clock(50e3, 2).set(onTiming(), addedModuleDelay, delay).commit();
        // The signal is a ramp that starts anew at each sync pulse, so a sample's value tells how
        // long after the pulse it was taken. The factor 1e5 turns 5 microseconds into 0.5 and is
        // divided out again after the read.
        nSimulation::setSignal(bench.device("mod1"), "ai0", [&](double seconds) {
            const auto pulse = nSimulation::terminalOf(bench.device("mod1"), "SyncPulse")
                                   .signal()
                                   .countEdges(nSimulation::tEdge::rising, {}, nSimulation::timeOf(seconds), 1000);
            return 1e5 * (seconds - nSimulation::secondsOf(pulse.last));
        });
        return task.read().at(0).at(0) / 1e5;
    };
    // The difference of two runs cancels whatever delay the module has by itself, which leaves the
    // added 5 microseconds.
    EXPECT_NEAR(firstSampleAfterPulse(5e-6) - firstSampleAfterPulse(0), 5e-6, 1e-7);
}

TEST(DeltaSigmaClock, tellsAChannelsDelayInSecondsOrInSamples)
{
    using values::digitalWidthUnits::sampleClockPeriods;
    static constexpr nKVMRXLP100::tDiscreteSampleRateCaps::tEntry frontEnd[] = {{.base = 3e-6}};
    // 50 kHz divides by 1, 25 kHz by an even and 10 kHz by an odd number.
    for (const auto& [rate, timebaseTicks] : {std::pair(50e3, 64), {25e3, 128}, {10e3, 256}})
    {
        tAlteredInputModule module("kMOD-Q179");
        // Sets a known front-end time, 40 samples of filter delay, and a count of timebase ticks
        // for a divisor of 1, an even one and an odd one, in this order.
        module.ai.oversample->modes.items[0].sampleRates = {{50e3, frontEnd, 40, {64, 128, 256}}};
        tTestTask& task = module.task.clock(rate, 10);
        // The three parts add up: at 50 kHz, 3 + 800 + 5 = 808 microseconds, which are 40.4 sample
        // periods. At 10 kHz the divisor is 5, so 256 ticks of the timebase apply.
        const double delay = 3e-6 + 40 / rate + timebaseTicks / 12.8e6;
        EXPECT_DOUBLE_EQ(task.set(aiChannelDelayUnits, seconds).get<double>(aiChannelDelay), delay);
        EXPECT_DOUBLE_EQ(task.set(aiChannelDelayUnits, sampleClockPeriods).get<double>(aiChannelDelay), delay * rate);
    }
}

TEST(ReferenceClock, waitsForASlowerModuleWithinOneSamplePeriod)
{
    // In mode 4 its own delay is 4 ticks, and a sample at 312.5 kHz takes 256. It always waits 4 - 2.
    tTestBench bench{"kMOD-Q227"};
    // What the slowest module takes beyond this one's 4 ticks is waited for, less whole sample
    // periods, and the constant 2 comes on top. So 104 gives 100 + 2. An excess of 3 * 256
    // vanishes, and 7 ticks more than that leave 7 + 2 = 9.
    for (const auto& [slowest, count] :
         {std::pair(4, 2u), std::pair(104, 102u), std::pair(4 + 3 * 256, 2u), std::pair(4 + 3 * 256 + 7, 9u)})
    {
        tTestTask task(u"mod1/ai0");
        task.clock(312.5e3, 10).set(onModule, moduleDelay, slowest / 80e6);
        EXPECT_EQ(timingRecord(task).totalDelayCount, count) << slowest;
    }
}

TEST(ReferenceClock, waitsForItsNeighbourOnlyWhileThatIsSlower)
{
    // In mode 5 its own delay is 1 tick; that of the neighbour is 606 at 50 kHz, and none below.
    tTestBench bench{"kMOD-Q227", "kMOD-Q179"};
    tTestTask task(u"mod1/ai0, mod2/ai0");
    task.set(onChannels(u"mod1/ai0"), adcTimingMode, timingMode5);
    // 606 - 1 + 2 = 607 at 50 kHz. The rate is set twice in a row because the wait must be worked
    // out afresh at each verification and not added to the one before. At 25 kHz the neighbour's
    // delay is gone, and the wait goes with it.
    for (const auto& [rate, count] : {std::pair(50e3, 607u), std::pair(50e3, 607u), std::pair(25e3, 2u)})
        EXPECT_EQ(timingRecord(task.clock(rate, 10)).totalDelayCount, count) << rate;
}

TEST(ReferenceClock, doesNotWaitForTheSlowerModeThatItHasLeft)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    // The mode follows the rate here, from 5 to 4 and back. If the 4 ticks of mode 4 were still
    // taken for the slowest delay in the last step, the count would be 4 - 1 + 2 = 5 instead of 2.
    for (const auto& [rate, ownTicks] : {std::pair(10e6, 1), std::pair(10e3, 4), std::pair(10e6, 1)})
    {
        EXPECT_EQ(timingRecord(task.clock(rate, 10)).totalDelayCount, 2u) << rate;
        EXPECT_DOUBLE_EQ(task.get<double>(onModule, moduleDelay), ownTicks / 80e6) << rate;
    }
}

TEST(ReferenceClock, followsTheChannelsFiltersAndFindsItsWayBackToHigherRates)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0:1");
    task.clock(10e3, 10).set(adcTimingMode, automatic);
    EXPECT_EQ(task.get<int32_t>(adcTimingMode), timingMode4);
    // Mode 4 cannot reach 10 MHz, so this is where a mode and filter setting left over from 10 kHz
    // would hold the rate down. The filter is reported as enabled although the test hasn't set it.
    task.clock(10e6, 10);
    EXPECT_EQ(task.get<double>(sampleClockRate), 10e6);
    EXPECT_EQ(task.get<uint32_t>(aiFilterEnable), 1u);

    // At the same 10 kHz that gave mode 4 before, a filter that is asked for brings mode 5. Two
    // channels with different filter delays are then refused, so the channels of the module have
    // to agree.
    task.clock(10e3, 10).set(aiFilterEnable, 1u).set(aiFilterDelay, 1e6);
    EXPECT_EQ(task.get<int32_t>(adcTimingMode), timingMode5);
    task.set(onChannels(u"mod1/ai1"), aiFilterDelay, 2e6);
    EXPECT_EQ(task.verify().takeCode(), -200106);
    // Switching the filter off frees the choice again, and mode 4 returns. Naming mode 5 while the
    // filter is explicitly off contradicts itself and is refused.
    task.set(aiFilterEnable, 0u).set(aiFilterDelay, 0.0);
    EXPECT_EQ(task.get<int32_t>(adcTimingMode), timingMode4);
    EXPECT_EQ(task.set(adcTimingMode, timingMode5).verify().takeCode(), statuses::conflictingSettings);
}

using tLines = std::vector<std::string>;

// Those that end in a slot or on a module.
tLines moduleConnections(tTestTask& task)
{
    // Routes are made by the commit and undone by unreserve, so the list is taken in between. The
    // task can be used again afterwards.
    task.commit();
    tLines lines = nSimulation::connections();
    std::erase_if(lines, [](const std::string& line) {
        // Looks at the part from the arrow on, because a slot or module that is merely the source
        // must not keep a line in the list.
        const std::string destination = line.substr(line.find("->"));
        return destination.find("/Slot") == line.npos && destination.find("/mod") == line.npos;
    });
    task.unreserve();
    // Doubles as a check that the task takes down its routes, including those that the filter has
    // removed from the result.
    EXPECT_EQ(nSimulation::connections(), tLines());
    return lines;
}

TEST(ModuleRoutes, bringTheClockToTheSlotAsEachKindOfConverterNeedsIt)
{
    const std::pair<const char*, tLines> cases[] = {
        {"kMOD-Q142",
         {"/rack1/ai/SampleClock -> /rack1/Slot2/ActionBitZero", "/rack1/ai/SampleClock -> /rack1/Slot2/Timer",
          "/rack1/80MHzTimebase -> /rack1/Slot2/TimerTimebase", "/rack1/Slot2/Timer -> /rack1/Slot2/Interrupt",
          "/rack1/Slot2/Timer -> /rack1/Slot2/ConvertPulse (2)", "/rack1/Slot2/ConvertPulse -> /mod1/ai/ConvertClock"}},
        {"kMOD-Q155",
         {"/rack1/ai/SampleClock -> /rack1/Slot2/ActionBitZero", "/rack1/ai/SampleClock -> /rack1/Slot2/Timer",
          "/rack1/80MHzTimebase -> /rack1/Slot2/TimerTimebase", "/rack1/Slot2/Timer -> /rack1/Slot2/Interrupt",
          "/rack1/ai/SampleClock -> /rack1/Slot2/ConvertPulse (2)",
          "/rack1/Slot2/ConvertPulse -> /mod1/ai/SampleClock"}},
        {"kMOD-Q179",
         {"/rack1/ai/SampleClock -> /rack1/Slot2/ActionBitZero", "/rack1/ai/SampleClock -> /rack1/Slot2/Timer",
          "/rack1/80MHzTimebase -> /rack1/Slot2/TimerTimebase", "/rack1/Slot2/Timer -> /rack1/Slot2/Interrupt",
          "/rack1/SyncPulse0 -> /rack1/Slot2/ConvertPulse (2)", "/rack1/Slot2/ConvertPulse -> /mod1/SyncPulse",
          "/mod1/ai/SampleClockTimebaseHF -> /rack1/Slot2/ExportOversampleHF (2)"}},
        {"kMOD-Q227",
         {"/rack1/ai/SampleClock -> /rack1/Slot2/ActionBitZero", "/rack1/ai/SampleClock -> /rack1/Slot2/Interrupt",
          "/rack1/SyncPulse0 -> /rack1/Slot2/ConvertPulse (2)", "/rack1/Slot2/ConvertPulse -> /mod1/SyncPulse",
          "/mod1/12.8MHzTimebase -> /rack1/Slot2/ExportOversampleHF (2)"}}};
    for (auto [module, expected] : cases)
    {
        // The expected lines are grouped by meaning above and have to be sorted before they can
        // match the list. The row is copied by the loop for this, since the table is const.
        std::ranges::sort(expected);
        // The module is named mod1 but sits in the second slot, so a route that mixed up the two
        // numbers would show.
        tTestBench bench{"", module};
        tTestTask task(u"mod1/ai0");
        EXPECT_EQ(moduleConnections(task.clock(10e3, 10)), expected) << module;
    }
}

TEST(ModuleRoutes, countSlotsWithinTheirSegment)
{
    tTestBench bench{"kMOD-Q135", "", "", "", "", "", "", "", "", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    // The slot number starts again in the second segment, so the terminal has to name the segment
    // too. Counting to exactly 1 also catches a route that is made twice.
    EXPECT_EQ(std::ranges::count(moduleConnections(task.clock(10e3, 10)),
                                 "/rack1/Segment2/Slot2/Timer -> /rack1/Segment2/Slot2/Interrupt"),
              1);
}

tLines timebaseConnections(tTestTask& task)
{
    // Narrows the module connections down to those that carry an oversampling timebase, which
    // leaves out the timer, interrupt and sync pulse routes.
    tLines lines = moduleConnections(task);
    std::erase_if(lines, [](const std::string& line) {
        return line.find("Oversample") == line.npos && line.find("HF") == line.npos;
    });
    return lines;
}

TEST(ModuleRoutes, shareOneModulesTimebaseAndFollowWhenTheMasterChanges)
{
    tTestBench bench{"kMOD-Q179", "kMOD-Q169"};
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // The first module is the master. Its fast timebase goes to both slots, its own included, and
    // the other slot passes it on to the second module, while the master needs no line back to
    // itself.
    EXPECT_EQ(timebaseConnections(task.clock(10e3, 10)),
              (std::vector<std::string>{"/mod1/ai/SampleClockTimebaseHF -> /rack1/Slot1/ExportOversampleHF (2)",
                                        "/mod1/ai/SampleClockTimebaseHF -> /rack1/Slot2/ExportOversampleHF (2)",
                                        "/rack1/Slot2/ExportOversample -> /mod2/ai/SampleClockTimebase"}));

    // The same task is used again with the second module as the master. The lists mirror each
    // other, and a route left from the first commit would show up here as an extra line.
    task.set(onTiming(), sampleClockTimebaseSource, tCaseInsensitiveWString(u"/mod2/ai/SampleClockTimebase"));
    EXPECT_EQ(timebaseConnections(task),
              (std::vector<std::string>{"/mod2/ai/SampleClockTimebaseHF -> /rack1/Slot1/ExportOversampleHF (2)",
                                        "/mod2/ai/SampleClockTimebaseHF -> /rack1/Slot2/ExportOversampleHF (2)",
                                        "/rack1/Slot1/ExportOversample -> /mod1/ai/SampleClockTimebase"}));
}

TEST(ModuleRoutes, takeAControllersTimebaseDirectly)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q179"};
    tTestTask task(u"mod1/ai0");
    // The timebase comes from the chassis itself, so neither slot export appears and one line is
    // the whole list.
    EXPECT_EQ(timebaseConnections(task.clock(10e3, 10)),
              (std::vector<std::string>{"/rack1/12.8MHzTimebase -> /mod1/ai/SampleClockTimebaseHF"}));
}

TEST(ModuleTimebase, refusesASourceOrAnExportThatCannotCarryIt)
{
    tTestBench bench{"kMOD-Q179", "kMOD-Q123"};
    // Rows with the same code are told apart by the line that the status reports. The fourth row
    // is the one that passes: it has the source and rate of the third, but exports to port1line3
    // instead of PFI1. The last row has that same export refused because the module is its own
    // source.
    const std::tuple<const char16_t*, double, const char16_t*, int32_t, uint32_t> cases[] = {
        {u"/rack2/PFI0", 12.8e6, nullptr, statuses::valueOutOfRange, 560},
        {u"/rack1/PFI0", 5e6, nullptr, statuses::valueOutOfRange, 600},
        {u"/rack1/PFI0", 12.8e6, u"/rack1/PFI1", statuses::attributeNotSupported, 662},
        {u"/rack1/PFI0", 12.8e6, u"/rack1/port1line3", 0, 0},
        {u"/mod1/ai/SampleClockTimebase", 12.8e6, u"/rack1/port1line3", statuses::attributeNotSupported, 398}};
    for (const auto& [source, rate, exported, code, line] : cases)
    {
        tTestTask task(u"mod1/ai0");
        task.clock(10e3, 10)
            .set(onTiming(), sampleClockTimebaseSource, tCaseInsensitiveWString(source))
            .set(onTiming(), sampleClockTimebaseRate, rate);
        // A null export leaves the attribute unset, which is not the same as setting an empty
        // list.
        if (exported)
            task.set(onModule, sampleClockTimebaseExportTerminals, tVector<tCaseInsensitiveWString>{exported});
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(std::pair(status.code(), status.line()), std::pair(code, line)) << status.path();
    }
}

}
