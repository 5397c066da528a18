// The signals on the terminals of simulated devices.
//
// A terminal shows what its device drives onto it; else what a route brings it; else its output latch, while it is an
// output; else what is applied to it for good, such as an oscillator or a test's signal; else it is low. It remembers
// what it showed, so questions about the past get the same answers after routes have changed.
//
// Going over from one signal to another makes no edge: laying a route triggers nothing.
#pragma once

#include "sim/signals.h"
#include "sim/tDevice.h"

#include <list>

namespace nSimulation
{

// One signal after another, as one signal.
class tSignalHistory final : public iDigitalSignal
{
public:
    // Goes over to another signal, which replaces what was to come from that time on. Null is low.
    void continueWith(tDigitalSignal, tTime from = now());

    bool levelAt(tTime) const override;
    tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const override;
    long double frequencyAt(tTime) const override;

private:
    // One of the signals, and when it began.
    struct tStretch
    {
        tTime from;
        tDigitalSignal signal;
    };

    std::vector<tStretch>::const_iterator _stretchAt(tTime) const;
    template <class Ask> auto _ask(const tStretch&, Ask) const;

    std::vector<tStretch> _stretches{{tTime::min(), nullptr}};
    // Set while a question runs, so that routes in a circle don't ask for ever.
    mutable bool _isBeingAsked = false;
};

// Keeps a signal or a route on a terminal as long as it exists. It may outlive the simulation.
using tTerminalHold = std::shared_ptr<void>;

// One terminal of a device.
class tSimulatedTerminal : public std::enable_shared_from_this<tSimulatedTerminal>
{
public:
    // Puts a signal on the terminal for good.
    void apply(tDigitalSignal);
    // Makes the terminal an output with this signal. Null while it is no output.
    void setLatch(tDigitalSignal);
    // Has the device itself put a signal on the terminal, as an engine does with its events.
    [[nodiscard]] tTerminalHold drive(tDigitalSignal);
    // Lays a route from another terminal to this one.
    [[nodiscard]] tTerminalHold connect(const tSimulatedTerminal& source, bool inverts);
    // Makes the terminal show a signal from that time on, whatever drives it, as an expired watchdog does. Null shows
    // what is applied to it. `never` calls that off.
    void overrule(tTime from, tDigitalSignal);

    // What the terminal shows.
    const iDigitalSignal& signal() const { return _shown; }
    // What the terminal would show without what its own device drives. An engine takes in its start trigger here, and
    // shows the moment it started.
    const iDigitalSignal& input() const { return _input; }

    // The other end of the route that ends here, if there is one.
    const tSimulatedTerminal* source() const { return _routes.empty() ? nullptr : _routes.back().source; }
    // Whether the other terminal's signal comes here, over any number of routes.
    bool isFedBy(const tSimulatedTerminal&) const;

private:
    // A signal that comes from a route or from the device.
    struct tFeed
    {
        tDigitalSignal signal;
        const tSimulatedTerminal* source = nullptr;
    };
    using tFeeds = std::list<tFeed>;

    tTerminalHold _add(tFeeds&, tFeed);
    void _update();

    tDigitalSignal _applied;
    tDigitalSignal _latch;
    tDigitalSignal _overruling;
    tTime _overruledFrom = never;
    tFeeds _routes;
    tFeeds _drivers;
    tSignalHistory _input;
    tSignalHistory _shown;
};

// A terminal of the device. Any name will do. The line for high frequencies, with "HF" behind its name, is the same
// terminal as the plain one. Hold the simulation's lock while another thread may use it.
tSimulatedTerminal& terminalOf(tDevice&, std::string_view localName);

}
