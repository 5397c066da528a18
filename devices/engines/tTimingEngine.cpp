/*
 * Works out when a sample clock ticks by searching the signals on its terminals up to a given
 * time. tTimingEngine makes a run and puts its ticks and triggers on the terminals as signals. In
 * the run, ticks() goes from record to record, and takes the ticks of each from _endlessTicks(),
 * which divides the timebase or uses the terminal's own clock, less the pauses. Searches for
 * triggers and ends are cached until the signal revision changes.
 */
#include "engines/tTimingEngine.h"

#include "engines/tMoment.h"

#include <utility>

namespace nSimulation
{
namespace
{

using tRun = std::shared_ptr<const tEngineRun>;

// The ticks of a run, as a signal on the terminal of the sample clock.
class tTicks final : public tEvents
{
public:
    explicit tTicks(tRun run) : _run(std::move(run)) {}

    tEdges countEvents(tTime from, tTime until, uint64_t most) const override { return _run->ticks(from, until, most); }

private:
    tRun _run;
};

}

tEngineTerminals::tEngineTerminals(tDevice& chassis, const std::string& engineName)
    : software(terminalOf(chassis, "Software")), high(terminalOf(chassis, "High")),
      timebase(terminalOf(chassis, engineName + "/SampleClockTimebase")),
      sampleClock(terminalOf(chassis, engineName + "/SampleClock")),
      startTrigger(terminalOf(chassis, engineName + "/StartTrigger")),
      referenceTrigger(terminalOf(chassis, engineName + "/ReferenceTrigger")),
      pauseTrigger(terminalOf(chassis, engineName + "/PauseTrigger"))
{}

template <class Look> std::optional<tTime> tEngineRun::tSearch::find(tTime until, Look look) const
{
    if (_revision != signalRevision())
    {
        _revision = signalRevision();
        _searched = tTime::min();
        _found.reset();
    }
    if (!_found && until > _searched)
    {
        // Set before the look, so a search that leads back to itself finds nothing instead of
        // recursing without end.
        _searched = until;
        _found = look(until);
    }
    // A longer search may have found something later than until: with an event at 70, a question
    // up to 50 gets nothing. So look has to answer the first event there is.
    return _found && *_found <= until ? _found : std::nullopt;
}

tEngineRun::tEngineRun(const tEngineTerminals& terminals, const tRunPlan& plan, tTime armed)
    : _terminals(terminals), _plan(plan), _armed(armed),
      _startsAtOnce(terminals.startTrigger.source() == &terminals.software),
      _hasReference(terminals.referenceTrigger.source() && terminals.referenceTrigger.source() != &terminals.software),
      _canPause(terminals.pauseTrigger.source() && terminals.pauseTrigger.source() != &terminals.high),
      _dividesTimebase(terminals.sampleClock.source() == &terminals.timebase),
      _ticksOnDemand(terminals.sampleClock.source() == &terminals.software)
{}

std::optional<tTime> tEngineRun::start(tTime until) const
{
    return _start.find(std::min(until, _lastMoment), [&](tTime end) {
        return _startsAtOnce ? _armed : _terminals.startTrigger.input().nextEdge(tEdge::rising, _armed, end);
    });
}

std::optional<tTime> tEngineRun::reference(tTime until) const
{
    if (!_hasReference) return {};
    return _reference.find(std::min(until, _lastMoment), [&](tTime end) -> std::optional<tTime> {
        // The reference trigger counts only after enough pretrigger samples have been taken.
        const auto ready = _plan.pretriggerTicks == 0 ? start(end) : _nthTick(_plan.pretriggerTicks, _armed, end);
        if (!ready) return {};
        // An edge at the very moment of readiness is too early. With 100 pretrigger ticks, the
        // first edge after the 100th tick counts.
        return _terminals.referenceTrigger.input().nextEdge(tEdge::rising, *ready + instant, end);
    });
}

std::optional<tTime> tEngineRun::firstThatCounts(tTime until) const
{
    if (!_hasReference) return _armed;
    const std::optional<tTime> trigger = reference(until);
    if (!trigger) return {};
    // Of the ticks before the trigger, only the last ones are wanted.
    const uint64_t tooEarly = _endlessTicks(_armed, *trigger - instant, countless).count - _plan.pretriggerTicks;
    // With 130 ticks before the trigger and 100 pretrigger ticks, the first 30 are dropped.
    // tooEarly can't fall below zero, because reference() accepts no trigger before the pretrigger
    // ticks have come.
    return tooEarly == 0 ? _armed : _endlessTicks(_armed, *trigger, tooEarly).last + instant;
}

std::optional<tTime> tEngineRun::_endOfRecord(tTime until) const
{
    if (_plan.ticks == countless) return {};
    return _lastTick.find(std::min(until, _lastMoment), [&](tTime end) -> std::optional<tTime> {
        const std::optional<tTime> from = _hasReference ? reference(end) : _armed;
        if (!from) return {};
        // A tick at the reference trigger itself belongs after it, so a record that wants no ticks
        // from there on ends one instant earlier.
        return _plan.ticks == 0 ? *from - instant : _nthTick(_plan.ticks, *from, end);
    });
}

const tEngineRun* tEngineRun::_nextRecord(tTime until) const
{
    const std::optional<tTime> end = _plan.records > 1 ? _endOfRecord(until) : std::nullopt;
    if (!end) return nullptr;
    tRunPlan rest = _plan;
    --rest.records;
    // The next record is made anew only if this one's end has moved, so its cached searches live
    // on otherwise. This run owns it.
    if (!_next || _next->_armed != *end + instant)
        _next = std::make_unique<tEngineRun>(_terminals, rest, *end + instant);
    return _next.get();
}

// Of 3 records, all have to end by then: _nextRecord() answers null at the first that hasn't.
std::optional<tTime> tEngineRun::lastTick(tTime until) const
{
    until = std::min(until, _lastMoment);
    const tEngineRun* record = this;
    while (record && record->_plan.records > 1) record = record->_nextRecord(until);
    return record ? record->_endOfRecord(until) : std::nullopt;
}

tEdges tEngineRun::ticks(tTime from, tTime until, uint64_t most) const
{
    // Later records aren't given this run's _lastMoment, so the limit has to go into until.
    until = std::min(until, _lastMoment);
    tEdges found;
    for (const tEngineRun* record = this; record && found.count < most; record = record->_nextRecord(until))
    {
        // In the first record, pretrigger ticks that are to be dropped count too, unless the
        // caller begins at firstThatCounts(). In later records they are left out here.
        const std::optional<tTime> first = record == this ? from : record->firstThatCounts(until);
        if (!first) break;
        const tTime end = record->_endOfRecord(until).value_or(until);
        if (end >= from) found.add(record->_endlessTicks(std::max(from, *first), end, most - found.count));
    }
    return found;
}

// n has to be at least 1, as there is no last tick otherwise. Both callers handle 0 themselves.
std::optional<tTime> tEngineRun::_nthTick(uint64_t n, tTime from, tTime until) const
{
    const tEdges counted = _endlessTicks(from, until, n);
    return counted.count == n ? std::optional(counted.last) : std::nullopt;
}

tEdges tEngineRun::_endlessTicks(tTime from, tTime until, uint64_t most) const
{
    const std::optional<tTime> started = start(until);
    if (!started) return {};
    from = std::max(from, *started);
    if (!_dividesTimebase) return _unpaused(_terminals.sampleClock.input(), from, until, most);
    return _dividedTicks(*started, from, until, most, true);
}

tEdges tEngineRun::_dividedTicks(tTime started, tTime from, tTime until, uint64_t most, bool heedsPause) const
{
    // The rate is read once, at the start. At 1,000,000 Hz with a delay of 10 and a divisor of
    // 1000, ticks begin 10 microseconds after the start and follow every millisecond.
    const long double timebase = _terminals.timebase.signal().frequencyAt(started);
    if (timebase <= 0 || _plan.divisor == 0) return {};
    tEdges found;
    // Between two changes of the divisor the ticks are a steady clock, so they are counted stretch by stretch.
    tDivisorChange stretch{started + timeOf(_plan.delayTicks / timebase), _plan.divisor};
    for (auto next = _divisorChanges.begin();; stretch = *next++)
    {
        const bool isLast = next == _divisorChanges.end();
        // The tick of a change belongs to the new stretch, so the old one ends an instant before
        // it and the tick isn't counted twice.
        const tTime end = isLast ? until : std::min(until, next->firstTick - instant);
        const tPulseTrain clock(stretch.firstTick, timebase / stretch.divisor);
        if (from <= end)
            found.add(heedsPause ? _unpaused(clock, from, end, most - found.count)
                                 : clock.countEdges(tEdge::rising, from, end, most - found.count));
        if (isLast) return found;
    }
}

void tEngineRun::changeDivisor(uint32_t divisor)
{
    const std::optional<tTime> started = start(now());
    // The period under way runs to its end, and the new divisor holds from the next tick. Pauses
    // are ignored, as the divided clock runs on behind them. Of two changes before the same tick,
    // the later wins, since the first gets an empty stretch.
    const tEdges next = started ? _dividedTicks(*started, now() + instant, never, 1, false) : tEdges();
    if (next.count == 0)
        _plan.divisor = divisor;
    else
        _divisorChanges.push_back({next.last, divisor});
    noteSignalChange();
}

// The engine runs while the pause trigger is high. Each round takes the ticks up to the next pause, or skips one.
tEdges tEngineRun::_unpaused(const iDigitalSignal& clock, tTime from, tTime until, uint64_t most) const
{
    if (!_canPause) return clock.countEdges(tEdge::rising, from, until, most);
    const iDigitalSignal& gate = _terminals.pauseTrigger.input();
    tEdges passed;
    while (passed.count < most)
    {
        // Take ticks at 1 to 6 and a gate that starts high, falls at 3.5 and rises at 5.5. The
        // first round passes 1 to 3, the second meets tick 4 and skips to 5.5, the third passes 6.
        // Skipped ticks don't count towards most, so a pause lengthens a finite record.
        const tEdges wanted = clock.countEdges(tEdge::rising, from, until, most - passed.count);
        if (wanted.count == 0) break;
        const tTime tick = *clock.nextEdge(tEdge::rising, from, until);
        if (gate.levelAt(tick))
        {
            from = gate.nextEdge(tEdge::falling, tick + instant, wanted.last).value_or(wanted.last + instant);
            passed.add(clock.countEdges(tEdge::rising, tick, from - instant, wanted.count));
        }
        else
            from = gate.nextEdge(tEdge::rising, tick + instant, until).value_or(until + instant);
    }
    return passed;
}

tTimingEngine::tTimingEngine(tDevice& chassis, const std::string& name) : _terminals(chassis, name)
{
    for (auto* terminal : {&_terminals.sampleClock, &_terminals.startTrigger, &_terminals.referenceTrigger})
        _whileIdle.push_back(terminal->drive(nullptr));
}

std::shared_ptr<const tEngineRun> tTimingEngine::start(const tRunPlan& plan)
{
    stop();
    _run = std::make_shared<tEngineRun>(_terminals, plan);
    // Each closure shares its own run, so the signals keep answering for it after stop() has
    // emptied _run.
    const auto start = [run = _run](tTime until) { return run->start(until); };
    const auto reference = [run = _run](tTime until) { return run->reference(until); };
    _whileRunning = {_terminals.sampleClock.drive(std::make_shared<tTicks>(_run)),
                     _terminals.startTrigger.drive(std::make_shared<tMoment>(start)),
                     _terminals.referenceTrigger.drive(std::make_shared<tMoment>(reference))};
    return _run;
}

void tTimingEngine::changeDivisor(uint32_t divisor)
{
    if (_run) _run->changeDivisor(divisor);
}

void tTimingEngine::stop()
{
    // Whoever shares the run can still ask for its ticks after this. A second stop() finds no run
    // and does nothing to it.
    if (_run) std::exchange(_run, nullptr)->stop();
    _whileRunning.clear();
}

}
