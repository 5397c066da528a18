// Where experts and route specifiers take IDs for their settings records, and hand the records to a runtime.
#pragma once

#include "kvobxu/tObject.h"

#include <string_view>

namespace nKVRTL100
{
class iPrimitiveSettings;
class tEnvironmentID;
}

namespace nKVRTE220
{

class iPrimitiveSettingsManager : public virtual tObject
{
public:
    static tClassKey<iPrimitiveSettingsManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual uint32_t isRemoteHost(tStatus2&) = 0;
    virtual void getHostName(tCaseInsensitiveWString& out, tStatus2&) = 0;

    virtual uint32_t allocateRuntimePrimitiveID(tStatus2&) = 0;
    virtual void freeRuntimePrimitiveID(uint32_t id, tStatus2&) = 0;

    // Records are copied at the call, and known by their ID from then on.
    virtual void addPrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, std::string_view supervisorClassName,
                                      const nKVRTL100::tEnvironmentID&, tStatus2&) = 0;
    virtual void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, const nKVRTL100::tEnvironmentID&,
                                         uint32_t mode, tStatus2&) = 0;
    virtual void removePrimitiveSettings(uint32_t id, const nKVRTL100::tEnvironmentID&, tStatus2&) = 0;
};

// Also tells who owns the records, for those who find a resource taken.
class iDescriptivePrimitiveSettingsManager : public virtual iPrimitiveSettingsManager
{
public:
    static tClassKey<iDescriptivePrimitiveSettingsManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPrimitiveSettingsManager>(this, key); }

    virtual uint32_t getDescriptionCode(tStatus2&) = 0;
    virtual void getDescriptionText(tCaseInsensitiveWString& out, tStatus2&) = 0;
    virtual uint32_t getDescriptionValue(tStatus2&) = 0;
};

}
