// A timing engine of a chassis, whatever it paces. It waits for its start trigger, and then ticks with its sample clock
// while it isn't paused, until it has counted its ticks or is stopped.
//
// Clocks and triggers come from the routes that end on the engine's terminals, such as "ai/StartTrigger". On the same
// terminals the engine shows in turn when it starts and ticks, so that others can follow it.
//
// Nothing runs in the background. An engine computes its ticks when somebody asks for them.
#pragma once

#include "sim/terminals.h"

namespace nSimulation
{

// How a task wants its engine to run.
struct tRunPlan
{
    // By what the timebase is divided to make the sample clock. This and the delay only count when the timebase is
    // routed to the sample clock.
    uint32_t divisor = 0;
    // How many timebase ticks pass from the start trigger to the first tick.
    uint32_t delayTicks = 0;

    // How many ticks the engine counts: from the reference trigger on if there is one, else from the start.
    uint64_t ticks = countless;
    // How many ticks have to pass before the engine heeds the reference trigger.
    uint64_t pretriggerTicks = 0;
    // How many times the engine takes these ticks, each time at a trigger of its own.
    uint32_t records = 1;
};

// The terminals at which an engine takes in its clocks and triggers.
struct tEngineTerminals
{
    tEngineTerminals(tDevice& chassis, const std::string& engineName);

    // A trigger that comes from here doesn't exist: the engine starts at once. A sample clock that comes from here
    // ticks whenever the host asks for a scan.
    const tSimulatedTerminal& software;
    // A pause trigger that comes from here doesn't exist, whether or not the route inverts it.
    const tSimulatedTerminal& high;
    tSimulatedTerminal& timebase;
    tSimulatedTerminal& sampleClock;
    tSimulatedTerminal& startTrigger;
    tSimulatedTerminal& referenceTrigger;
    tSimulatedTerminal& pauseTrigger;
};

// One run of an engine, from its start to its stop. It answers when things happen, given a time until which to look; an
// empty answer means that they haven't happened by then.
class tEngineRun
{
public:
    // The engine begins to wait for its trigger at the time `armed`.
    tEngineRun(const tEngineTerminals&, const tRunPlan&, tTime armed = now());
    void stop() { _lastMoment = now() - instant; }
    // The period that has begun ends as it would have.
    void changeDivisor(uint32_t);

    bool ticksOnDemand() const { return _ticksOnDemand; }
    bool isStopped() const { return _lastMoment != never; }

    // Answers when the start trigger has come.
    std::optional<tTime> start(tTime until) const;
    // Answers when the reference trigger has come.
    std::optional<tTime> reference(tTime until) const;
    // Answers from which time on ticks belong to the task. With a reference trigger, earlier ones were more than the
    // wanted pretrigger samples.
    std::optional<tTime> firstThatCounts(tTime until) const;
    // Answers when the engine has counted all of its ticks.
    std::optional<tTime> lastTick(tTime until) const;
    // Answers the first ticks between two times, at most so many.
    tEdges ticks(tTime from, tTime until, uint64_t most) const;

private:
    // Remembers a moment that was searched for, and how far the search has looked. It begins anew when any signal has
    // changed, since the future may then be another.
    class tSearch
    {
    public:
        template <class Look> std::optional<tTime> find(tTime until, Look) const;

    private:
        mutable uint64_t _revision = 0;
        mutable tTime _searched{};
        mutable std::optional<tTime> _found;
    };

    // From which tick on another divisor counts.
    struct tDivisorChange
    {
        tTime firstTick;
        uint32_t divisor;
    };

    std::optional<tTime> _endOfRecord(tTime until) const;
    // Answers the run for the next of several records. It is null while this record lasts, and after the last one.
    const tEngineRun* _nextRecord(tTime until) const;
    // Answers ticks as if the engine didn't count them.
    tEdges _endlessTicks(tTime from, tTime until, uint64_t most) const;
    // Answers the ticks of a clock that the engine makes of its timebase.
    tEdges _dividedTicks(tTime started, tTime from, tTime until, uint64_t most, bool heedsPause) const;
    // Answers the ticks of a clock that fall into times without a pause.
    tEdges _unpaused(const iDigitalSignal& clock, tTime from, tTime until, uint64_t most) const;
    // Answers the time of the nth tick from a time on.
    std::optional<tTime> _nthTick(uint64_t n, tTime from, tTime until) const;

    const tEngineTerminals _terminals;
    tRunPlan _plan;
    std::vector<tDivisorChange> _divisorChanges;
    const tTime _armed;
    tTime _lastMoment = never;
    const bool _startsAtOnce, _hasReference, _canPause, _dividesTimebase, _ticksOnDemand;
    tSearch _start, _reference, _lastTick;
    // The run for the next record, once that has begun.
    mutable std::unique_ptr<tEngineRun> _next;
};

// An engine that a task has reserved. While it is idle its output terminals are silent.
class tTimingEngine
{
public:
    // The name is that in front of its terminals: "te0", or "Segment2/ai" in a chassis with segments.
    tTimingEngine(tDevice& chassis, const std::string& name);
    ~tTimingEngine() { stop(); }

    const tEngineTerminals& terminals() const { return _terminals; }
    bool isRunning() const { return _run != nullptr; }

    std::shared_ptr<const tEngineRun> start(const tRunPlan&);
    // Changes the rate of the run, if there is one.
    void changeDivisor(uint32_t);
    void stop();

private:
    const tEngineTerminals _terminals;
    std::shared_ptr<tEngineRun> _run;
    std::vector<tTerminalHold> _whileIdle, _whileRunning;
};

}
