/*
 * Hands a task's settings to two kernel-mode supervisors and, for a task that the watchdog runs
 * itself, adds a join and a leave to its control lists. What is known from the chassis is filled
 * in first, the flag from the timing attributes follows at commit. The lists go by that flag, so
 * commit has to come before they are built.
 */
#include "kvmiox/talsa/tWatchdogTaskInteractionSubExpert.h"

#include "kvmiox/tExpertContext.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

static const tRegistration<tWatchdogTaskInteractionSubExpert> registration{
    "nKVMEX100::tWatchdogTaskInteractionSubExpert"};

void tWatchdogTaskInteractionSubExpert::initialize(const tExpertContext& context, tStatus2& status)
{
    _hasWatchdog = !status.isError() && context.chassisCaps().watchdog;
    if (!_hasWatchdog) return;
    const auto environment = nKVRTL100::tEnvironmentID::kernelMode();
    _persistence.initialize(*context.task, environment, "nKVMRX100::tTandemMessagePersistenceSupervisor", status);
    _persistence.settings.deviceGUID = context.chassis;
    _manager.initialize(*context.task, environment, tNarrowString(nKVCHC100::kKMODChassisWatchdogManagerSupervisor),
                        status);
    _manager.settings.device = context.chassis;
}

void tWatchdogTaskInteractionSubExpert::commit(tAttributeHolder timing, tStatus2& status)
{
    if (!_hasWatchdog) return;
    const auto flag = valueOfAttribute<uint32_t>(timing, attributes::watchdogTaskFlag, status);
    if (status.isError()) return;
    // A flag of 0 marks a task of the watchdog's own, any other value an ordinary one.
    _isOrdinaryTask = flag != 0;
    _manager.settings.isOrdinaryTask = flag;
    _manager.commit(tUpdateMode::plain, status);
    if (!_isOrdinaryTask) _persistence.commit(tUpdateMode::plain, status);
}

void tWatchdogTaskInteractionSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    using namespace controls::primitive;
    // Without a watchdog, commit leaves this at its initial true, so the lists stay empty here
    // too.
    if (_isOrdinaryTask) return;
    // The modules keep what they are sent between these two. So the device expert puts the first before all other
    // commands of a task, and the second after them.
    if (step == tStep::commit) addOperation(list, _persistence, joinWatchdog, status);
    if (step == tStep::uncommit) addOperation(list, _persistence, leaveWatchdog, status);
}

}
