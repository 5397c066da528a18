#include "sim/routing.h"

#include "kvrte2u/tRoutingSettings.h"
#include "numbers/controls.h"
#include "sim/resources.h"
#include "sim/tSimulatedPrimitive.h"
#include "sim/terminals.h"

namespace nSimulation
{
namespace
{

using nKVRTE220::tRouteEnd;
using nKVRTE220::tRoutingSettings;

// Who makes connections: a primitive, and the runtime that it belongs to.
struct tMaker
{
    uint32_t primitiveID;
    const void* runtime;
};

// A connection of two terminals. It ends on the device.
struct tConnection
{
    std::string text() const
    {
        return source + " -> " + destination + (modifiers ? " (" + std::to_string(modifiers) + ")" : "");
    }

    tMaker maker;
    tDevice* device;
    std::string source;
    std::string destination;
    uint32_t modifiers;
    tTerminalHold carriesSignal{};
};

// The state of a device: the connections that end on it.
struct tConnections : iState
{
    void listLeftovers(std::vector<std::string>& lines) const override
    {
        for (const tConnection& connection : list) lines.push_back(connection.text());
    }
    void deviceWasReset() override
    {
        for (const tConnection& broken : list) loseRoute(*broken.device, broken.maker.runtime);
        list.clear();
    }

    // Two routes can share a destination as long as they bring it the same signal.
    bool conflictWith(const tConnection& wanted) const
    {
        return std::ranges::any_of(list, [&](const tConnection& made) {
            return isSameName(made.destination, wanted.destination) && !isSameName(made.text(), wanted.text());
        });
    }

    std::vector<tConnection> list;
};

// Breaks the connections of a primitive, and answers how many there were.
size_t eraseConnections(tSimulation& simulation, uint32_t primitiveID)
{
    size_t erased = 0;
    for (tDevice& device : simulation.devices())
        erased += std::erase_if(device.states.get<tConnections>().list, [&](const tConnection& connection) {
            return connection.maker.primitiveID == primitiveID;
        });
    return erased;
}

// Connects one destination.
int32_t connectOne(tSimulation& simulation, const tMaker& maker, const tRoutingSettings& route, const tRouteEnd& end)
{
    tDevice* from = simulation.findDevice(route.source.device);
    tDevice* to = simulation.findDevice(end.device);
    if (!from || !to || simulation.hasVanished(from->name)) return statuses::connectionLost50405;

    const tConnection wanted{maker, to, "/" + from->name + "/" + route.source.localName.c_str(),
                             "/" + to->name + "/" + end.localName.c_str(), route.signalModifiers};
    const auto make = [&] {
        tConnections& made = to->states.get<tConnections>();
        if (made.conflictWith(wanted)) return tAnswer{.status = statuses::deviceTaken};
        made.list.emplace_back(wanted).carriesSignal = terminalOf(*to, end.localName.c_str())
                                                           .connect(terminalOf(*from, route.source.localName.c_str()),
                                                                    wanted.modifiers & signalModifier::inverted);
        return tAnswer();
    };
    return simulation.serve({tRequest::route, to->name, "connect " + wanted.text()}, make).status;
}

// Connects all destinations or none. Earlier connections of the primitive are broken.
int32_t connect(tSimulation& simulation, const tMaker& maker, const tRoutingSettings& route)
{
    eraseConnections(simulation, maker.primitiveID);
    int32_t code = 0;
    for (const tRouteEnd& end : route.destinations)
    {
        const int32_t result = code < 0 ? 0 : connectOne(simulation, maker, route, end);
        if (statusReplaces(code, result)) code = result;
    }
    if (code < 0) eraseConnections(simulation, maker.primitiveID);
    return code;
}

// The primitive of a route.
class tRoutingSupervisor final : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tRoutingSupervisor> ___classID;

    tRoutingSupervisor() : tSimulatedPrimitive(nKVRTE220::routingSupervisorClassName) {}

    void setSettings(const nKVRTL100::iPrimitiveSettings* record, tStatus2& status) override
    {
        tSimulatedPrimitive::setSettings(castTo<tRoutingSettings>(record, status), status);
    }

    // The runtime is known by its address, as it is to those who keep its resources.
    void bind(nKVRTL100::iDriverProxyProvider& runtime, tStatus2&) override
    {
        _runtime = dynamic_cast<const void*>(&runtime);
    }

    // A route doesn't outlast the configuration of its primitive, whether or not it was uncommitted.
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        report(status, disconnect(getID()));
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        if (code == controls::supervisor::commit)
            return {.status = connect(simulation, {getID(), _runtime}, *castTo<tRoutingSettings>(getSettings()))};
        if (code == controls::supervisor::uncommit) return {.status = disconnect(getID())};
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    const void* _runtime = nullptr;
};

const tRegistration<tRoutingSupervisor> registration{nKVRTE220::routingSupervisorClassName};

}

std::vector<std::string> connections()
{
    std::vector<std::string> lines;
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return lines;
    const auto guard = simulation->lock();
    for (tDevice& device : simulation->devices()) device.states.get<tConnections>().listLeftovers(lines);
    std::ranges::sort(lines);
    return lines;
}

int32_t disconnect(uint32_t primitiveID)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return 0;
    const auto guard = simulation->lock();
    if (eraseConnections(*simulation, primitiveID) == 0) return 0;
    return admit(requestToPrimitive(tRequest::route, nKVRTE220::routingSupervisorClassName, primitiveID, "disconnect"));
}

void breakConnectionsTo(tDevice& device, std::string_view beginning)
{
    const std::string terminals = "/" + device.name + "/" + std::string(beginning);
    std::erase_if(device.states.get<tConnections>().list, [&](const tConnection& made) {
        return isSameName(made.destination.substr(0, terminals.size()), terminals);
    });
}

}
