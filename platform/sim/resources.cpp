#include "sim/resources.h"

#include "kvfwku/tPrimitiveSettings.h"
#include "sim/networkChassis.h"

namespace nSimulation
{
namespace
{

// Resources that serve a whole chassis. All its tasks name them alike, and none keeps the others out.
constexpr std::string_view sharedNames[] = {"kMODDMAAdaptor", "TandemEndpointManager", "kMODMultiChangeDetection",
                                            "Removal",        "ImmedDigPrim",          "DOPriming",
                                            "StaticDOPriming"};

// Analog and digital tasks take their timing engines from one pool for each direction.
std::string poolOf(std::string_view name)
{
    return std::string(name == "CDOTiming" ? "AOTiming" : name == "CDITiming" ? "InputSubsystem" : name);
}

// A resource that is held, and by whom.
struct tHolding
{
    std::string name;
    int32_t index;
    const void* runtime;
    uint32_t primitiveID;
};

// The state of a device: its resources that are held.
struct tResources : iState
{
    void listLeftovers(std::vector<std::string>& lines) const override
    {
        for (const tHolding& held : holdings)
            lines.push_back("resource " + held.name + " " + std::to_string(held.index));
    }
    void deviceWasReset() override
    {
        for (const tHolding& held : holdings) losers.insert(held.runtime);
        holdings.clear();
    }

    // Who holds the resource. Null for a free one.
    const tHolding* find(const std::string& name, int32_t index) const
    {
        for (const tHolding& held : holdings)
            if (held.index == index && poolOf(held.name) == poolOf(name)) return &held;
        return nullptr;
    }

    // Notes a new holding. False when somebody else holds the resource.
    bool take(tHolding wanted)
    {
        if (wanted.index == tGeneralIdentifier::anyIndex)
        {
            wanted.index = 0;
            while (find(wanted.name, wanted.index)) ++wanted.index;
        }
        if (limits.contains(wanted.name) && wanted.index >= limits[wanted.name]) return false;
        const tHolding* held = find(wanted.name, wanted.index);
        const bool isShared =
            std::ranges::count(sharedNames, wanted.name) || shared.contains({wanted.name, wanted.index});
        if (held && held->runtime != wanted.runtime && !isShared) return false;
        holdings.push_back(std::move(wanted));
        return true;
    }

    std::vector<tHolding> holdings;
    // The runtimes that have lost something by a reset. They are forgotten when they give back the rest.
    std::set<const void*> losers;
    std::map<std::string, int32_t> limits;
    std::set<std::pair<std::string, int32_t>> shared;
};

}

void takeResource(const tGeneralIdentifier& resource, const void* runtime, uint32_t primitiveID, tStatus2& status)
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
    if (simulation->hasVanished(device->name))
        report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, device->guid);
    else if (!device->states.get<tResources>().take(
                 {std::string(resource.getName().units()), resource.getIndex(), runtime, primitiveID}))
        report(status, statuses::deviceTaken).item(reportItem::deviceGUID, resource.getGUID());
}

void giveBackResources(const void* runtime)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    for (tDevice& device : simulation->devices())
    {
        auto& resources = device.states.get<tResources>();
        std::erase_if(resources.holdings, [&](const tHolding& held) { return held.runtime == runtime; });
        resources.losers.erase(runtime);
    }
}

void checkDevicesOf(const void* runtime, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    for (tDevice& device : simulation->devices())
        if (simulation->hasVanished(device.name) && !device.states.get<tNetworkChassis>().treeEntry &&
            std::ranges::count(device.states.get<tResources>().holdings, runtime, &tHolding::runtime) != 0)
            report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, device.guid);
}

void checkResetsOf(const void* runtime, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return;
    const auto guard = simulation->lock();
    for (tDevice& device : simulation->devices())
        if (device.states.get<tResources>().losers.contains(runtime))
            report(status, statuses::connectionLost50405).item(reportItem::deviceGUID, device.guid);
}

void giveBackResource(const tGeneralIdentifier& resource, uint32_t primitiveID)
{
    tSimulation* simulation = tSimulation::inUse();
    tDevice* device = simulation ? simulation->findDevice(resource.getGUID()) : nullptr;
    if (!device) return;
    const auto guard = simulation->lock();
    std::erase_if(device->states.get<tResources>().holdings, [&](const tHolding& held) {
        return held.primitiveID == primitiveID && held.name == resource.getName() && held.index == resource.getIndex();
    });
}

void loseResource(tDevice& chassis, std::string_view name, int32_t index, tDevice& module)
{
    std::erase_if(chassis.states.get<tResources>().holdings, [&](const tHolding& held) {
        const bool isLost = held.name == name && held.index == index;
        if (isLost) module.states.get<tResources>().losers.insert(held.runtime);
        return isLost;
    });
}

void loseRoute(tDevice& device, const void* runtime)
{
    device.states.get<tResources>().losers.insert(runtime);
}

std::optional<int32_t> heldIndex(const tGeneralIdentifier& resource, uint32_t primitiveID)
{
    tSimulation* simulation = tSimulation::inUse();
    tDevice* device = simulation ? simulation->findDevice(resource.getGUID()) : nullptr;
    if (!device) return {};
    const auto guard = simulation->lock();
    for (const tHolding& held : device->states.get<tResources>().holdings)
        if (held.primitiveID == primitiveID && held.name == resource.getName()) return held.index;
    return {};
}

std::optional<int32_t> heldIndexAmong(const tGeneralIdentifier& resource, uint32_t primitiveID, uint32_t mask)
{
    const std::optional<int32_t> held = heldIndex(resource, primitiveID);
    if (!held || resource.getIndex() != tGeneralIdentifier::anyIndex) return held;
    const auto guard = tSimulation::inUse()->lock();
    auto& resources = tSimulation::inUse()->findDevice(resource.getGUID())->states.get<tResources>();
    const std::string name(resource.getName().units());
    for (int32_t index = 0; index < 32; ++index)
    {
        if ((mask >> index & 1) == 0 || (index != *held && resources.find(name, index))) continue;
        for (tHolding& each : resources.holdings)
            if (each.primitiveID == primitiveID && each.name == name && each.index == *held) each.index = index;
        return index;
    }
    return held;
}

uint32_t holderOf(tDevice& device, std::string_view name, int32_t index)
{
    const tHolding* held = device.states.get<tResources>().find(std::string(name), index);
    return held ? held->primitiveID : nKVRTL100::noRuntimePrimitiveID;
}

std::vector<uint32_t> holdersOf(tDevice& device, std::string_view name, int32_t index)
{
    std::vector<uint32_t> holders;
    for (const tHolding& held : device.states.get<tResources>().holdings)
        if (held.index == index && held.name == name) holders.push_back(held.primitiveID);
    return holders;
}

void shareResource(tDevice& device, std::string_view name, int32_t index)
{
    device.states.get<tResources>().shared.emplace(name, index);
}

void limitResources(tDevice& device, const std::string& name, int32_t count)
{
    device.states.get<tResources>().limits[name] = count;
}

}
