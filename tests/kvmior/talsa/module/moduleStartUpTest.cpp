/*
 * Checks the state in which a module is left by a start or a reset: outputs at zero volts or
 * amperes, lines released, a power supply reset. Tests first spoil that state, for example by
 * putting code 1234 on an output, so that a zero afterwards can come from nothing but the driver.
 * The outputs manager is driven in the order configure(), readCalibrationData(), startRuntime(),
 * updateOutputs(), stopRuntime(), either by the driver or directly by a test. The logs of
 * operations pin the order in which the hardware's blocks go up and down, and the last tests
 * refuse requests in turn to see that errors are reported.
 */
#include "analogOutputs.h"
#include "digitalLines.h"
#include "fixtures/tScratchRegistry.h"
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"
#include "kvmior/talsa/module/tStartedModule.h"
#include "kvmiorlp/moduleCaps.h"
#include "moduleMemories.h"
#include "numbers/controls.h"

using namespace nSimulation;
using nKVMRX100::tKMODCartridgeBaseAORuntimeManager;

namespace
{

// Into the EEPROM itself: the converter is so many codes too high, and has its nominal gain.
void calibrateOffset(tStartedModule& bench, uint32_t channel, double codes)
{
    const auto& product = *productOf(bench.module);
    tAnalogOutput& output = analogOutputOf(bench.module, channel);
    // The simulated converter gets the actual error, and the constants below describe the same
    // error to the driver; with just one of the two, the output would miss zero.
    output.errors.offset = codes;
    const auto& format = *product.calibrationCaps->outputFormat;
    // The offset is stored as a whole number of units of ten to the format's exponent: codes times
    // weight gives the value, the division gives the units, and the cast cuts off the fraction.
    storeConstants(bench.module, channel,
                   static_cast<int32_t>(codes * output.weight() / std::pow(10, format.offsetExponent)),
                   static_cast<uint32_t>(output.weight() / std::pow(10, format.gainExponent)));
    // The EEPROM gets the same bytes as the stored image, because a start and a reset take the
    // constants from there.
    bench.eeprom = storedImage(bench.module);
}

}

TEST(ModuleStartUp, outputsStandAtZeroAfterTheStartAndAfterAReset)
{
    const struct
    {
        std::vector<std::string> products;
        double offset;
        int32_t code;
    } cases[] = {{{"kMOD-Q190"}, 20.3, -20},
                 {{"kFPX-Q108", "", "kMOD-Q189"}, -19.7, 20},
                 {{"kMOD-Q135", "", "", "", "", "", "", "", "", "kMOD-Q191"}, 5, -5},
                 {{"kMOD-Q192"}, -20, 20},
                 {{"kMOD-Q192"}, 20, 0}};
    // The driver has to write the opposite of the offset, rounded: 20.3 too high needs -20, and
    // -19.7 needs 20. The last row would need -20 as well, but kMOD-Q192 puts out current and has
    // no codes below zero, so it ends at 0.
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.products.back());
        tStartedModule bench(each.products);
        calibrateOffset(bench, 2, each.offset);
        for (const bool isReset : {false, true})
        {
            for (uint32_t channel = 0; channel < 4; ++channel) analogOutputOf(bench.module, channel).put(1234);
            const tTime before = now();
            // The cast gives both branches the type void, which the conditional operator requires
            // when one of them is void.
            isReset ? bench.client->reset(bench.status) : static_cast<void>(bench.start());
            ASSERT_EQ(bench.takeCode(), 0);
            // Simulated time: bringing the outputs to zero takes at least 10 ms.
            EXPECT_GE(now() - before, std::chrono::milliseconds(10));
            // Only channel 2 was given an offset, so the others are at zero with code 0.
            for (uint32_t channel = 0; channel < 4; ++channel)
                EXPECT_EQ(analogOutputOf(bench.module, channel).codeAt(now()), channel == 2 ? each.code : 0);
        }
    }
}

// A reset frees the module, so that whoever has reset it can begin before a start on another thread is done.
TEST(ModuleStartUp, twoCanBringTheOutputsToZeroAtOnce)
{
    tStartedModule bench{"kMOD-Q190"};
    const auto& product = *productOf(bench.module);
    // Leaves the outputs started and not yet updated, the state in which the second caller can cut
    // in.
    const auto begin = [&] {
        auto outputs =
            newInstanceOf<tKMODCartridgeBaseAORuntimeManager>(product.aoCaps.module->runtimeManager, bench.status);
        outputs->configure({}, bench.module.guid, product, bench.status);
        outputs->readCalibrationData(104, bench.eeprom, bench.status);
        outputs->startRuntime(bench.status);
        return outputs;
    };
    const auto first = begin();
    // Frees what the first manager has reserved. Without it the second could not start while the
    // first is still up.
    nKVRTL120::tDriverBroker::controlDriver(bench.module.guid, {}, controls::device::resetDevice, nullptr, nullptr,
                                            bench.status);
    const auto second = begin();
    first->updateOutputs(bench.status);
    EXPECT_EQ(bench.takeCode(), 0);
    // Stopping the first must not take down the blocks that the second now uses, which the update
    // after the next put() proves.
    first->stopRuntime(bench.status);
    EXPECT_EQ(bench.takeCode(), 0);
    analogOutputOf(bench.module, 0).put(1234);
    second->updateOutputs(bench.status);
    EXPECT_EQ(bench.takeCode(), 0);
    EXPECT_EQ(analogOutputOf(bench.module, 0).codeAt(now()), 0);
}

TEST(ModuleStartUp, theBlocksOfAnOutputModuleGoUpAndDownInOrder)
{
    tStartedModule bench{"kMOD-Q190"};
    bench.start();
    // The DAC and the scan list go up before the batch of shared blocks. That batch then goes down
    // in reverse order, and the DAC and the routes follow last.
    EXPECT_EQ(bench.takeOperations(),
              "DataMemory:703 Routing:1 Routing:1 Routing:1 DAC:1 AOScanlist:1 "
              "Batch:490 SPI:1 Misc:1 Processor:1 Batch:491 Batch:490 Processor:4 Misc:4 SPI:4 Batch:491 "
              "DAC:4 Routing:4 Routing:4 Routing:4");
    // The 512 bytes written to the chassis's memory for this slot are zeros, since the constants
    // of this module ask for no correction.
    EXPECT_EQ(bench.device("rack1").states.get<tDataMemories>().ofSlot[0], tBytes(512));

    // The refusal's own code, -88708, does not reach the caller, who gets -200324 in its place.
    bench.answer("nKVMRX100::tKMODCartridgeDACSupervisor", 4099, {}, -88708);
    bench.client->reset(bench.status);
    EXPECT_EQ(bench.takeCode(), -200324);
}

TEST(ModuleStartUp, outputsAreNotDrivenByAnEEPROMThatMakesNoSense)
{
    const std::pair<void (*)(tStartedModule&), int32_t> cases[] = {
        {[](tStartedModule& bench) { std::ranges::fill(bench.eeprom, 0xFF); }, -200152},
        {[](tStartedModule& bench) { bench.eeprom.resize(200); }, -50010},
        {[](tStartedModule& bench) { bench.eeprom[84] = 0x70; }, -200152},
        {[](tStartedModule& bench) { bench.eeprom = newEEPROMImage(*productOf(bench.module), 1, tBytes(32)); },
         -200152}};
    // An image that is too short gives -50010, and one that is long enough but has unusable
    // contents gives -200152. In both cases the start ends before the output is touched, so it
    // still holds 1234.
    for (const auto& [damage, code] : cases)
    {
        tStartedModule bench{"kMOD-Q190"};
        damage(bench);
        analogOutputOf(bench.module, 0).put(1234);
        bench.start();
        EXPECT_EQ(bench.takeCode(), code);
        EXPECT_EQ(analogOutputOf(bench.module, 0).codeAt(now()), 1234);
    }
}

TEST(ModuleStartUp, theConstantsOfADamagedEEPROMServeOnlyWhoOverridesItsErrors)
{
    // Declared before the bench, so the setting outlives the module and its driver.
    tScratchRegistry registry;
    tStartedModule bench{"kMOD-Q190"};
    calibrateOffset(bench, 0, 20);
    bench.eeprom[13] ^= 1;
    // The store gets the damaged image too, so that a task and the driver judge the same bytes.
    storedImage(bench.module) = bench.eeprom;
    for (const bool isOverridden : {false, true})
    {
        registry.set(nKVRTK100::driverParameters::overrideEEPROMLoadingError, isOverridden);
        const int32_t code = isOverridden ? 0 : -200152;
        analogOutputOf(bench.module, 0).put(1234);
        bench.start();
        EXPECT_EQ(bench.takeCode(), code);
        // Flipping the bit leaves the offset constant intact: once the error is overridden, the 20
        // codes are corrected as usual. Otherwise the output is left alone.
        EXPECT_EQ(analogOutputOf(bench.module, 0).codeAt(now()), isOverridden ? -20 : 1234);
        // A task reports the same code as the start and follows the same setting.
        EXPECT_EQ(tTestTask(u"mod1/ao0").verify().takeCode(), code);
    }
}

TEST(ModuleStartUp, zeroingByConstantsUnderAWrongChecksumIsAWarning)
{
    tStartedModule bench{"kMOD-Q190"};
    ASSERT_TRUE(bench.start());
    // The first offset of the self-calibration.
    bench.eeprom[104 + 32 + 15 + 1] ^= 1;
    // The start accepted the EEPROM before the bit was flipped, so the change is noticed because a
    // reset reads the constants again.
    bench.client->reset(bench.status);
    // Positive, hence a warning: the zeroing goes ahead with the altered offset and leaves a code
    // other than 0.
    EXPECT_EQ(bench.takeCode(), 200046);
    EXPECT_NE(analogOutputOf(bench.module, 0).codeAt(now()), 0);
}

TEST(ModuleStartUp, theOutputsOfAnotherComputerAreReachedOverTheNetwork)
{
    for (const char* chassis : {"kMOD-Q123", "kMOD-Q136"})
    {
        tTestSimulation simulation;
        tDevice& rack = addChassis(simulation, productNamed(chassis), "rack");
        // The chassis now belongs to another host, and the module is reached through its chassis.
        rack.host = simulation.addHost("far").name;
        tDevice& module = addModule(simulation, rack, 0, productNamed("kMOD-Q190"), "mod1");
        analogOutputOf(module, 3).put(1234);
        tStatus2 status;
        createClientOf(module, status)->reset(status);
        EXPECT_EQ(status.code(), 0);
        EXPECT_EQ(analogOutputOf(module, 3).codeAt(now()), 0);
        // Without this count the test would also pass if the codes had been written as to a local
        // module.
        EXPECT_GT(std::ranges::count(simulation.log(), "nKVSCL100::tOutputStreamNetworkProxyPrimitiveSupervisor",
                                     &tLogEntry::target),
                  0);
    }
}

TEST(ModuleStartUp, deltaSigmaOutputsGetTheirZeroCodesOnlyFromWhoeverAsksForIt)
{
    tStartedModule bench{"", "kMOD-Q188"};
    tStatus2& status = bench.status;
    bench.start();
    // The start leaves these outputs alone, so the rest of the test works the manager by hand.
    EXPECT_EQ(bench.takeOperations(), "");

    const auto& product = *productOf(bench.module);
    const auto outputs =
        newInstanceOf<tKMODCartridgeBaseAORuntimeManager>(product.aoCaps.module->runtimeManager, status);
    outputs->startRuntime(status);
    // Nothing is configured or read at this point. The refused start also leaves no operation for
    // the log compared at the end.
    EXPECT_EQ(bench.takeCode(), -50150);
    tBytes image(4 + 16);
    // The constants begin 16 bytes after the given offset and take three bytes for each of two
    // channels. From 4 that is 4 + 16 + 6 = 26, the whole image; from 5 the last byte would be
    // missing, which gives -200152.
    image.insert(image.end(), {0xFF, 0xFF, 0xFE, 1, 2, 3});
    outputs->configure({}, bench.module.guid, product, status);
    outputs->readCalibrationData(5, image, status);
    EXPECT_EQ(bench.takeCode(), -200152);

    outputs->readCalibrationData(4, image, status);
    outputs->startRuntime(status);
    outputs->updateOutputs(status);
    outputs->stopRuntime(status);
    EXPECT_EQ(bench.takeCode(), 0);
    const tBytes& memory = bench.device("rack1").states.get<tDataMemories>().ofSlot[1];
    // The three-byte constants are widened to four with a zero in front: 0xFF, 0xFF, 0xFE becomes
    // 0, 0xFF, 0xFF, 0xFE. The sign is not extended.
    EXPECT_EQ(tBytes(memory.begin(), memory.begin() + 16),
              (tBytes{0, 0xFF, 0xFF, 0xFE, 0, 1, 2, 3, 0, 0, 0, 0x17, 0, 6, 0, 0}));
    // Everything up to Batch:491 is the start, the memory and the action bits are the update, and
    // the rest is the stop.
    EXPECT_EQ(bench.takeOperations(),
              "Routing:1 Routing:1 Batch:490 Processor:1 SPI:1 Misc:1 Batch:491 DataMemory:703 ActionBit:724 "
              "ActionBit:726 ActionBit:727 ActionBit:723 Batch:490 Processor:4 Misc:4 SPI:4 Batch:491 "
              "Routing:4 Routing:4");
}

TEST(ModuleStartUp, linesThatCanBeInputsAreInputs)
{
    const std::string blocksUp = "Batch:490 SPI:1 Misc:1 Processor:1 Batch:491 ";
    const std::string blocksDown = " Batch:490 Processor:4 Misc:4 SPI:4 Batch:491";
    const std::string parallel = "DIODirection:1 " + blocksUp + "Dig:1 Dig:463 DIODirection:4" + blocksDown;
    const std::string serial =
        "Routing:1 Routing:1 Routing:1 " + blocksUp + "Dig:1 Dig:463 Dig:4 Routing:4 Routing:4 Routing:4" + blocksDown;
    const struct
    {
        const char* product;
        uint32_t driven;
        // A reference to one of the strings above, which therefore have to outlive the table.
        const std::string& operations;
    } cases[] = {{"kMOD-Q199", 0, parallel}, {"kMOD-Q203", 0xFF, parallel}, {"kMOD-Q201", 0, serial}};
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.product);
        tStartedModule bench{"kMOD-Q135", "", "", "", "", "", "", "", "", each.product};
        tModuleLines& lines = linesOf(bench.module);
        // All lines are driven beforehand, so those that can be inputs count as released only if
        // the driver did it.
        lines.setDirections(lines.all(), lines.all());
        ASSERT_TRUE(bench.start());
        EXPECT_EQ(lines.driven(), each.driven);
        EXPECT_EQ(bench.takeOperations(), each.operations);
        bench.client->reset(bench.status);
        // A reset goes through the same sequence as a start, from the first block up to the last
        // one down.
        EXPECT_EQ(bench.takeOperations(), each.operations);
    }
}

TEST(ModuleStartUp, aPowerSupplyIsResetWithItsModule)
{
    tStartedModule bench{"KTS-Q241"};
    // A reference, so that it shows the current count after each step.
    const uint32_t& resets = bench.module.states.get<tPowerSupply>().resets;
    ASSERT_TRUE(bench.start());
    // Reserving the supply for a task does not reset it; the count rises with the module's reset
    // alone.
    tTestTask(u"mod1/power").reserve();
    EXPECT_EQ(resets, 0u);
    bench.client->reset(bench.status);
    EXPECT_EQ(resets, 1u);
}

TEST(ModuleStartUp, anyRefusalDuringAResetIsReported)
{
    // The kind of request that each reset depends on: an output module works through primitives
    // and the power supply through the steps of a task.
    const std::pair<const char*, tRequest> cases[] = {{"kMOD-Q192", tRequest::primitiveOperation},
                                                      {"KTS-Q241", tRequest::runtimeStep}};
    for (const auto& [product, kind] : cases)
    {
        tStartedModule bench{product};
        const auto reset = [&] {
            // A new client for each round, as a refused request may keep one from being created at
            // all.
            if (const auto client = createClientOf(bench.module, bench.status)) client->reset(bench.status);
            return bench.takeCode();
        };
        bench.expectEveryRefusalReported(kind, reset);
        expectEveryRefusedAllocationReported(reset);
    }
}

TEST(ModuleStartUp, aRefusedDeviceOperationIsReportedUnlessTheStoreKnowsTheAnswer)
{
    tStartedModule bench{"kMOD-Q190"};
    const auto flow = [&] {
        analogOutputOf(bench.module, 0).put(1234);
        if (bench.start()) bench.client->reset(bench.status);
        // Dropping the client makes the next round begin with a new one, so that each refusal
        // meets the whole sequence.
        bench.client = nullptr;
        return bench.takeCode();
    };
    bench.refuseEachInTurn(tRequest::deviceOperation, flow, [&](const tLogEntry& refused, int32_t code) {
        // Operation 11 is the one whose refusal may pass without a code, and then the output must
        // have been brought to zero all the same. Any other refusal has to come back as
        // scriptedRefusal.
        const bool wentOn = code == 0 && refused.code == 11 && analogOutputOf(bench.module, 0).codeAt(now()) == 0;
        EXPECT_TRUE(code == scriptedRefusal || wentOn) << code;
        bench.expectClean();
    });
}

TEST(ModuleStartUp, anyRefusalIsReportedAndTheNextStartWorks)
{
    for (const char* product : {"kMOD-Q142", "kMOD-Q190", "kMOD-Q199", "kMOD-Q201"})
    {
        SCOPED_TRACE(product);
        tStartedModule bench{product};
        // One module with inputs, one with outputs and two with digital lines, parallel and
        // serial, so the different ways of starting are all gone through.
        bench.expectAnyRefusalReported([&] { bench.start(); });
    }
}
