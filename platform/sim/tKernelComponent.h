// The driver's kernel side, one on each host: host.states.get<tKernelComponent>().
//
// Scripts and the log know that of this computer as the service "kvmrxk", and any other as an rpc to its host's name.
// A message has its number as the code; loading, connecting and creating have 0. Giving back is no request.
#pragma once

#include "sim/tSimulation.h"
#include "sim/tSinglePointObject.h"

namespace nSimulation
{

// Something that was loaded or made in a component, in words. Dropping it gives it back, with or without a simulation.
using tKernelHold = std::shared_ptr<const std::string>;

// The state of a host that is its component.
struct tKernelComponent : iState
{
    static constexpr char name[] = "kvmrxk";
    static constexpr char url[] = "pltktp://localhost/kvmrxk";

    struct tDetectionThread
    {
        bool isForNetworkChassis = false;
        bool isSuspended = false;
    };

    void listLeftovers(std::vector<std::string>&) const override;

    // The threads that look for modules, by their chassis.
    std::map<tGUID, tDetectionThread> detectionThreads;
    // What was handed out. Whatever is still held at the end is a leftover.
    std::vector<std::weak_ptr<const std::string>> holds;
};

// The way to a component. By default that of this computer.
struct tKernelAddress
{
    // Loads or makes something in the component. The class name may be empty. Null on an error; a class that the
    // component doesn't have gives unknownClass.
    tKernelHold take(std::string_view verb, std::string_view className, tStatus2&) const;
    // Sends a message to the dispatcher of the detection threads. Empty when the component can't be reached.
    std::optional<tAnswer> send(uint32_t message, std::span<const uint8_t> block) const;
    // Calls a wait or stream object. Empty when the component can't be reached.
    std::optional<tAnswer> call(tSinglePointObject&, uint32_t code, std::span<const uint8_t> block) const;

    std::string host{};
    tRequest request = tRequest::service;
};

}
