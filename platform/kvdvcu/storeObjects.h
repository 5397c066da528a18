// Counted handles on the configuration store of a host, and on the entries of its devices. They are passed by value and
// released by their destructors.
//
// The store tells which devices a host has and what is known of each. It knows no statuses: its operations answer a
// result, which is negative for a failure (see storeResult). That of an empty handle is missingObject.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvobxu/tGUID.h"
#include "os/tVector.h"

#include <memory>

namespace nKVDVC100
{

struct tStore;
class IcfsObjectEZPtr;

// The class of the entries of modules.
inline constexpr tGUID moduleClass = tGUID::fromText("F39B43AD-97EF-3AFC-6A55-A74AE9A6B459");
// The capability of a module that can be calibrated. Its blob storeProperty::capabilityData is the store's copy of the
// module's EEPROM image.
inline constexpr tGUID calibrationCapability = tGUID::fromText("D516205E-2FE4-3803-115B-8BEF28875D96");
// The capability of a sync module. Its list storeProperty::syncConnectionEntries tells where each connector leads.
inline constexpr tGUID syncCapability = tGUID::fromText("C07ACCB2-5760-3BA3-E1CA-EFD7CF76D134");

// The status code for a result: 0 unless it is a failure.
int32_t storeStatusCode(int32_t result);

// A handle on the store of one host.
class IcfsStorage
{
public:
    IcfsStorage() = default;
    explicit operator bool() const { return _store != nullptr; }

    // The entry of a device, by its GUID.
    int32_t getObject(const tGUID&, IcfsObjectEZPtr&) const;

private:
    friend class IcfsObjectEZPtr;
    friend class tDVHConfiguration;

    std::shared_ptr<const tStore> _store;
};

// A handle on an entry, on a part of it, or on one of the device's capabilities.
class IcfsObjectEZPtr
{
public:
    IcfsObjectEZPtr() = default;
    explicit operator bool() const { return _store != nullptr; }

    int32_t getGUID(tGUID&) const;
    // A number of the entry, by storeProperty.
    int32_t getAttributeU32(uint32_t id, uint32_t& value) const;
    // A text of the entry, by storeProperty.
    int32_t getAttributeString(uint32_t id, tCaseInsensitiveWString&) const;
    // A number that all devices of the product have in common.
    int32_t getClassAttributeU32(uint32_t id, uint32_t& value) const;
    // Parts of the entry, such as its components.
    int32_t getObjects(uint32_t id, tVector<IcfsObjectEZPtr>&) const;
    // Another entry that this one refers to. For the entry of an accessory, deviceObject is the module that it hangs
    // on, and accessoryObject the accessory that is plugged into the module.
    int32_t getObject(uint32_t id, IcfsObjectEZPtr&) const;
    // What the device can do beyond others, by the class of the capability. objectNotFound for a device without it.
    int32_t getCapabilityByCLSID(const tGUID& itsClass, IcfsObjectEZPtr& capability) const;
    // The bytes of a capability. propertyNotFound without that blob, outOfMemory when it doesn't fit.
    int32_t getBlob(uint32_t id, tVector<uint8_t>&) const;
    // The texts of a capability.
    int32_t getPropertyStringList(uint32_t id, tVector<tCaseInsensitiveWString>&) const;
    // The store that has the entry.
    int32_t getStorage(IcfsStorage&) const;
    bool isOfClass(const tGUID& itsClass) const { return !_class.isNull() && _class == itsClass; }

private:
    friend class IcfsStorage;

    std::shared_ptr<const tStore> _store;
    // The device. A part or a capability has the GUID of its device too.
    tGUID _guid;
    // The class of the entry or of the capability.
    tGUID _class;
    // The property that lists this part, if it is one. 0 for a whole entry.
    uint32_t _partOf = 0;
    // The place of a part in its list.
    size_t _index = 0;
};

}

using nKVDVC100::storeStatusCode;
