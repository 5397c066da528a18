// A settings record is plain data that sets up one piece of hardware. Besides control operations it is the only thing
// that passes from an expert to a supervisor. This is a whole one:
//
//     struct tFooSettings : tSettingsRecord<tFooSettings>
//     {
//         uint32_t divisor = 1;
//         tGeneralIdentifier resource;
//         void fields(tFields& f) { f(divisor, resource); }
//     };
//     const tRegistration<tFooSettings> foo{"nKVMRX100::tFooSettings"};      // in a .cpp
//
// The order of the fields is the format of the record on a stream, by which the driver's side gets it. The platform's
// own records also declare a class key, see tObject.h.
#pragma once

#include "kvfwku/tFields.h"
#include "kvfwku/tPrimitiveSettings.h"

namespace nKVRTL100
{

// The part of a record that needn't know its class, and so is compiled only once.
class tSettingsRecordBase : public tPrimitiveSettings
{
public:
    // The path that the record's lack of memory is reported with. A record whose errors are known by another path
    // declares this anew.
    static constexpr const char* sourceFile = __builtin_FILE();
    // Whether a lack of memory that was noticed once stays for the record's life. Copies don't inherit it. A record
    // varies this by declaring it anew.
    static constexpr bool holdsFailures = false;
    // Whether the base record's fields stream before its own instead of after them. A record varies this by declaring
    // it anew.
    static constexpr bool baseFirst = false;

    static tClassKey<tSettingsRecordBase> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tSettingsRecordBase();
    tSettingsRecordBase(const tSettingsRecordBase&);
    tSettingsRecordBase& operator=(const tSettingsRecordBase&);
    ~tSettingsRecordBase() override;

    // Whether filling or copying left a list or string without its memory. Such a record doesn't stream or clone.
    bool allocationFailed() const;
    // Reports such a failure. True when the status is free of errors afterwards.
    bool checkStatus(tStatus2&) const;

    tClass getClass(tStatus2&) const override;
    std::unique_ptr<iCloneable> clone(tStatus2&) const override;
    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;
    tVector<const tGeneralIdentifier*> getResources(tStatus2&) const override;

protected:
    // What differs between the classes of records.
    struct tTraits
    {
        tClass itsClass;
        tRecordOrigin origin;
        bool holdsFailures;
    };

    virtual tTraits _traits() const = 0;
    // Names the fields of the record and of its bases, in stream order.
    virtual void _allFields(tFields& f) { f(_runtimePrimitiveID); }
    // Takes the content of a record that is known to be of this class.
    virtual void _assignFromSameClass(const tSettingsRecordBase&) = 0;

private:
    struct tAllFields;

    // Whether a failure was noticed. Only records with holdsFailures use it.
    mutable bool _heldFailure = false;
};

// The base of every settings record. Self is the record's own class; Base is another record when this one extends it.
template <class Self, class Base = tSettingsRecordBase> class tSettingsRecord : public Base
{
public:
    static inline tClassKey<Self> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<Base>(static_cast<Self*>(this), key); }

protected:
    typename Base::tTraits _traits() const override
    {
        return {staticGetClass<Self>(), {KV_COMPONENT, Self::sourceFile}, Self::holdsFailures};
    }
    void _allFields(tFields& f) override
    {
        if constexpr (Self::baseFirst) Base::_allFields(f);
        static_cast<Self*>(this)->fields(f);
        if constexpr (!Self::baseFirst) Base::_allFields(f);
    }
    void _assignFromSameClass(const tSettingsRecordBase& other) override
    {
        static_cast<Self&>(*this) = static_cast<const Self&>(other);
    }
};

}

using nKVRTL100::noRuntimePrimitiveID;
using nKVRTL100::tSettingsRecord;
