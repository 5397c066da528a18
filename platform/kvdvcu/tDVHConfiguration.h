// An opened hardware configuration: which devices a host has, and which module sits where. A device that the host
// doesn't have is deviceNotFound in every operation.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvdvcu/storeObjects.h"

namespace nKVDVC100
{

// What the configuration knows of all devices.
class tDeviceConfiguration
{
public:
    // The number of the device's product, which the catalogue knows.
    uint32_t getProductNumber(const tGUID& device, tStatus2&) const;
    // The name by which the user knows the device.
    tCaseInsensitiveWString getDeviceIdentifier(const tGUID& device, tStatus2&) const;
    tGUID getDeviceGuidByDeviceIdentifier(tWideView name, tStatus2&) const;
    // Chassis and modules, plugged in or not.
    tVector<tGUID> getDevices(tStatus2&) const;
    // Whether the device can be reached now.
    bool getDevicePresentState(const tGUID& device, tStatus2&) const;

    // Lists the accessories on the device. Cold-junction accessories are those on the device's accessories.
    void getConnectedAccessoriesForDevice(const tGUID& device, tVector<tGUID>& accessories,
                                          tVector<tGUID>& coldJunctionAccessories, tStatus2&) const;
    // Finds the accessories on one connector of the device. The GUIDs are null where there is none.
    void getConnectedAccessoryForDeviceConnector(const tGUID& device, uint32_t connector, tGUID& accessory,
                                                 tGUID& coldJunctionAccessory, tStatus2&) const;

private:
    friend class tDVHConfiguration;
    explicit tDeviceConfiguration(const tStore& store) : _store(store) {}

    const tStore& _store;
};

// What the configuration knows of modules. Slots are logical: they count from 0, and only those that take a module.
class tKMODConfiguration
{
public:
    tGUID getKMODChassisGUIDFromKMODModule(const tGUID& module, tStatus2&) const;
    // The slot of a module. specialValue::none when the module isn't in that chassis.
    uint32_t getKMODModuleSlot(const tGUID& chassis, const tGUID& module, tStatus2&) const;
    // What sits in a slot. An empty slot has an object too, which isn't of the module class.
    tGUID getKMODModuleGUID(const tGUID& chassis, uint32_t slot, tStatus2&) const;

private:
    friend class tDVHConfiguration;
    explicit tKMODConfiguration(const tStore& store) : _store(store) {}

    const tStore& _store;
};

// An opened configuration. Whoever opens one closes it by finalize(); withConfigurationOf() does both.
class tDVHConfiguration : public tPlatformAllocated
{
public:
    // Opens the configuration of a host. The empty host is this computer. Null exactly when the status ends with an
    // error.
    static tDVHConfiguration* initialize(tWideView host, uint32_t mode, tStatus2&);
    // Opens the configuration of a store that somebody has a handle on. Null exactly when the status ends with an
    // error.
    static tDVHConfiguration* initialize2(const IcfsStorage&, tStatus2&);

    // Has the configuration follow later changes of the store.
    void enableCFSChangeDetection(tStatus2&);
    // Drops changes that weren't saved.
    void revertConfiguration(tStatus2&);
    // Destroys the configuration, also when it reports a failure; but not under an error on entry.
    void finalize(tStatus2&);

    const tDeviceConfiguration& getDeviceConfiguration() const { return _devices; }
    const tKMODConfiguration& getKMODConfiguration() const { return _modules; }
    IcfsStorage getStorage() const { return _storage; }

private:
    explicit tDVHConfiguration(const IcfsStorage&);
    ~tDVHConfiguration() = default;

    static tDVHConfiguration* open(const IcfsStorage&, uint32_t mode, tStatus2&);

    IcfsStorage _storage;
    tDeviceConfiguration _devices;
    tKMODConfiguration _modules;
};

// Opens the configuration of a host for one piece of work, and closes it whatever the status holds by then.
void withConfigurationOf(tWideView host, tStatus2& status, auto work)
{
    tDVHConfiguration* configuration = tDVHConfiguration::initialize(host, 0, status);
    if (!configuration) return;
    work(*configuration);
    withOwnStatus(status, [&](tStatus2& own) { configuration->finalize(own); });
}

}
