// What every settings record has: the ID of the primitive that a runtime makes from it.
// Records derive from tSettingsRecord, which supplies the rest.
#pragma once

#include "kvfwku/identifiers.h"
#include "kvfwku/tControlOperation.h"

namespace nKVRTL100
{

// A settings record of any class.
class iPrimitiveSettings : public nKVOBX100::iCloneableExternalizable
{
public:
    static tClassKey<iPrimitiveSettings> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    virtual void setRuntimePrimitiveID(uint32_t id, tStatus2&) = 0;
    virtual uint32_t getRuntimePrimitiveID(tStatus2&) const = 0;

    // The hardware that the record names, in stream order. Identifiers that were never filled are left out.
    virtual tVector<const tGeneralIdentifier*> getResources(tStatus2&) const { return {}; }
};

// The part that all records have in common.
class tPrimitiveSettings : public iPrimitiveSettings
{
public:
    static tClassKey<tPrimitiveSettings> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    void setRuntimePrimitiveID(uint32_t id, tStatus2&) override;
    uint32_t getRuntimePrimitiveID(tStatus2&) const override;

    void writeExternal(iObjectWriter&, tStatus2&) const override;
    void readExternal(iObjectReader&, tStatus2&) override;

protected:
    uint32_t _runtimePrimitiveID = noRuntimePrimitiveID;
};

}
