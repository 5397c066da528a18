// Plays a counter of the timing chip, which chassis have. Its record tells its function, and its terminals tell what it
// counts. Like the engines it works only when it is asked, as of the times that are asked for. So it needs no buffer
// and loses no sample.
#include "engines/tMoment.h"
#include "engines/tScanReader.h"
#include "kvtmx5ru/tCounterSettings.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "records.h"

using namespace nKVTMX5R100;

namespace nSimulation
{
namespace
{

// One run of a counter, from its start to its stop.
class tCounterRun
{
public:
    tCounterRun(tDevice& chassis, const tCounterSettings& record)
        : _chassis(&chassis), _name("ctr" + std::to_string(record.resource.getIndex()) + "/"), _program(record.program)
    {}

    const tCounterProgram& program() const { return _program; }

    tSimulatedTerminal& terminal(const char* name) const { return terminalOf(*_chassis, _name + name); }
    const iDigitalSignal& input(const char* name) const { return terminal(name).signal(); }

    // Answers when the counter was armed. Without a trigger for that it is at the command to start.
    std::optional<tTime> arming(tTime until) const
    {
        if (!_program.timing.waitsForArm) return _started;
        return terminal(counterTerminal::arm).input().nextEdge(tEdge::rising, _started, until);
    }
    // Answers when the counter has begun: when it is armed, its start trigger may still have to come.
    std::optional<tTime> beginning(tTime until) const
    {
        const std::optional<tTime> armed = arming(until);
        if (!armed || !_program.timing.waitsForStart) return armed;
        return terminal(counterTerminal::start).input().nextEdge(tEdge::rising, *armed, until);
    }

private:
    tDevice* _chassis;
    std::string _name;
    tCounterProgram _program;
    tTime _started = now();
};

// The pulses that a counter puts out. The signal is high while the output is away from its idle level.
class tPulses final : public iDigitalSignal
{
public:
    explicit tPulses(const tCounterRun& run) : _run(run) {}

    bool levelAt(tTime time) const override
    {
        const std::optional<tTrain> train = _train(time);
        return train && time < train->end && train->pulses.levelAt(time);
    }

    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        const std::optional<tTrain> train = _train(until);
        return train ? train->pulses.countEdges(edge, from, std::min(until, train->end - instant), most) : tEdges();
    }

    long double frequencyAt(tTime time) const override
    {
        const std::optional<tTrain> train = _train(time);
        return train && train->end == never ? train->pulses.frequencyAt(time) : 0;
    }

    std::optional<tTime> end(tTime until) const
    {
        const std::optional<tTrain> train = _train(until);
        return train && train->end != never && train->end <= until ? std::optional(train->end) : std::nullopt;
    }

private:
    // The pulses of a run, which are a steady clock up to their end.
    struct tTrain
    {
        tPulseTrain pulses;
        tTime end;
    };

    std::optional<tTrain> _train(tTime until) const
    {
        const tCounterProgram& program = _run.program();
        const std::optional<tTime> begun = _run.beginning(until);
        const long double timebase = begun ? _run.input(counterTerminal::timebase).frequencyAt(*begun) : 0;
        const long double period = static_cast<long double>(program.highTicks) + program.lowTicks;
        if (timebase <= 0 || period == 0) return {};

        // The counter takes a tick to get going, so the first edge is one that others see.
        const tTime first = *begun + timeOf(std::max(program.delayTicks, 1u) / timebase);
        const uint64_t count = program.timing.pace == counterPace::onDemand ? 1 : program.timing.samples;
        const tTime active = timeOf((program.idlesHigh ? program.lowTicks : program.highTicks) / timebase);
        return tTrain{{first, timebase / period, active},
                      count == 0 ? never : std::min(first + timeOf((count * period - 1) / timebase), never)};
    }

    const tCounterRun _run;
};

// Takes the samples of a run, one after the other. Whoever wants to look ahead without taking any uses a copy.
class tSampler
{
public:
    struct tSample
    {
        tTime time;
        uint32_t value;
    };

    explicit tSampler(const tCounterRun& run) : _run(run), _latest(run.program().initialCount) {}

    bool isEndless() const { return _run.program().timing.samples == 0; }
    bool isOnDemand() const { return _run.program().timing.pace == counterPace::onDemand; }
    bool isComplete() const { return !isEndless() && _taken == _run.program().timing.samples; }
    // Answers the next sample, or nothing when there is none by the deadline.
    std::optional<tSample> next(tTime deadline);

private:
    bool _keepsCount() const
    {
        return _run.program().function == counterFunction::countEdges ||
               _run.program().function == counterFunction::decodeEncoder;
    }
    uint32_t _valueAt(tTime);
    void _countEdges(tTime until);
    void _decodeEncoder(tTime until);
    std::optional<tSample> _measure(tTime until);
    std::optional<tSample> _measureOnce(tTime until);

    tCounterRun _run;
    // What came before this time has been counted. It is empty until the triggers have come.
    std::optional<tTime> _from;
    tTime _lastTick{};
    uint32_t _latest;
    uint64_t _taken = 0;
    tEdge _firstEdge = tEdge::rising;
};

auto tSampler::next(tTime deadline) -> std::optional<tSample>
{
    // A count is known at any time, so a read on demand doesn't wait for an edge.
    const bool answersAtOnce = isOnDemand() && _keepsCount();
    if (!_from && (_from = _run.beginning(answersAtOnce ? now() : deadline))) _lastTick = *_from - instant;
    if (answersAtOnce) return tSample{now(), _from ? _valueAt(now()) : _latest};
    if (!_from || isComplete()) return {};

    std::optional<tSample> sample;
    if (_run.program().timing.pace != counterPace::byClock)
    {
        if (isOnDemand()) std::tie(_from, _firstEdge) = std::pair(std::max(*_from, now()), tEdge::rising);
        sample = _measure(deadline);
    }
    else if (const auto tick =
                 _run.input(counterTerminal::clock).nextEdge(tEdge::rising, _lastTick + instant, deadline))
        sample = tSample{_lastTick = *tick, _valueAt(*tick)};
    _taken += sample.has_value();
    return sample;
}

// Answers the count at a time. For a measurement, this is the last one that was finished by then.
uint32_t tSampler::_valueAt(tTime time)
{
    if (_run.program().function == counterFunction::countEdges)
        _countEdges(time);
    else if (_run.program().function == counterFunction::decodeEncoder)
        _decodeEncoder(time);
    else
        while (const std::optional<tSample> measured = _measure(time)) _latest = measured->value;
    return _latest;
}

// Counts in stretches during which neither the direction nor the pause input changes, and goes on from each reset.
void tSampler::_countEdges(tTime until)
{
    const tCounterProgram& program = _run.program();
    const iDigitalSignal& countsUp = _run.input(counterTerminal::auxiliary);
    const iDigitalSignal& runs = _run.input(counterTerminal::run);
    while (*_from <= until)
    {
        const tTime from = *_from;
        tTime end = until;
        for (const tEdge edge : {tEdge::rising, tEdge::falling})
            for (const iDigitalSignal* control : {&countsUp, &runs})
                end = control->nextEdge(edge, from + instant, end).value_or(end + instant) - instant;
        const auto reset =
            program.resets ? _run.input(counterTerminal::measured).nextEdge(tEdge::rising, from, end) : std::nullopt;
        end = reset.value_or(end);

        const auto edges = static_cast<uint32_t>(
            _run.input(counterTerminal::counted).countEdges(tEdge::rising, from, end, countless).count);
        const bool isUp = program.direction == 0 ? countsUp.levelAt(from) : program.direction > 0;
        if (!program.timing.canPause || runs.levelAt(from)) _latest += isUp ? edges : 0 - edges;
        if (reset) _latest = program.resetCount;
        _from = end + instant;
    }
}

// Adds up the steps of an encoder with two signals, A and B. The count goes up while A leads B.
void tSampler::_decodeEncoder(tTime until)
{
    const iDigitalSignal& a = _run.input(counterTerminal::counted);
    const iDigitalSignal& b = _run.input(counterTerminal::auxiliary);
    const auto add = [&](const iDigitalSignal& signal, tEdge edge, const iDigitalSignal& other, int whileLow,
                         int whileHigh) {
        for (auto time = signal.nextEdge(edge, *_from, until); time;
             time = signal.nextEdge(edge, *time + instant, until))
            _latest += static_cast<uint32_t>(other.levelAt(*time) ? whileHigh : whileLow);
    };
    // How many edges of a period count: 1, 2 or 4. 0 stands for an encoder that sends a pulse on A for each step up,
    // and one on B for each step down.
    const uint32_t counts = _run.program().countsPerPulse;
    if (counts == 0)
    {
        add(a, tEdge::rising, b, 1, 1);
        add(b, tEdge::rising, a, -1, -1);
    }
    else
    {
        add(a, tEdge::rising, b, 1, counts > 1 ? -1 : 0);
        add(a, tEdge::falling, b, -1, counts > 1 ? 1 : 0);
    }
    if (counts == 4)
    {
        add(b, tEdge::rising, a, -1, 1);
        add(b, tEdge::falling, a, 1, -1);
    }
    _from = std::max(*_from, until + instant);
}

// A counter that is full before the measurement ends has measured nothing, and goes on with the next.
auto tSampler::_measure(tTime until) -> std::optional<tSample>
{
    std::optional<tSample> measured;
    while ((measured = _measureOnce(until)) && measured->value == UINT32_MAX)
    {
        outputDebugString("A counter of the timing chip was full before its measurement ended\n");
        _latest = 0;
    }
    return measured;
}

// Measures the time between two edges in ticks of the timebase: it finds the edge that begins the measurement, the one
// that ends it, and counts what comes between them.
auto tSampler::_measureOnce(tTime until) -> std::optional<tSample>
{
    using namespace counterFunction;
    const tCounterProgram& program = _run.program();
    const iDigitalSignal& measured = _run.input(counterTerminal::measured);
    const iDigitalSignal& timebase = _run.input(counterTerminal::timebase);
    // The gate is the exception: it is timed by the timebase, and counts the signal.
    const bool isGate = program.function == countInGate;
    const iDigitalSignal& closing = isGate ? timebase : measured;
    const iDigitalSignal& opening = program.function == timeTwoEdges ? _run.input(counterTerminal::auxiliary) : closing;
    const bool endsAtOtherEdge = program.function == timePulse || program.function == timeHalfPeriods;
    const uint64_t edges = std::max(isGate ? program.gateTicks : program.periods, 1u);

    const std::optional<tTime> begin = opening.nextEdge(_firstEdge, *_from, until);
    if (!begin) return {};
    const tEdges end =
        closing.countEdges(endsAtOtherEdge ? opposite(_firstEdge) : _firstEdge, *begin + instant, until, edges);
    if (end.count < edges) return {};

    _from = end.last;
    if (program.function == timeHalfPeriods) _firstEdge = opposite(_firstEdge);
    const tEdges counted =
        (isGate ? measured : timebase).countEdges(tEdge::rising, *begin + instant, end.last, UINT32_MAX);
    return tSample{end.last, static_cast<uint32_t>(counted.count)};
}

// The host's end of a counter task. A read takes samples as they come due, and lets simulated time pass meanwhile.
class tCounterStream final : public nKVSCL100::iInputStream
{
public:
    uint32_t read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer, nKVSCL100::iReadCompletion*,
                  tStatus2& status) override
    {
        if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
        if (buffer.size() != size_t{scans} * sizeof(uint32_t)) report(status, statuses::internalFault);
        if (status.isError()) return 0;
        const auto guard = tSimulation::inUse()->lock();
        if (!sampler) return 0;

        const tTime deadline = deadlineAfter(timeoutMs);
        for (uint32_t taken = 0; taken < scans; ++taken)
        {
            const auto sample = sampler->next(deadline);
            if (!sample && !sampler->isComplete()) runOut(deadline);
            if (!sample) return taken;
            waitUntil(sample->time);
            std::ranges::copy(bytesOf(sample->value), &buffer[taken * sizeof(uint32_t)]);
        }
        return scans;
    }

    uint32_t getAvailableScans(tStatus2& status) override
    {
        if (status.isError() || !tSimulation::inUse()) return 0;
        const auto guard = tSimulation::inUse()->lock();
        if (!sampler || sampler->isOnDemand()) return 0;
        uint32_t count = 0;
        for (tSampler ahead = *sampler; count < UINT32_MAX && ahead.next(now());) ++count;
        return count;
    }

    std::optional<tTime> end(tTime until) const
    {
        if (!sampler || sampler->isOnDemand()) return now();
        if (sampler->isEndless()) return {};
        tTime last = now();
        tSampler ahead = *sampler;
        while (const auto sample = ahead.next(until)) last = sample->time;
        return ahead.isComplete() ? std::optional(last) : std::nullopt;
    }

    std::optional<tSampler> sampler;
};

// The primitive itself. An input counter is also the stream of its samples; an output counter drives its terminal.
class tCounter : public tSimulatedPrimitive, public nKVSCL100::iInputStreamPrimitiveSupervisor
{
public:
    static inline tClassKey<tCounter> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iInputStreamPrimitiveSupervisor>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    nKVSCL100::iInputStream* getInputStream(tStatus2& status) override { return status.isError() ? nullptr : &_stream; }

    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        _stop();
        _idleLevel = nullptr;
    }

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        using namespace controls::supervisor;
        if (code == waitUntilCounterIsDone)
            return {bytesOf(uint32_t{_awaitEnd(deadlineAfter(numberAt<uint32_t>(in, 0)))})};
        if (code == stop || code == controls::device::reportSyncLoss) _stop();
        if (code == controls::device::reportSyncLoss) return {};
        if (code == uncommit) _idleLevel = nullptr;
        if (code == commit || (code == start && hasAccepted(commit)))
        {
            const auto* record = castTo<tCounterSettings>(getSettings());
            tDevice* chassis = record ? simulation.findDevice(record->resource.getGUID()) : nullptr;
            if (!chassis) return {.status = statuses::notSupported};
            _begin(tCounterRun(*chassis, *record), code == start);
        }
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }

    // An output shows its idle level from the commit on, and its pulses from the start on.
    void _begin(const tCounterRun& run, bool starts)
    {
        if (starts)
        {
            const auto arming = [run](tTime until) { return run.arming(until); };
            const auto beginning = [run](tTime until) { return run.beginning(until); };
            _shownTriggers = {run.terminal(counterTerminal::arm).drive(std::make_shared<tMoment>(arming)),
                              run.terminal(counterTerminal::start).drive(std::make_shared<tMoment>(beginning))};
        }
        tSimulatedTerminal& output = run.terminal(counterTerminal::output);
        const bool idlesHigh = run.program().idlesHigh;
        if (!starts)
            _idleLevel = output.drive(steadyLevel(idlesHigh));
        else if (run.program().function != counterFunction::makePulses)
            _stream.sampler.emplace(run);
        else
        {
            _pulses = std::make_shared<tPulses>(run);
            _drivenPulses = output.drive(idlesHigh ? inverted(_pulses) : _pulses);
        }
    }

    void _stop()
    {
        _stream.sampler.reset();
        _pulses = nullptr;
        _drivenPulses = nullptr;
        _shownTriggers = {};
    }

    bool _awaitEnd(tTime deadline)
    {
        const std::optional<tTime> end = _pulses ? _pulses->end(deadline) : _stream.end(deadline);
        end ? waitUntil(*end) : runOut(deadline);
        return end.has_value();
    }

    tCounterStream _stream;
    std::shared_ptr<const tPulses> _pulses;
    tTerminalHold _idleLevel, _drivenPulses;
    std::array<tTerminalHold, 2> _shownTriggers;
};

const tPrimitiveRegistration<tCounter, counterSupervisorClassName> registration;

}
}
