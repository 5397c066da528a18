#include "kvcnru/tChassisIPAddressRetriever.h"

#include "kvdvcu/tStore.h"

namespace nKVCNR100::tChassisIPAddressRetriever
{

tNarrowString getPreferredChassisIPAddress(const tCaseInsensitiveWString& host, const tGUID& chassis, uint32_t adapter,
                                           tStatus2& status)
{
    if (!checkAllocation(host, status)) return {};
    const auto store = nKVDVC100::tStore::open({host.data(), host.size()});
    if (!store) report(status, statuses::deviceNotFound);
    if (status.isError()) return {};

    // Devices are numbered as they were added, in a private network.
    size_t number = 0;
    const auto lookUp = [&](nSimulation::tSimulation& simulation) {
        const nSimulation::tDevice* wanted = simulation.findDevice(store->host, chassis);
        for (const nSimulation::tDevice& device : simulation.devices())
            if (++number; &device == wanted) return 0;
        return statuses::deviceNotFound;
    };
    report(status, store->lookUp("getChassisAddress", adapter, lookUp));
    if (status.isError()) return {};

    const std::string dotted = "10.0." + std::to_string(number / 256) + "." + std::to_string(number % 256);
    tNarrowString address(dotted.c_str());
    checkAllocation(address, status);
    return address;
}

}
