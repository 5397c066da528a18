// How the service that updates firmware and configurations lets a family of devices know which of them it works on.
#pragma once

#include "kvdvcu/storeObjects.h"
#include "kvobxu/tObject.h"

#include <span>

namespace nKVRSC100
{

class iOvraClientUpdateResourceProvider : public virtual tObject
{
public:
    using tDevices = std::span<const nKVDVC100::IcfsObjectEZPtr>;

    struct tChange
    {
        nKVDVC100::IcfsObjectEZPtr device;
        tVector<uint32_t> properties;
    };

    static tClassKey<iOvraClientUpdateResourceProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void registerResources(tDevices, tStatus2&) = 0;
    virtual void releaseResources(tDevices, tStatus2&) = 0;
    virtual void acquireResources(std::span<const tChange>, tStatus2&) = 0;
};

}
