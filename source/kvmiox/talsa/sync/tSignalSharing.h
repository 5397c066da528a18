// Passes the master's clocks and triggers on to a group of chassis, by giving them its terminals as their sources. The
// cables between their sync modules carry the signals. The master is the first of the group. The strategies that work
// by cables use it for all chassis, the hybrid ones for those that keep no time.
#pragma once

#include "kvmiox/talsa/sync/tKMODBaseSyncStrategy.h"

namespace nKVMEX100
{

class tSignalSharing
{
public:
    using tTriggerMaster = std::optional<nKVTMX5X100::tTriggerMaster>;

    explicit tSignalSharing(tKMODBaseSyncStrategy& strategy) : _strategy(strategy) {}

    // Has the others sample by the master's sample clock, for modules without delta-sigma converters. This or
    // shareTimebaseAndSyncPulse comes before shareTriggers: they choose the engine whose triggers are shared.
    void shareSampleClock(tSyncDevices, int32_t channelType, tStatus2&);
    // Has delta-sigma modules on all chassis run from one timebase, and start converting on the master's sync pulse.
    void shareTimebaseAndSyncPulse(tSyncDevices, int32_t channelType, tStatus2&);
    // Also gives the master's sample clock to the others, if there are modules of both kinds. It follows
    // shareTimebaseAndSyncPulse.
    void addSampleClock(tSyncDevices, tStatus2&);
    // Has the master fire when a trigger comes in, wherever that is, and the others when the master does. Without a
    // start trigger they follow the start of the master all the same.
    void shareTriggers(tSyncDevices, int32_t channelType, const tTriggerMaster& start, const tTriggerMaster& reference,
                       tStatus2&);

    // Refuses chassis that sample by the master's clock another rate than its own. This comes after the master has
    // analysed its timing, and so coerced its rate.
    void errorIfRatesDiffer(tStatus2&) const;
    // A chassis that watches its channel for an analog trigger only tells the master of it, and then fires with all
    // others. This comes after it has analysed the trigger, for which it needs the channel.
    void compileAnalogTrigger(tStatus2&);

private:
    // Finds the engine by which the master's terminals are named. Answers false when the driver is to choose one, and
    // then the names have a "?" in its place.
    bool chooseEngine(int32_t channelType, tStatus2&);
    // Copies the ID of a primitive from an attribute of the master to one of each other chassis.
    void passOn(tSyncDevices, uint32_t ofMaster, uint32_t ofOthers, tStatus2&);
    void assignRoles(tSyncDevices, tStatus2&);
    void collectOtherRates(tSyncDevices, tStatus2&);
    // The timebase that the user has chosen for all chassis. Null without such a choice, or when the master can't share
    // it.
    const nKVMRX100::tReferenceClock* chosenTimebase(const tSyncDevice& master, tStatus2&) const;
    void shareTimebase(tSyncDevices, tStatus2&);
    void shareSyncPulse(tSyncDevices, tStatus2&);
    tCaseInsensitiveWString triggerTerminal(const nKVTMX5X100::tTriggerIDs&, tStatus2&) const;
    void shareTrigger(tSyncDevices, const nKVTMX5X100::tTriggerIDs&, const tTriggerMaster&, tStatus2&);

    tKMODBaseSyncStrategy& _strategy;
    // The master's engine as terminal names call it, or "?" when it takes whichever is free.
    tWideView _engine;
    // What the user has asked of chassis that sample by the master's clock, but not of the master.
    tVector<double> _otherRates;
};

}
