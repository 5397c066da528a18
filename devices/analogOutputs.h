// What the converters of simulated output modules put out, in volts or amperes, and when.
//
//     const double volts = analogOutputOf(module, "ao0").valueAt(now());
//     setSignal(inputModule, "ai0", wiredTo(analogOutputOf(module, "ao0")));
//
// A converter starts at code 0, also after a reset, and keeps its last code when a task has ended.
#pragma once

#include "analogSignals.h"

namespace nSimulation
{

// Tells which code a converter has at a time. It is empty until the first code has gone out.
using tCodeSource = std::function<std::optional<int32_t>(tTime)>;

// One converter and its output. It remembers all codes that it ever had, so it can be asked about any time.
class tAnalogOutput
{
public:
    // Takes the range of the output and the width of its codes. Codes have a sign when the range reaches below zero.
    tAnalogOutput(double low, double high, uint32_t bits);

    // The step of the output for one code, in volts or amperes.
    double weight() const { return _weight; }
    int32_t codeAt(tTime) const;
    double valueAt(tTime time) const { return _weight * (1 + errors.gain) * (codeAt(time) + errors.offset); }

    // Takes the code out of a sample: it is in the low bits, and the converter never sees the others.
    int32_t codeOf(uint32_t sample) const;
    // Puts out a sample from now on, whatever gave the codes before.
    void put(uint32_t sample);
    // Takes the codes from a running task from now on, whatever gave them before.
    void follow(tCodeSource);
    // Puts out this sample from that time on, whatever the converter is given. The watchdog does that. The time `never`
    // calls it off, but brings no earlier code back.
    void overrule(tTime from, uint32_t sample);

    tConverterErrors errors;

private:
    // Adds the stretch of a planned overruling, which is always the last one.
    void _planOverruling();

    double _weight;
    uint32_t _bits;
    bool _isSigned;
    // From which time on the codes came from which source, in ascending order.
    std::vector<std::pair<tTime, tCodeSource>> _history;
    tTime _overruledFrom = never;
    int32_t _overrulingCode = 0;
};

// Answers the converter of a channel, which lasts as long as the module. A channel that the module doesn't have puts
// out nothing.
tAnalogOutput& analogOutputOf(tDevice& module, uint32_t channelIndex);
// The same by the name of the channel, whose case doesn't count.
tAnalogOutput& analogOutputOf(tDevice& module, std::string_view channel);

// A wire from the output to an input, for `setSignal`.
tAnalogSignal wiredTo(const tAnalogOutput&);

}
