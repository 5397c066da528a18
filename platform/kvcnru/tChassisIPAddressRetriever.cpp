#include "kvcnru/tChassisIPAddressRetriever.h"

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
        const nSimulation::tDevice* device = simulation.findDevice(store->host, chassis);
        if (device) dotted = nSimulation::networkAddressOf(simulation, *device);
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, store->lookUp("getChassisAddress", adapter, lookUp));
    if (status.isError()) return {};

    tNarrowString address(dotted.c_str());
    checkAllocation(address, status);
    return address;
}

}
