/*
 * Binds a settings record to a manager under an ID of its own: initialize takes the ID and stamps
 * the record, the first commit that succeeds adds the record, and later ones update it.
 */
#include "kvmiox/tSettingsManager.h"

namespace nKVMEX100
{

tSettingsRegistration::~tSettingsRegistration()
{
    withDroppedStatus([&](tStatus2& dropped) { endBinding(dropped); });
}

void tSettingsRegistration::initialize(nKVRTL100::iPrimitiveSettings& record,
                                       nKVRTE220::iPrimitiveSettingsManager& manager,
                                       const nKVRTL100::tEnvironmentID& environment, tNarrowString supervisorClassName,
                                       tStatus2& status)
{
    if (status.isError()) return;
    // Has to come before _manager is replaced, because the earlier ID must go back to the manager
    // that gave it out.
    endBinding(status);
    _environment = environment;
    _supervisorClassName = std::move(supervisorClassName);
    checkAllocation(_environment, status);
    checkAllocation(_supervisorClassName, status);
    _record = &record;
    _manager = &manager;
    _id = manager.allocateRuntimePrimitiveID(status);
    record.setRuntimePrimitiveID(_id, status);
}

void tSettingsRegistration::commit(uint32_t updateMode, tStatus2& status)
{
    if (!_manager) report(status, statuses::missingObject);
    if (status.isError()) return;
    if (_added) return _manager->updatePrimitiveSettings(*_record, _environment, updateMode, status);
    _manager->addPrimitiveSettings(*_record, _supervisorClassName.units(), _environment, status);
    // A failed add leaves this false, so the next commit tries to add again instead of updating.
    _added = !status.isError();
}

void tSettingsRegistration::endBinding(tStatus2& status)
{
    if (_id != nKVRTL100::noRuntimePrimitiveID) _manager->freeRuntimePrimitiveID(_id, status);
    _id = nKVRTL100::noRuntimePrimitiveID;
    _added = false;
}

}
