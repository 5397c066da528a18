// Whenever the framework's update service takes up sync modules, their drivers are told their stored connections again.
// No failure reaches the service, and that of one module doesn't concern the next.
#include "kvdvcu/iOvraClientUpdateResourceProvider.h"
#include "kvkiwano/configurationStore.h"
#include "kvmior/talsa/module/tKMODSyncConnectionHelper.h"
#include "kvobxu/tClass.h"

using namespace nKVDVC100;

namespace nKVMRX100
{
namespace
{

void sendConnectionsOf(const IcfsObjectEZPtr& module, const tDeviceConfiguration& devices, tStatus2& status)
{
    tGUID guid;
    report(status, storeStatusCode(module.getGUID(guid)));
    IcfsObjectEZPtr capability;
    // A device that isn't present or has no sync capability is passed over. The negative code
    // isn't put into the status, because lacking the capability is no failure.
    if (!devices.getDevicePresentState(guid, status) || module.getCapabilityByCLSID(syncCapability, capability) < 0)
        return;
    tVector<tCaseInsensitiveWString> entries;
    report(status, storeStatusCode(capability.getPropertyStringList(storeProperty::syncConnectionEntries, entries)));

    tKMODSyncConnectionHelper helper(guid, {}, status);
    // The peers are looked up in the same configuration that the module came with, so no second
    // storage session is opened here.
    helper.addEntries(
        entries, [&](tWideView peer) { return devices.getDeviceGuidByDeviceIdentifier(peer, status); }, status);
    helper.sendConnections(status);
}

// All modules are in the store of the first.
template <class Item, class ModuleOf> void sendConnectionsOfAll(std::span<const Item> items, ModuleOf moduleOf)
{
    // front() below needs at least one item.
    if (items.empty()) return;
    tStatus2 status;
    IcfsStorage storage;
    // moduleOf is std::identity when the items are the modules themselves, and &tChange::device
    // when they are changes. std::invoke accepts both, so one template serves both callbacks.
    report(status, storeStatusCode(std::invoke(moduleOf, items.front()).getStorage(storage)));
    // Opened once for all items and kept until the loop is done, because the device configuration
    // that the modules use belongs to it. The status is local, so a failure to open it ends here
    // and the caller doesn't see it.
    const tDVHConfigurationScope configuration(tDVHConfiguration::initialize2(storage, status),
                                               tDVHConfigurationScope::revertAndFinalize, status);
    if (!configuration) return;
    for (const Item& item : items)
        withDroppedStatus([&](tStatus2& own) {
            sendConnectionsOf(std::invoke(moduleOf, item), configuration->getDeviceConfiguration(), own);
        });
}

class tKMODSyncOvraClientUpdateResourceProvider final : public nKVRSC100::iOvraClientUpdateResourceProvider
{
public:
    static inline tClassKey<tKMODSyncOvraClientUpdateResourceProvider> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iOvraClientUpdateResourceProvider>(this, key);
    }

    void registerResources(tDevices modules, tStatus2& status) override
    {
        // The service's status only decides whether anything is sent. It isn't passed on, so what
        // goes wrong while sending can't change it.
        if (!status.isError()) sendConnectionsOfAll(modules, std::identity());
    }
    // There is nothing to release, because nothing was registered anywhere.
    void releaseResources(tDevices, tStatus2&) override {}
    void acquireResources(std::span<const tChange> changes, tStatus2& status) override
    {
        if (!status.isError()) sendConnectionsOfAll(changes, &tChange::device);
    }
};

const tRegistration<tKMODSyncOvraClientUpdateResourceProvider> registration{
    "nKVMRX100::tKMODSyncOvraClientUpdateResourceProvider"};

}
}
