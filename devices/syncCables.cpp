/*
 * Records each cable twice: as peer names in the store's text lists, and as a connection between
 * two simulated terminals. Pulling the cables also gives those lists their size, so it must come
 * before any cable is laid.
 */
#include "syncCables.h"

#include "kvdvcu/storeObjects.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "sim/storeEntries.h"
#include "sim/terminals.h"
#include "simulatedProducts.h"

using namespace nSimulation;

namespace
{

// The cable that ends at a module, kept by that module.
struct tCable : iState
{
    tTerminalHold carriesSignal;
};

std::vector<std::u16string>& storedPeersOf(tDevice& module)
{
    return module.states.get<tTextLists>().lists[storeProperty::syncConnections];
}

std::vector<tDevice*> syncModulesOf(tSimulation& simulation)
{
    std::vector<tDevice*> modules;
    for (tDevice& device : simulation.devices())
        if (device.capabilities.contains(nKVDVC100::syncCapability)) modules.push_back(&device);
    return modules;
}

}

void laySyncCable(tDevice& source, uint32_t connector, tDevice& receiver)
{
    const auto wide = [](const std::string& text) { return std::u16string(text.begin(), text.end()); };
    const std::string port = "port" + std::to_string(connector);
    storedPeersOf(source).at(connector) = wide(receiver.name + "/port0");
    storedPeersOf(receiver).at(0) = wide(source.name + "/" + port);
    // The receiver keeps the hold because it has one input, while a source can send through
    // several connectors. Connector 1 drives the terminal "port1line0".
    receiver.states.get<tCable>().carriesSignal =
        terminalOf(receiver, "port0line0").connect(terminalOf(source, port + "line0"), false);
}

void pullSyncCables(tSimulation& simulation)
{
    for (tDevice* module : syncModulesOf(simulation))
    {
        // Without these entries, the `at` calls in `laySyncCable` would throw for a newly added
        // module.
        storedPeersOf(*module).assign(productOf(*module)->moduleCaps->syncConnections, u"None");
        module->states.get<tCable>().carriesSignal = nullptr;
    }
}

void laySyncRing(tSimulation& simulation)
{
    const auto guard = simulation.lock();
    pullSyncCables(simulation);
    const std::vector<tDevice*> modules = syncModulesOf(simulation);
    // The modulo closes the ring: of three modules, 0 feeds 1, 1 feeds 2 and 2 feeds 0. A lone
    // module feeds itself.
    for (size_t i = 0; i < modules.size(); ++i) laySyncCable(*modules[i], 1, *modules[(i + 1) % modules.size()]);
}
