/*
 * Checks how the chassis makes the sample clock of an analog input task: which timebase it
 * divides, what it refuses, how delays become ticks, and when channels are converted and fetched.
 * The tests set timing attributes, through setClocked or the task's own clock, and then read back
 * either attributes or the engine's record. engineOf verifies the task first, so the record
 * follows the attributes as they stand at that call. Tests of routes commit or start the task
 * before they look for connections. Tables of cases build a new bench and task for each row, so no
 * setting carries over.
 */
#include "fixtures/taskSettings.h"
#include "fixtures/traces.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvrte2u/tRoutingSettings.h"
#include "sim/routing.h"

namespace id = attributes;

namespace
{

// Its one converter takes 2 microseconds for each channel.
constexpr char multiplexed[] = "kMOD-Q142";

// Sets the timing type but no rate, unlike a call of clock, so the default of 1000 Hz shows
// wherever the settings name none.
tTestTask& setClocked(tTestTask& task, const tSettings& settings)
{
    return setAll(task.set(id::sampleTimingType, values::sampleTimingType::sampleClock), settings);
}

const nKVMRX100::tTimingEngineRecord& engineOf(tTestTask& task)
{
    return task.verify().records<nKVMRX100::tTalsaAISubsystemSettings>().at(0)->subsystem.timing.engine;
}

TEST(ChassisSampleClock, isDividedFromTheFastestTimebaseThatReachesIt)
{
    struct tCase
    {
        tSettings settings;
        std::string timebase;
        double timebaseRate;
        uint32_t divisor;
    };
    // A slower timebase is taken when the divisor would not fit into 32 bits. 0.01 Hz needs 8e9 at
    // 80 MHz, which is too much, but 2e9 at 20 MHz. At 1e-6 Hz even 100 kHz would need 1e11, so
    // the divisor stops at its largest value and the clock runs faster than asked.
    const tCase cases[] = {
        {{}, "80MHzTimebase", 80e6, 80000},
        {{{id::sampleClockRate, 30e3}}, "80MHzTimebase", 80e6, 2666},
        {{{id::sampleClockRate, 0.01}}, "20MHzTimebase", 20e6, 2000000000},
        {{{id::sampleClockRate, 0.001}}, "100kHzTimebase", 100e3, 100000000},
        {{{id::sampleClockRate, 1e-6}}, "100kHzTimebase", 100e3, 0xFFFFFFFF},
        {{{id::sampleClockTimebaseDivisor, 4001}}, "80MHzTimebase", 80e6, 4001},
        {{{id::sampleClockTimebaseRate, 20e6}}, "20MHzTimebase", 20e6, 20000},
        {{{id::sampleClockTimebaseSource, u"100khztimebase"}}, "100kHzTimebase", 100e3, 100},
        {{{id::sampleClockTimebaseSource, u"OnboardClock"}}, "80MHzTimebase", 80e6, 80000},
        {{{id::sampleClockTimebaseSource, u"PFI0"}, {id::sampleClockTimebaseRate, 1e6}}, "PFI0", 1e6, 1000},
    };
    for (const tCase& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{multiplexed};
        tTestTask task(u"mod1/ai0");
        // This verifies the task, and the attributes read below are those that the verification
        // has settled. The rate is the one that the divisor gives: 30 kHz becomes 80e6 / 2666,
        // about 30007.5 Hz.
        EXPECT_EQ(engineOf(setClocked(task, c.settings)).sampleClockDivisor, c.divisor);
        EXPECT_EQ(task.get<std::string>(id::sampleClockTimebaseSource), "/rack1/" + c.timebase);
        EXPECT_EQ(task.get<double>(id::sampleClockTimebaseRate), c.timebaseRate);
        EXPECT_DOUBLE_EQ(task.get<double>(id::sampleClockRate), c.timebaseRate / c.divisor);
    }
}

TEST(ChassisSampleClock, whatCannotBeDividedIsRefusedWithItsSettings)
{
    struct tCase
    {
        tSettings settings;
        int32_t code;
        std::string description;
    };
    const auto external = tSetting{id::sampleClockSource, u"PFI1"};
    const auto externalTimebase = tSetting{id::sampleClockTimebaseSource, u"PFI0"};
    const auto divisor = [](int value) { return tSetting{id::sampleClockTimebaseDivisor, value}; };
    // Two channels at 2 microseconds each need 4, hence the limits of 250 kHz and, at 80 MHz, of
    // 320 ticks. A timebase of 100 kHz cannot give 200 kHz. With an external clock there is
    // nothing to divide or delay, and an external timebase without a rate leaves the rate unknown.
    // The shortest delay, 25 ns, is 2 ticks.
    const tCase cases[] = {
        {{{id::sampleClockRate, 400e3}}, -200332, "166:attribute 4932 | 36:400000 | 83:400000 | newline | 115:250000"},
        {{divisor(100)}, -200332, "166:attribute 6379 | 83:100 | newline | 116:320"},
        {{{id::sampleClockRate, 200e3}, {id::sampleClockTimebaseRate, 100e3}},
         -200332,
         "166:attribute 4932 | 83:200000 | newline | 115:100000"},
        {{{id::sampleClockTimebaseRate, 1e6}},
         -200308,
         "166:attribute 4872 | 83:\"80MHzTimebase\" | newline | 166:attribute 4867 | 83:1e+06"},
        {{{id::sampleClockTimebaseRate, 80e6}, {id::sampleClockTimebaseSource, u"20MHzTimebase"}},
         -200308,
         "166:attribute 4872"},
        {{externalTimebase},
         -200132,
         "166:attribute 4872 | 83:\"/rack1/PFI0\" | newline | 166:attribute 4867 | 83:\"-\""},
        {{externalTimebase, divisor(10), {id::startDelayUnits, 10364}, {id::startDelay, 0.1}},
         -200149,
         "166:attribute 4872"},
        {{external, divisor(10)}, -201100, "166:attribute 6379 | 83:10 | newline | 166:attribute 6226 | 83:\"PFI1\""},
        {{external, {id::startDelay, 8}}, -200436, "166:attribute 6230 | 83:8 | newline | 166:attribute 6226"},
        {{{id::startDelayUnits, 10364}, {id::startDelay, 1e-8}},
         -200336,
         "166:attribute 6230 | 83:1e-08 | newline | 116:2.5e-08"},
        {{{id::startDelay, 5e9}}, -200337, "166:attribute 6230 | 83:5e+09 | newline | 115:4.29497e+09"},
    };
    for (const tCase& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{multiplexed};
        tTestTask task(u"mod1/ai0:1");
        const tStatus2 status = setClocked(task, c.settings).verify().takeStatus();
        EXPECT_EQ(status.code(), c.code);
        // The rows give just the beginning of the description, so text after it doesn't matter.
        EXPECT_TRUE(descriptionText(status).starts_with(c.description)) << descriptionText(status);
    }
}

TEST(ChassisSampleClock, theDelayReachesTheEngineInTicksWhateverItsUnit)
{
    using namespace values::digitalWidthUnits;
    // Three ways to say the same: 250 microseconds are 20000 ticks of 80 MHz and 2.5 periods of 10
    // kHz. Without a delay set, the engine gets 4 ticks.
    for (const auto& [unit, delay] : {std::pair(timebaseTicks, 20000.0), {seconds, 250e-6}, {sampleClockPeriods, 2.5}})
    {
        tTestBench bench{multiplexed};
        tTestTask task(u"mod1/ai0");
        task.clock(10e3, 10);
        EXPECT_EQ(engineOf(task).sampleClockDelayTicks, 4u);
        task.set(id::startDelayUnits, unit).set(id::startDelay, delay);
        EXPECT_EQ(engineOf(task).sampleClockDelayTicks, 20000u) << unit;
        EXPECT_DOUBLE_EQ(task.get<double>(id::startDelay), delay);
    }
}

TEST(ChassisSampleClock, convertersGetUpToTenMicrosecondsOfTheTimeThatAScanLeaves)
{
    // A conversion takes its 2 microseconds and up to 10 more, if four of them still fit into the
    // sample period. At 1 kHz there is room for the full 12; at 50 kHz 20 / 4 leaves 5, and at 125
    // kHz just the 2 that it needs.
    for (const auto& [rate, secondsPerConversion] : {std::pair(1e3, 12e-6), {50e3, 5e-6}, {125e3, 2e-6}})
    {
        tTestBench bench{multiplexed};
        tTestTask task(u"mod1/ai0:3");
        const double period = 1 / task.clock(rate, 10).get<double>(onTiming(u"mod1"), id::convertRate);
        EXPECT_NEAR(period, secondsPerConversion, 50e-9) << rate;
        // The conversions must never outlast the sample period; the tiny factor allows for
        // floating-point rounding alone.
        EXPECT_LE(4 * period, 1 / rate * (1 + 1e-9));
    }
}

TEST(ChassisSampleClock, tellsTheEngineWhenToFetchTheFirstChannelAndTheOthers)
{
    for (const auto& [channels, microseconds] : {std::pair(u"mod1/ai0", 0u), {u"mod1/ai0:1", 2u}})
    {
        tTestBench bench{"kMOD-Q155"};
        tTestTask task(channels);
        const auto engine = engineOf(
            setAll(task.clock(1e3, 10), {{id::firstConversionTime, 20e-6}, {id::channelConversionRate, 400e3}}));
        // In ticks of 80 MHz, and the chassis adds 75 ns of its own.
        EXPECT_EQ(engine.convertDelayTicks, 1606u);
        EXPECT_EQ(engine.convertDivisor, 200u);
        EXPECT_EQ(engine.channelPeriodMicroseconds, microseconds);
    }
}

TEST(ChassisSampleClock, itsPulseMarksTheStartOfAScan)
{
    tTestBench bench{multiplexed};
    tTestTask task(u"mod1/ai0");
    task.clock(1e3, 10).set(id::requestedTimingEngine, 1).commit();
    EXPECT_TRUE(isConnected("/rack1/te1/SampleStart -> /rack1/te1/SamplePulse"));
}

TEST(ChassisSampleClock, channelsAreFetchedInTheOrderInWhichTheirModulesHaveConvertedThem)
{
    tTestBench bench{multiplexed, "kMOD-Q155"};
    tTestTask task(u"mod1/ai0:3, mod2/ai0:3");
    task.clock(1e3, 10).verify();
    std::vector<std::pair<double, double>> convertedAndFetched;
    for (const char16_t* channel :
         {u"mod1/ai0", u"mod1/ai1", u"mod1/ai2", u"mod1/ai3", u"mod2/ai0", u"mod2/ai1", u"mod2/ai2", u"mod2/ai3"})
    {
        // Reads the attribute itself, because both of its values are needed: the desired one, when
        // the module has converted the channel, and the current one, when it is fetched.
        const auto* offset =
            castTo<nKVEXL200::tAttribute<double>>(task.attribute(onChannels(channel), id::aiChannelOffset));
        ASSERT_NE(offset, nullptr);
        convertedAndFetched.emplace_back(offset->userDesiredValue, offset->currentValue);
    }
    // Pairs sort by conversion time first and by fetch time where that is equal. After this the
    // fetch times must rise by one period from channel to channel, across both modules.
    std::ranges::sort(convertedAndFetched);
    const double period = 1 / task.get<double>(id::channelConversionRate);
    for (size_t i = 1; i < convertedAndFetched.size(); ++i)
        EXPECT_NEAR(convertedAndFetched[i].second - convertedAndFetched[i - 1].second, period, 1e-12)
            << testing::PrintToString(convertedAndFetched);
}

TEST(ChassisSampleClock, aSourceThatIsNoTerminalCanBeReplaced)
{
    tTestBench bench{"kMOD-Q135", multiplexed};
    tTestTask task(u"mod1/ai0");
    // Taking the code also takes the error out of the task, so that the same task can go on with a
    // valid source and read.
    EXPECT_LT(task.clock(1e3, 10).set(id::sampleClockSource, u"/nowhere").verify().takeCode(), 0);
    EXPECT_EQ(task.set(id::sampleClockSource, u"OnboardClock").read(10).at(0).size(), 10u);
}

TEST(ChassisSampleClock, anExternalClockKeepsTheRateThatItIsToldAndNeedsNoRouteBackToItself)
{
    tTestBench bench{multiplexed};
    tTestTask task(u"mod1/ai0");
    setClocked(task, {{id::sampleClockSource, u"PFI1"},
                      {id::sampleClockActiveEdge, values::edge::falling},
                      {id::requestedTimingEngine, 0}});
    // The rate of an external clock is unknown until it is told, and then kept exactly. A divided
    // clock would have made about 30007.5 of the 30 kHz.
    EXPECT_EQ(task.get<double>(id::sampleClockRate), 0);
    EXPECT_EQ(task.set(id::sampleClockRate, 30e3).get<double>(id::sampleClockRate), 30e3);

    // The first export names the clock's own source in other letters. It has to be recognised
    // regardless of case, and no route is made for it, while PFI0 gets one.
    task.set(id::sampleClockExportTerminals, tVector<tCaseInsensitiveWString>{u"/rack1/pfi1", u"PFI0"}).start();
    EXPECT_TRUE(isConnected("/rack1/PFI1 -> /rack1/te0/SampleClock (2)"));
    EXPECT_TRUE(isConnected("/rack1/80MHzTimebase -> /rack1/te0/SampleClockTimebase"));
    EXPECT_TRUE(isConnected("/rack1/te0/SampleClock -> /rack1/PFI0"));
    EXPECT_TRUE(isNotConnected("/rack1/te0/SampleClock -> /rack1/pfi1"));
}

}
