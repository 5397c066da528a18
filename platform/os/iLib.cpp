/*
 * Ties the life of the loaded kernel component to a shared hold. libLoad takes the hold and wraps
 * it, createObject gives a copy of it to each client, and libUnload looks at the number of
 * holders, so objects have to be destroyed before the component can go.
 */
#include "os/iLib.h"

#include "kvdiagu/tReport.h"
#include "sim/tKernelClient.h"

using namespace nSimulation;
using nKVQRPCServer100::iRPCClient;

namespace
{

class tLoadedComponent final : public iLib
{
public:
    explicit tLoadedComponent(tKernelHold hold) : _hold(std::move(hold)) {}

    // Each object shares the hold.
    bool hasObjects() const { return _hold.use_count() > 1; }

    iRPCClient* createObject(std::string_view className, tStatus2& status) override
    {
        if (status.isError()) return nullptr;
        std::unique_ptr<iRPCClient> client(new tKernelClient({}, _hold));
        const int32_t handle = client ? client->registerClient(className) : statuses::outOfMemory;
        // From here the caller owns the client. On a failed registration the unique_ptr deletes it
        // instead, which also ends its share of the hold.
        if (handle > 0) return client.release();
        report(status, handle);
        return nullptr;
    }

    void destroyObject(iRPCClient* object, tStatus2& status) override
    {
        if (!status.isError()) delete object;
    }

private:
    tKernelHold _hold;
};

}

iLib* libLoad(std::string_view url, tStatus2& status)
{
    if (url != tKernelComponent::url) report(status, statuses::systemEntryNotFound);
    tKernelHold hold = tKernelAddress().take("load", "", status);
    if (!hold) return nullptr;
    iLib* component = new tLoadedComponent(std::move(hold));
    // iLib brings its own operator new, which answers null instead of throwing.
    if (!component) report(status, statuses::outOfMemory);
    return component;
}

void libUnload(iLib* component, tStatus2& status)
{
    if (status.isError() || !component) return;
    if (static_cast<tLoadedComponent*>(component)->hasObjects())
        report(status, statuses::internalFault);
    else
        delete component;
}
