#include "kvmior/talsa/orlen/moduleDetection.h"

#include "kvdvcu/tStorageSession.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/tTimerTimeout.h"
#include "kvkiwano/textConversions.h"
#include "kvrtk/driverParameters.h"

using nKVRSC100::tStorageReader;
using nKVRSC100::tStorageSession;

namespace nKVMRX100
{

tModuleDetectionWatch::tModuleDetectionWatch(tNarrowView host, const tGUID& chassis, tStatus2& status)
    : _chassis(chassis)
{
    convertMultiByteToWide(host, _host, status);
}

tVector<tGUID> tModuleDetectionWatch::_listModules(tWhich which, tStatus2& status) const
{
    tVector<tGUID> modules = tStorageReader(_host, status).getChildren(_chassis, status);
    if (which == all) return modules;

    const auto configuration = readStoreOf(_host, status);
    tVector<tGUID> chosen;
    for (const tGUID& module : modules)
    {
        if (status.isError()) break;
        nKVDVC100::IcfsObjectEZPtr entry;
        const int32_t result = configuration->getStorage().getObject(module, entry);
        // The module was removed since it was listed.
        if (result == storeResult::objectNotFound) continue;
        report(status, storeStatusCode(result));
        if (getDVHAttributeU32(entry, storeProperty::modulePresent, status) == 0) continue;
        if (which == present || getDVHAttributeU32(entry, storeProperty::moduleDetectedAgain, status) != 0)
            chosen.append(module);
    }
    checkAllocation(chosen, status);
    return chosen;
}

size_t tModuleDetectionWatch::clearMarks(tWhich which, tStatus2& status) const
{
    const tVector<tGUID> modules = _listModules(which, status);
    tStorageSession store(_host, status);
    for (const tGUID& module : modules) store.setAttributeU32(module, storeProperty::moduleDetectedAgain, 0, status);
    store.save(status);
    return modules.size();
}

void tModuleDetectionWatch::waitFor(size_t modules, tStatus2& status) const
{
    using namespace nKVRTK100;
    const nKVKIWANO_1_0::tTimerTimeout deadline(
        getGlobalDriverParameter(driverParameters::cartridgeDetectionAfterReconnectionTimeout, tRead::fresh, status),
        status);
    while (!status.isError() && deadline.getRemaining(timerUnit::milliseconds, status) > 0)
    {
        if (_listModules(detectedAgain, status).size() >= modules || status.isError()) return;
        clockInUse().sleep(std::chrono::milliseconds(defaultMilliseconds::moduleDetectionStep));
    }
}

}
