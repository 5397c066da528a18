#include "kvmior/records/tSettingsManager.h"

namespace nKVMRX100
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

void tSettingsRegistration::commit(tUpdateMode mode, tStatus2& status)
{
    if (!_manager) report(status, statuses::missingObject);
    if (status.isError()) return;
    if (_added) return _manager->updatePrimitiveSettings(*_record, _environment, static_cast<uint32_t>(mode), status);
    _manager->addPrimitiveSettings(*_record, _supervisorClassName.units(), _environment, status);
    _added = !status.isError();
}

void tSettingsRegistration::uncommit(tStatus2& status)
{
    if (status.isError() || !_added) return;
    _manager->removePrimitiveSettings(_id, _environment, status);
    _added = false;
}

void tSettingsRegistration::endBinding(tStatus2& status)
{
    if (_added) _manager->removePrimitiveSettings(_id, _environment, status);
    // The ID is forgotten below, so it has to go back even when withdrawing the record has failed.
    if (_id != nKVRTL100::noRuntimePrimitiveID)
        withOwnStatus(status, [&](tStatus2& own) { _manager->freeRuntimePrimitiveID(_id, own); });
    _id = nKVRTL100::noRuntimePrimitiveID;
    _added = false;
}

}
