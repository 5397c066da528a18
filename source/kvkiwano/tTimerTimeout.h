// The stopwatch behind every wait and deadline, on the platform's clock. Units are those of timerUnit.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/iClock.h"

namespace nKVKIWANO_1_0
{

// Cuts toward zero on the way to a coarser unit, and wraps on the way to a finer one.
uint64_t convertTimeUnit(uint64_t value, uint32_t from, uint32_t to);

class tTimerTimeout
{
public:
    // Starts at once. The time-out gets one step of the clock more, since the start may fall at the very end of a step.
    tTimerTimeout(uint64_t milliseconds, tStatus2&);

    // On a running stopwatch it is stopwatchMisused.
    void start(tStatus2&);

    // Since some start, in whole steps of the clock.
    uint64_t readCounter(uint32_t unit, const tStatus2&) const;
    // A clock that jumped back adds nothing, and gives the warning counterWentBackwards.
    uint64_t getElapsed(uint32_t unit, tStatus2&) const;
    uint64_t getRemaining(uint32_t unit, tStatus2&) const;

    // True when the time-out is reached. A stopwatch that stands would never get there: that is notStarted.
    bool waitForExpiration(tStatus2&) const;

private:
    iClock::tResolution _resolution;
    // Both in the unit of the resolution.
    uint64_t _timeout = 0;
    uint64_t _start = 0;
    bool _isRunning = false;
};

// For code that reads the clock's counter itself.
struct tHighResolutionTimerFactors
{
    iClock::tResolution systemTimeIncrement;
    iClock::tResolution tick;
};

constexpr tHighResolutionTimerFactors calibrateHighResolutionTimer()
{
    return {{static_cast<uint32_t>(iClock::systemTimeIncrement.count()), timerUnit::nanoseconds},
            {std::pico::den / iClock::counterFrequency, timerUnit::picoseconds}};
}

}
