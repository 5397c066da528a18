// A stopwatch with a time-out, behind the library's waits and deadlines. It reads the platform's clock, which tests can
// replace. Units of time are those of `timerUnit`.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/iClock.h"

namespace nKVKIWANO_1_0
{

// Cuts toward zero on the way to a coarser unit. On the way to a finer one, a number that is too large wraps.
uint64_t convertTimeUnit(uint64_t value, uint32_t from, uint32_t to);

// A single wait: make one with the time-out, then ask how much is left or sleep until it has passed.
class tTimerTimeout
{
public:
    // Starts at once. The time-out is one step of the clock longer than asked, since the start may fall at the very end
    // of a step and the first step would then be over at once.
    tTimerTimeout(uint64_t milliseconds, tStatus2&);

    // Starts a stopwatch that an error kept from starting. On a running one it is an error, `stopwatchMisused`.
    void start(tStatus2&);

    // Answers the time since some fixed start of the clock, cut to whole steps of the clock.
    uint64_t readCounter(uint32_t unit, const tStatus2&) const;
    // Answers the time since the start. A clock that jumped back counts as no time at all, and gives the warning
    // `counterWentBackwards`.
    uint64_t getElapsed(uint32_t unit, tStatus2&) const;
    uint64_t getRemaining(uint32_t unit, tStatus2&) const;

    // Sleeps until the time-out has passed, and answers whether it has. A stopwatch that was never started would wait
    // for ever, so it reports `notStarted` instead.
    bool waitForExpiration(tStatus2&) const;

private:
    iClock::tResolution _resolution;
    uint64_t _timeout = 0; // In the unit of the resolution.
    uint64_t _start = 0;   // What the clock's counter showed at the start, in the same unit.
    bool _isRunning = false;
};

// How long the steps of the platform's clocks are, for code that reads the clock's counter itself.
struct tHighResolutionTimerFactors
{
    // The step of the system time.
    iClock::tResolution systemTimeIncrement;
    // The step of the counter.
    iClock::tResolution tick;
};

constexpr tHighResolutionTimerFactors calibrateHighResolutionTimer()
{
    return {{static_cast<uint32_t>(iClock::systemTimeIncrement.count()), timerUnit::nanoseconds},
            {std::pico::den / iClock::counterFrequency, timerUnit::picoseconds}};
}

}
