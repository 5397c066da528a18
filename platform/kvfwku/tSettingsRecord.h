// A settings record is the only thing that passes from an expert to a supervisor. Its declaration is all there is to
// it:
//
//     struct tFooSettings : tSettingsRecord<tFooSettings>
//     {
//         uint32_t divisor = 1;
//         tGeneralIdentifier resource;
//         void fields(tFields& f) { f(divisor, resource); }
//     };
//     const tRegistration<tFooSettings> foo{"nKVMRX100::tFooSettings"};      // in a .cpp
//
// The platform's own records also declare a class key, see tObject.h.
#pragma once

#include "kvfwku/tFields.h"
#include "kvfwku/tPrimitiveSettings.h"

namespace nKVRTL100
{

// The part of a record that needn't know its class.
class tSettingsRecordBase : public tPrimitiveSettings
{
public:
    // A record varies by declaring one of these anew.
    //
    // The path that its lack of memory is reported with.
    static constexpr const char* sourceFile = __builtin_FILE();
    // A lack of memory that was noticed once stays for the record's life. Copies don't inherit it.
    static constexpr bool holdsFailures = false;
    // The base record's fields stream before its own instead of after them.
    static constexpr bool baseFirst = false;

    tSettingsRecordBase() = default;
    tSettingsRecordBase(const tSettingsRecordBase& other) : tObject(), tPrimitiveSettings(other) {}
    tSettingsRecordBase& operator=(const tSettingsRecordBase&);

    // Whether filling or copying left a list or string without its memory. Such a record doesn't stream or clone.
    bool allocationFailed() const;
    // Reports that. True when the status is free of errors afterwards.
    bool checkStatus(tStatus2&) const;

    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;
    tVector<const tGeneralIdentifier*> getResources(tStatus2&) const override;

protected:
    struct tVariations
    {
        tRecordOrigin origin;
        bool holdsFailures;
    };

    virtual tVariations _variations() const = 0;
    virtual void _allFields(tFields& f) { f(_runtimePrimitiveID); }

private:
    struct tAllFields;

    mutable bool _heldFailure = false;
};

template <class Self, class Base = tSettingsRecordBase> class tSettingsRecord : public Base
{
public:
    static inline tClassKey<Self> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<Base>(static_cast<Self*>(this), key); }
    tClass getClass(tStatus2& status) const override { return status.isError() ? tClass() : staticGetClass<Self>(); }

    std::unique_ptr<nKVOBX100::iCloneable> clone(tStatus2& status) const override
    {
        if (!this->checkStatus(status)) return nullptr;
        auto copy = newInstanceOf<Self>(staticGetClass<Self>(), status);
        if (!copy) return nullptr;
        *copy = static_cast<const Self&>(*this);
        return copy->checkStatus(status) ? std::move(copy) : nullptr;
    }

protected:
    typename Base::tVariations _variations() const override
    {
        return {{KV_COMPONENT, Self::sourceFile}, Self::holdsFailures};
    }
    void _allFields(tFields& f) override
    {
        if constexpr (Self::baseFirst) Base::_allFields(f);
        static_cast<Self*>(this)->fields(f);
        if constexpr (!Self::baseFirst) Base::_allFields(f);
    }
};

}

using nKVRTL100::noRuntimePrimitiveID;
using nKVRTL100::tSettingsRecord;
