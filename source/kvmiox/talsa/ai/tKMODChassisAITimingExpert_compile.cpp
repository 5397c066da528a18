// Hands the verified timing over as records and routes, and tells the commands that go with them.
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvmiox/talsa/exportedSignals.h"

namespace nKVMEX100
{

namespace code = controls::supervisor;

void tKMODChassisAITimingExpert::compile(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    refuseExportsToOneTerminal(_attributes, *_context, status);
    verifyAgainIfRateChanged(status);

    _syncPulse.distributeAddedDelay(parts(), status);
    _clock.commit(status);
    const f64k sampleRate = _clock.getCoercedRate(status);
    _startTime.commit(sampleRate, _timebase.getCoercedRate(status), status);
    _triggers.commit(status);
    _startRoutes.commit(status);
    commitTimestamps(status);
    _filterLines->compile(status);
    fillSubsystemRecord(status);
    commitSyncPulse(status);

    _attachSourceRetrieval(_clock.source, status);
}

// The strategy of a task over several chassis may have changed it. The triggers stay as that strategy left them.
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
    // The events of a task on the cartridge timer don't pass the chassis's engine.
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
    if (!_deltaSigma.hasChannels) return;
    _syncPulse.commit(parts(), _timer.isInUse(), status);
    _timerRouting.commit(parts(), _syncPulse, getReferenceTriggerType(status) != values::triggerType::none, status);
    if (!_syncPulse.usesTimeTrigger(status)) return;
    _syncPulse.timeTrigger.configureRoute(status);
    _timeSync.checkStartFollowsSyncPulse(status);
}

void tKMODChassisAITimingExpert::addSyncPulseTimeOperations(uint32_t step, tControlList& list, tStatus2& status)
{
    if (_deltaSigma.hasChannels) _syncPulse.addTimeTriggerOperations(step, list, status);
}

void tKMODChassisAITimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _timebase.addCommitControlOperations(list, status);
    _clock.addCommitControlOperations(list, status);
    addSyncPulseTimeOperations(code::commit, list, status);
    _triggers.addControlOperations(code::commit, list, status);
    _timeSync.addControlOperations(tPhase::commit, list, status);
    addOperation(list, _startRoutes, code::commit, status);
    _timerRouting.timebaseRoute.addCommitControlOperations(list, status);
    addOperations(list,
                  {{_syncPulse.generator, code::commit},
                   {_triggerRoutes, code::commit},
                   {_clockRoutes, code::commit},
                   {_syncPulse.routesToModules, code::commit},
                   {_syncPulse.routesOfChassis, code::commit}},
                  status);
    _filterLines->addCommitControlOperations(list, status);
}

void tKMODChassisAITimingExpert::addLastCommitControlOperations(tControlList& list, tStatus2& status)
{
    addOperation(list, _timerRouting.routing, code::commit, status);
}

void tKMODChassisAITimingExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    tChassisInputTimingExpert::addStartControlOperations(list, status);
    for (const uint32_t step : {code::prepareStart, code::start}) addSyncPulseTimeOperations(step, list, status);
    addOperations(list,
                  {{_syncPulse.generator, code::prepareStart},
                   {_timerRouting.routing, code::prepareStart},
                   {_timerRouting.routing, code::start}},
                  status);
}

void tKMODChassisAITimingExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    addOperation(list, _timerRouting.routing, code::stop, status);
    addSyncPulseTimeOperations(code::finishStop, list, status);
    _timeSync.addControlOperations(tPhase::stop, list, status);
    _triggers.addControlOperations(code::finishStop, list, status);
}

void tKMODChassisAITimingExpert::addPostStopControlOperations(tControlList& list, tStatus2& status)
{
    addOperations(list, {{_timerRouting.routing, code::finishStop}, {_syncPulse.generator, code::finishStop}}, status);
}

void tKMODChassisAITimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    addOperation(list, _timerRouting.routing, code::uncommit, status);
    _filterLines->addUncommitControlOperations(list, status);
    addOperations(list,
                  {{_syncPulse.routesToModules, code::uncommit},
                   {_syncPulse.routesOfChassis, code::uncommit},
                   {_clockRoutes, code::uncommit},
                   {_triggerRoutes, code::uncommit},
                   {_syncPulse.generator, code::uncommit}},
                  status);
    _timerRouting.timebaseRoute.addUncommitControlOperations(list, status);
    addOperation(list, _startRoutes, code::uncommit, status);
    _timeSync.addControlOperations(tPhase::uncommit, list, status);
    _triggers.addControlOperations(code::uncommit, list, status);
    addSyncPulseTimeOperations(code::uncommit, list, status);
    _clock.addUncommitControlOperations(list, status);
    _timebase.addUncommitControlOperations(list, status);
}

}
