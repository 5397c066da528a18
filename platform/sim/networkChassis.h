// What a chassis on the network has beyond any other: a host that holds it, a node in this computer's device tree, and
// modules that take their time to be found again.
#pragma once

#include "os/deviceTree.h"
#include "sim/tSimulation.h"

namespace nSimulation
{

// The state of a chassis that is on the network.
struct tNetworkChassis : iState, iDeviceTreeNode
{
    enum tHolder
    {
        nobody,
        thisHost,
        anotherHost
    };

    uint32_t getTypeCode() const override;
    std::optional<tGUID> getGUIDProperty(uint32_t id) const override;
    void setNodeValue(uint32_t which, uint32_t value, int32_t& code) override;

    // Who has reserved the chassis.
    tHolder holder = nobody;
    // What the last reservation brought along: four versions, two paths and the number of slots.
    std::vector<std::string> reservationInfo;
    uint32_t firmwareVersion = 0;
    // How long the connection library waits for each answer.
    std::chrono::milliseconds answerTime{};
    // How long each module takes to be found again after a reset, one after the other.
    std::chrono::milliseconds detectionTime{100};
    // What was passed on to the chassis by its node in the device tree.
    std::map<uint32_t, uint32_t> nodeValues;

    tGUID guid;
    // Keeps the chassis in the device tree. Empty for a device that isn't on the network.
    std::optional<tDeviceTree::tEntry> treeEntry;
};

// The state of a module: when its chassis's detection thread will have found it again.
struct tModuleDetection : iState
{
    std::optional<std::chrono::nanoseconds> due;
};

// The state of the simulation: the chassis that the connection library was told of, by their identity.
struct tRegisteredChassis : iState
{
    struct tEntry
    {
        uint32_t productID = 0;
        uint32_t firmwareVersion = 0;
        std::u16string address;
        uint32_t addressValue = 0;
        bool operator==(const tEntry&) const = default;
    };
    std::map<std::u16string, tEntry> entries;
};

// Makes a network chassis of one that has been added. The store says that this computer held it when its driver last
// ran.
void putOnNetwork(tSimulation&, tDevice& chassis, uint32_t firmwareVersion);

// The rest is for the platform, under the simulation's lock.

// The address at which the chassis answers, as the bytes of a socket address.
tBytes socketAddressOf(tSimulation&, const tDevice& chassis);
// The code for an operation that carries an address. A network chassis answers only at its own, and only its holder.
int32_t admitAddressedOperation(tDevice&, const tBytes& address);
// Lets the modules of a chassis be found again, one after the other.
void startModuleDetection(const tGUID& chassis);

}
