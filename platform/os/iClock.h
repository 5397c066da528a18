// The one clock behind everything that tells the time or sleeps: the machine's, or that of the simulation in use.
#pragma once

#include "numbers/others.h"
#include "os/tSSTimeAbsolute.h"

#include <chrono>
#include <cstdint>

class iClock
{
public:
    // The smallest step of the counter, in one of the units of timerUnit.
    // Aligned as one word, so that an atomic one needs no lock and no library.
    struct alignas(8) tResolution
    {
        uint32_t value = 1;
        uint32_t unit = timerUnit::nanoseconds;
    };

    static constexpr uint32_t counterFrequency = std::nano::den;
    // The step in which the system adjusts its time of day.
    static constexpr std::chrono::nanoseconds systemTimeIncrement{100};

    // Since some start. Only differences mean something.
    virtual std::chrono::nanoseconds counter() const = 0;
    virtual tResolution resolution() const = 0;
    virtual tSSTimeAbsolute absoluteTime() const = 0;

    virtual bool canSleepNow() const = 0;
    virtual void sleep(std::chrono::nanoseconds) = 0;

protected:
    ~iClock() = default;
};

iClock& clockInUse();
// For a clock that doesn't run by itself: lets those who wait for a time look at it again.
void clockHasJumped();

tSSTimeAbsolute toAbsoluteTime(std::chrono::nanoseconds since1970);
