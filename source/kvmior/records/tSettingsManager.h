// Hands a settings record to whoever keeps those of a runtime: under a primitive ID of its own, for the supervisor of a
// given class. An expert holds one manager for each of its records, fills the record, and commits it at every compile.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvfwku/tEnvironmentID.h"
#include "kvfwku/tPrimitiveSettings.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVMRX100
{

// The framework lets a record be updated in two ways. Every record keeps to one of them, but for the directions of
// digital lines. No supervisor is told which it was.
enum class tUpdateMode : uint32_t
{
    plain = 0,
    usual = 1
};

// Registers a record that is owned elsewhere. The keeper of the records, such as a task, has to outlive this.
class tSettingsRegistration : public tPlatformAllocated
{
public:
    tSettingsRegistration() = default;
    tSettingsRegistration(const tSettingsRegistration&) = delete;
    tSettingsRegistration& operator=(const tSettingsRegistration&) = delete;
    // Withdraws the record, and gives its ID back.
    virtual ~tSettingsRegistration();

    // Takes an ID and stamps the record with it. If it had an ID before, that goes back, and the record is withdrawn.
    void initialize(nKVRTL100::iPrimitiveSettings& record, nKVRTE220::iPrimitiveSettingsManager&,
                    const nKVRTL100::tEnvironmentID&, tNarrowString supervisorClassName, tStatus2&);
    // The first successful call adds the record, and all later ones update it.
    void commit(tStatus2& status) { commit(tUpdateMode::usual, status); }
    void commit(tUpdateMode, tStatus2&);
    // Takes the record back from the task. The ID stays.
    void uncommit(tStatus2&);

    // Other records name this one by its ID, which it has from initialize on.
    uint32_t getSettingsID() const { return _id; }
    bool isAdded() const { return _added; }

private:
    void endBinding(tStatus2&);

    const nKVRTL100::iPrimitiveSettings* _record = nullptr;
    nKVRTE220::iPrimitiveSettingsManager* _manager = nullptr;
    nKVRTL100::tEnvironmentID _environment;
    uint32_t _id = nKVRTL100::noRuntimePrimitiveID;
    tNarrowString _supervisorClassName;
    bool _added = false;
};

// A record together with its registration.
template <class Record> class tSettingsManager : public tSettingsRegistration
{
public:
    void initialize(nKVRTE220::iPrimitiveSettingsManager& manager, const nKVRTL100::tEnvironmentID& environment,
                    tNarrowString supervisorClassName, tStatus2& status)
    {
        tSettingsRegistration::initialize(settings, manager, environment, std::move(supervisorClassName), status);
    }

    Record settings;
};

}

using nKVMRX100::tSettingsManager;
using nKVMRX100::tSettingsRegistration;
using nKVMRX100::tUpdateMode;
