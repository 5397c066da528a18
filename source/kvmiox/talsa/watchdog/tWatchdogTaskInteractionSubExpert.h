// Makes a task known to the watchdog of its chassis, which has to stop it when it expires. The tasks that the watchdog
// runs itself, to set the outputs' safe states, also have the modules keep what they were sent.
#pragma once

#include "kvchcu/chassisControlRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tWatchdogTaskInteractionSubExpert final : public nKVEXL200::iControlProviderExpert
{
public:
    static inline tClassKey<tWatchdogTaskInteractionSubExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iControlProviderExpert>(this, key); }

    // Only for a chassis that has a watchdog. Without it the lists stay empty.
    void initialize(nKVRTE220::iPrimitiveSettingsManager&, const tGUID& chassis, tStatus2&);
    // Takes the value of the timing attribute watchdogTaskFlag.
    void commit(uint32_t isOrdinaryTask, tStatus2&);

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override {}
    void addStopControlOperations(tControlList&, tStatus2&) override {}
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

private:
    bool _isOrdinaryTask = true;
    tSettingsManager<nKVMRX100::tTandemMessagePersistenceSettings> _persistence;
    tSettingsManager<nKVCHC100::tKMODChassisWatchdogManagerSettings> _manager;
};

}
