// A simulated device as data: its entry in the configuration store, and what its driver answers.
#pragma once

#include "kvobxu/tGUID.h"
#include "os/names.h"
#include "sim/tStates.h"

#include <chrono>
#include <cstdint>
#include <span>
#include <string_view>

namespace nSimulation
{

using tBytes = std::vector<uint8_t>;

// Numbers as bytes, little-endian and without padding, as in parameter blocks: bytesOf(uint32_t{2}, uint16_t{7}).
template <class... Numbers> tBytes bytesOf(Numbers... numbers)
{
    tBytes bytes;
    const auto append = [&](auto number) {
        for (size_t i = 0; i < sizeof number; ++i) bytes.push_back(static_cast<uint8_t>(number >> (8 * i)));
    };
    (append(numbers), ...);
    return bytes;
}

// Reads a number that bytesOf has written. Bytes beyond the end count as 0.
template <class Number> Number numberAt(const tBytes& bytes, size_t offset)
{
    uint64_t number = 0;
    for (size_t i = 0; i < sizeof(Number) && offset + i < bytes.size(); ++i)
        number |= uint64_t{bytes[offset + i]} << (8 * i);
    return static_cast<Number>(number);
}

enum class tDeviceKind
{
    chassis,
    module,
    accessory
};

// The registered names of the objects that serve the device. An empty one is not needed.
struct tDriverClasses
{
    std::string initializer{};
    std::string client{};
    std::string finalizer{};
};

// The registered names of the objects that tell the store the device's channels. Only a device that hangs on another
// one has a mapper.
struct tChannelClasses
{
    std::string supplier{};
    std::string mapper{};
};

// A chassis, a module or an accessory.
struct tDevice
{
    // Unique over all hosts, because scripts and the log know the device by it.
    std::string name{};
    tDeviceKind kind = tDeviceKind::chassis;
    uint32_t productID = 0;
    // The name of the host. Empty for this computer.
    std::string host{};
    // The identity of the device. It may be left null, and is made when the device is added.
    tGUID guid{};
    // What the device hangs on: a module is in a chassis, an accessory on a module or on another accessory.
    tGUID parent{};
    // The slot of a module, or the connector of an accessory. Both count from 0.
    uint32_t position = 0;

    tDriverClasses driver{};
    tChannelClasses channels{};
    // Numbers of the store's entry, by storeProperty. Those that the members here tell needn't be listed.
    std::map<uint32_t, uint32_t> properties{};
    // The bytes of the device's capabilities, by the class of the capability and then by storeProperty.
    std::map<tGUID, std::map<uint32_t, tBytes>> capabilities{};
    // The registered name of the class that describes the device's terminals.
    std::string topography{};
    // Local names of terminals, by the name of their group.
    std::map<std::string, std::vector<std::string>> terminalGroups{};

    // Whether the device admits to being simulated. It is then spared much of what the library does for a real one.
    bool saysItIsSimulated = false;
    bool wantsDetectionThread = false;
    bool isExemptFromReservation = false;
    bool resetIsDue = false;
    // How far the device's own clock is ahead, unless a sync domain steers it.
    std::chrono::nanoseconds clockOffset{};
    std::vector<uint32_t> dmaBufferSizes{};
    std::vector<uint16_t> temperatureWords{};
    // The last firmware that was sent.
    tBytes flashImage{};
    // Where its sync cables lead, as it was last told.
    tBytes syncConnections{};

    // What services of the platform remember of the device.
    tStates states{};
};

}
