// Shows the records of runtimes that belong to no task, and are gone by the time anybody could ask them.
#pragma once

#include "kvfwku/tPrimitiveSettings.h"
#include "sim/tStates.h"

#include <functional>

namespace nSimulation
{

// The state of the simulation.
struct tRecordWatch : iState
{
    // Gets each record that reaches a simulated primitive, under the simulation's lock.
    std::function<void(const nKVRTL100::iPrimitiveSettings&)> onRecord;
};

}
