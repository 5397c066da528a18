// Connects the cartridge timer of the module that paces a task. The timer counts the chassis's 80 MHz, and its one
// input hears the sync pulse while the task is committed, and the task's trigger while it runs.
#pragma once

#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/ai/tAITimingParts.h"

namespace nKVMEX100
{

class tDeltaSigmaSyncPulse;

class tCartridgeTimerRouting
{
public:
    void initialize(const tExpertContext&, uint32_t generatorID, uint32_t subsystemID, tStatus2&);

    // Takes the module that watches for the trigger, or else one in the segment of the engine, or else any that has
    // channels.
    void chooseModule(const tAITimingParts&, const iKMODCartridgeAITimingExpert* withTriggerSource);
    void chooseNone() { _module = nullptr; }
    const iKMODCartridgeAITimingExpert* module() const { return _module; }

    // Withdraws everything when no module is chosen, as in a task without the timer.
    void commit(const tAITimingParts&, const tDeltaSigmaSyncPulse&, bool hasReferenceTrigger, tStatus2&);

    tSettingsManager<nKVMRX100::tSyncPulseAndTriggerRoutingSettings> routing; // switches the input of the timer
    tRoute timebaseRoute;

private:
    tSettingsManager<nKVMRX100::tKMODCartridgeTimerSettings> _timer;
    const iKMODCartridgeAITimingExpert* _module = nullptr;
};

}
