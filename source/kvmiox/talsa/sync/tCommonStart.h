// Has chassis that share a timescale start at one time, and give their delta-sigma modules the sync pulse at another
// before it. These times are the user's. If there are none, two coordinators pick them anew at each start: they are
// primitives of the runtime (kvmior/timeCoordinators.cpp). The strategies that go by time have one of these each.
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

    // Called once, before all else.
    void initialize(tStatus2&);
    // Makes the start trigger and the sync pulse of these chassis ones at a time, before they analyse them. The group
    // is the chassis that keep time, with the master first.
    void configureTriggers(tSyncDevices group, tStatus2&);
    // Whether the user has given the time of the first sample, and not that of the start.
    bool hasAbsoluteStart() const { return _hasAbsoluteStart; }
    // Tells the chassis the times, or which coordinator will tell them. The module delay is the longest of the task, in
    // seconds, and 0 without delta-sigma modules.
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
    // The time from the master's start to its first sample, in nanoseconds.
    int64_t startDelayOfMaster(tStatus2&) const;
    // Completes the times of the user for a task that needs a sync pulse. Both lengths are in nanoseconds.
    tTimes timesAroundSyncPulse(int64_t moduleDelay, int64_t halfPeriod, tStatus2&);
    // The lead is the time from the sync pulse to the start, in nanoseconds.
    void commitCoordinators(int64_t syncPulseLead, tStatus2&);

    tKMODBaseSyncStrategy& _strategy;
    const tSyncDomain& _domain;
    const bool _hasSyncPulse;
    bool _hasAbsoluteStart = false;
    bool _hasStartTime = false;
    bool _hasSyncPulseTime = false;

    // Each coordinator runs in this process, and sends the times that it picks to a twin on the driver's side, as
    // ticks. There the time triggers of the chassis fetch them.
    tSettingsManager<nKVMRX100::tUserModeTimeTriggerCoordinatorSettings> _startCoordinator;
    tSettingsManager<nKVMRX100::tUserModeTimeSyncPulseCoordinatorSettings> _syncPulseCoordinator;
    tSettingsManager<nKVMRX100::tEmptySettings> _startTicks;
    tSettingsManager<nKVMRX100::tEmptySettings> _syncPulseTicks;
};

}
