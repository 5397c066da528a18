// Passes the master's clocks and triggers on to a group of chassis, by giving them its terminals as their sources. The
// master is the first of the group.
#pragma once

#include "kvmiox/talsa/sync/tKMODBaseSyncStrategy.h"

namespace nKVMEX100
{

class tSignalSharing
{
public:
    using tTriggerMaster = std::optional<nKVTMX5X100::tTriggerMaster>;

    explicit tSignalSharing(tKMODBaseSyncStrategy& strategy) : _strategy(strategy) {}

    // The steps of an analysis: one of the first two, or both for mixed modules, then the triggers.
    void shareSampleClock(tSyncDevices, int32_t channelType, tStatus2&);
    void shareTimebaseAndSyncPulse(tSyncDevices, int32_t channelType, tStatus2&);
    void addSampleClock(tSyncDevices, tStatus2&);
    // Without a start trigger the others follow the master's start all the same.
    void shareTriggers(tSyncDevices, int32_t channelType, const tTriggerMaster& start, const tTriggerMaster& reference,
                       tStatus2&);

    // Any chassis but the master that has analysed an analog trigger has to fire when the master does.
    void compileAnalogTrigger(tStatus2&);

private:
    // False when the choice is left to the master.
    bool chooseEngine(int32_t channelType, tStatus2&);
    void passOn(tSyncDevices, uint32_t ofMaster, uint32_t ofOthers, tStatus2&);
    void assignRoles(tSyncDevices, tStatus2&);
    const nKVMRX100::tReferenceClock* chosenTimebase(const tSyncDevice& master, tStatus2&) const;
    void shareTimebase(tSyncDevices, tStatus2&);
    void shareSyncPulse(tSyncDevices, tStatus2&);
    tCaseInsensitiveWString triggerTerminal(const nKVTMX5X100::tTriggerIDs&, tStatus2&) const;
    void shareTrigger(tSyncDevices, const nKVTMX5X100::tTriggerIDs&, const tTriggerMaster&, tStatus2&);

    tKMODBaseSyncStrategy& _strategy;
    // "?" when the master takes whichever is free.
    tWideView _engine;
};

}
