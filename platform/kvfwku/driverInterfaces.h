// The objects through which the framework drives a device. The library has them, and the framework creates them by the
// class names in the device's entry: the initializer once when the driver starts, clients as they are needed, the
// finalizer after the last of them.
#pragma once

#include "kvfwku/tDriverProxy.h"
#include "kvobxu/tClass.h"

namespace nKVRTL100
{

// Prepares a device when its driver starts, and is destroyed after that.
class iDriverInitializer : public virtual tObject
{
public:
    static tClassKey<iDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The proxy leads to the device. It is only lent.
    virtual void initialize(tDriverProxy&, tStatus2&) = 0;
};

// Offered by a driver client that can take part in a reset of the whole driver. beginReset and endReset enclose it.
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

// Drives a device outside tasks: resets it, and answers questions about it by interfaces.
class iDriverClient : public virtual tObject
{
public:
    static tClassKey<iDriverClient> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Once, and before all else. The proxy is only lent, so a client that needs it duplicates it.
    virtual void initialize(tDriverProxy&, tStatus2&) = 0;
    // Makes the device ready for tasks.
    virtual void start(tStatus2&) = 0;
    // Brings the device back to where it was after its start.
    virtual void reset(tStatus2&) = 0;
    // An interface lasts as long as the client. Null, without an error, for one that the client doesn't offer.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

// The interface of a client by its type. Null, without an error, for one that the client doesn't offer.
template <class Interface> Interface* interfaceOf(iDriverClient& client, tStatus2& status)
{
    return castTo<Interface>(client.getInterface(staticGetClass<Interface>(), status));
}

// Cleans up after a device when its driver stops, and is destroyed after that.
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

// Tells which version the other side of a connection has. Peers compare that before they talk to each other.
class iNetworkVersion : public virtual tObject
{
public:
    static tClassKey<iNetworkVersion> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The version is the word of a tSSVersion.
    virtual void getVersion(uint32_t& version, tStatus2&) = 0;
    virtual void getProductName(tNarrowString& name, tStatus2&) = 0;
};

}
