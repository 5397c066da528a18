#include "kvmior/tKernelObject.h"

#include "kvdiagu/tReport.h"
#include "kvnws/remoteStatus.h"

namespace nKVMRX100
{

tKernelObject::tKernelObject(std::string_view name, tStatus2& status)
    : _component(libLoad("pltktp://localhost/kvmrxk", status))
{
    if (_component) _object = _component->createObject(name, status);
}

tKernelObject::~tKernelObject()
{
    if (_object) withDroppedStatus([&](tStatus2& own) { _component->destroyObject(_object, own); });
    withDroppedStatus([&](tStatus2& own) { libUnload(_component, own); });
}

void tKernelObject::invoke(uint32_t code, std::span<const uint8_t> in, std::span<uint8_t> out, tStatus2& status)
{
    if (_object)
        nKVNWS100::invokeRemoteWithStatus(*_object, code, in, out, status);
    else
        report(status, statuses::missingObject);
}

}
