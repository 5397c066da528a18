// How Ovra, the service that updates firmware and configurations, lets a family of devices know which of them it works
// on. The library has such an object for network chassis.
#pragma once

#include "kvdvcu/storeObjects.h"
#include "kvobxu/tObject.h"

#include <span>

namespace nKVRSC100
{

class iOvraClientUpdateResourceProvider : public virtual tObject
{
public:
    // The entries of the devices.
    using tDevices = std::span<const nKVDVC100::IcfsObjectEZPtr>;

    // A device, and the properties of its entry that have changed.
    struct tChange
    {
        nKVDVC100::IcfsObjectEZPtr device;
        tVector<uint32_t> properties;
    };

    static tClassKey<iOvraClientUpdateResourceProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Makes devices known with which the service will work.
    virtual void registerResources(tDevices, tStatus2&) = 0;
    // Forgets devices with which the service is done.
    virtual void releaseResources(tDevices, tStatus2&) = 0;
    // Tells of changes that may concern the reservation of a device.
    virtual void acquireResources(std::span<const tChange>, tStatus2&) = 0;
};

}
