/*
 * Works out what each terminal of a device shows, and keeps it as a history that can be asked
 * about any time. Each change to a terminal's signals ends in _update, which continues two
 * histories, one with the device's own drivers and one without. A question finds the stretch for
 * its time and passes on to that stretch's signal. A route points at the source's history itself,
 * so later changes at the source come through without an update here.
 */
#include "sim/terminals.h"

#include "sim/tSimulation.h"

#include <utility>

namespace nSimulation
{
namespace
{

// The state of a device: its terminals by their names.
struct tTerminals : iState
{
    std::map<std::string, std::shared_ptr<tSimulatedTerminal>> byName;
};

}

// With stretches from 0, 10 and 20, going over at 10 drops the last two and begins a new one at
// 10. The first stretch begins at the earliest time there is, so a later `from` never empties the
// list.
void tSignalHistory::continueWith(tDigitalSignal signal, tTime from)
{
    while (_stretches.back().from >= from) _stretches.pop_back();
    if (_stretches.back().signal != signal) _stretches.push_back({from, std::move(signal)});
    noteSignalChange();
}

auto tSignalHistory::_stretchAt(tTime time) const -> std::vector<tStretch>::const_iterator
{
    // Finds the first stretch that begins after the time and steps back one. A stretch thus owns
    // the very moment at which it begins.
    return std::ranges::upper_bound(_stretches, time, {}, &tStretch::from) - 1;
}

// Routes may run in a circle, on which there is no signal.
template <class Ask> auto tSignalHistory::_ask(const tStretch& stretch, Ask ask) const
{
    decltype(ask(*stretch.signal)) answer{};
    // The null test comes first, so that the flag is set only when a question really follows and
    // clears it again.
    if (!stretch.signal || std::exchange(_isBeingAsked, true)) return answer;
    answer = ask(*stretch.signal);
    _isBeingAsked = false;
    return answer;
}

bool tSignalHistory::levelAt(tTime time) const
{
    return _ask(*_stretchAt(time), [&](const iDigitalSignal& signal) { return signal.levelAt(time); });
}

long double tSignalHistory::frequencyAt(tTime time) const
{
    return _ask(*_stretchAt(time), [&](const iDigitalSignal& signal) { return signal.frequencyAt(time); });
}

// Adds up the edges of each stretch, as far as it lies between the two times.
tEdges tSignalHistory::countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const
{
    tEdges edges;
    for (auto stretch = _stretchAt(from); from <= until && edges.count < most; ++stretch)
    {
        // Ends one instant before the next stretch, so that no moment is counted twice. For
        // stretches from 0 and 10, counting from 5 to 20 asks the first up to the instant before
        // 10, and the second from 10 on.
        const tTime end = stretch + 1 == _stretches.end() ? until : std::min(until, stretch[1].from - instant);
        edges.add(_ask(*stretch, [&](auto& signal) { return signal.countEdges(edge, from, end, most - edges.count); }));
        from = end + instant;
    }
    return edges;
}

void tSimulatedTerminal::apply(tDigitalSignal signal)
{
    _applied = std::move(signal);
    _update();
}

void tSimulatedTerminal::setLatch(tDigitalSignal signal)
{
    _latch = std::move(signal);
    _update();
}

void tSimulatedTerminal::overrule(tTime from, tDigitalSignal signal)
{
    _overruledFrom = from;
    _overruling = std::move(signal);
    _update();
}

tTerminalHold tSimulatedTerminal::drive(tDigitalSignal signal)
{
    return _add(_drivers, {std::move(signal)});
}

tTerminalHold tSimulatedTerminal::connect(const tSimulatedTerminal& source, bool inverts)
{
    // Not owned: all terminals last as long as the simulation.
    const tDigitalSignal shown(tDigitalSignal(), &source._shown);
    return _add(_routes, {inverts ? inverted(shown) : shown, &source});
}

bool tSimulatedTerminal::isFedBy(const tSimulatedTerminal& origin) const
{
    constexpr int longestChain = 32;
    const tSimulatedTerminal* link = source();
    // The limit ends the walk when routes run in a circle. It reaches an origin up to 33 routes
    // away.
    for (int i = 0; link && link != &origin && i < longestChain; ++i) link = link->source();
    return link == &origin;
}

// The hold may end after the terminal or the simulation, and then has nothing left to do.
tTerminalHold tSimulatedTerminal::_add(tFeeds& feeds, tFeed feed)
{
    // The newest feed is at the back and wins; when it goes, the one before it shows again. A list
    // keeps the other places valid when one is erased.
    const auto place = feeds.insert(feeds.end(), std::move(feed));
    _update();
    return {this, [self = weak_from_this(), &feeds, place](void*) {
                tSimulation* simulation = tSimulation::inUse();
                const auto terminal = self.lock();
                if (!terminal || !simulation) return;
                const auto guard = simulation->lock();
                feeds.erase(place);
                terminal->_update();
            }};
}

// Works out anew what the terminal shows from now on.
void tSimulatedTerminal::_update()
{
    const tDigitalSignal& input = !_routes.empty() ? _routes.back().signal : _latch ? _latch : _applied;
    _input.continueWith(input);
    // This also drops an overruling stretch that was still to come, so the step below must follow
    // and lay it again. That step starts no earlier than now, which leaves the past as it was.
    _shown.continueWith(_drivers.empty() ? input : _drivers.back().signal);
    if (_overruledFrom != never)
        _shown.continueWith(_overruling ? _overruling : _applied, std::max(_overruledFrom, now()));
}

tSimulatedTerminal& terminalOf(tDevice& device, std::string_view localName)
{
    std::string name = lowerCase(localName);
    // The name is in lower case by now, so "PFI0HF" and "pfi0" both find "pfi0".
    if (name.ends_with("hf")) name.resize(name.size() - 2);

    std::shared_ptr<tSimulatedTerminal>& terminal = device.states.get<tTerminals>().byName[name];
    // Must be made as a shared object, because a hold keeps a weak pointer to its terminal.
    if (!terminal) terminal = std::make_shared<tSimulatedTerminal>();
    return *terminal;
}

}
