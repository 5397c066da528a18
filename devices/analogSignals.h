// What is wired to the analog inputs of simulated modules, and how far their converters are off.
//
//     setSignal(module, "ai0", sine(1, 2.5, 50));
//
// A signal is in the unit of the range that measures it. An input that was given none has a sine of its own; the
// current of a power channel goes by the name "powerCurrent".
#pragma once

#include "sim/signals.h"
#include "sim/tDevice.h"

#include <functional>

namespace nSimulation
{

// Of the seconds since the simulation began.
using tAnalogSignal = std::function<double(double seconds)>;

tAnalogSignal constant(double value);
// Rises through its offset at the time given last.
tAnalogSignal sine(double offset, double amplitude, double frequency, double startSeconds = 0);

// From now on: what was sampled before stays as it was.
void setSignal(tDevice& module, std::string_view channel, tAnalogSignal);

// code = signal * (1 + gain) / weight of one code + offset
struct tConverterErrors
{
    double gain = 0;
    double offset = 0;
};

// All channels of a module that switches one converter between several ranges share their errors. The internal
// channels of any other have none.
void setConverterErrors(tDevice& module, std::string_view channel, const tConverterErrors&);

class tAnalogInput
{
public:
    double valueAt(tTime) const;
    // In codes of that weight, before rounding.
    double convert(tTime time, double weight) const
    {
        return valueAt(time) * (1 + errors.gain) / weight + errors.offset;
    }
    void continueWith(tAnalogSignal);

    tConverterErrors errors;
    // What the current that detects an open thermocouple adds across its leads, in tasks that switch it on.
    double leadOffset = 0;

private:
    std::vector<std::pair<tTime, tAnalogSignal>> _history;
};

// Lasts as long as the module. One that it doesn't have reads 0.
tAnalogInput& analogInputOf(tDevice& module, std::string_view channel);

}
