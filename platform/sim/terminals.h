// The signals on the terminals of simulated devices. A terminal shows what its device drives onto it; else what a route
// brings it; else its output latch, while it is an output; else what is applied to it for good, such as an oscillator
// or a test's signal; else it is low. It remembers what it showed, so questions about the past get the same answers
// after routes have changed.
//
// Going over from one signal to another makes no edge: laying a route triggers nothing.
#pragma once

#include "sim/signals.h"
#include "sim/tDevice.h"

#include <list>

namespace nSimulation
{

// One signal after another.
class tSignalHistory final : public iDigitalSignal
{
public:
    // Null is low. It replaces what was to come from that time on.
    void continueWith(tDigitalSignal, tTime from = now());

    bool levelAt(tTime) const override;
    tEdges countEdges(tEdge, tTime from, tTime until, uint64_t most) const override;
    long double frequencyAt(tTime) const override;

private:
    struct tStretch
    {
        tTime from;
        tDigitalSignal signal;
    };

    std::vector<tStretch>::const_iterator _stretchAt(tTime) const;
    template <class Ask> auto _ask(const tStretch&, Ask) const;

    std::vector<tStretch> _stretches{{tTime::min(), nullptr}};
    mutable bool _isBeingAsked = false;
};

// Keeps a signal or a route on a terminal as long as it exists. It may outlive the simulation.
using tTerminalHold = std::shared_ptr<void>;

class tSimulatedTerminal : public std::enable_shared_from_this<tSimulatedTerminal>
{
public:
    void apply(tDigitalSignal);
    // Null while it is no output.
    void setLatch(tDigitalSignal);
    [[nodiscard]] tTerminalHold drive(tDigitalSignal);
    [[nodiscard]] tTerminalHold connect(const tSimulatedTerminal& source, bool inverts);
    // From that time on it shows this, whatever drives it; for null, what is applied to it. `never` calls that off.
    void overrule(tTime from, tDigitalSignal);

    const iDigitalSignal& signal() const { return _shown; }
    // Without what its own device drives: an engine takes in its start trigger here, and shows the moment it started.
    const iDigitalSignal& input() const { return _input; }

    // The other end of the route that ends here, if there is one.
    const tSimulatedTerminal* source() const { return _routes.empty() ? nullptr : _routes.back().source; }
    // Over any number of routes.
    bool isFedBy(const tSimulatedTerminal&) const;

private:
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

// Any name will do. The line for high frequencies, with "HF" behind its name, is the same terminal as the plain one.
// Hold the simulation's lock while another thread may use it.
tSimulatedTerminal& terminalOf(tDevice&, std::string_view localName);

}
