#include "kvdvcu/storeObjects.h"

#include "kvdvcu/iOvraClientUpdateResourceProvider.h"
#include "kvdvcu/physicalChannels.h"
#include "kvdvcu/tStore.h"
#include "sim/networkChassis.h"
#include "sim/storeEntries.h"

using namespace nSimulation;

PLATFORM_CLASS_KEY(nKVDVC100::iPhysicalChannelSupplier);
PLATFORM_CLASS_KEY(nKVDVC100::iParentPhysicalChannelMapper);
PLATFORM_CLASS_KEY(nKVRSC100::iOvraClientUpdateResourceProvider);

namespace nKVDVC100
{
namespace
{

// The value under an ID, if there is one.
template <class Map> std::optional<typename Map::mapped_type> listedIn(const Map& map, uint32_t id)
{
    return map.contains(id) ? std::optional(map.at(id)) : std::nullopt;
}

// A part of an entry. One that isn't there is empty.
tEntryParts::tPart partOf(tDevice& device, uint32_t id, size_t index)
{
    const auto& parts = device.states.get<tEntryParts>().related[id];
    return index < parts.size() ? parts[index] : tEntryParts::tPart();
}

// A number of the entry. Some follow from what the simulation knows of the device.
std::optional<uint32_t> propertyOf(tDevice& device, uint32_t id)
{
    if (id == storeProperty::moduleDetectedAgain && device.kind == tDeviceKind::module)
    {
        const auto due = device.states.get<tModuleDetection>().due;
        return (due && *due <= tSimulation::inUse()->clock.elapsed()) || listedIn(device.properties, id).value_or(0);
    }
    if (const auto listed = device.properties.find(id); listed != device.properties.end()) return listed->second;
    if (id == storeProperty::productID) return device.productID;
    if (id == storeProperty::isSimulated) return device.saysItIsSimulated;
    if (id == storeProperty::modulePresent && device.kind == tDeviceKind::module)
        return !tSimulation::inUse()->hasVanished(device.name);
    return {};
}

// Another entry that this one refers to: the module that an accessory hangs on, or the accessory that is plugged into
// that. Null for anything but an accessory. Only a look-up may call this.
const tDevice* objectOf(const tDevice& entry, uint32_t id)
{
    const tDevice* plugged = nullptr;
    const tDevice* device = &entry;
    while (device && device->kind == tDeviceKind::accessory)
    {
        plugged = device;
        device = tSimulation::inUse()->findDevice(device->parent);
    }
    if (id == storeProperty::deviceObject && plugged) return device;
    return id == storeProperty::accessoryObject ? plugged : nullptr;
}

}

int32_t storeStatusCode(int32_t result)
{
    return result == storeResult::propertyNotFound ? statuses::storeEntryNotFound : std::min(result, 0);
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
    return _store->lookUpIn(_guid, storeResult::propertyNotFound, "getAttributeU32", id, [&](tDevice& device) {
        const auto property = _partOf ? listedIn(partOf(device, _partOf, _index).numbers, id) : propertyOf(device, id);
        if (!property) return storeResult::propertyNotFound;
        value = *property;
        return 0;
    });
}

int32_t IcfsObjectEZPtr::getAttributeString(uint32_t id, tCaseInsensitiveWString& text) const
{
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::propertyNotFound, "getAttributeString", id, [&](tDevice& device) {
        const auto found =
            listedIn(_partOf ? partOf(device, _partOf, _index).texts : device.states.get<tEntryParts>().texts, id);
        if (!found) return storeResult::propertyNotFound;
        return text.assign(*found) ? 0 : statuses::outOfMemory;
    });
}

int32_t IcfsObjectEZPtr::getClassAttributeU32(uint32_t id, uint32_t& value) const
{
    return id == storeProperty::classProductID ? getAttributeU32(storeProperty::productID, value)
                                               : storeResult::propertyNotFound;
}

int32_t IcfsObjectEZPtr::getObjects(uint32_t id, tVector<IcfsObjectEZPtr>& parts) const
{
    parts.clear();
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::propertyNotFound, "getObjects", id, [&](tDevice& device) {
        IcfsObjectEZPtr part = *this;
        part._partOf = id;
        for (part._index = 0; part._index < device.states.get<tEntryParts>().related[id].size(); ++part._index)
            parts.append(part);
        return parts.allocationFailed() ? statuses::outOfMemory : 0;
    });
}

int32_t IcfsObjectEZPtr::getObject(uint32_t id, IcfsObjectEZPtr& object) const
{
    object = {};
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::propertyNotFound, "getObject", id, [&](tDevice& entry) {
        if (!entry.states.get<tEntryParts>().related[id].empty())
        {
            object = *this;
            object._partOf = id;
            return 0;
        }
        const tDevice* found = objectOf(entry, id);
        if (!found) return storeResult::propertyNotFound;
        object._store = _store;
        object._guid = found->guid;
        if (found->kind == tDeviceKind::module) object._class = moduleClass;
        return 0;
    });
}

int32_t IcfsObjectEZPtr::getCapabilityByCLSID(const tGUID& itsClass, IcfsObjectEZPtr& capability) const
{
    capability = {};
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::objectNotFound, "getCapabilityByCLSID", 0, [&](const tDevice& device) {
        if (!device.capabilities.contains(itsClass)) return storeResult::objectNotFound;
        capability = *this;
        capability._class = itsClass;
        return 0;
    });
}

int32_t IcfsObjectEZPtr::getBlob(uint32_t id, tVector<uint8_t>& bytes) const
{
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::objectNotFound, "getBlob", id, [&](const tDevice& device) {
        const auto capability = device.capabilities.find(_class);
        if (capability == device.capabilities.end()) return storeResult::objectNotFound;
        const auto blob = capability->second.find(id);
        if (blob == capability->second.end()) return storeResult::propertyNotFound;
        return bytes.assign(blob->second) ? 0 : statuses::outOfMemory;
    });
}

int32_t IcfsObjectEZPtr::getPropertyStringList(uint32_t id, tVector<tCaseInsensitiveWString>& texts) const
{
    texts.clear();
    if (!_store) return statuses::missingObject;
    return _store->lookUpIn(_guid, storeResult::objectNotFound, "getPropertyStringList", id, [&](tDevice& device) {
        if (_class != syncCapability || id != storeProperty::syncConnectionEntries)
            return storeResult::propertyNotFound;
        // A storage session shows the same list as an attribute of the device.
        for (const std::u16string& text : device.states.get<tTextLists>().lists[storeProperty::syncConnections])
            texts.append(tCaseInsensitiveWString(text));
        return texts.allocationFailed() ? statuses::outOfMemory : 0;
    });
}

int32_t IcfsObjectEZPtr::getStorage(IcfsStorage& storage) const
{
    const int32_t result = _store ? admitStoreRequest("getStorage") : statuses::missingObject;
    storage._store = result >= 0 ? _store : nullptr;
    return result;
}

}
