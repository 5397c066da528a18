#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"
#include "kvdvcu/tStorageSession.h"
#include "kvkiwano/configurationStore.h"
#include "sim/terminalLines.h"

#include <latch>
#include <thread>

namespace
{

using namespace nKVDVC100;
using namespace nSimulation;
using namespace std::chrono_literals;
using nKVMRX100::tDVHConfigurationScope;

struct ConfigurationStore : testing::Test
{
    tGUID add(const char* name, tDeviceKind kind, tGUID parent = {}, uint32_t position = 0, const char* host = "")
    {
        return simulation
            .addDevice({.name = name,
                        .kind = kind,
                        .productID = ++lastID,
                        .host = host,
                        .parent = parent,
                        .position = position})
            .guid;
    }

    static tDVHConfigurationScope open(tWideView host, tStatus2& status)
    {
        return {tDVHConfiguration::initialize(host, 0, status), tDVHConfigurationScope::finalizeOnly, status};
    }

    tTestSimulation simulation;
    uint32_t lastID = 0;
    const tGUID rack = add("Rack", tDeviceKind::chassis);
    const tGUID module = add("a module with a long name", tDeviceKind::module, rack, 2);
    const tGUID block = add("block", tDeviceKind::accessory, module, 1);
    const tGUID junction = add("junction", tDeviceKind::accessory, block);
    const tGUID farRack = add("far rack", tDeviceKind::chassis, {}, 0, "far");
    tStatus2 status;
};

TEST_F(ConfigurationStore, knowsOnlyTheDevicesOfItsHost)
{
    const auto local = open({}, status), far = open(u"FAR", status);
    const tDeviceConfiguration& devices = local->getDeviceConfiguration();
    EXPECT_EQ(devices.getDevices(status), (tVector<tGUID>{rack, module}));
    EXPECT_EQ(far->getDeviceConfiguration().getDevices(status), tVector<tGUID>{farRack});
    EXPECT_EQ(devices.getDeviceGuidByDeviceIdentifier(u"rACK", status), rack);
    EXPECT_TRUE(devices.getDeviceIdentifier(rack, status).units() == u"Rack");
    EXPECT_EQ(devices.getProductNumber(module, status), 2u);
    EXPECT_EQ(status.code(), 0);

    tStatus2 byGUID, byName, byHost;
    EXPECT_EQ(devices.getProductNumber(farRack, byGUID), 0u);
    EXPECT_TRUE(devices.getDeviceGuidByDeviceIdentifier(u"far rack", byName).isNull());
    EXPECT_FALSE(open(u"nowhere", byHost));
    EXPECT_EQ(byGUID.code(), statuses::deviceNotFound);
    EXPECT_EQ(byName.code(), statuses::deviceNotFound);
    EXPECT_EQ(byHost.code(), statuses::storeReadFailed);
}

TEST_F(ConfigurationStore, tellsWhatSitsWhere)
{
    const auto configuration = open({}, status);
    const tKMODConfiguration& slots = configuration->getKMODConfiguration();
    EXPECT_EQ(slots.getKMODChassisGUIDFromKMODModule(module, status), rack);
    EXPECT_EQ(slots.getKMODModuleSlot(rack, module, status), 2u);
    EXPECT_EQ(slots.getKMODModuleSlot(farRack, module, status), specialValue::none);
    EXPECT_EQ(slots.getKMODModuleGUID(rack, 2, status), module);
    for (const uint32_t slot : {1u, 2u})
    {
        IcfsObjectEZPtr object;
        EXPECT_EQ(configuration->getStorage().getObject(slots.getKMODModuleGUID(rack, slot, status), object), 0);
        EXPECT_EQ(object.isOfClass(moduleClass), slot == 2);
    }

    const tDeviceConfiguration& devices = configuration->getDeviceConfiguration();
    tVector<tGUID> accessories, junctions;
    devices.getConnectedAccessoriesForDevice(module, accessories, junctions, status);
    EXPECT_EQ(accessories, tVector<tGUID>{block});
    EXPECT_EQ(junctions, tVector<tGUID>{junction});
    std::pair<tGUID, tGUID> found;
    devices.getConnectedAccessoryForDeviceConnector(module, 1, found.first, found.second, status);
    EXPECT_EQ(found, std::pair(block, junction));
    devices.getConnectedAccessoryForDeviceConnector(module, 0, found.first, found.second, status);
    EXPECT_EQ(found, std::pair(tGUID(), tGUID()));

    simulation.vanish("Rack");
    EXPECT_FALSE(devices.getDevicePresentState(rack, status));
    EXPECT_TRUE(devices.getDevicePresentState(module, status));
    EXPECT_EQ(status.code(), 0);

    slots.getKMODChassisGUIDFromKMODModule(block, status);
    EXPECT_EQ(status.code(), statuses::deviceNotFound);
}

TEST_F(ConfigurationStore, countsAHandleUntilItsLastCopyIsGone)
{
    IcfsObjectEZPtr object;
    open({}, status)->getStorage().getObject(module, object);
    IcfsObjectEZPtr copy = object;
    object = {};
    EXPECT_EQ(simulation.leftovers().size(), 1u);
    copy = {};
    EXPECT_EQ(simulation.leftovers().size(), 0u);
}

TEST_F(ConfigurationStore, reportsEveryRefusedLookUpAndAllocation)
{
    // As an expert does it: from the handle of its device to the name.
    const auto nameOfModule = [&] {
        tStatus2 status;
        IcfsObjectEZPtr object;
        IcfsStorage storage;
        tGUID guid;
        if (const auto first = open({}, status)) report(status, first->getStorage().getObject(module, object));
        report(status, object.getGUID(guid));
        report(status, object.getStorage(storage));
        if (const tDVHConfigurationScope second(tDVHConfiguration::initialize2(storage, status),
                                                tDVHConfigurationScope::revertAndFinalize, status);
            second)
        {
            const tCaseInsensitiveWString name = second->getDeviceConfiguration().getDeviceIdentifier(guid, status);
            EXPECT_TRUE(name.units() == (status.isError() ? u"" : u"a module with a long name"));
        }
        return status.code();
    };
    simulation.expectEveryRefusalReported(tRequest::storeLookUp, nameOfModule);
    expectEveryRefusedAllocationReported(nameOfModule);
}

TEST_F(ConfigurationStore, aThreadCanReadItWhileOthersWriteItWithoutAPause)
{
    std::atomic<bool> isRead = false;
    std::latch begun(3);
    const auto write = [&] {
        for (bool isFirst = true; !isRead; isFirst = false)
        {
            tStatus2 own;
            const nKVRSC100::tStorageSession store({}, own);
            if (isFirst) begun.count_down();
            std::this_thread::sleep_for(1ms);
        }
    };
    const std::jthread writers[] = {std::jthread(write), std::jthread(write), std::jthread(write)};
    begun.wait();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 4; ++i) const nKVRSC100::tStorageReader store({}, status);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 2s);
    isRead = true;
}

TEST_F(ConfigurationStore, numbersTerminalsByNameAndKnowsTheirGroups)
{
    tDevice& device = *simulation.findDevice(rack);
    device.terminalGroups["Filterable"] = {"PFI1", "PFI2"};
    const uint32_t first = terminalLine(device, "PFI0"), second = terminalLine(device, "pfi1");

    EXPECT_NE(first, second);
    EXPECT_EQ(terminalLine(device, "Pfi0"), first);
    EXPECT_TRUE(isTerminalInGroup(device, second, "filterable"));
    EXPECT_FALSE(isTerminalInGroup(device, first, "Filterable"));
    EXPECT_FALSE(isTerminalInGroup(device, second, "Other"));
}

}
