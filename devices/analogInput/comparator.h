// The trigger circuit of an analog input: a digital signal that follows an analog one.
#pragma once

#include "sim/signals.h"

#include <functional>

namespace nSimulation
{

// Tells whether the output is high at a time, given what it was just before.
using tComparison = std::function<bool(tTime, bool wasHigh)>;

// Makes the output of such a circuit. It looks at the input every 10 microseconds, and less often the longer nothing
// happens, so it may miss a shorter excursion. Within its hysteresis it starts high, so that an edge trigger waits
// until the signal has left that band.
tDigitalSignal comparatorFromNow(tComparison);

}
