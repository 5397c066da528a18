// What the strategies set on the chassis of a task. Ideal converters and cables would stay in step without much of it.
#include "fixtures/tCabledBench.h"
#include "fixtures/taskComparison.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvmior/records/syncRecords.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace std::chrono_literals;
using values::timescale::domainTime, values::timescale::hostTime;

namespace
{

using tProducts = std::vector<std::string>;

const std::string usb = "kMOD-Q123", timed = "kMOD-Q140", controller = "kFPX-Q108";
const std::string clocked = "kMOD-Q142", slow = "kMOD-Q147", deltaSigma = "kMOD-Q169";
const std::string slowToSettle = "kMOD-Q179"; // at its highest rate

// A bench is given its products in order: a chassis, then the modules in it. The first pair is
// therefore rack1 with mod1 and the second rack2 with mod2, which are the names that the tasks
// below use. The kind of chassis decides whether a test expects cables or time.
const tProducts byCables{usb, clocked, usb, clocked}, byTime{timed, clocked, timed, clocked};
const tProducts deltaSigmaByCables{usb, deltaSigma, usb, deltaSigma, usb, deltaSigma};
const tProducts deltaSigmaByTime{timed, deltaSigma, timed, deltaSigma};
const tProducts deltaSigmaByBoth{timed, deltaSigma, timed, deltaSigma, usb, deltaSigma};

// One attribute on the timing of a chassis, used both for what a case gives and for what it
// expects. The chassis name goes to onTiming as it is, and ofTask in the first test addresses the
// task as a whole.
struct tSetting
{
    const char16_t* chassis;
    uint32_t id;
    // Numbers of whatever type are kept as double, and a case has to write them so: the variant
    // takes no int, because turning one into a double would narrow it. That is why a trigger type
    // appears as double{...}. Texts are pointers that aren't copied here, so they have to be
    // literals or live as long as the table.
    std::variant<double, const char16_t*> value;
};

void apply(tTestTask& task, const tSetting& setting)
{
    // The generic lambda calls set with the type that the variant holds at that moment, so numbers
    // and texts both go through this one line.
    std::visit([&](auto value) { task.set(onTiming(setting.chassis), setting.id, value); }, setting.value);
}

// The counterpart of apply. It reads the attribute back in the type of the expected value, so an
// attribute that holds an integer is compared as a double too.
void expectSetting(tTestTask& task, const tSetting& setting)
{
    // Many cases come through here from the same loop, so a failure has to name the chassis and
    // the attribute itself.
    SCOPED_TRACE(asciiOf(setting.chassis) + ", attribute " + std::to_string(setting.id));
    // get_if gives null when the variant holds a text. The text is then read as a narrow string,
    // and the expected one is converted to match.
    if (const double* number = std::get_if<double>(&setting.value))
        EXPECT_DOUBLE_EQ(task.get<double>(onTiming(setting.chassis), setting.id), *number);
    else
        EXPECT_EQ(task.get<std::string>(onTiming(setting.chassis), setting.id),
                  asciiOf(std::get<const char16_t*>(setting.value)));
}

TEST(SharedSettings, followFromThoseOfTheUser)
{
    // The first chassis of a bench is the master in all of these cases, so the others are what its
    // settings have to reach.
    constexpr const char16_t *ofTask = u"", *master = u"rack1", *second = u"rack2", *third = u"rack3";
    constexpr double ticks = values::digitalWidthUnits::timebaseTicks;
    // Some of the descriptions carry on the sentence of the case before them, as "so does the
    // timebase of another chassis" does. Keep their order when you insert a case.
    const struct
    {
        const char* what;
        const char* strategy;
        tProducts products;
        std::vector<tSetting> given, expected;
    } cases[] = {
        {"the master waits until the others have heard of its start",
         "_AI",
         byCables,
         {},
         {{master, startDelayUnits, ticks}, {master, startDelay, 22.0}}},
        {"the first is the master", "_AI", byCables, {}, {{master, syncRole, 14831.0}, {second, syncRole, 14832.0}}},
        {"a sample clock from outside needs cables, and no delay",
         "_AI",
         byTime,
         {{master, requestedTimingEngine, 1.0}, {master, sampleClockSource, u"/rack1/PFI0"}},
         {{second, sampleClockSource, u"/rack1/te1/SampleClock"}}},
        {"a chassis keeps the clock that it was given",
         "_AI",
         {usb, clocked, usb, clocked, usb, clocked},
         {{master, requestedTimingEngine, 1.0}, {second, sampleClockSource, u"/rack2/PFI0"}},
         {{second, sampleClockSource, u"/rack2/PFI0"}, {third, sampleClockSource, u"/rack1/te1/SampleClock"}}},
        {"the second line for the sync pulse holds from the chassis that asks for it on",
         "_AI_DSA",
         deltaSigmaByCables,
         {{second, syncPulseSource, u"SyncPulse1"}},
         {{second, syncPulseSource, u"/rack1/SyncPulse1"}, {third, syncPulseSource, u"/rack1/SyncPulse1"}}},
        {"a sync pulse from a terminal needs cables",
         "_AI_DSA",
         deltaSigmaByTime,
         {{master, syncPulseSource, u"/rack1/PFI0"}},
         {{second, sampleClockTimebaseSource, u"/rack1/13.1072MHzTimebase"}}},
        {"so does the timebase of another chassis",
         "_AI_DSA",
         deltaSigmaByTime,
         {{master, sampleClockTimebaseSource, u"/rack2/13.1072MHzTimebase"},
          {master, sampleClockTimebaseRate, 13107200.0}},
         {}},
        {"and a rate that no chassis derives from the time",
         "_AI_DSA",
         deltaSigmaByTime,
         {{master, sampleClockTimebaseRate, 13e6}},
         {}},
        {"those that keep time have their own timebase, the others the master's",
         "_DSAHybridTime",
         deltaSigmaByBoth,
         {{master, sampleClockTimebaseSource, u"12.8MHzTimebase"}},
         {{second, sampleClockTimebaseSource, u"/rack2/12.8MHzTimebase"},
          {second, sampleClockTimebaseRate, 12.8e6},
          {third, sampleClockTimebaseSource, u"/rack1/12.8MHzTimebase"},
          {third, sampleClockTimebaseRate, 12.8e6}}},
        {"what is named on the task without its device is the master's",
         "_AI",
         byCables,
         {{ofTask, sampleClockSource, u"PFI0"}},
         {{second, sampleClockSource, u"/rack1/PFI0"}}},
        {"and what is named on a chassis is its own",
         "_AI",
         byCables,
         {{master, sampleClockSource, u"PFI0"}, {second, sampleClockSource, u"PFI0"}},
         {{second, sampleClockSource, u"/rack2/PFI0"}}},
        {"a master that keeps no time has its sync module make the timebase that the user names",
         "_AI_DSA",
         deltaSigmaByCables,
         {{ofTask, sampleClockTimebaseSource, u"/rack1/12.8MHzTimebase"}},
         {{master, sampleClockTimebaseSource, u"/rack1-sync/12.8MHzTimebase"},
          {third, sampleClockTimebaseSource, u"/rack1-sync/12.8MHzTimebase"},
          {third, sampleClockTimebaseRate, 12.8e6}}},
        {"filters are for signals that come in, not for those that the master passes on",
         "_AI",
         byCables,
         {{ofTask, startTriggerType, double{values::triggerType::digitalEdge}},
          {ofTask, startTriggerDigitalSource, u"PFI0"},
          {ofTask, startTriggerFilterEnable, 1.0},
          {ofTask, sampleClockFilterSecondEnable, 1.0}},
         {{master, startTriggerFilterEnable, 1.0},
          {master, sampleClockFilterSecondEnable, 1.0},
          {second, startTriggerFilterEnable, 0.0},
          {second, sampleClockFilterSecondEnable, 0.0}}},
        {"a fast module in any chassis lets the slow ones lag, even on a controller",
         "Time",
         {controller, slow, timed, "kMOD-Q155"},
         {},
         {{master, anyDeviceHasFastModule, 1.0}, {second, anyDeviceIsController, 1.0}}},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        tCabledBench bench(c.products);
        tTestTask task(bench.feedAll(nSimulation::constant(0)));
        task.clock(20e3, 10);
        // The settings come after the clock, so a case changes a task that already has a rate of
        // 20 kHz and 10 samples.
        for (const tSetting& setting : c.given) apply(task, setting);
        // Two cases expect no settings, and for them this is the whole check. Their chassis keep
        // time and would get _DSATime if the timebase were left alone, but the timebase that is
        // given turns them to _AI_DSA.
        EXPECT_EQ(strategyOf(task), c.strategy);
        for (const tSetting& setting : c.expected) expectSetting(task, setting);
    }
}

// A task without wishes first tells what each chassis needs. The second holds the slower
// converter, so its minimum has to become the delay of both, while the first makes up for the
// difference between the modules with an added delay.
TEST(SharedSettings, allChassisWaitAsLongAsTheSlowestConverterOrTheUserNeeds)
{
    for (const std::string& chassis : {usb, timed})
    {
        SCOPED_TRACE(chassis);
        tCabledBench bench({chassis, deltaSigma, chassis, slowToSettle});
        tTestTask plain(u"mod1/ai0, mod2/ai0");
        const auto of = [&](const char16_t* device, uint32_t id) {
            return plain.clock(51'200, 10).get<double>(onTiming(device), id);
        };
        const double needed = of(u"rack2", syncPulseMinimumDelay);
        ASSERT_GT(needed, of(u"rack1", syncPulseMinimumDelay));
        const double shortfall = of(u"mod2", moduleDelay) - of(u"mod1", moduleDelay);
        // The shortfall is compared below to within 1e-9 s. Asking for more than 1e-6 s here makes
        // sure that a missing added delay of 0 couldn't pass.
        ASSERT_GT(shortfall, 1e-6);

        // The first pair fixes the type of the list, and the other two follow it. With 0 the user
        // asks for nothing, half of what is needed is raised to what is needed, and 2 s is long
        // enough to be taken as it is.
        for (const auto& [asked, expected] : {std::pair(0.0, needed), {needed / 2, needed}, {2.0, 2.0}})
        {
            // A new task for each wish, so that the delay asked for in one round can't linger in
            // the next.
            tTestTask task(u"mod1/ai0, mod2/ai0");
            task.clock(51'200, 10);
            if (asked != 0) task.set(syncPulseDelay, asked);
            for (const char16_t* each : {u"rack1", u"rack2"}) expectSetting(task, {each, syncPulseDelay, expected});
            // The minimum is a property of the converters, so it stays the same whatever delay the
            // user asked for.
            EXPECT_EQ(task.get<double>(syncPulseMinimumDelay), needed);
            EXPECT_NEAR(task.get<double>(onTiming(u"rack1"), addedModuleDelay), shortfall, 1e-9);
        }
    }
}

TEST(SharedSettings, aDelayOfTheModulesIsAddedOnEachChassisToWhatItsConvertersFallShort)
{
    for (const std::string& chassis : {usb, timed})
    {
        tCabledBench bench({chassis, deltaSigma, chassis, slowToSettle});
        tTestTask task(u"mod1/ai0, mod2/ai0");
        task.clock(51'200, 10);
        const auto delayOf = [&](const char16_t* module) { return task.get<double>(onTiming(module), moduleDelay); };
        // Read before the user's delay is set, so that the difference comes from the converters
        // alone.
        const double shortfall = delayOf(u"mod2") - delayOf(u"mod1");
        // Set on the task, so it counts for both chassis. The first then adds 1e-4 s and its
        // shortfall. The second has the slowest converter and nothing to make up for, so it has to
        // show exactly 1e-4 s.
        task.set(onTiming(), addedModuleDelay, 1e-4);
        EXPECT_NEAR(task.get<double>(onTiming(u"rack1"), addedModuleDelay), 1e-4 + shortfall, 1e-9) << chassis;
        EXPECT_EQ(task.get<double>(onTiming(u"rack2"), addedModuleDelay), 1e-4) << chassis;
    }
}

// At 2000 Hz half a period is 250 us, or 250'000 ns, and the delay of the modules is turned from
// seconds to nanoseconds before it is added. The pulse is due that long after zero, and the start
// has the same nanoseconds with three more seconds.
TEST(SharedSettings, aStartByTimeComesThreeSecondsAfterTheSyncPulseCouldBeGiven)
{
    tCabledBench bench(deltaSigmaByTime);
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Half a sample period, and the delay of the converters.
    const double lead =
        250'000 + task.clock(2000, 10).set(sampleClockTimebaseRate, 12.8e6).get<double>(moduleDelay) * 1e9;
    const auto& pulse = theRecord<tUserModeTimeSyncPulseCoordinatorSettings>(task);
    const auto& start = theRecord<tUserModeTimeTriggerCoordinatorSettings>(task);
    EXPECT_EQ(std::pair(pulse.seconds, start.seconds), (std::pair<uint64_t, uint64_t>(0, 3)));
    EXPECT_NEAR(pulse.nanoseconds, lead, 1);
    EXPECT_NEAR(start.nanoseconds, lead, 1);
}

TEST(SharedSettings, theTimeOfTheFirstSampleIsToldInTheTimescaleThatIsAskedFor)
{
    const std::tuple<int32_t, int32_t, std::chrono::seconds> cases[] = {
        {hostTime, hostTime, 0s}, {hostTime, domainTime, -7s}, {domainTime, hostTime, 7s}};
    for (const auto& [givenIn, toldIn, difference] : cases)
    {
        tCabledBench bench(byTime);
        // The clock of the host is 7 s ahead of the domain. A start at 1 h of host time is thus
        // told as 59 min 53 s in domain time, and one at 1 h of domain time as 1 h 7 s in host
        // time.
        bench.service().timescales[nSimulation::tSyncService::systemTimescale].offset = 7s;
        tTestTask task(u"mod1/ai0, mod2/ai0");
        task.clock(1000, 10).set(absoluteStartTime, hostTimeOf(1h)).set(absoluteStartTimescale, givenIn);
        task.set(sampleClockTimestampTimescale, toldIn).verify();
        const auto* told =
            castTo<nKVEXL200::tAttribute<tSSTimeAbsolute>>(task.attribute(onTiming(u"rack1"), sampleClockTimestamp));
        // Stops here if the attribute is missing or of another type, since the next line reads
        // through the pointer.
        ASSERT_NE(told, nullptr);
        EXPECT_EQ(told->userDesiredValue.seconds, hostTimeOf(1h + difference).seconds) << givenIn << " " << toldIn;
    }
}

// Both tasks have two chassis that keep time and one that doesn't, so they begin with a hybrid
// strategy. What the user names then takes even the first two off the time.
TEST(SharedSettings, chassisThatStartedByTimeGoByCablesOnceTheUserNamesAClockOrAPulse)
{
    const std::tuple<tProducts, const char*, tSettings, const char*> cases[] = {
        {{timed, clocked, timed, clocked, usb, clocked},
         "HybridTime",
         {{sampleClockTimebaseSource, u"20MHzTimebase"}},
         "_AI"},
        {deltaSigmaByBoth, "_DSAHybridTime", {{syncPulseSource, u"/rack1/PFI0"}}, "_AI_DSA"}};
    for (const auto& [products, before, settings, after] : cases)
    {
        tCabledBench bench(products);
        tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
        EXPECT_EQ(strategyOf(task.clock(10'240, 10)), before);
        EXPECT_EQ(strategyOf(setAll(task, settings)), after);
        // The task has changed its strategy on the way. Compared with a new task, nothing of the
        // earlier strategy may be left in it.
        EXPECT_EQ(differenceFromNewTask(task.task), "");
    }
}

TEST(SharedSettings, aTaskThatIsKeptOutOfTimeSynchronisationGoesByCables)
{
    tCabledBench bench(byTime);
    tTestTask task(u"mod1/ai0, mod2/ai0");
    // Excluding the first chassis is enough to take the whole task off the time, though these
    // products would otherwise get the strategy Time.
    task.clock(1000, 10).set(onTiming(u"rack1"), timeSyncExcluded, 1).set(sampleClockTimestampEnable, 0);
    EXPECT_EQ(strategyOf(task.set(syncUnlockBehavior, values::syncUnlockBehavior::ignore)), "_AI");
}

TEST(SharedSettings, channelsHaveToAgreeOnTheirTransfer)
{
    for (const tProducts& products : {byCables, byTime})
    {
        tCabledBench bench(products);
        tTestTask task(u"mod1/ai0, mod2/ai0");
        // What counts is what they ask for, even if it is what the other would get.
        const auto mechanism = task.clock(1000, 10).get<int32_t>(aiTransferMechanism);
        // Gives the second channel explicitly the value that the driver would choose anyway. The
        // other channel has no wish of its own, and that difference alone has to be refused.
        task.set(onChannels(u"mod2/ai0"), aiTransferMechanism, mechanism);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), -201117);
        EXPECT_TRUE(mentions(status, "166:attribute 6177"));
    }
}

TEST(SharedSettings, theOthersAskTheMastersGeneratorForTheLineOfTheSyncPulse)
{
    tCabledBench bench(deltaSigmaByCables);
    tTestTask task(u"mod1/ai0, mod2/ai0, mod3/ai0");
    // The identifier is read as a double so that it fits into a tSetting. The third chassis is
    // asked rather than the second, to show that the master's generator reaches beyond its
    // neighbour.
    const auto generator = task.clock(10e3, 10).get<double>(onTiming(u"rack1"), syncPulseGeneratorSettingsID);
    expectSetting(task, {u"rack3", sourceSyncPulseGeneratorSettingsID, generator});
}

TEST(SharedSettings, theTaskTellsTheTriggerTerminalsOfItsMaster)
{
    // The driver chooses the engine unless the user does.
    for (const auto& [requested, engine] : {std::pair(false, "/rack1/ai"), {true, "/rack1/te1"}})
    {
        tCabledBench bench(byCables);
        tTestTask task(u"mod1/ai0, mod2/ai0");
        task.clock(1000, 10);
        if (requested) task.set(requestedTimingEngine, 1);
        task.commit();
        // Both terminals carry the name of the engine, so they have to follow when the user asks
        // for engine 1: /rack1/ai/StartTrigger becomes /rack1/te1/StartTrigger.
        EXPECT_EQ(task.get<std::string>(startTriggerTerminal), engine + std::string("/StartTrigger"));
        EXPECT_EQ(task.get<std::string>(referenceTriggerTerminal), engine + std::string("/ReferenceTrigger"));
    }
}

TEST(SharedSettings, onlyTheMasterExportsTheSyncPulse)
{
    tCabledBench bench({usb, deltaSigma, usb, deltaSigma});
    tTestTask task(u"mod1/ai0, mod2/ai0");
    task.clock(10e3, 10).set(syncPulseExportTerminals, nameList(u"/rack2/PFI1")).commit();
    // The terminal belongs to rack2, yet the route has to begin at the line of rack1, because the
    // master is the one that exports.
    EXPECT_TRUE(isConnected("/rack1/SyncPulse0 -> /rack2/PFI1"));
}

}
