#include "kvdvcu/tStore.h"

using namespace nSimulation;

namespace nKVDVC100
{
namespace
{

// The state of the simulation: the store of each host that was ever opened. One that is still in use at the end is a
// leftover.
struct tOpenStores : iState
{
    void listLeftovers(std::vector<std::string>& lines) const override
    {
        for (const auto& store : stores)
            if (store.use_count() > 1) lines.push_back("open handles on the store of host '" + store->host + "'");
    }

    std::vector<std::shared_ptr<const tStore>> stores;
};

}

std::shared_ptr<const tStore> tStore::open(std::u16string_view host)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return nullptr;
    const auto lock = simulation->lock();
    const tHost* known = simulation->findHost(host);
    if (!known) return nullptr;

    auto& stores = simulation->states.get<tOpenStores>().stores;
    for (const auto& store : stores)
        if (store->host == known->name) return store;
    return stores.emplace_back(std::make_shared<const tStore>(tStore{known->name}));
}

int32_t tStore::lookUp(const char* name, uint32_t code, const std::function<int32_t(tSimulation&)>& lookUp) const
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return statuses::storeReadFailed;
    const auto behaviour = [&] { return tAnswer{.status = lookUp(*simulation)}; };
    return simulation->serve({tRequest::storeLookUp, "store", name, code}, behaviour).status;
}

int32_t tStore::lookUpIn(const tGUID& guid, int32_t resultIfUnknown, const char* name, uint32_t code,
                         const std::function<int32_t(tDevice&)>& lookUpInDevice) const
{
    return lookUp(name, code, [&](tSimulation& simulation) {
        tDevice* device = simulation.findDevice(host, guid);
        return device ? lookUpInDevice(*device) : resultIfUnknown;
    });
}

int32_t admitStoreRequest(const char* name, uint32_t code)
{
    return admit({tRequest::storeLookUp, "store", name, code});
}

}
