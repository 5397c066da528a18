// The way from a task to the outputs of a module leads past the watchdog of its chassis. While that listens to a task
// which has joined it, it keeps what is sent as the expiration state, and the outputs stay as they are.
#pragma once

#include "sim/tDevice.h"

namespace nSimulation
{

void sendSample(tDevice& module, uint32_t channel, uint32_t sample);
void sendLevels(tDevice& module, uint32_t lines, uint32_t levels);
void sendDirections(tDevice& module, uint32_t lines, uint32_t outputs);

}
