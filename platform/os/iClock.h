// The one clock behind everything that tells the time or sleeps: the machine's, or that of the simulation in use.
#pragma once

#include "numbers/others.h"
#include "os/tSSTimeAbsolute.h"

#include <chrono>
#include <cstdint>

// A clock that counts, tells the time of day and lets threads sleep.
class iClock
{
public:
    // The smallest step of the counter, in one of the units of timerUnit. It is aligned as one word, so that an atomic
    // one needs no lock and no library.
    struct alignas(8) tResolution
    {
        uint32_t value = 1;
        uint32_t unit = timerUnit::nanoseconds;
    };

    // Steps of the counter in a second.
    static constexpr uint32_t counterFrequency = std::nano::den;
    // The step in which the system adjusts its time of day.
    static constexpr std::chrono::nanoseconds systemTimeIncrement{100};

    // The time since some start. Only differences mean something.
    virtual std::chrono::nanoseconds counter() const = 0;
    virtual tResolution resolution() const = 0;
    // The time of day.
    virtual tSSTimeAbsolute absoluteTime() const = 0;

    // Whether the calling thread may sleep now. Otherwise it has to poll.
    virtual bool canSleepNow() const = 0;
    virtual void sleep(std::chrono::nanoseconds) = 0;

protected:
    ~iClock() = default;
};

// The clock to go by: that of the simulation, if there is one.
iClock& clockInUse();
// Lets those who wait for a time look at the clock again. A clock that doesn't run by itself calls this when it was
// moved.
void clockHasJumped();

// Converts a time that counts from 1970 to one that counts from 1904.
tSSTimeAbsolute toAbsoluteTime(std::chrono::nanoseconds since1970);
