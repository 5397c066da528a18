// Has chassis that share a timescale start at one time, and give their delta-sigma modules the sync pulse at another
// before it. The times are the user's; without any, coordinators pick them anew at each start.
#pragma once

#include "kvmior/records/syncRecords.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/talsa/sync/tKMODBaseSyncStrategy.h"

namespace nKVMEX100
{

class tCommonStart
{
public:
    tCommonStart(tKMODBaseSyncStrategy& strategy, const tSyncDomain& domain, bool hasSyncPulse)
        : _strategy(strategy), _domain(domain), _hasSyncPulse(hasSyncPulse)
    {}

    void initialize(tStatus2&);
    // The group are the chassis that keep time, the master first.
    void configureTriggers(tSyncDevices group, tStatus2&);
    // The time of the first sample is the user's.
    bool hasAbsoluteStart() const { return _hasAbsoluteStart; }
    // The module delay is the longest of the task, in seconds.
    void compile(tSyncDevices group, double moduleDelay, tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    struct tTimes
    {
        tSSTimeAbsolute start{};
        tSSTimeAbsolute syncPulse{};
    };

    bool usesCoordinators() const { return !_hasAbsoluteStart && !_hasStartTime && !_hasSyncPulseTime; }
    nKVEXL200::iTimingExpert& master() const { return *_strategy.master().timing; }
    bool takeUsersTime(uint32_t typeID, uint32_t timescaleID, uint32_t timeID, int32_t& timescale, tStatus2&);
    tSSTimeAbsolute timeOfFirstSample(tStatus2&);
    int64_t startDelayOfMaster(tStatus2&) const;
    tTimes timesAroundSyncPulse(int64_t moduleDelay, int64_t halfPeriod, tStatus2&);
    void commitCoordinators(int64_t syncPulseLead, tStatus2&);

    tKMODBaseSyncStrategy& _strategy;
    const tSyncDomain& _domain;
    const bool _hasSyncPulse;
    bool _hasAbsoluteStart = false;
    bool _hasStartTime = false;
    bool _hasSyncPulseTime = false;

    // Each coordinator of this process has a twin on the driver's side, at which the time triggers fetch their ticks.
    tSettingsManager<nKVMRX100::tUserModeTimeTriggerCoordinatorSettings> _startCoordinator;
    tSettingsManager<nKVMRX100::tUserModeTimeSyncPulseCoordinatorSettings> _syncPulseCoordinator;
    tSettingsManager<nKVMRX100::tEmptySettings> _startTicks;
    tSettingsManager<nKVMRX100::tEmptySettings> _syncPulseTicks;
};

}
