// What the experts of modules in a counter task hand to the driver, and what they answer to the framework.
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/counterRecords.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiorlp/tProductDescriptor.h"
#include "kvmiox/talsa/tModuleDeviceExpert.h"
#include "kvobxu/byteStreams.h"

#include <cstring>

using namespace attributes;
using namespace nKVEXL200;
using namespace nKVMRX100;
using namespace nSimulation;
using namespace std::chrono_literals;
namespace usage = values::usageTypeCI;

namespace
{

// Looks below the task at what the experts of counter modules produce: settings records, control
// operations, exported attribute bytes and the statuses of refusals. A test sets up a task on a
// simulated bench, verifies or commits it, and then reads typed records or calls the module's
// expert directly. Errors gather in task.status until takeCode() or takeStatus() collects them, so
// those calls stand right behind the step they judge. For products with unusual capabilities,
// tAltered makes the experts work from copies that a test can change.
const std::string withThresholds = "kMOD-Q195", eightCounters = "kMOD-Q197", lender = "kMOD-Q199";
constexpr int32_t reporting = values::counterStatusReporting::on;

// Only for interfaces that the module's expert offers, as the result of the cast is dereferenced
// at once.
template <class Interface> Interface& interfaceOfModule(tTestTask& task)
{
    return *castTo<Interface>(moduleExpert(task).queryExpertInterface(staticGetClass<Interface>(), task.status));
}

// The IDs of these attributes, in the order in which the task's first channel exports them.
std::vector<uint32_t> exported(tTestTask& task, const std::vector<uint32_t>& candidates)
{
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter out(bytes);
    task.task.channels()[0]->expert->exportChannelAttributes(out, task.status);
    std::vector<uint32_t> ids;
    // The stream isn't taken to be aligned, so a word is tried at each byte offset and copied out
    // with memcpy. The condition keeps the last word inside the buffer, and a buffer of fewer than
    // four bytes gives no IDs. An attribute exported twice is listed twice, which the test of
    // borrowed counters relies on.
    for (size_t i = 0; i + sizeof(uint32_t) <= bytes.size(); ++i)
    {
        uint32_t word = 0;
        std::memcpy(&word, &bytes[i], sizeof word);
        if (std::ranges::count(candidates, word)) ids.push_back(word);
    }
    return ids;
}

// A task whose module expert works from copies of the products, which a test may change.
struct tAltered
{
    // No object of this type is made. It exists because a derived class may name the member
    // _context, and the pointer to member it forms can then be applied to the real expert.
    struct tOpened : nKVMEX100::tModuleDeviceExpert
    {
        static auto& contextOf(iDeviceExpert& expert)
        {
            return dynamic_cast<tModuleDeviceExpert&>(expert).*&tOpened::_context;
        }
    };

    // The copies point at one another and the callback holds this, so an object of this type must
    // stay where it was built and can't be copied or moved.
    tAltered(std::initializer_list<std::string> products, int32_t kind)
        : bench(products), task(u"mod1/ctr0", {.usage = kind})
    {
        const nKVMEX100::tExpertContext& context = tOpened::contextOf(moduleExpert(task));
        product = *context.product;
        // One step does two things: exchange makes the copied product point to the member module
        // and returns the old pointer, from which the member is then filled. Counters and chassis
        // are handled in the same way.
        module = *std::exchange(product.moduleCaps, &module);
        counters = *std::exchange(product.counterCaps.module, &counters);
        chassisProduct = *context.chassisProduct;
        chassis = *std::exchange(chassisProduct.chassisCaps, &chassis);
        // The pointers are set in a callback, on the expert that the task has when it is called.
        // As the experts get addresses and not values, a test can go on changing the copies after
        // construction.
        task.task.completeExpertsBy([this] {
            nKVMEX100::tExpertContext& ofModule = tOpened::contextOf(moduleExpert(task));
            ofModule.product = &product;
            ofModule.chassisProduct = &chassisProduct;
        });
    }

    // The order of the members matters. The bench must exist before the task is built on it, and
    // the task comes last so that it is destroyed first, while the copies its experts point to are
    // still there.
    tTestBench bench;
    tProductDescriptor product, chassisProduct;
    tKMODCartridgeCaps module;
    tModuleCounterCaps counters;
    // Takes the type that chassisCaps points to and drops const from it, so that the copy can be
    // changed.
    std::remove_cvref_t<decltype(*tProductDescriptor::chassisCaps)> chassis;
    tTestTask task;
};

TEST(CounterModuleExperts, setUpTheBlocksOfTheirSlot)
{
    // Two empty slots put the module in slot 3, so that its slot number can't be confused with its
    // number among the modules.
    tTestBench bench{"", "", eightCounters};
    tTestTask task(u"mod1/ctr4, mod1/ctr1", {.usage = usage::frequency});
    const auto& link = theRecord<tKMODCartridgeHSISettings>(task.verify()).link;
    EXPECT_EQ(std::tuple(link.isInput, link.isOutput, link.input.parameter0, link.input.mode, link.input.parameter1,
                         link.input.parameter2, link.input.lacksOwnTimebase, link.input.parameter3),
              std::tuple(1u, 0u, 1u, 2, 3, 10u, 1u, 1));
    const auto& misc = theRecord<tKMODCartridgeMiscSettings>(task);
    EXPECT_EQ(std::tuple(misc.kindCode, misc.firstMode, misc.secondMode, misc.simultaneousSampling, misc.resolutionBits,
                         misc.streamMode),
              std::tuple(2u, 1, 0, 1, 32u, 0));
    // Two counters give a frame of 16 bytes, that is 8 for each, although a sample has 32 bits.
    const auto& fifo = theRecord<tKMODCartridgeFIFOSettings>(task);
    EXPECT_EQ(std::tuple(fifo.isOutput, fifo.interfaceKind, fifo.frameBytes, fifo.sampleBits),
              std::tuple(0, 0, 16, 32));
    EXPECT_FALSE(theRecord<tKMODCartridgeProcessorSettings>(task).firmware.words.empty());

    const auto ofModule = [&](std::string_view name) {
        return tGeneralIdentifier(bench.device("mod1").guid, name, 0, task.status);
    };
    const auto blocksOf = [](const auto& r) { return std::tuple(r.miscID, r.processorID, r.spiID, r.usesSPI); };
    // The blocks that both the counters and the timing controller must refer to. A module without
    // SPI is told by the ID that stands for no primitive together with a zero flag.
    const auto blocks = std::tuple(idOf<tKMODCartridgeMiscSettings>(task), idOf<tKMODCartridgeProcessorSettings>(task),
                                   noRuntimePrimitiveID, 0u);
    const auto& counters = theRecord<tKMODCartridgeCICounterSettings>(task);
    const auto& controller = theRecord<tInputTimingControllerSettings>(task);
    EXPECT_EQ(std::pair(blocksOf(counters.module), blocksOf(controller)), std::pair(blocks, blocks));
    EXPECT_EQ(counters.module.resource, ofModule("CICounter"));
    // The controller carries an analog input name in a counter task too, so this isn't a slip to
    // be changed to CI.
    EXPECT_EQ(controller.resource, ofModule("AITimingController"));
    EXPECT_EQ(theRecord<tCISubsystemSettings>(task).subsystem, ofModule("CISubsystem"));
    EXPECT_EQ(theRecord<tCISubsystemSettings>(task).inputSubsystem, ofModule("InputSubsystem"));
    EXPECT_EQ(controller.timing.engine.onDemand, 1u);
    EXPECT_EQ(task.get<uint32_t>(onChannels(), slotNumber), 3u);

    // The same task is verified again with a clock. The controller's record has to turn from on
    // demand to engine 1.
    task.set(counterStatusReporting, reporting).clock(100).set(requestedTimingEngine, 1).verify();
    const tTimingEngineRecord& engine = theRecord<tInputTimingControllerSettings>(task).timing.engine;
    EXPECT_EQ(std::pair(engine.onDemand, uint32_t{engine.engineIndex}), std::pair(0u, 1u));
    // Both counters now report their status but share one status entry: 16 + 8 = 24 bytes. The
    // count of channels below stays at 2, as that entry isn't a channel of the user's.
    EXPECT_EQ(theRecord<tKMODCartridgeFIFOSettings>(task).frameBytes, 24);
    EXPECT_EQ(task.get<uint32_t>(onTiming(u"mod1"), moduleChannelCount), 2u);
}

TEST(CounterModuleExperts, makeTheirRoutesBeforeTheirBlocksAndTakeThemDownLast)
{
    tTestBench bench{"", eightCounters};
    tTestTask task(u"mod1/ctr0");
    task.clock(100).set(requestedTimingEngine, 1).set(armStartTriggerType, values::triggerType::digitalEdge);
    // The task has to be committed, since the connections are looked up in the simulated hardware
    // and don't exist before.
    task.set(armStartTriggerDigitalSource, u"/mod1/PFI5").commit();
    // Even a trigger from the module's own line goes out to the chassis over Ready, through Timer
    // and Oversample, and only then back to the module's arm start input. The sample clock reaches
    // the slot on two lines.
    for (const char* route :
         {"/rack1/te1/SampleClock -> /rack1/Slot2/ActionBitZero", "/mod1/ci/TriggerToBp -> /rack1/Slot2/Ready",
          "/rack1/Slot2/Ready -> /rack1/Slot2/Timer", "/rack1/Slot2/Timer -> /rack1/Slot2/Oversample",
          "/rack1/Slot2/Oversample -> /mod1/ci/ArmStartTrigger",
          "/rack1/te1/SampleClock -> /rack1/Slot2/ConvertPulse (2)",
          "/rack1/Slot2/ConvertPulse -> /mod1/ci/SampleClock"})
        EXPECT_TRUE(isConnected(route));

    using tSteps = std::vector<std::pair<uint32_t, uint32_t>>;
    // Takes a pointer to one of the interface's methods, lets it fill a list and reduces the
    // result to pairs of primitive ID and operation code, so that four kinds of lists can be
    // compared alike.
    const auto stepsOf = [&](auto add) {
        tItemList<nKVRTL100::tControlOperation> list;
        (interfaceOfModule<iControlProviderExpert>(task).*add)(list, task.status);
        tSteps steps;
        for (const auto& [id, code] : list.items) steps.emplace_back(id, code);
        return steps;
    };
    const uint32_t batch = idOf<tTandemBatchSettings>(task), misc = idOf<tKMODCartridgeMiscSettings>(task),
                   hsi = idOf<tKMODCartridgeHSISettings>(task), fifo = idOf<tKMODCartridgeFIFOSettings>(task),
                   processor = idOf<tKMODCartridgeProcessorSettings>(task);
    // Starting and stopping touch the FIFO alone. The other blocks are set up by the commit and
    // left as they are.
    EXPECT_EQ(stepsOf(&iControlProviderExpert::addStartControlOperations), (tSteps{{fifo, 4100}}));
    EXPECT_EQ(stepsOf(&iControlProviderExpert::addStopControlOperations), (tSteps{{fifo, 4101}}));
    const tSteps up = stepsOf(&iControlProviderExpert::addCommitControlOperations);
    const tSteps down = stepsOf(&iControlProviderExpert::addUncommitControlOperations);
    constexpr ptrdiff_t armStartRoutes = 4;
    // This has to be an assertion that ends the test, because the iterators below step over the
    // routes and would leave shorter lists.
    ASSERT_EQ(std::pair(std::ssize(up), std::ssize(down)), std::pair(armStartRoutes + 6, 5 + armStartRoutes));
    // The batch opens and closes around the blocks, and the routes come before it. On the way down
    // the blocks go in the opposite order, without the FIFO, and the routes come after the batch.
    EXPECT_EQ(tSteps(up.begin() + armStartRoutes, up.end()),
              (tSteps{{batch, 490}, {misc, 1}, {hsi, 1}, {processor, 1}, {fifo, 1}, {batch, 491}}));
    EXPECT_EQ(tSteps(down.begin(), down.end() - armStartRoutes),
              (tSteps{{batch, 490}, {processor, 4}, {hsi, 4}, {misc, 4}, {batch, 491}}));
    // The routes are undone in the reverse order of their making, so one list is walked from its
    // end. Only the IDs are compared, since making and undoing use different codes.
    EXPECT_TRUE(std::equal(up.begin(), up.begin() + armStartRoutes, down.rbegin(),
                           [](const auto& made, const auto& undone) { return made.first == undone.first; }));
}

TEST(CounterModuleExperts, tellWhereTheArmStartTriggerComesFrom)
{
    tTestBench bench{eightCounters, eightCounters};
    tTestTask task(u"mod1/ctr0, mod2/ctr0");
    using tWords = std::vector<std::pair<uint32_t, uint32_t>>;
    const auto terminalsAndEdges = [&] {
        tWords words;
        for (const auto* record : task.verify().records<tKMODCartridgeCICounterSettings>())
            words.emplace_back(record->configuration.armStartTerminal, record->configuration.armStartRisingEdge);
        return words;
    };
    task.set(armStartTriggerType, values::triggerType::digitalEdge).set(armStartTriggerDigitalSource, u"/mod2/PFI6");
    // The module that owns the line is given its number, 6 for PFI6, while the other module gets
    // 10. With a line of the chassis both get 9, and without a trigger terminal and edge are 0.
    EXPECT_EQ(terminalsAndEdges(), (tWords{{10, 1}, {6, 1}}));
    task.set(armStartTriggerDigitalSource, u"/rack1/PFI0");
    EXPECT_EQ(terminalsAndEdges(), (tWords{{9, 1}, {9, 1}}));
    task.reset(armStartTriggerDigitalSource).set(armStartTriggerType, values::triggerType::none);
    EXPECT_EQ(terminalsAndEdges(), (tWords{{0, 0}, {0, 0}}));

    // On a counter's line it is one more user, which is single-ended and has its own filter.
    task.set(armStartTriggerType, values::triggerType::digitalEdge).set(armStartTriggerDigitalSource, u"/mod2/PFI0");
    EXPECT_EQ(task.verify().takeCode(), 0);
    // Sharing the line was accepted until now. The count input asks for a filter that the trigger
    // doesn't have, and that is refused.
    EXPECT_EQ(task.set(countInputFilterEnable, 1).verify().takeCode(), -201510);
    task.set(countInputTerminalConfiguration, values::terminalConfiguration::differential);
    // The filter is still on, so the other code shows that the terminal configuration is refused
    // ahead of it.
    EXPECT_EQ(task.verify().takeCode(), -201508);
}

TEST(CounterModuleExperts, tellThePinsOfAnInput)
{
    const struct
    {
        // A null terminal leaves the default, which for ctr5 gives pins 10 and 11, while PFI0
        // gives 0 and 1. A line without such a pair, or a name without a number, gives empty pins
        // but still the connector. The parts are joined with bars in the order in which they are
        // asked for below.
        std::string module;
        const char16_t* terminal;
        std::string connectorAndPins;
    } cases[] = {{withThresholds, nullptr, "12PinCombicon|10|11||"}, {withThresholds, u"PFI0", "12PinCombicon|0|1||"},
                 {withThresholds, u"PFI7", "12PinCombicon||||"},     {withThresholds, u"PFI12", "12PinCombicon||||"},
                 {withThresholds, u"PFI", "12PinCombicon||||"},      {eightCounters, nullptr, "||||"}};
    for (const auto& c : cases)
    {
        tTestBench bench{c.module};
        // The store needn't have a copy of the module's EEPROM for this.
        bench.device("mod1").capabilities.clear();
        tTestTask task(u"mod1/ctr5", {.usage = usage::period});
        if (c.terminal) task.set(periodTerminal, c.terminal);
        std::string answers = task.peek<std::string>(onChannels(), wiringConnectorName);
        for (const uint32_t id : {wiringPositiveInput, wiringNegativeInput, wiringLabel, bridgeAccessoryName})
            answers += "|" + task.peek<std::string>(onChannels(), id);
        EXPECT_EQ(answers, c.connectorAndPins) << &c - cases;
        EXPECT_EQ(task.set(onChannels(), wiringPositiveInput, u"elsewhere").takeCode(), statuses::attributeReadOnly);
        EXPECT_FALSE(task.attribute(onChannels(), wiringPositiveVoltageExcitation));
    }

    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr0", {.usage = usage::pulseWidth});
    task.task.channels()[0]->expert->queryChannelAttributePtr(wiringLabel, task.status);
    EXPECT_EQ(task.takeCode(), -89000) << "only three measurements tell their input";
}

TEST(CounterModuleExperts, haveOneStatusChannelWhoeverAskedForIt)
{
    tTestBench bench{eightCounters};
    // No signal is laid on, so after 2 ms the timeout of 1 ms has passed and the sample read is
    // the mask, -7. A frame of 16 bytes is one counter and one status. A second status entry would
    // make it 24.
    const auto expectTimeOutIsTold = [&](tTestTask& task) {
        task.set(measurementTimeout, 0.001).set(counterStatusMask, -7).start();
        waitUntil(now() + 2ms);
        EXPECT_EQ(task.read(), tSamples{{-7}});
        EXPECT_EQ(theRecord<tKMODCartridgeFIFOSettings>(task).frameBytes, 16);
    };
    {
        tTestTask task(u"mod1/ctr2", {.usage = usage::frequency});
        // The status channel itself is fine, but ctr9 makes the whole call fail. The status
        // channel must go with it, or the reporting switched on next would be refused as a second
        // one.
        EXPECT_EQ(task.add(u"mod1/_ctrStatus, mod1/ctr9").takeCode(), -200170);
        expectTimeOutIsTold(task.set(counterStatusReporting, reporting));
    }
    {
        tTestTask task(u"mod1/ctr2", {.usage = usage::frequency});
        task.add(u"mod1/_ctrStatus", {.name = u"flags"});
        // Here the user's own status channel was there first, so reporting is refused and the
        // counter gets no companion.
        EXPECT_EQ(task.set(onChannels(u"mod1/ctr2"), counterStatusReporting, reporting).takeCode(), -200072);
        EXPECT_EQ(task.peek<std::string>(onChannels(u"mod1/ctr2"), companionChannelName), "");
    }

    tTestTask task(u"mod1/ctr2", {.usage = usage::frequency});
    task.set(counterStatusReporting, reporting);
    // The other way round: reporting came first, so the explicit channel is refused, and the
    // companion made for the counter has to work on as before.
    ASSERT_EQ(task.add(u"mod1/_ctrStatus", {.name = u"again"}).takeCode(), -200072);
    expectTimeOutIsTold(task);
    for (const uint32_t id : {frequencyTerminal, wiringLabel})
        EXPECT_FALSE(
            task.task.getChannelExpert(u"mod1/_ctrStatus", task.status)->queryChannelAttributePtr(id, task.status));
}

TEST(CounterModuleExperts, leaveNothingOfChannelsThatWereRefused)
{
    for (const std::string& module : {eightCounters, lender})
    {
        tTestBench bench{module, module};
        tTestTask task(u"mod1/ctr0");
        // Two valid channels stand before the one that fails, one of them on a module new to the
        // task. None of them may remain, so the read below gives a single channel.
        EXPECT_EQ(task.add(u"mod1/ctr1, mod2/ctr2, mod2/ctr9").takeCode(), -200170);
        EXPECT_EQ(task.read(), tSamples{{0}});
        if (module == eightCounters)
        {
            EXPECT_EQ(theRecord<tKMODCartridgeCICounterSettings>(task).configuration.counters.size(), 1u);
        }
        // Adding ctr1 again would fail if the refused call had kept hold of it.
        EXPECT_EQ(task.stop().add(u"mod1/ctr1").read(), (tSamples{{0}, {0}})) << module;
    }
}

TEST(CounterModuleExperts, keepTheNamesOfTheirCounters)
{
    tTestBench bench{eightCounters};
    tTestTask task(u"mod1/ctr0");
    // Setting the name is accepted, and it is verification that refuses it and tells the
    // attribute.
    const tStatus2 refusal = task.set(physicalChannelName, u"mod1/ctr1").verify().takeStatus();
    EXPECT_EQ(refusal.code(), statuses::attributeNotSupported);
    EXPECT_TRUE(mentions(refusal, "43:attribute 6389"));
}

TEST(CounterModuleExperts, refuseACounterThatTheirModuleLacks)
{
    const std::tuple<std::string, const char16_t*, const char16_t*, int32_t> cases[] = {
        {withThresholds, u"ctr6", u"_slotCtr1", -200461},
        {withThresholds, u"gate1", u"_slotCtr1", -200170},
        {withThresholds, u"1", u"_slotCtr1", -50150},
        {withThresholds, u"", u"_slotCtr1", -50150},
        {lender, u"ctr4", u"_ctr1", -200170}};
    for (const auto& [module, name, onChassis, code] : cases)
    {
        tTestBench bench{module};
        tTestTask task(u"mod1/ctr0");
        // The chain leads from the chassis to the module. Its first link names a counter that the
        // chassis has, so only the module's part can fail, at a point where the chassis may
        // already have been asked. Handing the chain over directly also lets through names like an
        // empty one.
        const tPhysicalChannelConfiguration chain[] = {{bench.device("rack1").guid, {onChassis}},
                                                       {bench.device("mod1").guid, {name}, u"mod1"}};
        EXPECT_FALSE(moduleExpert(task).createChannel(u"odd", tPhysicalChannelConfigurationItr(chain), task.status));
        EXPECT_EQ(task.takeCode(), code) << asciiOf(name);
        // ctr1 needs its place on the chassis as well, so this works only if the refused channel
        // holds nothing there.
        EXPECT_EQ(task.add(u"mod1/ctr1").read(), (tSamples{{0}, {0}})) << "the chassis has kept nothing";
    }
}

TEST(CounterModuleExperts, exportTheChannelThenItsMeasurementThenItsParent)
{
    tTestBench bench{eightCounters, lender};
    tTestTask own(u"mod1/ctr0", {.usage = usage::dutyCycle});
    // The attributes are set in just the reverse of the order expected, so the order found can
    // only come from the export and not from the setting.
    setAll(own, {{ciUsbRequestCount, 4},
                 {dutyCycleFilterEnable, 1},
                 {dutyCycleActiveEdge, values::edge::falling},
                 {measurementUpperLimit, 5}});
    const std::vector<uint32_t> ids{ciUsageType, measurementUpperLimit, dutyCycleActiveEdge, dutyCycleFilterEnable,
                                    ciUsbRequestCount};
    EXPECT_EQ(exported(own, ids), ids);

    // The counter hears of the terminals from the module's expert, so it doesn't export them a second time.
    tTestTask borrowed(u"mod2/ctr0");
    setAll(borrowed, {{countResetTerminal, u"PFI5"}, {countInputTerminal, u"PFI4"}, {initialCount, 3}}).verify();
    // The direction terminal was not set and must be missing from the list. The other two
    // terminals have to appear once each, after the initial count.
    EXPECT_EQ(exported(borrowed, {countInputTerminal, countDirectionTerminal, countResetTerminal, initialCount}),
              (std::vector{initialCount, countInputTerminal, countResetTerminal}));
}

TEST(CounterModuleExperts, doNothingUntilTheyAreInitialized)
{
    for (const std::string kind : {"CI", "ParallelCtr"})
    {
        SCOPED_TRACE(kind);
        tStatus2 status;
        // The experts are made by class name and used without the framework, so nothing has
        // initialized them.
        const auto device = newInstanceOf<iDeviceExpert>("nKVMEX100::tKMODCartridge" + kind + "DeviceExpert", status);
        const auto channel =
            newInstanceOf<iChannelExpert>("nKVMEX100::tKMODCartridge" + kind + "ChannelExpert", status);
        ASSERT_TRUE(device && channel);
        // A query is answered with null and leaves the status at 0, whereas the steps below have
        // to report an error.
        EXPECT_FALSE(device->queryDeviceAttributePtr(counterSettingsID, status));
        EXPECT_FALSE(channel->queryChannelAttributePtr(ciUsageType, status));
        EXPECT_FALSE(channel->queryChannelAttributePtr(ciUsageType, u"other", status));
        EXPECT_EQ(status.code(), 0);

        for (const auto step :
             {&iDeviceExpert::analyzeChannels, &iDeviceExpert::analyzeTiming, &iDeviceExpert::compile})
        {
            ((*device).*step)(status);
            // Exchange clears the status for the next step. Otherwise the error of the first step
            // would pass for that of the others.
            EXPECT_EQ(std::exchange(status, {}).code(), -50150);
        }
        tVector<uint8_t> bytes;
        nKVOBX100::tByteWriter out(bytes);
        channel->exportChannelAttributes(out, status);
        EXPECT_EQ(status.code(), -50150);
    }
}

TEST(CounterModuleExperts, refuseWhatAnAlteredProductLacks)
{
    for (const bool hasConnector : {false, true})
    {
        // The label needs both the variants and the connector, so one of them is taken away in
        // each round and the same refusal is expected.
        tAltered altered({withThresholds}, usage::frequency);
        if (hasConnector)
            altered.module.variants = {};
        else
            altered.module.connector.reset();
        altered.task.peek<std::string>(onChannels(), wiringLabel);
        EXPECT_EQ(altered.task.takeCode(), -201380);
    }
    {
        tAltered altered({withThresholds}, usage::frequency);
        altered.counters.sampleSize = 4;
        EXPECT_EQ(altered.task.verify().takeCode(), -50256);
    }

    tAltered altered({"kMOD-Q123", "", lender}, usage::countEdges);
    std::vector<tSlotCaps> slots(altered.chassis.slotTable.begin(), altered.chassis.slotTable.end());
    // The index runs from 0 and slots are numbered from 1, so 4 and 5 are the slots 5 and 6 that
    // the message lists. The module sits in slot 2, behind the empty one, and so can't borrow any
    // counters.
    for (size_t i = 0; i < slots.size(); ++i) slots[i].lendsCounters = i == 4 || i == 5;
    altered.chassis.slotTable = slots;
    const tStatus2 status = altered.task.add(u"mod1/ctr1").takeStatus();
    EXPECT_EQ(status.code(), -201106);
    EXPECT_TRUE(mentions(status, "30:\"ctr1\" | newline | 288:2 | 19:[5, 6]"));
}

TEST(CounterModuleExperts, chooseAFilterThatFollowsTheSampleClock)
{
    constexpr double divisors[] = {2, 4, 8};
    // The altered counters point to this object, so it is declared ahead of altered and outlives
    // the task.
    const tFilterCaps filter{.response = 16076, .order = 2, .divisors = divisors};
    tAltered altered({withThresholds}, usage::frequency);
    altered.counters.filter = &filter;
    tTestTask& task = altered.task.clock(1000);
    // At 1000 Hz the divisors 2, 4 and 8 allow 500, 250 and 125 Hz, and without a wish the highest
    // of them is chosen.
    EXPECT_EQ(task.get<double>(counterFilterFrequency), 500);
    // A wish that exceeds a step by as little as 0.0005 Hz is still met by that step and not by
    // the next higher one. The index 1 below is the place of divisor 4 in the table.
    EXPECT_EQ(task.set(counterFilterFrequency, 250.0005).get<double>(counterFilterFrequency), 250);
    EXPECT_EQ(theRecord<tKMODCartridgeCICounterSettings>(task).configuration.counters.front().filter.cutoffIndex, 1);
    // 501 Hz is above the highest step, so it is refused instead of lowered to 500. The message
    // lists the steps in rising order, the reverse of the table of divisors.
    const std::string refusal = descriptionText(task.set(counterFilterFrequency, 501).verify().takeStatus());
    EXPECT_NE(refusal.find("83:1000 | 304:attribute 12728 | 36:501 | 19:[125, 250, 500]"), refusal.npos) << refusal;
}

}
