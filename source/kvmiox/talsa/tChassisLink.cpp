#include "kvmiox/talsa/tChassisLink.h"

#include "kvmiox/tExpertContext.h"

namespace nKVMEX100
{

using nKVRTL100::tEnvironmentID;

void tChassisLink::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _overNetwork = context.chassisProduct->busCaps->kind == busKind::network;
    _connection.initialize(*context.task, tEnvironmentID::userMode(), "nKVCNR100::tConnectionReestablishingSupervisor",
                           status);
    _connection.settings.device = context.chassis;
    _resetSentinel.initialize(*context.task, tEnvironmentID::kernelMode(),
                              tNarrowString(nKVCHC100::kChassisDeviceResetSentinelSupervisorClassName), status);
    _resetSentinel.settings.device = context.chassis;
}

void tChassisLink::commit(tStatus2& status)
{
    _resetSentinel.commit(1, status);
    if (_overNetwork) _connection.commit(1, status);
}

}
