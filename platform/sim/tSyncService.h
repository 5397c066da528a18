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

struct tSyncService : iState
{
    static constexpr char name[] = "kvclkapi";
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

    struct tDomain
    {
        void endCoherence() { isCoherent = stayedCoherent = false; }

        std::vector<std::string> hosts{};
        std::string timescale{};
        bool isCoherent = false;
        bool stayedCoherent = false;
    };

    // Runs with the simulation's clock.
    struct tTimescale
    {
        tTimescaleTime timeAt(long double elapsedNanoseconds) const;
        long double elapsedNanosecondsAt(tTimescaleTime) const;

        // From its epoch to 1970.
        std::chrono::seconds epochOffset{};
        // How far it was ahead when the simulation began, and how fast it runs.
        std::chrono::nanoseconds offset{};
        double rate = 1;
    };

    tSyncService();
    void listLeftovers(std::vector<std::string>&) const override;

    // How far the clock of the chassis at that address is ahead. Nothing unless it is in a domain that has started.
    std::optional<std::chrono::nanoseconds> steeredOffset(std::string_view address) const;

    std::map<std::string, tDomain> domains;
    std::map<std::string, tTimescale> timescales;
    std::set<std::set<std::string>> correlators;
};

// Devices are numbered as they were added, in a private network.
std::string networkAddressOf(tSimulation&, const tDevice&);

}
