// Counted handles on the configuration store of a host, and on the entries of its devices. They are passed by value
// and released by their destructors.
//
// The store knows no statuses: its operations answer a result, which is negative for a failure (see storeResult). That
// of an empty handle is missingObject.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <memory>

namespace nKVDVC100
{

struct tStore;
class IcfsObjectEZPtr;

inline constexpr tGUID moduleClass = tGUID::fromText("F39B43AD-97EF-3AFC-6A55-A74AE9A6B459");
// Its blob storeProperty::capabilityData is the store's copy of a module's EEPROM image.
inline constexpr tGUID calibrationCapability = tGUID::fromText("D516205E-2FE4-3803-115B-8BEF28875D96");
// Its list storeProperty::syncConnectionEntries tells where each connector of a sync module leads.
inline constexpr tGUID syncCapability = tGUID::fromText("C07ACCB2-5760-3BA3-E1CA-EFD7CF76D134");

// The status code for a result: 0 unless it is a failure.
int32_t storeStatusCode(int32_t result);

class IcfsStorage
{
public:
    IcfsStorage() = default;
    explicit operator bool() const { return _store != nullptr; }

    int32_t getObject(const tGUID&, IcfsObjectEZPtr&) const;

private:
    friend class IcfsObjectEZPtr;
    friend class tDVHConfiguration;

    std::shared_ptr<const tStore> _store;
};

class IcfsObjectEZPtr
{
public:
    IcfsObjectEZPtr() = default;
    explicit operator bool() const { return _store != nullptr; }

    int32_t getGUID(tGUID&) const;
    // By storeProperty.
    int32_t getAttributeU32(uint32_t id, uint32_t& value) const;
    int32_t getAttributeString(uint32_t id, tCaseInsensitiveWString&) const;
    // What all devices of its product have in common.
    int32_t getClassAttributeU32(uint32_t id, uint32_t& value) const;
    // Parts of the entry, such as its components.
    int32_t getObjects(uint32_t id, tVector<IcfsObjectEZPtr>&) const;
    // For the entry of an accessory: deviceObject is the module that it hangs on, accessoryObject the accessory that is
    // plugged into the module.
    int32_t getObject(uint32_t id, IcfsObjectEZPtr&) const;
    // objectNotFound for a device without that capability.
    int32_t getCapabilityByCLSID(const tGUID& itsClass, IcfsObjectEZPtr& capability) const;
    // Of a capability: propertyNotFound without that blob, outOfMemory when it doesn't fit.
    int32_t getBlob(uint32_t id, tVector<uint8_t>&) const;
    int32_t getPropertyStringList(uint32_t id, tVector<tCaseInsensitiveWString>&) const;
    int32_t getStorage(IcfsStorage&) const;
    bool isOfClass(const tGUID& itsClass) const { return !_class.isNull() && _class == itsClass; }

private:
    friend class IcfsStorage;

    std::shared_ptr<const tStore> _store;
    // A capability has the GUID of its device, and a class of its own.
    tGUID _guid;
    tGUID _class;
    // A part of an entry has that GUID too, and is the one with this index among those of a property.
    uint32_t _partOf = 0;
    size_t _index = 0;
};

}

using nKVDVC100::storeStatusCode;
