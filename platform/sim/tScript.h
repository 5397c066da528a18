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

// Allocations are not among them: see os/allocationScript.h.
enum class tRequest
{
    deviceOperation,
    primitiveOperation,
    runtimeStep,
    storeLookUp,
    route,
    // The kernel component and the sync domains.
    service,
    // Other hosts.
    rpc
};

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

struct tScript
{
    struct tAnswers
    {
        std::deque<tAnswer> inTurn;
        std::optional<tAnswer> standing;
    };

    // Counts the request. Empty when the simulation is to answer it as usual.
    std::optional<tAnswer> answerTo(const tLogEntry&);

    std::map<tRequest, uint32_t> counts;
    // Codes by the kind and the number of the request.
    std::map<std::pair<tRequest, uint32_t>, int32_t> refusals;
    std::map<std::pair<std::string, uint32_t>, tAnswers> answers;
    std::map<std::string, std::chrono::nanoseconds> delays;
    std::set<std::string, std::less<>> vanished;
};

}
