// Plays one counter of a counter module. Its record (`tCounterConfiguration`) tells what it measures, on which lines,
// and when it is reset; it counts ticks and edges from the moment it is armed. The inputs are ideal: thresholds and
// filters change nothing, and no counter ever reaches its terminal count.
#pragma once

#include "kvmior/records/counterRecords.h"
#include "sim/terminals.h"

#include <deque>

namespace nSimulation
{

class tModuleCounter
{
public:
    // What the counter sends: a count, or a time and how many periods it covers.
    struct tSample
    {
        uint32_t first = 0, second = 0;
        bool hasTimedOut = false;
    };

    tModuleCounter(tDevice& module, const nKVMRX100::tCounterConfiguration&, double timebaseRate);

    const nKVMRX100::tCounterConfiguration& record() const { return _record; }
    // Answers the sample of a time. The times ascend from one call to the next, because a count goes on from the last
    // one.
    tSample sample(std::optional<tTime> armed, tTime);

private:
    // A step of an encoder, and the position after it.
    struct tStep
    {
        tTime time;
        int32_t total;
    };

    const iDigitalSignal& _line(int32_t number) const;
    uint64_t _ticksBetween(tTime from, tTime until) const;
    // Tells whether nothing has happened for longer than a measurement may take.
    bool _isStale(tTime lastEvent, tTime) const;
    uint32_t _countEdges(tTime from, tTime until);
    tSample _timePeriods(tTime armed, tTime) const;
    tSample _timePulse(tTime armed, tTime) const;
    void _followEncoder(tTime from, tTime until);
    void _step(tTime, int32_t by);
    tSample _timeSteps(tTime) const;

    tDevice* _module;
    nKVMRX100::tCounterConfiguration _record;
    double _timebaseRate;
    tEdge _activeEdge;

    tTime _countedUntil = tTime::min();
    uint32_t _count;
    // The last few steps of an encoder, from which its velocity is measured.
    std::deque<tStep> _steps;
};

}
