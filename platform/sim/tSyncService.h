// What stands behind kvclkapi: simulation.states.get<tSyncService>().
//
// Scripts and the log know it as the service "kvclkapi", with a tFunction as the code. The bytes that go in are the
// arguments as text, one a line. A scripted answer without bytes means false to a question, so
// answer(name, tSyncService::start, {}) is a domain that doesn't start.
#pragma once

#include "kvclkapi/kvclkapi.h"
#include "sim/tSimulation.h"

namespace nSimulation
{

// The state of the simulation that is the service.
struct tSyncService : iState
{
    static constexpr char name[] = "kvclkapi";
    // The name of the host's own time.
    static constexpr char systemTimescale[] = "/localhost/kvclk/timescales/system";

    enum tFunction : uint32_t
    {
        createDomain = 1,
        start,
        stop,
        deleteDomain,
        isCoherent,
        isCoherentSinceLastChecked,
        createCorrelator,
        correlate,
        deleteCorrelator,
        getTime,
        unloadResources
    };

    // Chassis that share a time.
    struct tDomain
    {
        void endCoherence() { isCoherent = stayedCoherent = false; }

        // The addresses of the chassis.
        std::vector<std::string> hosts{};
        std::string timescale{};
        // Whether the clocks are in step now.
        bool isCoherent = false;
        // Whether the clocks were in step all the time since somebody last asked.
        bool stayedCoherent = false;
    };

    // A named time, which runs with the simulation's clock.
    struct tTimescale
    {
        tTimescaleTime timeAt(long double elapsedNanoseconds) const;
        long double elapsedNanosecondsAt(tTimescaleTime) const;

        // The seconds from the start of the timescale to 1970.
        std::chrono::seconds epochOffset{};
        // How far the timescale was ahead when the simulation began.
        std::chrono::nanoseconds offset{};
        // How fast the timescale runs, compared with the clock.
        double rate = 1;
    };

    tSyncService();
    void listLeftovers(std::vector<std::string>&) const override;

    // How far the clock of the chassis at that address is ahead. Nothing unless it is in a domain that has started.
    std::optional<std::chrono::nanoseconds> steeredOffset(std::string_view address) const;

    // Domains by name.
    std::map<std::string, tDomain> domains;
    // Timescales by their URIs.
    std::map<std::string, tTimescale> timescales;
    // Pairs of timescales between which somebody can convert.
    std::set<std::set<std::string>> correlators;
};

// The address of a device in a private network, where devices are numbered as they were added.
std::string networkAddressOf(tSimulation&, const tDevice&);

}
