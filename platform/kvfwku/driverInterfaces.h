// The objects through which the framework drives a device. It creates them by the class names in the device's entry:
// the initializer once when the driver starts, clients as they are needed, the finalizer after the last of them.
#pragma once

#include "kvfwku/tDriverProxy.h"
#include "kvobxu/tClass.h"

namespace nKVRTL100
{

class iDriverInitializer : public virtual tObject
{
public:
    static tClassKey<iDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initialize(tDriverProxy&, tStatus2&) = 0;
};

// Brackets a reset of the whole driver.
class iDriverClientCompatibilityAdapter : public virtual tObject
{
public:
    static tClassKey<iDriverClientCompatibilityAdapter> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void beginReset(tStatus2&) = 0;
    virtual void endReset(tStatus2&) = 0;
};

}

namespace nKVRTL120
{

class iDriverClient : public virtual tObject
{
public:
    static tClassKey<iDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Once, before all else. The proxy is only lent.
    virtual void initialize(tDriverProxy&, tStatus2&) = 0;
    virtual void start(tStatus2&) = 0;
    virtual void reset(tStatus2&) = 0;
    // Good as long as the client. Null, without an error, for an interface that it doesn't offer.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

template <class Interface> Interface* interfaceOf(iDriverClient& client, tStatus2& status)
{
    return castTo<Interface>(client.getInterface(staticGetClass<Interface>(), status));
}

class iDriverFinalizer : public virtual tObject
{
public:
    static tClassKey<iDriverFinalizer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void finalize(tDriverProxy&, tStatus2&) = 0;
};

}

namespace nKVQRPCServer100
{

// Peers compare what they learn here before they talk to each other.
class iNetworkVersion : public virtual tObject
{
public:
    static tClassKey<iNetworkVersion> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The word of a tSSVersion.
    virtual void getVersion(uint32_t& version, tStatus2&) = 0;
    virtual void getProductName(tNarrowString& name, tStatus2&) = 0;
};

}
