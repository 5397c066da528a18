/*
 * Prepares two settings records for one task and lets the task's flag decide whether the
 * persistence record takes part. initialize has to run first, since it binds both records to the
 * task and the chassis. commit keeps the flag, which the two list methods read afterwards.
 */
#include "kvmiox/talsa/watchdog/tWatchdogTaskInteractionSubExpert.h"

namespace nKVMEX100
{

static const tRegistration<tWatchdogTaskInteractionSubExpert> registration{
    "nKVMEX100::tWatchdogTaskInteractionSubExpert"};

void tWatchdogTaskInteractionSubExpert::initialize(nKVRTE220::iPrimitiveSettingsManager& task, const tGUID& chassis,
                                                   tStatus2& status)
{
    if (status.isError()) return;
    const auto environment = nKVRTL100::tEnvironmentID::kernelMode();
    _persistence.initialize(task, environment, "nKVMRX100::tTandemMessagePersistenceSupervisor", status);
    _persistence.settings.deviceGUID = chassis;
    _manager.initialize(task, environment, tNarrowString(nKVCHC100::kKMODChassisWatchdogManagerSupervisor), status);
    _manager.settings.device = chassis;
}

void tWatchdogTaskInteractionSubExpert::commit(uint32_t isOrdinaryTask, tStatus2& status)
{
    // Kept before the status is tested, so the list methods follow the latest flag even when this
    // call ends early.
    _isOrdinaryTask = isOrdinaryTask != 0;
    if (status.isError()) return;
    _manager.settings.isOrdinaryTask = isOrdinaryTask;
    _manager.commit(0, status);
    // A flag of 1 skips this commit, and by the same test the join and leave operations.
    if (!_isOrdinaryTask) _persistence.commit(0, status);
}

void tWatchdogTaskInteractionSubExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!_isOrdinaryTask) addOperation(list, _persistence, controls::primitive::joinWatchdog, status);
}

void tWatchdogTaskInteractionSubExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    if (!_isOrdinaryTask) addOperation(list, _persistence, controls::primitive::leaveWatchdog, status);
}

}
