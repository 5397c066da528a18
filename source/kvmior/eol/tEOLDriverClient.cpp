// The driver classes of products that are no longer supported (EOL is end of life). They let the driver start, and
// refuse the device as soon as somebody wants to use it.
#include "kvfwku/driverInterfaces.h"

using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{
namespace
{

class tEOLDriverInitializer final : public nKVRTL100::iDriverInitializer
{
public:
    static inline tClassKey<tEOLDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverInitializer>(this, key); }

    void initialize(tDriverProxy&, tStatus2&) override {}
};

class tEOLDriverClient final : public nKVRTL120::iDriverClient
{
public:
    static inline tClassKey<tEOLDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDriverClient>(this, key); }

    void initialize(tDriverProxy&, tStatus2&) override {}
    void start(tStatus2& status) override { refuse(43, status); }
    void reset(tStatus2& status) override { refuse(53, status); }
    tObject* getInterface(const tClass&, tStatus2&) override { return nullptr; }

private:
    static void refuse(uint32_t line, tStatus2& status)
    {
        report(status, statuses::productUnsupported, "source/kvmior/eol/tEOLDriverClient", line)
            .item(reportItem::explanation, u"Vexondoc");
    }
};

const tRegistration<tEOLDriverInitializer> initializer{"nKVMRX100::tEOLDriverInitializer"};
const tRegistration<tEOLDriverClient> client{"nKVMRX100::tEOLDriverClient"};

}
}
