#include "sim/networkChassis.h"

#include "numbers/statuses.h"
#include "numbers/values.h"
#include "sim/storeEntries.h"
#include "sim/tInstallation.h"
#include "sim/tSyncService.h"

#include <arpa/inet.h>

namespace nSimulation
{
namespace
{

constexpr uint16_t servicePort = 4100;
constexpr size_t socketAddressSize = 128;

std::u16string widened(const std::string& ascii)
{
    return {ascii.begin(), ascii.end()};
}

// Writes the bytes of a word with dots between them, the lowest first.
std::string dotted(uint32_t word)
{
    std::string text;
    for (const uint8_t byte : bytesOf(word)) text += (text.empty() ? "" : ".") + std::to_string(byte);
    return text;
}

}

uint32_t tNetworkChassis::getTypeCode() const
{
    return deviceTreeNode::daqxType;
}

std::optional<tGUID> tNetworkChassis::getGUIDProperty(uint32_t id) const
{
    return id == storeProperty::deviceTreeNodeGUID ? std::optional(guid) : std::nullopt;
}

void tNetworkChassis::setNodeValue(uint32_t which, uint32_t value, int32_t& code)
{
    if (code >= 0) nodeValues[which] = value;
}

void putOnNetwork(tSimulation& simulation, tDevice& chassis, uint32_t firmwareVersion)
{
    const auto guard = simulation.lock();
    tNetworkChassis& network = chassis.states.get<tNetworkChassis>();
    network.guid = chassis.guid;
    network.firmwareVersion = firmwareVersion;
    network.treeEntry.emplace(deviceTreeNode::networkKind, &network);
    chassis.properties[storeProperty::reservationFlag] = 1;

    tEntryParts& parts = chassis.states.get<tEntryParts>();
    parts.texts[storeProperty::addressText] = widened(networkAddressOf(simulation, chassis));
    parts.related[storeProperty::addressOwner] = {{.numbers = {{storeProperty::addressValue, servicePort}}}};
    parts.related[storeProperty::components] = {
        {.numbers = {{storeProperty::componentKind, values::componentKind::firmwareComponent}},
         .texts = {{storeProperty::firmwareVersion, widened(dotted(firmwareVersion))}}}};
    // A reservation names files of the installation.
    simulation.states.get<tInstallation>().texts["Path"] = "C:\\Korvane\\";
}

tBytes socketAddressOf(tSimulation& simulation, const tDevice& chassis)
{
    tBytes address = bytesOf(static_cast<uint16_t>(addressFamily::ipv4), htons(servicePort),
                             inet_addr(networkAddressOf(simulation, chassis).c_str()));
    address.resize(socketAddressSize);
    return address;
}

int32_t admitAddressedOperation(tDevice& device, const tBytes& address)
{
    const tNetworkChassis& network = device.states.get<tNetworkChassis>();
    if (!network.treeEntry || device.saysItIsSimulated) return 0;
    if (address != socketAddressOf(*tSimulation::inUse(), device)) return statuses::connectionLost50803;
    return network.holder == tNetworkChassis::thisHost || device.isExemptFromReservation ? 0
                                                                                         : statuses::reservationLost;
}

// Each module is found some time after the one before.
void startModuleDetection(const tGUID& guid)
{
    tSimulation& simulation = *tSimulation::inUse();
    tDevice* chassis = simulation.findDevice(guid);
    if (!chassis) return;
    const std::chrono::nanoseconds now = simulation.clock.elapsed();
    std::chrono::nanoseconds next = now;
    for (tDevice& module : simulation.devices())
    {
        if (module.kind != tDeviceKind::module || module.parent != guid || simulation.hasVanished(module.name))
            continue;
        auto& due = module.states.get<tModuleDetection>().due;
        // The mark of an earlier detection stays until somebody clears it.
        if (due && *due <= now) module.properties[storeProperty::moduleDetectedAgain] = 1;
        due = next += chassis->states.get<tNetworkChassis>().detectionTime;
    }
}

}
