// When the driver starts, a network chassis gets back the reservation and the connection that the store says it had.
// The start doesn't fail over a chassis that is switched off, or that another host has taken meanwhile.
#include "kvkiwano/frameworkSettings.h"
#include "kvkiwano/queryDeviceTree.h"
#include "kvmior/askDevice.h"
#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"
#include "kvmior/talsa/orlen/chassisReservation.h"
#include "kvmior/talsa/vexon/tKMODChassisDriverInitializer.h"
#include "numbers/values.h"

using nKVRSC100::tStorageReader;
using nKVRSC100::tStorageSession;
using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{
namespace
{

class tOrlenDriverInitializer final : public tKMODChassisDriverInitializer
{
public:
    static inline tClassKey<tOrlenDriverInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tKMODChassisDriverInitializer>(this, key); }

    void initialize(tDriverProxy&, tStatus2&) override;
};

const tRegistration<tOrlenDriverInitializer> registration{"nKVMRX100::tOrlenDriverInitializer"};

// The chassis's node of the device tree gets the value that the store has kept for it.
void bindToDeviceTree(const tGUID& chassis, tStatus2& status)
{
    constexpr uint32_t valueOfTheStore = 3;
    iDeviceTreeNode* node = nKVKIWANO_1_0::queryDeviceTree(chassis, status);
    if (!node) report(status, statuses::systemEntryNotFound);
    const uint32_t value =
        tStorageReader({}, status).getAttributeU32(chassis, storeProperty::deviceTreeNodeValue, status);
    if (status.isError()) return;
    int32_t code = 0;
    node->setNodeValue(valueOfTheStore, value, code);
    report(status, code);
}

// The connection ends with the operation that begins a reset.
void disconnect(tDriverProxy& chassis, tStatus2& status)
{
    withOwnStatus(status, [&](tStatus2& own) { tellDevice(chassis, controls::device::suspendDevice, own); });
}

// A simulated chassis has no address, so it is told zeros.
void connectSimulated(tDriverProxy& chassis, tStatus2& status)
{
    sendWithAddress(chassis, controls::device::resumeDevice, {}, status);
    if (!askUsesDetectionThread(chassis, status)) disconnect(chassis, status);
}

// Reserves and connects the chassis. Its operations tell nobody of a failure: the flag in the store says how they
// ended.
struct tReservationKeeper
{
    void reserve(tStatus2& status) const
    {
        requestReservation(guid, 0, connectionTimeout, product, networkKind, status);
    }

    // Somebody may have asked to reserve or release the chassis while its driver didn't run. That is tried only once.
    void carryOutRequest(int32_t request)
    {
        using namespace values::reservationRequest;
        if (request != values::reservationRequest::reserve && request != release) return;
        tStatus2 outcome;
        if (request == release)
            nKVCNR100::tChassisReserver::unreserveChassis(guid, nKVKIWANO_1_0::getNetworkConfigTimeout(), networkKind,
                                                          outcome);
        else
            reserve(outcome);
        withOwnStatus(
            outcome, [&](tStatus2& own) { store.setAttributeU32(guid, storeProperty::reservationRequest, none, own); });
        store.setAttributeU32(guid, storeProperty::reservationFlag, request != release, outcome);
        withDroppedStatus([&](tStatus2& own) { store.save(own); });
    }

    // Only a chassis that is both reserved and connected keeps its flag.
    void reconnect()
    {
        tStatus2 outcome;
        reserve(outcome);
        const tSockAddrStorage address = getPreferredChassisAddress(guid, networkKind, 0, outcome);
        sendWithAddress(chassis, controls::device::resumeDevice, address, outcome);
        if (askUsesDetectionThread(chassis, outcome))
        {
            tKMODCartridgeDetectionThreadBroker::instance().endRuntimeChangeForChassis(guid, outcome);
            if (!outcome.isError()) return;
            disconnect(chassis, outcome);
        }
        withDroppedStatus([&](tStatus2& own) { saveReservationFlag(store, guid, false, own); });
    }

    tDriverProxy& chassis;
    const tProductDescriptor& product;
    tStorageSession& store;
    const uint32_t connectionTimeout;
    const tGUID guid = chassis.getDeviceGUID();
    const uint32_t networkKind = networkKindOf(product, 1);
};

void tOrlenDriverInitializer::initialize(tDriverProxy& chassis, tStatus2& status)
{
    if (status.isError()) return;
    const tGUID& guid = chassis.getDeviceGUID();
    const uint32_t connectionTimeout = readConnectionTimeout(status);
    bindToDeviceTree(guid, status);
    const bool isSimulated = askIsSimulated(chassis, status);
    const tProductDescriptor* product = askProduct(chassis, status);
    if (!product) return;
    tellDevice(chassis, controls::device::initializeDevice, status);
    if (isSimulated) return connectSimulated(chassis, status);

    tKMODCartridgeDetectionThreadBroker::instance().attachDetectionThread(guid, status);
    if (!isProductEnabled(*product, status)) return;
    tStorageSession store({}, status);
    tReservationKeeper keeper{chassis, *product, store, connectionTimeout};
    keeper.carryOutRequest(
        static_cast<int32_t>(store.getAttributeU32(guid, storeProperty::reservationRequest, status)));
    if (store.getAttributeU32(guid, storeProperty::reservationFlag, status) != 0) keeper.reconnect();
}

}
}
