// What the converters of simulated output modules put out, in volts or amperes, and when.
//
//     const double volts = analogOutputOf(module, "ao0").valueAt(now());
//     setSignal(inputModule, "ai0", wiredTo(analogOutputOf(module, "ao0")));
//
// A converter starts at code 0, and keeps its last code when a task has ended.
#pragma once

#include "analogSignals.h"

namespace nSimulation
{

// Empty before the first code.
using tCodeSource = std::function<std::optional<int32_t>(tTime)>;

class tAnalogOutput
{
public:
    // Without a negative end, its codes have no sign.
    tAnalogOutput(double low, double high, uint32_t bits);

    double weight() const { return _weight; }
    int32_t codeAt(tTime) const;
    double valueAt(tTime time) const { return _weight * (1 + errors.gain) * (codeAt(time) + errors.offset); }

    // The code in the low bits of a sample: the converter never sees the others.
    int32_t codeOf(uint32_t sample) const;
    // Both from now on, in the place of whatever gave the codes before.
    void put(uint32_t sample);
    void follow(tCodeSource);
    // From that time on it puts out this, whatever it is given. `never` calls that off, but brings no code back.
    void overrule(tTime from, uint32_t sample);

    tConverterErrors errors;

private:
    void _planOverruling();

    double _weight;
    uint32_t _bits;
    bool _isSigned;
    std::vector<std::pair<tTime, tCodeSource>> _history;
    tTime _overruledFrom = never;
    int32_t _overrulingCode = 0;
};

// Lasts as long as the module. One that it doesn't have puts out nothing.
tAnalogOutput& analogOutputOf(tDevice& module, uint32_t channelIndex);
tAnalogOutput& analogOutputOf(tDevice& module, std::string_view channel);

tAnalogSignal wiredTo(const tAnalogOutput&);

}
