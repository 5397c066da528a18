// Counted handles on the configuration store of a host, and on the entries of its devices. They are passed by value
// and released by their destructors.
//
// The store knows no statuses: its operations answer a result, which is negative for a failure (see storeResult). That
// of an empty handle is missingObject.
#pragma once

#include "kvobxu/tGUID.h"

#include <memory>

namespace nKVDVC100
{

struct tStore;
class IcfsObjectEZPtr;

inline constexpr tGUID moduleClass = tGUID::fromText("F39B43AD-97EF-3AFC-6A55-A74AE9A6B459");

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
    int32_t getStorage(IcfsStorage&) const;
    bool isOfClass(const tGUID& itsClass) const { return !_class.isNull() && _class == itsClass; }

private:
    friend class IcfsStorage;

    std::shared_ptr<const tStore> _store;
    tGUID _guid;
    tGUID _class;
};

}
