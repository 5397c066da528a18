/*
 * Runs the stopwatch behind timeouts on a simulated clock, so time passes only when a test
 * advances it or the code sleeps. The constructor starts the stopwatch unless the status already
 * holds an error. Elapsed and remaining time are counted in whole steps of the clock, and the
 * timeout is lengthened so that a coarse clock does not end it early. Waiting sleeps for the
 * remainder and refuses when it could not end.
 */
#include "kvkiwano/tTimerTimeout.h"

#include "fixtures/simulation.h"
#include "numbers/statuses.h"

using namespace nKVKIWANO_1_0;
using namespace std::chrono_literals;

namespace
{

TEST(TimerUnits, convertThroughEveryUnitBetween)
{
    using namespace timerUnit;
    const struct
    {
        uint64_t value;
        uint32_t from, to;
        uint64_t expected;
    } cases[] = {
        {1999, milliseconds, seconds, 1},
        {2, minutes, seconds, 120},
        {7, microseconds, microseconds, 7},
        {2, hours, picoseconds, 7'200'000'000'000'000},
        {7'199'999'999'999'999, picoseconds, hours, 1},
    };
    for (const auto& c : cases) EXPECT_EQ(convertTimeUnit(c.value, c.from, c.to), c.expected) << c.value;
}

struct Stopwatch : testing::Test
{
    tTestSimulation simulation;
    // The reference is bound to the simulation, which must therefore be declared before it.
    nSimulation::tSimulatedClock& clock = simulation.clock;
    tStatus2 status;
};

TEST_F(Stopwatch, lengthensTheTimeoutByStepsOfTheClock)
{
    const struct
    {
        iClock::tResolution step;
        uint64_t milliseconds;
        uint64_t inUnitOfStep;
    } cases[] = {
        {{1, timerUnit::nanoseconds}, 100, 100'000'001},
        {{1, timerUnit::milliseconds}, 100, 101},
        {{15, timerUnit::milliseconds}, 0, 15},
        {{2, timerUnit::seconds}, 4900, 8},
        {{2, timerUnit::seconds}, 5900, 7},
        {{15, timerUnit::milliseconds}, UINT64_MAX - 3, UINT64_MAX - 3},
    };
    for (const auto& c : cases)
    {
        clock.setResolution(c.step);
        EXPECT_EQ(tTimerTimeout(c.milliseconds, status).getRemaining(c.step.unit, status), c.inUnitOfStep);
    }
    EXPECT_EQ(status.code(), 0);
}

TEST_F(Stopwatch, countsWholeStepsWhileItRuns)
{
    clock.setResolution({10, timerUnit::milliseconds});
    tTimerTimeout stopwatch(100, status);
    // Of 39 ms the clock shows three full steps, 30 ms. The timeout was lengthened to 110 ms,
    // which leaves 80.
    clock.advance(39ms);
    EXPECT_EQ(stopwatch.readCounter(timerUnit::milliseconds, status), (clock.firstCount + 30ms) / 1ms);
    EXPECT_EQ(stopwatch.getElapsed(timerUnit::microseconds, status), 30'000u);
    EXPECT_EQ(stopwatch.getRemaining(timerUnit::milliseconds, status), 80u);

    clock.advance(90ms);
    // 129 ms have passed and count as 120. That is more than 110, so the remainder must stop at 0
    // instead of wrapping.
    EXPECT_EQ(stopwatch.getElapsed(timerUnit::milliseconds, status), 120u);
    EXPECT_EQ(stopwatch.getRemaining(timerUnit::milliseconds, status), 0u);
    EXPECT_EQ(status.code(), 0);

    // The constructor has started it already, so a second start is an error.
    stopwatch.start(status);
    EXPECT_EQ(status.code(), statuses::stopwatchMisused);
}

TEST_F(Stopwatch, sleepsOnlyForWhatRemains)
{
    const tTimerTimeout stopwatch(6000, status);
    clock.advance(2500ms);
    EXPECT_TRUE(stopwatch.waitForExpiration(status));
    // The wait makes up for the 2.5 s already gone; the extra nanosecond is the added step.
    EXPECT_EQ(clock.elapsed(), 6s + 1ns);

    clock.allowSleep(false);
    // Nothing remains, so the wait succeeds without the sleep that would now be refused.
    EXPECT_TRUE(stopwatch.waitForExpiration(status));
    EXPECT_EQ(status.code(), 0);
}

TEST_F(Stopwatch, warnsOfAClockThatJumpsBackAndStillWaitsItsTime)
{
    const tTimerTimeout stopwatch(500, status);
    clock.advance(-2s);
    // A negative difference would wrap to a huge unsigned number, so it is answered with 0 and a
    // warning that does not prevent the wait.
    EXPECT_EQ(stopwatch.getElapsed(timerUnit::nanoseconds, status), 0u);
    EXPECT_EQ(status.code(), statuses::counterWentBackwards);
    EXPECT_TRUE(stopwatch.waitForExpiration(status));
    EXPECT_GT(clock.elapsed(), 500ms);
    EXPECT_LT(clock.elapsed(), 501ms);
}

TEST_F(Stopwatch, refusesAWaitThatCannotEnd)
{
    const tTimerTimeout running(500, status);
    clock.allowSleep(false);
    // Time remains but the clock cannot sleep, so the wait reports misuse instead of hanging.
    EXPECT_FALSE(running.waitForExpiration(status));
    EXPECT_EQ(status.code(), statuses::stopwatchMisused);

    clock.allowSleep(true);
    // Sleep is possible again, but the error still held makes the wait return at once.
    EXPECT_FALSE(running.waitForExpiration(status));
    const tTimerTimeout madeUnderAnError(500, status);
    status.clear();
    // Clearing the status does not start the stopwatch afterwards, so the wait finds nothing to
    // wait for.
    EXPECT_FALSE(madeUnderAnError.waitForExpiration(status));
    EXPECT_EQ(status.code(), statuses::notStarted);
    EXPECT_EQ(clock.elapsed(), 0s);
}

TEST_F(Stopwatch, agreesWithTicksReadFromTheCounter)
{
    const iClock::tResolution tick = calibrateHighResolutionTimer().tick;
    const tTimerTimeout stopwatch(0, status);
    const auto before = clock.counter();
    clock.advance(1234us);
    // Ticks times the size of a tick give the elapsed time in the unit of the tick, so both sides
    // can be compared exactly.
    EXPECT_EQ(stopwatch.getElapsed(tick.unit, status), (clock.counter() - before).count() * tick.value);
}

}
