// The hardware and the machines around it. The host program or a test makes one and adds devices; while it exists, the
// platform's brokers, runtimes and stores serve their requests from it. The library never sees it.
//
// Every request goes through serve() or admit(), where a script can refuse it and the one log writes it down. All
// operations may be called from any thread; hold lock() while you use a device, a host or a state. Never call the
// library while you hold it: the library calls in here with locks of its own.
//
// Its memory is the standard library's, so refused allocations hit only the code under test.
#pragma once

#include "sim/tScript.h"
#include "sim/tSimulatedClock.h"

#include <functional>
#include <list>
#include <mutex>

namespace nSimulation
{

struct tHost
{
    // Empty for this computer.
    std::string name{};
    tStates states{};
};

class tSimulation
{
public:
    // The newest one is in use. It must outlive the threads that use it.
    tSimulation();
    ~tSimulation();
    tSimulation(const tSimulation&) = delete;
    tSimulation& operator=(const tSimulation&) = delete;

    // Null when there is none. Operations that give something back must then succeed: the library may be unloaded
    // after the simulation has ended.
    static tSimulation* inUse();

    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(_lock); }

    // Hosts and devices keep their addresses. This computer is there from the start, and a device brings its host.
    // This computer is also found by its loopback name and address.
    tHost& addHost(std::string_view name);
    tDevice& addDevice(tDevice);
    tHost* findHost(std::string_view name);
    tHost* findHost(std::u16string_view name);
    tDevice* findDevice(const tGUID&);
    tDevice* findDevice(std::string_view host, const tGUID&);
    tDevice* findDevice(std::string_view host, std::u16string_view name);
    // In order of adding.
    std::list<tDevice>& devices() { return _devices; }

    // The n-th request of this kind from now, counted from 1, gets the code and has no effect.
    void refuse(tRequest, uint32_t n, int32_t code);
    // From now on, and without the request's usual effect.
    void answer(const std::string& target, uint32_t code, tBytes, int32_t status = 0);
    // One for each of the next requests; then things are as before.
    void answerInTurn(const std::string& target, uint32_t code, std::vector<tAnswer>);
    // Each answer moves the clock on by that much.
    void delay(const std::string& target, std::chrono::nanoseconds);
    // Unplugged: the connection is lost for every request from now on.
    void vanish(const std::string& target);
    bool hasVanished(std::string_view target) const;
    bool isRefusalPending() const;
    // Calls off all of the above.
    void clearScripts();

    // Answers by script, else by the behaviour, which runs under the lock.
    tAnswer serve(tLogEntry request, const std::function<tAnswer()>& behaviour);

    std::vector<tLogEntry> log() const;
    std::vector<tLogEntry> log(tRequest) const;
    size_t count(tRequest kind) const { return log(kind).size(); }
    void clearLog();

    // What has been taken and not given back, one line for each thing.
    std::vector<std::string> leftovers() const;

    tSimulatedClock clock;
    // Makes tGUID::createNew give null, without an error.
    std::atomic<bool> makesNullGUIDs = false;

private:
    mutable std::recursive_mutex _lock;
    std::list<tHost> _hosts;
    std::list<tDevice> _devices;
    tScript _script;
    std::vector<tLogEntry> _log;
    tSimulation* _previous;

public:
    // Last, so that a state may still use the rest while it is destroyed.
    tStates states;
};

// For a request that the caller then serves itself: writes it down, and answers the script's code, usually 0.
// Without a simulation nothing is refused.
int32_t admit(tLogEntry request);

}
