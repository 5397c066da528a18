/*
 * Serves reads of an input task by asking the run which ticks have come, and has the taker fill
 * one scan for each. _unreadFrom and _nextScan mark the reading position as a time and as a
 * number, so they have to move together. follow() sets up the run, beginRead() may move the
 * position, and read() then takes scans while simulated time passes. Reads and counts hold the
 * simulation's lock.
 */
#include "engines/tScanReader.h"

#include "kvdiagu/tReport.h"
#include "os/debugOutput.h"
#include "sim/tSimulation.h"

namespace nSimulation
{
namespace
{

// How long a scan on demand takes.
constexpr tTime onDemandScanTime = std::chrono::microseconds(10);

tSSTimeAbsolute absoluteTimeOf(tTime time)
{
    return toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + std::chrono::round<std::chrono::nanoseconds>(time));
}

// Without a simulation the work is left out, and the default of its result type is answered, such
// as 0 or false.
template <class Work> auto underLock(Work work)
{
    tSimulation* simulation = tSimulation::inUse();
    if (!simulation) return decltype(work())();
    const auto guard = simulation->lock();
    return work();
}

}

void tellWhatIsMissing(const tEngineRun& run)
{
    const char* what = !run.start(now())             ? "no start trigger has come"
                       : !run.firstThatCounts(now()) ? "no reference trigger has come"
                                                     : "the sample clock has stopped, is paused or is too slow";
    outputDebugString(("A task waits in vain: " + std::string(what) + "\n").c_str());
}

tTime deadlineAfter(uint32_t milliseconds)
{
    if (milliseconds == nKVSCL100::waitForever) return never;
    // The cap keeps a deadline from lying beyond never, which runOut() tests by equality.
    return std::min<tTime>(now() + std::chrono::milliseconds(milliseconds), never);
}

void runOut(tTime deadline)
{
    if (deadline != never && deadline > now()) waitUntil(deadline - instant);
}

// A taker has to come with a run, since several methods test only _takeScan before they use _run.
void tScanReader::follow(std::shared_ptr<const tEngineRun> run, tScanTaker takeScan, const tBufferRules& rules)
{
    _run = std::move(run);
    _takeScan = std::move(takeScan);
    _rules = rules;
    _unreadFrom.reset();
    _nextScan = 0;
    _isReading = false;
}

// The scan may be one that was read already. It is still there if another stream of the task has failed since.
void tScanReader::_goTo(uint64_t scan)
{
    const std::optional<tTime> first = _takeScan && scan != _nextScan ? _run->firstThatCounts(now()) : std::nullopt;
    if (!first) return;
    // If scan is 5 but only 3 ticks have come, the position ends up behind the third, and
    // _nextScan is 3.
    const tEdges before = _run->ticks(*first, now(), scan);
    _unreadFrom = before.count == 0 ? *first : before.last + instant;
    _nextScan = before.count;
}

// Answers how many scans are unread. That is more than the capacity when scans were lost.
uint64_t tScanReader::_countUnread()
{
    if (!_takeScan) return 0;
    if (!_unreadFrom) _unreadFrom = _run->firstThatCounts(now());
    if (!_unreadFrom) return 0;
    const uint64_t unread = _run->ticks(*_unreadFrom, now(), countless).count;
    if (unread <= _rules.capacity || !_rules.overwrites) return unread;

    // With a capacity of 100 and 130 unread, 30 are lost: the position moves past the 30th of
    // them, and _nextScan grows by 30.
    const uint64_t lost = unread - _rules.capacity;
    _unreadFrom = _run->ticks(*_unreadFrom, now(), lost).last + instant;
    _nextScan += lost;
    return _rules.capacity;
}

void tScanReader::_checkOverflow(tStatus2& status)
{
    if (_countUnread() > _rules.capacity) report(status, _rules.overflowError);
}

uint64_t tScanReader::beginRead(uint64_t scan, tStatus2& status)
{
    if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (status.isError()) return scan;
    return underLock([&] {
        _goTo(scan);
        _checkOverflow(status);
        // The next _take() skips its overflow check once, as this call has just done it.
        _isReading = true;
        return _nextScan;
    });
}

std::optional<tTime> tScanReader::_awaitScan(tTime deadline)
{
    if (!_takeScan) return {};
    if (_run->ticksOnDemand())
    {
        if (_run->isStopped()) return {};
        const tTime time = now();
        // The scan is dated at the start of the time it takes, and the deadline plays no part.
        runOut(time + onDemandScanTime);
        return time;
    }
    if (!_unreadFrom)
    {
        _unreadFrom = _run->firstThatCounts(deadline);
        // Which pretrigger scans to keep is known only when the trigger has come, so none is
        // handed out before it.
        if (const std::optional<tTime> trigger = _run->reference(deadline)) waitUntil(*trigger);
    }
    const tEdges tick = _unreadFrom ? _run->ticks(*_unreadFrom, deadline, 1) : tEdges();
    if (tick.count == 0) return {};
    waitUntil(tick.last);
    _unreadFrom = tick.last + instant;
    ++_nextScan;
    return tick.last;
}

auto tScanReader::_take(uint32_t scans, tTime deadline, std::span<uint8_t> buffer, tStatus2& status) -> tTaken
{
    tTaken taken;
    if (!_run) return taken;
    if (_takeScan && buffer.size() != uint64_t{scans} * _rules.scanBytes) report(status, statuses::internalFault);
    if (!std::exchange(_isReading, false)) _checkOverflow(status);
    if (status.isError()) return taken;

    // Scans that don't come leave zeros in the rest of the buffer.
    std::ranges::fill(buffer, 0);
    for (; taken.count < scans; ++taken.count)
    {
        const std::optional<tTime> time = _awaitScan(deadline);
        if (!time) break;
        _takeScan(*time, buffer.subspan(size_t{taken.count} * _rules.scanBytes, _rules.scanBytes));
        if (taken.count == 0) taken.first = *time;
        taken.last = *time;
    }
    // A run that ended after 6 of 10 wanted scans gives a short answer at once. If more could
    // still come, the time-out has to pass first.
    const bool hasEnded = _run->isStopped() || (_takeScan && _run->lastTick(now()));
    if (taken.count < scans && !hasEnded)
    {
        runOut(deadline);
        if (_takeScan) tellWhatIsMissing(*_run);
    }
    return taken;
}

uint32_t tScanReader::read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer,
                           nKVSCL100::iReadCompletion* completion, tStatus2& status)
{
    if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (status.isError()) return 0;
    const tTaken taken = underLock([&] { return _take(scans, deadlineAfter(timeoutMs), buffer, status); });
    if (completion && taken.count != 0)
    {
        completion->setFirstScanTime(absoluteTimeOf(taken.first), status);
        completion->setLastScanTime(absoluteTimeOf(taken.last), status);
    }
    return taken.count;
}

uint32_t tScanReader::getAvailableScans(tStatus2& status)
{
    if (status.isError()) return 0;
    const uint64_t unread = underLock([&] { return _countUnread(); });
    // The count can exceed the capacity when overwriting is off, so it is cut here.
    return static_cast<uint32_t>(std::min<uint64_t>({unread, _rules.capacity, UINT32_MAX}));
}

bool tScanReader::hasOverflowed()
{
    // This stays false where new scans overwrite old ones, since _countUnread() drops the lost
    // ones before it answers.
    return underLock([&] { return _countUnread() > _rules.capacity; });
}

bool tScanReader::waitForTick(uint32_t timeoutMs)
{
    return underLock([&] {
        const tTime deadline = deadlineAfter(timeoutMs);
        // The search starts at this moment and leaves the reading position alone, so waiting uses
        // up no scan.
        const tEdges tick = _run ? _run->ticks(now(), deadline, 1) : tEdges();
        tick.count != 0 ? waitUntil(tick.last) : runOut(deadline);
        return tick.count != 0;
    });
}

}
