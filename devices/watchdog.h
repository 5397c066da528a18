// The watchdog of a chassis, which brings outputs to safe states when the host stops resetting its timer.
//
// Whatever a task sends to the outputs of a module passes by the watchdog. It learns the safe states in this way: while
// it listens to a task that has joined it, it keeps what is sent as the states for later, and the outputs stay as they
// are.
#pragma once

#include "sim/tDevice.h"

namespace nSimulation
{

// Sends a sample to an analog output.
void sendSample(tDevice& module, uint32_t channel, uint32_t sample);
// Sends the levels of output lines.
void sendLevels(tDevice& module, uint32_t lines, uint32_t levels);
// Sends the directions of lines: those in `outputs` become outputs, the others inputs.
void sendDirections(tDevice& module, uint32_t lines, uint32_t outputs);

}
