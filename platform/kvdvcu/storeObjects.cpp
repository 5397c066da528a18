#include "kvdvcu/storeObjects.h"

#include "kvdvcu/tStore.h"

using namespace nSimulation;

namespace nKVDVC100
{
namespace
{

std::optional<uint32_t> propertyOf(const tDevice& device, uint32_t id)
{
    if (const auto listed = device.properties.find(id); listed != device.properties.end()) return listed->second;
    if (id == storeProperty::productID) return device.productID;
    if (id == storeProperty::isSimulated) return device.saysItIsSimulated;
    if (id == storeProperty::modulePresent && device.kind == tDeviceKind::module)
        return !tSimulation::inUse()->hasVanished(device.name);
    return {};
}

}

int32_t IcfsStorage::getObject(const tGUID& guid, IcfsObjectEZPtr& object) const
{
    object = {};
    if (!_store) return statuses::missingObject;
    return _store->lookUp("getObject", 0, [&](tSimulation& simulation) {
        const tDevice* device = simulation.findDevice(_store->host, guid);
        if (!device && guid != emptySlot) return storeResult::propertyNotFound;
        object._store = _store;
        object._guid = guid;
        if (device && device->kind == tDeviceKind::module) object._class = moduleClass;
        return 0;
    });
}

int32_t IcfsObjectEZPtr::getGUID(tGUID& guid) const
{
    const int32_t result = _store ? admitStoreRequest("getGUID") : statuses::missingObject;
    if (result >= 0) guid = _guid;
    return result;
}

int32_t IcfsObjectEZPtr::getAttributeU32(uint32_t id, uint32_t& value) const
{
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::propertyNotFound, "getAttributeU32", id, [&](const tDevice& device) {
        const std::optional<uint32_t> property = propertyOf(device, id);
        if (!property) return storeResult::propertyNotFound;
        value = *property;
        return 0;
    });
}

int32_t IcfsObjectEZPtr::getStorage(IcfsStorage& storage) const
{
    const int32_t result = _store ? admitStoreRequest("getStorage") : statuses::missingObject;
    storage._store = result >= 0 ? _store : nullptr;
    return result;
}

}
