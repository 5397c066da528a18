#include "counters/tModuleCounter.h"

#include "numbers/others.h"

#include <cmath>

namespace nSimulation
{
namespace
{

// The record numbers the sources of a reset. Eight of them are the module's lines.
constexpr int32_t firstResetLine = 8, lines = 8;

// A counter that is full before the measurement ends has measured nothing, and tells that it took too long.
tModuleCounter::tSample sampleOf(uint64_t ticks, uint32_t second = 0)
{
    if (ticks >= UINT32_MAX) return {.hasTimedOut = true};
    return {static_cast<uint32_t>(ticks), second};
}

// Answers the last moment before the signal changes its level, or `until` if that comes first.
tTime steadyUntil(const iDigitalSignal& signal, tTime from, tTime until)
{
    const tEdge away = signal.levelAt(from) ? tEdge::falling : tEdge::rising;
    return signal.nextEdge(away, from + instant, until).value_or(until + instant) - instant;
}

}

tModuleCounter::tModuleCounter(tDevice& module, const nKVMRX100::tCounterConfiguration& record, double timebaseRate)
    : _module(&module), _record(record), _timebaseRate(timebaseRate),
      _activeEdge(record.primaryInput.inverted ? tEdge::falling : tEdge::rising), _count(record.initialCount)
{}

const iDigitalSignal& tModuleCounter::_line(int32_t number) const
{
    return terminalOf(*_module, "PFI" + std::to_string(number)).signal();
}

uint64_t tModuleCounter::_ticksBetween(tTime from, tTime until) const
{
    const auto ticksAt = [&](tTime time) {
        return std::floor(time.count() * static_cast<long double>(_timebaseRate) / tTime::period::den);
    };
    return static_cast<uint64_t>(ticksAt(until) - ticksAt(from));
}

bool tModuleCounter::_isStale(tTime lastEvent, tTime time) const
{
    return _record.timeoutTicks != 0 && _ticksBetween(lastEvent, time) >= _record.timeoutTicks;
}

auto tModuleCounter::sample(std::optional<tTime> armed, tTime time) -> tSample
{
    const bool counts = _record.mode <= int32_t{counterMode::positionTwoPulse};
    if (!armed) return {counts ? _count : 0};
    const tTime from = std::max(*armed, std::exchange(_countedUntil, time) + instant);
    switch (_record.mode)
    {
    case counterMode::countEdges: return {_countEdges(from, time)};
    case counterMode::frequency:
    case counterMode::period: return _timePeriods(*armed, time);
    case counterMode::pulseWidth:
    case counterMode::dutyCycle: return _timePulse(*armed, time);
    }
    if (_steps.empty()) _steps.push_back({*armed, 0});
    _followEncoder(from, time);
    return counts ? tSample{_count} : _timeSteps(time);
}

// Counts in stretches during which neither the direction nor the pause input changes, and goes on from the last reset.
uint32_t tModuleCounter::_countEdges(tTime from, tTime until)
{
    const nKVMRX100::tCounterResetInput& reset = _record.resetInput;
    if (_record.resetEnabled && reset.source >= firstResetLine && reset.source < firstResetLine + lines)
    {
        const tEdge edge = reset.fallingEdge ? tEdge::falling : tEdge::rising;
        if (const tEdges resets = _line(reset.source - firstResetLine).countEdges(edge, from, until, countless);
            resets.count != 0)
            std::tie(_count, from) = std::pair(reset.resetCount, resets.last + instant);
    }

    const iDigitalSignal &direction = _line(_record.secondInput.pfiLine), &pause = _line(_record.thirdInput.pfiLine);
    while (from <= until)
    {
        tTime end = _record.externalDirection ? steadyUntil(direction, from, until) : until;
        if (_record.pauseEnabled) end = steadyUntil(pause, from, end);
        const bool isPaused = _record.pauseEnabled && pause.levelAt(from) != (_record.thirdInput.inverted != 0);
        const bool goesUp = _record.externalDirection ? direction.levelAt(from) : _record.countsUp != 0;
        const auto edges = static_cast<uint32_t>(
            _line(_record.primaryInput.pfiLine).countEdges(_activeEdge, from, end, countless).count);
        if (!isPaused) _count += goesUp ? edges : 0 - edges;
        from = end + instant;
    }
    const bool resetsAtSample = _record.resetEnabled && reset.source == int32_t{counterResetSource::sampleClock};
    return resetsAtSample ? std::exchange(_count, reset.resetCount) : _count;
}

// Measures as many of the last periods as the divisor says, unless those take longer than the measurement may, or than
// the counter can count.
auto tModuleCounter::_timePeriods(tTime armed, tTime time) const -> tSample
{
    const iDigitalSignal& input = _line(_record.primaryInput.pfiLine);
    const tEdges edges = input.countEdges(_activeEdge, armed, time, countless);
    if (_isStale(edges.count != 0 ? edges.last : armed, time)) return {.hasTimedOut = true};
    if (edges.count < 2) return {};

    const auto ticksOf = [&](uint64_t periods) {
        return _ticksBetween(input.countEdges(_activeEdge, armed, time, edges.count - periods).last, edges.last);
    };
    uint64_t periods = std::clamp<uint64_t>(_record.divisor, 1, edges.count - 1);
    const uint64_t most = _record.measurementTicks != 0 ? _record.measurementTicks : UINT32_MAX;
    if (const uint64_t ticks = ticksOf(periods); ticks > most) periods = std::max<uint64_t>(periods * most / ticks, 1);
    return sampleOf(ticksOf(periods), static_cast<uint32_t>(periods));
}

// Measures the last whole pulse. For the duty cycle, it is the last one that has its pause behind it too.
auto tModuleCounter::_timePulse(tTime armed, tTime time) const -> tSample
{
    const iDigitalSignal& input = _line(_record.primaryInput.pfiLine);
    const auto lastEdge = [&](tEdge edge, std::optional<tTime> until) {
        const tEdges edges = until ? input.countEdges(edge, armed, *until, countless) : tEdges();
        return edges.count != 0 ? std::optional(edges.last) : std::nullopt;
    };
    const std::optional<tTime> next = _record.mode == counterMode::dutyCycle ? lastEdge(_activeEdge, time) : time;
    const std::optional<tTime> end = lastEdge(opposite(_activeEdge), next), begin = lastEdge(_activeEdge, end);
    if (_isStale(end.value_or(armed), time)) return {.hasTimedOut = true};
    if (!begin) return {};
    const tSample pulse = sampleOf(_ticksBetween(*begin, *end));
    if (_record.mode != counterMode::dutyCycle || pulse.hasTimedOut) return pulse;
    const tSample pause = sampleOf(_ticksBetween(*end, *next));
    return pause.hasTimedOut ? pause : tSample{pulse.first, pause.first};
}

// Goes from one change of the two signals A and B to the next. The position goes up while A leads B.
void tModuleCounter::_followEncoder(tTime from, tTime until)
{
    const iDigitalSignal &a = _line(_record.primaryInput.pfiLine), &b = _line(_record.thirdInput.pfiLine);
    // Such an encoder sends a pulse on A for each step up, and one on B for each step down.
    const bool isTwoPulse =
        _record.mode == counterMode::positionTwoPulse || _record.mode == counterMode::velocityTwoPulse;
    for (tTime before = from - instant;
         (from = steadyUntil(b, before, steadyUntil(a, before, until)) + instant) <= until; before = from)
    {
        const bool aIsHigh = a.levelAt(from), bIsHigh = b.levelAt(from);
        const bool aHasChanged = aIsHigh != a.levelAt(before), bHasChanged = bIsHigh != b.levelAt(before);
        // It goes up while A leads B.
        if (isTwoPulse)
            _step(from, (aHasChanged && aIsHigh) - (bHasChanged && bIsHigh));
        else if (aHasChanged && (_record.decoding != 0 || !bIsHigh))
            _step(from, aIsHigh != bIsHigh ? 1 : -1);
        else if (bHasChanged && _record.decoding == 2)
            _step(from, aIsHigh == bIsHigh ? 1 : -1);

        if (_record.indexEnabled && _line(_record.secondInput.pfiLine).levelAt(from) &&
            2 * aIsHigh + bIsHigh == _record.indexPhase)
            _count = _record.resetInput.resetCount;
    }
}

void tModuleCounter::_step(tTime time, int32_t by)
{
    if (by == 0) return;
    _count += static_cast<uint32_t>(by);
    _steps.push_back({time, static_cast<int32_t>(_count)});
    // One more than it needs, since the first of all is only the moment of arming.
    if (_steps.size() > uint64_t{std::max(_record.divisor, 1u)} + 2) _steps.pop_front();
}

auto tModuleCounter::_timeSteps(tTime time) const -> tSample
{
    const tStep& last = _steps.back();
    if (_isStale(last.time, time)) return {.hasTimedOut = true};
    if (_steps.size() < 3) return {};
    size_t first = 1;
    while (first + 2 < _steps.size() && _ticksBetween(_steps[first].time, last.time) > _record.measurementTicks)
        ++first;
    return sampleOf(_ticksBetween(_steps[first].time, last.time),
                    static_cast<uint32_t>(last.total) - static_cast<uint32_t>(_steps[first].total));
}

}
