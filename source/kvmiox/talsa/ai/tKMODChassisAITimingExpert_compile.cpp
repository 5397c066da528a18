// Hands the verified timing over as records and routes, and tells the commands that go with them.
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvmiox/talsa/exportedSignals.h"

namespace nKVMEX100
{

void tKMODChassisAITimingExpert::compile(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    refuseExportsToOneTerminal(_attributes, *_context, status);
    verifyAgainIfRateChanged(status);
    for (tDeferredRoutes* routes : {&_clockRoutes, &_triggerRoutes, &_startRoutes}) routes->settings.clear(status);
    _syncPulse.clearRoutes(status);

    // The strategy of a task over several chassis changes this delay after all of them have verified.
    _syncPulse.distributeAddedDelay(parts(), status);
    _clock.commit(status);
    // A start time becomes the time of the start trigger, which the triggers then compile.
    _startTime.commit(_clock.getCoercedRate(status), _timebase.getCoercedRate(status), status);
    _triggers.commit(status);
    _startRoutes.commit(status);
    commitTimestamps(status);
    // Clock and triggers have specified their filters by now.
    _filterLines->compile(status);
    fillSubsystemRecord(status);
    commitSyncPulse(status);

    _attributes.markAllAttributes(status);
    _attachSourceRetrieval(_clock.source, status);
}

// The strategy of a task over several chassis may have changed the rate since the last verification. The triggers
// aren't verified again, and so stay as that strategy left them.
void tKMODChassisAITimingExpert::verifyAgainIfRateChanged(tStatus2& status)
{
    const f64k rate = _clock.getCoercedRate(status);
    if (!rate.isSet() || rate.getValue(status) == _verifiedRate) return;
    for (iKMODCartridgeAITimingExpert* module : _modules.all) module->setAnalyzesTriggers(false);
    verifyAll(false, status);
    for (iKMODCartridgeAITimingExpert* module : _modules.all) module->setAnalyzesTriggers(true);
}

void tKMODChassisAITimingExpert::commitTimestamps(tStatus2& status)
{
    // The chassis stamps the events of its engine, and those of a task on the cartridge timer don't pass there. So
    // timestamps that the user wants are refused, and one that nobody has asked for is switched off.
    if (_context->keepsTime() && _timer.isInUse())
    {
        for (const uint32_t id : {attributes::sampleClockTimestampEnable, attributes::startTriggerTimestampEnable,
                                  attributes::referenceTriggerTimestampEnable})
        {
            const auto* enable = typedAttribute<uint32_t>(_attributes, id, status);
            if (enable && enable->isSetByUser() && enable->userDesiredValue != 0)
                withConflict(withPremise(report(status, statuses::conflictingSettings), attributes::aiTransferCondition,
                                         values::inputDataTransferCondition::cartridgeTimer),
                             id, enable->userDesiredValue);
        }
        setCurrentValue<uint32_t>(_attributes, attributes::sampleClockTimestampEnable, 0, status);
    }
    _timeSync.commitTimestamps(status);
}

void tKMODChassisAITimingExpert::fillSubsystemRecord(tStatus2& status)
{
    if (status.isError()) return;
    nKVMRX100::tTimingEngineRecord& engine = _subsystem->subsystem.timing.engine;
    _fillRecord(engine, _subsystem->data, status);
    engine.usesTimerTimebase = _deltaSigma.usesReferenceClock && _timer.isInUse();
    engine.recordCount = _timer.recordCount();
    _clockRoutes.settings.lineIndex = _triggerRoutes.settings.lineIndex;
    _clockRoutes.settings.signalCode = _triggerRoutes.settings.signalCode;
}

void tKMODChassisAITimingExpert::commitSyncPulse(tStatus2& status)
{
    _deltaSigma.hasChannels ? _syncPulse.commit(parts(), _timer.isInUse(), status) : _syncPulse.withdraw(status);
    _timerRouting.commit(parts(), _syncPulse, getReferenceTriggerType(status) != values::triggerType::none, status);
    if (!_deltaSigma.hasChannels || !_syncPulse.usesTimeTrigger(status)) return;
    _syncPulse.timeTrigger.configureRoute(status);
    _timeSync.checkStartFollowsSyncPulse(status);
}

void tKMODChassisAITimingExpert::addSyncPulseTimeOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (_deltaSigma.hasChannels) _syncPulse.addTimeTriggerOperations(step, list, status);
}

// The sync-pulse line is set up before the routes that use it, and the generator's prepareStart sends the pulse before
// the device expert starts the engine. A cartridge timer has had its pulse when it was committed, and is routed on to
// the task's trigger before the engine starts. The way down goes back in the opposite order.
void tKMODChassisAITimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    switch (step)
    {
    case tStep::commit:
        _timebase.addControlOperations(step, list, status);
        _clock.addControlOperations(step, list, status);
        addSyncPulseTimeOperations(step, list, status);
        _triggers.addControlOperations(step, list, status);
        _timeSync.addControlOperations(step, list, status);
        addOperation(list, _startRoutes, step, status);
        _timerRouting.timebaseRoute.addControlOperations(step, list, status);
        addOperations(list,
                      {{_syncPulse.generator, step},
                       {_triggerRoutes, step},
                       {_clockRoutes, step},
                       {_syncPulse.routesToModules, step},
                       {_syncPulse.routesOfChassis, step}},
                      status);
        return _filterLines->addControlOperations(step, list, status);
    case tStep::prepareStart:
        _addStartOfTriggers(step, list, status);
        for (const tStep its : {step, tStep::start}) addSyncPulseTimeOperations(its, list, status);
        return addOperations(
            list, {{_syncPulse.generator, step}, {_timerRouting.routing, step}, {_timerRouting.routing, tStep::start}},
            status);
    case tStep::start: return _addStartOfTriggers(step, list, status);
    case tStep::stop:
        addOperation(list, _timerRouting.routing, step, status);
        addSyncPulseTimeOperations(tStep::finishStop, list, status);
        _timeSync.addControlOperations(tStep::finishStop, list, status);
        return _triggers.addControlOperations(tStep::finishStop, list, status);
    case tStep::finishStop:
        return addOperations(list, {{_timerRouting.routing, step}, {_syncPulse.generator, step}}, status);
    case tStep::uncommit:
        addOperation(list, _timerRouting.routing, step, status);
        _filterLines->addControlOperations(step, list, status);
        addOperations(list,
                      {{_syncPulse.routesToModules, step},
                       {_syncPulse.routesOfChassis, step},
                       {_clockRoutes, step},
                       {_triggerRoutes, step},
                       {_syncPulse.generator, step}},
                      status);
        _timerRouting.timebaseRoute.addControlOperations(step, list, status);
        addOperation(list, _startRoutes, step, status);
        _timeSync.addControlOperations(step, list, status);
        _triggers.addControlOperations(step, list, status);
        addSyncPulseTimeOperations(step, list, status);
        _clock.addControlOperations(step, list, status);
        return _timebase.addControlOperations(step, list, status);
    }
}

void tKMODChassisAITimingExpert::addTimerRoutes(tControlList& list, tStatus2& status)
{
    addOperation(list, _timerRouting.routing, tStep::commit, status);
}

}
