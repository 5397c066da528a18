/*
 * Finds the line that carries the sync pulse, works out the delay of the modules, and fills and
 * commits the records that make, route and watch the pulse. The list filled by addModule governs
 * the rest: while it is empty, nothing is routed and commit withdraws what was there.
 * resolveSource and setModuleDelay leave the line and the delay in members, from which tellModule
 * informs the modules and compile builds the route. compile fills the records before commit hands
 * them over, and addControlOperations puts them in order for each step.
 */
#include "kvmiox/talsa/ao/tOutputSyncPulse.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"

namespace nKVMEX100
{

void tOutputSyncPulse::initialize(const tExpertContext& context, tMIOAttributeMap& map, uint32_t timingControllerID,
                                  tStatus2& status)
{
    tSyncPulse::initialize(context, map, status);
    _settling.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                         "nKVMRX100::tTandemKMODCartridgeSyncPulseChangeDetectionSupervisor", status);
    _settling.settings.resource.assign(context.device, nKVMRX100::resourceNames::aoSyncPulseChangeDetection,
                                       tGeneralIdentifier::anyIndex, status);
    _settling.settings.timingControllerID = timingControllerID;
}

void tOutputSyncPulse::addModule(iKMODCartridgeAOTimingExpert& module, tStatus2& status)
{
    // A module needs the pulse exactly if it has a terminal for it. Others are left out, so a task
    // made only of those has no need of a pulse.
    if (status.isError() || !module.queryTimingAttributePtr(attributes::syncPulseTerminal, status)) return;
    _modules.add(module, status);
}

tWideView tOutputSyncPulse::line() const
{
    return _line == tGeneralIdentifier::anyIndex ? terminalNames::anySyncPulse : _source.userDesiredValue.view();
}

void tOutputSyncPulse::resolveSource(int32_t syncRole, tStatus2& status)
{
    if (status.isError() || !isNeeded()) return;
    _chooseType(status);
    _chooseDeferredSource(status);

    // There are three outcomes. An external source from the user gives its own line; without one,
    // the chassis generates the pulse, unless it is a slave. A slave without an external source
    // can't know the line yet and keeps anyIndex.
    const bool isExternal = _source.isSetByUser() && !_sourceIsOnboard(status);
    _isGenerated = !isExternal && syncRole != values::syncRole::slave;
    _line = _isGenerated ? _lineOfGenerator() : isExternal ? _lineOfSource(status) : tGeneralIdentifier::anyIndex;
    // While the line is unknown, the terminal gets a retrieval. It is set to null otherwise,
    // because an earlier verification may have left one in place.
    _terminal.retrieval = _line == tGeneralIdentifier::anyIndex ? &_lineRetrieval : nullptr;
    _terminal.setValueIfChanged(fullTerminalName(*_context, _context->device, line(), status), status);
}

void tOutputSyncPulse::setModuleDelay(double seconds, tStatus2& status)
{
    _moduleDelay.setValueIfChanged(seconds, status);
    // The exact sum is kept for the modules, which get it from tellModule. Only the wait of the
    // generator is rounded.
    _delay = seconds + _addedModuleDelay.getValue(status);
    // The generator waits whole milliseconds.
    const double leastWait = ceilToInteger(_delay * 1000) / 1000.0;
    _minimumWait.setValueIfChanged(leastWait, status);
    // A delay of 0.0123 s is 12.3 ms and needs a wait of 0.013 s. A wish of 0.010 s is raised to
    // that, and one of 0.020 s stays.
    _wait.setValueIfChanged(std::max(_wait.userDesiredValue, leastWait), status);
}

void tOutputSyncPulse::tellModule(iKMODCartridgeAOTimingExpert& module, tStatus2& status)
{
    if (auto* terminal = optionalAttribute<tCaseInsensitiveWString>(module, _terminal.getID(), status))
        terminal->setValueIfChanged(tCaseInsensitiveWString(line()), status);
    if (auto* delay = optionalAttribute<double>(module, _minimumWait.getID(), status))
        delay->setValueIfChanged(_delay, status);
}

// The attribute is there in every task, but only a pulse that the chassis makes can be exported.
void tOutputSyncPulse::checkExports(tStatus2& status)
{
    const bool canExport = isNeeded() && _isGenerated;
    if (!canExport && namesAnyTerminal(_exportTerminals.getValue(status)))
        report(status, isNeeded() ? statuses::exportOfExternalSyncPulse : statuses::attributeNotSupported)
            .attribute(reportItem::firstAttributeID, _exportTerminals.getID());
}

void tOutputSyncPulse::compile(uint32_t segment, tStatus2& status)
{
    // Stands before the return, so that exports are refused also in a task that needs no pulse.
    checkExports(status);
    if (status.isError() || !isNeeded()) return;
    // A pulse of the chassis is set off by software. Only an external source is routed from the
    // terminal that it names.
    const tWideView source =
        _isGenerated || _sourceIsOnboard(status) ? terminalNames::software : _source.getValue(status).view();
    _sourceRoute.setDestination(fullTerminalName(*_context, _context->device, line(), status), status);
    // At a set time the generator is kept quiet and the ordinary source isn't routed. The time
    // trigger gets its route instead, if the chassis keeps time.
    if (_isAtATime(status))
    {
        generator.settings.generatesPulse = 0;
        if (_context->keepsTime()) timeTrigger.configureRoute(status);
    }
    else
    {
        generator.settings.generatesPulse = _isGenerated;
        generator.settings.engineIndex = segment;
        _sourceRoute.setSource(fullTerminalName(*_context, _context->device, source, status), status);
        _sourceRoute.compile(status);
    }
    if (_isGenerated) _exportFrom(line(), status);
}

void tOutputSyncPulse::commit(bool hasStartTrigger, tStatus2& status)
{
    if (status.isError()) return;
    // An earlier commit may have handed over records while the list still had modules, so they are
    // taken back here.
    if (!isNeeded())
    {
        _settling.uncommit(status);
        return withdraw(status);
    }
    // Built from 0 each time, so that a module no longer in the list leaves no bit behind.
    _settling.settings.slotMask = 0;
    for (const iKMODCartridgeAOTimingExpert* module : _modules)
        _settling.settings.slotMask |= bitOfSlot(module->getContext().slotIndex);
    _commitGenerator(status);
    // Decided anew at each commit: adding a start trigger later takes back a watcher that was
    // committed without one.
    hasStartTrigger ? _settling.uncommit(status) : _settling.commit(status);
    commitIfUsed(routesOfChassis, status);
}

void tOutputSyncPulse::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (status.isError() || !isNeeded()) return;
    // Takes the step as a parameter, because the time trigger doesn't always follow the step of
    // the other records.
    const auto addTimeTrigger = [&](tStep its) { addTimeTriggerOperations(its, list, status); };
    const auto addRecords = [&](auto&... records) { addInTurn(step, list, status, records...); };
    switch (step)
    {
    case tStep::commit: addRecords(_settling, generator, routesOfChassis, routesToModules); return addTimeTrigger(step);
    // The generator sends the pulse as soon as it is made ready, so whoever watches the modules settle has to be first.
    case tStep::prepareStart: addTimeTrigger(step); return addRecords(_settling, generator);
    // The generator is left out, having had its turn in prepareStart.
    case tStep::start: addTimeTrigger(step); return addRecords(_settling);
    case tStep::stop:
        // The time trigger has one step on its way down, and takes it early.
        addTimeTrigger(tStep::finishStop);
        return addRecords(_settling);
    // The generator comes down only here, after the watcher, which has operations in both steps of
    // stopping.
    case tStep::finishStop: return addRecords(_settling, generator);
    case tStep::uncommit:
        addTimeTrigger(step);
        return addRecords(_settling, generator, routesOfChassis, routesToModules);
    }
}

}
