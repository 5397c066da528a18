// The trigger circuit of an analog input: a digital signal that follows an analog one.
#pragma once

#include "sim/signals.h"

#include <functional>

namespace nSimulation
{

// Whether the output is high at a time, given what it was just before.
using tComparison = std::function<bool(tTime, bool wasHigh)>;

// It looks every 10 microseconds, and less often the longer nothing happens: it may miss a shorter excursion. Within
// its hysteresis it starts high, so that an edge trigger waits until the signal has left that band.
tDigitalSignal comparatorFromNow(tComparison);

}
