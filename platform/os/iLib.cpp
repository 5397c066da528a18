#include "os/iLib.h"

#include "numbers/statuses.h"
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

    iRPCClient* createObject(std::string_view className, int32_t& code) override
    {
        if (code < 0) return nullptr;
        std::unique_ptr<iRPCClient> client(new tKernelClient({}, _hold));
        const int32_t handle = client ? client->registerClient(className) : statuses::outOfMemory;
        if (handle > 0) return client.release();
        code = handle;
        return nullptr;
    }

    void destroyObject(iRPCClient* object, int32_t& code) override
    {
        if (code >= 0) delete object;
    }

private:
    tKernelHold _hold;
};

}

iLib* libLoad(std::string_view url, int32_t& code)
{
    if (url != tKernelComponent::url) mergeCode(code, statuses::systemEntryNotFound);
    tKernelHold hold = tKernelAddress().take("load", "", code);
    if (!hold) return nullptr;
    iLib* component = new tLoadedComponent(std::move(hold));
    if (!component) code = statuses::outOfMemory;
    return component;
}

void libUnload(iLib* component, int32_t& code)
{
    if (code < 0 || !component) return;
    if (static_cast<tLoadedComponent*>(component)->hasObjects())
        code = statuses::internalFault;
    else
        delete component;
}
