// The way to one device's kernel driver.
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

    // Whether the device is there shows at the first operation.
    tDriverProxy(const tGUID& device, tStatus2& status) : tDriverProxy(device, {}, status) {}
    tDriverProxy(const tGUID& device, tNarrowView host, tStatus2&);

    // Either block may be null. Of an answer that is longer than its block the start arrives, with the warning
    // replyTooSmall.
    virtual void control(uint32_t code, iControlParameterBlock* in, iControlParameterBlock* out, tStatus2&);
    // Null exactly when the status ends with an error.
    virtual std::unique_ptr<tDriverProxy> duplicate(tStatus2&) const;

    const tGUID& getDeviceGUID() const { return _device; }
    // Empty for this computer.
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
