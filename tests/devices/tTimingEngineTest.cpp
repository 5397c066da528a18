// Engines and terminals by themselves, wired by hand: what no single task shows.
#include "engines/tScanReader.h"

#include "fixtures/simulation.h"

using namespace nSimulation;
using namespace std::chrono_literals;

namespace
{

struct TimingEngine : testing::Test
{
    // A tick of this timebase lasts a microsecond, so divisors, delays and the expected times
    // below share one unit.
    TimingEngine() { terminalOf(chassis, "1MHz").apply(squareWave(1e6)); }

    void route(const std::string& source, const std::string& destination, bool inverts = false)
    {
        routes.push_back(terminalOf(chassis, destination).connect(terminalOf(chassis, source), inverts));
    }
    void routeClock(const std::string& engine, const std::string& startTrigger = "Software")
    {
        route("1MHz", engine + "/SampleClockTimebase");
        route(engine + "/SampleClockTimebase", engine + "/SampleClock");
        route(startTrigger, engine + "/StartTrigger");
    }

    // In whole microseconds, within the first second.
    std::vector<int64_t> edgesOn(const std::string& terminal, tTime from = {})
    {
        // Each search starts just past the last edge, or it would find the same one for ever.
        std::vector<int64_t> times;
        while (const auto edge = terminalOf(chassis, terminal).signal().nextEdge(tEdge::rising, from, 1s))
        {
            times.push_back(*edge / 1us);
            from = *edge + instant;
        }
        return times;
    }

    // Members are destroyed in reverse order, so the routes go before the simulation that owns the
    // device.
    tTestSimulation simulation;
    tDevice& chassis = simulation.addDevice({.name = "rack"});
    std::vector<tTerminalHold> routes;
};

using tTimes = std::vector<int64_t>;

}

// The edges alternate, so PFI0 rises at 10, 30 and 50. At 35 the inverted route takes over, which
// rises where PFI0 falls, at 40 and 60, while 10 and 30 remain from the first route. In the
// circle, A would have to be the opposite of itself.
TEST_F(TimingEngine, aTerminalRemembersWhatRoutesBroughtItAndCirclesCarryNothing)
{
    terminalOf(chassis, "PFI0").apply(edgesAt({10us, 20us, 30us, 40us, 50us, 60us}));
    route("pfi0", "Line");
    simulation.clock.advance(35us);
    routes.clear();
    route("PFI0", "Line", true);
    EXPECT_EQ(edgesOn("LineHF"), (tTimes{10, 30, 40, 60}));

    route("A", "B");
    route("B", "A", true);
    EXPECT_EQ(edgesOn("A"), tTimes());
    EXPECT_FALSE(terminalOf(chassis, "A").isFedBy(terminalOf(chassis, "PFI0")));
}

// The period is about 76.294 ns. Adding up periods rounded to 76 ns would put the last edge some
// 1000 seconds early. Counting starts just after 0, so the edge at 0 is left out and the one at 72
// hours is included.
TEST_F(TimingEngine, aClockKeepsItsRateOverDays)
{
    const tEdges edges = squareWave(13.1072e6L)->countEdges(tEdge::rising, instant, 72h, countless);
    EXPECT_EQ(edges.count, 13'107'200ull * 72 * 3600);
    EXPECT_EQ(edges.last, 72h);
}

// The first tick comes 7 after the trigger at 500. The pause lasts from 650 to 950 and keeps the
// count: 43 ticks after 607 and 57 after 950 make the 100 that lead to 1007.
TEST_F(TimingEngine, ticksFromItsTriggerWhileItIsNotPausedUntilItHasCounted)
{
    terminalOf(chassis, "PFI0").apply(edgesAt({500us}));
    terminalOf(chassis, "PFI1").apply(edgesAt({650us, 950us}));
    routeClock("ai", "PFI0");
    route("PFI1", "ai/PauseTrigger", true);
    tTimingEngine engine(chassis, "ai");
    engine.start({.divisor = 100, .delayTicks = 7, .ticks = 4});
    EXPECT_EQ(edgesOn("ai/StartTrigger"), (tTimes{500}));
    EXPECT_EQ(edgesOn("ai/SampleClock"), (tTimes{507, 607, 1007, 1107}));
}

// The master triggers at 1000 and is destroyed at 1070. The waiting engine must still find that
// trigger afterwards, and its second tick at 1100 is yet to come.
TEST_F(TimingEngine, isStartedByAnotherThatComesLaterAndHasGoneWhenItIsAsked)
{
    routeClock("te0", "ai/StartTrigger");
    tTimingEngine waiting(chassis, "te0");
    waiting.start({.divisor = 100, .ticks = 2});
    EXPECT_EQ(edgesOn("te0/SampleClock"), tTimes());

    simulation.clock.advance(1ms);
    routeClock("ai");
    {
        tTimingEngine master(chassis, "ai");
        master.start({.divisor = 30});
        simulation.clock.advance(70us);
    }
    EXPECT_EQ(edgesOn("te0/SampleClock"), (tTimes{1000, 1100}));
}

TEST_F(TimingEngine, aReaderThatFallsBehindLosesTheOldestScansOrIsTold)
{
    routeClock("ai");
    tTimingEngine engine(chassis, "ai");
    const auto run = engine.start({.divisor = 1000});
    // Scans are a millisecond apart from 0 on, so each one's byte is also its position in the
    // stream.
    const auto milliseconds = [](tTime time, std::span<uint8_t> scan) { scan[0] = static_cast<uint8_t>(time / 1ms); };
    tScanReader overwriting, strict;
    overwriting.follow(run, milliseconds, {.scanBytes = 1, .capacity = 4});
    strict.follow(run, milliseconds,
                  {.scanBytes = 1, .capacity = 4, .overwrites = false, .overflowError = scriptedRefusal});

    // Scans 0 to 3 just fill the capacity of 4. By 9.5 ms there are ten, of which the overwriting
    // reader keeps 6 to 9, and its read waits until 10.5 ms for scan 10.
    simulation.clock.advance(3500us);
    EXPECT_FALSE(strict.hasOverflowed());
    simulation.clock.advance(6ms);
    tStatus2 status;
    tBytes scans(6);
    EXPECT_EQ(overwriting.read(6, 1, scans, nullptr, status), 5u) << "one more comes within the timeout";
    EXPECT_EQ(scans, (tBytes{6, 7, 8, 9, 10, 0}));
    EXPECT_EQ(now(), 10500us);
    EXPECT_EQ(strict.read(6, 1, scans, nullptr, status), 0u);
    EXPECT_EQ(status.code(), scriptedRefusal);

    // Another stream of the task may have failed, so that the same scans are wanted again.
    status.clear();
    // This goes back to scan 8, which is still among the last four. From then on the reader holds
    // more than its capacity: by 16.5 ms, scans 8 to 16.
    EXPECT_EQ(overwriting.beginRead(8, status), 8u);
    simulation.clock.advance(6ms);
    EXPECT_EQ(overwriting.read(6, 0, scans, nullptr, status), 6u) << "nothing gets lost once a read has begun";
    EXPECT_EQ(scans, (tBytes{8, 9, 10, 11, 12, 13}));
}
