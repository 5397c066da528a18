// What the experts of an analog-input module hand to the driver, and what they tell of their channels.
#include "fixtures/taskRecords.h"
#include "fixtures/tasks.h"
#include "fixtures/traces.h"
#include "fixtures/typedStreams.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/moduleFirmware.h"
#include "numbers/controls.h"

#include <algorithm>

using namespace attributes;
using namespace nKVMRX100;
using nSimulation::bytesOf;

namespace
{

// The fault tests hand this name to bench.answer to say whose query the prepared words belong to.
// It has to match the name by which the runtime knows the front end of a module, or the answers
// would go unused.
constexpr const char* frontEndName = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";

TEST(ModuleRecords, ofAnSPIModuleNameItsSlotAndEachOther)
{
    // The module is the third entry of the bench and its blocks are expected with the number 2, so
    // slots count from zero, while the task still reaches the module as mod1.
    tTestBench bench{"", "", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0:2");
    task.clock(1000, 500).verify();
    const uint32_t batch = idOf<tTandemBatchSettings>(task);
    // A block is identified through the chassis: the guid of rack1, the name of the block and the
    // number of the slot. The batch ID ties the blocks to the one batch record of the task.
    const auto expectBlock = [&](const auto& data, std::string_view name) {
        EXPECT_EQ(data.resource, tGeneralIdentifier(bench.device("rack1").guid, name, 2, task.status)) << name;
        EXPECT_EQ(data.batchID, batch) << name;
    };
    const auto& fifo = theRecord<tKMODCartridgeFIFOSettings>(task);
    const auto& misc = theRecord<tKMODCartridgeMiscSettings>(task);
    const auto& spi = theRecord<tKMODCartridgeSPISettings>(task);
    expectBlock(fifo.runtimeData, "kMODCartridgeDataMemory");
    expectBlock(misc.runtimeData, "kMODCartridgeMiscellaneous");
    expectBlock(theRecord<tKMODCartridgeProcessorSettings>(task).runtimeData, "kMODCartridgeProcessor");
    expectBlock(spi.client, "kMODCartridgeSPI");
    EXPECT_TRUE(task.records<tKMODCartridgeHSISettings>().empty());

    EXPECT_EQ(theRecord<tTandemBatchSettings>(task).batchSize, 1024u);
    // A frame holds one sample of each channel, so three channels of 16 bits make 3 * 2 = 6 bytes.
    // The 16 bits are the width of the transfer; the resolution of 12 bits stands in the
    // miscellaneous record.
    EXPECT_EQ(std::tuple(fifo.isOutput, fifo.interfaceKind, fifo.frameBytes, fifo.sampleBits), std::tuple(0, 1, 6, 16));
    EXPECT_EQ(std::tuple(misc.kindCode, misc.firstMode, misc.secondMode, misc.simultaneousSampling, misc.resolutionBits,
                         misc.streamMode),
              std::tuple(2u, 1, 0, 0, 12u, 2));
    EXPECT_EQ(std::tuple(spi.bus.parameter0, spi.bus.parameter2, spi.bus.parameter4, spi.bus.backplane.slotCount),
              std::tuple(8u, 40, 1u, 8u));

    // The first three elements are the IDs of the block records, the last is the usesSPI flag. The
    // front end and the timing controller both have to refer to these same blocks.
    const auto blocks = std::tuple(idOf<tKMODCartridgeMiscSettings>(task), idOf<tKMODCartridgeProcessorSettings>(task),
                                   idOf<tKMODCartridgeSPISettings>(task), 1u);
    const auto blocksOf = [](const auto& r) { return std::tuple(r.miscID, r.processorID, r.spiID, r.usesSPI); };
    const auto& controller = theRecord<tInputTimingControllerSettings>(task);
    EXPECT_EQ(blocksOf(theRecord<tAIScanningFrontEndSettings>(task).module), blocks);
    EXPECT_EQ(blocksOf(controller), blocks);
    EXPECT_EQ(theRecord<tAIScanningFrontEndSettings>(task).frontEnd.conversionNanoseconds, 2000u);
    // The task has a sample clock, so onDemand is 0, and the 500 samples asked of clock() arrive
    // as postTriggerCount. The timeout is -1 here, whereas the cartridge timer gets a reckoned one
    // further down.
    const tTimingEngineRecord& engine = controller.timing.engine;
    EXPECT_EQ(
        std::tuple(engine.onDemand, engine.postTriggerCount, engine.clockPeriodNanoseconds, engine.timeoutMilliseconds),
        std::tuple(0u, 500u, 13u, -1));
}

// The two interfaces exclude each other: this module gets an HSI record and no SPI record, the
// reverse of the test above. Its front end then carries usesSPI 0 and noRuntimePrimitiveID, as
// there is no record whose ID it could name.
TEST(ModuleRecords, ofAModuleWithTheHighSpeedInterfaceLeaveSPIOut)
{
    tTestBench bench{"kMOD-Q164"};
    tTestTask task(u"mod1/ai0:1");
    task.verify();
    EXPECT_TRUE(task.records<tKMODCartridgeSPISettings>().empty());
    const auto& link = theRecord<tKMODCartridgeHSISettings>(task).link;
    EXPECT_EQ(std::tuple(link.isInput, link.isOutput, link.input.mode, link.input.parameter1, link.input.parameter2),
              std::tuple(1u, 0u, 2, 1, 16u));
    const auto& module = theRecord<tAIScanningFrontEndSettings>(task).module;
    EXPECT_EQ(std::pair(module.usesSPI, module.spiID), std::pair(0u, noRuntimePrimitiveID));
    const auto& fifo = theRecord<tKMODCartridgeFIFOSettings>(task);
    // Two channels of 32 bits make a frame of 2 * 4 = 8 bytes. The interface kind is 0, where the
    // SPI module has 1.
    EXPECT_EQ(std::tuple(fifo.interfaceKind, fifo.frameBytes, fifo.sampleBits), std::tuple(0, 8, 32));
    EXPECT_EQ(theRecord<tKMODCartridgeMiscSettings>(task).simultaneousSampling, 1);
    // No clock() was called, so the engine has to be told to work on demand.
    EXPECT_EQ(theRecord<tInputTimingControllerSettings>(task).timing.engine.onDemand, 1u);
}

// The same module gets a different image in a different chassis, so the choice can't hang on the
// module alone. The watchdog flag changes along with the image.
TEST(ModuleRecords, carryTheFirmwareForTheKindOfChassis)
{
    for (const auto& [chassis, image, hasWatchdog] :
         {std::tuple("kMOD-Q123", "kvQ142talsa2firmware", 0u), std::tuple("kFPX-Q108", "kvQ142talsa3firmware", 1u)})
    {
        tTestBench bench{chassis, "kMOD-Q142"};
        tTestTask task(u"mod1/ai0");
        const auto& processor = theRecord<tKMODCartridgeProcessorSettings>(task.verify());
        // The result is dereferenced at once, so both image names must be known to the lookup. The
        // words are then compared by content, and it doesn't matter where the record keeps them.
        const tModuleFirmware& expected = *findModuleFirmwareImage(image, task.status);
        EXPECT_TRUE(std::ranges::equal(processor.firmware.words, expected.words)) << chassis;
        EXPECT_EQ(std::pair(processor.firmware.entryWord, processor.firmware.mask),
                  std::pair(expected.entryWord, expected.mask));
        EXPECT_EQ(processor.runtimeData.hasWatchdog, hasWatchdog);
    }
}

TEST(ModuleRecords, tellTheCartridgeTimerItsCountsAndTimeout)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    task.clock(1250, 1250).set(aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer);
    task.set(startTriggerType, values::triggerType::analogEdge)
        .set(startTriggerAnalogEdgeSource, tCaseInsensitiveWString(u"mod1/ai0"));
    task.set(startTriggerFirstDuration, 2.0).verify();
    // A duration of 2.0 becomes 160 million ticks, which is 80 million a second. The second
    // duration isn't set and shows as -1. The timeout of 3001 ms agrees with 2000 for the
    // duration, 1000 for 1250 samples at 1250 Hz, and 1 more.
    const tTimingEngineRecord& engine = theRecord<tInputTimingControllerSettings>(task).timing.engine;
    EXPECT_EQ(std::tuple(engine.postTriggerCount, engine.firstDelayTicks, engine.secondDelayTicks,
                         engine.timeoutMilliseconds),
              std::tuple(1250u, 160'000'000, -1, 3001));
}

TEST(ModuleRecords, paceTheDataOfTheCartridgeTimerByIdling)
{
    // At 160 M ticks a second a scan of n channels takes 16 n - 4 ticks, and then 8 to 65535 idle ones.
    tTestBench bench{"kMOD-Q227", "kMOD-Q227"};
    tTestTask task(u"mod1/ai0:2, mod2/ai0");
    // Verifying inside the lambda makes each call compile the settings made since the last one.
    // at(0) belongs to mod1 with three channels, at(1) to mod2 with one.
    const auto idleTicks = [&] {
        const auto modules = task.verify().records<tAIScanningFrontEndSettings>();
        return std::pair(modules.at(0)->frontEnd.idleTicks, modules.at(1)->frontEnd.idleTicks);
    };
    // The data rate is set before the cartridge timer is chosen and has no effect on the idling
    // yet: both modules stay at the minimum of 8 ticks.
    task.clock(1000, 100).set(aiDataRate, 3e6);
    EXPECT_EQ(idleTicks(), std::pair(8u, 8u));

    // Each module has its share of the channels, so both scan every 213 ticks.
    task.set(aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer);
    // Four channels at 3e6 samples a second leave 4 * 160e6 / 3e6 = 213.3 ticks for a scan, cut to
    // 213. mod1 needs 16 * 3 - 4 = 44 of them and idles for 169; mod2 needs 12 and idles for 201.
    // The rate read back is what 213 whole ticks give, not the 3e6 asked for.
    EXPECT_EQ(idleTicks(), std::pair(169u, 201u));
    EXPECT_DOUBLE_EQ(task.get<double>(aiDataRate), 4 * 160e6 / 213);

    // The module with the most channels sets the upper limit: 44 + 8 = 52 ticks give 640e6 / 52 =
    // 1.23077e7. The one with the fewest sets the lower: 12 + 65535 = 65547 ticks give 9764. At
    // 13e6 only 49 ticks would be left, so the rate is refused.
    const tStatus2 status = task.set(aiDataRate, 13e6).verify().takeStatus();
    EXPECT_EQ(status.code(), statuses::valueOutOfRange);
    EXPECT_TRUE(mentions(status, "43:attribute 12567 | 36:1.3e+07 | 115:1.23077e+07 | 116:9764"));
}

// One channel scans in 12 ticks. With 8 idle ticks the rate is 160e6 / 20 = 8e6, which is also the
// default; with 65535 it is 160e6 / 65547 = 2440.99654. Rounding to whole ticks must not put
// either end out of reach.
TEST(ModuleRecords, ofTheCartridgeTimerReachTheLimitsOfTheDataRate)
{
    tTestBench bench{"kMOD-Q227"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000, 100).set(aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer);
    EXPECT_EQ(task.get<double>(aiDataRate), 8e6);
    EXPECT_NEAR(task.set(aiDataRate, 2440.99654).get<double>(aiDataRate), 2440.99654, 1e-5);
}

// The timing record takes the number as the user gave it. The subsystem record of a usb chassis
// doesn't: there the chassis expert translates it.
TEST(ModuleRecords, nameTheEngineThatTheUserHasChosen)
{
    tTestBench bench{"kMOD-Q142"};
    for (const int engine : {1, 2})
    {
        tTestTask task(u"mod1/ai0");
        task.clock(1000, 10).set(requestedTimingEngine, engine).verify();
        EXPECT_EQ(static_cast<int>(theRecord<tInputTimingControllerSettings>(task).timing.engine.engineIndex), engine);
    }
}

TEST(ModuleRecords, ofAPowerModuleTellTheKindOfCalibrationStep)
{
    using namespace values::calibrationStepKind;
    tTestBench bench{"KTS-Q241"};
    // A calibration step doesn't by itself mean that the module is calibrating: the output and the
    // measurement step raise both flags, frequencyResponseConstant2 raises neither.
    for (const auto& [step, isCalibrating, conversionFlag] :
         {std::tuple(outputStep, 1u, 1u), {measurementStep, 1u, 1u}, {frequencyResponseConstant2, 0u, 0u}})
    {
        tTestTask task(u"mod1/power");
        task.set(calibrationStepKind, step).verify();
        const auto& frontEnd = theRecord<tAIScanningFrontEndSettings>(task).frontEnd;
        EXPECT_EQ(frontEnd.power.isCalibrating, isCalibrating) << step;
        EXPECT_EQ(frontEnd.conversionFlag, conversionFlag) << step;
    }
}

TEST(ModuleBlocks, goUpAndDownInsideOneBatch)
{
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000, 10).start().stop().unreserve();
    // Between the first 490 and 491 the blocks come as Misc, SPI, Processor and FIFO; between the
    // second pair Processor, SPI and Misc go in reverse. Starting and stopping shows on the FIFO
    // alone, outside both batches.
    const std::string steps = operationsOn(bench, {"Batch", "Misc", "SPI", "Processor", "FIFO"});
    // The last step is what the runtime still owes at its end.
    EXPECT_EQ(steps, "Batch 490, Misc 1, SPI 1, Processor 1, FIFO 1, Batch 491, FIFO 4100, FIFO 4101, "
                     "Batch 490, Processor 4, SPI 4, Misc 4, Batch 491, FIFO 4, ");
}

TEST(ModuleChannels, mayNotShareAPhysicalChannelAndARefusedOneLeavesNoTrace)
{
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai0:1", {.name = u"first"});
    // Physical channels compare without regard to case, so AI1 is the ai1 that the first call took
    // under the name first1. The error gives both names and the spelling of the second call.
    const tStatus2 status = task.add(u"mod1/AI1", {.name = u"second"}).takeStatus();
    EXPECT_EQ(status.code(), statuses::physicalChannelUsedTwice);
    EXPECT_TRUE(descriptionText(status).starts_with(R"(0:"first1" | 31:"second" | 108:"AI1")"))
        << descriptionText(status);

    // The name is free again after the refusal, and the count of 3 is made up of the two old
    // channels and this one. A leftover of the refused channel would show in either.
    task.add(u"mod1/ai2", {.name = u"second"});
    EXPECT_EQ(task.get<uint32_t>(onTiming(u"mod1"), moduleChannelCount), 3u);
    EXPECT_EQ(task.read().size(), 3u);
}

TEST(ModuleFaults, areOfferedOnlyByModulesThatDetectThem)
{
    // The position gives the number: entry i belongs to status i + 1, and the cases below count
    // from one. Reordering the lists would break them.
    constexpr uint32_t lists[] = {aiStatus1Channels, aiStatus2Channels,  aiStatus3Channels,  aiStatus4Channels,
                                  aiStatus5Channels, aiStatus6Channels,  aiStatus7Channels,  aiStatus8Channels,
                                  aiStatus9Channels, aiStatus10Channels, aiStatus11Channels, aiStatus12Channels};
    const std::tuple<const char*, const char16_t*, std::vector<int>> cases[] = {
        {"kMOD-Q142", u"mod1/ai0", {}},
        {"kMOD-Q153", u"mod1/ai0", {11, 12}},
        {"kMOD-Q159", u"mod1/ai0", {5}},
        {"kMOD-Q172", u"mod1/ai0", {4, 5}},
        {"kMOD-Q227", u"mod1/ai0", {3}},
        {"kMOD-Q187", u"mod1/ai0", {5, 7, 8}},
        {"KTS-Q241", u"mod1/power", {1, 6, 9, 10}}};
    for (const auto& [module, channel, expected] : cases)
    {
        tTestBench bench{module};
        tTestTask task(channel);
        std::vector<int> offered;
        // The pointer is tested for null and not read, so the task needs neither verify() nor
        // commit() here.
        for (int i = 0; i < 12; ++i)
            if (moduleExpert(task).queryDeviceAttributePtr(lists[i], task.status)) offered.push_back(i + 1);
        EXPECT_EQ(offered, expected) << module;
    }
}

TEST(ModuleFaults, ofTheUniversalModuleDependOnItsExcitation)
{
    tTestBench bench{"kMOD-Q158"};
    tTestTask task(u"mod1/ai0:1");
    for (const auto& [excitation, ofCurrent, ofOthers] :
         {std::tuple(0.0, false, false), std::tuple(0.002, true, false), std::tuple(3.3, false, true)})
    {
        // Setting 0 on all channels clears the value of the round before; then ai1 alone gets the
        // new one. One channel with the right excitation is therefore enough to bring the list:
        // 0.002 brings aiStatus4Channels, 3.3 brings aiStatus2Channels.
        task.set(excitationValue, 0.0).set(onChannels(u"mod1/ai1"), excitationValue, excitation);
        EXPECT_EQ(moduleExpert(task).queryDeviceAttributePtr(aiStatus4Channels, task.status) != nullptr, ofCurrent);
        EXPECT_EQ(moduleExpert(task).queryDeviceAttributePtr(aiStatus2Channels, task.status) != nullptr, ofOthers);
    }
}

// Errors of getValue go to task.status and don't show in the result, so a test that expects one
// has to take it from the task. The module must offer the list, as the pointer is used at once.
std::vector<std::string> channelsWith(tTestTask& task, uint32_t list)
{
    auto* attribute = castTo<nKVEXL200::tAttribute<tVector<tCaseInsensitiveWString>>>(
        moduleExpert(task).queryDeviceAttributePtr(list, task.status));
    std::vector<std::string> names;
    for (const tCaseInsensitiveWString& name : attribute->getValue(task.status)) names.push_back(asciiOf(name));
    return names;
}

TEST(ModuleFaults, nameTheChannelsThatTheFrontEndReportsInScanOrder)
{
    tTestBench bench{"kMOD-Q152"};
    // The task names ai5 first, but the scan goes ai2, ai5, ai7. The words 1, 0, 9 therefore mean
    // ai2 and ai7; in the order of the task they would mean ai5 and ai7. The 9 counts as a fault
    // just as the 1 does.
    tTestTask task(u"mod1/ai5, mod1/ai2, mod1/ai7");
    task.commit();
    for (const uint32_t query : {controls::primitive::readAIStatus11, controls::primitive::readAIStatus12})
        bench.answer(frontEndName, query, bytesOf(1u, 0u, 9u));
    EXPECT_EQ(channelsWith(task, aiStatus11Channels), (std::vector<std::string>{"mod1/ai2", "mod1/ai7"}));
    // This kind of module offers the list, but isn't asked.
    EXPECT_EQ(channelsWith(task, aiStatus12Channels), (std::vector<std::string>{}));
}

TEST(ModuleFaults, ofAPowerModuleCanBeAskedForOnlyWhileItIsHeld)
{
    tTestBench bench{"KTS-Q241"};
    for (const auto& [list, query] : {std::pair(12418u, 441u), {12766u, 442u}, {12768u, 443u}, {12775u, 444u}})
    {
        tTestTask task(u"mod1/power");
        // After verify() alone the module isn't held, and reading the list fails with -200556.
        // After commit() the same read succeeds and stays empty until the front end reports a word
        // other than 0.
        channelsWith(task.verify(), list);
        EXPECT_EQ(task.takeCode(), -200556) << list;
        EXPECT_EQ(channelsWith(task.commit(), list), std::vector<std::string>{}) << list;
        bench.answer(frontEndName, query, bytesOf(1u));
        EXPECT_EQ(channelsWith(task, list), std::vector<std::string>{"mod1/power"}) << list;
    }
}

TEST(ModuleFaults, ofOpenThermocouplesCountOnlyWhereTheirDetectionIsSwitchedOn)
{
    tTestBench bench{"kMOD-Q154"};
    for (const uint32_t isOn : {0u, 1u})
    {
        tTestTask task(u"mod1/ai0:1");
        // The front end gives the same answer in both rounds, a fault on the second channel, so
        // the switch alone decides whether it counts. That is why isOn can serve as the expected
        // size: 0 names when off, 1 when on.
        task.set(autoZeroMode, values::autoZeroMode::none).set(leadOffsetSwitch, isOn).commit();
        bench.answer(frontEndName, controls::primitive::readAIStatus11, bytesOf(0u, 1u));
        EXPECT_EQ(channelsWith(task, aiStatus11Channels).size(), isOn);
    }
}

TEST(ModuleTiming, answersByItsOwnNameAndExportsNothingThatTheUserHasSet)
{
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    task.clock(1000, 10).verify();
    // The interface is asked for anew on each call, so the second export works with what the
    // expert offers after the change and not with the reference taken before.
    const auto timingOfModule = [&]() -> nKVEXL200::iTimingExpert& {
        return *castTo<nKVEXL200::iTimingExpert>(
            moduleExpert(task).queryExpertInterface(staticGetClass<nKVEXL200::iTimingExpert>(), task.status));
    };
    nKVEXL200::iTimingExpert& timing = timingOfModule();
    EXPECT_TRUE(timing.queryTimingAttributePtr(convertRate, u"MOD1", task.status));
    EXPECT_FALSE(timing.queryTimingAttributePtr(convertRate, u"rack1", task.status));

    tTypedWriter writer;
    // The settings made by clock() don't count as settings of the module, so this export succeeds
    // and writes nothing. Once convertRate is set for mod1 the same call fails and names the
    // attribute, instead of silently dropping what the user has set.
    timing.exportTimingAttributes(writer, task.status);
    EXPECT_EQ(task.takeCode(), 0);
    task.set(onTiming(u"mod1"), convertRate, 1e5);
    timingOfModule().exportTimingAttributes(writer, task.status);
    const tStatus2 status = task.takeStatus();
    EXPECT_EQ(status.code(), statuses::moduleTimingAttributeSet);
    EXPECT_TRUE(descriptionText(status).ends_with("166:attribute 6216")) << descriptionText(status);
    EXPECT_EQ(writer.values, tTypedValues());
}

TEST(ModuleTiming, isOfNoModuleWhoseOnlyChannelWasRefused)
{
    tTestBench bench{"kMOD-Q142", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    // mod2/ai0 comes first and is acceptable by itself; the clash is in the second channel. The
    // refusal has to undo the whole list, or mod2 would stay behind with a timing of its own, a
    // second miscellaneous record and a second row in the data read.
    EXPECT_EQ(task.add(u"mod2/ai0, mod1/ai0", {.name = u"undone"}).takeCode(), statuses::physicalChannelUsedTwice);
    EXPECT_FALSE(task.clock(1000, 10).attribute(onTiming(u"mod2"), moduleChannelCount));
    EXPECT_EQ(task.verify().records<tKMODCartridgeMiscSettings>().size(), 1u);
    EXPECT_EQ(task.read(10).size(), 1u);
}

}
