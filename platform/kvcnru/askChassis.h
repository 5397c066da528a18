// Within the connection library only: its one way to a simulated chassis.
#pragma once

#include "kvdiagu/tReport.h"
#include "sim/networkChassis.h"

namespace nKVCNR100
{

// Scripts and the log know it as a service request to the chassis, with the timeout as its input. The behaviour
// answers a code.
void askChassis(const tGUID&, const char* request, uint32_t timeoutMilliseconds,
                const std::function<int32_t(nSimulation::tDevice&, nSimulation::tNetworkChassis&)>& behaviour,
                tStatus2&);

}
