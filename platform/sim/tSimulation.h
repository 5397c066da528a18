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

// A computer with devices.
struct tHost
{
    // Empty for this computer.
    std::string name{};
    tStates states{};
};

// All hosts, devices and scripts, and the log. A program without a simulation sees neither hosts nor devices.
class tSimulation
{
public:
    // The newest simulation is in use. It must outlive the threads that use it.
    tSimulation();
    ~tSimulation();
    tSimulation(const tSimulation&) = delete;
    tSimulation& operator=(const tSimulation&) = delete;

    // Null when there is none. Operations that give something back must then succeed: the library may be unloaded after
    // the simulation has ended.
    static tSimulation* inUse();

    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() const { return std::unique_lock(_lock); }

    // Adds a host, unless it is there. This computer is there from the start, and is also found by its loopback name
    // and address.
    tHost& addHost(std::string_view name);
    // Adds a device, and its host if need be. Hosts and devices keep their addresses.
    tDevice& addDevice(tDevice);
    tHost* findHost(std::string_view name);
    tHost* findHost(std::u16string_view name);
    tDevice* findDevice(const tGUID&);
    tDevice* findDevice(std::string_view host, const tGUID&);
    tDevice* findDevice(std::string_view host, std::u16string_view name);
    // All devices, in order of adding.
    std::list<tDevice>& devices() { return _devices; }

    // Refuses the n-th request of this kind from now, counted from 1, with the code. It has no effect.
    void refuse(tRequest, uint32_t n, int32_t code);
    // Answers a request like this from now on, without its usual effect.
    void answer(const std::string& target, uint32_t code, tBytes, int32_t status = 0);
    // Answers the next requests like this, one after the other. Then things are as before.
    void answerInTurn(const std::string& target, uint32_t code, std::vector<tAnswer>);
    // Makes each answer of the target move the clock on by that much.
    void delay(const std::string& target, std::chrono::nanoseconds);
    // Unplugs the target: the connection is lost for every request from now on.
    void vanish(const std::string& target);
    bool hasVanished(std::string_view target) const;
    bool isRefusalPending() const;
    // Calls off everything that the operations above have scripted.
    void clearScripts();

    // Writes a request down, and answers it by script, else by the behaviour, which runs under the lock.
    tAnswer serve(tLogEntry request, const std::function<tAnswer()>& behaviour);

    std::vector<tLogEntry> log() const;
    std::vector<tLogEntry> log(tRequest) const;
    size_t count(tRequest kind) const { return log(kind).size(); }
    void clearLog();

    // What has been taken and not given back, one line for each thing. It should be empty at the end of a test.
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
    // The simulation that is in use again when this one ends.
    tSimulation* _previous;

public:
    // What services of the platform remember. It stands last, so that a state may still use the rest while it is
    // destroyed.
    tStates states;
};

// Writes a request down that the caller then serves itself, and answers the script's code, usually 0. Without a
// simulation nothing is refused.
int32_t admit(tLogEntry request);

}
