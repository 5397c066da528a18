// The clocks that a simulated device makes itself. All of them come from one oscillator, which may be off.
#pragma once

#include "sim/tDevice.h"

void fitClock(nSimulation::tDevice&, std::string_view terminal, long double hertz);
// From now on all its clocks run this much faster than they should: 50e-6 is 50 ppm.
void setClockError(nSimulation::tDevice&, double relativeError);
double clockErrorOf(nSimulation::tDevice&);
