// Makes a task known to the watchdog of its chassis, which has to stop it when it expires. The tasks that the watchdog
// runs itself, to set the outputs' safe states, also have the modules keep what they were sent.
#pragma once

#include "kvchcu/chassisControlRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "kvmiox/attributeAccess.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

struct tExpertContext;

class tWatchdogTaskInteractionSubExpert final : public tControlProvider
{
public:
    static inline tClassKey<tWatchdogTaskInteractionSubExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iControlProviderExpert>(this, key); }

    // On a chassis without a watchdog, nothing is handed to the task and the lists stay empty.
    void initialize(const tExpertContext&, tStatus2&);
    // Hands over the records. The timing expert tells whether the task is one of the watchdog's own.
    void commit(tAttributeHolder timing, tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    bool _hasWatchdog = false;
    bool _isOrdinaryTask = true;
    tSettingsManager<nKVMRX100::tTandemMessagePersistenceSettings> _persistence;
    tSettingsManager<nKVCHC100::tKMODChassisWatchdogManagerSettings> _manager;
};

}
