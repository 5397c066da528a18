/*
 * Commits three things together: the settings of a module's cartridge timer, the routing record
 * that switches the timer's input, and the route that feeds it the timebase. A module, or none, is
 * chosen first, and commit then derives the timer's resource and the terminal names from that
 * module's slot. With none chosen, commit takes back what an earlier one has set.
 */
#include "kvmiox/talsa/ai/tCartridgeTimerRouting.h"

#include "kvmior/records/resourceNames.h"
#include "kvmiox/talsa/ai/tDeltaSigmaSyncPulse.h"

namespace nKVMEX100
{

void tCartridgeTimerRouting::initialize(const tExpertContext& context, uint32_t generatorID, uint32_t subsystemID,
                                        tStatus2& status)
{
    using nKVRTL100::tEnvironmentID;
    _timer.initialize(*context.task, tEnvironmentID::kernelMode(), "nKVMRX100::tKMODCartridgeTimerSupervisor", status);
    routing.initialize(*context.task, tEnvironmentID::userMode(), routing.settings.supervisorName, status);
    routing.settings.device = context.device;
    routing.settings.generatorID = generatorID;
    routing.settings.subsystemID = subsystemID;
    // The routing record refers to the timer by its settings ID, so _timer is initialized before
    // this.
    routing.settings.timerID = _timer.getSettingsID();
    timebaseRoute.initialize(context, {}, status);
}

void tCartridgeTimerRouting::chooseModule(const tAITimingParts& parts,
                                          const iKMODCartridgeAITimingExpert* withTriggerSource)
{
    _module = withTriggerSource;
    if (_module) return;
    for (iKMODCartridgeAITimingExpert* module : parts.modules.withReferenceClock)
    {
        // The first module is kept as a stopgap until one in the engine's segment turns up. With
        // modules in segments 1, 2 and 0 and the engine in 0, the first is taken, the second
        // passed over, and the third replaces it and ends the search. An empty list leaves null.
        const bool isInSegment = module->getContext().segment() == parts.segment;
        if (!_module || isInSegment) _module = module;
        if (isInSegment) return;
    }
}

void tCartridgeTimerRouting::commit(const tAITimingParts& parts, const tDeltaSigmaSyncPulse& syncPulse,
                                    bool hasReferenceTrigger, tStatus2& status)
{
    if (status.isError()) return;
    if (!_module)
    {
        _timer.uncommit(status);
        routing.uncommit(status);
        return timebaseRoute.release(status);
    }
    const tExpertContext& slot = _module->getContext();
    _timer.settings.runtimeData.resource.assign(parts.context.device, nKVMRX100::resourceNames::cartridgeTimer,
                                                static_cast<int32_t>(slot.slotIndex), status);
    _timer.commit(status);

    const tTerminalNameBuilder names(parts.context, slot.segment());
    auto& record = routing.settings;
    record.committedSource = syncPulse.terminal();
    // When the task has a reference trigger, the input listens for that one during the run and not
    // for the start trigger.
    record.runningSource.assign(hasReferenceTrigger ? u"?/ReferenceTrigger" : u"?/StartTrigger");
    names.addSegmentPrefix(record.runningSource, status);
    record.destination = names.qualifyTerminalName(slotTerminal(slot, u"Timer", status), status);
    record.sendsSyncPulse = syncPulse.isGenerated();
    record.checkStatus(status);
    routing.commit(status);

    timebaseRoute.compile(terminalNames::timebase80MHz,
                          names.qualifyTerminalName(slotTerminal(slot, u"TimerTimebase", status), status), status);
}

}
