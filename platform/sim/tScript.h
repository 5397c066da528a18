// What a test tells the simulation to do instead of the ordinary: refuse, answer otherwise, be slow, be gone.
// tSimulation has the operations that tests call, and guards this with its lock.
#pragma once

#include "sim/tDevice.h"

#include <chrono>
#include <deque>
#include <optional>
#include <set>
#include <thread>

namespace nSimulation
{

// The kinds of requests that reach the simulation. Allocations are not among them: see os/allocationScript.h.
enum class tRequest
{
    // A control operation to a device.
    deviceOperation,
    // A control operation to a primitive.
    primitiveOperation,
    // A step of a supervisor, such as bind.
    runtimeStep,
    // A question to the configuration store.
    storeLookUp,
    // A connection of terminals, made or broken.
    route,
    // A request to the kernel component of this computer, or to the sync domains.
    service,
    // A request to the kernel component of another host.
    rpc
};

// The bytes and the status code that come back.
struct tAnswer
{
    tBytes bytes{};
    int32_t status = 0;
};

// A request, and once it is served what came of it.
struct tLogEntry
{
    tRequest request{};
    // Who is asked: the name of a device, a primitive, a host or a service.
    std::string target{};
    // What is asked, in words, as a number or both.
    std::string name{};
    uint32_t code = 0;
    tBytes in{};
    tBytes out{};
    int32_t status = 0;
    std::thread::id thread{};
};

// All that was scripted and hasn't come up yet.
struct tScript
{
    // Scripted answers to one request: those in turn first, then the standing one.
    struct tAnswers
    {
        std::deque<tAnswer> inTurn;
        std::optional<tAnswer> standing;
    };

    // Counts the request. Empty when the simulation is to answer it as usual.
    std::optional<tAnswer> answerTo(const tLogEntry&);

    // How many requests of each kind there were.
    std::map<tRequest, uint32_t> counts;
    // The codes of refusals, by the kind and the number of the request.
    std::map<std::pair<tRequest, uint32_t>, int32_t> refusals;
    // Answers by the target and the code of the request.
    std::map<std::pair<std::string, uint32_t>, tAnswers> answers;
    // How long each answer takes, by the target.
    std::map<std::string, std::chrono::nanoseconds> delays;
    // Targets that can't be reached.
    std::set<std::string, std::less<>> vanished;
};

}
