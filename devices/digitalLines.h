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

// All lines of one module. Tests use the first part of it, the primitives in `devices/digital` the second.
class tModuleLines : public iState
{
public:
    uint32_t count() const { return static_cast<uint32_t>(_lines.size()); }
    uint32_t all() const { return static_cast<uint32_t>((uint64_t{1} << count()) - 1); }

    // What tests, and whoever wires modules together, do with the lines:

    // Answers the pin of a line, which is also the module's terminal "PFIn".
    tSimulatedTerminal& pin(uint32_t line) { return *_lines[line].pin; }
    // Applies levels from outside: each set of them from its time on. The times ascend, and each change is an edge.
    void apply(const std::vector<std::pair<tTime, uint32_t>>& levels);
    void apply(uint32_t levels) { apply({{now(), levels}}); }
    // Answers the levels on the pins.
    uint32_t levelsAt(tTime = now()) const;
    // Answers the lines that are outputs at present.
    uint32_t driven() const { return _driven; }

    // The lines that a serial module reports as faulty.
    uint32_t faultyLines = 0;
    // The status that a serial module reports of itself.
    uint32_t statusWord = 0;
    // The period that a serial module was told for each line.
    std::vector<uint32_t> periodTicks;

    // What the module's primitives do with the lines:

    // Makes some lines outputs and others inputs. A line that has only one direction keeps it.
    void setDirections(uint32_t lines, uint32_t outputs);
    // Writes levels into the output latches, whether or not these drive their lines.
    void write(uint32_t lines, uint32_t levels);
    // Has a latch follow a signal from now on, as that of a clocked task.
    void feedLatch(uint32_t line, tDigitalSignal signal) { _lines[line].latch->continueWith(std::move(signal)); }
    uint32_t latchedAt(tTime) const;

    // Sets the filter of all lines. Pulses shorter than this don't pass, and longer ones come so much later. 0 switches
    // the filter off.
    void setFilter(tTime shortestPulse);
    // Answers what the module sees of a line behind its filter.
    tDigitalSignal sensed(uint32_t line) const { return _lines[line].sensed; }
    uint32_t sensedAt(tTime) const;

    // Reserves lines for a primitive of a task. Answers false when another one has one of them.
    bool claim(uint32_t primitiveID, uint32_t lines);
    // Gives back what the primitive has. After a reset, its lines may be those of another one.
    void giveBack(uint32_t primitiveID) { _claims.erase(primitiveID); }

    void listLeftovers(std::vector<std::string>&) const override;
    void deviceWasReset() override;

private:
    friend tModuleLines& linesOf(tDevice&);

    struct tLine
    {
        tSimulatedTerminal* pin;
        // What the module would put on the line as an output.
        std::shared_ptr<tSignalHistory> latch = std::make_shared<tSignalHistory>();
        // What comes through the filter.
        std::shared_ptr<tSignalHistory> sensed = std::make_shared<tSignalHistory>();
    };

    void _fit(tDevice& module);
    void _drive(uint32_t lines);
    template <class IsHigh> uint32_t _collect(IsHigh) const;

    std::vector<tLine> _lines;
    uint32_t _inputsOnly = 0, _outputsOnly = 0;
    uint32_t _driven = 0;
    // The lines that are reserved, by their primitives.
    std::map<uint32_t, uint32_t> _claims;
};

// Answers the lines of a module, and none for one that isn't digital. Hold the simulation's lock while another thread
// may use them.
tModuleLines& linesOf(tDevice& module);

// The numbers of the lines of a set, ascending.
std::vector<uint32_t> linesIn(uint32_t set);

}
