#include "kvfwku/iRPCClient.h"

#include "kvdiagu/tReport.h"
#include "sim/tKernelClient.h"

namespace nKVQRPCServer100
{

std::unique_ptr<iRPCClient> tRPCClientFactory::createRPCClient(tNarrowView host, tStatus2& status)
{
    if (!checkAllocation(host, status)) return nullptr;
    const nSimulation::tKernelAddress address{std::string(host.units()), nSimulation::tRequest::rpc};
    nSimulation::tKernelHold connection = address.take("connect", "", status);
    if (!connection) return nullptr;
    return takeNew(new nSimulation::tKernelClient(address, std::move(connection)), status);
}

}
