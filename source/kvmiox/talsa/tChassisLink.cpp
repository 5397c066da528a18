/*
 * Prepares and commits the records that tie a task to its chassis. Each initialize call fills in a
 * record and names the device, and has to come before commit, which relies on the settings and on
 * the bus kind noted then.
 */
#include "kvmiox/talsa/tChassisLink.h"

#include "kvmiox/tExpertContext.h"

namespace nKVMEX100
{

using nKVRTL100::tEnvironmentID;

void tResetSentinel::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    // The base has to be named here, since this struct's own initialize hides it.
    tSettingsManager::initialize(*context.task, tEnvironmentID::kernelMode(),
                                 tNarrowString(nKVCHC100::kChassisDeviceResetSentinelSupervisorClassName), status);
    settings.device = context.chassis;
}

void tConnectionKeeper::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _overNetwork = context.chassisProduct->busCaps->kind == busKind::network;
    _record.initialize(*context.task, tEnvironmentID::userMode(), "nKVCNR100::tConnectionReestablishingSupervisor",
                       status);
    _record.settings.device = context.chassis;
}

void tConnectionKeeper::commit(tStatus2& status)
{
    // The record was initialized on every bus, and this test alone keeps it out of tasks on other
    // chassis.
    if (_overNetwork) _record.commit(status);
}

void tChassisLink::initialize(const tExpertContext& context, tStatus2& status)
{
    _connection.initialize(context, status);
    _resetSentinel.initialize(context, status);
}

void tChassisLink::commit(tStatus2& status)
{
    _resetSentinel.commit(status);
    _connection.commit(status);
}

}
