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

// Offered by a task, and by a runtime manager for work outside tasks.
class iPrimitiveSettingsManager : public virtual tObject
{
public:
    static tClassKey<iPrimitiveSettingsManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Whether the records are for devices of another host.
    virtual uint32_t isRemoteHost(tStatus2&) = 0;
    // The name of that host. Empty for this computer.
    virtual void getHostName(tCaseInsensitiveWString& out, tStatus2&) = 0;

    // Hands out an ID for a record.
    virtual uint32_t allocateRuntimePrimitiveID(tStatus2&) = 0;
    // Takes an ID back.
    virtual void freeRuntimePrimitiveID(uint32_t id, tStatus2&) = 0;

    // Takes a copy of the record, which is known by its ID from then on.
    virtual void addPrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, std::string_view supervisorClassName,
                                      const nKVRTL100::tEnvironmentID&, tStatus2&) = 0;
    // Takes a copy of the record in place of the earlier one with its ID.
    virtual void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings&, const nKVRTL100::tEnvironmentID&,
                                         uint32_t mode, tStatus2&) = 0;
    // Forgets the record with this ID.
    virtual void removePrimitiveSettings(uint32_t id, const nKVRTL100::tEnvironmentID&, tStatus2&) = 0;
};

// A manager that also tells who owns the records, for those who find a resource taken.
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
