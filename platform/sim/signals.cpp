#include "sim/signals.h"

#include "sim/tSimulation.h"

#include <cmath>

namespace nSimulation
{
namespace
{

constexpr long double unitsPerSecond = tTime::period::den;

// Counts the replacements of signals.
std::atomic<uint64_t> revision{1};

tTime timeOfUnits(long double units)
{
    if (!(units < never.count())) return never;
    return tTime(std::llroundl(std::max<long double>(units, -never.count())));
}

// A signal that changes its level at listed times.
class tToggles final : public iDigitalSignal
{
public:
    tToggles(std::vector<tTime> times, bool startsHigh) : _times(std::move(times)), _startsHigh(startsHigh) {}

    bool levelAt(tTime time) const override
    {
        return _startsHigh != ((std::ranges::upper_bound(_times, time) - _times.begin()) % 2 != 0);
    }
    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        return countAmong(_times, (edge == tEdge::rising) == _startsHigh ? 1 : 0, 2, from, until, most);
    }

private:
    std::vector<tTime> _times;
    bool _startsHigh;
};

class tInverted final : public iDigitalSignal
{
public:
    explicit tInverted(tDigitalSignal signal) : _signal(std::move(signal)) {}

    bool levelAt(tTime time) const override { return !_signal->levelAt(time); }
    tEdges countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const override
    {
        return _signal->countEdges(opposite(edge), from, until, most);
    }
    long double frequencyAt(tTime time) const override { return _signal->frequencyAt(time); }

private:
    tDigitalSignal _signal;
};

// An event whenever one of several signals rises. Two that rise together make one event.
class tAnyRisingEdge final : public tEvents
{
public:
    explicit tAnyRisingEdge(std::vector<tDigitalSignal> signals) : _signals(std::move(signals)) {}

    tEdges countEvents(tTime from, tTime until, uint64_t most) const override
    {
        tEdges events;
        for (; events.count < most; from = events.last + instant)
        {
            std::optional<tTime> first;
            for (const tDigitalSignal& signal : _signals)
                if (const auto edge = signal->nextEdge(tEdge::rising, from, first.value_or(until))) first = edge;
            if (!first) break;
            events.add({1, *first});
        }
        return events;
    }

private:
    std::vector<tDigitalSignal> _signals;
};

}

tTime timeOf(long double seconds)
{
    return timeOfUnits(seconds * unitsPerSecond);
}

double secondsOf(tTime time)
{
    return std::chrono::duration<double>(time).count();
}

tTime now()
{
    const tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return {};
    return std::min(simulation->clock.elapsed(), std::chrono::floor<std::chrono::nanoseconds>(never));
}

void waitUntil(tTime time)
{
    tSimulation* simulation = tSimulation::inUse();
    if (simulation && time >= now())
        simulation->clock.advance(std::chrono::ceil<std::chrono::nanoseconds>(time + instant - now()));
}

std::optional<tTime> iDigitalSignal::nextEdge(tEdge edge, tTime from, tTime until) const
{
    const tEdges found = countEdges(edge, from, until, 1);
    return found.count != 0 ? std::optional(found.last) : std::nullopt;
}

// A period has at least two units, so that there is a time between the edges.
tPulseTrain::tPulseTrain(tTime firstEdge, long double frequency, tTime highTime)
    : _firstEdge(firstEdge), _frequency(frequency), _period(std::max(unitsPerSecond / frequency, 2.0L)),
      _highTime(highTime)
{}

tTime tPulseTrain::_riseTime(uint64_t number) const
{
    return number == 0 ? _firstEdge : timeOfUnits(_firstEdge.count() + number * _period);
}

uint64_t tPulseTrain::_risesBefore(tTime time) const
{
    time = std::min(time, never);
    if (time <= _firstEdge) return 0;
    // Rounding may put the estimate one off.
    auto count = static_cast<uint64_t>((time - _firstEdge).count() / _period);
    while (_riseTime(count) < time) ++count;
    while (_riseTime(count - 1) >= time) --count;
    return count;
}

bool tPulseTrain::levelAt(tTime time) const
{
    const uint64_t rises = _risesBefore(time + instant);
    return rises != 0 && time - _riseTime(rises - 1) < _highTime;
}

tEdges tPulseTrain::countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const
{
    if (from > until) return {};
    const tTime lag = edge == tEdge::rising ? tTime() : _highTime;
    const uint64_t first = _risesBefore(from - lag);
    const uint64_t count = std::min(_risesBefore(until - lag + instant) - first, most);
    return count == 0 ? tEdges() : tEdges{count, _riseTime(first + count - 1) + lag};
}

tEdges tEvents::countEdges(tEdge edge, tTime from, tTime until, uint64_t most) const
{
    const tTime lag = edge == tEdge::rising ? tTime() : instant;
    const tEdges events = countEvents(from - lag, until - lag, most);
    return {events.count, events.last + lag};
}

tEdges countAmong(const std::vector<tTime>& times, size_t first, size_t step, tTime from, tTime until, uint64_t most)
{
    const auto countBefore = [&](tTime time) -> size_t {
        const auto index = static_cast<size_t>(std::ranges::lower_bound(times, time) - times.begin());
        return index <= first ? 0 : (index - first + step - 1) / step;
    };
    if (from > until) return {};
    const size_t skipped = countBefore(from);
    const uint64_t count = std::min<uint64_t>(countBefore(until + instant) - skipped, most);
    return count == 0 ? tEdges() : tEdges{count, times[first + (skipped + count - 1) * step]};
}

tDigitalSignal steadyLevel(bool high)
{
    return edgesAt({}, high);
}

tDigitalSignal squareWave(long double frequency, tTime firstEdge)
{
    return std::make_shared<tPulseTrain>(firstEdge, frequency, timeOf(0.5 / frequency));
}

tDigitalSignal edgesAt(std::vector<tTime> times, bool startsHigh)
{
    return std::make_shared<tToggles>(std::move(times), startsHigh);
}

tDigitalSignal inverted(tDigitalSignal signal)
{
    return std::make_shared<tInverted>(std::move(signal));
}

tDigitalSignal anyRisingEdge(std::vector<tDigitalSignal> signals)
{
    return std::make_shared<tAnyRisingEdge>(std::move(signals));
}

uint64_t signalRevision()
{
    return revision;
}

void noteSignalChange()
{
    ++revision;
}

}
