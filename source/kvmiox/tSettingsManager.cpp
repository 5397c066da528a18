#include "kvmiox/tSettingsManager.h"

namespace nKVMEX100
{

tSettingsRegistration::~tSettingsRegistration()
{
    if (_id == nKVRTL100::noRuntimePrimitiveID) return;
    withDroppedStatus([&](tStatus2& dropped) { _manager->freeRuntimePrimitiveID(_id, dropped); });
}

void tSettingsRegistration::initialize(nKVRTL100::iPrimitiveSettings& record,
                                       nKVRTE220::iPrimitiveSettingsManager& manager,
                                       const nKVRTL100::tEnvironmentID& environment, tNarrowString supervisorClassName,
                                       tStatus2& status)
{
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
    if (_added)
        _manager->updatePrimitiveSettings(*_record, _environment, updateMode, status);
    else
        _manager->addPrimitiveSettings(*_record, _supervisorClassName, _environment, status);
    _added = true;
}

void tSettingsRegistration::uncommit(tStatus2& status)
{
    if (status.isError() || !_added) return;
    _manager->removePrimitiveSettings(_id, _environment, status);
    _added = false;
}

}
