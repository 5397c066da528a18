/*
 * Converts between the nanoseconds that the simulated clock has run and the times of named
 * timescales, and answers which chassis are steered by a domain. The two conversions undo each
 * other, apart from rounding and clamping, as both use the same rate, offset and epoch.
 */
#include "sim/tSyncService.h"

#include <cmath>

namespace nSimulation
{
namespace
{

constexpr int64_t billion = std::nano::den;

// What the timescale showed when the simulation began, had it not been ahead.
int64_t secondsAtStart(const tSyncService::tTimescale& timescale)
{
    return (timescale.epochOffset + tSimulatedClock::firstTimeSince1970).count();
}

}

tTimescaleTime tSyncService::tTimescale::timeAt(long double elapsedNanoseconds) const
{
    const long double nanoseconds = std::round(elapsedNanoseconds * rate) + offset.count();
    // Rounds down, not towards zero, so that the nanoseconds stay positive before the epoch too:
    // -1 ns becomes -1 s and 999,999,999 ns.
    const long double seconds = std::floor(nanoseconds / billion);
    // A caller may ask about any time, and its counterpart may lie beyond what the type holds.
    return {static_cast<int64_t>(std::clamp<long double>(seconds + secondsAtStart(*this), -0x1p62L, 0x1p62L)),
            static_cast<uint32_t>(std::clamp<long double>(nanoseconds - seconds * billion, 0, billion - 1))};
}

long double tSyncService::tTimescale::elapsedNanosecondsAt(tTimescaleTime time) const
{
    const long double seconds = static_cast<long double>(time.seconds) - secondsAtStart(*this);
    // Takes the offset off before dividing, because timeAt adds it after multiplying. With rate 2
    // and offset 100, 50 ns become 200, and (200 - 100) / 2 is 50 again.
    return (seconds * billion + time.nanoseconds - offset.count()) / rate;
}

tSyncService::tSyncService()
{
    timescales[systemTimescale].epochOffset =
        std::chrono::seconds(epochOffset::from1904To1970 - epochOffset::from1904To1601);
}

std::optional<std::chrono::nanoseconds> tSyncService::steeredOffset(std::string_view address) const
{
    for (const auto& [uri, domain] : domains)
        if (domain.isCoherent && std::ranges::count(domain.hosts, address))
            return timescales.at(domain.timescale).offset;
    return {};
}

std::string networkAddressOf(tSimulation& simulation, const tDevice& wanted)
{
    size_t number = 0;
    // Compares addresses, so the device must be the simulation's own object and no copy. Numbers
    // start at 1; the 300th device ends in 1 and 44.
    for (const tDevice& device : simulation.devices())
        if (++number; &device == &wanted) break;
    return "10.0." + std::to_string(number / 256) + "." + std::to_string(number % 256);
}

void tSyncService::listLeftovers(std::vector<std::string>& lines) const
{
    for (const auto& [uri, domain] : domains) lines.push_back("sync domain " + uri);
    for (const auto& pair : correlators) lines.push_back("correlator of " + *pair.begin() + " and " + *pair.rbegin());
}

}
