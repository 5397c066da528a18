// Connects the timer of the module that paces a task: it counts the chassis's timebase, and hears first the sync pulse
// and then the task's trigger.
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

    // Takes the module with the trigger's source, else one in the engine's segment, else any that has channels.
    void chooseModule(const tAITimingParts&, const iKMODCartridgeAITimingExpert* withTriggerSource, tStatus2&);
    const iKMODCartridgeAITimingExpert* module() const { return _module; }

    // Does nothing without a module.
    void commit(const tAITimingParts&, const tDeltaSigmaSyncPulse&, bool hasReferenceTrigger, tStatus2&);

    tSettingsManager<nKVMRX100::tSyncPulseAndTriggerRoutingSettings> routing;
    tRoute timebaseRoute;

private:
    tSettingsManager<nKVMRX100::tKMODCartridgeTimerSettings> _timer;
    const iKMODCartridgeAITimingExpert* _module = nullptr;
};

}
