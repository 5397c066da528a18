// What a module's driver tells the hardware outside tasks, in the fields on which no simulated primitive acts.
#include "analogOutputs.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/talsa/module/tKMODCartridgeBaseAORuntimeManager.h"
#include "kvmior/talsa/module/tStartedModule.h"
#include "kvmior/talsa/module/tTEDSRuntimeManager.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "numbers/controls.h"
#include "sim/tRecordWatch.h"

using namespace nKVMRX100;
using namespace nSimulation;
using tWords = std::vector<int64_t>;

namespace
{

// The module is in the third slot.
struct tWatchedModule : tStartedModule
{
    explicit tWatchedModule(const std::string& product, const std::string& chassis = "kMOD-Q123")
        : tStartedModule({chassis, "", "", product})
    {
        // Each record is cloned, because it belongs to the sender and may be gone after the call.
        // The callback holds this object's address, so the bench must stay where it is.
        states.get<tRecordWatch>().onRecord = [this](const auto& record) { seen.push_back(cloneOf(record, status)); };
    }
    // The vector is destroyed before the base class, which may still send records while it takes
    // the module down; the callback must not be there by then.
    ~tWatchedModule() { states.get<tRecordWatch>().onRecord = nullptr; }

    // Without the client's start, whose records would be the last.
    void startDriver()
    {
        nKVRTL120::tDriverBroker::startDriver(module.guid, status);
        EXPECT_EQ(takeCode(), 0);
    }
    template <class Record> size_t countOf() const
    {
        return static_cast<size_t>(std::ranges::count_if(seen, [](auto& it) { return castTo<Record>(it.get()); }));
    }
    template <class Record> const Record& last() const
    {
        // Searches from the newest, since a type can be sent more than once. A type that was not
        // sent throws, with the status code as a hint whether the start itself failed.
        for (auto it = seen.rbegin(); it != seen.rend(); ++it)
            if (const Record* record = castTo<Record>(it->get())) return *record;
        throw std::runtime_error("no such record; status " + std::to_string(status.code()));
    }
    // Records name one another by these IDs, so tests compare such a field with the ID of the
    // latest record of the type it should point to.
    template <class Record> uint32_t idOf() { return last<Record>().getRuntimePrimitiveID(status); }

    // In the order of sending. The tests keep references to records while more arrive; these stay
    // valid because a growing vector moves the pointers and not the records.
    std::vector<std::unique_ptr<nKVRTL100::iPrimitiveSettings>> seen;
};

TEST(ModuleRecords, nameTheKindOfAnOutputAndEachOfItsConverters)
{
    for (const auto& [product, isCurrent] : {std::pair("kMOD-Q190", 0), std::pair("kMOD-Q192", 1)})
    {
        tWatchedModule bench(product);
        bench.startDriver();
        const auto& misc = bench.last<tKMODCartridgeMiscSettings>();
        EXPECT_EQ((tWords{misc.secondMode, misc.resolutionBits, misc.streamMode}), (tWords{isCurrent, 16, 0}));
        // Ties the block to the batch in which it goes up.
        EXPECT_EQ(misc.runtimeData.batchID, bench.idOf<tTandemBatchSettings>());
        EXPECT_EQ(bench.last<tKMODCartridgeDataMemorySettings>().value, 15u);
        const auto& owner = bench.last<tKMODCartridgeSPISettings>().client;
        EXPECT_EQ(owner.ownerCode, 267);
        EXPECT_EQ(asciiOf(owner.ownerName.units()), "KMOD Calibration");

        const auto& dac = bench.last<tAORefactorDACSettings>();
        EXPECT_EQ((tWords{dac.miscID, dac.processorID, dac.spiID, dac.usesSPI}),
                  (tWords{bench.idOf<tKMODCartridgeMiscSettings>(), bench.idOf<tKMODCartridgeProcessorSettings>(),
                          bench.idOf<tKMODCartridgeSPISettings>(), 1}));
        ASSERT_EQ(dac.channels.size(), 4u);
        // The last of the four is examined because its index, 3, cannot be mistaken for a field
        // left at zero.
        const auto& converter = dac.channels[3];
        EXPECT_EQ((tWords{converter.address, converter.timingMode, converter.resource.getIndex()}), (tWords{67, 2, 3}));
        EXPECT_EQ(bench.last<tKMODCartridgeAOScanlistSettings>().scanList, (tVector<uint32_t>{0, 1, 2, 3}));
    }
}

TEST(ModuleRecords, anOutputWithAHighSpeedInterfaceUsesThatAndNoSPI)
{
    tWatchedModule bench("kMOD-Q190");
    // Product and caps are copied so that the catalogue stays as it is for other tests. The
    // product then points to the local caps, which have to live as long as the manager uses them.
    tProductDescriptor product = *productOf(bench.module);
    tKMODCartridgeCaps caps = *product.moduleCaps;
    caps.hsi = {10, 11, 12, 13};
    // The product offers an SPI as well, so the absence of SPI records at the end shows that the
    // high-speed interface takes precedence.
    caps.spi[0] = 21;
    product.moduleCaps = &caps;
    // The simulated module is as it was.
    bench.answer("nKVMRX100::tKMODCartridgeHSISupervisor", controls::supervisor::commit, {});
    tStatus2& status = bench.status;
    const auto outputs =
        newInstanceOf<tKMODCartridgeBaseAORuntimeManager>(product.aoCaps.module->runtimeManager, status);
    // Configuring and reading the constants come before startRuntime(), which needs both. The
    // manager is used without the driver here, since the driver would take the product from the
    // catalogue and not this changed copy.
    outputs->configure({}, bench.module.guid, product, status);
    outputs->readCalibrationData(0, newCalibrationData(product), status);
    outputs->startRuntime(status);
    outputs->stopRuntime(status);
    EXPECT_EQ(bench.takeCode(), 0);

    const auto& link = bench.last<tKMODCartridgeHSISettings>().link;
    // Just the output side is in use. The last three numbers of caps.hsi, 11, 12 and 13, arrive as
    // its parameters in the same order.
    EXPECT_EQ((tWords{link.isInput, link.isOutput, link.output.parameter1, link.output.parameter2,
                      link.output.parameter3, link.output.frameBits, link.output.clockDivisor}),
              (tWords{0, 1, 11, 12, 13, 16, 9}));
    const auto& list = bench.last<tKMODCartridgeAOScanlistSettings>();
    // The scan list names the high-speed interface by its ID, where another module would name its
    // SPI.
    EXPECT_EQ((tWords{list.interfaceID, list.usesSPI, bench.last<tAORefactorDACSettings>().usesSPI}),
              (tWords{bench.idOf<tKMODCartridgeHSISettings>(), 0, 0}));
    EXPECT_EQ(bench.countOf<tKMODCartridgeSPISettings>(), 0u);
}

TEST(ModuleRecords, driveOnlyTheLinesThatCannotBeInputs)
{
    const struct
    {
        const char* product;
        int64_t lines, outputs;
        bool isSerial;
    } cases[] = {{"kMOD-Q200", 0xF, 0, false},
                 {"kMOD-Q203", 0xFF, 0xFF, false},
                 {"kMOD-Q201", 0xFFFFFFFF, 0, true},
                 {"kMOD-Q207", 0xFFFFFFFF, 0xFFFFFFFF, true}};
    for (const auto& [product, lines, outputs, isSerial] : cases)
    {
        SCOPED_TRACE(product);
        tWatchedModule bench(product);
        bench.startDriver();
        const auto& port = bench.last<tKMODChassisImmedDigSettings>();
        EXPECT_EQ((tWords{port.lines, port.claimedLines, port.directedLines, port.outputLines, port.hasOutputs}),
                  (tWords{lines, lines, lines, outputs, outputs != 0}));
        EXPECT_EQ(asciiOf(port.ownerName.units()), product);
        // Both kinds of module send an SPI record, or idOf() would throw, but the port of a
        // parallel one does not refer to it.
        EXPECT_EQ(port.spiID == bench.idOf<tKMODCartridgeSPISettings>(), isSerial);
        ASSERT_EQ(bench.countOf<tKMODCartridgeDIODirectionSettings>(), isSerial ? 0u : 1u);
        // What follows is about direction by line, for which a serial module sends no record.
        if (isSerial) continue;

        ASSERT_EQ(port.linesBySlot.size(), 1u);
        // Slots count from zero here, so the third slot is 2.
        EXPECT_EQ((tWords{port.linesBySlot[0].slot, port.linesBySlot[0].lines}), (tWords{2, lines}));
        const auto& it = bench.last<tKMODCartridgeDIODirectionSettings>().direction;
        // For kMOD-Q200 this is 0xF, 0, 0, 0xF, 0 and for kMOD-Q203 it is 0, 0xFF, 0, 0, 0xFF:
        // input lines are the undriven ones and output lines the driven ones.
        EXPECT_EQ((tWords{it.inputLines, it.outputLines, it.tristatedLines, it.undrivenLines, it.drivenLines}),
                  (tWords{lines - outputs, outputs, 0, lines - outputs, outputs}));
        EXPECT_EQ(bench.last<tKMODCartridgeMiscSettings>().kindCode, 18u);
    }
}

TEST(ModuleRecords, giveTheLinkToDataSheetsItsOwnParameters)
{
    // The range is held in a variable because product refers into it for the rest of the test.
    const auto products = productDescriptors();
    const tProductDescriptor& product = *std::ranges::find_if(products, &tProductDescriptor::tedsCaps);
    tWatchedModule bench(product.productName.c_str());
    // The supervisor answers operation 415 with 7 by itself, so no chip has to be simulated. The
    // general manager gets the same answer further down.
    bench.answer(product.tedsCaps->supervisor, 415, bytesOf(7u));
    bench.ask<nKVTDM100::iTEDSCommunicator>()->queryWord415(0, bench.status);
    const auto& misc = bench.last<tKMODCartridgeMiscSettings>();
    EXPECT_EQ((tWords{misc.kindCode, misc.streamMode}), (tWords{0, 2}));
    const auto& spi = bench.last<tKMODCartridgeSPISettings>();
    const auto& words = product.tedsCaps->interfaceWords;
    // The three words do not go to parameters in sequence: the third lands in parameter4, and
    // parameter3 is 3 whatever the words are.
    EXPECT_EQ((tWords{spi.bus.parameter3, spi.bus.parameter0, spi.bus.parameter1, spi.bus.parameter4}),
              (tWords{3, words[0], words[1], words[2]}));
    EXPECT_EQ(asciiOf(spi.client.ownerName.units()), product.productName.c_str());

    // The general manager knows nothing of a module's blocks.
    bench.clearLog();
    // The log then shows the chip's block alone, without the batches that the module's own manager
    // puts around a query.
    tTEDSRuntimeManager general(product, bench.module.guid, {}, bench.status);
    EXPECT_EQ(general.queryWord415(0, bench.status), 7u);
    EXPECT_EQ(bench.takeOperations(), "TEDS:1 TEDS:415 TEDS:4");
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(ModuleRecords, joinTheWatchdogAndRegainTheConnectionOfAChassisThatHasThem)
{
    using nKVCNR100::tConnectionReestablishingSettings;
    // The second member is the number of records expected: kMOD-Q123 has neither feature and
    // kMOD-Q140 has both.
    for (const auto& [chassis, expected] : {std::pair("kMOD-Q123", 0u), std::pair("kMOD-Q140", 1u)})
    {
        tWatchedModule bench("kMOD-Q190", chassis);
        // The driver's start is itself a part of connecting.
        bench.startDriver();
        EXPECT_EQ(bench.countOf<nKVCHC100::tKMODChassisWatchdogManagerSettings>(), expected);
        EXPECT_EQ(bench.countOf<tConnectionReestablishingSettings>(), 0u);
        // The watchdog record came with the driver's start, while the one for reconnecting comes
        // with the client's.
        createClientOf(bench.module, bench.status)->start(bench.status);
        ASSERT_EQ(bench.countOf<tConnectionReestablishingSettings>(), expected);
        // It is the chassis that is reconnected, not the module. The first operand keeps last()
        // from throwing where no record was sent.
        EXPECT_TRUE(!expected || bench.last<tConnectionReestablishingSettings>().device == bench.module.parent);
        EXPECT_EQ(bench.takeCode(), 0);
    }
}

}
