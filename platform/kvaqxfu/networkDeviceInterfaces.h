// What the framework asks of devices on the network, and of the cables between chassis. Timeouts are in milliseconds.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvobxu/tClass.h"
#include "kvobxu/tGUID.h"

#include <span>

namespace nKVTDM100
{

// Offered by the driver client of a network chassis. A chassis serves one host at a time, which reserves it.
class iNetworkDeviceController : public virtual tObject
{
public:
    static tClassKey<iNetworkDeviceController> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool isReachable(tStatus2&) = 0;
    // Answers one of values::reservationStatus. When the device can't be asked, the store's word comes with the error.
    virtual int32_t getReservationState(uint32_t timeout, tStatus2&) = 0;
    virtual void reserve(uint32_t flags, uint32_t timeout, tStatus2&) = 0;
    virtual void unreserve(uint32_t timeout, tStatus2&) = 0;
    // Only other families of devices have a use for this.
    virtual void performUnsupportedOperation(tStatus2&) = 0;
};

// Offered beside iNetworkDeviceController, for a chassis that may have got another address.
class iNetworkDeviceController2 : public iNetworkDeviceController
{
public:
    static tClassKey<iNetworkDeviceController2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iNetworkDeviceController>(this, key); }

    // Looks for the chassis anew.
    virtual void refreshConnectionInfo(tStatus2&) = 0;
    // Looks for the chassis anew, and connects to it.
    virtual void refreshAndReconnect(tStatus2&) = 0;
};

// Offered by the driver client of a device with firmware.
class iDeviceFirmwareVersionProvider : public virtual tObject
{
public:
    static tClassKey<iDeviceFirmwareVersionProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void getFirmwareVersion(tCaseInsensitiveWString& version, tStatus2&) = 0;
};

// Updates the firmware of a device. The library only hands this on, so the stand-in updates nothing.
class iDeviceFirmwareManager2 : public virtual tObject
{
public:
    static tClassKey<iDeviceFirmwareManager2> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual tGUID getDeviceGUID() const = 0;
};

// Finds out where the sync cables between chassis lead, by sending pulses through them.
class iSyncConnectionsConfigurationStrategy : public virtual tObject
{
public:
    static tClassKey<iSyncConnectionsConfigurationStrategy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Searches the connectors, which are named as "mod1/port2". Appends two names for each cable: where it starts, and
    // where it ends.
    virtual void configureSyncConnections(std::span<const tCaseInsensitiveWString> connectors,
                                          tVector<tCaseInsensitiveWString>& connections, tStatus2&) = 0;
    // Ends the running search, or else the next one. Any thread may call it.
    virtual void cancelConfiguration(tStatus2&) = 0;
    // Null for an interface that isn't offered.
    virtual tObject* getInterface(const tClass&, tStatus2&) = 0;
};

// Offered by a strategy that can work on the devices of another host.
class iRemoteTargetSupportInitialization : public virtual tObject
{
public:
    static tClassKey<iRemoteTargetSupportInitialization> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Tells which host has the devices. Until then it is this computer.
    virtual void setRemoteTarget(tWideView host, tStatus2&) = 0;
};

}
