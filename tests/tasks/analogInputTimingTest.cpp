// The four kinds of timing of an analog-input task, and what the simulated hardware does when it is set up wrongly.
#include "analogSignals.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/iTimingExpert.h"
#include "numbers/controls.h"
#include "sim/terminals.h"

#include <cmath>
#include <regex>

using namespace nSimulation;
using namespace std::chrono_literals;

namespace
{

// Each millisecond is 100 codes of a kMOD-Q155 or its like, so a sample tells when it was taken.
constexpr double voltsPerMillisecond = 100 * 20.0 / 65536;

// timesOf() undoes this slope. 10 V is reached after 10 / 0.0305 = 327 ms, so the samples of a
// test should be taken before that.
struct tClockBench : tTestBench
{
    explicit tClockBench(const char* chassis = "kMOD-Q123", const char* module = "kMOD-Q155")
        : tTestBench{chassis, module}
    {
        setSignal(device("mod1"), "ai0", [](double seconds) { return seconds * 1000 * voltsPerMillisecond; });
    }
};

using tMilliseconds = std::vector<long>;

tMilliseconds timesOf(const tSamples& samples)
{
    tMilliseconds times;
    for (const double volts : samples.at(0)) times.push_back(std::lround(volts / voltsPerMillisecond));
    return times;
}

}

TEST(AnalogInputTiming, aFiniteTaskEndsAfterItsSamplesAndKeepsThemUntilTheyAreRead)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
    {
        tClockBench bench(chassis);
        tTestTask task(u"mod1/ai0");
        EXPECT_EQ(timesOf(task.clock(500, 5).read(2)), (tMilliseconds{0, 2}));
        // All five samples are taken by now, at 0, 2, 4, 6 and 8 ms. Setting the signal to 0 shows
        // that the last three come from the buffer, and asking for four makes the read give the
        // three it has together with sampleMissing.
        bench.clock.advance(100ms);
        setSignal(bench.device("mod1"), "ai0", constant(0));
        EXPECT_EQ(timesOf(task.read(4)), (tMilliseconds{4, 6, 8}));
        EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
    }
}

TEST(AnalogInputTiming, aContinuousTaskGoesOnBeyondItsBufferAndTellsOfSamplesThatItMayNotOverwrite)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
    {
        tClockBench bench(chassis);
        tTestTask task(u"mod1/ai0");
        task.clock(1000)
            .set(attributes::inputBufferSize, 40)
            .set(attributes::overwriteMode, values::overwriteMode::doNotOverwrite);
        // Eight reads of 25 samples fill the buffer of 40 five times over, and since 40 isn't a
        // multiple of 25, reads also run across its end.
        for (long first = 0; first < 200; first += 25) EXPECT_EQ(timesOf(task.read(25)).at(24), first + 24);

        EXPECT_EQ(timesOf(task.read(5, 0.002)), (tMilliseconds{200, 201}));
        EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
        // At 1000 samples per second 41 ms bring one more than the buffer holds, and with
        // doNotOverwrite that leads to an overflow, which is still reported on unreserving.
        bench.clock.advance(41ms);
        task.read();
        EXPECT_EQ(task.unreserve().takeCode(), statuses::inputOverflow);
        withDroppedStatus([&](tStatus2& dropped) { task.task.unreserve(dropped); });

        tTestTask overwriting(u"mod1/ai0");
        overwriting.clock(1000)
            .set(attributes::inputBufferSize, 40)
            .set(attributes::overwriteMode, values::overwriteMode::overwrite)
            .start();
        const auto begun = now() / 1ms;
        bench.clock.advance(100ms);
        // After 100 ms the oldest sample still in the buffer of 40 is the one from about 100 - 40
        // = 60 ms after the start.
        EXPECT_NEAR(static_cast<double>(timesOf(overwriting.read()).at(0) - begun), 60, 2);
    }
}

TEST(AnalogInputTiming, aSinglePointTaskGivesTheLatestSampleOrWaitsForTheNext)
{
    tClockBench bench("kFPX-Q108");
    tTestTask task(u"mod1/ai0");
    task.clock(100).set(attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
    EXPECT_EQ(timesOf(task.read()), (tMilliseconds{0}));
    EXPECT_EQ(timesOf(task.read()), (tMilliseconds{10}));
    // The clock is at 10 ms after the second read, so it now goes to 45 ms. The sample of 40 ms is
    // the latest, those of 20 and 30 ms are passed over, and the wait below ends with the next
    // tick at 50 ms.
    bench.clock.advance(35ms);
    EXPECT_EQ(timesOf(task.read()), (tMilliseconds{40}));

    auto* timing = task.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(task.status);
    ASSERT_TRUE(timing);
    bool isLate = false;
    timing->waitForNextSampleClock(1, isLate, task.status);
    EXPECT_EQ(now() / 1ms, 50);
}

TEST(AnalogInputTiming, aTaskOnDemandSamplesWhenItIsRead)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
        for (const char* module : {"kMOD-Q155", "kMOD-Q145", "kMOD-Q149"})
        {
            tClockBench bench(chassis, module);
            tTestTask task(u"mod1/ai0");
            // Starting takes no sample yet: otherwise the first read would give 0 instead of 7.
            task.start();
            bench.clock.advance(7ms);
            EXPECT_EQ(timesOf(task.read()), (tMilliseconds{7}));
            bench.clock.advance(20ms);
            EXPECT_EQ(timesOf(task.read()), (tMilliseconds{27}));
        }
}

TEST(AnalogInputTiming, aSampleClockFromOutsideIsFollowedOnTheEdgeThatWasChosen)
{
    for (const auto& [edge, times] :
         {std::pair(values::edge::rising, tMilliseconds{3, 10, 30}), {values::edge::falling, {5, 14, 31}}})
    {
        tClockBench bench;
        // The edges alternate, beginning with a rising one at 3 ms. They alone decide when samples
        // are taken; the rate of 1000 given below doesn't show in the times.
        terminalOf(bench.device("rack1"), "PFI0").apply(edgesAt({3ms, 5ms, 10ms, 14ms, 30ms, 31ms}));
        tTestTask task(u"mod1/ai0");
        task.clock(1000, 3)
            .set(attributes::sampleClockSource, tCaseInsensitiveWString(u"PFI0"))
            .set(attributes::sampleClockActiveEdge, edge);
        EXPECT_EQ(timesOf(task.read(3)), times);
    }
}

TEST(SimulatedInput, getsNoTicksFromAClockThatItsChassisLacks)
{
    // One chassis delivers both samples from this timebase. The other reports sampleMissing from
    // the read, not an error from setting up.
    for (const auto& [chassis, outcome] : {std::pair("kMOD-Q123", statuses::sampleMissing), {"kFPX-Q108", 0}})
    {
        tClockBench bench(chassis);
        tTestTask task(u"mod1/ai0");
        task.clock(1000, 2)
            .set(attributes::sampleClockTimebaseSource, u"12.8MHzTimebase")
            .set(attributes::sampleClockTimebaseRate, 12.8e6)
            .read(2, 1);
        EXPECT_EQ(task.takeCode(), outcome) << chassis;
    }
}

// A refusal with code 0 lets a request succeed without its effect.
TEST(SimulatedInput, deliversNothingWithoutAnyOneOfTheRoutesOfItsClocks)
{
    const std::pair<const char*, std::set<std::string>> cases[] = {
        {"kMOD-Q142", {"ai/SampleClockTimebase", "Slot1/TimerTimebase", "Slot1/ConvertPulse", "mod1/ai/ConvertClock"}},
        {"kMOD-Q155", {"ai/SampleClockTimebase", "Slot1/TimerTimebase", "Slot1/ConvertPulse", "mod1/ai/SampleClock"}},
        {"kMOD-Q179", {"Slot1/ConvertPulse", "mod1/SyncPulse"}}};
    for (auto [module, expected] : cases)
    {
        expected.insert({"ai/StartTrigger", "ai/SampleClock", "Slot1/Timer", "Slot1/Interrupt"});
        std::set<std::string> needed;
        // Each round leaves out the next route, the n-th, on a new bench. Once the refusal is
        // still pending after the run, the task asks for fewer than n routes and the search is
        // over.
        for (uint32_t n = 1;; ++n)
        {
            tClockBench bench("kMOD-Q123", module);
            tTestTask task(u"mod1/ai0");
            bench.refuse(tRequest::route, n, 0);
            task.clock(2000, 2).read(2, 1);
            // This has to be asked before clearScripts(), which would drop a pending refusal.
            const bool wasLeftOut = !bench.isRefusalPending();
            bench.clearScripts();
            if (!wasLeftOut) break;
            // The log starts with the bench but the count with refuse(), so entry n - 1 is the
            // refused route only as long as nothing is routed before refuse().
            const std::string route = bench.log(tRequest::route).at(n - 1).name;
            // Just those routes count whose lack costs samples. Of the logged name the destination
            // remains: a route that ends in -> /rack1/ai/SampleClock becomes ai/SampleClock.
            if (task.takeCode() == statuses::sampleMissing)
                needed.insert(std::regex_replace(route, std::regex(".* -> /(rack1/)?| \\(2\\)"), ""));
        }
        EXPECT_EQ(needed, expected) << module;
    }
}

TEST(SimulatedInput, deliversNothingWhenARecordWasNotCommittedOrStarted)
{
    using namespace controls::supervisor;
    const std::string block = "nKVMRX100::tKMODCartridge";
    const std::string subsystem = "nKVMRX100::tTalsaAISubsystemSupervisor";
    const std::string stream = "nKVUKPRL100::tDMAInputStreamSupervisor";
    const std::pair<std::string, uint32_t> steps[] = {{block + "MiscSupervisor", commit},
                                                      {block + "ProcessorSupervisor", commit},
                                                      {block + "SPISupervisor", commit},
                                                      {block + "FIFOSupervisor", commit},
                                                      {block + "FIFOSupervisor", prepareStart},
                                                      {subsystem, commit},
                                                      {subsystem, prepareStart},
                                                      {subsystem, start},
                                                      {stream, commit},
                                                      {stream, start}};
    for (const auto& [primitive, code] : steps)
    {
        tClockBench bench("kMOD-Q123", "kMOD-Q142");
        // An empty standing answer takes the place of the real work, so the step reports success
        // and changes nothing.
        bench.answer(primitive, code, {});
        tTestTask task(u"mod1/ai0");
        // One channel without a single sample, not an empty list.
        EXPECT_EQ(task.clock(2000, 2).read(2, 1), tSamples(1)) << primitive << " " << code;
        EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
    }
}
