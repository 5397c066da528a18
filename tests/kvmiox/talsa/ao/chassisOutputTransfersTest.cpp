// The four ways in which the samples of an analog-output task reach its modules, and how the chassis picks one.
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "kvukpu/tDMAStreamSettings.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;
namespace mechanism = values::dataTransferActiveTransferMode;

namespace
{

// Three samples per channel, the length of the waveforms that the first test writes. The stream
// test expects the same 3 as samplesPerChannel, so a change here has to be made there too.
const tSettings fromMemory{{aoUseOnlyOnboardMemory, 1u}, {outputBufferSize, uint64_t{3}}};

using tNumbers = std::vector<uint32_t>;

// Copies the elements in their order, so a comparison with a braced list also fails when two
// addresses merely change places.
tNumbers numbersOf(const tVector<uint32_t>& list)
{
    return {list.begin(), list.end()};
}

}

// The clock ticks every millisecond and the trigger comes at 2.5 ms, so the level changes at 2.5,
// 3.5, 4.5 and so on. Hence ao0 is still 0 at 2, gives 1, 2, 3 at 3, 4, 5 and starts over with 1
// at 6. Both ways of repeating have to give the same levels on the four chassis.
TEST(OutputTransfers, aWaveformIsRepeatedFromItsTriggerOnByTheHostOrByTheChassis)
{
    for (const char* chassis : {usb, twoSegments, network, controller})
        for (const tSettings& memory : {tSettings(), fromMemory})
        {
            SCOPED_TRACE(std::string(chassis) + (memory.empty() ? " by the host" : " from memory"));
            tOutputBench bench{chassis, fourOutputs};
            tOutputTask task(u"mod1/ao0:2");
            bench.start(setAll(task.clock(1000), memory + startAtPFI0), {{1, 2, 3}, {-1, -2, -3}, {7, 8, 9}});
            bench.applyEdges("PFI0", {2.5});
            EXPECT_EQ(bench.levelsAt({2, 3, 4, 5, 6, 7}), (tLevels{0, 1, 2, 3, 1, 2}));
            // At 3004 ms the trigger is 3001.5 periods ago. Sample 3001 is one past 1000 full
            // rounds of three, so it is index 1 of {7, 8, 9}, which is 8. A single sample lost or
            // doubled on the way would shift this level.
            EXPECT_EQ(bench.levelsAt({3, 3004}, "mod1", "ao2"), (tLevels{7, 8}));
            task.stop();
            EXPECT_EQ(bench.levelsAt({3010}, "mod1", "ao1"), tLevels{-2});
        }
}

// Three samples are written before the start and five while the task runs, which makes eight steps
// at 0 to 7 ms. At the ninth tick there is nothing new to give and repeating is not allowed, so
// the stop has to report sampleMissing.
TEST(OutputTransfers, withoutRegenerationEachSampleComesOnceAndHasToBeThereInTime)
{
    for (const char* chassis : {usb, network, controller})
    {
        SCOPED_TRACE(chassis);
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        task.clock(1000).set(regenerationMode, values::regenerationMode::doNotAllow).set(outputBufferSize, uint64_t{3});
        bench.start(task, {{1, 2, 3}});
        // Five samples are more than the buffer of three holds at once, so this write can finish
        // only as earlier samples leave the buffer.
        task.write({{4, 5, 6, 7, 8}});
        EXPECT_EQ(bench.stepTimes(20), (tTimes{0, 1, 2, 3, 4, 5, 6, 7}));
        EXPECT_EQ(task.stop().takeCode(), statuses::sampleMissing);
    }
}

// At 100 Hz a tick comes every 10 ms, counted from the trigger edge at 4, which gives 4, 14 and
// 24. The first point is written before the start and goes out with the edge itself.
TEST(OutputTransfers, aSinglePointWaitsForTheNextTickOfTheClock)
{
    tOutputBench bench{controller, fourOutputs, fourOutputs};
    tOutputTask task(u"mod2/ao1, mod1/ao0");
    // The levels follow the order of the task's channels, with mod2/ao1 first. That is why -1
    // stands before 1 here and -level before level in the writes below.
    bench.start(setAll(task.clock(100), startAtPFI0).set(acquisitionType, singlePoints), {{-1}, {1}});
    bench.applyEdges("PFI0", {4});
    auto* clock = task.task.getInterface<nKVEXL200::iWaitForNextSampleClockExpert>(task.status);
    ASSERT_TRUE(clock);
    // The wait has to come before the write. The tick at 4 lets the loop write 2, which goes out
    // at 14, and the tick at 14 lets it write 3, which goes out at 24. Without the wait the two
    // points would not be tied to separate ticks.
    for (const double level : {2, 3})
    {
        bool isLate = false;
        clock->waitForNextSampleClock(1, isLate, task.status);
        task.write({{-level}, {level}});
    }
    EXPECT_EQ(bench.stepTimes(50), (tTimes{4, 14, 24}));
    // One millisecond before and after the tick at 14: the second module has to move with the same
    // tick as the first.
    EXPECT_EQ(bench.levelsAt({13, 15}, "mod2", "ao1"), (tLevels{-1, -2}));
}

// One task passes through seven steps without being made anew, so whatever a step does not name
// stays as it was. The third step names just the acquisition type and keeps the sample clock of
// the second, and the fifth has to take back the memory setting of the fourth. Moving or removing
// a step therefore changes what the later ones start from.
TEST(OutputTransfers, oneTaskGoesThroughAllOfThemAndKeepsOnlyTheRecordsOfTheLast)
{
    const tSettings clocked{{sampleTimingType, values::sampleTimingType::sampleClock},
                            {acquisitionType, values::acquisitionType::continuous}};
    const tSettings unclocked{{sampleTimingType, onDemand}, {acquisitionType, values::acquisitionType::continuous}};
    const struct
    {
        tSettings change;
        // The onboard size is the share of one of the two channels, rounded down: 8191 / 2 is 4095
        // and 511 / 2 is 255. The larger share belongs to the steps on demand and to the one that
        // plays from memory. No step sets the buffer of 1000; the task chooses it when it is
        // clocked and buffered.
        uint64_t buffer, onboardBuffer;
        int32_t mechanism;
        // Engines, streams, single-point controllers and immediate transfers.
        std::array<size_t, 4> records;
    } steps[] = {
        {{}, 0, 8191 / 2, mechanism::programmedIO, {0, 0, 0, 1}},
        {clocked, 1000, 511 / 2, mechanism::dma, {1, 1, 0, 0}},
        {{{acquisitionType, singlePoints}}, 0, 511 / 2, mechanism::programmedIO, {1, 0, 1, 0}},
        {clocked + tSettings{{aoUseOnlyOnboardMemory, 1u}}, 1000, 8191 / 2, mechanism::dma, {1, 1, 0, 0}},
        {unclocked + tSettings{{aoUseOnlyOnboardMemory, 0u}, {useOutputControllerOnDemand, 1u}},
         0,
         8191 / 2,
         mechanism::programmedIO,
         {1, 0, 0, 1}},
        {clocked + tSettings{{useOutputControllerOnDemand, 0u}}, 1000, 511 / 2, mechanism::dma, {1, 1, 0, 0}},
        {unclocked + tSettings{{aoTransferMechanism, mechanism::programmedIO}},
         0,
         8191 / 2,
         mechanism::programmedIO,
         {0, 0, 0, 1}},
    };
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0:1");
    for (const auto& step : steps)
    {
        // Counts from 1 and is also the level written, so an output left over from an earlier step
        // cannot pass for the present one.
        const auto level = static_cast<double>(&step - steps + 1);
        SCOPED_TRACE(level);
        bench.start(setAll(task, step.change), {{0}, {level}});
        EXPECT_EQ(bench.levelsAt({5}, "mod1", "ao1"), tLevels{level});
        EXPECT_EQ(task.get<uint64_t>(outputBufferSize), step.buffer);
        EXPECT_EQ(task.get<uint64_t>(outputOnboardBufferSize), step.onboardBuffer);
        EXPECT_EQ(task.get<int32_t>(aoTransferMechanism), step.mechanism);
        // The outer parentheses keep the commas inside the braces from splitting the macro's
        // argument. Counting the four kinds together shows that the new records are there and the
        // former ones gone: from the second step to the third, streams go from 1 to 0 and
        // single-point controllers from 0 to 1.
        EXPECT_EQ((std::array{task.records<tOutputTimingControllerSettings>().size(),
                              task.records<tDMAStreamSettings>().size(),
                              task.records<tOutputHWTSPControllerSettings>().size(),
                              task.records<tAOImmedTransferSettings>().size()}),
                  step.records);
        task.stop();
    }
}

TEST(OutputTransfers, eachTellsTheEngineHowItsSamplesCome)
{
    const struct
    {
        tSettings settings;
        // Continuous, buffered, streams samples, from memory, in bulk, on demand, single points.
        std::string flags;
        // The 5 is the count passed to clock() and holds for the finite case. A continuous task
        // has no end and gets the largest number, while on-demand and single-point tasks have no
        // count and get 0.
        uint64_t samples;
    } cases[] = {
        {{}, "0110100", 5},
        {fromMemory + tSettings{{acquisitionType, values::acquisitionType::continuous}}, "1111100", UINT64_MAX},
        {{{acquisitionType, singlePoints}}, "1000001", 0},
        {{{sampleTimingType, onDemand}, {useOutputControllerOnDemand, 1u}}, "0010110", 0}};
    tOutputBench bench{controller, fourOutputs};
    for (const auto& [settings, flags, samples] : cases)
    {
        // A task of its own keeps the cases apart, unlike in the test above. The settings are
        // applied after clock(1000, 5), so a case can override what that call has set, as the last
        // one does with its timing type.
        tOutputTask task(u"mod1/ao0");
        const auto& engine =
            theRecord<tOutputTimingControllerSettings>(setAll(task.clock(1000, 5), settings).verify()).output;
        // The flags become one digit each, so a failure shows at a glance which place differs. For
        // example, "1111100" is continuous, buffered, streaming, from memory and in bulk, but
        // neither on demand nor by single points.
        std::string told = std::to_string(engine.continuous) + std::to_string(engine.buffered);
        for (const uint32_t flag : {engine.streamsSamples, engine.onboardMemoryOnly, engine.usesBulkTransfer,
                                    engine.runsOnDemand, engine.singlePoint})
            told += std::to_string(flag);
        EXPECT_EQ(told, flags);
        EXPECT_EQ(engine.samplesPerChannel, samples) << flags;
    }
}

TEST(OutputTransfers, theirOwnRecordsFollowTheTask)
{
    tOutputBench bench{fourOutputs, controller, fourOutputs};
    tOutputTask overUsb(u"mod1/ao0");
    // Verifies the task before reading, so that each call sees a record that reflects the settings
    // made since the last one.
    const auto link = [&] {
        const auto& record = theRecord<tOutputDMATransferSettings>(overUsb.verify());
        return std::tuple(record.continuous, record.onboardMemoryOnly, record.channel.sampleBytes);
    };
    overUsb.clock(1000);
    EXPECT_EQ(link(), std::tuple(1, 0u, 4u));
    setAll(overUsb.clock(1000, 5), fromMemory);
    // The count of 5 ends the transfer and the memory flag follows its setting. Under both, a
    // sample takes 2 bytes instead of 4.
    EXPECT_EQ(link(), std::tuple(0, 1u, 2u));

    tOutputTask points(u"mod2/ao0:2");
    const auto controllerRecord = [&] {
        const auto& record = theRecord<tOutputHWTSPControllerSettings>(points.verify());
        return std::tuple(record.frameBytes, record.clockWaitMode);
    };
    points.clock(1000).set(acquisitionType, singlePoints);
    // Three channels of 2 bytes make a frame of 6. The wait mode set next may change the second
    // number alone.
    EXPECT_EQ(controllerRecord(), std::tuple(6u, 0));
    points.set(singlePointWaitMode, values::waitMode::waitMode1);
    EXPECT_EQ(controllerRecord(), std::tuple(6u, 1));
}

TEST(OutputTransfers, channelsGoBySlotAndEachSegmentOfAStreamFillsWholeWords)
{
    // Counted from zero after the chassis, the modules stand at places 0, 2 and 8. An address is
    // the place times 32 plus the output, so mod3/ao1 is 8 * 32 + 1 = 257. Place 8 is the first of
    // the second segment, which is why mod3 alone gives adaptor 1 with mask 1.
    tOutputBench bench{twoSegments, fourOutputs, "", deltaSigmaOutputs, "", "", "", "", fourOutputs};
    const auto adaptorsOf = [](tTestTask& task) {
        std::vector<std::pair<int32_t, uint32_t>> found;
        for (const tKMOD_DMAAdaptorSettings* adaptor : task.records<tKMOD_DMAAdaptorSettings>())
            found.emplace_back(adaptor->resource.getIndex(), adaptor->stream.slotMask);
        return found;
    };
    tOutputTask task(u"mod3/ao1");
    EXPECT_EQ(adaptorsOf(task.clock(25600).verify()), (std::vector{std::pair(1, 1u)}));

    bench.start(task.add(u"mod1/ao3, mod3/ao0, mod1/ao0, mod1/ao1"), {{1}, {2}, {3}, {4}, {5}});
    // The task's order is mod3/ao1, mod1/ao3, mod3/ao0, mod1/ao0, mod1/ao1. Sorting by slot brings
    // mod1 to the front but keeps the task's order within a module: 3, 0, 1 for mod1, then 1
    // before 0 for mod3.
    EXPECT_EQ(numbersOf(theRecord<tMultiAO_DACSettings>(task).addresses), (tNumbers{3, 0, 1, 8 * 32 + 1, 8 * 32}));
    // The first segment carries three samples of 2 bytes, 6 in all, and is filled up to 8. The
    // second carries two samples, which make exactly 4.
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).scanBytes(), 8u + 4u);
    EXPECT_EQ(adaptorsOf(task), (std::vector{std::pair(0, 1u), {1, 1u}}));
    EXPECT_EQ(bench.levelsAt({1}, "mod1", "ao1"), tLevels{5});
    EXPECT_EQ(bench.levelsAt({1}, "mod3", "ao1"), tLevels{1});

    // A delta-sigma module widens the samples of all, and takes its own in the order of its outputs.
    task.unreserve();
    // The levels go by the order in which the channels joined, so those of mod2 come last although
    // its slot lies in the middle of the scan. The values checked below differ from the former
    // run, such as -5 instead of 5 on mod1/ao1, so old levels cannot pass.
    bench.start(task.add(u"mod2/ao1, mod2/ao0"), {{-1}, {2}, {3}, {4}, {-5}, {1.5}, {2.5}});
    // mod2/ao1 joined before mod2/ao0 but comes after it here, whereas mod3 still has its output 1
    // before 0.
    EXPECT_EQ(numbersOf(theRecord<tOutputTimingControllerSettings>(task).output.channelAddresses),
              (tNumbers{3, 0, 1, 2 * 32, 2 * 32 + 1, 8 * 32 + 1, 8 * 32}));
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).scanBytes(), 7u * 4u);
    EXPECT_EQ(theRecord<tOutputTimingControllerSettings>(task).output.slotMask, 0b100);
    EXPECT_EQ(bench.levelsAt({100}, "mod1", "ao1"), tLevels{-5});
    EXPECT_EQ(bench.levelsAt({100}, "mod2", "ao0"), tLevels{2.5});
    EXPECT_EQ(bench.levelsAt({100}, "mod3", "ao1"), tLevels{-1});
}

TEST(OutputTransfers, aStreamIsToldWhatTheUserChoseAndWhatTheChassisHolds)
{
    using tTold = std::vector<std::pair<tDMASetting, std::optional<uint64_t>>>;
    const tSettings chosen{{outputBlockSize, uint64_t{250}}, {outputWaitMode, values::waitMode::waitMode2}};
    const struct
    {
        const char* chassis;
        tSettings settings;
        // Just the settings listed are compared, and an empty value demands that the stream does
        // not have that setting at all. Times change their unit on the way: a wait of 0.25 s is
        // told as 250 ms.
        tTold told;
    } cases[] = {
        // Three channels have 85 samples each in the chassis.
        {usb,
         {{outputWaitTime, 0.25}},
         {{tDMASetting::requestSize, 32768},
          {tDMASetting::requestCount, 4},
          {tDMASetting::waitKind, 3},
          {tDMASetting::sleepMilliseconds, 250},
          {tDMASetting::usesBlocks, 0},
          {tDMASetting::endless, 1},
          {tDMASetting::progressCode, 258},
          {tDMASetting::onboardBytes, 85 * 2 * 3 + 1024}}},
        {usb,
         chosen + tSettings{{aoUsbRequestSize, 8192u}},
         {{tDMASetting::requestSize, 8192},
          {tDMASetting::requestCount, 4},
          {tDMASetting::waitKind, 2},
          {tDMASetting::blockScans, 250}}},
        {network,
         fromMemory,
         {{tDMASetting::requestSize, {}},
          {tDMASetting::transferClass, 12},
          {tDMASetting::scanBytes, 6},
          {tDMASetting::endless, 0},
          {tDMASetting::samplesPerChannel, 3},
          {tDMASetting::progressCode, {}}}},
        {controller,
         chosen,
         {{tDMASetting::transferKind, 8},
          {tDMASetting::waitMode, values::waitMode::waitMode2},
          {tDMASetting::blockScans, 250},
          {tDMASetting::onboardBytes, 170 * 2 * 3}}},
        {controller, fromMemory, {{tDMASetting::transferKind, 5}, {tDMASetting::onboardOnly, 1}}},
    };
    for (const auto& each : cases)
    {
        // The index is the distance between two addresses in the array, so the loop variable has
        // to stay a reference; a copy would lie outside the array.
        SCOPED_TRACE("case " + std::to_string(&each - cases));
        tOutputBench bench{each.chassis, fourOutputs};
        // Three different sizes show which one is used. The first case expects the smallest, 1024,
        // on top of the samples in the chassis: 85 * 2 * 3 + 1024 = 1534. The controller case
        // expects just its 170 * 2 * 3 = 1020.
        bench.device("rack1").dmaBufferSizes = {4096, 1024, 2048};
        tOutputTask task(u"mod1/ao0:2");
        const auto& stream = theRecord<tDMAStreamSettings>(setAll(task.clock(1000), each.settings).verify());
        for (const auto& [setting, value] : each.told)
            EXPECT_EQ(stream.number(setting), value) << static_cast<uint32_t>(setting);
    }
}

// In the three clocked cases the 4s come in the reverse order of the 1s, except that
// TimingController leads both. On demand, a single ImmedTransfer 3 stands between the two entries
// of the DAC.
TEST(OutputTransfers, theirPrimitivesAreTakenUpAndDownInOrder)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
        std::string commands;
    } cases[] = {
        {twoSegments,
         {},
         "TimingController 1, MultiAO_DAC 1, DMAAdaptor 1, FPGA 1, BulkTransfer 1, OutputStream 1, "
         "TimingController 4100, DMAAdaptor 4100, BulkTransfer 4100, FPGA 4100, OutputStream 2, BulkTransfer 2, "
         "TimingController 2, "
         "TimingController 3, BulkTransfer 3, OutputStream 3, FPGA 4101, BulkTransfer 4101, DMAAdaptor 4101, "
         "TimingController 4101, "
         "TimingController 4, OutputStream 4, BulkTransfer 4, FPGA 4, DMAAdaptor 4, MultiAO_DAC 4, "},
        {controller, fromMemory,
         "TimingController 1, MultiAO_DAC 1, OutputStream 1, TimingController 4100, OutputStream 2, "
         "OutputStream 3, TimingController 4101, TimingController 4, OutputStream 4, MultiAO_DAC 4, "},
        {controller,
         {{acquisitionType, singlePoints}},
         "TimingController 1, MultiAO_DAC 1, DMAAdaptor 1, HWTSPController 1, "
         "TimingController 4100, DMAAdaptor 4100, HWTSPController 2, TimingController 2, "
         "TimingController 3, HWTSPController 3, DMAAdaptor 4101, TimingController 4101, "
         "TimingController 4, HWTSPController 4, DMAAdaptor 4, MultiAO_DAC 4, "},
        {usb, {{sampleTimingType, onDemand}}, "MultiAO_DAC 1, ImmedTransfer 3, MultiAO_DAC 4, "},
    };
    for (const auto& [chassis, settings, commands] : cases)
    {
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        bench.start(setAll(task.clock(1000), settings), {{1}});
        // Called on a running task, so the commands read next cover its whole life, from the first
        // set-up to the last release.
        task.unreserve();
        EXPECT_EQ(commandsTo(bench, {"TimingController", "MultiAO_DAC", "DMAAdaptor", "FPGA", "BulkTransfer",
                                     "OutputStream", "HWTSPController", "ImmedTransfer"}),
                  commands);
    }
}

// A code of 0 marks settings that have to be accepted, placed beside refused ones to pin down a
// limit. Two channels share 8191 samples of memory, so 4095 each passes and 4096 does not. The
// size 2^63 is tried because twice that is 2^64, which wraps to 0 in 64 bits and would seem to
// fit.
TEST(OutputTransfers, settingsThatNoneOfThemServesAreRefused)
{
    const tSetting unclocked{sampleTimingType, onDemand};
    const tSetting memoryOnly{aoUseOnlyOnboardMemory, 1u};
    const tSetting programmedIO{aoTransferMechanism, mechanism::programmedIO};
    const tSetting yielding{outputWaitMode, values::waitMode::waitMode2};
    const auto buffer = [](uint64_t size) { return tSetting{outputBufferSize, size}; };
    tOutputBench bench{fourOutputs, fourOutputs, fourOutputs, fourOutputs, fourOutputs, controller, fourOutputs};
    expectRefusals(
        u"mod1/ao0:1", 1000,
        {{{programmedIO}, statuses::programmedIOWhenClocked},
         {{buffer(0)}, statuses::programmedIOForBulkTransfer},
         {{buffer(0), yielding}, statuses::waitModeNotAllowed},
         {{buffer(0), {aoTransferMechanism, mechanism::usbBulk}, {aoUsbRequestCount, 2u}},
          statuses::outputRequestSettingWithoutBuffer},
         {{buffer(uint64_t{1} << 32)}, statuses::numberTooLarge},
         {{{outputBlockSize, uint64_t{300}}}, statuses::bufferNotMultipleOfBlock},
         {{{outputOnboardBufferSize, uint64_t{100}}}, statuses::valueOutOfRange},
         {{{outputOnboardBufferSize, uint64_t{127}}}, 0},
         {{memoryOnly, buffer(4095)}, 0},
         {{memoryOnly, buffer(4096)}, statuses::bufferLargerThanOnboardMemory},
         {{memoryOnly, buffer(uint64_t{1} << 63)}, statuses::bufferLargerThanOnboardMemory},
         {{memoryOnly, programmedIO}, statuses::onboardMemoryWithProgrammedIO},
         {{memoryOnly, {regenerationMode, values::regenerationMode::doNotAllow}},
          statuses::onboardMemoryNeedsRegeneration},
         {{unclocked, buffer(10)}, statuses::bufferOnDemand},
         {{unclocked, yielding}, statuses::waitModeNotAllowed},
         {{unclocked, buffer(0), {aoTransferMechanism, mechanism::usbBulk}}, statuses::onDemandNeedsProgrammedIO}});
    // Four modules with four outputs make 16 channels, which are accepted. One more on a fifth
    // module is refused although 17 * 100 = 1700 samples are far fewer than 8191, so here the
    // number of channels is the limit, not the space.
    expectRefusals(u"mod1/ao0:3, mod2/ao0:3, mod3/ao0:3, mod4/ao0:3", 1000, {{{memoryOnly, buffer(100)}, 0}});
    expectRefusals(u"mod1/ao0:3, mod2/ao0:3, mod3/ao0:3, mod4/ao0:3, mod5/ao0", 1000,
                   {{{memoryOnly, buffer(100)}, statuses::tooManyChannelsForOnboardMemory}});

    const tSetting singlePoint{acquisitionType, singlePoints};
    // mod6 sits in the controller chassis. Programmed I/O is accepted here with single points,
    // while the first row of the table above refuses it for a task with a buffer.
    expectRefusals(
        u"mod6/ao0", 1000,
        {{{singlePoint, programmedIO}, 0},
         {{singlePoint, buffer(10)}, statuses::bufferWithSinglePoint},
         {{singlePoint, yielding}, statuses::waitModeNotAllowed},
         {{singlePoint, {aoTransferMechanism, mechanism::dma}}, statuses::singlePointNeedsProgrammedIO},
         {{{aoUsbRequestSize, 8192u}}, statuses::attributeNotSupported},
         {{unclocked, {syncUnlockBehavior, values::syncUnlockBehavior::monitor}}, statuses::conflictingSettings}});
}

TEST(OutputTransfers, allChannelsHaveToAgreeOnThem)
{
    using namespace values::outputDataTransferCondition;
    tOutputBench bench{fourOutputs};
    // The first tuple is spelled out because the element type of the list is deduced from it; the
    // plain braces after it are then converted to that type.
    for (const auto& [id, one, other] : {std::tuple(aoTransferMechanism, mechanism::usbBulk, mechanism::programmedIO),
                                         {aoTransferCondition, halfDepth, fullDepth},
                                         {aoUsbRequestSize, 8192, 16384},
                                         {aoUsbRequestCount, 2, 3},
                                         {aoUseOnlyOnboardMemory, 1, 0}})
    {
        tOutputTask task(u"mod1/ao0:1");
        task.clock(1000).set(onChannels(u"mod1/ao0"), id, one).set(onChannels(u"mod1/ao1"), id, other);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), statuses::channelsDiffer);
        // The text has to name the attribute in dispute by its number, since the status code is
        // the same for all five.
        EXPECT_TRUE(descriptionText(status).starts_with("43:" + std::to_string(id))) << descriptionText(status);
    }
}

TEST(OutputTransfers, channelsWithoutAWishFollowTheOthersWheneverTheyCame)
{
    tOutputBench bench{fourOutputs};
    tOutputTask task(u"mod1/ao0:1");
    // The wish is made on the middle channel, after ao0 was verified without one and before ao2
    // exists. Both the earlier and the later channel have to take over 8192.
    task.clock(1000).verify().set(onChannels(u"mod1/ao1"), aoUsbRequestSize, 8192).verify().add(u"mod1/ao2").verify();
    for (const auto* channel : {u"mod1/ao0", u"mod1/ao1", u"mod1/ao2"})
        EXPECT_EQ(task.get<uint32_t>(onChannels(channel), aoUsbRequestSize), 8192u);
}

// Reads a value that nobody has set from ao1 and sets it back on that channel alone. The verify
// fails if the value told is not one that may be set, or if it disagrees with what ao0 uses.
TEST(OutputTransfers, whatAChannelTellsOfThemCanBeSetOnIt)
{
    const tSettings clocked{{sampleTimingType, values::sampleTimingType::sampleClock}};
    const std::pair<const char*, tSettings> cases[] = {
        {usb, {}},          {usb, clocked},        {network, {}},
        {network, clocked}, {controller, clocked}, {controller, clocked + tSettings{{acquisitionType, singlePoints}}}};
    for (const auto& [chassis, settings] : cases)
        for (const uint32_t id : {aoTransferMechanism, aoTransferCondition, aoUsbRequestSize, aoUsbRequestCount})
        {
            // Compares pointers, not text, which works because the cases hold the very constant
            // named here. The two USB request attributes are left out on other chassis.
            if (chassis != usb && (id == aoUsbRequestSize || id == aoUsbRequestCount)) continue;
            SCOPED_TRACE(std::string(chassis) + " " + std::to_string(id) + " case " + std::to_string(settings.size()));
            tOutputBench bench{chassis, fourOutputs};
            tOutputTask task(u"mod1/ao0:1");
            const auto told = setAll(task, settings).get<int32_t>(onChannels(u"mod1/ao1"), id);
            task.set(onChannels(u"mod1/ao1"), id, told).verify();
            EXPECT_EQ(task.takeCode(), 0);
        }
}

TEST(OutputTransfers, aChannelThatCouldNotBeMadeHasNoPlaceInTheScan)
{
    tOutputBench bench{fourOutputs};
    tOutputTask task(u"mod1/ao2");
    task.clock(1000);
    // Each pass lets the refusal strike one allocation later, until the channel can be made and
    // the count of channels leaves 1. Thus creation is broken off at one point after another, and
    // the check at the top shows that the failed channel has left no address behind.
    for (uint32_t n = 1; task.task.channels().size() == 1; ++n)
    {
        ASSERT_EQ(numbersOf(theRecord<tMultiAO_DACSettings>(task.verify()).addresses), tNumbers{2}) << n;
        tStatus2 making;
        nAllocationScript::refuse(n);
        task.task.createChannels(u"mod1/ao1", making);
        // Has to be switched off before the assertion and the next verify, which may allocate
        // memory themselves.
        nAllocationScript::refuse(0);
        ASSERT_EQ(making.code(), task.task.channels().size() == 1 ? statuses::outOfMemory : 0);
    }
    EXPECT_EQ(numbersOf(theRecord<tMultiAO_DACSettings>(task.verify()).addresses), (tNumbers{2, 1}));
}
