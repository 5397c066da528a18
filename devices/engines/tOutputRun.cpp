/*
 * Keeps each written scan together with the number of the tick that first puts it out, and works
 * out the rest from counts of ticks. append() assigns that number, and scanAt() and room() compare
 * it with the ticks so far. Scans may be written before begin(), which then fixes how many places
 * the buffer has.
 */
#include "engines/tOutputRun.h"

#include "engines/tScanReader.h"

#include <algorithm>

namespace nSimulation
{

std::span<const uint8_t> tOutputRun::_scan(uint64_t number) const
{
    return std::span(_scans).subspan(number * _rules.scanBytes, _rules.scanBytes);
}

tEdges tOutputRun::ticks(tTime from, tTime until, uint64_t most) const
{
    return _engine ? _engine->ticks(from, until, most) : tEdges();
}

std::span<const uint8_t> tOutputRun::scanAt(tTime time) const
{
    const uint64_t ticks = _ticksBy(time);
    const auto goneOut = static_cast<uint64_t>(std::ranges::lower_bound(_firstTicks, ticks) - _firstTicks.begin());
    if (goneOut == 0) return {};
    const uint64_t newest = goneOut - 1;
    if (_rules.refill != tRefill::regenerated) return _scan(newest);
    // The newest scan in the place that is out now. Older ones in the same place were replaced.
    const uint64_t place = (ticks - 1) % _places;
    // Say 4 scans are repeated and none was added: after 6 ticks, newest is 3 and place is 5 % 4 =
    // 1, which gives scan 1.
    return _scan(newest - (newest - place) % _places);
}

void tOutputRun::begin(std::shared_ptr<const tEngineRun> engine)
{
    _engine = std::move(engine);
    _places = _rules.refill == tRefill::regenerated ? std::max<uint64_t>(_firstTicks.size(), 1) : _rules.capacity;
}

uint64_t tOutputRun::room() const
{
    if (_rules.refill == tRefill::singlePoint) return 1;
    const auto waiting = _firstTicks.end() - std::ranges::lower_bound(_firstTicks, _ticksBy(now()));
    return (_engine ? _places : _rules.capacity) - static_cast<uint64_t>(waiting);
}

bool tOutputRun::_awaitRoom(tTime deadline) const
{
    if (room() != 0) return true;
    // With no room, the scan that lies _places from the end is the oldest still waiting. If its
    // first tick is 2, three ticks have to come, as they are numbered from 0.
    const uint64_t needed = _engine ? _firstTicks[_firstTicks.size() - _places] + 1 : countless;
    const tEdges coming = ticks({}, deadline, needed);
    if (coming.count == needed)
        waitUntil(coming.last);
    else if (_engine && !_engine->lastTick(now()))
        runOut(deadline);
    return coming.count == needed;
}

bool tOutputRun::append(std::span<const uint8_t> scan, tTime deadline)
{
    if (!_awaitRoom(deadline)) return false;
    uint64_t tick = _ticksBy(now());
    // Single points skip this, so two writes between the same ticks share a number, and scanAt()
    // takes the later one.
    if (_rules.refill != tRefill::singlePoint && !isEmpty()) tick = std::max(tick, _firstTicks.back() + 1);
    // Scans replace those of the repeated buffer in turn, so this one waits until the tick that would repeat the scan
    // in its place.
    if (_rules.refill == tRefill::regenerated && _engine)
        tick += (_firstTicks.size() % _places + _places - tick % _places) % _places;
    // With 4 places, 4 scans and 6 ticks gone, tick was 6 and 2 is added, because place 0 comes
    // round again at tick 8.
    _firstTicks.push_back(tick);
    _scans.insert(_scans.end(), scan.begin(), scan.end());
    noteSignalChange();
    return true;
}

bool tOutputRun::hasUnderflowed() const
{
    return _rules.refill == tRefill::streamed && _ticksBy(now()) > _firstTicks.size();
}

tOutputRun tOutputRun::rewound() const
{
    tOutputRun again(_rules);
    if (_rules.refill != tRefill::regenerated || isEmpty()) return again;
    const uint64_t newest = _firstTicks.size() - 1;
    for (uint64_t place = 0; place < _places; ++place) again.append(_scan(newest - (newest - place) % _places), {});
    return again;
}

}
