// What is wired to the analog inputs of simulated modules, and how far their converters are off.
//
//     setSignal(module, "ai0", sine(1, 2.5, 50));
//
// A signal is in the unit of the range that measures it. An input that was given none has a sine of its own. The
// current of a power channel goes by the name "powerCurrent".
#pragma once

#include "sim/signals.h"
#include "sim/tDevice.h"

#include <functional>

namespace nSimulation
{

// A signal as a function of the seconds since the simulation began.
using tAnalogSignal = std::function<double(double seconds)>;

tAnalogSignal constant(double value);
// Makes a sine that rises through its offset at `startSeconds`.
tAnalogSignal sine(double offset, double amplitude, double frequency, double startSeconds = 0);

// Wires a signal to an input from now on. What was sampled before stays as it was.
void setSignal(tDevice& module, std::string_view channel, tAnalogSignal);

// How far a converter is off: code = signal * (1 + gain) / weight of one code + offset. Calibration is tested with
// these.
struct tConverterErrors
{
    double gain = 0;
    double offset = 0;
};

// Sets the errors of a channel. All channels of a module that switches one converter between several ranges share their
// errors. The internal channels of any other module have none.
void setConverterErrors(tDevice& module, std::string_view channel, const tConverterErrors&);

// One input: the signal that is wired to it, and the errors of its converter.
class tAnalogInput
{
public:
    double valueAt(tTime) const;
    // Answers the code of the signal, before rounding, when one code has that weight.
    double convert(tTime time, double weight) const
    {
        return valueAt(time) * (1 + errors.gain) / weight + errors.offset;
    }
    void continueWith(tAnalogSignal);

    tConverterErrors errors;
    // What the current that detects an open thermocouple adds across its leads, in tasks that switch that current on.
    double leadOffset = 0;

private:
    std::vector<std::pair<tTime, tAnalogSignal>> _history;
};

// Answers an input, which lasts as long as the module. One that the module doesn't have reads 0.
tAnalogInput& analogInputOf(tDevice& module, std::string_view channel);

}
