// The lines of a simulated digital module: what is wired to them, and what the module drives onto them.
//
//     linesOf(module).apply(0b0101);
//     linesOf(inputs).pin(2).connect(linesOf(outputs).pin(7), false);
//
// In a set of lines, bit n stands for line n. Directions and output levels outlast the task that set them.
#pragma once

#include "sim/terminals.h"

namespace nSimulation
{

class tModuleLines : public iState
{
public:
    uint32_t count() const { return static_cast<uint32_t>(_lines.size()); }
    uint32_t all() const { return static_cast<uint32_t>((uint64_t{1} << count()) - 1); }

    // From outside.

    // It is also the module's terminal "PFIn".
    tSimulatedTerminal& pin(uint32_t line) { return *_lines[line].pin; }
    // Each set of levels from its time on. The times ascend, and each change is an edge.
    void apply(const std::vector<std::pair<tTime, uint32_t>>& levels);
    void apply(uint32_t levels) { apply({{now(), levels}}); }
    uint32_t levelsAt(tTime = now()) const;
    uint32_t driven() const { return _driven; }

    // What a serial module reports of itself, and the period that it was told for each line.
    uint32_t faultyLines = 0;
    uint32_t statusWord = 0;
    std::vector<uint32_t> periodTicks;

    // For the primitives.

    // A line that has only one direction keeps it.
    void setDirections(uint32_t lines, uint32_t outputs);
    // Into the output latches, whether or not they are driven.
    void write(uint32_t lines, uint32_t levels);
    void feedLatch(uint32_t line, tDigitalSignal signal) { _lines[line].latch->continueWith(std::move(signal)); }
    uint32_t latchedAt(tTime) const;

    // Pulses shorter than this don't pass, the others come so much later. 0 switches the filter off.
    void setFilter(tTime shortestPulse);
    // Behind the filter.
    tDigitalSignal sensed(uint32_t line) const { return _lines[line].sensed; }
    uint32_t sensedAt(tTime) const;

    // False when another task has one of them.
    bool claim(uint32_t lines);
    void giveBack(uint32_t lines) { _claimed &= ~lines; }

    void listLeftovers(std::vector<std::string>&) const override;
    void deviceWasReset() override;

private:
    friend tModuleLines& linesOf(tDevice&);

    struct tLine
    {
        tSimulatedTerminal* pin;
        std::shared_ptr<tSignalHistory> latch = std::make_shared<tSignalHistory>();
        std::shared_ptr<tSignalHistory> sensed = std::make_shared<tSignalHistory>();
    };

    void _fit(tDevice& module);
    void _drive(uint32_t lines);
    template <class IsHigh> uint32_t _collect(IsHigh) const;

    std::vector<tLine> _lines;
    uint32_t _inputsOnly = 0, _outputsOnly = 0;
    uint32_t _driven = 0, _claimed = 0;
};

// None for a module that isn't digital. Hold the simulation's lock while another thread may use them.
tModuleLines& linesOf(tDevice& module);

// The numbers of the lines of a set, ascending.
std::vector<uint32_t> linesIn(uint32_t set);

}
