// Digital tasks from the user's values to the pins and back: on every module, and in every chassis.
#include "fixtures/digitalTasks.h"
#include "fixtures/everyProduct.h"
#include "fixtures/products.h"
#include "kvmiorlp/moduleCaps.h"
#include "os/debugOutput.h"

using namespace nSimulation;
using namespace std::chrono_literals;
using nKVMRX100::tPortDirection;
using nKVMRX100::tProductDescriptor;
namespace id = attributes;

namespace
{

// One scan lasts 1 ms at this rate. The times in tPatternTask are written as multiples of 1ms, so
// the two have to change together.
constexpr double rate = 1000;
constexpr size_t scans = 40;

std::u16string lineName(uint32_t line)
{
    return wide("mod1/port0/line" + std::to_string(line));
}

// A task on the first port of every module of the bench, with the pattern as its values.
class tPatternTask
{
public:
    // Adds one channel for each module in the order of the bench's devices. Results are compared
    // by index, so _modules and _values must grow in that same order.
    tPatternTask(tTestBench& bench, const nKVEXL200::tChannelOptions& type)
    {
        for (tDevice& device : bench.devices())
        {
            if (device.kind != tDeviceKind::module) continue;
            task.add(wide(device.name + "/port0"), type);
            _modules.push_back(&linesOf(device));
            _values.emplace_back();
            // The module's number goes into the pattern, counted from 1 because the module is
            // already in the list. The mask drops bits for lines that the module doesn't have, as
            // they could never come back.
            for (size_t scan = 0; scan < scans; ++scan)
                _values.back().push_back(linePattern(_modules.size(), scan) & _modules.back()->all());
        }
    }

    void expectToRead()
    {
        // The task is committed before the levels are laid out, because their times count from
        // now().
        task.commit();
        for (size_t module = 0; module < _modules.size(); ++module)
        {
            std::vector<std::pair<tTime, uint32_t>> levels;
            // Scan 0 is on the lines from now on and scan 39 from 39 ms on, one level for each
            // period of the clock.
            for (size_t scan = 0; scan < scans; ++scan) levels.emplace_back(now() + scan * 1ms, _values[module][scan]);
            _modules[module]->apply(levels);
        }
        EXPECT_EQ(task.read(scans, 1), _values);
        task.stop().unreserve();
    }

    // Afterwards the lines keep the last scan that went out.
    void expectToPutOut(size_t rounds = 1)
    {
        task.write(_values).start();
        const tTime start = now();
        // Ends half a scan before the next round would begin: 39.5 ms after the start for one
        // round, 119.5 ms for three. By then the last scan is out, and a continuous task hasn't
        // begun again with the first.
        waitUntil(start + rounds * scans * 1ms - 500us);
        task.stop().unreserve();
        // Gives the lines time to change if stopping didn't hold them. Only then is the last scan
        // compared with what they show.
        waitUntil(now() + 5ms);
        // Looks 0.4 ms into each scan, away from the edges. Scan 5 of the third round is looked up
        // 85.4 ms after the start, and the last scan of a single round at 39.4 ms, just before the
        // stop.
        for (size_t round = 0; round < rounds; ++round)
            EXPECT_EQ(shownFrom(start + round * scans * 1ms + 400us), _values) << "round " << round;
        for (size_t module = 0; module < _modules.size(); ++module)
            EXPECT_EQ(_modules[module]->levelsAt(), _values[module].back());
    }

    tTestTask task;

private:
    // Looks the levels up by time after the task has run, and lays them out like _values, a row
    // for each module and an entry for each scan, so that the two compare directly.
    tSamples shownFrom(tTime first) const
    {
        tSamples shown(_modules.size());
        for (size_t module = 0; module < _modules.size(); ++module)
            for (size_t scan = 0; scan < scans; ++scan)
                shown[module].push_back(_modules[module]->levelsAt(first + scan * 1ms));
        return shown;
    }

    // Points into the bench and owns nothing, so the bench has to outlive the task. Entry n
    // belongs to row n of _values.
    std::vector<tModuleLines*> _modules;
    tSamples _values;
};

// Reads the pattern on all modules of the bench, once with a fixed number of scans and once with a
// count of 0, which clocks without an end. Each pass has its own task, gone before the next one is
// made.
void expectClockedInput(tTestBench& bench)
{
    for (const uint64_t count : {scans, size_t{0}})
    {
        SCOPED_TRACE(count ? "finite input" : "continuous input");
        tPatternTask input(bench, lineInputs);
        input.task.clock(rate, count);
        input.expectToRead();
    }
}

void expectClockedOutput(tTestBench& bench, bool staysOnBoard = false)
{
    for (const uint64_t count : {scans, size_t{0}})
    {
        SCOPED_TRACE(count ? "finite output" : "continuous output");
        tPatternTask output(bench, lineOutputs);
        // The buffer holds exactly one pattern, so a continuous task has to start over after 40
        // scans. With another size the rounds would no longer line up with the times that
        // expectToPutOut looks at.
        output.task.clock(rate, count).set(id::outputBufferSize, scans);
        if (staysOnBoard) output.task.set(id::doUseOnlyOnboardMemory, 1);
        // Three rounds pass the end of the buffer twice, which shows that no scan is lost or
        // doubled where it wraps.
        output.expectToPutOut(count ? 1 : 3);
    }
}

struct EveryDigitalModule : testing::TestWithParam<std::string>
{
    // The order of the members matters: lines and direction are taken from the bench as they are
    // initialised, so it has to stay first.
    tTestBench bench{"", "", GetParam()};
    tModuleLines& lines = linesOf(bench, "mod1");
    const tPortDirection direction = productOf(bench.device("mod1"))->dioCaps.module->ports[0].direction;
};

// Modules that only put out leave early, after a refusal and a read-back. The others are read line
// by line, then as a whole port, then as a part of it, and at last by the clock.
TEST_P(EveryDigitalModule, readsEachLineAloneAndInItsPort)
{
    if (direction == tPortDirection::output)
    {
        // Only with this flag is the input refused. The same port without it is read below, and
        // gives what was last written.
        EXPECT_EQ(tTestTask(u"mod1/port0", lineInputs).set(id::dioChannelFlag, 1).verify().takeCode(),
                  statuses::lineCannotInput);
        // The task is a temporary and gone after this statement, so the value read next is what
        // the module still holds and not what a running task puts out.
        tTestTask(u"mod1/port0", lineOutputs).write({{0x5A}});
        EXPECT_EQ(tTestTask(u"mod1/port0", lineInputs).read()[0][0], 0x5A) << "an output is read back";
        return;
    }
    tTestTask alone(lineName(0) + u":" + wide(std::to_string(lines.count() - 1)), eachAnInput);
    for (uint32_t line = 0; line < lines.count(); ++line)
    {
        lines.apply(1u << line);
        tSamples expected(lines.count(), {0});
        expected[line] = {1};
        EXPECT_EQ(alone.read(), expected);
    }
    // The tasks below name the same lines, so this one gives them up first.
    alone.unreserve();
    lines.apply(0xC6A5F00B);
    EXPECT_EQ(tTestTask(u"mod1/port0", lineInputs).read()[0][0], 0xC6A5F00B & lines.all());
    EXPECT_EQ(tTestTask(u"mod1/port0/line1:3", lineInputs).read()[0][0], 0b101);
    expectClockedInput(bench);
}

TEST_P(EveryDigitalModule, writesEachLineAloneAndLeavesTheOthers)
{
    if (direction == tPortDirection::input)
    {
        const tStatus2 refusal = tTestTask(u"mod1/port0/line2", lineOutputs).verify().takeStatus();
        EXPECT_EQ(refusal.code(), statuses::lineCannotOutput);
        EXPECT_TRUE(mentions(refusal, "port0/line2"));
        return;
    }
    // Cut to the lines that exist: a module with 8 lines starts at 0x69.
    uint32_t expected = 0x3C96A569 & lines.all();
    tTestTask(u"mod1/port0", lineOutputs).write({{static_cast<double>(expected)}});
    EXPECT_EQ(lines.levelsAt(), expected);
    for (uint32_t line = 0; line < lines.count(); ++line)
    {
        expected ^= 1u << line;
        tTestTask(lineName(line), lineOutputs).write({{static_cast<double>(expected >> line & 1)}});
        EXPECT_EQ(lines.levelsAt(), expected) << "line " << line;
    }
    expectClockedOutput(bench);
}

// The fixture reads ports[0] through dioCaps.module, so only products that have it may come in.
INSTANTIATE_TEST_SUITE_P(, EveryDigitalModule, testing::ValuesIn(productsThat([](const tProductDescriptor& product) {
                             return product.dioCaps.module;
                         })),
                         asTestName);

struct EveryDigitalChassis : testing::TestWithParam<std::string>
{
    // Each slot whose bit is set gets one.
    std::vector<std::string> with(const char* module, uint32_t slots) const
    {
        // The chassis comes first and then one entry for each of its slots, the lowest bit for the
        // first slot. Bits above the number of slots are ignored, so one mask serves chassis of
        // different sizes.
        std::vector<std::string> products{GetParam()};
        for (uint32_t slot = 0; slot < productNamed(GetParam()).chassisCaps->moduleSlots; ++slot)
            products.emplace_back(slots >> slot & 1 ? module : "");
        return products;
    }
};

TEST_P(EveryDigitalChassis, carriesThePatternOfParallelAndOfSerialModules)
{
    for (const char* module : {"kMOD-Q199", "kMOD-Q201"})
    {
        SCOPED_TRACE(module);
        // Takes slots 1, 3, 5, 8, 9 and 14, counted from one: neighbours as well as gaps. A
        // chassis with 8 slots gets the first four of these, one with 4 slots only slots 1 and 3.
        tTestBench bench(with(module, 0b10'0001'1001'0101));
        expectClockedInput(bench);
        expectClockedOutput(bench);
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryDigitalChassis, testing::ValuesIn(productsThat([](const tProductDescriptor& product) {
                             return product.cdioCaps;
                         })),
                         asTestName);

// The first four slots of a segment share one word of an output scan, the others another.
TEST(DigitalBackplane, carriesThePatternWhicheverSlotsAreTaken)
{
    // The lowest bit is slot 1. On the chassis with eight slots, 0xFF fills both words, 0x08 takes
    // only the last slot of the first word, 0x40 only a slot of the second, and 0x90 the first and
    // last of the second. The masks up to 0x3FFF do the like over 14 slots.
    const std::pair<const char*, std::vector<uint32_t>> cases[] = {
        {"kMOD-Q123", {0xFF, 0x08, 0x40, 0x90}},
        {"kFPX-Q108", {0xFF, 0x08, 0x90}},
        {"kMOD-Q135", {0x3FFF, 0x0100, 0x2000, 0x0081, 0x0090, 0x0801, 0x1020, 0x1111}}};
    for (const auto& [chassis, occupations] : cases)
        for (const uint32_t slots : occupations)
            for (const std::string module : {"kMOD-Q199", "kMOD-Q201"})
            {
                SCOPED_TRACE(testing::Message() << chassis << " with " << module << " in " << std::hex << slots);
                std::vector<std::string> products{chassis};
                // Ends at the highest bit that is set, so the list can be shorter than the
                // chassis: 0x08 gives three empty names and then the module.
                for (uint32_t rest = slots; rest != 0; rest >>= 1) products.push_back(rest & 1 ? module : "");
                tTestBench bench(products);
                expectClockedInput(bench);
                expectClockedOutput(bench);
                if (module == "kMOD-Q199") expectClockedOutput(bench, true);
            }
}

TEST(DigitalBackplane, clocksSomeLinesOfAModuleAndLeavesTheOthers)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
        for (const char* module : {"kMOD-Q203", "kMOD-Q207"})
        {
            tTestBench bench{chassis, "", module};
            tTestTask(u"mod1/port0", lineOutputs).write({{0b1010'1010}});
            tTestTask task(u"mod1/port0/line2:3", lineOutputs);
            task.add(u"mod1/port0/line6", lineOutputs).clock(rate, 2).write({{0b01, 0b10}, {1, 0}}).start();
            EXPECT_EQ(linesOf(bench, "mod1").levelsAt(now() + 500us), 0b1110'0110u) << chassis << " " << module;
            EXPECT_EQ(linesOf(bench, "mod1").levelsAt(now() + 1500us), 0b1010'1010u) << chassis << " " << module;
        }
}

TEST(DigitalBackplane, servesParallelAndSerialModulesTogetherOnlyOnDemand)
{
    tTestBench bench{"kMOD-Q198", "kMOD-Q196", "kMOD-Q206"};
    for (const auto& [module, levels] : {std::pair("mod1", 0x80000001u), {"mod2", 0x42u}, {"mod3", 0x00C0FFEEu}})
        linesOf(bench, module).apply(levels);
    tTestTask task(u"mod1/port0, mod2/port0, mod3/port0", eachAnInput);
    EXPECT_EQ(task.read(), (tSamples{{0x80000001}, {0x42}, {0xC0FFEE}}));
    // The very task that has just read all three modules is refused once it has a clock, so the
    // refusal comes from the timing and not from the channels.
    EXPECT_EQ(task.stop().clock(rate).verify().takeCode(), statuses::portKindsDiffer);
}

TEST(DigitalBackplane, servesItsOwnPortsAndModulesTogetherOnlyOnDemand)
{
    for (const char* chassis : {"kFPX-Q108", "kMOD-Q123"})
        for (const char* module : {"kMOD-Q199", "kMOD-Q201"})
            for (const auto& type : {lineInputs, lineOutputs})
                for (const auto& [first, second] : {std::pair(u"rack1/_port0", u"mod1/port0"),
                                                    {u"mod1/port0", u"rack1/_port0"},
                                                    {u"mod1/port0", u"rack1/_port1/line31"},
                                                    {u"mod1/port0", u"rack1/_slot2/port0"},
                                                    {u"rack1/_slot2/port0", u"mod1/port0"}})
                {
                    SCOPED_TRACE(testing::Message() << chassis << " with " << module << ", " << type.type << ", "
                                                    << asciiOf(first) << " and " << asciiOf(second));
                    tTestBench bench{chassis, module};
                    tTestTask task(first, type);
                    // Clocked outputs of modules may then stand on the chassis's own ports already.
                    task.task.keepsExperts = true;
                    // The first port has to pass alone with the clock. Only then does the error
                    // after the second one show that the mixture is at fault.
                    EXPECT_EQ(task.clock(rate).verify().takeCode(), 0);
                    EXPECT_EQ(task.add(second, type).verify().takeCode(), statuses::portKindsDiffer);
                    task.set(id::sampleTimingType, values::sampleTimingType::onDemand).verify();
                }
}

TEST(DigitalBackplane, clocksInputsOfAModuleByTheirOtherNamesOnceItIsSetUp)
{
    for (const char* chassis : {"kFPX-Q108", "kMOD-Q123"})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, "kMOD-Q199"};
        linesOf(bench, "mod1").apply(0x5A);
        tTestTask input(u"mod1/port0/line0:3", lineInputs), output(u"mod1/port0/line0:3", lineOutputs);
        input.add(u"rack1/_slot1/port0/line4:7", lineInputs).clock(rate);
        EXPECT_EQ(input.read(2), (tSamples{{0xA, 0xA}, {0x5, 0x5}}));
        output.add(u"rack1/_slot1/port0/line4:7", lineOutputs).clock(rate);
        // The same two names that an input may join are refused for an output.
        EXPECT_EQ(output.verify().takeCode(), statuses::portKindsDiffer);
    }
}

// Only a task that names lines of a module sets the module up, and routes the clock.
TEST(DigitalBackplane, tellsThatNoModuleIsSetUpWhenATaskClocksOnlyPortsOfTheChassis)
{
    // Static, so that the lambda below can use it without a capture. It outlives each pass and is
    // therefore cleared before each run.
    static std::string reasons;
    for (const char* chassis : {"kMOD-Q123", "kMOD-Q135", "kMOD-Q136", "kMOD-Q140", "kFPX-Q108"})
        for (const char* module : {"kMOD-Q199", "kMOD-Q201", ""})
            for (const char16_t* port : {u"rack1/_port0", u"rack1/_port1", u"rack1/_slot1/port0"})
                for (const bool isOutput : {false, true})
                {
                    SCOPED_TRACE(testing::Message() << chassis << " with " << module << ", " << asciiOf(port)
                                                    << (isOutput ? " put out" : " read"));
                    tTestBench bench{chassis, module};
                    tTestTask task(port, isOutput ? lineOutputs : lineInputs);
                    task.clock(rate, 2);
                    reasons.clear();
                    // The sink is in place only while the task runs, and is taken away before the
                    // checks, so what other steps print doesn't get into the text.
                    setDebugOutputSink([](const char* text) { reasons += text; });
                    // The two branches give different types, so both are cast to void to fit into
                    // one expression.
                    isOutput ? (void)task.write({{1, 2}}).start() : (void)task.read(2, 1);
                    setDebugOutputSink(nullptr);
                    // Output and input fail differently: the output reports no error although
                    // nothing is clocked, while the input misses its samples. For the output, the
                    // message is the only sign.
                    EXPECT_EQ(task.takeCode(), isOutput ? 0 : statuses::sampleMissing);
                    // Compares the whole text, so a message that came twice, or any other one,
                    // fails too.
                    EXPECT_EQ(reasons, "rack1 is silent: its task has set up no module\n");
                }
}

TEST(DigitalBackplane, readsOutputsBackAlsoByTheClock)
{
    for (const char* module : {"kMOD-Q203", "kMOD-Q207"})
        for (const int32_t type :
             {values::acquisitionType::continuous, values::acquisitionType::hardwareTimedSinglePoint})
        {
            SCOPED_TRACE(testing::Message() << module << ", acquisition type " << type);
            tTestBench bench{"kFPX-Q108", module};
            // The writing task ends with this statement, and the level stays on the lines. The
            // clocked input must then find 0x5A in both of its scans.
            tTestTask(u"mod1/port0", lineOutputs).write({{0x5A}});
            tTestTask task(u"mod1/port0", lineInputs);
            EXPECT_EQ(task.clock(rate).set(id::acquisitionType, type).read(2), (tSamples{{0x5A, 0x5A}}));
        }
}

TEST(DigitalBackplane, putsSinglePointsOutAndReadsThemOnAController)
{
    for (const char* module : {"kMOD-Q199", "kMOD-Q201"})
    {
        SCOPED_TRACE(module);
        tTestBench bench{"kFPX-Q108", module, module};
        for (uint32_t line = 0; line < 8; ++line) linesOf(bench, "mod2").pin(line).apply(steadyLevel(line % 3 == 0));
        tTestTask output(u"mod1/port0", lineOutputs), input(u"mod2/port0", lineInputs);
        // Both tasks run before the value is written. The output gets its single point while it is
        // running, not from a buffer filled beforehand.
        for (tTestTask* task : {&output, &input})
            task->clock(rate).set(id::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint).start();
        output.write({{0x9C}});
        EXPECT_EQ(input.read(2), (tSamples{{0x49, 0x49}}));
        EXPECT_EQ(linesOf(bench, "mod1").levelsAt(), 0x9Cu);
    }
}

// Change detection

struct ChangeDetection : testing::TestWithParam<std::tuple<std::string, bool>>
{
    // Gives a braced list of names the type that the attributes for edges are set with. It is
    // static, so that tests without this fixture can use it too.
    static tVector<tCaseInsensitiveWString> listOf(std::initializer_list<tCaseInsensitiveWString> names)
    {
        return names;
    }
};

// Levels change on ten occasions and only five of them are edges that were asked for. A sample
// holds the levels of both modules right after the edge, whichever module it came from.
TEST_P(ChangeDetection, givesASampleForEachEdgeThatWasAskedForAndNoOther)
{
    const auto& [chassis, isBuffered] = GetParam();
    // On the largest chassis the second module is in the other segment.
    tTestBench bench{chassis, "", "kMOD-Q196", "", "", "", "", chassis == "kMOD-Q135" ? "" : "kMOD-Q199", "kMOD-Q199"};
    tTestTask task(u"mod1/port0/line0:3", lineInputs);
    task.add(u"mod2/port0", lineInputs)
        .set(id::sampleTimingType, values::sampleTimingType::changeDetection)
        .set(id::acquisitionType, values::acquisitionType::continuous)
        .set(id::risingEdgeLines, listOf({u"mod1/port0/line0", u"mod1/port0/line6", u"mod2/port0/line7"}))
        .set(id::fallingEdgeLines, listOf({u"mod1/port0/line1", u"mod2/port0/line7"}));
    if (!isBuffered) task.set(id::inputBufferSize, 0);
    task.start();

    // The start is captured once, so all times below count from the same moment.
    const auto at = [start = now()](int milliseconds) { return start + milliseconds * 1ms; };
    // Line 6 is watched but not read.
    linesOf(bench, "mod1")
        .apply({{at(1), 0x01}, {at(2), 0x03}, {at(3), 0x02}, {at(4), 0x08}, {at(8), 0x4C}, {at(9), 0x0C}});
    linesOf(bench, "mod2").apply({{at(5), 0x80}, {at(6), 0x81}, {at(7), 0x01}, {at(10), 0x7E}});
    EXPECT_EQ(task.read(6, 1), (tSamples{{0x1, 0x8, 0x8, 0x8, 0xC}, {0x00, 0x00, 0x80, 0x01, 0x01}}));
    // Six samples were asked for and five came. The missing one proves that no other change was
    // taken for an edge.
    EXPECT_EQ(task.takeCode(), statuses::sampleMissing);
}

INSTANTIATE_TEST_SUITE_P(, ChangeDetection,
                         testing::Values(std::tuple("kMOD-Q123", true), std::tuple("kMOD-Q123", false),
                                         std::tuple("kMOD-Q135", true), std::tuple("kMOD-Q135", false),
                                         std::tuple("kMOD-Q136", true), std::tuple("kFPX-Q108", true)));

TEST(ChangeDetectionWithoutBuffer, tellsThatItMissedAChange)
{
    tTestBench bench{"kMOD-Q196"};
    tTestTask task(u"mod1/port0", lineInputs);
    task.set(id::sampleTimingType, values::sampleTimingType::changeDetection)
        .set(id::risingEdgeLines, ChangeDetection::listOf({u"mod1/port0"}))
        .set(id::inputBufferSize, 0)
        .start();
    // Each level raises one more line, so all three are edges that count.
    linesOf(bench, "mod1").apply({{now() + 1ms, 1}, {now() + 2ms, 3}, {now() + 3ms, 7}});
    EXPECT_EQ(task.read(), tSamples{{1}});
    EXPECT_EQ(task.get<uint32_t>(id::inputOverflow), 0u);
    waitUntil(now() + 5ms);
    // The changes to 3 and to 7 came while nobody read. Without a buffer only the latest is left,
    // so 3 is lost and the overflow tells it.
    EXPECT_EQ(task.read(), tSamples{{7}});
    EXPECT_EQ(task.get<uint32_t>(id::inputOverflow), 1u);
}

// The line that never moves mustn't keep the simulation searching.
TEST(ChangeDetectionOverAWire, seesWhatAClockedOutputPutsOut)
{
    tTestBench bench{"kMOD-Q203", "kMOD-Q196"};
    for (uint32_t line = 0; line < 3; ++line)
        linesOf(bench, "mod2").pin(line).apply({tDigitalSignal(), &linesOf(bench, "mod1").pin(line).signal()});
    tTestTask output(u"mod1/port0", lineOutputs), input(u"mod2/port0", lineInputs);
    // The input starts before the output, or it could miss the first edges.
    input.set(id::sampleTimingType, values::sampleTimingType::changeDetection)
        .set(id::acquisitionType, values::acquisitionType::continuous)
        .set(id::risingEdgeLines, ChangeDetection::listOf({u"mod2/port0/line0:1"}))
        .set(id::fallingEdgeLines, ChangeDetection::listOf({u"mod2/port0/line2"}))
        .start();
    output.clock(1e6).set(id::outputBufferSize, 6).write({{0, 2, 6, 6, 4, 0}}).start();
    EXPECT_EQ(input.read(5), (tSamples{{2, 0, 2, 0, 2}}));
}

}
