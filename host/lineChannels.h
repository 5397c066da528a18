// Digital channels as the command line names them: "mod1/port0", or "mod1/port0/line0:3". The value of such a channel
// is its lines as one number, in which the lowest line is bit 0.
#pragma once

#include "analogSignals.h"
#include "digitalLines.h"
#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"

// Some lines of one module.
struct tLineChannel
{
    // Answers the value with all lines high.
    uint32_t largest() const { return valueOf(lines); }
    // Takes the channel's value out of the levels of the whole module.
    uint32_t valueOf(uint32_t levels) const;
    // Answers which lines of the module are high when the channel has that value.
    uint32_t levelsOf(uint32_t value) const;
    // Adds the lines to a task as one channel. The type is one of `values::channelType`.
    void addTo(nKVEXL200::tTask&, int32_t type, tStatus2&) const;

    std::string name;
    nSimulation::tModuleLines* module;
    uint32_t lines;
    // The name of a line that the module doesn't have. A task refuses it by itself.
    std::string missing{};
    // Some of the lines only put out, so there is nothing to feed in.
    bool onlyPutsOut = false;
};

// Answers nothing unless the name is that of lines on a digital module.
std::optional<tLineChannel> findLines(nSimulation::tSimulation&, const std::string& name);

// Puts signals onto lines, in steps of one scan.
class tLineFeed
{
public:
    // Sets the time of the first step. With 0 seconds to a scan there is only one step.
    void begin(nSimulation::tTime start, double secondsPerScan);
    // Feeds a signal to some lines. Its values are rounded, and kept to what the lines can show. A later signal
    // replaces an earlier one on its lines.
    void add(const tLineChannel& channel, nSimulation::tAnalogSignal signal) { _signals.push_back({channel, signal}); }
    // Answers the step that the lines are at.
    uint64_t stepAt(nSimulation::tTime) const;
    // Answers what the lines are fed at a time.
    uint32_t valueAt(const tLineChannel&, nSimulation::tTime) const;
    // Puts some steps onto the lines ahead of time.
    void apply(uint64_t firstStep, uint64_t steps);

private:
    uint32_t levelsAt(const nSimulation::tModuleLines*, double seconds) const;

    std::vector<std::pair<tLineChannel, nSimulation::tAnalogSignal>> _signals;
    nSimulation::tTime _start{};
    double _secondsPerStep = 0;
};
