/*
 * Creates an object in the kernel component by its class name and forwards numbered calls to it.
 * The component is either loaded and given back here, or borrowed from the caller. When no object
 * came about, invoke reports missingObject.
 */
#include "kvmior/tKernelObject.h"

#include "kvdiagu/tReport.h"
#include "kvnws/remoteStatus.h"

namespace nKVMRX100
{

iLib* loadKernelComponent(tStatus2& status)
{
    return libLoad("pltktp://localhost/kvmrxk", status);
}

tKernelObject::tKernelObject(tNarrowView name, tStatus2& status)
    : _component(loadKernelComponent(status)), _ownsComponent(true)
{
    if (checkAllocation(name, status)) _object = _component->createObject(name.units(), status);
}

// The ownership flag keeps its default of false, so the destructor leaves the caller's component
// loaded.
tKernelObject::tKernelObject(iLib& component, tNarrowView name, tStatus2& status) : _component(&component)
{
    if (checkAllocation(name, status)) _object = component.createObject(name.units(), status);
}

tKernelObject::~tKernelObject()
{
    // The object has to go first, since the component that destroys it may be gone after the
    // unload.
    if (_object) withDroppedStatus([&](tStatus2& own) { _component->destroyObject(_object, own); });
    if (_ownsComponent) withDroppedStatus([&](tStatus2& own) { libUnload(_component, own); });
}

void tKernelObject::invoke(uint32_t code, std::span<const uint8_t> in, std::span<uint8_t> out, tStatus2& status)
{
    if (_object)
        nKVNWS100::invokeRemoteWithStatus(*_object, code, in, out, status);
    else
        report(status, statuses::missingObject);
}

}
