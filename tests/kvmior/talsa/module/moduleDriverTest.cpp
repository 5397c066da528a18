/*
 * Runs module drivers against simulated hardware and checks what they report, store, connect and
 * offer to a client. A test prepares the simulated module, its EEPROM or the store, then calls
 * start() or ask() on its bench, and reads the outcome from the status, the devices or the log of
 * requests. The order matters, because the driver acts on what it finds at that moment. takeCode()
 * also empties the status, so that the next step is judged by itself.
 */
#include "kvaqxfu/calibrationInterfaces.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvaqxfu/iTEDSCommunicator.h"
#include "kvmior/talsa/module/tKMODSyncConnectionHelper.h"
#include "kvmior/talsa/module/tStartedModule.h"
#include "moduleMemories.h"
#include "sim/storeEntries.h"

using namespace nSimulation;
using nKVTDM100::iDeviceTempSensor;
using nKVTDM100::iTEDSCommunicator;

namespace
{

// Goes by the parent's guid, so the accessories of other modules in the bench are left out.
// Comparing the result with a one-element vector therefore also shows that no second accessory was
// added.
std::vector<uint32_t> accessoriesOf(tStartedModule& bench)
{
    std::vector<uint32_t> products;
    for (const tDevice& device : bench.devices())
        if (device.parent == bench.module.guid) products.push_back(device.productID);
    return products;
}

std::string aModuleWithTEDS()
{
    const auto products = nKVMRX100::productDescriptors();
    // The member pointer serves as the predicate: it yields tedsCaps, which counts as true when it
    // is not null. The result is dereferenced unchecked, so the catalogue has to hold such a
    // product.
    return std::ranges::find_if(products, &nKVMRX100::tProductDescriptor::tedsCaps)->productName.c_str();
}

std::vector<double> temperaturesOf(tStartedModule& bench)
{
    tVector<double> degrees;
    // A module without a sensor gives an empty vector and leaves the status as it was.
    if (auto* sensor = bench.ask<iDeviceTempSensor>()) sensor->readTemperatures(degrees, bench.status);
    return {degrees.begin(), degrees.end()};
}

}

TEST(ModuleDriver, everyModuleStartsAndResetsAndItsConstantsReachTheStore)
{
    for (const auto& product : nKVMRX100::productDescriptors())
        for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
        {
            if (!product.moduleCaps || product.unsupported) continue;
            SCOPED_TRACE(product.productName.c_str() + std::string(" in ") + chassis);
            tStartedModule bench{chassis, "", product.productName.c_str()};
            // The copy is taken before the start, to show afterwards that neither the start nor
            // the reset wrote to the EEPROM.
            const tBytes image = bench.eeprom;
            // With the stored image emptied, whatever is found there at the end was put there by
            // the driver. For a product without calibrationCaps it has to stay empty.
            storedImage(bench.module).clear();
            if (bench.start()) bench.client->reset(bench.status);
            EXPECT_EQ(bench.takeCode(), 0);
            EXPECT_EQ(bench.eeprom, image);
            EXPECT_EQ(storedImage(bench.module), product.calibrationCaps ? image : tBytes());
        }
}

TEST(ModuleDriver, knowsAModuleByItsVariantOrItsModelAndConnectsItsAccessory)
{
    const struct
    {
        uint16_t moduleID;
        uint8_t model;
        int32_t code;
        uint32_t accessory;
    } cases[] = {
        {0x70A4, 142, 0, 0x70A4}, {0x71A1, 9, 0, 0x71A1}, {0x1234, 142, 0, 0x70A4}, {0x1234, 9, -200020, 0x70A4}};
    // The module ID decides when it is known: 0x71A1 is accepted although its model is 9. An
    // unknown ID, 0x1234, falls back on the model, so 142 still leads to 0x70A4. When neither is
    // known the start reports -200020, but the accessory is connected all the same and a task can
    // read.
    for (const auto& each : cases)
    {
        tStartedModule bench{"kMOD-Q142"};
        bench.eeprom = newEEPROMImage(*productOf(bench.module), each.moduleID);
        // The model is byte 11 of the image, so it is written after the image has been made for
        // the ID.
        bench.eeprom[11] = each.model;
        bench.start();
        EXPECT_EQ(bench.takeCode(), each.code);
        EXPECT_EQ(accessoriesOf(bench), std::vector{each.accessory});
        EXPECT_EQ(tTestTask(u"mod1/ai0").read(1).size(), 1u);
    }
}

TEST(ModuleDriver, leavesTheUsersAccessoryAndMissesOneThatTheStoreDoesNotKnow)
{
    tStartedModule bench{"kMOD-Q142"};
    bench.module.states.get<tSupportedAccessories>().classIDs = {0x71A1};
    bench.start();
    EXPECT_EQ(bench.takeCode(), -50150);
    // The store still lacks the module's own accessory, yet this start succeeds: an accessory that
    // is already connected is kept, and no other one is added.
    addAccessory(bench, bench.module, 0x71B3);
    bench.start();
    EXPECT_EQ(bench.takeCode(), 0);
    EXPECT_EQ(accessoriesOf(bench), std::vector{0x71B3u});
}

TEST(ModuleDriver, aSimulatedModuleIsOnlyToldToReset)
{
    for (const char* product : {"kMOD-Q190", "kMOD-Q203", "KTS-Q241"})
    {
        tStartedModule bench{product};
        bench.module.saysItIsSimulated = true;
        if (bench.start()) bench.client->reset(bench.status);
        EXPECT_EQ(bench.takeCode(), 0);
        // These five are the device operations of the start and the reset together. The count of
        // runtime steps below shows that no task ran, not even for KTS-Q241, whose reset takes
        // such steps when the module is not simulated.
        EXPECT_EQ(bench.codes(tRequest::deviceOperation), (std::vector<uint32_t>{19, 11, 19, 11, 1}));
        EXPECT_EQ(bench.count(tRequest::runtimeStep), 0u);
    }
}

TEST(ModuleDriver, offersWhatTheProductHas)
{
    tStartedModule digital{"kMOD-Q203"};
    EXPECT_EQ(digital.ask<nKVCLB100::iCalibrationManagerBroker>(), nullptr);
    EXPECT_EQ(digital.ask<nKVCLB100::iCalibrationTemperature>(), nullptr);
    EXPECT_EQ(digital.ask<nKVCLB110::iCalibrationStorage>(), nullptr);
    EXPECT_EQ(digital.ask<iTEDSCommunicator>(), nullptr);
    EXPECT_EQ(digital.ask<iDeviceTempSensor>(), nullptr);
    auto* adapter = digital.ask<nKVRTL100::iDriverClientCompatibilityAdapter>();
    // Drops the operations of the start, so that just the two halves of the reset, 2 and 3, are
    // compared.
    digital.clearLog();
    adapter->beginReset(digital.status);
    adapter->endReset(digital.status);
    EXPECT_EQ(digital.codes(tRequest::deviceOperation), (std::vector<uint32_t>{2, 3}));

    tStartedModule analog{"kMOD-Q142"};
    const auto* temperature = analog.ask<nKVCLB100::iCalibrationTemperature>();
    EXPECT_NE(temperature, nullptr);
    // Asking again gives the same object, not a second one.
    EXPECT_EQ(analog.ask<nKVCLB100::iCalibrationTemperature>(), temperature);
    // No manager was created before this, and destroying is accepted without an error.
    analog.ask<nKVCLB100::iCalibrationManagerBroker>()->destroyCalibrationManager(analog.status);
    EXPECT_EQ(analog.takeCode(), 0);
}

TEST(ModuleDriver, thoseCreatedByNameAloneRefuseToWork)
{
    // One status for each object: with a shared one, the first refusal would hide whether the
    // other two refuse as well.
    tStatus2 resetting, asking, measuring;
    newInstanceOf<nKVRTL120::iDriverClient>("nKVMRX100::tKMODCartridgeDriverClient", resetting)->reset(resetting);
    newInstanceOf<iTEDSCommunicator>("nKVMRX100::tKMODCartridgeTEDSRuntimeManager", asking)->queryWord415(0, asking);
    tVector<double> degrees;
    newInstanceOf<iDeviceTempSensor>("nKVMIOR::tKMODCartridgeDeviceTempSensorAccessor", measuring)
        ->readTemperatures(degrees, measuring);
    for (const tStatus2* status : {&resetting, &asking, &measuring}) EXPECT_EQ(status->code(), -50004);
}

TEST(ModuleDriver, tellsTheSyncConnectionsOfTheStore)
{
    tStartedModule bench{"kMOD-Q142", "kMOD-Q142"};
    nKVMRX100::sendStoredSyncConnections(bench.module.guid, {}, bench.status);
    // With no list in the store, nothing at all is sent to the module.
    EXPECT_EQ(bench.count(tRequest::deviceOperation), 0u);

    bench.module.states.get<tTextLists>().lists[12296] = {u"none", u"mod2/port3"};
    nKVMRX100::sendStoredSyncConnections(bench.module.guid, {}, bench.status);
    tBytes expected = bytesOf(2u, uint64_t{0}, uint64_t{0});
    std::ranges::copy(bench.device("mod2").guid.bytes, std::back_inserter(expected));
    std::ranges::copy(bytesOf(2u, 0u, 1u, 2u, 0u, 3u, 0xFFFFFFFFu), std::back_inserter(expected));
    // Fills the rest with zeros up to 176 bytes, so that the comparison covers the unused part of
    // both 88-byte pieces too.
    expected.resize(2 * 88);
    EXPECT_EQ(bench.module.syncConnections, expected);
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(ModuleTemperature, comesThroughATaskOrPastOneThatHasTheModule)
{
    tStartedModule bench{"KTS-Q241"};
    // The word counts sixteenths of a degree: 0x0190 is 400, and 400 / 16 = 25. Below zero it is a
    // 12-bit two's complement, so 0x0FF0 further down is 4080 - 4096 = -16, which gives -1.
    bench.module.temperatureWords = {0x0190};
    EXPECT_EQ(temperaturesOf(bench), std::vector{25.0});
    EXPECT_EQ(std::ranges::count(bench.codes(tRequest::deviceOperation), 77u), 0);

    tVector<nKVTDM100::tTempSensor> sensors;
    bench.ask<iDeviceTempSensor>()->getSensors(sensors, bench.status);
    EXPECT_TRUE(sensors.size() == 1 && sensors[0].index == 1);

    // A positive code is a warning: it reaches the status, but the temperature is still returned.
    bench.refuse(tRequest::runtimeStep, 1, 200);
    EXPECT_EQ(temperaturesOf(bench), std::vector{25.0});
    EXPECT_EQ(bench.takeCode(), 200);

    tTestTask other(u"mod1/power");
    // From here on the driver's own task cannot have the module, and the temperature comes by
    // device operation 77, which the first reading did without.
    other.reserve();
    bench.module.temperatureWords = {0x0FF0};
    EXPECT_EQ(temperaturesOf(bench), std::vector{-1.0});
    EXPECT_EQ(bench.takeCode(), 0);
    // With both ways closed there is no temperature, and the code is -50103, the same as for a
    // TEDS query while a task holds its module.
    bench.answer("mod1", 77, {}, scriptedRefusal);
    EXPECT_EQ(temperaturesOf(bench), std::vector<double>());
    EXPECT_EQ(bench.takeCode(), -50103);
}

TEST(ModuleTemperature, aLackOfMemoryIsReported)
{
    tStartedModule bench{"KTS-Q241"};
    // Done once beforehand, so that the allocations refused below are those of the reading and not
    // those of creating the sensor.
    bench.ask<iDeviceTempSensor>();
    expectEveryRefusedAllocationReported([&] {
        temperaturesOf(bench);
        EXPECT_EQ(bench.leftovers(), std::vector<std::string>());
        return bench.takeCode();
    });
}

TEST(ModuleTEDS, bytesAreWrittenAndReadBackWhileTheModulesBlocksAreUp)
{
    tStartedModule bench{aModuleWithTEDS()};
    tStatus2& status = bench.status;
    tTEDSChip& chip = bench.module.states.get<tSensorsWithTEDS>().chips[1];
    chip.serialNumber = {8, 7, 6, 5, 4, 3, 2, 1};
    chip.statusWord = 0x01020304;
    iTEDSCommunicator& teds = *bench.ask<iTEDSCommunicator>();

    const std::array<uint8_t, 8> written = {1, 2, 3, 4, 5, 6, 7, 8};
    teds.writeBytes(1, 10, 3, written.data(), status);
    // The chip's block encloses everything: TEDS:1 comes first and TEDS:4 last. In between, the
    // module's blocks go up in one batch, the bytes are written by 411, and a second batch takes
    // the blocks down in reverse order.
    EXPECT_EQ(bench.takeOperations(), "TEDS:1 Batch:490 SPI:1 Misc:1 Processor:1 Batch:491 TEDS:411 "
                                      "Batch:490 Processor:4 Misc:4 SPI:4 Batch:491 TEDS:4");
    std::array<uint8_t, 8> read{};
    // The arguments are not in the order of writeBytes(): here the size, 5, precedes the offset,
    // 9, while the writing gave offset 10 and size 3. Bytes 9 and 13 lie on either side of the
    // three that were written and still hold 0xFF.
    teds.readBytes(1, 5, 9, read.data(), status);
    EXPECT_EQ(read, (std::array<uint8_t, 8>{0xFF, 1, 2, 3, 0xFF}));
    teds.sendBytes414(1, written, status);
    teds.queryBytes413(1, read, status);
    EXPECT_EQ(read, written);
    teds.queryBytes412(1, read, status);
    EXPECT_EQ(read, chip.serialNumber);
    EXPECT_EQ(teds.queryWord415(1, status), 0x01020304u);
    EXPECT_EQ(bench.takeCode(), 0);

    // Channel 0 has no chip. The buffer has to keep the serial number from the query before.
    teds.readBytes(0, 8, 0, read.data(), status);
    EXPECT_EQ(bench.takeCode(), statuses::deviceNotFound);
    EXPECT_EQ(read, chip.serialNumber);
    teds.writeBytes(1, 0, 0xFFFFFFF8, written.data(), status);
    EXPECT_EQ(bench.takeCode(), -50175);
    tTestTask task(u"mod1/ai0");
    task.clock(10e3).reserve();
    teds.queryWord415(1, status);
    EXPECT_EQ(bench.takeCode(), -50103);
}

TEST(ModuleTEDS, anyRefusalIsReported)
{
    tStartedModule bench{aModuleWithTEDS()};
    // Naming the entry puts a chip with default contents on channel 0; without one the query would
    // end in deviceNotFound, whatever was refused.
    bench.module.states.get<tSensorsWithTEDS>().chips[0];
    bench.expectAnyRefusalReported([&] {
        // The interface is asked for inside the flow, so its creation can be refused too and then
        // gives null.
        if (auto* teds = bench.ask<iTEDSCommunicator>()) teds->queryWord415(0, bench.status);
    });
}
