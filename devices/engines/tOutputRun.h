// What an output task of any kind puts out from one start to its stop: a scan for each tick of an engine. It keeps all
// that was written. So the scan of any time can be asked for, also long after the task has ended.
#pragma once

#include "engines/tTimingEngine.h"

#include <span>

namespace nSimulation
{

// What happens when the scans that were written have gone out.
enum class tRefill
{
    // Each scan goes out once, and has to be there in time.
    streamed,
    // What was written before the start goes out over and over. Scans that are written later replace it one by one,
    // each when the one in its place has gone out.
    regenerated,
    // A tick takes the latest scan.
    singlePoint
};

struct tOutputRules
{
    uint32_t scanBytes = 0;
    // How many scans can wait to go out.
    uint64_t capacity = 1;
    tRefill refill = tRefill::singlePoint;
};

class tOutputRun
{
public:
    explicit tOutputRun(const tOutputRules& rules) : _rules(rules) {}

    uint32_t scanBytes() const { return _rules.scanBytes; }
    // Answers the scan that is out at a time. It is empty until the first has gone out. The last one stays, also after
    // an underflow. The answer is good until the next write.
    std::span<const uint8_t> scanAt(tTime) const;
    uint64_t scansWritten() const { return _firstTicks.size(); }
    // Answers the ticks of the engine, which are the only times at which the scan can change.
    tEdges ticks(tTime from, tTime until, uint64_t most) const;

    // What the stream that fills it does with the run:

    void begin(std::shared_ptr<const tEngineRun>);
    bool hasBegun() const { return _engine != nullptr; }
    bool isEmpty() const { return _firstTicks.empty(); }
    uint64_t room() const;
    // Adds a scan, and lets simulated time pass until there is room for it. Answers false when there is none by the
    // deadline.
    bool append(std::span<const uint8_t> scan, tTime deadline);
    // Tells whether a tick has come for which no scan was there.
    bool hasUnderflowed() const;
    // Answers a run for another start, with the scans that would have been regenerated.
    tOutputRun rewound() const;

private:
    uint64_t _ticksBy(tTime time) const { return ticks({}, time, countless).count; }
    std::span<const uint8_t> _scan(uint64_t number) const;
    bool _awaitRoom(tTime deadline) const;

    tOutputRules _rules;
    std::shared_ptr<const tEngineRun> _engine;
    // How many scans the buffer repeats. This is settled at the start.
    uint64_t _places = 0;
    std::vector<uint8_t> _scans;
    // The tick that first puts out each scan, counted from 0. The numbers ascend.
    std::vector<uint64_t> _firstTicks;
};

}
