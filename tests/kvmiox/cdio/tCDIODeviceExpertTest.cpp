/*
 * Checks what the generic correlated expert accepts, refuses, defaults to and stores. Most tests
 * set attributes on a task, verify it and compare the status, a value read back or a field of the
 * published records. A large table holds the refusals by code and line, and smaller ones the
 * attributes served and the default buffer sizes. Towards the end a chassis and a module are
 * compiled together by hand, and whole task runs are repeated with requests and allocations
 * refused.
 */
#include "fixtures/refusedAllocations.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/cdio/correlatedCases.h"
#include "kvmiox/cdio/tCDIOChannelExpert.h"
#include "kvobxu/byteStreams.h"
#include "kvukpu/tDMAStreamSettings.h"

using namespace correlatedCases;
using namespace nKVMRX100;
using nKVUKPRL100::tDMAStreamSettings;

namespace
{

TEST(CorrelatedDigital, noShippedProductHasTheSheetOfTheGenericExpert)
{
    // A plain tTestBench, since tBench would install the generic expert in its constructor.
    tTestBench bench{"kMOD-Q123"};
    useCorrelatedDigitalExpertAsShipped(bench.device("rack1"));
    // The refusal comes while the channels are created, so there is nothing to set or verify.
    const tStatus2 refusal = tTestTask(u"rack1/_port0", lineInputs).takeStatus();
    EXPECT_EQ(refusal.code(), -223747);
    EXPECT_EQ(refusal.line(), 2897u);
}

TEST(CorrelatedDigital, settingsThatDoNotGoTogetherAreRefused)
{
    struct tCase
    {
        int32_t code;
        // Several refusals share a code, for example -50003 at 169 and at 192. The line shows that
        // the intended check refused and not another one before it.
        uint32_t line;
        bool isOutput;
        tSettings settings;
        // Rows that name neither chassis nor channel use these two.
        const char* chassis = "kMOD-Q123";
        const char16_t* channel = u"rack1/_port0/line0:7";
    };
    constexpr bool in = false, out = true;
    const char* const usb = "kMOD-Q123";
    const char* const controller = "kFPX-Q108";
    // What is in more has to win over the same attribute in base: the timebase rows replace the
    // PFI0 of clockedOut().
    const auto with = [](tSettings base, const tSettings& more) { return std::move(base) + more; };
    // Several rows sit right at a limit. A sample count of 0 is refused, and so is 4294967295. A
    // block of 300 does not divide a buffer of 1000, which for the output row is the default size.
    // The onboard memory rows ask for 2048 samples, one more than the FIFO's 2047.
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
         with(clockedOut(), {{id::sampleClockSource, u"80MHzTimebase"}, {id::sampleClockRate, 80e6 - 0.5}})},
        {0, 0, out, with(clockedOut(), {{id::sampleClockSource, u"100kHzTimebase"}, {id::sampleClockRate, 1e5}})},
        {200036, 1189, out, with(clockedOut(), {{id::sampleClockRate, 10.1e6}})},
        {-200839, 1134, in, clockedOut()},
        {-200077, 1178, out, with(clockedOut(), {{id::acquisitionType, finiteType}, {id::samplesPerChannel, 0}})},
        {-200077, 1178, in,
         with(clockedIn(), {{id::acquisitionType, finiteType}, {id::samplesPerChannel, 4294967295.0}})},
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
              {{id::doUseOnlyOnboardMemory, 1}, {id::acquisitionType, finiteType}, {id::samplesPerChannel, 2048}})},
        {-200294, 1741, out,
         with(clockedOut(), {{id::doTransferMechanism, interrupts},
                             {id::regenerationMode, noRegeneration},
                             {id::outputBufferSize, 1023}})},
        // All samples fit into the FIFO, so only the builder refuses.
        {-50003, 169, out,
         with(clockedOut(), {{id::doTransferMechanism, interrupts},
                             {id::regenerationMode, noRegeneration},
                             {id::acquisitionType, finiteType},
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
        // Bench and task are new for each row, so that no setting of one row reaches the next.
        const tBench bench({one.chassis});
        tTestTask task(one.channel, one.isOutput ? lineOutputs : lineInputs);
        // Verifying is enough to meet these refusals, so the task is never started.
        const tStatus2 outcome = setAll(task, one.settings).verify().takeStatus();
        EXPECT_EQ(outcome.code(), one.code) << descriptionText(outcome);
        EXPECT_EQ(outcome.line(), one.line);
    }
}

TEST(CorrelatedDigital, aRefusedLineIsNamedAsItsModuleKnowsItWithTheSlotsThatWouldDo)
{
    // The second chassis is there to be rack2 below: a device that exists but is not the task's.
    const tBench bench({"kMOD-Q123", "kMOD-Q123"});
    tTestTask task(u"rack1/_slot5/port0/line3", lineInputs);
    const std::string explanation = descriptionText(setAll(task, clockedIn()).verify().takeStatus());
    // The line appears as the module names it, then the slot it is in, 5, and the slots that can
    // be clocked, 1 to 4.
    for (const char* part : {"port0/line3", "288:5", "19:[1, 2, 3, 4]"})
        EXPECT_NE(explanation.find(part), std::string::npos) << explanation;

    // A line on another device and a line on no known device are refused with different codes.
    EXPECT_EQ(setAll(task, onChange(u"rack2/_port0/line0")).verify().takeCode(), -200648);
    EXPECT_EQ(setAll(task, onChange(u"nowhere/_port0/line0")).verify().takeCode(), -200220);
}

TEST(CorrelatedDigital, theChannelsOfATaskAgreeOnTheirTransfer)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0/line0:1", {.type = values::channelType::digitalInput, .name = u"pin"});
    task.set(onChannels(u"pin0"), id::diTransferCondition, 10241);
    // The first channel already has another value, so this one is in conflict and is the one named
    // in the refusal.
    const tStatus2 refusal = task.set(onChannels(u"pin1"), id::diTransferCondition, 10237).verify().takeStatus();
    EXPECT_EQ(refusal.code(), -200106);
    EXPECT_EQ(refusal.line(), 187u);
    for (const char* part : {"43:attribute 8804", "pin1"}) EXPECT_TRUE(mentions(refusal, part));

    // What is set on one channel holds for all.
    task.reset(id::diTransferCondition).set(onChannels(u"pin1"), id::diUsbRequestCount, 4);
    // The reset takes away the conflict from above. The request count then reaches the whole task,
    // which has no stream to use it and refuses it like the on-demand rows of the table.
    EXPECT_EQ(task.verify().takeCode(), -200455);
}

TEST(CorrelatedDigital, attributesAreThoseOfTheDirectionAndTheBus)
{
    tBench bench({"kMOD-Q123", "kFPX-Q108"});
    // tBench gives the generic expert to rack1 alone, so the second chassis has to be switched
    // over as well.
    useCorrelatedDigitalExpert(bench.device("rack2"));
    // The third task is created without a direction. It serves the transfer mechanisms of both
    // directions, but the buffer and edge attributes of an input and not the regeneration of an
    // output.
    tTestTask input(u"rack1/_port0", lineInputs), output(u"rack1/_port0", lineOutputs), open(u"rack1/_port0"),
        offUsb(u"rack2/_port0", lineInputs);
    const struct
    {
        uint32_t attribute;
        // In the order input, output, open, off USB.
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
    // A channel without a direction cannot be given one through the attribute: verifying refuses
    // it.
    EXPECT_EQ(open.verify().takeCode(), -223752);
}

// Without a size from the user, a continuous task gets the largest of 10000, its samples per
// channel and one second of samples: 500 samples give 10000, 50000 give 50000, and a rate of 2e5
// gives 200000. A finite task of 20 samples gets 34, and a size the user sets is kept even when it
// is as small as 7.
TEST(CorrelatedDigital, theDefaultBufferHoldsTheTaskOrOneSecond)
{
    const struct
    {
        tSettings settings;
        uint64_t size;
    } cases[] = {{{{id::samplesPerChannel, 500}}, 10000},
                 {{{id::samplesPerChannel, 50000}}, 50000},
                 {{{id::sampleClockRate, 2e5}}, 200000},
                 {{{id::acquisitionType, finiteType}, {id::samplesPerChannel, 20}}, 34},
                 {{{id::inputBufferSize, 7}}, 7}};
    const tBench bench;
    for (const auto& one : cases)
    {
        tTestTask task(u"rack1/_port0", lineInputs);
        EXPECT_EQ(setAll(task, clockedIn() + one.settings).get<uint64_t>(id::inputBufferSize), one.size);
        // The stream record has to agree with the attribute, or the buffer would differ from what
        // the user is told.
        EXPECT_EQ(task.records<tDMAStreamSettings>().at(0)->bufferScans(), one.size);
    }
    tTestTask output(u"rack1/_port0", lineOutputs);
    EXPECT_EQ(setAll(output, clockedOut()).get<uint64_t>(id::outputBufferSize), 1000u);
}

TEST(CorrelatedDigital, aTaskOnAnotherHostIgnoresALossOfSynchronisation)
{
    tBench bench;
    // The default on the local host, read before the device is moved.
    EXPECT_EQ(tTestTask(u"rack1/_port0", lineInputs).peek<int32_t>(onChannels(), id::syncUnlockBehavior), 15862);

    // Moving the device to the second host changes the default to 16129. The task below is created
    // on that host too.
    bench.device("rack1").host = bench.addHost("far").name;
    tStatus2 status;
    nKVEXL200::tTask task("far");
    task.createChannels(u"rack1/_port0", lineInputs, status);
    EXPECT_EQ(task.getAttribute(onChannels(), id::syncUnlockBehavior, status).convertTo<int32_t>(status), 16129);
    EXPECT_EQ(status.code(), 0);
}

TEST(CorrelatedDigital, aStoredTaskHasWhatTheUserSetOfDeviceAndTiming)
{
    const tBench bench;
    tTestTask task(u"rack1/_port0", lineInputs);
    setAll(task, {{id::acquisitionType, finiteType}, {id::inputWaitTime, 0.5}, {id::sampleClockRate, 50.0}}).verify();
    // The task has one device, and its expert also serves as the timing expert, which the cast on
    // the next line relies on.
    nKVEXL200::iDeviceExpert& device = *task.task.experts().nodes()[0].expert;
    auto& timing = *castTo<nKVEXL200::iTimingExpert>(&device);
    // The two exports split the settings between them, so that a stored attribute is not written
    // twice.
    EXPECT_EQ(storedAttributes([&](iObjectWriter& out) { device.exportDeviceAttributes(out, task.status); }),
              std::vector{id::inputWaitTime});
    // The order is the expert's own: the rate comes before the acquisition type, although it was
    // set after it.
    EXPECT_EQ(storedAttributes([&](iObjectWriter& out) { timing.exportTimingAttributes(out, task.status); }),
              (std::vector{id::sampleClockRate, id::acquisitionType}));
}

TEST(CorrelatedDigital, theRecordOfAPortNamesTheSlotsBehindItsLines)
{
    tBench bench({"kMOD-Q123", "", "kMOD-Q198"});
    const auto slotsOf = [](const char16_t* lines) {
        tTestTask task(lines, lineInputs);
        std::vector<std::pair<uint32_t, uint32_t>> slots;
        for (const auto& one : task.verify().records<tKMODChassisImmedDigSettings>().at(0)->linesBySlot)
            slots.emplace_back(one.slot, one.lines);
        return slots;
    };
    using tSlots = std::vector<std::pair<uint32_t, uint32_t>>;
    EXPECT_EQ(slotsOf(u"rack1/_port1/line0:7"), (tSlots{{0, 0xFF}}));
    EXPECT_EQ(slotsOf(u"rack1/_port0/line6:9, rack1/_port0/line31"), (tSlots{{4, 0xC0}, {5, 3}, {7, 0x80}}));
    EXPECT_EQ(slotsOf(u"rack1/_slot8/port0/line1"), (tSlots{{7, 2}}));
    EXPECT_EQ(slotsOf(u"rack1/_slot2/port1/line20"), (tSlots{{1, 1u << 20}}));

    // For the serial port the record also names the module behind it, here mod1, found by its
    // GUID.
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
    // The chassis is the first node and the module the second, although the task names the module
    // alone.
    nKVEXL200::iDeviceExpert &chassis = *task.task.experts().nodes()[0].expert,
                             &module = *task.task.experts().nodes()[1].expert;
    // Both experts analyse their channels before the chassis compiles, because its record takes up
    // the module's SPI settings and line periods.
    module.analyzeChannels(task.status);
    chassis.analyzeChannels(task.status);
    chassis.compile(task.status);

    const tKMODChassisImmedDigSettings& port = *task.records<tKMODChassisImmedDigSettings>().at(0);
    // The link runs both ways: the port's record carries the ID of the module's SPI settings, and
    // further down the module holds the ID of that record.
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
    // Derives from the channel expert just to reach its protected _lines. The pointer to member,
    // named through the derived class, has the base class's type and so works on the real expert,
    // which is no tChannel.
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
    // With nothing set by the user, nothing is written, not even an empty list.
    EXPECT_TRUE(stored().empty());

    tChannel::line(channel, 1).minimumPulseWidth.set(attributeState::setByUser, 2.5, task.status);
    const nSimulation::tBytes asList = stored();
    // One line set and one not means that they disagree, so both are written with 18 bytes each,
    // 44 bytes in all. The size after the first two bytes is 40, low byte first.
    ASSERT_EQ(asList.size(), 2 + 4 + 2 * 18 + 2u);
    EXPECT_EQ((nSimulation::tBytes{asList.begin(), asList.begin() + 6}), (nSimulation::tBytes{16, 0, 40, 0, 0, 0}));
    EXPECT_EQ(asList.back(), 0xFF);

    tChannel::line(channel, 0).minimumPulseWidth.set(attributeState::setByUser, 2.5, task.status);
    // Now that both lines hold 2.5, a single entry of 18 bytes replaces the list.
    EXPECT_EQ(stored().size(), 18u);
}

TEST(CorrelatedDigital, aRefusedRequestOrAllocationLeavesNothingBehind)
{
    tBench bench;
    // Made outside the flow, so that its own allocation is not among those refused.
    const tCaseInsensitiveWString clock = u"PFI0";
    // Runs a whole life of a task and returns its code. It is repeated many times, so status and
    // task are created anew on each run. An input goes through its first timing, then change
    // detection with a buffer, and finally without one; an output ends with the clocked commit.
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
        // The flag and the lines must be set before the timing type changes to change detection
        // and the task is committed.
        if (!isOutput) task.setAttribute(onChannels(), id::dioChannelFlag, 1, status);
        if (!isOutput) task.setAttribute(onTiming(), id::risingEdgeLines, nameList(u"rack1/_port0/line1:2"), status);
        task.setAttribute(onTiming(), id::sampleTimingType, isOutput ? clockedType : changesType, status);
        task.commit(status);
        // A buffer size of 0 sends the second start down the path without DMA.
        if (!isOutput) setAndStart(id::inputBufferSize, 0);
        task.unreserve(status);
        return status.code();
    };
    for (const bool isOutput : {false, true})
    {
        // The undisturbed run has to succeed first. Otherwise an error in a later run could not be
        // put down to the refusal.
        ASSERT_EQ(flow(isOutput), 0);
        expectEveryRefusedAllocationReported([&] { return flow(isOutput); });
        for (const tRequest kind : {tRequest::primitiveOperation, tRequest::runtimeStep})
            bench.expectEveryRefusalReported(kind, [&] { return flow(isOutput); });
    }
}

}
