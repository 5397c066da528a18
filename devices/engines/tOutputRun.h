// What an output task of any kind puts out from one start to its stop: a scan for each tick of an engine. It keeps all
// that was written, so the scan of any time can be asked for, also long after the task has ended.
#pragma once

#include "engines/tTimingEngine.h"

#include <span>

namespace nSimulation
{

enum class tRefill
{
    // Each scan goes out once, and has to be there in time.
    streamed,
    // What was written before the start goes out over and over. Later scans replace it one by one, each when the
    // one in its place has gone out.
    regenerated,
    // A tick takes the latest scan.
    singlePoint
};

struct tOutputRules
{
    uint32_t scanBytes = 0;
    uint64_t capacity = 1; // in scans
    tRefill refill = tRefill::singlePoint;
};

class tOutputRun
{
public:
    explicit tOutputRun(const tOutputRules& rules) : _rules(rules) {}

    uint32_t scanBytes() const { return _rules.scanBytes; }
    // Empty until the first has gone out. The last one stays, also after an underflow. Good until the next write.
    std::span<const uint8_t> scanAt(tTime) const;
    uint64_t scansWritten() const { return _firstTicks.size(); }
    // The only times at which that can change.
    tEdges ticks(tTime from, tTime until, uint64_t most) const;

    // For the stream that fills it.

    void begin(std::shared_ptr<const tEngineRun>);
    bool hasBegun() const { return _engine != nullptr; }
    bool isEmpty() const { return _firstTicks.empty(); }
    uint64_t room() const;
    // Lets time pass until there is room. False when there is none by the deadline.
    bool append(std::span<const uint8_t> scan, tTime deadline);
    bool hasUnderflowed() const;
    // For another start: with the scans that would have been regenerated.
    tOutputRun rewound() const;

private:
    uint64_t _ticksBy(tTime time) const { return ticks({}, time, countless).count; }
    std::span<const uint8_t> _scan(uint64_t number) const;
    bool _awaitRoom(tTime deadline) const;

    tOutputRules _rules;
    std::shared_ptr<const tEngineRun> _engine;
    uint64_t _places = 0; // in the ring, from the start on
    std::vector<uint8_t> _scans;
    std::vector<uint64_t> _firstTicks; // for each scan the tick, from 0, that first puts it out
};

}
