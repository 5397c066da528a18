// The driver client of the embedded controllers comes with their system, not with the library. This one stands in for
// it: it starts and resets, and offers nothing more.
#include "kvfwku/driverInterfaces.h"
#include "numbers/controls.h"

namespace
{

using nKVRTL120::iDriverClient;
using nKVRTL120::tDriverProxy;

class tBrimcoDriverClient final : public iDriverClient
{
public:
    static inline tClassKey<tBrimcoDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverClient>(this, key); }

    void initialize(tDriverProxy& proxy, tStatus2& status) override
    {
        if (!status.isError()) _proxy = proxy.duplicate(status);
    }
    void start(tStatus2& status) override { send(controls::device::startDevice, status); }
    void reset(tStatus2& status) override
    {
        send(controls::device::prepareReset, status);
        send(controls::device::resetDevice, status);
    }
    tObject* getInterface(const tClass&, tStatus2&) override { return nullptr; }

private:
    void send(uint32_t code, tStatus2& status)
    {
        if (_proxy)
            _proxy->control(code, nullptr, nullptr, status);
        else
            report(status, statuses::missingObject);
    }

    std::unique_ptr<tDriverProxy> _proxy;
};

const tRegistration<tBrimcoDriverClient> registration{"nKVMRX100::tBrimcoDriverClient"};

}
