/*
 * Carries out the requests that a host makes of a network chassis, and keeps the connection
 * library's list of chassis. Requests to a chassis go through askChassis, which finds the device,
 * weighs its answer time against the timeout, and only then runs the behaviour on the chassis's
 * state. Changes to the list go through changeRegistered, which needs no chassis to answer. Both
 * run inside the simulation's serve, and its code ends up in the status.
 */
#include "kvcnru/tChassisReserver.h"

#include "kvcnru/askChassis.h"
#include "numbers/values.h"

using namespace nSimulation;

namespace nKVCNR100
{

void askChassis(const tGUID& guid, const char* request, uint32_t timeoutMilliseconds,
                const std::function<int32_t(tDevice&, tNetworkChassis&)>& behaviour, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    tDevice* device = simulation ? simulation->findDevice(guid) : nullptr;
    if (!device) report(status, statuses::deviceNotFound);
    // Stops for an earlier error too, before the request is logged or any time passes.
    if (status.isError()) return;

    const auto answer = [&] {
        tNetworkChassis& chassis = device->states.get<tNetworkChassis>();
        // A device that exists but has no tree entry counts as not found, and no time passes for
        // it.
        if (!chassis.treeEntry) return tAnswer{.status = statuses::deviceNotFound};
        const std::chrono::milliseconds timeout(timeoutMilliseconds);
        // The caller waits for the answer or for the timeout, whichever comes first. With an
        // answer time of 300 ms and a timeout of 200 ms the clock moves by 200, the connection is
        // lost and the behaviour doesn't run. An answer after exactly 200 ms is still in time.
        simulation->clock.advance(std::min(chassis.answerTime, timeout));
        return tAnswer{.status =
                           chassis.answerTime > timeout ? statuses::connectionLost201250 : behaviour(*device, chassis)};
    };
    const tLogEntry entry{tRequest::service, device->name, request, 0, bytesOf(timeoutMilliseconds)};
    report(status, simulation->serve(entry, answer).status);
}

namespace tChassisReserver
{
namespace
{

// Changes the list of chassis, as one request to the connection library.
template <class Change> void changeRegistered(const char* request, Change change, tStatus2& status)
{
    tSimulation* simulation = tSimulation::inUse();
    // Without a simulation there is no list to change, and that isn't reported as an error.
    if (!simulation || status.isError()) return;
    const auto behaviour = [&] {
        change(simulation->states.get<tRegisteredChassis>().entries);
        return tAnswer();
    };
    report(status, simulation->serve({tRequest::service, "reserver", request}, behaviour).status);
}

}

void reserveChassis(const tGUID& guid, uint32_t flags, uint32_t timeout, const tReservationInfo& info, uint32_t,
                    tStatus2& status)
{
    const auto reserve = [&](tDevice&, tNetworkChassis& chassis) {
        // Only another host's reservation stands in the way, and flags other than 0 override it.
        // Reserving a chassis that this host already holds succeeds and replaces the stored
        // information.
        if (chassis.holder == tNetworkChassis::anotherHost && flags == 0) return statuses::deviceTaken;
        const auto narrowed = [](const auto& text) { return std::string(text.begin(), text.end()); };
        chassis.holder = tNetworkChassis::thisHost;
        chassis.reservationInfo = {narrowed(info.driverVersion),      narrowed(info.firmwareImageVersion),
                                   narrowed(info.firmwareVersion),    narrowed(info.reservationVersion),
                                   narrowed(info.firmwareImagePath),  narrowed(info.fpgaPath),
                                   std::to_string(info.slotPositions)};
        return 0;
    };
    askChassis(guid, "reserve", timeout, reserve, status);
}

void unreserveChassis(const tGUID& guid, uint32_t timeout, uint32_t, tStatus2& status)
{
    const auto release = [](tDevice&, tNetworkChassis& chassis) {
        // A chassis that is free or held by another host stays as it is, and the request still
        // succeeds.
        if (chassis.holder == tNetworkChassis::thisHost) chassis.holder = tNetworkChassis::nobody;
        return 0;
    };
    askChassis(guid, "unreserve", timeout, release, status);
}

int32_t getChassisReservationState(const tGUID& guid, uint32_t timeout, uint32_t, tStatus2& status)
{
    // Stays the answer after an error, and also when another host holds the chassis: only a
    // reservation by this host is told apart.
    int32_t state = values::reservationStatus::notReserved;
    const auto tell = [&](tDevice&, tNetworkChassis& chassis) {
        if (chassis.holder == tNetworkChassis::thisHost) state = values::reservationStatus::reservedByThisHost;
        return 0;
    };
    askChassis(guid, "get reservation state", timeout, tell, status);
    return state;
}

tChassisConfiguration getChassisConfigurationObject(const tGUID& guid, uint32_t timeout, uint32_t, tStatus2& status)
{
    tChassisConfiguration configuration;
    const auto tell = [&](tDevice&, tNetworkChassis& chassis) {
        tSimulation& simulation = *tSimulation::inUse();
        configuration.firmwareVersion = chassis.firmwareVersion;
        // The modules of a chassis are the devices that name it as their parent. One that has
        // vanished keeps its slot in the list but with product 0, as if the slot were empty.
        for (const tDevice& module : simulation.devices())
            if (module.kind == tDeviceKind::module && module.parent == guid)
                configuration.slots.append(
                    {module.position, simulation.hasVanished(module.name) ? 0 : module.productID});
        return 0;
    };
    askChassis(guid, "get configuration", timeout, tell, status);
    // The appends inside the behaviour can't report a failed allocation, so the list is checked
    // here.
    checkAllocation(configuration.slots, status);
    return configuration;
}

void addChassis(uint32_t productID, tWideView identity, uint32_t firmwareVersion, tWideView address,
                uint32_t addressValue, tStatus2& status)
{
    // Both texts are checked first, so that a failed one stops changeRegistered before the list is
    // touched.
    checkAllocation(identity, status);
    checkAllocation(address, status);
    const auto add = [&](auto& entries) {
        // The identity is the key, so adding a chassis again overwrites its entry.
        entries[std::u16string(identity.units())] = {productID, firmwareVersion, std::u16string(address.units()),
                                                     addressValue};
    };
    changeRegistered("add chassis", add, status);
}

void removeChassis(uint32_t productID, tWideView identity, tStatus2& status)
{
    checkAllocation(identity, status);
    const auto remove = [&](auto& entries) {
        const auto found = entries.find(std::u16string(identity.units()));
        // The product has to match as well. An entry with the same identity but another product
        // stays, without an error.
        if (found != entries.end() && found->second.productID == productID) entries.erase(found);
    };
    changeRegistered("remove chassis", remove, status);
}

}
}
