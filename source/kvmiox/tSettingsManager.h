// How an expert hands a settings record to its task: under a primitive ID of its own, for the supervisor of a given
// class. The expert holds one manager for each record, fills the record, and commits it at every compile.
#pragma once

#include "kvfwku/tControlOperation.h"
#include "kvfwku/tEnvironmentID.h"
#include "kvfwku/tPrimitiveSettings.h"
#include "kvrte2u/iPrimitiveSettingsManager.h"

namespace nKVMEX100
{

// The manager for a record that is owned elsewhere. The task has to outlive it.
class tSettingsRegistration
{
public:
    tSettingsRegistration() = default;
    tSettingsRegistration(const tSettingsRegistration&) = delete;
    tSettingsRegistration& operator=(const tSettingsRegistration&) = delete;
    // Gives the ID back without withdrawing the record: the task forgets it with its ID.
    virtual ~tSettingsRegistration();

    // Takes an ID and stamps the record with it. An earlier ID goes back, and its record with it.
    void initialize(nKVRTL100::iPrimitiveSettings& record, nKVRTE220::iPrimitiveSettingsManager&,
                    const nKVRTL100::tEnvironmentID&, tNarrowString supervisorClassName, tStatus2&);
    // Adds the record until that has succeeded, and updates it from then on.
    void commit(uint32_t updateMode, tStatus2&);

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
