// What the framework asks of devices on the network, and of the cables between chassis. Timeouts are in milliseconds.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tClass.h"
#include "kvobxu/tGUID.h"

#include <span>

namespace nKVTDM100
{

class iNetworkDeviceController : public virtual tObject
{
public:
    static tClassKey<iNetworkDeviceController> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool isReachable(tStatus2&) = 0;
    // One of values::reservationStatus. When the device can't be asked, the store's word comes with the error.
    virtual int32_t getReservationState(uint32_t timeout, tStatus2&) = 0;
    virtual void reserve(uint32_t flags, uint32_t timeout, tStatus2&) = 0;
    virtual void unreserve(uint32_t timeout, tStatus2&) = 0;
    // Of other families of devices.
    virtual void performUnsupportedOperation(tStatus2&) = 0;
};

class iNetworkDeviceController2 : public iNetworkDeviceController
{
public:
    static tClassKey<iNetworkDeviceController2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iNetworkDeviceController>(this, key); }

    virtual void refreshConnectionInfo(tStatus2&) = 0;
    virtual void refreshAndReconnect(tStatus2&) = 0;
};

class iDeviceFirmwareVersionProvider : public virtual tObject
{
public:
    static tClassKey<iDeviceFirmwareVersionProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void getFirmwareVersion(tCaseInsensitiveWString& version, tStatus2&) = 0;
};

// The library only hands it on, so the stand-in updates no firmware.
class iDeviceFirmwareManager2 : public virtual tObject
{
public:
    static tClassKey<iDeviceFirmwareManager2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tGUID getDeviceGUID() const = 0;
};

class iSyncConnectionsConfigurationStrategy : public virtual tObject
{
public:
    static tClassKey<iSyncConnectionsConfigurationStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Connectors are named as "mod1/port2". Appends two names for each cable: where it starts, and where it ends.
    virtual void configureSyncConnections(std::span<const tCaseInsensitiveWString> connectors,
                                          tVector<tCaseInsensitiveWString>& connections, tStatus2&) = 0;
    // From any thread. It ends the running search, or else the next one.
    virtual void cancelConfiguration(tStatus2&) = 0;
    // Null for an interface that isn't offered.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

class iRemoteTargetSupportInitialization : public virtual tObject
{
public:
    static tClassKey<iRemoteTargetSupportInitialization> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The host that has the devices. Until then it is this computer.
    virtual void setRemoteTarget(tWideView host, tStatus2&) = 0;
};

}
