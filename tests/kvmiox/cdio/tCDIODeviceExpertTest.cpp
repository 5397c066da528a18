#include "fixtures/genericDigital.h"
#include "fixtures/refusedAllocations.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvdgru/digitalStreams.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/digitalTransferRecords.h"
#include "kvmiox/cdio/tCDIOChannelExpert.h"
#include "kvobxu/byteStreams.h"
#include "kvukpu/tDMAStreamSettings.h"
#include "sim/routing.h"

using namespace nKVMRX100;
using namespace nKVDGR100;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;
namespace id = attributes;

namespace
{

using tSettings = std::vector<std::pair<uint32_t, nKVVLU100::iValue>>;
using tTexts = std::vector<std::string>;

constexpr int32_t finite = 10178, singlePoint = 12522, clockedType = 10388, changesType = 12504;
constexpr int32_t dma = 10054, interrupts = 10204, programmedIO = 10264, usbBulk = 12590, noRegeneration = 10158;

nKVVLU100::iValue text(const char16_t* units)
{
    return tCaseInsensitiveWString(units);
}

nKVVLU100::iValue list(const char16_t* units)
{
    return tVector<tCaseInsensitiveWString>{units};
}

tSettings operator+(tSettings first, const tSettings& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

tSettings clockedOut()
{
    return {{id::sampleTimingType, clockedType}, {id::sampleClockSource, text(u"PFI0")}};
}

tSettings clockedIn()
{
    return clockedOut() + tSettings{{id::dioChannelFlag, 1}};
}

tSettings onChange(const char16_t* rising = u"rack1/_port0/line1")
{
    return {{id::sampleTimingType, changesType}, {id::dioChannelFlag, 1}, {id::risingEdgeLines, list(rising)}};
}

tTestTask& setAll(tTestTask& task, const tSettings& settings)
{
    for (const auto& [attribute, value] : settings) task.set(attribute, value);
    return task;
}

struct tBench : tTestBench
{
    explicit tBench(std::vector<std::string> products = {"kMOD-Q123"}) : tTestBench(products)
    {
        useCorrelatedDigitalExpert(device("rack1"));
    }

    // "tChangeDetectionSupervisor 1", for each operation since the last call.
    tTexts takeOperations()
    {
        tTexts operations;
        for (const nSimulation::tLogEntry& entry : log(tRequest::primitiveOperation))
            if (entry.target.find("Rout") == std::string::npos)
                operations.push_back(entry.target.substr(entry.target.rfind(':') + 1) + " " +
                                     std::to_string(entry.code));
        clearLog();
        return operations;
    }
};

TEST(CorrelatedDigital, noShippedProductHasTheSheetOfTheGenericExpert)
{
    tTestBench bench{"kMOD-Q123"};
    useCorrelatedDigitalExpertAsShipped(bench.device("rack1"));
    const tStatus2 refusal = tTestTask(u"rack1/_port0", lineInputs).takeStatus();
    EXPECT_EQ(refusal.code(), -223747);
    EXPECT_EQ(refusal.line(), 2897u);
}

TEST(CorrelatedDigital, settingsThatDoNotGoTogetherAreRefused)
{
    struct tCase
    {
        int32_t code;
        uint32_t line;
        bool isOutput;
        tSettings settings;
        const char* chassis = "kMOD-Q123";
        const char16_t* channel = u"rack1/_port0/line0:7";
    };
    constexpr bool in = false, out = true;
    const char* const usb = "kMOD-Q123";
    const char* const controller = "kFPX-Q108";
    const auto with = [](tSettings base, const tSettings& more) { return std::move(base) + more; };
    const tCase cases[] = {
        // On demand
        {-200997, 556, in, {{id::acquisitionType, singlePoint}}},
        {-200455, 964, in, {{id::diUsbRequestSize, 2048}}},
        {-200454, 988, out, {{id::doUsbRequestCount, 2}}},
        {-200218, 972, in, {{id::diTransferMechanism, usbBulk}}},
        {-200218, 996, out, {{id::doTransferMechanism, dma}}},
        {-200923, 1870, out, {{id::outputWaitMode, 12524}}},
        {-201130, 425, in, {{id::diMemoryMapEnable, 1}}, usb, u"rack1/_slot5/port0"},
        {0, 0, in, {{id::diMemoryMapEnable, 1}}, usb, u"rack1/_slot6/port0"},
        // Clocked
        {-200998, 577, in, with(clockedIn(), {{id::acquisitionType, singlePoint}})},
        {-200987, 593, in, with(clockedIn(), {{id::exportedSignal, 12487}})},
        {-201107, 1065, in, clockedIn(), usb, u"rack1/_slot5/port0"},
        {-201062, 1057, out, clockedOut(), usb, u"rack1/_slot5/port1"},
        {-200303, 1092, out, {{id::sampleTimingType, clockedType}}},
        {-201002, 1114, out,
         with(clockedOut(), {{id::sampleClockSource, text(u"80MHzTimebase")}, {id::sampleClockRate, 80e6 - 0.5}})},
        {0, 0, out, with(clockedOut(), {{id::sampleClockSource, text(u"100kHzTimebase")}, {id::sampleClockRate, 1e5}})},
        {200036, 1189, out, with(clockedOut(), {{id::sampleClockRate, 10.1e6}})},
        {-200839, 1134, in, clockedOut()},
        {-200077, 1178, out, with(clockedOut(), {{id::acquisitionType, finite}, {id::samplesPerChannel, 0}})},
        {-200077, 1178, in, with(clockedIn(), {{id::acquisitionType, finite}, {id::samplesPerChannel, 4294967295.0}})},
        // Mechanisms and buffers
        {-201026, 1265, in, with(clockedIn(), {{id::diTransferMechanism, programmedIO}})},
        {-201026, 1384, out, with(clockedOut(), {{id::doTransferMechanism, programmedIO}})},
        {-200216, 1478, in, with(clockedIn(), {{id::inputBufferSize, 0}, {id::diTransferMechanism, dma}})},
        {-200216, 1571, out, with(clockedOut(), {{id::outputBufferSize, 0}, {id::doTransferMechanism, usbBulk}})},
        {-200455, 1487, in, with(clockedIn(), {{id::inputBufferSize, 0}, {id::diUsbRequestCount, 2}})},
        {-200455, 1496, in, with(clockedIn(), {{id::inputBufferSize, 0}, {id::diUsbRequestSize, 2048}})},
        {-200454, 1580, out, with(clockedOut(), {{id::outputBufferSize, 0}, {id::doUsbRequestCount, 2}})},
        {-200454, 1589, out, with(clockedOut(), {{id::outputBufferSize, 0}, {id::doUsbRequestSize, 2048}})},
        {-200216, 1511, in, with(clockedIn(), {{id::inputBufferSize, 50}, {id::diTransferMechanism, programmedIO}}),
         controller},
        {-200216, 1603, out, with(clockedOut(), {{id::outputBufferSize, 50}, {id::doTransferMechanism, programmedIO}}),
         controller},
        {-50256, 661, in, with(clockedIn(), {{id::inputBufferSize, 0}})},
        {-50256, 387, out, with(clockedOut(), {{id::outputBufferSize, 0}})},
        {-50003, 192, in, with(clockedIn(), {{id::diTransferMechanism, interrupts}})},
        {-200877, 712, in, with(clockedIn(), {{id::inputBufferSize, 1000}, {id::inputBlockSize, 300}})},
        {-200877, 450, out, with(clockedOut(), {{id::outputBlockSize, 300}})},
        {-200341, 1413, out, with(clockedOut(), {{id::doUseOnlyOnboardMemory, 1}, {id::outputBufferSize, 2048}})},
        {-200656, 1421, out,
         with(clockedOut(), {{id::doUseOnlyOnboardMemory, 1}, {id::regenerationMode, noRegeneration}})},
        {-200341, 1433, out,
         with(clockedOut(),
              {{id::doUseOnlyOnboardMemory, 1}, {id::acquisitionType, finite}, {id::samplesPerChannel, 2048}})},
        {-200294, 1741, out,
         with(clockedOut(), {{id::doTransferMechanism, interrupts},
                             {id::regenerationMode, noRegeneration},
                             {id::outputBufferSize, 1023}})},
        // All samples fit into the FIFO, so only the builder refuses.
        {-50003, 169, out,
         with(clockedOut(), {{id::doTransferMechanism, interrupts},
                             {id::regenerationMode, noRegeneration},
                             {id::acquisitionType, finite},
                             {id::outputBufferSize, 1023}})},
        // Enough for half the FIFO, so only the builder refuses.
        {-50003, 169, out,
         with(clockedOut(), {{id::doTransferMechanism, interrupts},
                             {id::regenerationMode, noRegeneration},
                             {id::outputBufferSize, 1024}})},
        // Change detection
        {-200077, 464, out, {{id::sampleTimingType, changesType}}},
        {-200751, 731, in, {{id::sampleTimingType, changesType}}},
        {-201020, 885, in, onChange(u"rack1/_slot6/port0/line0")},
        {-200690, 492, in, with(onChange(), {{id::acquisitionType, singlePoint}, {id::inputBufferSize, 10}})},
        {-200216, 497, in, with(onChange(), {{id::diTransferMechanism, programmedIO}, {id::inputBufferSize, 10}})},
        {-200216, 516, in, with(onChange(), {{id::diTransferMechanism, dma}, {id::inputBufferSize, 0}})},
        {-200996, 522, in, with(onChange(), {{id::diTransferMechanism, dma}, {id::acquisitionType, singlePoint}})},
    };
    for (const tCase& one : cases)
    {
        SCOPED_TRACE("row " + std::to_string(&one - cases));
        const tBench bench({one.chassis});
        tTestTask task(one.channel, one.isOutput ? lineOutputs : lineInputs);
        const tStatus2 outcome = setAll(task, one.settings).verify().takeStatus();
        EXPECT_EQ(outcome.code(), one.code) << descriptionText(outcome);
        EXPECT_EQ(outcome.line(), one.line);
    }
}

TEST(CorrelatedDigital, aRefusedLineIsNamedAsItsModuleKnowsItWithTheSlotsThatWouldDo)
{
    const tBench bench({"kMOD-Q123", "kMOD-Q123"});
    tTestTask task(u"rack1/_slot5/port0/line3", lineInputs);
    const std::string explanation = descriptionText(setAll(task, clockedIn()).verify().takeStatus());
    for (const char* part : {"port0/line3", "288:5", "19:[1, 2, 3, 4]"})
        EXPECT_NE(explanation.find(part), std::string::npos) << explanation;

    EXPECT_EQ(setAll(task, onChange(u"rack2/_port0/line0")).verify().takeCode(), -200648);
    EXPECT_EQ(setAll(task, onChange(u"nowhere/_port0/line0")).verify().takeCode(), -200220);
}

TEST(CorrelatedDigital, theChannelsOfATaskAgreeOnTheirTransfer)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0/line0:1", {.type = values::channelType::digitalInput, .name = u"pin"});
    const tStatus2 refusal = task.set(onChannels(u"pin1"), id::diTransferCondition, 10237).verify().takeStatus();
    EXPECT_EQ(refusal.code(), -200106);
    EXPECT_EQ(refusal.line(), 187u);
    for (const char* part : {"43:attribute 8804", "pin1"})
        EXPECT_NE(descriptionText(refusal).find(part), std::string::npos) << descriptionText(refusal);

    // The same value, but on one channel it is the user's wish.
    task.set(id::diTransferCondition, 10237).set(onChannels(u"pin1"), id::diUsbRequestCount, 4);
    EXPECT_EQ(task.verify().takeCode(), -200455);
}

TEST(CorrelatedDigital, attributesAreThoseOfTheDirectionAndTheBus)
{
    tBench bench({"kMOD-Q123", "kFPX-Q108"});
    useCorrelatedDigitalExpert(bench.device("rack2"));
    tTestTask input(u"rack1/_port0", lineInputs), output(u"rack1/_port0", lineOutputs), open(u"rack1/_port0"),
        offUsb(u"rack2/_port0", lineInputs);
    const struct
    {
        uint32_t attribute;
        std::array<bool, 4> served;
    } rows[] = {
        {id::diTransferMechanism, {true, false, true, true}}, {id::doTransferMechanism, {false, true, true, false}},
        {id::diUsbRequestSize, {true, true, true, false}},    {id::inputBufferSize, {true, false, true, true}},
        {id::regenerationMode, {false, true, false, false}},  {id::risingEdgeLines, {true, false, true, true}},
        {id::syncUnlockBehavior, {true, true, true, true}},   {id::dioModuleStatus, {false, false, false, false}}};
    for (const auto& row : rows)
    {
        const auto has = [&](tTestTask& task) { return task.attribute(nKVEXL200::anywhere, row.attribute) != nullptr; };
        EXPECT_EQ((std::array{has(input), has(output), has(open), has(offUsb)}), row.served) << row.attribute;
    }

    open.set(id::channelType, 10152);
    EXPECT_EQ(open.verify().takeCode(), -223752);
}

TEST(CorrelatedDigital, theDefaultBufferHoldsTheTaskOrOneSecond)
{
    const struct
    {
        tSettings settings;
        uint64_t size;
    } cases[] = {{{{id::samplesPerChannel, 500}}, 10000},
                 {{{id::samplesPerChannel, 50000}}, 50000},
                 {{{id::sampleClockRate, 2e5}}, 200000},
                 {{{id::acquisitionType, finite}, {id::samplesPerChannel, 20}}, 34},
                 {{{id::inputBufferSize, 7}}, 7}};
    const tBench bench;
    for (const auto& one : cases)
    {
        tTestTask task(u"rack1/_port0", lineInputs);
        EXPECT_EQ(setAll(task, clockedIn() + one.settings).get<uint64_t>(id::inputBufferSize), one.size);
        EXPECT_EQ(task.records<tDMAStreamSettings>().at(0)->bufferScans(), one.size);
    }
    tTestTask output(u"rack1/_port0", lineOutputs);
    EXPECT_EQ(setAll(output, clockedOut()).get<uint64_t>(id::outputBufferSize), 1000u);
}

TEST(CorrelatedDigital, clockedInputRoutesItsClockAndStartsItsStreamFirst)
{
    tBench bench;
    tTestTask task(u"rack1/_port0", lineInputs);
    setAll(task, clockedIn() + tSettings{{id::sampleClockActiveEdge, 10171},
                                         {id::sampleClockExportTerminals, list(u"PFI1")},
                                         {id::acquisitionType, finite},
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
    EXPECT_EQ(stream.number(tDMASetting::sleepMilliseconds), 29u);
    EXPECT_EQ(stream.number(tDMASetting::requestSize), 32768u);
    EXPECT_FALSE(stream.isEndless());
    EXPECT_FALSE(stream.overwrites());
    const tCDI_DMATransferSettings& transfer = *task.records<tCDI_DMATransferSettings>().at(0);
    EXPECT_EQ(transfer.firstDMAResult, stream.getRuntimePrimitiveID(task.status));
    EXPECT_EQ(transfer.endpoint.getName().units(), "TandemEndpointManager");
    EXPECT_EQ(transfer.finite, 1);
    EXPECT_EQ(task.get<int>(id::inputOverflow), 0);

    task.unreserve();
    const std::string port = "tKMODChassisDigSupervisor ", link = "tTandemInputBulkTransferSupervisor ",
                      buffer = "tDMAInputStreamSupervisor ";
    EXPECT_EQ(bench.takeOperations(),
              (tTexts{port + "1", link + "1", buffer + "1", buffer + "2", link + "4100", link + "2", link + "3",
                      link + "4101", buffer + "3", buffer + "4", link + "4", port + "4"}));
    EXPECT_EQ(task.peek<int>(onTiming(), id::inputOverflow), 0);
    EXPECT_EQ(task.takeCode(), -200973);
    EXPECT_TRUE(task.set(id::overwriteMode, 10252).verify().records<tDMAStreamSettings>().at(0)->overwrites());
}

TEST(CorrelatedDigital, clockedOutputTellsItsTransferWhereItEnds)
{
    const struct
    {
        tSettings settings;
        std::array<int32_t, 3> modeCountAndThreshold;
        uint64_t samplesOverTheBus;
    } cases[] = {
        {{}, {0, 0, 0}, 1000},
        {{{id::acquisitionType, finite}, {id::samplesPerChannel, 300}}, {1, 300, 2047}, 300},
        {{{id::acquisitionType, finite}, {id::doTransferCondition, 10239}}, {1, 1000, 1024}, 1000},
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
    EXPECT_EQ(nSimulation::connections(), tTexts{"/rack1/PFI0 -> /rack1/do/SampleClock"});

    task.unreserve();
    tTexts operations = bench.takeOperations();
    std::erase_if(operations, [](const std::string& one) { return one.find("Output") == std::string::npos; });
    const std::string link = "tTandemOutputBulkTransferSupervisor ", buffer = "tDMAOutputStreamSupervisor ";
    EXPECT_EQ(operations, (tTexts{buffer + "1", link + "1", link + "4100", buffer + "2", link + "2", link + "3",
                                  buffer + "3", link + "4101", link + "4", buffer + "4"}));
}

TEST(CorrelatedDigital, changeDetectionWatchesLinesInsideAndOutsideTheTask)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0/line0:3", lineInputs);
    setAll(task, onChange(u"rack1/_port0/line1, rack1/_port0/line8:9") +
                     tSettings{{id::fallingEdgeLines, list(u"rack1/_port0/line1:2, rack1/_port0/line31")},
                               {id::changeDetectionExportTerminals, list(u"PFI1")}});
    task.commit();
    EXPECT_EQ(nSimulation::connections(), (tTexts{"/rack1/ChangeDetectionEvent -> /rack1/PFI1",
                                                  "/rack1/ChangeDetectionEvent -> /rack1/di/SampleClock"}));
    const tChangeDetectionSettings* detection = task.records<tChangeDetectionSettings>().at(0);
    EXPECT_EQ(detection->risingEdgeLines, 0x302u);
    EXPECT_EQ(detection->fallingEdgeLines, 0x80000006u);
    EXPECT_EQ(detection->dmaSourceID,
              task.records<tCDI_DMATransferSettings>().at(0)->getRuntimePrimitiveID(task.status));
    const auto outsideLines = [&] {
        for (const auto* port : task.records<tKMODChassisImmedDigSettings>())
            if (port->claimedLines == 0) return port->wordPairs.empty() ? port->lines : 0;
        return 0u;
    };
    EXPECT_EQ(outsideLines(), 0x80000300u);

    // Each builder that takes over publishes them again.
    EXPECT_EQ(task.set(id::sampleTimingType, 10390).verify().records<tChangeDetectionSettings>().size(), 0u);
    task.set(id::sampleTimingType, changesType).verify();
    EXPECT_EQ(outsideLines(), 0x80000300u);

    detection = task.set(id::risingEdgeLines, list(u"")).verify().records<tChangeDetectionSettings>().at(0);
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
    EXPECT_EQ(bench.takeOperations(), (tTexts{port + "1", link + "1", port + "1", detection + "1", buffer + "1",
                                              buffer + "2", link + "4100", link + "2", detection + "2"}));
    // The outside lines have no command on the way down, and go with the runtime.
    task.unreserve();
    EXPECT_EQ(bench.takeOperations(), (tTexts{link + "3", link + "4101", detection + "3", buffer + "3", buffer + "4",
                                              detection + "4", link + "4", port + "4", port + "4"}));
}

TEST(CorrelatedDigital, aTaskOnAnotherHostIgnoresALossOfSynchronisation)
{
    tBench bench;
    EXPECT_EQ(tTestTask(u"rack1/_port0", lineInputs).peek<int32_t>(onChannels(), id::syncUnlockBehavior), 15862);

    bench.device("rack1").host = bench.addHost("far").name;
    tStatus2 status;
    nKVEXL200::tTask task("far");
    task.createChannels(u"rack1/_port0", lineInputs, status);
    EXPECT_EQ(task.getAttribute(onChannels(), id::syncUnlockBehavior, status).convertTo<int32_t>(status), 16129);
    EXPECT_EQ(status.code(), 0);
}

TEST(CorrelatedDigital, changeDetectionWithoutABufferReadsThePortsAtEachChange)
{
    tBench bench;
    tTestTask task(u"rack1/_slot2/port0/line0:3", lineInputs);
    setAll(task, onChange() + tSettings{{id::inputBufferSize, 0}}).verify();
    EXPECT_EQ(task.get<int32_t>(id::diTransferMechanism), programmedIO);
    EXPECT_TRUE(task.records<tSplittingCombiningSettings>().empty());
    EXPECT_TRUE(task.records<tDMAStreamSettings>().empty());
    EXPECT_EQ(task.records<tChangeDetectionSettings>().at(0)->immediateSourceID,
              task.records<tImmedDigStreamSettings>().at(0)->getRuntimePrimitiveID(task.status));
    EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().at(0)->resource.getName().units(), "ImmedDigLatchingPrim");

    task.add(u"rack1/_port0", lineInputs).start();
    const tSplittingCombiningSettings& combining = *task.records<tSplittingCombiningSettings>().at(0);
    ASSERT_EQ(combining.parts.size(), 2u);
    EXPECT_EQ((std::array{combining.parts[0].bytes, combining.parts[1].bytes}), (std::array{4u, 1u}));
    const tChangeDetectionSettings& detection = *task.records<tChangeDetectionSettings>().at(0);
    EXPECT_EQ(detection.immediateSourceID, combining.getRuntimePrimitiveID(task.status));
    EXPECT_EQ(detection.sampleBytes, 5u);
    EXPECT_EQ(detection.usesDMA, 0u);

    bench.answer("nKVMRX100::tChangeDetectionSupervisor", 256, bytesOf(uint32_t{7}));
    EXPECT_EQ(task.get<int>(id::inputOverflow), 1);
}

TEST(CorrelatedDigital, afterAChangeOfTimingATaskHasTheRecordsOfOneThatBeganSo)
{
    const tBench bench;
    const auto supervisorsOf = [](tTestTask& task) {
        tTexts names;
        for (const auto& record : task.verify().task.records()) names.emplace_back(record.supervisorClassName.units());
        std::ranges::sort(names);
        return names;
    };
    const tSettings timings[] = {{{id::sampleTimingType, 10390}, {id::acquisitionType, finite}},
                                 clockedIn() + tSettings{{id::acquisitionType, finite}},
                                 onChange() + tSettings{{id::acquisitionType, finite}},
                                 onChange() + tSettings{{id::acquisitionType, singlePoint}}};
    for (const tSettings& before : timings)
        for (const tSettings& after : timings)
        {
            SCOPED_TRACE(std::to_string(&before - timings) + " to " + std::to_string(&after - timings));
            tTestTask fresh(u"rack1/_port0/line4:7", lineInputs), changed(u"rack1/_port0/line4:7", lineInputs);
            setAll(changed, before).verify();
            EXPECT_EQ(supervisorsOf(setAll(changed, after)), supervisorsOf(setAll(fresh, after)));
        }
}

TEST(CorrelatedDigital, aClockedTaskThatTurnsRoundGetsTheStreamOfItsNewDirection)
{
    const tBench bench;
    tTestTask task;
    task.task.createChannel({u"former", u"rack1", {u"_port0"}}, u"owner", task.status);
    task.set(onChannels(u"former"), id::channelType, values::channelType::digitalInput);
    task.set(onChannels(u"former"), id::dioChannelFlag, 1);
    setAll(task, clockedOut()).verify();
    task.task.removeChannel(u"former", u"owner", task.status);

    task.add(u"rack1/_port0", lineOutputs).verify();
    EXPECT_TRUE(task.records<tCDI_DMATransferSettings>().empty());
    EXPECT_EQ(task.records<tCDO_DMATransferSettings>().size(), 1u);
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

TEST(CorrelatedDigital, aStoredTaskHasWhatTheUserSetOfDeviceAndTiming)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0", lineInputs);
    setAll(task, {{id::acquisitionType, finite}, {id::inputWaitTime, 0.5}, {id::sampleClockRate, 50.0}}).verify();
    nKVEXL200::iDeviceExpert& device = *task.task.experts().nodes()[0].expert;
    auto& timing = *castTo<nKVEXL200::iTimingExpert>(&device);
    EXPECT_EQ(storedAttributes([&](iObjectWriter& out) { device.exportDeviceAttributes(out, task.status); }),
              std::vector{id::inputWaitTime});
    EXPECT_EQ(storedAttributes([&](iObjectWriter& out) { timing.exportTimingAttributes(out, task.status); }),
              (std::vector{id::sampleClockRate, id::acquisitionType}));
}

TEST(CorrelatedDigital, theRecordOfAPortNamesTheSlotsBehindItsLines)
{
    tBench bench({"kMOD-Q123", "", "kMOD-Q198"});
    const auto slotsOf = [](const char16_t* lines) {
        tTestTask task(lines, lineInputs);
        std::vector<std::pair<uint32_t, uint32_t>> slots;
        for (const auto& one : task.verify().records<tKMODChassisImmedDigSettings>().at(0)->wordPairs)
            slots.emplace_back(one.slot, one.lines);
        return slots;
    };
    using tSlots = std::vector<std::pair<uint32_t, uint32_t>>;
    EXPECT_EQ(slotsOf(u"rack1/_port1/line0:7"), (tSlots{{0, 0xFF}}));
    EXPECT_EQ(slotsOf(u"rack1/_port0/line6:9, rack1/_port0/line31"), (tSlots{{4, 0xC0}, {5, 3}, {7, 0x80}}));
    EXPECT_EQ(slotsOf(u"rack1/_slot8/port0/line1"), (tSlots{{7, 2}}));
    EXPECT_EQ(slotsOf(u"rack1/_slot2/port1/line20"), (tSlots{{1, 1u << 20}}));

    tTestTask serial(u"rack1/_slot2/port1", lineInputs);
    const tGeneralIdentifier& module = serial.verify().records<tKMODChassisImmedDigSettings>().at(0)->moduleResource;
    EXPECT_EQ(module.getGUID(), bench.device("mod1").guid);
    EXPECT_EQ(module.getName().units(), "kMODCartridgeSerialDIOPrim");
}

// The modules' own compile needs the timing chip's experts, so the steps before it are taken by hand.
TEST(CorrelatedDigital, aChassisAndItsSerialModuleLearnOfEachOther)
{
    tBench bench({"kMOD-Q123", "", "kMOD-Q217"});
    hangOnCorrelatedDigitalExpert(bench.device("mod1"));
    tTestTask task(u"mod1/port0/line2", lineOutputs);
    task.set(id::doLinePeriod, 0.1);
    ASSERT_EQ(task.status.code(), 0) << descriptionText(task.status);
    nKVEXL200::iDeviceExpert &chassis = *task.task.experts().nodes()[0].expert,
                             &module = *task.task.experts().nodes()[1].expert;
    module.analyzeChannels(task.status);
    chassis.analyzeChannels(task.status);
    chassis.compile(task.status);

    const tKMODChassisImmedDigSettings& port = *task.records<tKMODChassisImmedDigSettings>().at(0);
    EXPECT_EQ(port.spiID, task.peek<uint32_t>(onChannels(), id::dioSPISettingsID));
    EXPECT_NE(port.spiID, noRuntimePrimitiveID);
    ASSERT_GT(port.linePeriodTicks.size(), 2u);
    EXPECT_EQ(port.linePeriodTicks[2], 5u);
    EXPECT_EQ(task.peek<uint32_t>(onDevice(u"mod1"), id::dioImmediatePrimitiveID),
              port.getRuntimePrimitiveID(task.status));
    EXPECT_TRUE(task.attribute(onDevice(), id::dioModuleStatus));
}

TEST(CorrelatedDigital, anAttributeOfLinesIsStoredOnceWhenTheyAgreeAndElseAsAList)
{
    struct tChannel : nKVMEX100::tCDIOChannelExpert
    {
        static nKVMEX100::tCDIOLineAttributes& line(nKVEXL200::iChannelExpert* channel, size_t index)
        {
            auto& lines = castTo<tCDIOChannelExpert>(channel)->*&tChannel::_lines;
            return castTo<tCDIOLineInfo>(lines[index].get())->attributes;
        }
    };
    const tBench bench;
    tTestTask task(u"rack1/_port0/line0:1", {.asOneChannel = true});
    nKVEXL200::iChannelExpert* channel = task.task.channels()[0]->expert;
    const auto stored = [&] {
        tVector<uint8_t> bytes;
        nKVOBX100::tByteWriter out(bytes);
        channel->exportChannelAttributes(out, task.status);
        return nSimulation::tBytes(bytes.begin(), bytes.end());
    };
    EXPECT_TRUE(stored().empty());

    tChannel::line(channel, 1).minimumPulseWidth.set(attributeState::setByUser, 2.5, task.status);
    const nSimulation::tBytes asList = stored();
    ASSERT_EQ(asList.size(), 2 + 4 + 2 * 18 + 2u);
    EXPECT_EQ((nSimulation::tBytes{asList.begin(), asList.begin() + 6}), (nSimulation::tBytes{16, 0, 40, 0, 0, 0}));
    EXPECT_EQ(asList.back(), 0xFF);

    tChannel::line(channel, 0).minimumPulseWidth.set(attributeState::setByUser, 2.5, task.status);
    EXPECT_EQ(stored().size(), 18u);
}

TEST(CorrelatedDigital, aRefusedRequestOrAllocationLeavesNothingBehind)
{
    tBench bench;
    const tCaseInsensitiveWString clock = u"PFI0";
    const auto flow = [&](bool isOutput) {
        tStatus2 status;
        nKVEXL200::tTask task;
        const auto setAndStart = [&](uint32_t attribute, const nKVVLU100::iValue& value) {
            task.setAttribute(nKVEXL200::anywhere, attribute, value, status);
            task.start(status);
            task.unreserve(status);
        };
        task.createChannels(u"rack1/_port0/line0:1", isOutput ? lineOutputs : lineInputs, status);
        setAndStart(id::sampleClockSource, clock);
        if (!isOutput) task.setAttribute(onChannels(), id::dioChannelFlag, 1, status);
        if (!isOutput) task.setAttribute(onTiming(), id::risingEdgeLines, list(u"rack1/_port0/line1:2"), status);
        task.setAttribute(onTiming(), id::sampleTimingType, isOutput ? clockedType : changesType, status);
        task.commit(status);
        if (!isOutput) setAndStart(id::inputBufferSize, 0);
        task.unreserve(status);
        return status.code();
    };
    for (const bool isOutput : {false, true})
    {
        ASSERT_EQ(flow(isOutput), 0);
        expectEveryRefusedAllocationReported([&] { return flow(isOutput); });
        for (const tRequest kind : {tRequest::primitiveOperation, tRequest::runtimeStep})
            bench.expectEveryRefusalReported(kind, [&] { return flow(isOutput); });
    }
}

}
