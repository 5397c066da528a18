// What the experts of digital modules, and that of their chassis, make of a task's settings.
#include "fixtures/digitalTasks.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvaqxfu/lineAttributes.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "numbers/controls.h"
#include "sim/routing.h"

#include <cmath>

using namespace nKVMRX100;
using namespace nSimulation;
using namespace std::chrono_literals;
using namespace values::sampleTimingType;
namespace id = attributes;

namespace
{

using tNames = tVector<tCaseInsensitiveWString>;

// Runs on two modules, once on demand and once clocked, because a tristate has to reach the lines
// in both ways of output. The masks tell the two sides apart: driven() holds the lines the module
// itself drives, levelsAt() what stands on them once the levels applied from outside fill in the
// rest.
TEST(DigitalModule, letsGoOfATristatedLineAtOnceAndTakesItBack)
{
    for (const char* module : {"kMOD-Q199", "kMOD-Q201"})
        for (const bool isClocked : {false, true})
        {
            SCOPED_TRACE(std::string(module) + (isClocked ? ", clocked" : ""));
            tTestBench bench{"", module};
            tModuleLines& lines = linesOf(bench, "mod1");
            lines.apply(0xF0);
            tTestTask task(u"mod1/port0/line0:5", lineOutputs);
            if (isClocked) task.clock(1000).set(id::outputBufferSize, 2);
            task.set(onChannels(u"mod1/port0/line1"), id::tristate, 1).write({{0x0F, 0x0F}}).start();
            waitUntil(now() + 1ms);
            EXPECT_EQ(lines.driven(), 0x3Du);
            EXPECT_EQ(lines.levelsAt(), 0xCDu);

            task.set(onChannels(u"mod1/port0/line4:5"), id::tristate, 1);
            task.set(onChannels(u"mod1/port0/line1"), id::tristate, 0);
            EXPECT_EQ(lines.levelsAt(), 0xFFu);
            task.stop().unreserve().commit();
            EXPECT_EQ(lines.driven(), 0x0Fu);

            // The commit of a reserved task still has the record from before.
            task.unreserve().reserve().set(onChannels(u"mod1/port0/line2"), id::tristate, 1);
            task.set(onChannels(u"mod1/port0/line5"), id::tristate, 0).commit();
            EXPECT_EQ(lines.driven(), 0x2Bu);
        }
}

TEST(DigitalModule, sendsATristateOnlyWhenItChanges)
{
    tTestBench bench{"kMOD-Q199"};
    tTestTask task(u"mod1/port0", lineOutputs);
    task.set(onChannels(u"mod1/port0/line5"), id::tristate, 1).commit();
    // The commit sends operations of its own. With the log emptied after it, whatever is found
    // below comes from the attributes set afterwards.
    bench.clearLog();
    task.set(onChannels(u"mod1/port0/line5"), id::tristate, 1).set(onChannels(u"mod1/port0/line0"), id::tristate, 0);
    EXPECT_TRUE(bench.log(tRequest::primitiveOperation).empty());
    task.set(onChannels(u"mod1/line5"), id::tristate, 0);
    EXPECT_EQ(bench.log(tRequest::primitiveOperation).at(0).in, bytesOf(0x20u, 0x20u, 0x20u, 0x20u));
}

TEST(DigitalModule, hasTristateOnlyOnOutputsThatCanBeSwitchedOneByOne)
{
    tTestBench bench{"kMOD-Q203", "KTS-Q243", "kMOD-Q199"};
    EXPECT_EQ(tTestTask(u"mod1/port0", lineOutputs).set(id::tristate, 1).takeCode(), statuses::valueOutOfRange);
    // The task is kept in a variable because it is used again after the refusal. It still
    // verifies, and its direction record shows why a single line cannot be let go: the direction
    // is that of an eight-line port.
    tTestTask unswitchable(u"mod2/port0", lineOutputs);
    EXPECT_EQ(unswitchable.set(id::tristate, 1).takeCode(), statuses::valueOutOfRange);
    EXPECT_TRUE(unswitchable.verify().records<tKMODCartridgeDIODirectionSettings>().at(0)->direction.isEightLinePort);

    tTestTask input(u"mod3/port0", lineInputs);
    // An input refuses the attribute itself and not the value, so even 0, which would change
    // nothing, gives attributeNotSupported where the outputs above give valueOutOfRange.
    EXPECT_EQ(input.start().set(id::tristate, 0).takeCode(), statuses::attributeNotSupported);
    EXPECT_EQ(linesOf(bench, "mod3").driven(), 0u);
}

TEST(DigitalModule, turnsItsLinesForEachTaskAndServesTwoAtOnce)
{
    tTestBench bench{"kMOD-Q199"};
    tModuleLines& lines = linesOf(bench, "mod1");
    lines.apply(0x60);
    tTestTask(u"mod1/port0", lineOutputs).write({{0xFF}});
    // The two tasks share a port but no line. The upper half of 0x69 is the applied level, the
    // lower half the 9 written, so neither task disturbs the other.
    tTestTask output(u"mod1/port0/line0:3", lineOutputs), input(u"mod1/port0/line4:7", lineInputs);
    output.write({{0x9}});
    EXPECT_EQ(input.read()[0][0], 0x6);
    EXPECT_EQ(lines.levelsAt(), 0x69u);
    EXPECT_EQ(tTestTask(u"mod1/port0/line3", lineOutputs).reserve().takeCode(), statuses::deviceTaken);
}

TEST(DigitalModule, namesALineThatIsTakenTwiceAsTheUserKnowsIt)
{
    tTestBench bench{"", "kMOD-Q199"};
    tTestTask task(u"mod1/port0", lineOutputs);
    // The second pass repeats the refusal after the task has been clocked and verified, when the
    // message must still use the user's name for the line and not one with "_slot" in it.
    for (const bool isMoved : {false, true})
    {
        if (isMoved) task.clock(1000, 10).verify();
        const tStatus2 refusal = task.add(u"mod1/port0/line3", lineOutputs).takeStatus();
        EXPECT_EQ(refusal.code(), statuses::lineCreationRefused);
        EXPECT_FALSE(mentions(refusal, "_slot"));
        // A refused channel must not stay behind in the task. The second pass depends on this too,
        // since it starts from the same single channel.
        EXPECT_EQ(task.task.channels().size(), 1u);
    }
}

TEST(DigitalModule, tellsWhoseAttributesANameMeans)
{
    tTestBench bench{"kMOD-Q200", "kMOD-Q200"};
    // The three lines form one channel with a name of its own, so that attributes kept for each
    // line and those kept for the channel give different answers to the same name.
    tTestTask task(u"mod1/port0/line1:3",
                   {.type = values::channelType::digitalOutput, .name = u"lamps", .asOneChannel = true});
    using tAccessor = nKVEXL200::iChannelExpertMultiAttributeAccessor;
    // The accessor is asked for along the chain from the channel's expert to its parents, so it
    // does not matter to the test which of them implements it.
    auto* accessor = castTo<tAccessor>(task.task.channels()[0]->expert->queryChannelExpertInterfaceChainToParent(
        staticGetClass<tAccessor>(), task.status));
    ASSERT_TRUE(accessor);
    const tNames all{u"mod1/port0/line1", u"mod1/port0/line2", u"mod1/port0/line3"};
    const std::tuple<uint32_t, tCaseInsensitiveWString, tNames> cases[] = {
        {id::tristate, u"", all},
        {id::qualifiedLineNames, u"", all},
        {id::tristate, u"LAMPS", all},
        {id::tristate, u"mod1/port0", all},
        {id::tristate, u"mod1/PFI2", {u"mod1/port0/line2"}},
        {id::tristate, u"mod1/port0/line0", {}},
        {id::tristate, u"mod2/port0/line2", {}},
        {id::doTransferMechanism, u"", {u"lamps"}},
        {id::doTransferMechanism, u"lamps", {u"lamps"}},
        {id::doTransferMechanism, u"mod1/port0/line2", {}},
        {id::doLinePeriod, u"", {}}};
    for (const auto& [attribute, name, expected] : cases)
    {
        nKVEXL200::tItemList<tCaseInsensitiveWString> found;
        name.empty() ? accessor->expandEmptyChannelContext(attribute, found, task.status)
                     : accessor->expandChannelContext(attribute, name, found, task.status);
        EXPECT_TRUE(found.items == expected) << attribute << " of " << asciiOf(name.units());

        // Behind each name stands one attribute, but for the list of names itself.
        if (attribute == id::qualifiedLineNames) continue;
        nKVEXL200::tItemList<nKVEXL200::iAttribute*> attributes;
        name.empty() ? accessor->queryChannelAttributePtr(attribute, attributes, task.status)
                     : accessor->queryChannelAttributePtr(attribute, name, attributes, task.status);
        // The sizes are asserted, not just expected, because the loop below indexes both lists.
        // What it compares are pointers: it must be the very attribute that the task gives out for
        // that name.
        ASSERT_EQ(attributes.items.size(), expected.size()) << attribute << " of " << asciiOf(name.units());
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_EQ(attributes.items[i], task.attribute(onChannels(expected[i]), attribute));
    }
}

TEST(DigitalModule, filtersPulsesThatAreTooShort)
{
    tTestBench bench{"kMOD-Q196"};
    tTestTask task(u"mod1/port0", lineInputs);
    task.set(id::sampleTimingType, changeDetection).set(id::acquisitionType, values::acquisitionType::continuous);
    // Only rising edges are watched, so a pulse gives one sample at most. The width asked for is
    // not one the module can have: 10.01 µs reads back as 10 µs.
    task.set(id::risingEdgeLines, tNames{u"mod1/port0"})
        .set(id::diFilterEnable, 1)
        .set(id::diFilterMinimumPulseWidth, 10.01e-6);
    EXPECT_DOUBLE_EQ(task.get<double>(id::diFilterMinimumPulseWidth), 10e-6);

    const auto pulses = [&] {
        const tTime start = now() + 1ms;
        linesOf(bench, "mod1")
            .apply({{start, 0x01}, {start + 9900ns, 0}, {start + 1ms, 0x02}, {start + 1ms + 10100ns, 0}});
        // Three samples are asked for where two at most can come, so the read ends by its timeout
        // and returns what has arrived. That proves no further sample followed. The expected
        // status is taken here so that it does not stop the calls after it.
        const tSamples seen = task.read(3, 0.01);
        EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
        return seen[0];
    };
    EXPECT_EQ(pulses(), (std::vector<double>{0x02}));
    // With the filter off the short pulse comes through as well, and the filter's record must be
    // gone, not merely marked as disabled.
    task.stop().set(id::diFilterEnable, 0);
    EXPECT_EQ(pulses(), (std::vector<double>{0x01, 0x02}));
    EXPECT_TRUE(task.records<tKMODCartridgeLineFilterSettings>().empty());
}

TEST(DigitalModule, refusesWhatItCannotDo)
{
    // This picks one of the task's two channels. An attribute set through it alone makes the
    // channels differ, which several cases below need.
    const auto first = onChannels(u"mod1/port0/line0");
    const nKVEXL200::tChannelOptions ofNoType;
    // The filter is enabled without a width. Left like this it is refused with
    // filterWithoutPulseWidth; the cases that go on to set a width test the width itself.
    const auto filtered = [](tTestTask& task) -> tTestTask& { return task.clock(1000).set(id::diFilterEnable, 1); };
    // Limits are tried from both sides: 49 ns is refused where 50 ns passes, and a rate of 1 MHz
    // passes for inputs where 1.25 MHz does not, against 500 kHz and 625 kHz for outputs. NaN has
    // a case of its own because it compares false with any bound, so a plain test for too small
    // would let it pass.
    const struct
    {
        const char* module;
        const nKVEXL200::tChannelOptions& type;
        std::function<void(tTestTask&)> configure;
        int32_t code;
        // Tells refusals with the same code apart by the place the status reports. Zero leaves the
        // place unchecked.
        uint32_t line = 0;
    } cases[] = {
        {"kMOD-Q196", eachAnInput,
         [](auto& task) { task.set(id::diFilterEnable, 1).set(id::diFilterMinimumPulseWidth, 1e-6); },
         statuses::conflictingSettings, 814},
        {"kMOD-Q196", eachAnInput, filtered, statuses::filterWithoutPulseWidth, 821},
        {"kMOD-Q198", eachAnInput, [&](auto& task) { filtered(task).set(id::diFilterMinimumPulseWidth, 49e-9); },
         statuses::valueOutOfRange, 830},
        {"kMOD-Q198", eachAnInput, [&](auto& task) { filtered(task).set(id::diFilterMinimumPulseWidth, 50e-9); }, 0},
        {"kMOD-Q196", eachAnInput, [&](auto& task) { filtered(task).set(id::diFilterMinimumPulseWidth, std::nan("")); },
         statuses::valueOutOfRange, 830},
        {"kMOD-Q196", eachAnInput,
         [&](auto& task) {
             task.clock(1000).set(first, id::diFilterEnable, 1).set(id::diFilterMinimumPulseWidth, 1e-6);
         },
         statuses::channelsDiffer, 838},
        {"kMOD-Q196", eachAnInput, [&](auto& task) { task.set(first, id::diFilterMinimumPulseWidth, 1e-6); },
         statuses::channelsDiffer, 845},
        {"kMOD-Q217", eachAnOutput, [&](auto& task) { task.set(first, id::doModuleValueEnable, 1); },
         statuses::channelsDiffer, 757},
        {"kMOD-Q217", eachAnOutput, [&](auto& task) { task.set(first, id::doModuleValue, 1e-3); },
         statuses::channelsDiffer, 764},
        {"kMOD-Q207", eachAnOutput, [](auto& task) { task.set(id::doLinePeriod, 1); }, statuses::attributeNotSupported},
        {"kMOD-Q198", eachAnInput,
         [](auto& task) {
             task.set(id::sampleTimingType, changeDetection).set(id::risingEdgeLines, tNames{u"mod1/port0/line0"});
         },
         statuses::lineWithoutChangeDetection},
        {"kMOD-Q203", eachAnOutput, [](auto& task) { task.set(id::doUseOnlyOnboardMemory, 1); },
         statuses::attributeNotSupported},
        {"kMOD-Q207", eachAnOutput, [](auto& task) { task.clock(1000, 10).set(id::doUseOnlyOnboardMemory, 1); },
         statuses::attributeNotSupported},
        {"kMOD-Q196", ofNoType,
         [](auto& task) { task.verify().set(id::channelType, values::channelType::digitalOutput); },
         statuses::lineCannotOutput},
        {"kMOD-Q201", eachAnInput, [](auto& task) { task.clock(1e6, 10); }, 0},
        {"kMOD-Q201", eachAnInput, [](auto& task) { task.clock(1.25e6, 10); }, statuses::rateAboveModuleLimit, 1536},
        {"kMOD-Q201", eachAnOutput, [](auto& task) { task.clock(500e3, 10); }, 0},
        {"kMOD-Q201", eachAnOutput, [](auto& task) { task.clock(625e3, 10); }, statuses::rateAboveModuleLimit, 1554},
    };
    for (const auto& [module, type, configure, code, line] : cases)
    {
        tTestBench bench{module};
        tTestTask task(u"mod1/port0/line0:1", type);
        // Some settings may be refused when they are set and others only by verify. The status is
        // taken once after both, so a case need not say which it is.
        configure(task);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), code) << module << " " << line;
        EXPECT_TRUE(line == 0 || status.line() == line) << status.line() << " instead of " << line;
    }
}

TEST(DigitalModule, givesEachLineItsPeriodAlsoWhileItRuns)
{
    tTestBench bench{"kMOD-Q196", "kMOD-Q217"};
    tTestTask task(u"mod2/port0/line1:3", eachAnOutput);
    const auto line = [](const char16_t* name) { return onChannels(name); };
    task.set(line(u"mod2/port0/line1"), id::doLinePeriod, 0.001)
        .set(line(u"mod2/port0/line3"), id::doLinePeriod, 0.1195);
    // The module's value goes in steps of 0.00001: 0.001234 becomes 123 steps and reads back as
    // 0.00123.
    task.set(id::doModuleValue, 0.001234).set(id::doModuleValueEnable, 1).start();
    std::vector<uint32_t> ticks(32);
    ticks[1] = 1, ticks[3] = 6;
    EXPECT_EQ(linesOf(bench, "mod2").periodTicks, ticks);
    EXPECT_DOUBLE_EQ(task.get<double>(line(u"mod2/port0/line1"), id::doLinePeriod), 0.02);
    EXPECT_DOUBLE_EQ(task.get<double>(id::doModuleValue), 0.00123);
    EXPECT_EQ(task.records<tKMODChassisImmedDigSettings>().at(0)->moduleValueSteps, 123u);

    task.set(line(u"mod2/port0/line2"), id::doLinePeriod, 1.0);
    ticks[2] = 50;
    EXPECT_EQ(linesOf(bench, "mod2").periodTicks, ticks);
}

TEST(DigitalModule, tellsWhichChannelsHaveAFaultyLine)
{
    tTestBench bench{"kMOD-Q203", "kMOD-Q207", "kMOD-Q217"};
    tTestTask task(u"mod1/port0", lineOutputs);
    // The two attributes exist only once a module that has them is in the task: the faulty lines
    // come with the second module, the status word with the third. Before that the lookup gives
    // null.
    EXPECT_FALSE(task.attribute(onDevice(), id::outputStatus2Reported));
    task.add(u"mod2/port0/line8:9, mod2/port0/line31", eachAnOutput);
    EXPECT_FALSE(task.attribute(onDevice(), id::dioModuleStatus));
    task.add(u"mod3/port0", lineOutputs).start();
    EXPECT_EQ(task.get<uint32_t>(id::outputStatus2Reported), 0u);

    linesOf(bench, "mod2").faultyLines = 0x80000201;
    linesOf(bench, "mod3").statusWord = 5;
    EXPECT_EQ(task.get<uint32_t>(id::outputStatus2Reported), 1u);
    EXPECT_TRUE(task.get<tNames>(onDevice(), id::outputStatus2Channels) ==
                (tNames{u"mod2/port0/line9", u"mod2/port0/line31"}));
    EXPECT_EQ(task.get<uint32_t>(id::dioModuleStatus), 5u);
}

TEST(DigitalModule, bringsItsBlocksUpAndDownInOrder)
{
    // In each case the blocks return with 4 in the reverse of the order they had with 1. Batch 490
    // and 491 enclose the module's blocks on both ways, but Direction stays outside them and
    // ChassisDig lies between the two halves. The last two cases show that the same module has
    // batches only when it is clocked.
    const std::tuple<const char*, bool, std::string> cases[] = {
        {"kMOD-Q196", false,
         "Direction 1, Batch 490, Misc 1, Processor 1, Batch 491, ChassisDig 1, ChassisDig 4, Batch 490, Processor 4, "
         "Misc 4, Batch 491, Direction 4, "},
        {"kMOD-Q198", false, "Misc 1, SPI 1, Processor 1, ChassisDig 1, ChassisDig 4, Processor 4, SPI 4, Misc 4, "},
        {"kMOD-Q198", true,
         "Batch 490, Misc 1, SPI 1, Processor 1, Batch 491, ChassisDig 1, ChassisDig 4, Batch 490, Processor 4, SPI 4, "
         "Misc 4, Batch 491, "}};
    for (const auto& [module, isClocked, expected] : cases)
    {
        tTestBench bench{module};
        tTestTask task(u"mod1/port0", lineInputs);
        if (isClocked) task.clock(1000);
        task.commit().unreserve();
        EXPECT_EQ(operationsOn(bench, {"Direction", "Batch", "Misc", "SPI", "Processor", "ChassisDig"},
                               controls::primitive::getTimingEngine),
                  expected);
    }
}

TEST(DigitalOutput, isPrimedBeforeItsEngineStarts)
{
    // Where an OutputTiming 2 occurs, the priming comes before it: 460 ahead of any timing
    // operation, 462 only after the 4100s. On the last chassis FIFO and Adaptor go through 1 and
    // 4100 twice, once for the priming and once more with the OutputTiming after it.
    const struct
    {
        const char* chassis;
        const char* module;
        bool isClocked;
        std::string expected;
    } cases[] = {{"kMOD-Q123", "kMOD-Q203", false, "Priming 461, "},
                 {"kMOD-Q123", "kMOD-Q203", true, "Priming 460, OutputTiming 1, OutputTiming 4100, OutputTiming 2, "},
                 {"kMOD-Q123", "kMOD-Q207", true,
                  "FIFO 1, Adaptor 1, OutputTiming 1, FIFO 4100, OutputTiming 4100, Adaptor 4100, Priming 462, "
                  "OutputTiming 2, "},
                 {"kFPX-Q108", "kMOD-Q203", true,
                  "FIFO 1, FIFO 4100, Adaptor 1, Adaptor 4100, Priming 461, Adaptor 4101, Adaptor 4, FIFO 4101, "
                  "FIFO 1, Adaptor 1, OutputTiming 1, FIFO 4100, OutputTiming 4100, Adaptor 4100, "}};
    for (const auto& [chassis, module, isClocked, expected] : cases)
    {
        tTestBench bench{chassis, "", module};
        tTestTask task(u"mod1/port0/line1:2", lineOutputs);
        if (isClocked) task.clock(1000, 2);
        task.write({{1, 2}}).start();
        EXPECT_EQ(
            operationsOn(bench, {"Priming", "FIFO", "Adaptor", "OutputTiming"}, controls::primitive::getTimingEngine),
            expected)
            << chassis << " " << module;
        const auto& priming = task.records<tVardoChassisDOPrimingSettings>().at(0)->priming;
        EXPECT_EQ(priming.slotMask, 0b10u);
        EXPECT_TRUE(priming.slotLines == tVector<uint32_t>{0b110});
    }
}

// A task that has been through other timings must be the one that was made so from the start, and work.
TEST(DigitalTask, keepsNothingOfAnEarlierTiming)
{
    const std::function<void(tTestTask&)> timings[] = {
        [](tTestTask& task) { task.set(id::sampleTimingType, onDemand); },
        [](tTestTask& task) { task.clock(1000, 2); }};
    for (const char* chassis : {"kMOD-Q135", "kFPX-Q108"})
        for (const char* module : {"kMOD-Q199", "kMOD-Q201"})
            for (const auto* type : {&lineInputs, &lineOutputs})
            {
                tTestBench bench{chassis, "", "", "", "", "", module};
                tTestTask changing(u"mod1/port0/line2:5", *type);
                changing.task.keepsExperts = true;
                uint32_t value = 0;
                // The order covers both changes, from on demand to clocked and back, each of them
                // twice, and also the clocked timing applied over itself.
                for (const size_t timing : {0, 1, 1, 0, 1, 0})
                {
                    // The step counter is raised inside the trace message and is also the value
                    // sent through the lines below, so the trace cannot be dropped alone. A new
                    // value at each step keeps a level left from the step before from passing as
                    // the right one.
                    SCOPED_TRACE(testing::Message()
                                 << chassis << " " << module << " " << type->type << " step " << ++value);
                    tTestTask fresh(u"mod1/port0/line2:5", *type);
                    timings[timing](fresh);
                    fresh.commit();
                    const std::vector<std::string> routes = connections();
                    // The fresh task must let go of the lines before the changing one commits on
                    // them. Its routes are copied first, since they may not outlast the
                    // reservation; its supervisors are compared later.
                    fresh.unreserve();
                    // For a task on demand, experts switch these two off, and they stay so.
                    for (const auto& [scope, stays] : {std::pair{onTiming(), id::sampleClockTimestampEnable},
                                                       {onChannels(), id::syncUnlockBehavior}})
                        if (changing.attribute(scope, stays)) changing.reset(stays);
                    timings[timing](changing);
                    changing.verify().commit();
                    EXPECT_EQ(supervisorsOf(changing), supervisorsOf(fresh));
                    EXPECT_EQ(connections(), routes);

                    if (type == &lineInputs)
                    {
                        linesOf(bench, "mod1").apply(value << 2);
                        EXPECT_EQ(changing.read(1, 1), tSamples{{static_cast<double>(value)}});
                    }
                    else
                    {
                        // The value is the last of two samples and thus the level that stays. At 1
                        // kHz both are out well within the 5 ms waited.
                        changing.write({{0, static_cast<double>(value)}}).start();
                        waitUntil(now() + 5ms);
                        EXPECT_EQ(linesOf(bench, "mod1").levelsAt(), value << 2);
                    }
                    // Without this the next fresh task could not reserve the same lines.
                    changing.unreserve();
                }
            }
}

TEST(DigitalTask, tellsTheOnboardBufferThatItsWayHas)
{
    // The size depends on the whole way and not on the module alone. On the first chassis the same
    // module has 2047 samples in the first slot and 1023 in the fifth, and only 511 for input; on
    // the other chassis it has 255 in both directions.
    const std::tuple<std::vector<std::string>, bool, uint64_t> cases[] = {
        {{"kMOD-Q123", "kMOD-Q199"}, true, 2047}, {{"kMOD-Q123", "", "", "", "", "kMOD-Q199"}, true, 1023},
        {{"kMOD-Q123", "kMOD-Q199"}, false, 511}, {{"kMOD-Q123", "kMOD-Q201"}, true, 63},
        {{"kFPX-Q108", "kMOD-Q199"}, true, 255},  {{"kFPX-Q108", "kMOD-Q199"}, false, 255},
        {{"kFPX-Q108", "kMOD-Q201"}, false, 127}};
    for (const auto& [products, isOutput, samples] : cases)
    {
        tTestBench bench(products);
        tTestTask task(u"mod1/port0", isOutput ? lineOutputs : lineInputs);
        EXPECT_EQ(
            task.clock(1000, 2).get<uint64_t>(isOutput ? id::outputOnboardBufferSize : id::inputOnboardBufferSize),
            samples);
    }
}

}
