// The connection library's one way to a simulated chassis. Nobody else includes this.
#pragma once

#include "kvdiagu/tReport.h"
#include "sim/networkChassis.h"

namespace nKVCNR100
{

// Asks a chassis. Scripts and the log know this as a service request to the chassis, with the timeout as its input. The
// behaviour answers a code.
void askChassis(const tGUID&, const char* request, uint32_t timeoutMilliseconds,
                const std::function<int32_t(nSimulation::tDevice&, nSimulation::tNetworkChassis&)>& behaviour,
                tStatus2&);

}
