// A clock that stands until somebody sleeps or moves it, so that long waits cost nothing and times are exact.
#pragma once

#include "os/iClock.h"

#include <algorithm>
#include <atomic>

namespace nSimulation
{

// The clock of a simulation, which everybody in the process goes by while that exists.
class tSimulatedClock final : public iClock
{
public:
    // The count at the start. It isn't 0, so that a test can let the clock jump back.
    static constexpr std::chrono::nanoseconds firstCount = std::chrono::hours(1);
    // The time of day at the start: 2024-01-01 UTC.
    static constexpr std::chrono::seconds firstTimeSince1970{1704067200};
    // Even a sleep of no length takes this long, or a loop that yields until a deadline would never end.
    static constexpr std::chrono::nanoseconds shortestSleep = std::chrono::microseconds(1);

    // Moves the clock on. A negative duration makes it jump back.
    void advance(std::chrono::nanoseconds duration)
    {
        _count += duration.count();
        clockHasJumped();
    }
    std::chrono::nanoseconds elapsed() const { return counter() - firstCount; }
    void setResolution(tResolution resolution) { _resolution = resolution; }
    void allowSleep(bool allowed) { _canSleep = allowed; }

    std::chrono::nanoseconds counter() const override { return std::chrono::nanoseconds(_count); }
    tResolution resolution() const override { return _resolution; }
    tSSTimeAbsolute absoluteTime() const override { return toAbsoluteTime(firstTimeSince1970 + elapsed()); }
    bool canSleepNow() const override { return _canSleep; }
    void sleep(std::chrono::nanoseconds duration) override { advance(std::max(duration, shortestSleep)); }

private:
    std::atomic<int64_t> _count{firstCount.count()};
    std::atomic<tResolution> _resolution{tResolution()};
    std::atomic<bool> _canSleep{true};
};

}
