// For code that writes a runtime's specification itself, without experts: a manager owns one settings record, takes a
// primitive ID for it and keeps it in the change list. Runtime and change list have to outlive the binding.
#pragma once

#include "kvfwku/tRuntime.h"
#include "kvrte2u/tRouteSpecifier.h"

namespace nKVMRX100
{

class iRuntimeSettingsManager : public tPlatformAllocated
{
public:
    static inline tClassKey<iRuntimeSettingsManager> ___classID;
    virtual void* ___CPPKRLDynamicCast(const void* key) { return castByKey<>(this, key); }

    iRuntimeSettingsManager() = default;
    iRuntimeSettingsManager(const iRuntimeSettingsManager&) = delete;
    iRuntimeSettingsManager& operator=(const iRuntimeSettingsManager&) = delete;
    virtual ~iRuntimeSettingsManager() = default;

    // Releases an earlier binding. Without a runtime no ID is taken: the record keeps its own.
    virtual void initialize(nKVRTL110::iRuntime*, nKVRTL100::iRuntimeSpecificationChangeList*,
                            const nKVRTL100::tEnvironmentID&, const tNarrowString& supervisorName, tStatus2&) = 0;
    // Adds the record until that has succeeded, and updates it from then on.
    virtual void apply(uint32_t updateFlags, tStatus2&) = 0;
    virtual void withdraw(tStatus2&) = 0;
    // Withdraws the record and gives its ID back. Does nothing under an error: a teardown gives it a status of its own.
    virtual void release(tStatus2&) = 0;

    virtual nKVRTL100::iPrimitiveSettings* getPrimitiveSettings(tStatus2&) = 0;
    virtual uint32_t getRuntimePrimitiveID(tStatus2&) = 0;
};

// All that doesn't depend on the record's class.
class tRuntimeSettingsManagerBase : public iRuntimeSettingsManager
{
public:
    ~tRuntimeSettingsManagerBase() override;

    void initialize(nKVRTL110::iRuntime*, nKVRTL100::iRuntimeSpecificationChangeList*, const nKVRTL100::tEnvironmentID&,
                    const tNarrowString& supervisorName, tStatus2&) override;
    void apply(uint32_t updateFlags, tStatus2&) override;
    void withdraw(tStatus2&) override;
    void release(tStatus2&) override;
    uint32_t getRuntimePrimitiveID(tStatus2&) override { return _id; }

private:
    nKVRTL110::iRuntime* _runtime = nullptr;
    nKVRTL100::iRuntimeSpecificationChangeList* _changeList = nullptr;
    nKVRTL100::tEnvironmentID _environment;
    tNarrowString _supervisorName;
    bool _added = false;
    uint32_t _id = nKVRTL100::noRuntimePrimitiveID;
};

template <class Record> class tRuntimeSettingsManager : public tRuntimeSettingsManagerBase
{
public:
    static inline tClassKey<tRuntimeSettingsManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iRuntimeSettingsManager>(this, key); }

    nKVRTL100::iPrimitiveSettings* getPrimitiveSettings(tStatus2&) override { return &_settings; }
    Record& getSettings() { return _settings; }

private:
    Record _settings;
};

// Lets a route stand in one collection with plain records. A route specifier looks after its record itself, so all but
// the ID is notSupported.
template <> class tRuntimeSettingsManager<nKVRTE220::tRouteSpecifier> : public iRuntimeSettingsManager
{
public:
    void initialize(nKVRTL110::iRuntime*, nKVRTL100::iRuntimeSpecificationChangeList*, const nKVRTL100::tEnvironmentID&,
                    const tNarrowString&, tStatus2& status) override
    {
        report(status, statuses::notSupported);
    }
    void apply(uint32_t, tStatus2& status) override { report(status, statuses::notSupported); }
    void withdraw(tStatus2& status) override { report(status, statuses::notSupported); }
    void release(tStatus2& status) override { report(status, statuses::notSupported); }
    nKVRTL100::iPrimitiveSettings* getPrimitiveSettings(tStatus2& status) override
    {
        report(status, statuses::notSupported);
        return nullptr;
    }

    uint32_t getRuntimePrimitiveID(tStatus2& status) override
    {
        return _route.getCommitControlOperation(status).runtimePrimitiveID;
    }
    nKVRTE220::tRouteSpecifier& getSettings() { return _route; }

private:
    nKVRTE220::tRouteSpecifier _route;
};

}
