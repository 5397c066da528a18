#include "kvmior/tRuntimeSettingsManager.h"

namespace nKVMRX100
{

tRuntimeSettingsManagerBase::~tRuntimeSettingsManagerBase()
{
    withDroppedStatus([&](tStatus2& dropped) { tRuntimeSettingsManagerBase::release(dropped); });
}

void tRuntimeSettingsManagerBase::initialize(nKVRTL110::iRuntime* runtime,
                                             nKVRTL100::iRuntimeSpecificationChangeList* changeList,
                                             const nKVRTL100::tEnvironmentID& environment,
                                             const tNarrowString& supervisorName, tStatus2& status)
{
    release(status);
    if (status.isError()) return;
    _supervisorName = supervisorName;
    _environment = environment;
    if (!checkAllocation(_supervisorName, status) || !checkAllocation(_environment, status)) return;

    if (runtime)
    {
        _id = runtime->allocateRuntimePrimitiveID(status);
        getPrimitiveSettings(status)->setRuntimePrimitiveID(_id, status);
        // The record may still carry the ID of an earlier binding, and must not be applied under that.
        if (status.isError()) return;
    }
    _runtime = runtime;
    _changeList = changeList;
}

void tRuntimeSettingsManagerBase::apply(uint32_t updateFlags, tStatus2& status)
{
    if (!_changeList) report(status, statuses::missingObject);
    if (status.isError()) return;
    const nKVRTL100::iPrimitiveSettings& record = *getPrimitiveSettings(status);
    if (_added)
    {
        _changeList->updatePrimitiveSettings(record, _environment, updateFlags, status);
        return;
    }
    _changeList->addPrimitiveSettings(record, _supervisorName.units(), _environment, status);
    _added = !status.isError();
}

void tRuntimeSettingsManagerBase::withdraw(tStatus2& status)
{
    if (status.isError() || !_added) return;
    _changeList->removePrimitiveSettings(_id, _environment, status);
    _added = false;
}

void tRuntimeSettingsManagerBase::release(tStatus2& status)
{
    if (status.isError() || !_changeList) return;
    withdraw(status);
    _changeList = nullptr;
    if (!_runtime) return;
    // The ID is forgotten here, so it has to go back even when withdrawing failed.
    withOwnStatus(status, [&](tStatus2& own) { _runtime->freeRuntimePrimitiveID(_id, own); });
    _runtime = nullptr;
    _id = nKVRTL100::noRuntimePrimitiveID;
}

}
