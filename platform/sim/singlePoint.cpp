#include "sim/singlePoint.h"

#include "sim/tSimulation.h"

namespace nSimulation
{
namespace
{

// The state of the simulation: the transfers by the names of their objects.
struct tTransfers : iState
{
    std::map<std::string, iSinglePointTransfer*, std::less<>> byName;
};

template <class Work> void withTransfers(Work work)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    work(simulation->states.get<tTransfers>().byName);
}

}

void publishSinglePointTransfer(std::string_view objectName, iSinglePointTransfer& transfer)
{
    withTransfers([&](auto& byName) { byName[std::string(objectName)] = &transfer; });
}

void withdrawSinglePointTransfer(const iSinglePointTransfer& transfer)
{
    withTransfers([&](auto& byName) { std::erase_if(byName, [&](auto& entry) { return entry.second == &transfer; }); });
}

iSinglePointTransfer* findSinglePointTransfer(std::string_view objectName)
{
    iSinglePointTransfer* transfer = nullptr;
    withTransfers([&](auto& byName) {
        if (const auto found = byName.find(objectName); found != byName.end()) transfer = found->second;
    });
    return transfer;
}

}
