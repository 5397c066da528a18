// Tasks on the devices of another host: their experts work here, and their supervisors there.
#include "analogOutputs.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/tTestChassis.h"
#include "kvaqxfu/tWatchdogTask.h"
#include "numbers/controls.h"
#include "sim/networkChassis.h"
#include "sim/tRunningOn.h"

using namespace nSimulation;
using namespace std::chrono_literals;
namespace id = attributes;

namespace
{

constexpr char far[] = "far";

struct tFarBench : tTestBench
{
    tFarBench(std::initializer_list<std::string> products) : tTestBench(products) { moveTo(far); }
};

TEST(AnotherHost, itsDevicesAreUnknownHere)
{
    tFarBench bench{"kMOD-Q142"};
    EXPECT_EQ(tTestTask(u"mod1/ai0", {}, far).start().takeCode(), 0);
    EXPECT_EQ(tTestTask(u"mod1/ai0").takeCode(), -200220);
}

TEST(AnotherHost, clockedTasksOfEachKindRunOnEachKindOfChassis)
{
    for (const char* chassis : {"kMOD-Q123", "kMOD-Q135", "kMOD-Q136", "kFPX-Q108"})
    {
        SCOPED_TRACE(chassis);
        tFarBench bench{chassis, "kMOD-Q190", "kMOD-Q169", "kMOD-Q199", "kMOD-Q197"};

        tTestTask volts(u"mod1/ao0", {}, far);
        volts.range(-5, 5).clock(1e3, 2).write({{1, 2.5}}).start();
        bench.clock.advance(10ms);
        setSignal(bench.device("mod2"), "ai0", wiredTo(analogOutputOf(bench.device("mod1"), "ao0")));
        tTestTask readBack(u"mod2/ai0", {}, far);
        readBack.range(-5, 5).clock(10e3, 4);
        EXPECT_NEAR(readBack.read(4).at(0).at(3), 2.5, 0.01);
        readBack.stop();

        linesOf(bench, "mod3").apply(0b1010);
        EXPECT_EQ(tTestTask(u"mod3/port0", lineInputs, far).clock(1e3, 2).read(2), (tSamples{{10, 10}}));
        EXPECT_EQ(tTestTask(u"mod4/ctr0", {}, far).clock(1e3, 2).read(2).at(0).size(), 2u);
    }
}

TEST(AnotherHost, filtersAndTheCartridgeTimerFindTheirTerminalsThere)
{
    tFarBench bench{"kFPX-Q108", "kMOD-Q227"};
    tTestTask task(u"mod1/ai0", {}, far);
    task.clock(100e3, 4)
        .set(id::aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer)
        .set(id::startTriggerType, values::triggerType::digitalEdge)
        .set(id::startTriggerFilterSecondEnable, 1);
    EXPECT_EQ(task.start().takeCode(), 0);
    const auto attaches = [](const tLogEntry& entry) { return entry.code == controls::primitive::setFilterTerminals; };
    EXPECT_EQ(std::ranges::count_if(bench.log(), attaches), 1);
}

TEST(AnotherHost, singlePointsAreRefused)
{
    tFarBench bench{"kFPX-Q108", "kMOD-Q142", "kMOD-Q190"};
    for (const char16_t* channel : {u"mod1/ai0", u"mod2/ao0"})
    {
        tTestTask task(channel, {}, far);
        task.clock(1e3).set(id::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
        const tStatus2 refusal = task.verify().takeStatus();
        EXPECT_EQ(refusal.code(), -50256);
        EXPECT_TRUE(mentions(refusal, "\"far\""));
    }
}

// Nobody watches the synchronisation of its chassis, whatever has become of the user's wish.
TEST(AnotherHost, aLossOfStepIsIgnoredAlsoAfterItsSettingWasTakenBack)
{
    const std::tuple<std::string, const char16_t*, const char16_t*, nKVEXL200::tChannelOptions> cases[] = {
        {"kMOD-Q142", u"mod1/ai0:1", u"mod1/ai0", {}},
        {"kMOD-Q190", u"mod1/ao0:1", u"mod1/ao0", {}},
        {"kMOD-Q197", u"mod1/ctr0:1", u"mod1/ctr0", {}},
        {"kMOD-Q199", u"mod1/port0/line0:1", u"mod1/port0/line0", eachAnInput},
        {"kMOD-Q199", u"mod1/port0/line0:1", u"mod1/port0/line0", eachAnOutput}};
    for (const auto& [module, channels, first, options] : cases)
        for (const bool keepsExperts : {false, true})
        {
            SCOPED_TRACE(asciiOf(channels) + (keepsExperts ? ", kept experts" : ""));
            tFarBench bench{"kMOD-Q140", module};
            tTestTask task(channels, options, far);
            task.task.keepsExperts = keepsExperts;
            task.clock(1e3, 5).set(onChannels(), id::syncUnlockBehavior, values::syncUnlockBehavior::ignore).verify();
            task.task.resetAttribute(onChannels(first), id::syncUnlockBehavior, task.status);
            EXPECT_EQ(task.get<int32_t>(onChannels(first), id::syncUnlockBehavior), values::syncUnlockBehavior::ignore);
            EXPECT_EQ(task.takeCode(), 0);
        }
}

TEST(AnotherHost, aWatchdogLearnsItsStatesFromTasksThere)
{
    tFarBench bench{"kMOD-Q139XT", "kMOD-Q190"};
    tStatus2 status;
    nKVEXL200::tWatchdogTask watchdog(far);
    watchdog.open(u"rack1", status);
    watchdog.setAttribute(id::watchdogTimeout, 0.1, status);
    watchdog.setAttribute(u"mod1/ao0", id::aoExpirationType, values::watchdogAOExpirState::voltage, status);
    watchdog.setAttribute(u"mod1/ao0", id::aoExpirationLevel, 1.5, status);
    watchdog.start(status);
    bench.clock.advance(200ms);
    EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao0").valueAt(now()), 1.5, 0.01);
    watchdog.stop(status);
    EXPECT_EQ(status.code(), 0);
}

TEST(AnotherHost, itsNetworkChassisIsResetFromHereAndThenRunsATask)
{
    tFarBench bench{"kMOD-Q136", "kMOD-Q142"};
    tDevice& rack = bench.device("rack1");
    tStatus2 status;
    const auto there = [&](auto step) {
        const tRunningOn host(far);
        step(rack.guid, status);
    };
    there([](auto&... arguments) { nKVRTL120::tDriverBroker::startDriver(arguments...); });
    EXPECT_EQ(rack.states.get<tNetworkChassis>().holder, tNetworkChassis::thisHost);

    bench.clearLog();
    if (const auto client = createClientOf(rack, status)) client->reset(status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_NE(bench.count(tRequest::rpc), 0u) << "its detection thread is there";

    setSignal(bench.device("mod1"), "ai0", constant(2.5));
    EXPECT_NEAR(tTestTask(u"mod1/ai0", {}, far).clock(1000, 5).read(5).at(0).at(4), 2.5, 0.01);
    there([](auto&... arguments) { nKVRTL120::tDriverBroker::stopDriver(arguments...); });
    EXPECT_EQ(status.code(), 0);
}

}
