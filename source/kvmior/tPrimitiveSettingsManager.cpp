/*
 * Stands between a route and a runtime that is put together by hand. IDs are taken from the
 * runtime at once, whereas records are only noted in the change list and wait there until it is
 * applied. Both are held by reference and have to outlive this object.
 */
#include "kvmior/tPrimitiveSettingsManager.h"

#include "kvkiwano/hosts.h"

namespace nKVMRX100
{

using nKVRTL100::iPrimitiveSettings;
using nKVRTL100::tEnvironmentID;

void* tPrimitiveSettingsManager::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iDescriptivePrimitiveSettingsManager>(this, key);
}

uint32_t tPrimitiveSettingsManager::isRemoteHost(tStatus2& status)
{
    // The constructor has no status, so a failed copy of the name is first noticed here. The
    // answer is then 0, as for this computer, and only the status tells the two apart.
    return checkAllocation(_hostName, status) && !nKVKIWANO_1_0::isLoopbackHostWide(_hostName, status);
}

void tPrimitiveSettingsManager::getHostName(tCaseInsensitiveWString& out, tStatus2& status)
{
    if (status.isError()) return;
    out = _hostName;
    // The copy can run out of memory, and the assignment itself has no status to say so.
    checkAllocation(out, status);
}

uint32_t tPrimitiveSettingsManager::allocateRuntimePrimitiveID(tStatus2& status)
{
    // The blocks of tPrivateRuntime draw their IDs from the same runtime, so routes and blocks
    // share one set of numbers.
    return _runtime.allocateRuntimePrimitiveID(status);
}

void tPrimitiveSettingsManager::freeRuntimePrimitiveID(uint32_t id, tStatus2& status)
{
    _runtime.freeRuntimePrimitiveID(id, status);
}

void tPrimitiveSettingsManager::addPrimitiveSettings(const iPrimitiveSettings& record,
                                                     std::string_view supervisorClassName,
                                                     const tEnvironmentID& environment, tStatus2& status)
{
    _changeList.addPrimitiveSettings(record, supervisorClassName, environment, status);
}

void tPrimitiveSettingsManager::updatePrimitiveSettings(const iPrimitiveSettings& record,
                                                        const tEnvironmentID& environment, uint32_t mode,
                                                        tStatus2& status)
{
    _changeList.updatePrimitiveSettings(record, environment, mode, status);
}

void tPrimitiveSettingsManager::removePrimitiveSettings(uint32_t id, const tEnvironmentID& environment,
                                                        tStatus2& status)
{
    // Only the removal is noted. The ID stays allocated until freeRuntimePrimitiveID is called for
    // it.
    _changeList.removePrimitiveSettings(id, environment, status);
}

void tPrimitiveSettingsManager::getDescriptionText(tCaseInsensitiveWString& out, tStatus2& status)
{
    if (status.isError()) return;
    // This belongs to the code from getDescriptionCode, and the two have to change together.
    out.assign(u"Calibration");
    checkAllocation(out, status);
}

}
