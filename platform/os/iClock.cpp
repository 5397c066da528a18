/*
 * Gives callers the clock of the simulation in use, or else the machine's own, and turns times
 * since 1970 into seconds since 1904 with a binary fraction.
 */
#include "os/iClock.h"

#include "sim/tSimulation.h"

#include <thread>

using std::chrono::nanoseconds;

namespace
{

// The clock outside simulations.
class tMachineClock final : public iClock
{
public:
    nanoseconds counter() const override { return std::chrono::steady_clock::now().time_since_epoch(); }
    tResolution resolution() const override { return {}; }
    tSSTimeAbsolute absoluteTime() const override
    {
        return toAbsoluteTime(std::chrono::system_clock::now().time_since_epoch());
    }
    bool canSleepNow() const override { return true; }
    void sleep(nanoseconds duration) override { std::this_thread::sleep_for(duration); }
};

constinit tMachineClock machineClock;

}

iClock& clockInUse()
{
    // The choice is made anew at each call, so a reference kept from earlier doesn't follow a
    // change.
    if (nSimulation::tSimulation* simulation = nSimulation::tSimulation::inUse()) return simulation->clock;
    return machineClock;
}

// The fraction is the rest of a second in units of 2^-64 seconds, which needs 128 bits on the way.
tSSTimeAbsolute toAbsoluteTime(nanoseconds since1970)
{
    // Rounding down keeps the rest from being negative before 1970: -0.25 s gives second -1 and a
    // rest of 750,000,000 ns, so the fraction is 0.75 * 2^64.
    const auto seconds = std::chrono::floor<std::chrono::seconds>(since1970);
    const auto rest = static_cast<unsigned __int128>((since1970 - seconds).count());
    return {static_cast<uint64_t>((rest << 64) / std::nano::den), seconds.count() + epochOffset::from1904To1970};
}
