// The sample clock of delta-sigma converters. These run freely, and begin anew with each sync pulse that reaches them.
// So modules that get the same pulse and the same rate convert in step.
#pragma once

#include "sim/signals.h"

#include <algorithm>

namespace nSimulation
{

class tConversions final : public tEvents
{
public:
    // The module may hold each pulse back by the delay, to stay in step with slower modules.
    tConversions(const iDigitalSignal& syncPulse, long double rate, tTime delay = {})
        : _syncPulse(syncPulse), _rate(rate), _delay(delay)
    {}

    tEdges countEvents(tTime from, tTime until, uint64_t most) const override
    {
        // A pulse cuts off the conversion that is just being delivered.
        constexpr tTime cutOff = std::chrono::nanoseconds(1);
        tEdges found;
        std::optional<tTime> origin = _syncPulse.countEdges(tEdge::rising, {}, from, countless).last;
        while (origin && found.count < most && _canFinish(*origin))
        {
            const auto next = _syncPulse.nextEdge(tEdge::rising, std::max(from, *origin) + instant, until + cutOff);
            if (const tTime end = next ? *next - cutOff : until; from <= end)
                found.add(
                    tPulseTrain(*origin + _delay, _rate).countEdges(tEdge::rising, from, end, most - found.count));
            origin = next;
        }
        return found;
    }
    long double frequencyAt(tTime) const override { return _rate; }

private:
    // Sync pulses can come from a clock that is too fast for any conversion to end before the next pulse.
    bool _canFinish(tTime pulse) const { return _syncPulse.frequencyAt(pulse) * (secondsOf(_delay) + 1 / _rate) <= 1; }

    const iDigitalSignal& _syncPulse;
    const long double _rate;
    const tTime _delay;
};

}
