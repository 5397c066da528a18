// The way to one device's kernel driver. Driver clients and initializers get one, and supervisors reach primitives of
// the driver's side by one.
#pragma once

#include "kvobxu/tObject.h"

namespace nKVRTL100
{

class iControlParameterBlock;

class tDriverProxy : public virtual tObject
{
public:
    static tClassKey<tDriverProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Leads to a device of this computer. Whether the device is there shows at the first operation.
    tDriverProxy(const tGUID& device, tStatus2& status) : tDriverProxy(device, {}, status) {}
    // Leads to a device of the host. The empty host is this computer.
    tDriverProxy(const tGUID& device, tNarrowView host, tStatus2&);

    // Sends a control operation. Either block may be null. Of an answer that is longer than its block the start
    // arrives, with the warning replyTooSmall.
    virtual void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&);
    // A second proxy for the same device, for somebody who was only lent this one. Null exactly when the status ends
    // with an error.
    virtual std::unique_ptr<tDriverProxy> duplicate(tStatus2&) const;

    const tGUID& getDeviceGUID() const { return _device; }
    // The device's host. Empty for this computer.
    tNarrowView getHostname() const { return _host; }

private:
    tGUID _device;
    tNarrowString _host;
};

}

namespace nKVRTL120
{
using nKVRTL100::tDriverProxy;
}
