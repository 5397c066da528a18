#include "kvfwku/iRPCClient.h"

#include "kvdiagu/tReport.h"
#include "sim/tKernelClient.h"

namespace nKVQRPCServer100
{

std::unique_ptr<iRPCClient> tRPCClientFactory::createRPCClient(std::string_view host, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const nSimulation::tKernelAddress address{std::string(host), nSimulation::tRequest::rpc};
    nSimulation::tKernelHold connection = address.take("connect", "", status);
    if (!connection) return nullptr;
    return takeNew(new nSimulation::tKernelClient(address, std::move(connection)), status);
}

}
