// The ways that the samples of a digital task take, and what is left when a task changes from one to another.
#include "digitalCases.h"
#include "fixtures/taskComparison.h"
#include "fixtures/taskRecords.h"
#include "fixtures/typedStreams.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvdvcu/physicalChannels.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvukpu/tDMAStreamSettings.h"

using namespace attributes;
using namespace digitalCases;
using namespace nKVMRX100;
using namespace nSimulation;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;
namespace mechanism = values::dataTransferActiveTransferMode;
namespace waitModes = values::waitMode;

namespace
{

const tSettings continuous{{acquisitionType, values::acquisitionType::continuous}};
// Settings are joined with +, so a case can lay a further set over this one, as clocked +
// singlePoint does further down.
const tSettings clocked = tSettings{{sampleTimingType, values::sampleTimingType::sampleClock}} + continuous;
const tSettings onboard{{doUseOnlyOnboardMemory, 1}};

// Only one digit is appended, so n must stay within 1 to 9; 10 would give the character after '9'.
// The temporary string lives until the end of the return statement, so its characters are still
// there while the result is built from them.
tCaseInsensitiveWString portOfModule(uint32_t n)
{
    return (u"mod" + std::u16string(1, static_cast<char16_t>(u'0' + n)) + u"/port0").c_str();
}

// Each row starts from the same finite clocked task, lays its settings over it, and states which
// mechanism, buffer size and wait mode must come out. Continuous inputs show how the buffer is
// chosen: 10'000 by default, 2'000'000 at a rate of 2e6, and 50'000 when samplesPerChannel asks
// for that many.
TEST(DigitalTransfers, mechanismBufferAndWaitModeFollowTheTiming)
{
    const struct
    {
        const char* chassis;
        bool isInput;
        tSettings settings;
        int32_t mechanism;
        // This is the expected size in samples per channel, with 0 for tasks that have no buffer.
        // The output that uses only onboard memory asks for 5000 samples but must get 2047, the
        // same limit that the refusal of 2048 names in the test of contradicting outputs.
        uint64_t buffer;
        int32_t waitMode;
    } cases[] = {
        {usb, true, onDemand, mechanism::programmedIO, 0, waitModes::sleep},
        {usb, true, {}, mechanism::usbBulk, 100, waitModes::sleep},
        {usb, true, continuous, mechanism::usbBulk, 10'000, waitModes::sleep},
        {network, true, continuous + tSettings{{sampleClockRate, 2e6}}, mechanism::dma, 2'000'000, waitModes::sleep},
        {usb, true, continuous + tSettings{{samplesPerChannel, 50'000}}, mechanism::usbBulk, 50'000, waitModes::sleep},
        {usb, true, changeDetection, mechanism::usbBulk, 100, waitModes::sleep},
        {usb, true, changeDetection + unbuffered, mechanism::programmedIO, 0, waitModes::sleep},
        {controller, true, singlePoint, mechanism::dma, 0, waitModes::waitMode0},
        {usb, false, continuous, mechanism::usbBulk, 100, waitModes::sleep},
        {usb, false, onboard + tSettings{{samplesPerChannel, 5000}}, mechanism::usbBulk, 2047, waitModes::sleep},
        {controller, false, {{outputWaitMode, waitModes::waitMode1}}, mechanism::dma, 100, waitModes::waitMode1},
    };
    for (const auto& c : cases)
    {
        // The row's index is found from its address, which works only because c is a reference
        // into the array and not a copy.
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, parallel};
        // The channel's direction also decides which of the paired attributes are read below,
        // since inputs and outputs have separate IDs for mechanism, buffer and wait mode.
        tTestTask task(u"mod1/port0", c.isInput ? lineInputs : lineOutputs);
        // What a finite clocked task was given must not stay.
        setAll(task.clock(1000, 100).verify(), c.settings);
        // These reads come after verify(), so they show what the task has worked out from all its
        // settings together and not just what was last set.
        EXPECT_EQ(task.get<int32_t>(c.isInput ? diTransferMechanism : doTransferMechanism), c.mechanism);
        EXPECT_EQ(task.get<uint64_t>(c.isInput ? inputBufferSize : outputBufferSize), c.buffer);
        EXPECT_EQ(task.get<int32_t>(c.isInput ? inputWaitMode : outputWaitMode), c.waitMode);
    }
}

// Each row adds one contradiction to a clocked input and names the error code, in many cases with
// the start of what the description must tell. The same setting can fail differently by chassis:
// an unbuffered input gives -201025 on usb but -200216 on network, where the first test has
// clocked samples go by DMA.
TEST(DigitalTransfers, anInputWhoseSettingsContradictEachOtherIsRefused)
{
    const tSettings byProgram{{diTransferMechanism, mechanism::programmedIO}};
    const tSettings byBulk{{diTransferMechanism, mechanism::usbBulk}};
    // Change detection is joined with a list of lines to watch for rising edges. It serves the two
    // rows in which that list is empty or names a line that does not exist.
    const auto watching = [](const char16_t* lines) {
        return changeDetection + tSettings{{risingEdgeLines, nameList(lines)}};
    };
    // The block of 30 is refused along with the figure 100, which it does not divide; another test
    // has a block of 200 accepted for 600 samples. The buffer size is written as uint64_t{1} << 32
    // because shifting a plain 32-bit int that far is undefined. Its result is the first number
    // that no longer fits in 32 bits.
    expectRefusals(
        usb, lineInputs,
        {{onDemand + byBulk, -200218, "43:attribute 4935 | 25:enum of 4935 10390 | 43:attribute 8803"},
         {onDemand + tSettings{{inputBlockSize, 10}}, -200848},
         {onDemand + tSettings{{inputWaitMode, waitModes::waitMode1}}, -200923, "43:attribute 8754"},
         {byProgram, -201025, "", 188},
         {unbuffered, -201025, "", 188},
         {{{inputBlockSize, 30}}, -200877, "166:attribute 8980 | 36:30 | 84:100", 480},
         {{{inputWaitMode, waitModes::waitMode0}}, -200691, "43:attribute 8754", 515},
         {{{inputBufferSize, uint64_t{1} << 32}}, -50175},
         {{{dioChannelFlag, 1}}, -200839, "43:attribute 4935"},
         {{{exportedSignal, values::signal::changeDetection}}, -200987, "43:attribute 8783"},
         {changeDetection + tSettings{{exportedSignal, values::signal::sampleClock}}, -200987, "43:attribute 8783", 0,
          exportedSignal},
         {changeDetection + byBulk + unbuffered, -200216, "43:attribute 6252 | 25:0 | 43:attribute 8803"},
         {changeDetection + byProgram + tSettings{{inputBufferSize, 10}}, -200216, "43:attribute 6252 | 25:10"},
         {changeDetection + unbuffered + tSettings{{startTriggerType, values::triggerType::digitalEdge}}, -200262},
         {watching(u""), -200751},
         {watching(u"nowhere/port0/line0"), -200751}});
    expectRefusals(network, lineInputs,
                   {{unbuffered, -200216, "43:attribute 8803 | 25:enum of 8803 10054 | 43:attribute 6252"}});
    // A single-point input has no buffer and does not sleep: the first test expects 0 and
    // waitMode0 for it. So a buffer of 10, a block size and the sleeping wait mode are each
    // refused, as is transfer by program.
    expectRefusals(controller, lineInputs,
                   {{changeDetection + unbuffered, -201122, "42:attribute 6252 | 83:0 | 42:attribute 4935"},
                    {changeDetection + tSettings{{diTransferMechanism, 10204}}, -200077, "43:attribute 8803"},
                    {singlePoint + tSettings{{inputBufferSize, 10}}, -200690, "43:attribute 4864"},
                    {singlePoint + tSettings{{inputWaitMode, waitModes::sleep}}, -200924},
                    {singlePoint + tSettings{{inputBlockSize, 10}}, -200848, "", 1747},
                    {singlePoint + byProgram, -201025}});
}

// The counterpart for outputs, with their own attribute IDs. The buffer limit is tried at its
// edge: with only onboard memory, 2048 is refused against a limit of 2047.
TEST(DigitalTransfers, anOutputWhoseSettingsContradictEachOtherIsRefused)
{
    expectRefusals(
        usb, lineOutputs,
        {{onDemand + tSettings{{doTransferMechanism, mechanism::usbBulk}}, -200218},
         {{{doTransferMechanism, mechanism::programmedIO}, {outputBufferSize, 10}}, -200216, "43:attribute 8806"},
         {{{outputBufferSize, 0}}, -201025, "", 213},
         {{{outputBlockSize, 30}}, -200877, "166:attribute 8981 | 36:30 | 84:100", 565},
         {{{outputWaitMode, waitModes::waitMode0}}, -200691, "43:attribute 8881", 632, outputWaitMode},
         {onboard + tSettings{{regenerationMode, values::regenerationMode::doNotAllow}}, -200656},
         {onboard + tSettings{{outputBufferSize, 2048}}, -200341, "141:2047 | 100:2048"}});
    // A controller refuses a DMA output with a buffer of 0. Single points differ by direction: the
    // first test expects DMA for an input, while here naming DMA for an output is already a
    // contradiction. Use of only onboard memory and a rate of 4e6 are refused for single points
    // too, both with -201298.
    expectRefusals(controller, lineOutputs,
                   {{{{doTransferMechanism, mechanism::dma}, {outputBufferSize, 0}}, -200216},
                    {singlePoint + tSettings{{doTransferMechanism, mechanism::dma}}, -200218},
                    {singlePoint + tSettings{{outputBufferSize, 10}}, -200690},
                    {singlePoint + onboard, -201298, "166:attribute 8805 | 25:1"},
                    {singlePoint + tSettings{{sampleClockRate, 4e6}}, -201298, "166:attribute 4932 | 25:4e+06"},
                    {singlePoint + tSettings{{outputWaitMode, waitModes::waitMode1}}, -200923},
                    {singlePoint + tSettings{{outputBlockSize, 10}}, -200848, "", 1468}});
}

// With the range of acquisitionType out of the way, the setter can no longer be what stops a wrong
// value, so the refusal has to come from verify().
TEST(DigitalTransfers, aChassisRefusesSinglePointsAlsoFromWhoeverPassesTheRange)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    // The range has to go before singlePoint is set, or the value could be refused at that point
    // and verify() would not be put to the test.
    dropRange(task.clock(1000), acquisitionType);
    // The status is taken out of the task, so that both its code and its description can be looked
    // at.
    const tStatus2 refusal = setAll(task, singlePoint).verify().takeStatus();
    EXPECT_EQ(refusal.code(), -200077);
    // Only the beginning is compared, so the description may go on after the list of allowed
    // values.
    EXPECT_TRUE(descriptionText(refusal).starts_with(
        "43:attribute 4864 | 36:enum of 4864 12522 | 19:enum of 4864 [10178, 10123]"));
}

// Two modules share a task, and one attribute is set on just one of their channels. It must then
// read the same on both, whichever channel was chosen. After that, the transfer attributes as read
// are set again on the one channel, which must neither cause an error nor leave the task different
// from a new one.
TEST(DigitalTransfers, whatIsSetOnAnyChannelHoldsForAllAndWhatOneTellsCanBeSetOnIt)
{
    const struct
    {
        const char* chassis;
        bool isInput;
        tSettings settings;
        uint32_t id;
        int32_t value;
    } cases[] = {{usb, false, {}, doUseOnlyOnboardMemory, 1},
                 {controller, false, {}, doUseOnlyOnboardMemory, 1},
                 {usb, true, changeDetection, diTransferMechanism, mechanism::programmedIO},
                 {usb, true, {}, diUsbRequestCount, 8},
                 {usb, true, referenceEdge + tSettings{{pretriggerSamples, 10}}, diUsbRequestSize, 4096},
                 {usb, false, onDemand, doTransferMechanism, mechanism::programmedIO},
                 {controller, true, singlePoint, diTransferMechanism, mechanism::dma}};
    for (const auto& c : cases)
        for (const char16_t* channel : {u"mod1/port0", u"mod2/port0"})
        {
            // The character at index 3 of "mod1/port0" is the module's digit, which tells the two
            // runs of a row apart.
            SCOPED_TRACE(std::to_string(&c - cases) + (channel[3] == u'1' ? ", first" : ", second"));
            // Bench and task are made anew for each channel, so nothing set through the first
            // module can help the second to pass.
            tTestBench bench{c.chassis, parallel, parallel};
            tTestTask task(u"mod1/port0, mod2/port0", c.isInput ? eachAnInput : eachAnOutput);
            // The row's settings go to the whole task first, as some of the attributes depend on
            // the timing. Only then is the one attribute set on the chosen channel alone.
            setAll(task.clock(1000, 100), c.settings).set(onChannels(channel), c.id, c.value).verify();
            for (const char16_t* each : {u"mod1/port0", u"mod2/port0"})
                EXPECT_EQ(task.get<int32_t>(onChannels(each), c.id), c.value);

            // Both arms must be arrays of the same element type and length for the conditional to
            // have one type, so a further ID has to be added for both directions.
            const auto ofTransfer = c.isInput ? std::array{diTransferMechanism, diTransferCondition, diUsbRequestCount}
                                              : std::array{doTransferMechanism, doTransferCondition, doUsbRequestCount};
            // An attribute that the task does not have in this timing is passed over. The others
            // are set to the very value they told, so a getter that tells what its own setter
            // would refuse is found here.
            for (const uint32_t id : ofTransfer)
                if (task.attribute(onChannels(channel), id))
                    task.set(onChannels(channel), id, task.get<int32_t>(onChannels(channel), id));
            EXPECT_EQ(task.verify().takeCode(), 0);
            // An empty text means that no difference was found. It guards against values that were
            // set explicitly leading to other records than the same values in a new task.
            EXPECT_EQ(differenceFromNewTask(task.task), "");
        }
}

// The size asked for is 5000, but 5120 must be seen at each stage: in the attribute right after it
// was set, in the attribute as get() tells it, and in the stream's record. 5120 is 10 times 512,
// so the request is rounded up and not down.
TEST(DigitalTransfers, theSizeOfUSBRequestsStaysCoerced)
{
    tTestBench bench{parallel};
    for (const bool isInput : {true, false})
    {
        tTestTask task(u"mod1/port0", isInput ? lineInputs : lineOutputs);
        const uint32_t id = isInput ? diUsbRequestSize : doUsbRequestSize;
        task.clock(1000, 100).set(id, 5000u);
        // No verify() has been called yet, so the coerced value must show as soon as it was set.
        EXPECT_EQ(task.peek<uint32_t>(onChannels(), id), 5120u);
        EXPECT_EQ(task.get<uint32_t>(id), 5120u);
        EXPECT_EQ(theRecord<tDMAStreamSettings>(task).number(tDMASetting::requestSize), 5120u);
    }
}

// Follows the stream's record of one input and one output while their settings change. After each
// verify() the record is fetched again, because a pointer from before need not be the record that
// now holds.
TEST(DigitalTransfers, theStreamIsToldTheTask)
{
    tTestBench bench{parallel, parallel};
    tTestTask reading(u"mod1/port0", lineInputs), writing(u"mod2/port0", lineOutputs);
    reading.clock(2000, 600).set(inputWaitTime, 0.0015).set(inputBlockSize, 200).verify();
    const tDMAStreamSettings* stream = &theRecord<tDMAStreamSettings>(reading);
    // The wait time of 0.0015 s is 1.5 ms, and the record holds whole milliseconds, so the
    // fraction is cut off and 1 is left.
    EXPECT_EQ(stream->number(tDMASetting::sleepMilliseconds), 1u);
    EXPECT_EQ(stream->number(tDMASetting::blockScans), 200u);
    EXPECT_EQ(stream->real(tDMASetting::sampleRate), 2000);
    // The task is finite with 600 samples and has no reference trigger, so it ends by itself and
    // has no need to overwrite unread samples.
    EXPECT_FALSE(stream->isEndless() || stream->overwrites());

    // With a reference trigger the samples run on until the trigger comes, however late that is.
    // So the stream has to overwrite old samples, though the task is still finite.
    reading.set(referenceTriggerType, values::triggerType::digitalEdge).set(pretriggerSamples, 50).verify();
    stream = &theRecord<tDMAStreamSettings>(reading);
    EXPECT_TRUE(stream->overwrites());
    EXPECT_EQ(stream->number(tDMASetting::requestCount), 16u);
    // The timing record must carry the same number of requests as the stream's record, since the
    // two describe one transfer.
    EXPECT_EQ(theRecord<tTMX5InputTimingControllerSettings>(reading).timing.usbPretriggerRequests, 16u);

    // The onboard bytes come from the sizes that the chassis lists: 8192 + 4096 = 12288, and the
    // record holds 4 less, 12284.
    bench.device("rack1").dmaBufferSizes = {8192, 4096};
    writing.clock(1000).set(outputBufferSize, 64).verify();
    stream = &theRecord<tDMAStreamSettings>(writing);
    EXPECT_EQ(stream->number(tDMASetting::onboardBytes), 12284u);
    EXPECT_TRUE(stream->isEndless() && stream->regenerates());
    // With no sizes listed the stream must still be told a figure, here 8187 and not zero. The
    // change is seen only because verify() runs again in the next line.
    bench.device("rack1").dmaBufferSizes.clear();
    EXPECT_EQ(theRecord<tDMAStreamSettings>(writing.verify()).number(tDMASetting::onboardBytes), 8187u);

    // Going over to onboard memory changes what the stream is told, though the timing was not
    // touched: it is no longer endless, and its count is the 64 samples of the buffer set before.
    stream = &theRecord<tDMAStreamSettings>(setAll(writing, onboard).verify());
    EXPECT_FALSE(stream->isEndless()) << "the chassis gets the buffer once";
    EXPECT_EQ(stream->number(tDMASetting::samplesPerChannel), 64u);
    EXPECT_TRUE(theRecord<tOutputDMATransferSettings>(writing).onboardMemoryOnly);
}

// The count is 2^32 + 5. Were it cut to 32 bits anywhere on its way to the record, 5 would be
// left, which is easy to tell from the whole number.
TEST(DigitalTransfers, theStreamOfAnOutputIsToldACountBeyond32BitsWhole)
{
    for (const char* chassis : {usb, controller})
    {
        tTestBench bench{chassis, parallel};
        tTestTask task(u"mod1/port0", lineOutputs);
        // The buffer is set to 64 explicitly, so that its size need not follow the huge count.
        task.clock(1000, 0x1'0000'0005).set(outputBufferSize, 64).verify();
        EXPECT_EQ(theRecord<tDMAStreamSettings>(task).number(tDMASetting::samplesPerChannel), 0x1'0000'0005u);
    }
}

// Each module gets two samples of its own, and once both are out, reading the output task must
// give the second one for each module in the order of the channels. The slots are chosen with
// gaps, across segments and for both kinds of module, so that a wrong place in the scan shows as a
// wrong value.
TEST(DigitalTransfers, aClockedOutputReadsBackTheLinesOfAllItsModules)
{
    const struct
    {
        const char *chassis, *module;
        std::vector<size_t> slots;
    } cases[] = {{usb, parallel, {1}},
                 {usb, parallel, {1, 5}},
                 {usb, serialOutput, {0, 1, 4}},
                 {controller, parallel, {0, 1}},
                 {controller, parallel, {0, 1, 2, 3, 7}},
                 {twoSegments, parallel, {5, 7, 13}}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench(chassisWith(c.chassis, c.module, c.slots));
        tTestTask task;
        tSamples written, held;
        // Modules are numbered from 1 in the order of the slot list and not by slot: with slots
        // {5, 7, 13}, mod2 sits in slot 7.
        for (uint32_t n = 1; n <= c.slots.size(); ++n)
        {
            task.add(portOfModule(n), lineOutputs);
            // The values differ by module and by sample. For three modules the first samples are
            // 1, 2, 3 and the second 37, 74, 111, so a mixed-up module or a missed second sample
            // cannot pass.
            written.push_back({n * 1.0, n * 37.0});
            held.push_back({n * 37.0});
        }
        task.clock(1000, 2).write(written).start();
        // At 1000 samples per second the second sample follows the first by 1 ms, so after 1.5 ms
        // it is the one that the lines hold.
        waitUntil(now() + timeOf(0.0015));
        EXPECT_EQ(task.read(), held);
    }
}

// The lines show a running count of milliseconds, so each sample tells when it was taken. That
// makes it possible to see which scans were lost and not only that some were.
TEST(DigitalTransfers, aFullBufferLosesItsOldestScansOnlyIfItMayOverwriteThem)
{
    for (const char* chassis : {usb, network, controller})
        for (const int32_t mode : {values::overwriteMode::overwrite, values::overwriteMode::doNotOverwrite})
        {
            SCOPED_TRACE(std::string(chassis) + " " + std::to_string(mode));
            tTestBench bench{chassis, parallel};
            tTestTask task(u"mod1/port0", lineInputs);
            task.clock(1000).set(inputBufferSize, 40).set(overwriteMode, mode).commit();
            // The clock is made only after commit(), right before the start, so that the time
            // spent on setting up does not shift the values against the sample numbers.
            const tLineClock clock;
            clock.showOn(bench.device("mod1"));
            task.start();
            // At 1000 samples per second about 100 scans have come by now, far more than the 40
            // that the buffer holds.
            waitUntil(clock.at(100));
            const tSamples samples = task.read();
            // Of 100 scans the last 40 are left when overwriting is allowed, so the oldest is that
            // of about 60 ms; a difference of 2 is allowed for the start. Without overwriting, the
            // read must end in an overflow error instead.
            if (mode == values::overwriteMode::overwrite)
                EXPECT_NEAR(samples.at(0).at(0), 60, 2);
            else
                EXPECT_EQ(task.takeCode(), statuses::inputOverflow);
        }
}

// The attributes are set in another order than they must be exported in. The wait mode, 8754, is
// set first but comes last, while the buffer size, 6252, is set third and comes first.
TEST(DigitalTransfers, whatTheUserHasSetIsExportedInAFixedOrder)
{
    tTestBench bench{parallel};
    tTestTask task(u"mod1/port0", lineInputs);
    task.set(inputWaitMode, waitModes::waitMode1).set(inputWaitTime, 0.5).set(inputBufferSize, 64);
    task.set(overwriteMode, values::overwriteMode::overwrite);
    tTypedWriter out;
    task.task.experts().nodes().front().expert->exportDeviceAttributes(out, task.status);
    // Each has its ID, kind, state and value.
    ASSERT_EQ(out.values.size(), 16u);
    // With four entries to an attribute, the IDs stand at 0, 4, 8 and 12.
    EXPECT_EQ((tTypedValues{out.values[0], out.values[4], out.values[8], out.values[12]}),
              (tTypedValues{"u32=6252", "u32=4625", "u32=8880", "u32=8754"}));
}

// Checks the layout of a scan by its size and by the slots each adaptor serves, then moves real
// values through it. Parallel inputs are packed: five modules in one segment need 5 bytes, filled
// up to 8. Parallel outputs without an adaptor keep the place of their slot, so a single module in
// slot 4 already needs the second word, also 8 bytes. The serial modules take 4 bytes each in
// these rows.
TEST(DigitalTransfers, eachSegmentFillsWholeWordsAndHasAnAdaptorWhereItNeedsOne)
{
    const struct
    {
        const char *chassis, *module;
        bool isInput;
        std::vector<size_t> slots;
        // Each segment is filled up to whole words of 4 bytes by itself. Outputs in slots 5 and 7
        // of twoSegments lie in different segments: 8 bytes for the first and 4 for the second
        // make 12.
        uint32_t scanBytes;
        // There is one mask per adaptor, with a bit for each slot counted from the start of its
        // segment. In twoSegments the second segment starts at slot 7, so slots 1 and 8 both give
        // 0b10, and slots 7 and 9 give 0b101.
        std::vector<uint32_t> adaptorSlots;
    } cases[] = {{usb, parallel, true, {0, 2}, 4, {0b101}},
                 {usb, parallel, true, {0, 1, 2, 3, 7}, 8, {0b10001111}},
                 {usb, serialInput, true, {0, 1, 4}, 12, {0b10011}},
                 {twoSegments, parallel, true, {1, 8}, 8, {0b10, 0b10}},
                 {twoSegments, serialInput, true, {7, 9}, 8, {0b101}},
                 {usb, parallel, false, {0, 3}, 4, {}},
                 {usb, parallel, false, {4}, 8, {}},
                 {twoSegments, parallel, false, {5, 7}, 12, {}},
                 {usb, serialOutput, false, {0, 1, 4}, 12, {0b10011}},
                 {controller, parallel, false, {0, 2}, 4, {0b101}}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench(chassisWith(c.chassis, c.module, c.slots));
        tTestTask task;
        tSamples pattern;
        for (uint32_t n = 1; n <= c.slots.size(); ++n)
        {
            task.add(portOfModule(n), c.isInput ? lineInputs : lineOutputs);
            // Both samples are equal, so the check does not depend on which of them is met, while
            // the multiples of 37 still tell the modules apart.
            pattern.push_back({n * 37.0, n * 37.0});
            // Inputs get their levels before the task runs, so that the very first sample already
            // finds them.
            if (c.isInput) linesOf(bench.device("mod" + std::to_string(n))).apply(n * 37);
        }
        task.clock(1000, 2).verify();
        EXPECT_EQ(theRecord<tDMAStreamSettings>(task).scanBytes(), c.scanBytes);
        std::vector<uint32_t> adaptorSlots;
        // A record whose mask is 0 serves no slot and is left out of the comparison.
        for (const auto* adaptor : task.records<tKMOD_DMAAdaptorSettings>())
            if (adaptor->stream.slotMask != 0) adaptorSlots.push_back(adaptor->stream.slotMask);
        EXPECT_EQ(adaptorSlots, c.adaptorSlots);

        if (c.isInput)
        {
            EXPECT_EQ(task.read(2), pattern);
            continue;
        }
        // An output is judged by the lines of its modules and not by reading the task, so an error
        // made alike in writing and reading back cannot hide. Two samples at 1000 per second are
        // out well within 3 ms.
        task.write(pattern).start();
        waitUntil(now() + timeOf(0.003));
        for (uint32_t n = 1; n <= c.slots.size(); ++n)
            EXPECT_EQ(linesOf(bench.device("mod" + std::to_string(n))).levelsAt(), n * 37);
    }
}

// An input and an output run at 500 samples per second, one tick every 2 ms. What is read at one
// tick is written back with 100 added and must appear on the lines at the next tick.
TEST(DigitalTransfers, singlePointsComeAndGoWithEachTick)
{
    tTestBench bench{controller, parallel, parallel};
    tTestTask reading(u"mod1/port0", lineInputs), writing(u"mod2/port0", lineOutputs);
    setAll(reading.clock(500), singlePoint).set(inputWaitMode, waitModes::waitMode1).commit();
    setAll(writing.clock(500), singlePoint).commit();
    const auto& record = theRecord<tInputHWTSPControllerSettings>(reading).controller;
    EXPECT_EQ(std::pair(record.readWaitMode, record.clockWaitMode), std::pair(1, 1));
    // 0.002 s times 2^32 is 8589934.592, of which the whole part is kept.
    EXPECT_EQ(record.samplePeriod.words[1], 8589934u) << "2 ms in units of 2^-32 s";

    const tLineClock clock;
    clock.showOn(bench.device("mod1"));
    writing.start();
    // The lines show milliseconds, so the three reads must give 0, 2 and 4: one sample per tick,
    // with none skipped or repeated.
    for (const double milliseconds : {0, 2, 4})
    {
        const double value = reading.read().at(0).at(0);
        EXPECT_EQ(value, milliseconds);
        // Adding 100 sets the written values apart from those read, so levels that merely mirror
        // the input would not pass.
        writing.write({{value + 100}});
    }
    bool isLate = true;
    auto* waiter = writing.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(writing.status);
    ASSERT_NE(waiter, nullptr);
    // Three ticks, at 0, 2 and 4 ms, have been used by the reads, so this wait must end with the
    // tick at 6 ms.
    waiter->waitForNextSampleClock(1, isLate, writing.status);
    EXPECT_NEAR(secondsOf(now()), secondsOf(clock.at(6)), 1e-6);
    // Each level is taken 0.1 ms after a tick. The value read at 0 ms gives 100 at 2.1 ms, and the
    // next two give 102 and 104.
    EXPECT_EQ(clock.levelsAt(bench.device("mod2"), {2.1, 4.1, 6.1}), (tValues{100, 102, 104}));
}

// A clocked task gets a monitor record even though the behaviour is to ignore a loss. An on-demand
// task has no clock to watch, so asking it to monitor is refused.
TEST(DigitalTransfers, onlyATaskThatHasAClockIsWatchedForLossOfSynchronisation)
{
    for (const bool isInput : {true, false})
    {
        tTestBench bench{controller, parallel};
        tTestTask task(u"mod1/port0", isInput ? lineInputs : lineOutputs);
        EXPECT_EQ(task.get<int32_t>(syncUnlockBehavior), values::syncUnlockBehavior::ignore);
        // Nothing is in step before the task is verified, but asking for that changes nothing.
        task.clock(1000).peek<uint32_t>(onDevice(), isInput ? inputSyncUnlocked : outputSyncUnlocked);
        EXPECT_EQ(theRecord<tKMODChassisSyncMonitorSettings>(task.verify()).isInitiallyCoherent, 1u);
        const uint32_t engine = task.get<uint32_t>(timingControllerSettingsID);
        // The monitor must carry the ID of the task's own timing controller, as that is how the
        // two records are tied together.
        EXPECT_EQ(theRecord<tKMODChassisSyncMonitorSettings>(task).driverID, engine);
        EXPECT_EQ(task.get<uint32_t>(isInput ? inputSyncUnlocked : outputSyncUnlocked), 0u);
        // The attribute exists only for the task's own direction; looking up the other one finds
        // nothing.
        EXPECT_EQ(task.attribute(nKVEXL200::anywhere, isInput ? outputSyncUnlocked : inputSyncUnlocked), nullptr);

        setAll(task, onDemand).set(syncUnlockBehavior, values::syncUnlockBehavior::monitor);
        EXPECT_EQ(task.verify().takeCode(), -201298);
    }
}

// Goes through each pair of timings in a row, a timing followed by itself included, so five
// timings make 25 changes. After a change the records must equal those of a task that had the
// later timing from the beginning; anything left over from the earlier one shows as a difference.
TEST(DigitalTransfers, afterAnyChangeOfTimingATaskHasTheRecordsOfOneThatBeganSo)
{
    const tSettings noTrigger{{startTriggerType, values::triggerType::none}};
    // The start lies one hour after the simulated clock begins, so it is still to come when the
    // task is committed.
    const tSettings atATime{
        {startTriggerType, values::triggerType::time},
        {startTriggerTime, toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + std::chrono::hours(1))}};
    // Where a row has an unbuffered timing, the others state a buffer of 100; otherwise the size
    // of 0 would rightly stay and the comparison with a new task would fail. The same goes for
    // fromHost beside onboard.
    const tSettings buffered{{inputBufferSize, 100}}, fromHost{{doUseOnlyOnboardMemory, 0}};
    const struct
    {
        const char* chassis;
        bool isInput;
        std::vector<tSettings> timings; // each says all that another changes
    } cases[] = {
        {twoSegments, true, {onDemand, clocked + buffered, changeDetection + buffered, changeDetection + unbuffered}},
        {timeKeeping,
         true,
         {onDemand + noTrigger, clocked + atATime + buffered, changeDetection + unbuffered + noTrigger}},
        {controller,
         true,
         {onDemand + continuous + noTrigger, clocked + noTrigger, clocked + atATime, clocked + singlePoint + noTrigger,
          changeDetection + continuous + noTrigger}},
        {twoSegments, false, {onDemand + fromHost, clocked + fromHost, clocked + onboard}},
        {controller,
         false,
         {onDemand + continuous + fromHost, clocked + fromHost, clocked + onboard, clocked + singlePoint + fromHost}}};
    for (const auto& c : cases)
    {
        tTestBench bench{c.chassis, parallel};
        for (const tSettings& after : c.timings)
        {
            const auto& direction = c.isInput ? lineInputs : lineOutputs;
            tTestTask fresh(u"mod1/port0", direction);
            // The expected records are taken once for each later timing and then compared with
            // every way of getting there.
            const auto expected = supervisorsOf(setAll(fresh, after).verify());
            for (const tSettings& before : c.timings)
            {
                SCOPED_TRACE("case " + std::to_string(&c - cases) + ": " + std::to_string(&before - c.timings.data()) +
                             " to " + std::to_string(&after - c.timings.data()));
                tTestTask task(u"mod1/port0", direction);
                // The first timing is committed and not just set, so that its records really exist
                // before the second has to replace them.
                setAll(setAll(task, before).commit(), after).commit();
                EXPECT_EQ(supervisorsOf(task), expected);
            }
        }
    }
}

// No product uses that expert as it is, so the chassis's own channels are led to it here.
struct tToPlainExpert final : nKVDVC100::iParentPhysicalChannelMapper
{
    static inline tClassKey<tToPlainExpert> ___classID;

    // The child is passed on unchanged except for its expert. The front of the chain is the child
    // just appended only if the chain came in empty.
    void mapToParentComponents(const nKVDVC100::tDVHConfiguration&, const nKVDVC100::tComponentInfo& child,
                               tVector<nKVDVC100::tComponentInfo>& chain, tStatus2&) override
    {
        chain.append(child);
        chain.front().expert = "nKVMEX100::tTMX5CDIODeviceExpert";
    }
};

// The mapper is found by this name, so it must match the text that the test below gives to the
// chassis.
const tRegistration<tToPlainExpert> toPlainExpert{"test::tToPlainTimingChipExpert"};

// The chassis's own port is used without any module, and the mapper leads it to the plain expert.
// Buffered tasks must then have a stream of one word, 4 bytes, and none of the records that depend
// on slots.
TEST(DigitalTransfers, withoutAChassisExpertAStreamIsOneWordAndKnowsNoSlots)
{
    tTestBench bench{twoSegments};
    // The mapper has to be in place before the tasks are made, because their channels are looked
    // up through it.
    bench.device("rack1").channels.mapper = "test::tToPlainTimingChipExpert";
    const tSettings watching = changeDetection + tSettings{{risingEdgeLines, nameList(u"rack1/_slot1/port0/line0")}};
    // Only the first element names its type; the list takes its element type from it, and the
    // other two are built to match.
    for (const auto& [direction, settings] :
         {std::pair{lineInputs, clocked}, {lineInputs, watching}, {lineOutputs, clocked}})
    {
        tTestTask task(u"rack1/_slot1/port0", direction);
        EXPECT_EQ(theRecord<tDMAStreamSettings>(setAll(task, settings).verify()).scanBytes(), 4u);
        EXPECT_TRUE(task.records<tKMOD_DMAAdaptorSettings>().empty() && task.records<tStreamFpgaSettings>().empty() &&
                    task.records<tTMX5ChangeDetectionSettings>().empty());
    }
    // Unbuffered change detection is looked at apart from the loop, which asks each task for a
    // stream's record; the first test expects such a task to go by program, with no buffer.
    tTestTask polling(u"rack1/_slot1/port0", lineInputs);
    setAll(polling, watching + unbuffered).verify();
    EXPECT_TRUE(polling.records<tKMODMultiCartridgeChangeDetectionSettings>().empty());
}

}
