// A single event that is searched for when somebody asks, as a signal. Whoever waits for a trigger shows with it on the
// trigger's terminal when it has started.
#pragma once

#include "sim/signals.h"

#include <functional>

namespace nSimulation
{

class tMoment final : public tEvents
{
public:
    // Answers when the event has come, or nothing if it hasn't by then.
    using tSearch = std::function<std::optional<tTime>(tTime until)>;

    explicit tMoment(tSearch search) : _search(std::move(search)) {}

    tEdges countEvents(tTime from, tTime until, uint64_t most) const override
    {
        const std::optional<tTime> time = _search(until);
        return time && *time >= from && most != 0 ? tEdges{1, *time} : tEdges();
    }

private:
    const tSearch _search;
};

}
