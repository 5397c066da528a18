/*
 * Plays the kernel component of a host: it keeps detection threads by chassis and weak references
 * to what it has handed out. Taking, sending and calling all pass through one helper, which finds
 * the host, logs the request and lets a script answer before the component does. The helper holds
 * the simulation's lock throughout, so the component's state needs none of its own. An empty
 * answer means that the component wasn't reached, while an error of the component comes back as a
 * status.
 */
#include "sim/tKernelComponent.h"

#include "kvdiagu/tReport.h"
#include "numbers/controls.h"
#include "sim/networkChassis.h"

namespace nSimulation
{
namespace
{

constexpr std::string_view classNames[] = {"nKVMRX100::tKMODCartridgeDetectionThread",
                                           "nKVMRX100::tKMODCartridgeDetectionThreadBrokerDispatcher"};
// The names of messages in the log, from message 1 on.
constexpr const char* messageNames[] = {"create detection thread", "destroy detection thread", "suspend detection",
                                        "resume detection", "attach detection thread"};
constexpr size_t messageSize = 80;

// What the component does with a message. The block begins with the GUID of the chassis.
int32_t dispatch(tKernelComponent& component, uint32_t message, std::span<const uint8_t> block)
{
    using namespace controls::detection;
    if (block.size() != messageSize) return statuses::unknownValue;
    tGUID chassis;
    std::copy_n(block.begin(), chassis.bytes.size(), chassis.bytes.begin());

    auto& threads = component.detectionThreads;
    switch (message)
    {
    case createDetectionThread:
    case createDetectionThreadForNetwork:
        // Creating a thread for a known chassis replaces its entry, so a suspended thread is
        // running again afterwards.
        threads[chassis] = {.isForNetworkChassis = message == createDetectionThreadForNetwork};
        return 0;
    case destroyDetectionThread: threads.erase(chassis); return 0;
    case beginRuntimeChange:
    case endRuntimeChange:
        // An unknown chassis is no error. Without this check, the lookup below would add a thread
        // that nobody created.
        if (!threads.contains(chassis)) return 0;
        threads[chassis].isSuspended = message == beginRuntimeChange;
        if (message == endRuntimeChange && threads[chassis].isForNetworkChassis) startModuleDetection(chassis);
        return 0;
    }
    return statuses::notSupported;
}

// Serves a request to the component of a host. Empty when the component can't be reached.
std::optional<tAnswer> serve(const tKernelAddress& address, tLogEntry entry,
                             const std::function<tAnswer(tKernelComponent&)>& behaviour)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return {};
    const auto guard = simulation->lock();
    tHost* host = simulation->findHost(address.host);
    if (!host) return {};

    entry.request = address.request;
    // The host's stored name is used, not the one asked for, so that an alias such as the loopback
    // name meets the same scripts.
    entry.target = address.request == tRequest::rpc ? host->name : tKernelComponent::name;
    tAnswer answer = simulation->serve(entry, [&] { return behaviour(host->states.get<tKernelComponent>()); });
    // For a vanished target the simulation answers with a status. Dropping that answer lets
    // callers tell a lost connection from an error of the component.
    if (simulation->hasVanished(entry.target)) return {};
    return answer;
}

}

void tKernelComponent::listLeftovers(std::vector<std::string>& lines) const
{
    for (const auto& [chassis, thread] : detectionThreads)
        lines.push_back(std::string("detection thread of ") + chassis.toString().data());
    // A hold counts only while somebody still shares it; expired ones stay in the list until the
    // next take.
    for (const auto& hold : holds)
        if (const tKernelHold held = hold.lock()) lines.push_back("kernel component: " + *held);
}

tKernelHold tKernelAddress::take(std::string_view verb, std::string_view className, tStatus2& status) const
{
    if (status.isError()) return nullptr;
    auto hold = std::make_shared<std::string>(verb);
    if (!className.empty()) hold->append(" ").append(className);

    // The text of the hold is also the request's name in the log, such as "create" followed by the
    // class name. If a script answers 0, the caller still gets a hold, but it isn't listed as a
    // leftover because this behaviour didn't run.
    const std::optional<tAnswer> answer = serve(*this, {.name = *hold}, [&](tKernelComponent& component) {
        if (!className.empty() && std::ranges::count(classNames, className) == 0 &&
            !tSinglePointObject::named(className))
            return tAnswer{.status = statuses::unknownClass};
        std::erase_if(component.holds, [](const auto& other) { return other.expired(); });
        component.holds.push_back(hold);
        return tAnswer();
    });
    report(status, answer ? answer->status : statuses::connectionLost50405);
    return status.isError() ? nullptr : hold;
}

std::optional<tAnswer> tKernelAddress::send(uint32_t message, std::span<const uint8_t> block) const
{
    // Message 1 has index 0 and message 5 index 4. Message 0 wraps around to the largest number,
    // so like 6 and above it gets an empty name.
    const char* name = message - 1 < std::size(messageNames) ? messageNames[message - 1] : "";
    return serve(*this, {.name = name, .code = message, .in = {block.begin(), block.end()}},
                 [&](tKernelComponent& component) { return tAnswer{.status = dispatch(component, message, block)}; });
}

std::optional<tAnswer> tKernelAddress::call(tSinglePointObject& object, uint32_t code,
                                            std::span<const uint8_t> block) const
{
    return serve(*this, {.name = "single point", .code = code, .in = {block.begin(), block.end()}},
                 [&](tKernelComponent&) { return object.call(code, block); });
}

}
