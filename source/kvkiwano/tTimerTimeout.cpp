#include "kvkiwano/tTimerTimeout.h"

#include "kvdiagu/tReport.h"

#include <algorithm>

namespace nKVKIWANO_1_0
{
namespace
{

// How many of a unit make up the next coarser one. From seconds on these are minutes and hours.
uint64_t countInNextUnit(uint32_t unit)
{
    return unit < timerUnit::seconds ? 1000 : 60;
}

// The time-out in the unit of the clock's step, lengthened so that it never ends early.
uint64_t timeoutOn(iClock::tResolution step, uint64_t milliseconds)
{
    const uint64_t converted = convertTimeUnit(milliseconds, timerUnit::milliseconds, step.unit);
    // A unit coarser than milliseconds may have cut off a part of the time-out, which a second step makes up for.
    const bool needsSecondStep = step.unit > timerUnit::milliseconds && converted % step.value == 0;
    const uint64_t lengthened = converted + uint64_t{step.value} * (needsSecondStep ? 2 : 1);
    // A time-out near the end of 64 bits stays as it is.
    const bool wrapped = lengthened < converted;
    return wrapped ? converted : lengthened;
}

}

uint64_t convertTimeUnit(uint64_t value, uint32_t from, uint32_t to)
{
    for (uint32_t unit = from; unit < to; ++unit) value /= countInNextUnit(unit);
    for (uint32_t unit = to; unit < from; ++unit) value *= countInNextUnit(unit);
    return value;
}

tTimerTimeout::tTimerTimeout(uint64_t milliseconds, tStatus2& status)
    : _resolution(clockInUse().resolution()), _timeout(timeoutOn(_resolution, status.isError() ? 0 : milliseconds))
{
    start(status);
}

void tTimerTimeout::start(tStatus2& status)
{
    if (status.isError()) return;
    if (_isRunning)
    {
        report(status, statuses::stopwatchMisused);
        return;
    }
    _start = readCounter(_resolution.unit, status);
    _isRunning = true;
}

uint64_t tTimerTimeout::readCounter(uint32_t unit, const tStatus2& status) const
{
    if (status.isError()) return 0;
    const auto nanoseconds = static_cast<uint64_t>(clockInUse().counter().count());
    const uint64_t count = convertTimeUnit(nanoseconds, timerUnit::nanoseconds, _resolution.unit);
    return convertTimeUnit(count - count % _resolution.value, _resolution.unit, unit);
}

uint64_t tTimerTimeout::getElapsed(uint32_t unit, tStatus2& status) const
{
    if (status.isError()) return 0;
    const uint64_t now = _isRunning ? readCounter(_resolution.unit, status) : _start;
    if (now < _start) report(status, statuses::counterWentBackwards);
    return convertTimeUnit(std::max(now, _start) - _start, _resolution.unit, unit);
}

uint64_t tTimerTimeout::getRemaining(uint32_t unit, tStatus2& status) const
{
    if (status.isError()) return 0;
    const uint64_t timeout = convertTimeUnit(_timeout, _resolution.unit, unit);
    return timeout - std::min(getElapsed(unit, status), timeout);
}

bool tTimerTimeout::waitForExpiration(tStatus2& status) const
{
    if (status.isError()) return false;
    if (!_isRunning)
    {
        report(status, statuses::notStarted);
        return false;
    }

    iClock& clock = clockInUse();
    while (getElapsed(_resolution.unit, status) < _timeout)
    {
        if (!clock.canSleepNow())
        {
            report(status, statuses::stopwatchMisused);
            return false;
        }
        const uint64_t remaining = std::min<uint64_t>(getRemaining(timerUnit::nanoseconds, status), INT64_MAX);
        clock.sleep(std::chrono::nanoseconds(remaining));
    }
    return true;
}

}
