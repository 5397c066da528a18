// Watchdog tasks on simulated chassis, beside the tasks whose outputs they guard.
#include "analogOutputs.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/everyProduct.h"
#include "fixtures/storedConstants.h"
#include "fixtures/tScratchRegistry.h"
#include "fixtures/taskComparison.h"
#include "kvaqxfu/tWatchdogTask.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvfwku/iPrimitiveSupervisor.h"
#include "kvfwku/tDriverBroker.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"

using namespace attributes;
using namespace nSimulation;
using namespace nKVMRX100;
using namespace std::chrono_literals;
using values::level::high, values::level::low, values::level::noExpiration;
using values::watchdogAOExpirState::current, values::watchdogAOExpirState::voltage;

namespace
{

// The first is reached over a network and so has a connection to watch as well. The second has
// watchdogs only if the driver parameter allows them.
constexpr char networkChassis[] = "kMOD-Q139XT", controller[] = "kFPX-Q108";
constexpr char voltageModule[] = "kMOD-Q190", deltaSigmaModule[] = "kMOD-Q188 (BNC)";
constexpr char parallelModule[] = "kMOD-Q199", serialModule[] = "kMOD-Q201";

// As in tTestTask, all steps share a status.
struct tTestWatchdog
{
    // Opening may already fail, for instance on a chassis without a watchdog. The code then waits
    // in the status for the test to take it.
    explicit tTestWatchdog(double timeout = 0.1)
    {
        task.open(u"rack1", status);
        task.setAttribute(watchdogTimeout, timeout, status);
    }
    // A test has to take every code it expects, or the watchdog's end reports it. The check runs
    // before the members are destroyed, so it doesn't see what closing the task does.
    ~tTestWatchdog() { EXPECT_EQ(status.code(), 0); }

    tTestWatchdog& set(tWideView channels, uint32_t id, const nKVVLU100::iValue& value)
    {
        task.setAttribute(channels, id, value, status);
        return *this;
    }
    tTestWatchdog& output(tWideView channels, double level, int32_t type = voltage)
    {
        // The level is set even for noExpiration, so tests can check that a level beside that type
        // has no effect.
        return set(channels, aoExpirationType, type).set(channels, aoExpirationLevel, level);
    }
    tTestWatchdog& call(void (nKVEXL200::tWatchdogTask::*step)(tStatus2&))
    {
        (task.*step)(status);
        return *this;
    }
    tTestWatchdog& verify() { return call(&nKVEXL200::tWatchdogTask::verify); }
    tTestWatchdog& start() { return call(&nKVEXL200::tWatchdogTask::start); }
    tTestWatchdog& stop() { return call(&nKVEXL200::tWatchdogTask::stop); }
    tTestWatchdog& feed() { return call(&nKVEXL200::tWatchdogTask::resetTimer); }
    tTestWatchdog& clear() { return call(&nKVEXL200::tWatchdogTask::clearExpiration); }
    bool hasExpired() { return task.getAttribute(watchdogExpired, status).convertTo<uint32_t>(status) != 0; }
    // Taking the code also empties the status, so the next step begins without the old error.
    int32_t takeCode() { return std::exchange(status, {}).code(); }

    // The first record of the type, or null if the task has none. The caller doesn't own it, and
    // tests copy it before they change anything.
    template <class Record> const Record* record() const
    {
        for (const auto& each : task.records())
            if (const Record* typed = castTo<Record>(each.settings.get())) return typed;
        return nullptr;
    }

    tStatus2 status;
    tWithKeptExperts<nKVEXL200::tWatchdogTask> task;
};

double outputOf(tTestBench& bench, const char* module, const char* channel)
{
    return analogOutputOf(bench.device(module), channel).valueAt(now());
}

class WatchdogOnChassis : public testing::TestWithParam<const char*>
{
protected:
    // The parameter lets controllers have watchdogs. It is set in the fixture's constructor,
    // before a test body makes its bench and opens a task.
    WatchdogOnChassis() { _registry.set(nKVRTK100::driverParameters::enableComboWatchdogSupport, 1); }

private:
    tScratchRegistry _registry;
};

TEST_P(WatchdogOnChassis, letsAnalogOutputsFallOnlyWhenItIsNotFed)
{
    tTestBench bench{GetParam(), voltageModule, deltaSigmaModule, "kMOD-Q192"};
    // The expected values stand for mod1/ao0, mod1/ao1, mod2/ao0, mod2/ao1, mod3/ao0 and, last,
    // mod1/ao2.
    const auto expectOutputs = [&](const char* when, std::array<double, 6> expected) {
        SCOPED_TRACE(when);
        EXPECT_NEAR(outputOf(bench, "mod1", "ao0"), expected[0], 1e-2);
        EXPECT_NEAR(outputOf(bench, "mod1", "ao1"), expected[1], 1e-2);
        EXPECT_NEAR(outputOf(bench, "mod2", "ao0"), expected[2], 1e-4);
        EXPECT_NEAR(outputOf(bench, "mod2", "ao1"), expected[3], 1e-4);
        EXPECT_NEAR(outputOf(bench, "mod3", "ao0"), expected[4], 1e-5);
        EXPECT_NEAR(outputOf(bench, "mod1", "ao2"), expected[5], 1e-2);
    };
    tTestWatchdog watchdog;
    // Since mod1/ao1 isn't to fall, its level of 9 must not show up in any of the checks. Below,
    // mod1/ao2 gets a type but no level, and falls to 0.
    watchdog.output(u"mod1/ao0", -7.5).output(u"mod1/ao1", 9, noExpiration).output(u"mod3/ao0", 0.004, current);
    watchdog.output(u"mod2/ao1", -4).output(u"mod2/ao0", 0.25).set(u"mod1/ao2", aoExpirationType, voltage).start();
    ASSERT_EQ(watchdog.takeCode(), 0);
    EXPECT_EQ(analogOutputOf(bench.device("mod1"), "ao0").codeAt(now()), 0) << "learning a state moves nothing";

    tTestTask onDemand(u"mod1/ao0:2"), loop(u"mod3/ao0"), clocked(u"mod2/ao0:1");
    onDemand.range(-10, 10).write({{1}, {2}, {7}});
    loop.range(0, 0.02).write({{0.015}});
    // Both samples of a channel are the same, so the outputs rest at 3 and -1 whenever they are
    // looked at.
    clocked.range(-4, 4).clock(25600).write({{3, 3}, {-1, -1}}).start();
    // Almost half a second passes in all, but no more than 99 ms between two feedings, just under
    // the timeout of 100 ms.
    for (int round = 0; round < 5; ++round)
    {
        watchdog.feed();
        bench.clock.advance(99ms);
    }
    EXPECT_FALSE(watchdog.hasExpired());
    expectOutputs("fed", {1, 2, 3, -1, 0.015, 7});
    // Now 101 ms have passed since the last feeding. Feeding at this point comes too late and
    // doesn't undo the expiration.
    bench.clock.advance(2ms);
    EXPECT_TRUE(watchdog.feed().hasExpired());
    expectOutputs("expired", {-7.5, 2, 0.25, -4, 0.004, 0});

    // Only mod1/ao1, which isn't guarded, takes its new value of 6. The writes to ao0 and ao2 have
    // no effect until the expiration is cleared.
    onDemand.write({{5}, {6}, {7}});
    expectOutputs("written while expired", {-7.5, 6, 0.25, -4, 0.004, 0});
    // Clearing moves nothing by itself: mod2 and mod3, which aren't written again, keep the values
    // they fell to. The timer runs again from here, so 101 ms later the outputs fall once more.
    EXPECT_FALSE(watchdog.clear().hasExpired());
    onDemand.write({{3}, {4}, {7}});
    expectOutputs("cleared", {3, 4, 0.25, -4, 0.004, 7});
    bench.clock.advance(101ms);
    expectOutputs("expired again", {-7.5, 4, 0.25, -4, 0.004, 0});
}

TEST_P(WatchdogOnChassis, guardsEveryAnalogOutputModule)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        const tModuleAOCaps* caps = product.aoCaps.module;
        if (!caps || !product.enabled || product.unsupported) continue;
        SCOPED_TRACE(product.productName.c_str());
        tTestBench bench{GetParam(), "", product.productName.c_str()};
        const uint32_t last = caps->channelCount - 1u;
        // Nine tenths of the upper limit can be reached by the product in question and differs
        // clearly from 0.
        const double level = 0.9 * caps->outputLimits.high;
        tTestWatchdog watchdog;
        // All channels get a state in one call, but the last is the one looked at, as it shows
        // whether the whole range was covered.
        watchdog.output(wide("mod1/ao0:" + std::to_string(last)).c_str(), level,
                        caps->voltageOutput ? voltage : current);
        watchdog.start();
        bench.clock.advance(1s);
        EXPECT_NEAR(analogOutputOf(bench.device("mod1"), last).valueAt(now()), level, level / 1000);
    }
}

TEST_P(WatchdogOnChassis, guardsEveryLineOfEveryDigitalOutputModule)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        const tModuleDIOCaps* caps = product.dioCaps.module;
        // Products whose first port takes only inputs have nothing to guard.
        if (!caps || !product.enabled || product.unsupported || caps->ports[0].direction == tPortDirection::input)
            continue;
        SCOPED_TRACE(product.productName.c_str());
        tTestBench bench{GetParam(), "", product.productName.c_str()};
        tTestWatchdog watchdog;
        watchdog.set(u"mod1/port0", doExpirationState, high).start();
        EXPECT_EQ(linesOf(bench, "mod1").levelsAt(), 0u);
        bench.clock.advance(1s);
        // One bit is expected for each line of the port, so a port of 8 lines gives 255. This
        // holds for ports of fewer than 64 lines.
        EXPECT_EQ(linesOf(bench, "mod1").levelsAt(), (uint64_t{1} << caps->ports[0].lines) - 1);
    }
}

TEST_P(WatchdogOnChassis, letsLinesFallOnlyWhenItIsNotFed)
{
    for (const char* module : {parallelModule, serialModule})
    {
        SCOPED_TRACE(module);
        tTestBench bench{GetParam(), module};
        tModuleLines& lines = linesOf(bench, "mod1");
        lines.apply(0b0100);
        tTestWatchdog watchdog;
        watchdog.set(u"mod1/port0/line0", doExpirationState, high).set(u"mod1/port0/line1", doExpirationState, low);
        watchdog.set(u"mod1/port0/line2", doExpirationState, values::level::tristate);
        watchdog.set(u"mod1/port0/line3", doExpirationState, noExpiration).start();
        ASSERT_EQ(watchdog.takeCode(), 0);
        EXPECT_EQ(lines.levelsAt(), 0b0100u) << "learning a state moves nothing";

        tTestTask task(u"mod1/port0/line0:3", lineOutputs);
        task.write({{0b1010}});
        bench.clock.advance(90ms);
        watchdog.feed();
        // That makes 180 ms since the start but 90 since the feeding, so nothing has expired yet.
        bench.clock.advance(90ms);
        EXPECT_EQ(lines.levelsAt(), 0b1010u);
        bench.clock.advance(20ms);
        EXPECT_EQ(lines.levelsAt(), 0b1101u);
        task.write({{0b0010}});
        EXPECT_EQ(lines.levelsAt(), 0b0101u);
        watchdog.stop();
        EXPECT_EQ(lines.levelsAt(), 0b0101u);
        EXPECT_EQ(lines.driven(), 0b1011u);
    }
}

TEST_P(WatchdogOnChassis, stopsPulsesAtTheLevelAskedFor)
{
    for (const int32_t state : {high, low, noExpiration})
    {
        SCOPED_TRACE(state);
        tTestBench bench{GetParam(), parallelModule};
        tTestWatchdog watchdog;
        tTestTask pulses(u"rack1/_ctr2",
                         {values::channelType::counterOutput, values::counterOutputUsageType::pulseFrequency});
        pulses.set(pulseOutputFrequency, 1000).set(counterOutputTerminal, u"/mod1/PFI0");
        pulses.set(sampleTimingType, values::sampleTimingType::implicit);
        pulses.set(acquisitionType, values::acquisitionType::continuous).start();
        const tTime begun = now();
        // A neighbouring counter gets the opposite state, so that a mix-up of the two would show
        // at the pin.
        watchdog.set(u"rack1/_ctr1", coExpirationState, state == high ? low : high);
        watchdog.set(u"rack1/_ctr2", coExpirationState, state).start();
        bench.clock.advance(50ms);
        watchdog.feed();
        bench.clock.advance(250ms);

        const iDigitalSignal& pin = linesOf(bench, "mod1").pin(0).signal();
        const uint64_t count = pin.countEdges(tEdge::rising, begun, now(), countless).count;
        // The feeding at 50 ms puts the expiration at 150 ms, so at 1 kHz about 150 pulses get
        // out. Without an expiration it is 300 in the whole 300 ms.
        EXPECT_NEAR(static_cast<double>(count), state == noExpiration ? 300 : 150, 1);
        // The two moments lie half a period apart. Pulses that were still running would hardly
        // show the same level at both.
        for (const tTime ago : {tTime(100us), tTime(600us)})
            EXPECT_TRUE(state == noExpiration || pin.levelAt(now() - ago) == (state == high));
    }
}

TEST_P(WatchdogOnChassis, tellsAResetUntilItBeginsAgain)
{
    tTestBench bench{GetParam(), voltageModule};
    tTestWatchdog watchdog, next;
    watchdog.output(u"mod1/ao0", -7.5).start();
    nKVRTL120::tDriverBroker::controlDriver(bench.device("rack1").guid, {}, controls::device::resetDevice, nullptr,
                                            nullptr, watchdog.status);
    ASSERT_EQ(watchdog.takeCode(), 0);
    // After the reset of the chassis every step reports the loss, and so does the question whether
    // it has expired. Starting again doesn't help while the lost watchdog hasn't been stopped.
    EXPECT_EQ(watchdog.feed().takeCode(), statuses::connectionLost50405);
    EXPECT_EQ(watchdog.clear().takeCode(), statuses::connectionLost50405);
    EXPECT_EQ(watchdog.start().takeCode(), statuses::connectionLost50405);
    watchdog.hasExpired();
    EXPECT_EQ(watchdog.takeCode(), statuses::connectionLost50405);

    next.output(u"mod1/ao0", 5).start();
    // The stop comes while the other watchdog runs on the same chassis. It must end the lost one
    // without touching the new one, which still has to expire at 5 V.
    watchdog.stop();
    bench.clock.advance(1s);
    EXPECT_TRUE(next.hasExpired());
    EXPECT_NEAR(outputOf(bench, "mod1", "ao0"), 5, 1e-2) << "the lost one took it away";
    next.stop();
    // Once stopped, the lost watchdog can be used again. The destructor checks that this start and
    // feeding succeeded.
    watchdog.start().feed();
    bench.clock.advance(1s);
    EXPECT_NEAR(outputOf(bench, "mod1", "ao0"), -7.5, 1e-2);
}

TEST_P(WatchdogOnChassis, leavesTheOtherModulesAloneWhenOneIsReset)
{
    tTestBench bench{GetParam(), voltageModule, voltageModule};
    tTestWatchdog watchdog;
    watchdog.output(u"mod1/ao0, mod2/ao0", -7.5).start();
    tTestTask task(u"mod2/ao0");
    task.range(-10, 10).write({{5}});
    nKVRTL120::tDriverBroker::controlDriver(bench.device("mod1").guid, {}, controls::device::resetDevice, nullptr,
                                            nullptr, watchdog.status);
    ASSERT_EQ(watchdog.takeCode(), 0);
    // Feeding reports the lost module but must still reach the other one. The loop lasts 250 ms,
    // more than twice the timeout, and mod2 keeps its 5 V.
    for (int i = 0; i < 5; ++i)
    {
        bench.clock.advance(50ms);
        EXPECT_EQ(watchdog.feed().takeCode(), statuses::connectionLost50405);
        EXPECT_NEAR(outputOf(bench, "mod2", "ao0"), 5, 1e-2);
    }
    bench.clock.advance(200ms);
    EXPECT_NEAR(outputOf(bench, "mod2", "ao0"), -7.5, 1e-2) << "nobody feeds it";
    // This clearing also reports the loss and yet takes effect on mod2: the output stays where it
    // fell, but the next write gets through.
    EXPECT_EQ(watchdog.clear().takeCode(), statuses::connectionLost50405);
    EXPECT_NEAR(outputOf(bench, "mod2", "ao0"), -7.5, 1e-2) << "until it is written";
    task.write({{5}});
    EXPECT_NEAR(outputOf(bench, "mod2", "ao0"), 5, 1e-2);
}

TEST_P(WatchdogOnChassis, watchesEachOfItsModulesOnceAndOnANetworkTheConnection)
{
    // The view makes this a comparison of the characters, not of two pointers.
    const bool isOnNetwork = GetParam() == std::string_view(networkChassis);
    tTestBench bench{GetParam(), voltageModule, voltageModule, parallelModule};
    tTestWatchdog watchdog;
    // Two channels of mod1 and two verifications must still give one removal record for mod1. No
    // state is set for mod2, so it must not be watched at all.
    watchdog.output(u"mod1/ao0:1", 1).set(u"mod3/port0", doExpirationState, low);
    watchdog.set(u"rack1/_ctr3", coExpirationState, high).verify().verify();

    std::vector<tGUID> watched;
    for (const auto& each : watchdog.task.records())
        if (const auto* removal = castTo<tKMODCartridgeRemovalSettings>(each.settings.get()))
            watched.push_back(removal->resource.getGUID());
    EXPECT_EQ(watched, (std::vector{bench.device("mod1").guid, bench.device("mod3").guid}));
    const auto* connection = watchdog.record<nKVCNR100::tConnectionReestablishingSettings>();
    // A controller must have no such record. If there is one, it has to name the chassis.
    EXPECT_EQ(connection && connection->device == bench.device("rack1").guid, isOnNetwork);
    // Counter 3, which is to go high, has a 1. The counters without a state have a 2.
    EXPECT_EQ(watchdog.record<tKMODChassisWatchdogSettings>()->expiration.counterStates,
              (tVector<uint8_t>{2, 2, 2, 1}));

    // The flag can be set only where there is a network connection to lose.
    watchdog.task.setAttribute(watchdogNetworkFlag, 1u, watchdog.status);
    EXPECT_EQ(watchdog.takeCode(), isOnNetwork ? 0 : statuses::attributeNotSupported);
}

INSTANTIATE_TEST_SUITE_P(Watchdog, WatchdogOnChassis, testing::Values(networkChassis, controller));

TEST(Watchdog, neverExpiresWithoutATimeoutOrOnceItIsStopped)
{
    tTestBench bench{networkChassis, voltageModule};
    // A timeout of -1 means that the watchdog doesn't expire. With 0.1 s it would, and there it is
    // the stop that prevents it.
    for (const double timeout : {-1.0, 0.1})
    {
        tTestWatchdog watchdog(timeout);
        watchdog.output(u"mod1/ao0", 5).start();
        if (timeout > 0) watchdog.stop();
        bench.clock.advance(1000s);
        EXPECT_NEAR(outputOf(bench, "mod1", "ao0"), 0, 0.1);
    }
}

TEST(Watchdog, countsItsTimeoutInWholeTicks)
{
    tTestBench bench{networkChassis};
    // A tick lasts 25 ns, so 0.1 s gives 4,000,000. Parts of a tick are dropped: 37 ns are 1.48
    // ticks and count as 1. The longest timeout gives 4,294,967,295, the most that 32 bits hold,
    // and -1 is passed on as 0 ticks.
    for (const auto& [seconds, ticks] :
         {std::pair(2.5e-8, 1u), {3.7e-8, 1u}, {0.1, 4000000u}, {107.374182375, 4294967295u}, {-1, 0u}})
    {
        tTestWatchdog watchdog(seconds);
        watchdog.task.setAttribute(watchdogNetworkFlag, 1u, watchdog.status);
        const auto* record = watchdog.verify().record<tKMODChassisWatchdogSettings>();
        ASSERT_TRUE(record) << seconds;
        EXPECT_EQ(record->expiration.timeoutTicks, ticks);
        EXPECT_EQ(record->expiration.networkFlag, 1u);
        EXPECT_EQ(record->expiration.counterStates, (tVector<uint8_t>{2, 2, 2, 2}));
    }
    // Zero and 20 ns don't fill a tick, 200 s would be 8,000,000,000 ticks, and of the negative
    // values only -1 has a meaning.
    for (const double seconds : {0.0, 2e-8, 200.0, -2.0})
        EXPECT_EQ(tTestWatchdog(seconds).verify().takeCode(), -200668) << seconds;
}

TEST(Watchdog, refusesWhatItCannotDo)
{
    using W = tTestWatchdog&;
    // The code is the one left in the status after the whole chain. The case that expects 0 first
    // takes the refusal of a channel that the module doesn't have, and then shows that the refused
    // wish isn't remembered by the start.
    const std::pair<int32_t, void (*)(W)> cases[] = {
        {-200475, [](W w) { w.feed(); }},
        {-200475, [](W w) { w.start().stop().clear(); }},
        {-200973, [](W w) { w.hasExpired(); }},
        {-200557, [](W w) { w.start().output(u"mod1/ao0", 1); }},
        {-200099, [](W w) { w.output(u"", 1); }},
        {-200662, [](W w) { w.output(u"mod3/ao0", 1); }},
        {-200662, [](W w) { w.output(u"nobody/ao0", 1); }},
        {statuses::attributeNotSupported,
         [](W w) { w.output(u"mod1/ao0", 1).set(u"MOD1/ao0", doExpirationState, low); }},
        {-200648, [](W w) { w.output(u"mod4/ao0", 1).verify(); }},
        {-200648, [](W w) { w.set(u"rack2/_ctr0", coExpirationState, low).verify(); }},
        {-50150, [](W w) { w.set(u"rack1/_ctr0", coExpirationState, values::level::tristate).verify(); }},
        {-50150, [](W w) { w.set(u"rack1/_freqout", coExpirationState, low).verify(); }},
        {-200170, [](W w) { w.set(u"rack1/nothing1", coExpirationState, low).verify(); }},
        {-50150, [](W w) { w.set(u"rack1/nothing1", coExpirationState, values::level::tristate).verify(); }},
        {-200077, [](W w) { w.output(u"mod1/ao0", 11).start(); }},
        {-200014,
         [](W w) {
             w.set(u"mod3/port0", doExpirationState, high);
             w.set(u"mod3/port0/line1", doExpirationState, values::level::tristate).start();
         }},
        // The delta-sigma module.
        {-200648, [](W w) { w.output(u"mod2/ao2", 1); }},
        {-200648, [](W w) { w.output(u"mod2/ai0", 1); }},
        {-50150, [](W w) { w.output(u"mod2/ao100", 1); }},
        {0, [](W w) { w.output(u"mod2/ao2", 1).takeCode(), w.start(); }},
        {-209813, [](W w) { w.output(u"mod2/ao0", 1).verify(); }},
        {-209813, [](W w) { w.output(u"mod2/ao1", 1).verify(); }},
        {-209817, [](W w) { w.output(u"mod2/ao0", 1).output(u"mod2/ao1", 1, noExpiration).verify(); }},
        {-200432, [](W w) { w.output(u"mod2/ao0:1", 0, current).verify(); }},
        {-200561, [](W w) { w.output(u"mod2/ao0:1", 4.25).verify(); }},
    };
    // The fourth name is a chassis of its own, rack2, and the module after it is mod4. Both exist,
    // but they don't belong to rack1, on which the watchdog is opened.
    tTestBench bench{networkChassis, voltageModule, deltaSigmaModule, parallelModule, "kMOD-Q123", voltageModule};
    for (const auto& each : cases)
    {
        tTestWatchdog watchdog;
        each.second(watchdog);
        EXPECT_EQ(watchdog.takeCode(), each.first) << "case " << &each - cases;
    }
}

TEST(Watchdog, givesADeltaSigmaModuleItsCodesCutTowardsZero)
{
    tTestBench bench{networkChassis, deltaSigmaModule};
    tTestWatchdog watchdog;
    // If there is no record, the empty one makes the check of the size fail instead of following a
    // null pointer.
    const auto expiration = [&] {
        const auto* record = watchdog.verify().record<tKMODCartridgeAO_DSAWatchdogSettings>();
        return record ? record->expiration : tKMODCartridgeAO_DSAWatchdogSettings::tExpirationRecord();
    };
    watchdog.output(u"mod1/ao0", 1).output(u"mod1/ao1", -1);
    const auto opposite = expiration();
    ASSERT_EQ(opposite.dacCodes.size(), 2u);
    EXPECT_GT(static_cast<int32_t>(opposite.dacCodes[0]), 0);
    // Opposite levels give exactly opposite codes only when both are cut towards zero. Rounding
    // down would turn 1000.5 and -1000.5 into 1000 and -1001, and the sum, which wraps as
    // unsigned, would not be 0.
    EXPECT_EQ(opposite.dacCodes[0] + opposite.dacCodes[1], 0u);
    EXPECT_EQ(opposite.zeroCodes.size(), 2u);
    EXPECT_EQ(watchdog.record<tKMODCartridgeProcessorSettings>()->runtimeData.hasWatchdog, 1u);

    // A block that is missing counts as 0, so a link is right if it has the ID of an existing
    // block or is 0 where there is none.
    const auto idOf = [&](const auto* block) { return block ? block->getRuntimePrimitiveID(watchdog.status) : 0; };
    const auto& links = *watchdog.record<tKMODCartridgeAO_DSAWatchdogSettings>();
    EXPECT_EQ(links.miscID, idOf(watchdog.record<tKMODCartridgeMiscSettings>()));
    EXPECT_EQ(links.processorID, idOf(watchdog.record<tKMODCartridgeProcessorSettings>()));
    EXPECT_EQ(links.spiID, idOf(watchdog.record<tKMODCartridgeSPISettings>()));
    EXPECT_EQ(links.batchID, idOf(watchdog.record<tTandemBatchSettings>()));
    EXPECT_FALSE(watchdog.record<tKMODCartridgeFIFOSettings>());
}

TEST(Watchdog, tellsWhatIsWrongWithTheStatesOfADeltaSigmaModule)
{
    tTestBench bench{networkChassis, deltaSigmaModule};
    // The exchange empties the status, so each complaint comes from its own verification.
    const auto complaint = [](tTestWatchdog& watchdog) {
        return descriptionText(std::exchange(watchdog.verify().status, {}));
    };
    tTestWatchdog watchdog;
    // One of the two channels has no state yet, and the text names the module. The next call adds
    // the second channel, with a level below the limit of -4.2.
    EXPECT_EQ(complaint(watchdog.output(u"mod1/ao0", 1)), "1:\"mod1\"");
    EXPECT_TRUE(complaint(watchdog.output(u"mod1/ao1", -5)).starts_with("195:-5 | 37:-4.2"));
    EXPECT_EQ(complaint(watchdog.output(u"mod1/ao0:1", 0, current)),
              "166:attribute 4360 | 36:enum of 4360 10134 | 19:enum of 4360 10322");
}

TEST(Watchdog, isRefusedByChassisWithoutOneAndByControllersUnlessEnabled)
{
    // The scratch registry isn't used here, so the controller refuses although it could have a
    // watchdog.
    for (const auto& [chassis, code] : {std::pair("kMOD-Q123", -223747), {controller, -200662}})
    {
        tTestBench bench{chassis};
        EXPECT_EQ(tTestWatchdog().takeCode(), code);
    }
}

TEST(Watchdog, forgetsStatesThatAreTakenBack)
{
    tTestBench bench{networkChassis, deltaSigmaModule, voltageModule};
    tTestWatchdog watchdog;
    const char16_t* channels = u"mod1/ao0:1, mod2/ao0";
    watchdog.output(channels, 2).start().stop();
    // With all states taken back, the start succeeds with a warning, a positive code. The timer
    // runs nevertheless: the watchdog expires, but no output moves.
    EXPECT_EQ(watchdog.output(channels, 2, noExpiration).start().takeCode(), 200079);
    bench.clock.advance(1s);
    EXPECT_TRUE(watchdog.hasExpired());
    for (const char* module : {"mod1", "mod2"}) EXPECT_NEAR(outputOf(bench, module, "ao0"), 0, 0.1);
}

TEST(Watchdog, isWhatItsStatesSayWhateverCameBefore)
{
    tTestBench bench{networkChassis, deltaSigmaModule, voltageModule, parallelModule};
    // The same channels are set in every wish, so a later wish replaces all states of an earlier
    // one.
    const auto wish = [](tTestWatchdog& watchdog, double level, int32_t type, int32_t line) {
        watchdog.output(u"mod1/ao0:1", level, type).output(u"mod2/ao0", level);
        watchdog.set(u"mod3/port0/line0:3", doExpirationState, line);
    };
    tTestWatchdog used;
    wish(used, 2, voltage, high);
    // The used watchdog goes through its old states by a verification alone and by a real start,
    // since both can leave something behind.
    for (const auto step : {&nKVEXL200::tWatchdogTask::verify, &nKVEXL200::tWatchdogTask::start})
        for (const auto& [level, type, line] : {std::tuple(3.0, noExpiration, low), {4.0, voltage, noExpiration}})
        {
            used.call(step).stop();
            // Neither a question nor a refused wish is one.
            used.task.getAttribute(u"mod2/ao1", aoExpirationType, used.status);
            // The question's own result doesn't matter here, and its code must not spoil the check
            // that follows.
            used.takeCode();
            // The type 0.5 is refused for both channels. If one of them were guarded all the same,
            // the records would differ from the fresh ones.
            EXPECT_NE(used.set(u"mod2/ao2, mod2/ao3", aoExpirationType, 0.5).takeCode(), 0);
            wish(used, level, type, line);
            tTestWatchdog fresh;
            wish(fresh, level, type, line);
            EXPECT_EQ(used.verify().takeCode(), fresh.verify().takeCode());
            EXPECT_EQ(differenceOfRecords(used.task, fresh.task), "");
        }
}

TEST(Watchdog, hasTheConstantsThatHoldNowWhereExpertsAreKept)
{
    tTestBench bench{networkChassis, deltaSigmaModule};
    tTestWatchdog kept, fresh;
    // A kept expert may hold values from the verification before.
    kept.task.keepsExperts = true;
    kept.output(u"mod1/ao0:1", 2).verify();
    // The module's constants change between the two verifications. The fresh watchdog reads the
    // new ones, and the kept one must arrive at the same records instead of reusing the old.
    storeConstants(bench.device("mod1"), 0, 1000, 600000000);
    fresh.output(u"mod1/ao0:1", 2).verify();
    EXPECT_EQ(differenceOfRecords(kept.verify().task, fresh.task), "");
}

TEST(Watchdog, takesBackWhatIsNoLongerGuardedWhereExpertsAreKept)
{
    tTestBench bench{networkChassis, deltaSigmaModule, voltageModule, parallelModule};
    tTestWatchdog kept;
    kept.task.keepsExperts = true;
    // First everything is guarded, then only the lines, then nothing. The kept watchdog goes
    // through all three, while a fresh one knows just the present step, so any record left over
    // shows as a difference.
    for (const auto& [type, line] : {std::pair(voltage, high), {noExpiration, low}, {noExpiration, noExpiration}})
    {
        tTestWatchdog fresh;
        for (tTestWatchdog* watchdog : {&kept, &fresh})
            watchdog->output(u"mod1/ao0:1, mod2/ao0", 2, type).set(u"mod3/port0/line0:3", doExpirationState, line);
        EXPECT_EQ(kept.verify().takeCode(), fresh.verify().takeCode());
        EXPECT_EQ(differenceOfRecords(kept.task, fresh.task), "");
    }
}

TEST(Watchdog, createsNoTaskFromAFaultyRecordButStopsListening)
{
    using tRecord = tKMODChassisWatchdogTaskCreationSettings;
    // Each case spoils one thing in a record that was good. The first, for example, empties the
    // voltages while the channel they belong to is still named.
    const std::pair<int32_t, void (*)(tRecord&)> cases[] = {
        {-50150, [](tRecord& r) { r.voltages.clear(); }},
        {-50150, [](tRecord& r) { r.currentChannels = r.voltageChannels; }},
        {-50150, [](tRecord& r) { r.digitalLines = {u"mod2/port0"}; }},
        {-200170, [](tRecord& r) { r.voltageChannels = {u"gone/ao0"}; }},
        {-50004, [](tRecord& r) { r.watchdogPrimitiveID = 999; }},
    };
    tTestBench bench{networkChassis, voltageModule, parallelModule};
    for (const auto& [code, spoil] : cases)
    {
        tTestWatchdog watchdog;
        const tRecord* compiled = watchdog.output(u"mod1/ao0", 1).verify().record<tRecord>();
        ASSERT_TRUE(compiled);
        // The copy is spoiled, not the task's own record, and is then handed over as an update.
        tRecord record = *compiled;
        spoil(record);
        watchdog.task.updatePrimitiveSettings(record, {}, 1, watchdog.status);
        // Verifying has sent requests too, and they must not be counted below.
        bench.clearLog();
        watchdog.task.reserve(watchdog.status);
        EXPECT_EQ(watchdog.takeCode(), code);
        const std::vector<uint32_t> sent = bench.codes(tRequest::primitiveOperation);
        // What operation 475 begins, 476 has to end, even though the creation fails in between.
        // With an unknown primitive the failure comes before either is sent.
        EXPECT_EQ(sent, code == -50004 ? std::vector<uint32_t>() : (std::vector<uint32_t>{475, 476}));
    }
}

TEST(Watchdog, theSupervisorOfItsTasksTakesNoControlCodeAndStopsListeningEvenUnderAnError)
{
    tTestBench bench{networkChassis, voltageModule};
    tTestWatchdog watchdog;
    const auto* record = watchdog.output(u"mod1/ao0", 1).verify().record<tKMODChassisWatchdogTaskCreationSettings>();
    ASSERT_TRUE(record);
    const uint32_t id = record->getRuntimePrimitiveID(watchdog.status);
    watchdog.task.reserve(watchdog.status);
    auto* supervisor = watchdog.task.getSupervisor(id, watchdog.status);
    ASSERT_TRUE(supervisor);

    // A status of its own takes the refusal, so the watchdog's stays clean for the destructor.
    tStatus2 status;
    supervisor->control(controls::supervisor::start, nullptr, nullptr, status);
    EXPECT_EQ(status.code(), -50256);
    bench.clearLog();
    // The status still has the error from the control call. The supervisor must keep that code, do
    // no new work, and yet send the 476 that ends the listening.
    supervisor->configure(status);
    EXPECT_EQ(status.code(), -50256);
    EXPECT_EQ(bench.codes(tRequest::primitiveOperation), std::vector<uint32_t>{476});
}

// Not every refusal is reported, since the end of a short task doesn't count. But success means that all is guarded.
class RefusedWatchdog : public testing::TestWithParam<int>
{
protected:
    // The last function tells whether the guarded output has reached its expiration state. It must
    // be false before the timeout and true after it.
    struct tKind
    {
        const char* module;
        void (*configure)(tTestWatchdog&);
        bool (*hasFallen)(tTestBench&);
    };

    static constexpr tKind kinds[] = {
        {voltageModule, [](tTestWatchdog& w) { w.output(u"mod1/ao0", 2); },
         [](tTestBench& b) { return outputOf(b, "mod1", "ao0") > 1.9; }},
        {deltaSigmaModule, [](tTestWatchdog& w) { w.output(u"mod1/ao0:1", 2); },
         [](tTestBench& b) { return outputOf(b, "mod1", "ao1") > 1.9; }},
        {parallelModule, [](tTestWatchdog& w) { w.set(u"mod1/port0/line0", doExpirationState, high); },
         [](tTestBench& b) { return linesOf(b, "mod1").levelsAt() == 1; }},
        {parallelModule, [](tTestWatchdog& w) { w.set(u"rack1/_ctr0", coExpirationState, high); },
         [](tTestBench& b) { return terminalOf(b.device("rack1"), "ctr0/Output").signal().levelAt(now()); }},
    };

    int32_t run()
    {
        const tKind& kind = kinds[GetParam()];
        // The bench is used for many runs, and an output still at its expiration state from the
        // run before would look as if it had fallen again. All outputs are put back, whatever the
        // kind.
        for (const uint32_t channel : {0u, 1u}) analogOutputOf(bench.device("mod1"), channel).put(0);
        linesOf(bench, "mod1").write(1, 0);
        bench.clearLog();
        tTestWatchdog watchdog;
        // This must be asked before the configuration, whose own errors would hide whether the
        // task was opened.
        const bool isOpen = !watchdog.status.isError();
        kind.configure(watchdog);
        watchdog.start().feed();
        EXPECT_FALSE(kind.hasFallen(bench));
        bench.clock.advance(1s);
        // A refusal may be reported or may do no harm. What must not happen is success without the
        // output being guarded.
        EXPECT_TRUE(watchdog.status.isError() || kind.hasFallen(bench));
        const int32_t code = watchdog.stop().takeCode();
        if (code == 0 || !isOpen) return code;

        // A single refusal is over by now, so the same watchdog must work at the second try if it
        // could be opened at all. The code returned is still that of the first try.
        kind.configure(watchdog.stop());
        watchdog.start().feed();
        bench.clock.advance(1s);
        EXPECT_TRUE(kind.hasFallen(bench)) << "at the second try";
        watchdog.stop();
        return code;
    }

    tTestBench bench{networkChassis, kinds[GetParam()].module};
};

TEST_P(RefusedWatchdog, leavesNothingBehindWhenARequestIsRefused)
{
    for (const tRequest kind : {tRequest::deviceOperation, tRequest::primitiveOperation, tRequest::runtimeStep,
                                tRequest::storeLookUp, tRequest::route, tRequest::service})
    {
        // The run without refusals has to succeed, and it also fills the log that tells whether
        // this kind of request occurs at all.
        ASSERT_EQ(run(), 0);
        if (bench.count(kind) == 0) continue;
        bench.refuseEachInTurn(
            kind, [&] { return run(); },
            [&](const tLogEntry&, int32_t code) {
                // A failed look-up in the store may be told as a missing watchdog or missing data
                // instead of the scripted code.
                const bool isInOwnWords = kind == tRequest::storeLookUp && (code == statuses::watchdogNotSupported ||
                                                                            code == statuses::capabilityDataMissing);
                EXPECT_TRUE(code == scriptedRefusal || code == 0 || isInOwnWords) << code;
                bench.expectClean();
            });
    }
}

TEST_P(RefusedWatchdog, leavesNothingBehindWhenMemoryIsRefused)
{
    bool wasRefused = true;
    // The refused allocation moves on by one until a run ends without reaching it. That last run
    // has to give 0.
    for (uint32_t n = 1; wasRefused; ++n)
    {
        SCOPED_TRACE("allocation " + std::to_string(n) + " refused");
        nAllocationScript::refuse(n);
        const int32_t code = run();
        wasRefused = !nAllocationScript::isRefusalPending();
        // This disarms the script before the checks, which allocate memory themselves.
        nAllocationScript::refuse(0);
        EXPECT_TRUE(code == 0 || (wasRefused && code == statuses::outOfMemory)) << code;
        bench.expectClean();
    }
}

// The range leaves out its end, so the indices are 0 to 3, one for each of the four kinds. A kind
// that is added needs a larger end here.
INSTANTIATE_TEST_SUITE_P(Watchdog, RefusedWatchdog, testing::Range(0, 4));

}
