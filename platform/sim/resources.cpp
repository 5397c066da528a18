#include "sim/resources.h"

#include "sim/tSimulation.h"

namespace nSimulation
{
namespace
{

struct tResources : iState
{
    void listLeftovers(std::vector<std::string>& lines) const override
    {
        for (const auto& [resource, holder] : holders)
            lines.push_back("resource " + resource.first + " " + std::to_string(resource.second));
    }
    void deviceWasReset() override { holders.clear(); }

    bool take(const std::string& name, int32_t index, const void* holder)
    {
        if (index == tGeneralIdentifier::anyIndex)
        {
            index = 0;
            while (holders.contains({name, index})) ++index;
        }
        if (limits.contains(name) && index >= limits[name]) return false;
        return holders.try_emplace({name, index}, holder).first->second == holder;
    }

    std::map<std::pair<std::string, int32_t>, const void*> holders;
    std::map<std::string, int32_t> limits;
};

}

void takeResource(const tGeneralIdentifier& resource, const void* holder, tStatus2& status)
{
    if (status.isError()) return;
    tSimulation* simulation = tSimulation::inUse();
    tDevice* device = simulation ? simulation->findDevice(resource.getGUID()) : nullptr;
    if (!device)
    {
        report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, resource.getGUID());
        return;
    }
    const auto guard = simulation->lock();
    if (!device->states.get<tResources>().take(std::string(resource.getName()), resource.getIndex(), holder))
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
}

void giveBackResources(const void* holder)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    for (tDevice& device : simulation->devices())
        std::erase_if(device.states.get<tResources>().holders, [&](const auto& held) { return held.second == holder; });
}

void limitResources(tDevice& device, const std::string& name, int32_t count)
{
    device.states.get<tResources>().limits[name] = count;
}

}
