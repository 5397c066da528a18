/*
 * Keeps the hosts, devices, scripts and log of a simulation, and makes the newest simulation the
 * one in use. A request enters through serve, which moves the clock by the target's delay, asks
 * the script and runs the behaviour only if the script has no answer. Lookups by host name depend
 * on the calling thread, since a thread can play another host. One recursive lock guards it all,
 * so operations may call each other and a behaviour may make further requests.
 */
#include "sim/tSimulation.h"

#include "os/thisComputer.h"
#include "sim/tRunningOn.h"

#include <algorithm>
#include <utility>

namespace nSimulation
{
namespace
{

// The newest one.
constinit std::atomic<tSimulation*> simulationInUse{nullptr};

template <class T, class Matches> T* findIn(std::list<T>& list, Matches matches)
{
    const auto found = std::ranges::find_if(list, matches);
    return found == list.end() ? nullptr : &*found;
}

// The computer on which the simulation began goes by the empty name here.
constinit thread_local std::string_view hostOfThisThread;

// Whether a name that somebody asks for is that of a known host. The names of this computer mean the host that the
// thread plays.
template <class View> bool isHost(std::string_view known, View asked)
{
    // On a thread that plays host "B", the empty name matches "B" and not the unnamed host. On
    // other threads the played name is empty, so it matches the unnamed one.
    return namesThisComputer(asked) ? isSameName(known, hostOfThisThread) : isSameName(known, asked);
}

}

// Keeping the name from before lets these nest: the inner one's end brings back the outer one's
// host.
tRunningOn::tRunningOn(std::string_view host) : _before(std::exchange(hostOfThisThread, host)) {}

tRunningOn::~tRunningOn()
{
    hostOfThisThread = _before;
}

// The list starts with one host whose name is empty, which is this computer.
tSimulation::tSimulation() : _hosts(1), _previous(simulationInUse.exchange(this)) {}

tSimulation::~tSimulation()
{
    // Simulations have to end in the reverse order of their making, or this would put back one
    // that is already gone.
    simulationInUse = _previous;
}

tSimulation* tSimulation::inUse()
{
    return simulationInUse;
}

tHost& tSimulation::addHost(std::string_view name)
{
    const auto guard = lock();
    tHost* known = findHost(name);
    // The empty name gives the host that the calling thread plays, so it adds nothing. A list is
    // used because its elements stay in place when others are added.
    return known ? *known : _hosts.emplace_back(tHost{.name = std::string(name)});
}

tDevice& tSimulation::addDevice(tDevice device)
{
    const auto guard = lock();
    // The device takes the host's stored name, so a loopback name given here turns into that of
    // the host it leads to.
    device.host = addHost(device.host).name;
    if (device.guid.isNull()) device.guid = withDroppedStatus(tGUID::createNew);
    return _devices.emplace_back(std::move(device));
}

tHost* tSimulation::findHost(std::string_view name)
{
    const auto guard = lock();
    return findIn(_hosts, [&](const tHost& host) { return isHost(host.name, name); });
}

tHost* tSimulation::findHost(std::u16string_view name)
{
    const auto guard = lock();
    return findIn(_hosts, [&](const tHost& host) { return isHost(host.name, name); });
}

tDevice* tSimulation::findDevice(const tGUID& guid)
{
    const auto guard = lock();
    return findIn(_devices, [&](const tDevice& device) { return device.guid == guid; });
}

tDevice* tSimulation::findDevice(std::string_view host, const tGUID& guid)
{
    tDevice* device = findDevice(guid);
    return device && isHost(device->host, host) ? device : nullptr;
}

tDevice* tSimulation::findDevice(std::string_view host, std::u16string_view name)
{
    const auto guard = lock();
    return findIn(_devices, [&](const tDevice& it) { return isHost(it.host, host) && isSameName(it.name, name); });
}

void tSimulation::refuse(tRequest kind, uint32_t n, int32_t code)
{
    const auto guard = lock();
    // The script counts a request before it looks for a refusal. After 3 requests of a kind, n = 1
    // is filed under 4, which is the number the next one gets.
    _script.refusals[{kind, _script.counts[kind] + n}] = code;
}

void tSimulation::answer(const std::string& target, uint32_t code, tBytes bytes, int32_t status)
{
    const auto guard = lock();
    _script.answers[{target, code}].standing = tAnswer{std::move(bytes), status};
}

void tSimulation::answerInTurn(const std::string& target, uint32_t code, std::vector<tAnswer> answers)
{
    const auto guard = lock();
    // Answers still waiting from an earlier call keep their place before these.
    std::ranges::move(answers, std::back_inserter(_script.answers[{target, code}].inTurn));
}

void tSimulation::delay(const std::string& target, std::chrono::nanoseconds duration)
{
    const auto guard = lock();
    _script.delays[target] = duration;
}

void tSimulation::vanish(const std::string& target)
{
    const auto guard = lock();
    _script.vanished.insert(target);
}

bool tSimulation::hasVanished(std::string_view target) const
{
    const auto guard = lock();
    return _script.vanished.contains(target);
}

bool tSimulation::isRefusalPending() const
{
    const auto guard = lock();
    return !_script.refusals.empty();
}

void tSimulation::clearScripts()
{
    const auto guard = lock();
    // The counts of requests go back to 0 as well, along with delays and vanished targets.
    _script = {};
}

tAnswer tSimulation::serve(tLogEntry request, const std::function<tAnswer()>& behaviour)
{
    const auto guard = lock();
    // The delay comes before the script is asked, so refused and scripted requests take their time
    // too.
    if (const auto delay = _script.delays.find(request.target); delay != _script.delays.end())
        clock.advance(delay->second);
    const std::optional<tAnswer> scripted = _script.answerTo(request);

    // Written down first, so that it stands before the requests that its behaviour makes.
    const size_t index = _log.size();
    request.thread = std::this_thread::get_id();
    _log.push_back(std::move(request));
    tAnswer answer = scripted ? *scripted : behaviour();
    // The entry is found by its index because the behaviour may log requests of its own, and a
    // growing vector can move its elements.
    _log[index].out = answer.bytes;
    _log[index].status = answer.status;
    return answer;
}

std::vector<tLogEntry> tSimulation::log() const
{
    const auto guard = lock();
    return _log;
}

std::vector<tLogEntry> tSimulation::log(tRequest kind) const
{
    std::vector<tLogEntry> entries = log();
    std::erase_if(entries, [&](const tLogEntry& entry) { return entry.request != kind; });
    return entries;
}

void tSimulation::clearLog()
{
    const auto guard = lock();
    _log.clear();
}

std::vector<std::string> tSimulation::leftovers() const
{
    const auto guard = lock();
    std::vector<std::string> lines;
    const auto list = [&](const iState& state) { state.listLeftovers(lines); };
    states.forEach(list);
    for (const tHost& host : _hosts) host.states.forEach(list);
    for (const tDevice& device : _devices) device.states.forEach(list);
    return lines;
}

int32_t admit(tLogEntry request)
{
    tSimulation* simulation = tSimulation::inUse();
    // The behaviour does nothing, so the lock is free again by the time the caller does the work.
    // Only the status of a scripted answer is passed on, not its bytes.
    return simulation ? simulation->serve(std::move(request), [] { return tAnswer(); }).status : 0;
}

}
