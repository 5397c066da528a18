#include "kvdvcu/tDVHConfiguration.h"

#include "kvdvcu/tStore.h"

using namespace nSimulation;

namespace nKVDVC100
{
namespace
{

// What the reader makes of the device's entry; empty after an error.
// Has `read` make something of the device's entry, as one request to the store. Empty after an error.
template <class Read>
auto readEntry(const tStore& store, const tGUID& guid, const char* name, Read read, tStatus2& status)
{
    using tResult = std::invoke_result_t<Read, const tDevice&>;
    if (status.isError()) return tResult();
    tResult result{};
    const auto lookUp = [&](const tDevice& device) {
        result = read(device);
        return 0;
    };
    report(status, store.lookUpIn(guid, statuses::deviceNotFound, name, 0, lookUp));
    if (!checkAllocation(result, status)) return tResult();
    return result;
}

// What is plugged into a device. Only a look-up may call this.
std::vector<const tDevice*> childrenOf(const tGUID& parent, tDeviceKind kind)
{
    std::vector<const tDevice*> children;
    for (const tDevice& device : tSimulation::inUse()->devices())
        if (device.kind == kind && !parent.isNull() && device.parent == parent) children.push_back(&device);
    return children;
}

// What is plugged in at one place, or `none`.
tGUID childAt(const tGUID& parent, tDeviceKind kind, uint32_t position, const tGUID& none = {})
{
    for (const tDevice* child : childrenOf(parent, kind))
        if (child->position == position) return child->guid;
    return none;
}

}

uint32_t tDeviceConfiguration::getProductNumber(const tGUID& device, tStatus2& status) const
{
    return readEntry(
        _store, device, "getProductNumber", [](const tDevice& entry) { return entry.productID; }, status);
}

tCaseInsensitiveWString tDeviceConfiguration::getDeviceIdentifier(const tGUID& device, tStatus2& status) const
{
    const auto name = [](const tDevice& entry) { return wideTextOf(entry.name); };
    return readEntry(_store, device, "getDeviceIdentifier", name, status);
}

tGUID tDeviceConfiguration::getDeviceGuidByDeviceIdentifier(tWideView name, tStatus2& status) const
{
    if (!checkAllocation(name, status)) return {};
    tGUID guid;
    const auto find = [&](tSimulation& simulation) {
        const tDevice* device = simulation.findDevice(_store.host, name.units());
        if (device) guid = device->guid;
        return device ? 0 : statuses::deviceNotFound;
    };
    report(status, _store.lookUp("getDeviceGuidByDeviceIdentifier", 0, find));
    return guid;
}

tVector<tGUID> tDeviceConfiguration::getDevices(tStatus2& status) const
{
    if (status.isError()) return {};
    tVector<tGUID> guids;
    const auto list = [&](tSimulation& simulation) {
        for (const tDevice& device : simulation.devices())
            if (device.kind != tDeviceKind::accessory && isSameName(device.host, _store.host))
                guids.append(device.guid);
        return 0;
    };
    report(status, _store.lookUp("getDevices", 0, list));
    if (!checkAllocation(guids, status)) return {};
    return guids;
}

bool tDeviceConfiguration::getDevicePresentState(const tGUID& device, tStatus2& status) const
{
    const auto isPresent = [](const tDevice& entry) { return !tSimulation::inUse()->hasVanished(entry.name); };
    return readEntry(_store, device, "getDevicePresentState", isPresent, status);
}

void tDeviceConfiguration::getConnectedAccessoriesForDevice(const tGUID& device, tVector<tGUID>& accessories,
                                                            tVector<tGUID>& coldJunctionAccessories,
                                                            tStatus2& status) const
{
    if (status.isError()) return;
    coldJunctionAccessories.clear();
    const auto list = [&](const tDevice& entry) {
        tVector<tGUID> guids;
        for (const tDevice* accessory : childrenOf(entry.guid, tDeviceKind::accessory))
        {
            guids.append(accessory->guid);
            for (const tDevice* second : childrenOf(accessory->guid, tDeviceKind::accessory))
                coldJunctionAccessories.append(second->guid);
        }
        return guids;
    };
    accessories = readEntry(_store, device, "getConnectedAccessoriesForDevice", list, status);
    checkAllocation(coldJunctionAccessories, status);
}

void tDeviceConfiguration::getConnectedAccessoryForDeviceConnector(const tGUID& device, uint32_t connector,
                                                                   tGUID& accessory, tGUID& coldJunctionAccessory,
                                                                   tStatus2& status) const
{
    if (status.isError()) return;
    const auto find = [&](const tDevice& entry) {
        const tGUID first = childAt(entry.guid, tDeviceKind::accessory, connector);
        return std::pair(first, childAt(first, tDeviceKind::accessory, 0));
    };
    std::tie(accessory, coldJunctionAccessory) =
        readEntry(_store, device, "getConnectedAccessoryForDeviceConnector", find, status);
}

tGUID tKMODConfiguration::getKMODChassisGUIDFromKMODModule(const tGUID& module, tStatus2& status) const
{
    const auto chassisOf = [](const tDevice& entry) {
        return entry.kind == tDeviceKind::module ? entry.parent : tGUID();
    };
    const tGUID chassis = readEntry(_store, module, "getKMODChassisGUIDFromKMODModule", chassisOf, status);
    if (chassis.isNull()) report(status, statuses::deviceNotFound);
    return chassis;
}

uint32_t tKMODConfiguration::getKMODModuleSlot(const tGUID& chassis, const tGUID& module, tStatus2& status) const
{
    const auto slotOf = [&](const tDevice& entry) {
        return entry.kind == tDeviceKind::module && entry.parent == chassis ? entry.position : specialValue::none;
    };
    return readEntry(_store, module, "getKMODModuleSlot", slotOf, status);
}

tGUID tKMODConfiguration::getKMODModuleGUID(const tGUID& chassis, uint32_t slot, tStatus2& status) const
{
    const auto inSlot = [&](const tDevice& entry) { return childAt(entry.guid, tDeviceKind::module, slot, emptySlot); };
    return readEntry(_store, chassis, "getKMODModuleGUID", inSlot, status);
}

tDVHConfiguration::tDVHConfiguration(const IcfsStorage& storage)
    : _storage(storage), _devices(*storage._store), _modules(*storage._store)
{}

tDVHConfiguration* tDVHConfiguration::initialize(tWideView host, uint32_t mode, tStatus2& status)
{
    if (!checkAllocation(host, status)) return nullptr;
    IcfsStorage storage;
    storage._store = tStore::open(host.units());
    if (!storage) report(status, statuses::storeReadFailed).item(reportItem::hostName, host);
    return open(storage, mode, status);
}

tDVHConfiguration* tDVHConfiguration::initialize2(const IcfsStorage& storage, tStatus2& status)
{
    if (!storage) report(status, statuses::missingObject);
    return open(storage, 0, status);
}

tDVHConfiguration* tDVHConfiguration::open(const IcfsStorage& storage, uint32_t mode, tStatus2& status)
{
    if (!status.isError()) report(status, admitStoreRequest("initialize", mode));
    if (status.isError()) return nullptr;
    auto* configuration = new tDVHConfiguration(storage);
    if (!configuration) report(status, statuses::outOfMemory);
    return configuration;
}

// Every configuration here looks into the store itself, so there is nothing to follow.
void tDVHConfiguration::enableCFSChangeDetection(tStatus2& status)
{
    if (!status.isError()) report(status, admitStoreRequest("enableCFSChangeDetection"));
}

// No operation changes the store, so there is nothing to take back.
void tDVHConfiguration::revertConfiguration(tStatus2& status)
{
    if (!status.isError()) report(status, admitStoreRequest("revertConfiguration"));
}

void tDVHConfiguration::finalize(tStatus2& status)
{
    if (status.isError()) return;
    report(status, admitStoreRequest("finalize"));
    delete this;
}

}
