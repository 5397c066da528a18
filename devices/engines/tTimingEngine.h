// A timing engine of a chassis, whatever it paces. It waits for its start trigger, then ticks with its sample clock
// while it isn't paused, until it has counted its ticks or is stopped. All of these come from the routes that end on
// its terminals ("ai/StartTrigger"), on which it shows in turn when it starts and ticks.
#pragma once

#include "sim/terminals.h"

namespace nSimulation
{

struct tRunPlan
{
    // Of its timebase, and only when that is routed to the sample clock.
    uint32_t divisor = 0;
    uint32_t delayTicks = 0;

    uint64_t ticks = countless;   // after the reference trigger, if there is one
    uint64_t pretriggerTicks = 0; // before which it doesn't heed that trigger
    uint32_t records = 1;         // so many times it takes these ticks, each time at a trigger of its own
};

struct tEngineTerminals
{
    tEngineTerminals(tDevice& chassis, const std::string& engineName);

    // A trigger that comes from here is none, and a sample clock ticks when it is asked to.
    const tSimulatedTerminal& software;
    // A pause trigger that comes from here is none, inverted or not.
    const tSimulatedTerminal& high;
    tSimulatedTerminal& timebase;
    tSimulatedTerminal& sampleClock;
    tSimulatedTerminal& startTrigger;
    tSimulatedTerminal& referenceTrigger;
    tSimulatedTerminal& pauseTrigger;
};

// From one start of an engine to its stop. Each answer is empty when it hasn't happened by the time given.
class tEngineRun
{
public:
    tEngineRun(const tEngineTerminals&, const tRunPlan&, tTime armed = now());
    void stop() { _lastMoment = now() - instant; }
    // The period that has begun ends as it would have.
    void changeDivisor(uint32_t);

    bool ticksOnDemand() const { return _ticksOnDemand; }
    bool isStopped() const { return _lastMoment != never; }

    std::optional<tTime> start(tTime until) const;
    std::optional<tTime> reference(tTime until) const;
    // Ticks before this were too early for the reference trigger.
    std::optional<tTime> firstThatCounts(tTime until) const;
    std::optional<tTime> lastTick(tTime until) const;
    tEdges ticks(tTime from, tTime until, uint64_t most) const;

private:
    // Remembers how far it has looked, as long as no signal changes.
    class tSearch
    {
    public:
        template <class Look> std::optional<tTime> find(tTime until, Look) const;

    private:
        mutable uint64_t _revision = 0;
        mutable tTime _searched{};
        mutable std::optional<tTime> _found;
    };

    struct tDivisorChange
    {
        tTime firstTick;
        uint32_t divisor;
    };

    std::optional<tTime> _endOfRecord(tTime until) const;
    // Null while this one lasts, and after the last.
    const tEngineRun* _nextRecord(tTime until) const;
    tEdges _endlessTicks(tTime from, tTime until, uint64_t most) const;
    tEdges _dividedTicks(tTime started, tTime from, tTime until, uint64_t most, bool heedsPause) const;
    tEdges _unpaused(const iDigitalSignal& clock, tTime from, tTime until, uint64_t most) const;
    std::optional<tTime> _nthTick(uint64_t n, tTime from, tTime until) const;

    const tEngineTerminals _terminals;
    tRunPlan _plan;
    std::vector<tDivisorChange> _divisorChanges;
    const tTime _armed;
    tTime _lastMoment = never;
    const bool _startsAtOnce, _hasReference, _canPause, _dividesTimebase, _ticksOnDemand;
    tSearch _start, _reference, _lastTick;
    mutable std::unique_ptr<tEngineRun> _next;
};

class tTimingEngine
{
public:
    // "te0", or "Segment2/ai" in a chassis with segments.
    tTimingEngine(tDevice& chassis, const std::string& name);
    ~tTimingEngine() { stop(); }

    const tEngineTerminals& terminals() const { return _terminals; }
    bool isRunning() const { return _run != nullptr; }

    std::shared_ptr<const tEngineRun> start(const tRunPlan&);
    void changeDivisor(uint32_t);
    void stop();

private:
    const tEngineTerminals _terminals;
    std::shared_ptr<tEngineRun> _run;
    std::vector<tTerminalHold> _whileIdle, _whileRunning;
};

}
