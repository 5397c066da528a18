// The clocks that a simulated device makes itself. All of them come from one oscillator, which may run a little fast or
// slow, as real ones do.
#pragma once

#include "sim/tDevice.h"

// Puts a clock on a terminal of the device, for good.
void fitClock(nSimulation::tDevice&, std::string_view terminal, long double hertz);
// Makes all clocks of the device run this much faster than they should, from now on. 50e-6 stands for 50 ppm.
void setClockError(nSimulation::tDevice&, double relativeError);
double clockErrorOf(nSimulation::tDevice&);
