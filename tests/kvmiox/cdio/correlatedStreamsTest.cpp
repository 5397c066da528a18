// The records, routes and operations of the generic correlated expert's streams.
#include "fixtures/taskRecords.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvdgru/digitalStreams.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/digitalTransferRecords.h"
#include "kvmiox/cdio/correlatedCases.h"
#include "kvukpu/tDMAStreamSettings.h"
#include "sim/routing.h"

using namespace correlatedCases;
using namespace nKVMRX100;
using namespace nKVDGR100;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;

namespace
{

// Follows one finite input from its settings to the routes, the records and the operations up and
// down, and then to what is left once it is unreserved.
TEST(CorrelatedDigital, clockedInputRoutesItsClockAndStartsItsStreamFirst)
{
    tBench bench;
    tTestTask task(u"rack1/_port0", lineInputs);
    setAll(task, clockedIn() + tSettings{{id::sampleClockActiveEdge, 10171},
                                         {id::sampleClockExportTerminals, nameList(u"PFI1")},
                                         {id::acquisitionType, finiteType},
                                         {id::inputBlockSize, 250},
                                         {id::inputWaitTime, 0.0295}});
    task.start();
    EXPECT_EQ(nSimulation::connections(),
              (tTexts{"/rack1/PFI0 -> /rack1/di/SampleClock (2)", "/rack1/di/SampleClock -> /rack1/PFI1"}));
    EXPECT_EQ(task.get<int32_t>(id::diTransferMechanism), dma);
    EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().at(0)->mode, 6u);
    EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().at(0)->onDemand, 0u);
    EXPECT_EQ(task.records<nKVCHC100::tChassisDeviceResetSentinelSettings>().size(), 1u);

    const tDMAStreamSettings& stream = *task.records<tDMAStreamSettings>().at(0);
    EXPECT_EQ(stream.number(tDMASetting::blockScans), 250u);
    // 0.0295 s is 29.5 ms, and the fraction is dropped.
    EXPECT_EQ(stream.number(tDMASetting::sleepMilliseconds), 29u);
    EXPECT_EQ(stream.number(tDMASetting::requestSize), 32768u);
    EXPECT_FALSE(stream.isEndless());
    EXPECT_FALSE(stream.overwrites());
    const tCDI_DMATransferSettings& transfer = *task.records<tCDI_DMATransferSettings>().at(0);
    // The records are tied together by runtime ID: the transfer has to carry the ID of the very
    // stream record that describes its buffer.
    EXPECT_EQ(transfer.dmaBufferID, stream.getRuntimePrimitiveID(task.status));
    EXPECT_EQ(transfer.endpoint.getName().units(), "TandemEndpointManager");
    EXPECT_EQ(transfer.finite, 1);
    EXPECT_EQ(task.get<int>(id::inputOverflow), 0);

    task.unreserve();
    const std::string port = "tKMODChassisDigSupervisor ", link = "tTandemInputBulkTransferSupervisor ",
                      buffer = "tDMAInputStreamSupervisor ";
    // On the way up the buffer gets its 2 before the link does, so that it can take data when the
    // link begins. On the way down the link gets its 3 and 4101 before the buffer gets its 3. The
    // port encloses them, being first with 1 and last with 4.
    EXPECT_EQ(bench.takeOperations(),
              (tTexts{port + "1", link + "1", buffer + "1", buffer + "2", link + "4100", link + "2", link + "3",
                      link + "4101", buffer + "3", buffer + "4", link + "4", port + "4"}));
    // Once unreserved, the task cannot tell the overflow: the value is 0 and the status holds the
    // error taken on the next line.
    EXPECT_EQ(task.peek<int>(onTiming(), id::inputOverflow), 0);
    EXPECT_EQ(task.takeCode(), -200973);
    EXPECT_TRUE(task.set(id::overwriteMode, 10252).verify().records<tDMAStreamSettings>().at(0)->overwrites());
}

TEST(CorrelatedDigital, clockedOutputTellsItsTransferWhereItEnds)
{
    const struct
    {
        tSettings settings;
        // In order: end mode, end count, FIFO threshold. A continuous task has no end, so all
        // three are 0. A finite one counts its samples, and with onboard memory alone the count is
        // the buffer size, 64.
        std::array<int32_t, 3> modeCountAndThreshold;
        // With onboard memory alone the 64 samples of the buffer cross the bus, not the 1000 of
        // the other rows that set no sample count.
        uint64_t samplesOverTheBus;
    } cases[] = {
        {{}, {0, 0, 0}, 1000},
        {{{id::acquisitionType, finiteType}, {id::samplesPerChannel, 300}}, {1, 300, 2047}, 300},
        {{{id::acquisitionType, finiteType}, {id::doTransferCondition, 10239}}, {1, 1000, 1024}, 1000},
        {{{id::doUseOnlyOnboardMemory, 1}, {id::outputBufferSize, 64}}, {2, 64, 2047}, 64},
    };
    const tBench bench;
    for (const auto& one : cases)
    {
        tTestTask task(u"rack1/_port0", lineOutputs);
        setAll(task, clockedOut() + one.settings).verify();
        const tCDO_DMATransferSettings& transfer = *task.records<tCDO_DMATransferSettings>().at(0);
        EXPECT_EQ((std::array{transfer.endMode, transfer.endCount, transfer.fifoThreshold}), one.modeCountAndThreshold);
        const tDMAStreamSettings& stream = *task.records<tDMAStreamSettings>().at(0);
        EXPECT_EQ(stream.number(tDMASetting::samplesPerChannel), one.samplesOverTheBus);
        // Room for 2047 samples, the highest threshold in the rows, at four bytes each for the 32
        // lines of the port.
        EXPECT_EQ(stream.number(tDMASetting::onboardBytes), 4 * 2047u);
        EXPECT_EQ(stream.number(tDMASetting::packetFormat), 0x1000Fu);
    }
}

TEST(CorrelatedDigital, clockedOutputReadsItsLinesBackWhileItRuns)
{
    tBench bench;
    bench.answer(portSupervisor, portOperation::read, bytesOf(uint32_t{0xFFFF'A5FF}));
    tTestTask task(u"rack1/_port0/line8:15", lineOutputs);
    setAll(task, clockedOut()).write({{1, 2, 3}});
    EXPECT_EQ(task.read(), tSamples{{0xA5}});
    // Reading back needs no input clock, so the output clock is the one route.
    EXPECT_EQ(nSimulation::connections(), tTexts{"/rack1/PFI0 -> /rack1/do/SampleClock"});

    task.unreserve();
    tTexts operations = bench.takeOperations();
    // Keeps the link and the buffer, whose names hold "Output". The port's own operations, among
    // them the read above, would blur the order.
    std::erase_if(operations, [](const std::string& one) { return one.find("Output") == std::string::npos; });
    const std::string link = "tTandemOutputBulkTransferSupervisor ", buffer = "tDMAOutputStreamSupervisor ";
    // The nesting is the reverse of an input's: here the buffer is first with 1 and last with 4,
    // and the link lives inside it. Going down, the link gets its 3 before the buffer does.
    EXPECT_EQ(operations, (tTexts{buffer + "1", link + "1", link + "4100", buffer + "2", link + "2", link + "3",
                                  buffer + "3", link + "4101", link + "4", buffer + "4"}));
}

TEST(CorrelatedDigital, changeDetectionWatchesLinesInsideAndOutsideTheTask)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0/line0:3", lineInputs);
    setAll(task, onChange(u"rack1/_port0/line1, rack1/_port0/line8:9") +
                     tSettings{{id::fallingEdgeLines, nameList(u"rack1/_port0/line1:2, rack1/_port0/line31")},
                               {id::changeDetectionExportTerminals, nameList(u"PFI1")}});
    task.commit();
    EXPECT_EQ(nSimulation::connections(), (tTexts{"/rack1/ChangeDetectionEvent -> /rack1/PFI1",
                                                  "/rack1/ChangeDetectionEvent -> /rack1/di/SampleClock"}));
    const tChangeDetectionSettings* detection = task.records<tChangeDetectionSettings>().at(0);
    EXPECT_EQ(detection->risingEdgeLines, 0x302u);
    EXPECT_EQ(detection->fallingEdgeLines, 0x80000006u);
    EXPECT_EQ(detection->dmaSourceID,
              task.records<tCDI_DMATransferSettings>().at(0)->getRuntimePrimitiveID(task.status));
    // The record for lines outside the task is known by having no claimed lines. It must name no
    // slots either, and if it does, 0 is returned so that the comparison fails.
    const auto outsideLines = [&] {
        for (const auto* port : task.records<tKMODChassisImmedDigSettings>())
            if (port->claimedLines == 0) return port->linesBySlot.empty() ? port->lines : 0;
        return 0u;
    };
    EXPECT_EQ(outsideLines(), 0x80000300u);

    // Each builder that takes over publishes them again.
    EXPECT_EQ(task.set(id::sampleTimingType, 10390).verify().records<tChangeDetectionSettings>().size(), 0u);
    // The other timing dropped the change detection record, so the outside lines have to come back
    // with it.
    task.set(id::sampleTimingType, changesType).verify();
    EXPECT_EQ(outsideLines(), 0x80000300u);

    detection = task.set(id::risingEdgeLines, nameList(u"")).verify().records<tChangeDetectionSettings>().at(0);
    EXPECT_EQ(detection->risingEdgeLines, 0u);
    EXPECT_EQ(outsideLines(), 0x80000000u);
}

TEST(CorrelatedDigital, changeDetectionIsStartedLastAndAfterTheOutsideLinesBecameInputs)
{
    tBench bench;
    tTestTask task(u"rack1/_port0/line0", lineInputs);
    setAll(task, onChange(u"rack1/_port0/line4")).start();
    const std::string port = "tKMODChassisDigSupervisor ", link = "tTandemInputBulkTransferSupervisor ",
                      buffer = "tDMAInputStreamSupervisor ", detection = "tChangeDetectionSupervisor ";
    // The second 1 of the port is for the outside line and comes before the change detection's
    // first operation. The detection's 2 is last, when buffer and link are ready for the samples
    // it clocks.
    EXPECT_EQ(bench.takeOperations(), (tTexts{port + "1", link + "1", port + "1", detection + "1", buffer + "1",
                                              buffer + "2", link + "4100", link + "2", detection + "2"}));
    // The outside lines have no command on the way down, and go with the runtime.
    task.unreserve();
    // The link gets its 3 first, then the detection, then the buffer.
    EXPECT_EQ(bench.takeOperations(), (tTexts{link + "3", link + "4101", detection + "3", buffer + "3", buffer + "4",
                                              detection + "4", link + "4", port + "4", port + "4"}));
}

TEST(CorrelatedDigital, changeDetectionWithoutABufferReadsThePortsAtEachChange)
{
    tBench bench;
    tTestTask task(u"rack1/_slot2/port0/line0:3", lineInputs);
    // A buffer size of 0 rules out DMA, so the task falls back to programmed I/O, and the
    // detection names the port's immediate stream as its source. One port needs no combining.
    setAll(task, onChange() + tSettings{{id::inputBufferSize, 0}}).verify();
    EXPECT_EQ(task.get<int32_t>(id::diTransferMechanism), programmedIO);
    EXPECT_TRUE(task.records<tSplittingCombiningSettings>().empty());
    EXPECT_TRUE(task.records<tDMAStreamSettings>().empty());
    EXPECT_EQ(task.records<tChangeDetectionSettings>().at(0)->immediateSourceID,
              task.records<tImmedDigStreamSettings>().at(0)->getRuntimePrimitiveID(task.status));
    EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().at(0)->resource.getName().units(), "ImmedDigLatchingPrim");

    // A second port has to be joined with the first into one sample, and the combining record then
    // takes over as the detection's source.
    task.add(u"rack1/_port0", lineInputs).start();
    const tSplittingCombiningSettings& combining = *task.records<tSplittingCombiningSettings>().at(0);
    ASSERT_EQ(combining.parts.size(), 2u);
    // The port added last comes first. Its 32 lines take four bytes, and the four lines of the
    // slot take one.
    EXPECT_EQ((std::array{combining.parts[0].bytes, combining.parts[1].bytes}), (std::array{4u, 1u}));
    const tChangeDetectionSettings& detection = *task.records<tChangeDetectionSettings>().at(0);
    EXPECT_EQ(detection.immediateSourceID, combining.getRuntimePrimitiveID(task.status));
    // One sample at each change is both parts together, 4 + 1.
    EXPECT_EQ(detection.sampleBytes, 5u);
    EXPECT_EQ(detection.usesDMA, 0u);

    // Without a DMA stream the overflow is asked of the change detection itself.
    bench.answer("nKVMRX100::tChangeDetectionSupervisor", 256, bytesOf(uint32_t{7}));
    EXPECT_EQ(task.get<int>(id::inputOverflow), 1);
}

TEST(CorrelatedDigital, afterAChangeOfTimingATaskHasTheRecordsOfOneThatBeganSo)
{
    const tBench bench;
    // Every row sets the timing type and the acquisition type. The clock source and the watched
    // lines of an earlier row stay set, and so must leave no trace in the records of a timing that
    // does not use them.
    const tSettings timings[] = {{{id::sampleTimingType, 10390}, {id::acquisitionType, finiteType}},
                                 clockedIn() + tSettings{{id::acquisitionType, finiteType}},
                                 onChange() + tSettings{{id::acquisitionType, finiteType}},
                                 onChange() + tSettings{{id::acquisitionType, singlePoint}}};
    // Sixteen pairs, including the change from a timing to itself.
    for (const tSettings& before : timings)
        for (const tSettings& after : timings)
        {
            SCOPED_TRACE(std::to_string(&before - timings) + " to " + std::to_string(&after - timings));
            tTestTask fresh(u"rack1/_port0/line4:7", lineInputs), changed(u"rack1/_port0/line4:7", lineInputs);
            setAll(changed, before).verify();
            EXPECT_EQ(supervisorsOf(setAll(changed, after).verify()), supervisorsOf(setAll(fresh, after).verify()));
        }
}

TEST(CorrelatedDigital, withoutTheChassissShareItsRecordsKnowNoSlotsAndNoReset)
{
    tBench bench;
    usePlainCorrelatedDigitalExpert(bench.device("rack1"));
    tTestTask task(u"rack1/_port0/line0", lineInputs);
    setAll(task, onChange(u"rack1/_port0/line4")).verify();
    std::vector<uint32_t> lines;
    for (const auto* port : task.records<nKVDGR110::tImmedDigSettings>()) lines.push_back(port->lines);
    EXPECT_EQ(lines, (std::vector{0x01u, 0x10u}));
    EXPECT_TRUE(task.records<tKMODChassisImmedDigSettings>().empty());
    EXPECT_TRUE(task.records<nKVCHC100::tChassisDeviceResetSentinelSettings>().empty());
    EXPECT_FALSE(task.attribute(onChannels(), id::slotNumber));
}

}
