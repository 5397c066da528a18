// Digital channels as the command line names them: "mod1/port0", or "mod1/port0/line0:3". The value of one is its lines
// as one number, the lowest line being bit 0.
#pragma once

#include "analogSignals.h"
#include "digitalLines.h"
#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"

struct tLineChannel
{
    uint32_t largest() const { return valueOf(lines); }
    uint32_t valueOf(uint32_t levels) const;
    uint32_t levelsOf(uint32_t value) const;
    // Of one of values::channelType.
    void addTo(nKVEXL200::tTask&, int32_t type, tStatus2&) const;

    std::string name;
    nSimulation::tModuleLines* module;
    uint32_t lines;
    // A line of that name that the module doesn't have. A task refuses it by itself.
    std::string missing{};
};

// Nothing unless the name is one of lines on a digital module.
std::optional<tLineChannel> findLines(nSimulation::tSimulation&, const std::string& name);

// Puts signals onto lines, in steps of one scan.
class tLineFeed
{
public:
    // The steps begin at that time. 0 seconds: there is only one.
    void begin(nSimulation::tTime start, double secondsPerScan);
    // Its values are rounded, and kept to what the lines can show. A later one replaces an earlier one on its lines.
    void add(const tLineChannel& channel, nSimulation::tAnalogSignal signal) { _signals.push_back({channel, signal}); }
    uint32_t valueAt(const tLineChannel&, nSimulation::tTime) const;
    void apply(uint64_t firstStep, uint64_t steps);

private:
    uint32_t levelsAt(const nSimulation::tModuleLines*, double seconds) const;

    std::vector<std::pair<tLineChannel, nSimulation::tAnalogSignal>> _signals;
    nSimulation::tTime _start{};
    double _secondsPerStep = 0;
};
