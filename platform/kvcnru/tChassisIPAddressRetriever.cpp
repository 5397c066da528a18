/*
 * Finds the address of a simulated chassis, as text or as the bytes of a socket address. The text
 * comes from a lookup in the device store of a host, and the socket address relies on that same
 * lookup for its errors. Refreshing goes past the store and asks the chassis itself, so it fails
 * when the chassis doesn't answer in time.
 */
#include "kvcnru/tChassisIPAddressRetriever.h"

#include "kvcnru/askChassis.h"
#include "kvdvcu/tStore.h"
#include "sim/tSyncService.h"

namespace nKVCNR100::tChassisIPAddressRetriever
{

tNarrowString getPreferredChassisIPAddress(const tCaseInsensitiveWString& host, const tGUID& chassis, uint32_t adapter,
                                           tStatus2& status)
{
    if (!checkAllocation(host, status)) return {};
    const auto store = nKVDVC100::tStore::open({host.data(), host.size()});
    if (!store) report(status, statuses::deviceNotFound);
    if (status.isError()) return {};

    std::string dotted;
    const auto lookUp = [&](nSimulation::tSimulation& simulation) {
        // All hosts are on one network, where a chassis tells its address to any that asks.
        const nSimulation::tDevice* device = simulation.findDevice(chassis);
        if (device) dotted = nSimulation::networkAddressOf(simulation, *device);
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, store->lookUp("getChassisAddress", adapter, lookUp));
    if (status.isError()) return {};

    tNarrowString address(dotted.c_str());
    checkAllocation(address, status);
    return address;
}

std::array<uint8_t, 128> getPreferredSocketAddress(const tGUID& chassis, uint32_t adapter, uint32_t option,
                                                   tStatus2& status)
{
    // An error from here makes the following lookup and the check after it end the call, so a
    // silent chassis yields zeros.
    if (option != 0) refreshConnectionInfo(chassis, status);
    // Called for its status alone; the text is dropped.
    getPreferredChassisIPAddress({}, chassis, adapter, status);
    if (status.isError()) return {};
    nSimulation::tSimulation& simulation = *nSimulation::tSimulation::inUse();
    // Held until the bytes are copied, as the device is looked up and read outside a served
    // request.
    const auto guard = simulation.lock();
    std::array<uint8_t, 128> address;
    std::ranges::copy(nSimulation::socketAddressOf(simulation, *simulation.findDevice(chassis)), address.begin());
    return address;
}

// A simulated chassis never moves, so it only has to answer.
void refreshConnectionInfo(const tGUID& chassis, tStatus2& status)
{
    // The behaviour has nothing to add, because askChassis itself reports a chassis that is
    // unknown or too slow.
    askChassis(
        chassis, "find", defaultMilliseconds::networkConfigTimeout, [](auto&, auto&) { return 0; }, status);
}

}
