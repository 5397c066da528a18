#include "kvfwku/tDriverProxy.h"

#include "sim/controlOperations.h"

namespace nKVRTL100
{

PLATFORM_CLASS_KEY(tDriverProxy);

tDriverProxy::tDriverProxy(const tGUID& device, tNarrowView host, tStatus2& status) : _device(device), _host(host)
{
    checkAllocation(_host, status);
}

void tDriverProxy::control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2& status)
{
    if (!checkAllocation(_host, status)) return;
    nSimulation::deliver(nSimulation::controlDevice(_host.units(), _device, code, nSimulation::contentOf(in)), out,
                         status);
}

std::unique_ptr<tDriverProxy> tDriverProxy::duplicate(tStatus2& status) const
{
    if (status.isError()) return nullptr;
    auto proxy = takeNew(new tDriverProxy(_device, _host, status), status);
    return status.isError() ? nullptr : std::move(proxy);
}

}
