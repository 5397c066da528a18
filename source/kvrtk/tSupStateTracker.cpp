#include "kvrtk/tSupStateTracker.h"

#include "numbers/controls.h"

#include <algorithm>

namespace nKVRTK100
{
namespace
{

using namespace controls::supervisor;
namespace transition = controls::transition;

// Each of the six commands has a bit of its own; any other code has none.
uint32_t flagOf(uint32_t code)
{
    uint32_t flag = 1;
    for (const uint32_t flagged : {commit, prepareStart, start, stop, finishStop, uncommit})
    {
        if (flagged == code) return flag;
        flag <<= 1;
    }
    return 0;
}

}

void tSupStateTracker::setFlagForCode(uint32_t code, bool on, tStatus2& status)
{
    if (status.isError()) return;
    _flags = on ? _flags | flagOf(code) : _flags & ~flagOf(code);
}

bool tSupStateTracker::isFlagSetForCode(uint32_t code) const
{
    return (_flags & flagOf(code)) != 0;
}

void tSupStateTracker::onTransition(uint32_t code, const tStatus2& status)
{
    _state = stateAfter(code, !status.isError());
}

int32_t tSupStateTracker::stateAfter(uint32_t code, bool succeeded) const
{
    using namespace trackerState;
    const auto up = [&](int32_t reached) { return succeeded ? reached : _state; };
    // A supervisor skips the commands that it takes no part in. So a step down lands on the next level below at which
    // the supervisor had anything to do.
    const int32_t belowPrepared = isFlagSetForCode(commit) || isFlagSetForCode(uncommit) ? committed : configured;
    const int32_t belowStarted =
        isFlagSetForCode(prepareStart) || isFlagSetForCode(finishStop) ? startPrepared : belowPrepared;

    switch (code)
    {
    case transition::initialize: return up(initialized);
    case transition::bind: return up(bound);
    case transition::reserve: return up(reserved);
    case transition::configure: return up(configured);
    case commit: return up(committed);
    case prepareStart: return up(startPrepared);
    case start: return up(started);
    case stop: return belowStarted;
    case finishStop: return belowPrepared;
    case uncommit: return configured;
    case transition::reset: return std::min(_state, configured);
    case transition::unconfigure: return reserved;
    case transition::unreserve: return bound;
    case transition::unbind: return initialized;
    default: return _state;
    }
}

void tSupStateTracker::rollBack(nKVRTL100::iPrimitiveSupervisor& supervisor, tStatus2& status) const
{
    if (status.isError()) return;
    // The state falls while the codes are sent, so they go by the height at the start.
    const int32_t height = _state;
    const auto undo = [&](int32_t level, uint32_t code) {
        if (height < level || !isFlagSetForCode(code)) return;
        withOwnStatus(status, [&](tStatus2& own) { supervisor.control(code, nullptr, nullptr, own); });
    };
    undo(trackerState::started, stop);
    undo(trackerState::startPrepared, finishStop);
    undo(trackerState::committed, uncommit);
}

}
