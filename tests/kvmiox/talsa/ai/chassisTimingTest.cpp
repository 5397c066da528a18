/*
 * Tests how tasks on a chassis get their sample timing: timebase and divisor, sample counts,
 * timing engine and segment, and what a task may share with others. Many tests set attributes, let
 * the task verify and compare the engine part of its first subsystem record with worked-out
 * numbers. Others run the simulation with a ramp on the inputs and compute the rate from the
 * samples, so a wrong clock shows even where the records look right. The rest ask the timing
 * expert directly for attributes, strategies and errors.
 */
#include "analogSignals.h"
#include "fixtures/tAlteredInputModule.h"
#include "fixtures/taskComparison.h"
#include "fixtures/timingCases.h"
#include "fixtures/traces.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvobxu/byteStreams.h"

namespace
{

namespace id = attributes;
using namespace values;
using nKVMRX100::tTalsaAISubsystemSettings;

// Each call verifies the task first, so settings changed since the last call are taken in. Call it
// again after a change instead of keeping the reference.
const nKVMRX100::tTimingEngineRecord& engineOf(tTestTask& task)
{
    return task.verify().records<tTalsaAISubsystemSettings>().at(0)->subsystem.timing.engine;
}

// A ramp of one volt a second makes the samples tell when they were taken.
void feedRamp(tTestBench& bench, const char* module)
{
    nSimulation::setSignal(bench.device(module), "ai0", [](double seconds) { return seconds; });
}

// The ramp rises one volt a second, so the difference in volts is the time between first and last
// sample, and n samples span n - 1 periods: 0, 0.01 and 0.02 V give 2 / 0.02 = 100 samples a
// second. It takes at least two samples with different voltages; an empty vector must not be
// passed.
double rateOfRamp(const std::vector<double>& volts)
{
    return static_cast<double>(volts.size() - 1) / (volts.back() - volts.front());
}

TEST(ChassisTiming, dividesTheRateFromTheFastestTimebaseThatReachesIt)
{
    // The divisor is the quotient rounded down, so the rate is never below the one asked for: 80e6
    // / 30e3 = 2666.67 becomes 2666 and gives about 30007.5. It has to fit 32 bits: 0.01 would
    // take 8e9 of the 80 MHz timebase, so the 20 MHz one is used with 2e9, and 0.001 needs the 100
    // kHz one. In the last row a divisor set by the user outweighs the rate asked for and yields
    // 5000 instead of 1000.
    const struct
    {
        double asked;
        tSettings settings;
        double timebase;
        uint32_t divisor;
    } cases[] = {{10e3, {}, 80e6, 8000},
                 {30e3, {}, 80e6, 2666},
                 {0.5, {}, 80e6, 160000000},
                 {0.01, {}, 20e6, 2000000000},
                 {0.001, {}, 100e3, 100000000},
                 {3e3, {{id::sampleClockTimebaseSource, u"100kHzTimebase"}}, 100e3, 33},
                 {3e3, {{id::sampleClockTimebaseRate, 20e6}}, 20e6, 6666},
                 {1e3, {{id::sampleClockTimebaseDivisor, 16000u}}, 80e6, 16000}};
    tTestBench bench{"kMOD-Q155"};
    for (const auto& [asked, settings, timebase, divisor] : cases)
    {
        SCOPED_TRACE(asked);
        tTestTask task(u"mod1/ai0");
        setAll(task.clock(asked, 10), settings);
        EXPECT_EQ(task.get<double>(id::sampleClockTimebaseRate), timebase);
        EXPECT_DOUBLE_EQ(task.get<double>(id::sampleClockRate), timebase / divisor);
        EXPECT_EQ(engineOf(task).sampleClockDivisor, divisor);
    }
}

TEST(ChassisTiming, runsOnDemandUnlessItIsGivenARate)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask onDemand(u"mod1/ai0");
    EXPECT_EQ(onDemand.get<int32_t>(id::sampleTimingType), sampleTimingType::onDemand);
    EXPECT_EQ(engineOf(onDemand).onDemand, 1u);

    // A rate alone is enough to turn a task from on demand to the sample clock; the type is never
    // set here.
    tTestTask clocked(u"mod1/ai0");
    clocked.set(id::sampleClockRate, 500.0);
    EXPECT_EQ(clocked.get<int32_t>(id::sampleTimingType), sampleTimingType::sampleClock);
    EXPECT_EQ(engineOf(clocked).onDemand, 0u);

    onDemand.set(id::sampleClockRate, 500.0);
    EXPECT_EQ(onDemand.get<double>(id::sampleClockRate), 500);
    // A type set explicitly wins over the rate set before it, which by itself would have chosen
    // the sample clock.
    onDemand.set(id::sampleTimingType, sampleTimingType::onDemand);
    EXPECT_EQ(engineOf(onDemand).onDemand, 1u);
}

TEST(ChassisTiming, splitsAFiniteCountAtTheReferenceTrigger)
{
    const tSetting reference{id::referenceTriggerType, triggerType::digitalEdge};
    // The two counts add up to the samples per channel, 30 + 70 = 100, and pretrigger samples are
    // ignored as long as there is no reference trigger. 98 is the most that 100 samples allow,
    // since 2 must remain after the trigger. A continuous or an on-demand task hands the engine no
    // counts at all.
    const struct
    {
        tSettings settings;
        int32_t mode;
        uint32_t before, after;
    } cases[] = {{{}, 2, 0, 100},
                 {{{id::pretriggerSamples, 30u}}, 2, 0, 100},
                 {{reference, {id::pretriggerSamples, 30u}}, 2, 30, 70},
                 {{reference, {id::pretriggerSamples, 98u}}, 2, 98, 2},
                 {{{id::samplesPerChannel, 2u}}, 2, 0, 2},
                 {{{id::acquisitionType, acquisitionType::continuous}}, 1, 0, 0},
                 {{{id::sampleTimingType, sampleTimingType::onDemand}}, 2, 0, 0}};
    tTestBench bench{"kMOD-Q155"};
    for (const auto& [settings, mode, before, after] : cases)
    {
        tTestTask task(u"mod1/ai0");
        const auto& engine = engineOf(setAll(task.clock(1e3, 100), settings));
        EXPECT_EQ(std::tuple(engine.acquisitionMode, engine.pretriggerCount, engine.postTriggerCount),
                  std::tuple(mode, before, after));
    }
}

TEST(ChassisTiming, refusesCountsThatTheEngineCannotKeep)
{
    tTestBench bench{"kMOD-Q155"};
    const tSetting reference{id::referenceTriggerType, triggerType::digitalEdge};
    // It is 64 bits wide so that the sums below, such as 2 * most + 1 = 4294967295, don't
    // overflow.
    constexpr uint64_t most = 0x7FFFFFFF;
    // Two limits are told apart. 4294967295 is outside the range of the attribute itself, which
    // ends at 4294967294, while 2147483648 is inside it but one more than the engine counts. The
    // engine counts each side of the reference trigger separately, so 10 pretrigger samples raise
    // the limit to 2147483657, and most + 11 leaves one too many after the trigger. With 99 of 100
    // samples before it, only one would remain where two are needed.
    expectRefusals(
        u"mod1/ai0", 1e3,
        {{{{id::samplesPerChannel, 1u}}, -200077, "43:attribute 4880 | 36:1 | 115:4294967294 | 116:2"},
         {{{id::samplesPerChannel, 2 * most + 1}}, -200077},
         {{{id::samplesPerChannel, most + 1}},
          -200306,
          "166:attribute 4880 | 83:2147483648 | newline | 153:2147483647"},
         {{reference, {id::pretriggerSamples, 99u}},
          -200213,
          "166:attribute 5189 | 83:99 | newline | 166:attribute 4880 | 83:100 | newline | 85:2"},
         {{reference, {id::pretriggerSamples, 10u}, {id::samplesPerChannel, most + 11}},
          -200575,
          "166:attribute 5189 | 83:10 | newline | 205:2147483647 | newline | 166:attribute 4880 | 83:2147483658 | "
          "newline | 153:2147483657"},
         {{reference, {id::pretriggerSamples, 10u}, {id::acquisitionType, acquisitionType::continuous}},
          -200358,
          "166:attribute 5145 | 83:enum of 5145 10150 | newline | 166:attribute 4864 | 83:enum of 4864 10123"},
         {{{id::sampleClockTimebaseExportTerminals, nameList(u"PFI0")}}, -200452, "166:attribute 6393"}});
}

TEST(ChassisTiming, tellsTheEngineItsTimeoutAndTheSignalToExport)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask task(u"mod1/ai0");
    task.clock(1e3, 100).set(id::exportedSignal, signal::sampleClock).set(id::timingTimeout, 2.5009);
    // The word holds whole milliseconds with the top bit set; 2.5009 s is 2500.9 ms and loses its
    // fraction.
    EXPECT_EQ(engineOf(task).timeoutWord, 0x80000000 + 2500);
    EXPECT_EQ(engineOf(task).exportedSignalKind, 0) << "there is no line for it";
    // The signal chosen earlier takes effect only now that a line is named; until then the engine
    // is told 0.
    EXPECT_EQ(engineOf(task.set(id::exportedSignalLine, 3u)).exportedSignalKind, 1);
    EXPECT_EQ(engineOf(task.set(id::exportedSignal, signal::signal2)).exportedSignalKind, 2);
    EXPECT_EQ(task.records<tTalsaAISubsystemSettings>().at(0)->data.exportedSignalLine, 3u);
}

TEST(ChassisTiming, answersOnlyForAttributesThatChassisAndModulesHaveAUseFor)
{
    // The outcome is the sum of the status code and whether a pointer came back: 1 for an
    // attribute found, 0 for one absent without an error, and a negative code for a refusal that
    // yields no pointer. A refusal that still returned a pointer would be off by one and fail.
    constexpr int32_t there = 1, absent = 0;
    const struct
    {
        std::vector<std::string> products;
        uint32_t id;
        int32_t outcome;
    } cases[] = {{{"kMOD-Q155"}, id::sampleClockFilterEnable, there},
                 {{"kMOD-Q155"}, id::syncPulseSource, absent},
                 {{"kMOD-Q165"}, id::syncPulseSource, there},
                 {{"kMOD-Q165"}, id::syncPulseTime, absent},
                 {{"kFPX-Q108", "kMOD-Q155"}, id::syncPulseTime, absent},
                 {{"kFPX-Q108", "kMOD-Q165"}, id::syncPulseTime, there},
                 {{"kMOD-Q155"}, id::startTriggerTime, absent},
                 {{"kMOD-Q155"}, id::sampleClockTimestampEnable, absent},
                 {{"kFPX-Q108", "kMOD-Q155"}, id::absoluteStartTime, there},
                 {{"kMOD-Q155"}, id::multiTaskTimingCaps, absent},
                 {{"kMOD-Q155"}, id::exportedSignal, there},
                 {{"kFPX-Q108", "kMOD-Q155"}, id::exportedSignal, absent},
                 {{"kMOD-Q155"}, id::transferValue1, absent},
                 {{"kFPX-Q108", "kMOD-Q155"}, id::transferValue1, there},
                 {{"kMOD-Q155"}, id::singlePointWaitMode, absent},
                 {{"kFPX-Q108", "kMOD-Q155"}, id::singlePointWaitMode, there},
                 {{"kMOD-Q165"}, id::dsaTimebaseSource, absent},
                 {{"kMOD-Q227"}, id::dsaTimebaseSource, there},
                 {{"kMOD-Q227"}, id::sampleClockTimebaseRate, there},
                 {{"kMOD-Q227"}, id::sampleClockTimebaseSource, -209845},
                 {{"kMOD-Q227", "kMOD-Q165"}, id::sampleClockTimebaseRate, -209845},
                 {{"kMOD-Q227"}, id::startTriggerRecordCount, there},
                 {{"kMOD-Q227", "kMOD-Q155"}, id::startTriggerRecordCount, absent},
                 {{"kMOD-Q142"}, id::convertClockSource, -201126}};
    for (const auto& [products, attribute, outcome] : cases)
    {
        SCOPED_TRACE(testing::PrintToString(products) + " " + std::to_string(attribute));
        tTestBench bench(products);
        tTestTask task(u"mod1/ai0");
        // A pair that begins with kMOD-Q227 means two modules, and both have to be in the task for
        // the second to matter. In the pairs that begin with kFPX-Q108 that is the chassis, and
        // the other product is mod1.
        if (products.size() == 2 && products[0] == "kMOD-Q227") task.add(u"mod2/ai0");
        auto* timing = task.task.getInterface<nKVEXL200::iTimingExpert>(task.status);
        ASSERT_NE(timing, nullptr);
        const bool isThere = timing->queryTimingAttributePtr(attribute, task.status);
        EXPECT_EQ(task.takeCode() + isThere, outcome);
    }
}

TEST(ChassisTiming, findsAModulesAttributeOnlyUnderTheModulesName)
{
    tTestBench bench{"kMOD-Q142", "kMOD-Q155"};
    tTestTask task(u"mod1/ai0, mod2/ai0");
    auto* timing = task.verify().task.getInterface<nKVEXL200::iTimingExpert>(task.status);
    ASSERT_NE(timing, nullptr);
    const auto find = [&](uint32_t attribute, const char16_t* device) {
        return timing->queryTimingAttributePtr(attribute, tCaseInsensitiveWString(device), task.status);
    };
    EXPECT_NE(find(id::convertClockSource, u"mod1"), nullptr);
    EXPECT_EQ(find(id::convertClockSource, u"mod2"), nullptr);
    EXPECT_EQ(find(id::convertClockSource, u"rack1"), nullptr);
    EXPECT_EQ(find(id::sampleClockRate, u"other"), nullptr);
    // The name is matched without regard to case, and the chassis name leads to the very attribute
    // that a query without a name finds. The next line makes sure that a module's name doesn't
    // lead there too.
    EXPECT_EQ(find(id::sampleClockRate, u"RACK1"), timing->queryTimingAttributePtr(id::sampleClockRate, task.status));
    EXPECT_NE(find(id::sampleClockRate, u"RACK1"), find(id::sampleClockRate, u"mod2"));
}

TEST(ChassisTiming, hasNoContainersOfAttributes)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask task(u"mod1/ai0");
    auto* timing = task.task.getInterface<nKVEXL200::iTimingExpert>(task.status);
    ASSERT_NE(timing, nullptr);
    // Each call has a status of its own, so an error from one can't pass for that of the next.
    tStatus2 query, create, destroy;
    EXPECT_EQ(timing->queryTimingAttributePtr(id::sampleClockRate, 0, query), nullptr);
    timing->createTimingAttributeContainer(0, create);
    timing->destroyTimingAttributeContainer(0, destroy);
    for (const tStatus2* status : {&query, &create, &destroy})
    {
        EXPECT_EQ(status->code(), -50256);
        EXPECT_EQ(std::string(status->component()), "kvmrxu");
    }
}

TEST(ChassisTiming, offersTheStrategiesThatSuitItsModules)
{
    // The expected text lists the names in the order offered, without the common prefix and
    // suffix. With kFPX-Q108 the strategies on plain time join those on hybrid time, and a mix of
    // module kinds leaves just the Mixed ones. In the last row it makes no difference whether the
    // interface is absent or its list is empty.
    const std::pair<std::vector<std::string>, std::string> cases[] = {
        {{"kMOD-Q123", "kMOD-Q142", "kMOD-Q155"}, "HybridTime MixedHybridTime _AI _AIMixed "},
        {{"kFPX-Q108", "kMOD-Q142", "kMOD-Q155"}, "Time MixedTime HybridTime MixedHybridTime _AI _AIMixed "},
        {{"kMOD-Q123", "kMOD-Q165", "kMOD-Q170"}, "_DSAHybridTime MixedHybridTime _AI_DSA _AIMixed "},
        {{"kFPX-Q108", "kMOD-Q165", "kMOD-Q170"},
         "_DSATime MixedTime _DSAHybridTime MixedHybridTime _AI_DSA _AIMixed "},
        {{"kMOD-Q123", "kMOD-Q165", "kMOD-Q142"}, "MixedHybridTime _AIMixed "},
        {{"kFPX-Q108", "kMOD-Q165", "kMOD-Q155"}, "MixedTime MixedHybridTime _AIMixed "},
        {{"kFPX-Q108", "kMOD-Q227", "kMOD-Q155"}, ""}};
    constexpr std::string_view prefix = "nKVMEX100::tKMOD", suffix = "SyncStrategy";
    for (const auto& [products, expected] : cases)
    {
        tTestBench bench(products);
        tTestTask task(u"mod1/ai0, mod2/ai0");
        nKVEXL200::tItemList<tNarrowString> names;
        if (auto* offer = task.task.getInterface<nKVEXL200::iSupportedSyncStrategies>(task.status))
            offer->getSupportedSyncStrategies(names, task.status);
        std::string offered;
        for (const tNarrowString& name : names.items)
        {
            // The check has to come before the cut: the length of the middle part is a difference
            // of unsigned sizes and makes sense only if both ends are there.
            ASSERT_TRUE(name.startsWith(prefix) && name.endsWith(suffix)) << name.c_str();
            offered.append(name.units().substr(prefix.size(), name.size() - prefix.size() - suffix.size())) += ' ';
        }
        EXPECT_EQ(offered, expected);
    }
}

TEST(ChassisTiming, knowsItsTerminalsAtOnceOnlyWhenItsEngineIsNamed)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask named(u"mod1/ai0");
    // With engine 1 requested, the terminal names can be given before anything is committed.
    named.clock(1e3).set(id::requestedTimingEngine, 1u);
    EXPECT_EQ(named.get<std::string>(id::sampleClockTerminal), "/rack1/te1/SampleClock");
    EXPECT_EQ(named.get<std::string>(id::pauseTriggerTerminal), "/rack1/te1/PauseTrigger");
    named.commit();
    EXPECT_TRUE(isConnected("/rack1/te1/SampleClockTimebase -> /rack1/te1/SampleClock"));
    named.unreserve();

    tTestTask open(u"mod1/ai0");
    // Without a named engine the terminal depends on which one the commit picks, so asking earlier
    // is an error, and the name is compared with a real connection only afterwards.
    open.clock(1e3).get<std::string>(id::sampleClockTerminal);
    EXPECT_EQ(open.takeCode(), -200983);
    const std::string source = open.commit().get<std::string>(id::sampleClockSource);
    EXPECT_TRUE(isConnected(source + " -> " + open.get<std::string>(id::sampleClockTerminal)));
}

TEST(ChassisTiming, severalTasksRunSideBySideUntilTheEnginesAreUsedUp)
{
    for (const auto& [chassis, engines] : {std::pair("kMOD-Q123", 3u), std::pair("kFPX-Q108", 8u)})
    {
        std::vector<std::string> products(9, "kMOD-Q155");
        products[0] = chassis;
        tTestBench bench(products);
        // A list never moves its elements, so the running tasks stay where they were built while
        // others are added or removed.
        std::list<tTestTask> tasks;
        std::set<uint32_t> taken;
        for (uint32_t n = 1; n <= engines; ++n)
        {
            feedRamp(bench, ("mod" + std::to_string(n)).c_str());
            // One digit is enough for the module's number, as n goes no further than 8.
            const char16_t channel[] = {u'm', u'o', u'd', static_cast<char16_t>(u'0' + n), u'/', u'a', u'i', u'0', 0};
            taken.insert(tasks.emplace_back(channel).clock(100.0 * n).start().get<uint32_t>(id::requestedTimingEngine));
        }
        // As many different numbers as tasks means that no engine was given out twice.
        EXPECT_EQ(taken.size(), engines);
        double rate = 0;
        // The rate grows by 100 inside the expression, in step with the list: the nth task was
        // clocked at 100 * n. The tolerance is half a percent.
        for (tTestTask& task : tasks) EXPECT_NEAR(rateOfRamp(task.read(200)[0]) / (rate += 100), 1, 0.005);
        // Eight tasks occupy all eight modules, so there is none left for a late task; the
        // shortage is tried on the smaller chassis.
        if (engines == 8) continue;

        tTestTask late(u"mod8/ai0");
        EXPECT_EQ(late.clock(1e3, 10).start().takeCode(), -50103);
        // Destroying the first task frees its engine, and the late task, refused just before, can
        // then run without being set up again.
        tasks.pop_front();
        EXPECT_EQ(late.read(10)[0].size(), 10u);
    }
}

TEST(ChassisTiming, takesTheEngineOfTheSegmentThatMakesItsClock)
{
    // In these rows the order of the channels doesn't decide: a kMOD-Q165 prevails over a
    // kMOD-Q155, as in mod1 with mod4, and of two alike modules the one in the first segment does.
    // The modules mod1 and mod2 are in the first segment, mod3 and mod4 in the second.
    const struct
    {
        const char16_t* channels;
        uint32_t segment, both;
    } cases[] = {{u"mod1/ai0", 0, 0},
                 {u"mod3/ai0", 1, 0},
                 {u"mod3/ai0, mod1/ai0", 0, 1},
                 {u"mod1/ai0, mod4/ai0", 1, 1},
                 {u"mod4/ai0, mod2/ai0", 0, 1}};
    for (const auto& [channels, segment, both] : cases)
    {
        SCOPED_TRACE(asciiOf(channels));
        tTestBench bench{"kMOD-Q135", "kMOD-Q155", "kMOD-Q165", "", "", "", "", "", "", "kMOD-Q155", "kMOD-Q165"};
        for (const char* module : {"mod1", "mod2", "mod3", "mod4"}) feedRamp(bench, module);
        tTestTask task(channels);
        task.clock(2e3, 1000).set(id::requestedTimingEngine, 0u);
        EXPECT_EQ(task.get<uint32_t>(id::segmentIndex), segment);
        // Terminal names count segments from 1, the attribute from 0.
        EXPECT_EQ(task.get<std::string>(id::startTriggerTerminal),
                  "/rack1/Segment" + std::to_string(segment + 1) + "/te0/StartTrigger");
        EXPECT_EQ(engineOf(task).segment, segment);
        EXPECT_EQ(engineOf(task).bothSegments, both);
        for (const std::vector<double>& volts : task.read(1000)) EXPECT_NEAR(rateOfRamp(volts), 2e3, 10);
    }
}

TEST(ChassisTiming, hasNoSecondSegmentToChooseOnASmallChassis)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask task(u"mod1/ai0");
    EXPECT_EQ(task.peek<uint32_t>(onTiming(), id::segmentIndex), 0u) << "before the channel knows its slot";
    EXPECT_EQ(task.clock(1e3, 10).read(10)[0].size(), 10u);
}

TEST(ChassisTiming, letsSlowModulesLagOnAControllerOnlyBesideAFastOne)
{
    // The middle row is the refused one, and each of the others changes one thing about it: the
    // first takes another chassis, the last adds the faster module.
    for (const auto& [chassis, channels, code] :
         {std::tuple("kMOD-Q123", u"mod1/ai0", 0), std::tuple("kFPX-Q108", u"mod1/ai0", -200332),
          std::tuple("kFPX-Q108", u"mod1/ai0, mod2/ai0", 0)})
    {
        tTestBench bench{chassis, "kMOD-Q147", "kMOD-Q155"};
        tTestTask task(channels);
        EXPECT_EQ(task.clock(20e3, 10).verify().takeCode(), code) << chassis << " " << asciiOf(channels);
    }
}

TEST(ChassisTiming, namesTheModuleThatCannotPause)
{
    tAlteredInputModule module("kMOD-Q155");
    module.ai.canPause = false;
    // A source alone doesn't make the task pause, so the first verification passes; the refusal
    // comes once the trigger type is set.
    tTestTask& task = module.task.clock(1e3).set(id::pauseTriggerDigitalSource, u"PFI0");
    EXPECT_EQ(task.verify().takeCode(), 0);
    const tStatus2 status = task.set(id::pauseTriggerType, triggerType::digitalLevel).verify().takeStatus();
    EXPECT_EQ(status.code(), -200452);
    EXPECT_TRUE(mentions(status, module.bench.device("mod1").guid.toString().data()));
    EXPECT_TRUE(mentions(status, "newline | 166:attribute 4966 | 83:enum of 4966 10152"));
}

const std::vector<std::string> benchesOfEachKind[] = {
    {"kMOD-Q123", "kMOD-Q142", "kMOD-Q155"},
    {"kMOD-Q123", "kMOD-Q165", "kMOD-Q170"},
    {"kFPX-Q108", "kMOD-Q142", "kMOD-Q165"},
    {"kMOD-Q123", "kMOD-Q227", "kMOD-Q227"},
    {"kMOD-Q135", "kMOD-Q155", "", "", "", "", "", "", "", "kMOD-Q165"}};

TEST(ChassisTiming, aTaskIsStoppedStartedChangedAndVerifiedAgain)
{
    for (const std::vector<std::string>& products : benchesOfEachKind)
    {
        SCOPED_TRACE(testing::PrintToString(products));
        tTestBench bench(products);
        tTestTask task(u"mod1/ai0, mod2/ai0");
        const auto expectRun = [&](size_t samples) {
            // The ramp begins at 0 again in each run. Its offset doesn't affect the result, since
            // rateOfRamp() uses differences only.
            const double start = std::chrono::duration<double>(bench.clock.elapsed()).count();
            for (const char* module : {"mod1", "mod2"})
                nSimulation::setSignal(bench.device(module), "ai0", [=](double seconds) { return seconds - start; });
            for (const std::vector<double>& volts : task.read(samples))
            {
                ASSERT_EQ(volts.size(), samples);
                EXPECT_NEAR(rateOfRamp(volts) / task.get<double>(id::sampleClockRate), 1, 0.02);
            }
            task.stop();
        };
        task.clock(2e3, 1000).commit();
        expectRun(1000);
        // The second run starts from the committed state after a stop, with no setting touched in
        // between.
        expectRun(1000);
        task.clock(5e3, 3000).set(id::requestedTimingEngine, 1u);
        expectRun(3000);
        // Without a count the 3000 samples set before must no longer limit the task: the next run
        // reads 4000.
        task.clock(3e3);
        expectRun(4000);
    }
}

TEST(ChassisTiming, verifyingTwiceChangesNothing)
{
    for (const std::vector<std::string>& products : benchesOfEachKind)
        for (const double rate : {3e3, 11e3})
        {
            SCOPED_TRACE(testing::PrintToString(products) + " " + std::to_string(rate));
            tTestBench bench(products);
            tTestTask task(u"mod1/ai0:1, mod2/ai0");
            const double coerced = task.clock(rate, 100).get<double>(id::sampleClockRate);
            const auto first = recordsOf(task.task);
            // Set after the first records are taken, so that the second verification meets experts
            // that already hold the results of the first.
            task.task.keepsExperts = true;
            EXPECT_EQ(task.verify().get<double>(id::sampleClockRate), coerced);
            EXPECT_EQ(recordsOf(task.task), first);
        }
}

TEST(ChassisTiming, aRateAloneClocksModulesAndTimestampFromTheFirstVerification)
{
    // On demand kMOD-Q149 takes its slowest mode, which doesn't reach the rate.
    for (const auto& [chassis, module] : {std::pair("kMOD-Q123", "kMOD-Q149"), {"kFPX-Q108", "kMOD-Q142"}})
    {
        SCOPED_TRACE(module);
        tTestBench bench{chassis, "kMOD-Q145", module};
        tTestTask task(u"mod1/ai0:1, mod2/ai0");
        // Naming the sample clock explicitly must add nothing: the records made from the rate
        // alone have to be equal already.
        const auto first = recordsOf(task.set(id::sampleClockRate, 2e3).verify().task);
        EXPECT_EQ(recordsOf(task.set(id::sampleTimingType, sampleTimingType::sampleClock).verify().task), first);
    }
}

TEST(ChassisTiming, verifiesAgainWhenItsRateIsChangedJustBeforeTheCommit)
{
    tTestBench bench{"kMOD-Q155"};
    tTestTask task(u"mod1/ai0");
    auto* timing = castTo<nKVMEX100::tKMODChassisAITimingExpert>(
        task.clock(1e3, 100).task.getInterface<nKVEXL200::iTimingExpert>(task.status), task.status);
    ASSERT_NE(timing, nullptr);
    const auto nodes = task.task.experts().nodes();
    // The steps of a verification are made by hand here, so that the rate can be changed between
    // analyzeTiming() and compile(). The loop visits the nodes from last to first, and testing i
    // before the decrement ends it without wrapping below 0.
    for (size_t i = nodes.size(); i-- > 0;) nodes[i].expert->analyzeChannels(task.status);
    nodes.front().expert->analyzeTiming(task.status);
    timing->sampleClock().rate.set(attributeState::setByExpert, 3e3, task.status);
    nodes.front().expert->compile(task.status);
    // 80e6 / 3e3 rounded down; the 1 kHz asked for at first would have left 80000.
    EXPECT_EQ(task.peek<uint32_t>(onTiming(), id::sampleClockTimebaseDivisor), 26666u);
}

TEST(ChassisTiming, tellsTheScanRateOfEachModule)
{
    tTestBench bench{"kMOD-Q153", "kMOD-Q155"};
    tTestTask task(u"mod1/ai0:3, mod2/ai0");
    task.clock(1e3, 100).verify();
    tVector<double> rates;
    castTo<nKVMEX100::tKMODChassisAITimingExpert>(task.task.getInterface<nKVEXL200::iTimingExpert>(task.status))
        ->getModuleRates(rates, task.status);
    const auto rateOf = [&](tWideView module) { return task.peek<double>(onTiming(module), id::moduleScanRate); };
    EXPECT_NE(rateOf(u"mod1"), rateOf(u"mod2"));
    // The rates come in the order of the modules, and the inequality above keeps a swapped pair
    // from going unnoticed.
    EXPECT_EQ(rates, (tVector<double>{rateOf(u"mod1"), rateOf(u"mod2")}));
}

TEST(ChassisTiming, sharesItsClockWithOtherTasksOnlyWhileTheUserLeavesItFree)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q155"};
    const std::string why = "435:\"multi-task-config-sample-clock-rate\"";
    const tTimingRefusal cases[] = {
        {{{id::sampleClockSource, u"onboardclock"}, {id::sampleClockTimebaseSource, u"20MHzTimebase"}}, 0},
        {{{id::syncRole, syncRole::master}, {id::sampleTimingType, sampleTimingType::onDemand}}, -209882, why},
        {{{id::sampleTimingType, sampleTimingType::onDemand}},
         -209885,
         "43:attribute 4935 | 83:enum of 4935 10390 | 197:enum of 4935 10388 | " + why},
        {{{id::sampleClockSource, u"PFI0"}},
         -209885,
         "43:attribute 6226 | 83:\"PFI0\" | 197:\"OnboardClock\" | " + why},
        {{{id::sampleClockTimebaseSource, u"PFI0"}}, -209885, "43:attribute 4872 | 83:\"PFI0\" | " + why},
        {{{id::sampleClockTimebaseDivisor, 800u}}, -209886, "43:attribute 6379 | " + why}};
    for (const auto& [settings, code, description] : cases)
    {
        tTestTask task(u"mod1/ai0");
        // The value is dropped; asking for it is what makes the expert check whether the clock may
        // be shared. The onboard clock with a chassis timebase passes, while another role, type,
        // source or a fixed divisor is refused with the attribute to blame.
        setAll(task.clock(1e3), settings).peek<double>(onTiming(), id::multiTaskSampleClockRate);
        const tStatus2 status = task.takeStatus();
        EXPECT_EQ(status.code(), code);
        // Only as much of the text is compared as the row gives, which leaves the end of the
        // message open.
        EXPECT_EQ(descriptionText(status).substr(0, description.size()), description);
    }
}

TEST(ChassisTiming, sharesAReferenceClockOnlyOfTheChassisOrOfItsModules)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q227"};
    for (const auto& [source, code] :
         {std::pair(u"/rack1/12.8MHzTimebase", 0), {u"/mod1/Onboard Clock", 0}, {u"/rack1/PFI0", -209885}})
    {
        tTestTask task(u"mod1/ai0");
        task.clock(100e3).set(id::dsaTimebaseSource, source).peek<double>(onTiming(), id::multiTaskSampleClockRate);
        const tStatus2 status = task.takeStatus();
        EXPECT_EQ(status.code(), code) << asciiOf(source);
        // Comparing the two truth values demands the message for the refused terminal and its
        // absence for the two accepted clocks.
        EXPECT_EQ(descriptionText(status).starts_with("43:attribute 4886 | 83:\"/rack1/PFI0\""), code != 0);
    }
}

TEST(ChassisTiming, tellsWhatItCouldShareAndTakesWhatIsChosenForIt)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q155"};
    tTestTask task(u"mod1/ai0");
    const std::string caps = task.clock(1e3).get<std::string>(id::multiTaskTimingCaps);
    EXPECT_NE(caps.find("/rack1/80MHzTimebase"), caps.npos) << caps;

    // A rate of zero is refused for both attributes, and the refusals must not get in the way of
    // the valid values set next.
    for (const uint32_t rate : {id::multiTaskSampleClockRate, id::multiTaskTimebaseRate})
        EXPECT_EQ(task.set(rate, 0.0).takeCode(), -200077);
    setAll(task, {{id::multiTaskSampleClockRate, 2500.0},
                  {id::multiTaskTimebaseRate, 20e6},
                  {id::multiTaskTimebaseSource, u"/rack1/20MHzTimebase"}});
    EXPECT_EQ(task.get<double>(id::sampleClockRate), 2500);
    // 20e6 / 2500, so both the shared timebase and the shared rate have reached the engine.
    EXPECT_EQ(engineOf(task).sampleClockDivisor, 8000u);
}

}
