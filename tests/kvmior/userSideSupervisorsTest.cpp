// Each supervisor from a hand-made record, among simulated primitives.
#include "chassisPrimitives.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/streams.h"
#include "kvfwku/parameterBlocks.h"
#include "kvmior/records/iWaitForNextSampleClockSupervisor.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvmior/records/userSideRecords.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "sim/playedSupervisors.h"
#include "sim/routing.h"
#include "sim/singlePoint.h"
#include "sim/tSyncService.h"
#include "sim/terminalLines.h"
#include "sim/terminals.h"

#include <cstring>

namespace
{

using namespace nKVMRX100;
using namespace std::chrono_literals;
using nKVEXL200::tTaskRecords;
using nKVRTL100::tFixedSizeControlParameterBlock;
using nSimulation::connections;
using nSimulation::tBytes;
using nSimulation::tSyncService;
using tLines = std::vector<std::string>;

// A task with one supervisor under test, and a primitive "engine" that scripts answer for.
template <class Record> struct tRig
{
    // The supervisor under test is initialized but not committed, so that a test can still fill in
    // its record. The engine is complete at once, since records need its settings ID.
    explicit tRig(const char* supervisorName)
    {
        supervised.initialize(task, nKVRTL100::tEnvironmentID::userMode(), supervisorName, status);
        add(engine, "engine");
    }

    // Commits at once, so the settings of the manager have to be filled in before the call. The
    // returned ID is what a record uses to refer to the primitive.
    template <class Other> uint32_t add(tSettingsManager<Other>& manager, const char* name)
    {
        manager.initialize(task, nKVRTL100::tEnvironmentID::kernelMode(), name, status);
        manager.commit(tUpdateMode::plain, status);
        return manager.getSettingsID();
    }
    // Commits the record as it is now, so it must be complete before this call.
    void reserve()
    {
        supervised.commit(tUpdateMode::plain, status);
        task.reserve(status);
    }
    void send(std::initializer_list<uint32_t> codes)
    {
        // Every code is an operation of its own, so the supervisor sees them one after the other
        // and in this order.
        for (const uint32_t code : codes)
            task.perform(std::array{nKVRTL100::tControlOperation{supervised.getSettingsID(), code}}, status);
    }
    // Leaves the task as it is after a failure.
    tBytes ask(uint32_t code, size_t answerBytes = 0)
    {
        // Starts as zeros, so a question that fails without writing an answer gives zeros back.
        // The tests count on that where they expect an error.
        tBytes bytes(answerBytes);
        uint32_t argument = 0;
        tFixedSizeControlParameterBlock in(&argument, sizeof argument, status), out(bytes.data(), bytes.size(), status);
        task.queryControlOperation({supervised.getSettingsID(), code}, &in, &out, status);
        return bytes;
    }
    template <class Interface> Interface* supervisorAs()
    {
        return castTo<Interface>(task.getSupervisor(supervised.getSettingsID(), status), status);
    }
    // Empties the status as well, so that the next step starts without the error or warning just
    // looked at.
    int32_t takeCode() { return std::exchange(status, {}).code(); }
    // Gives the code of anything that went wrong since the last takeCode, not just that of the
    // unreserve.
    int32_t finish()
    {
        task.unreserve(status);
        return takeCode();
    }

    tStatus2 status;
    // Declared ahead of the managers that are initialized with it, so it is destroyed after them.
    tTaskRecords task;
    tSettingsManager<tEmptySettings> engine;
    tSettingsManager<Record> supervised;
    Record& record = supervised.settings;
};

struct tSupervisorTest : testing::Test, tTestBench
{
    // Has to use the name that tRig gives its engine, or the scripted answers wouldn't reach it.
    tSupervisorTest() : tTestBench{"kMOD-Q142"} { nSimulation::playSupervisor(*this, "engine"); }

    nSimulation::tDevice& rack = device("rack1");
};

// The supervisor under test connects one destination to a source that changes with the phase. A
// question mark in a name is filled in late: by the number of the pulse generator for the
// committed source, and by the engine for the running one.
struct SyncPulseRouting : tSupervisorTest
{
    struct tRouting : tRig<tSyncPulseAndTriggerRoutingSettings>
    {
        explicit tRouting(SyncPulseRouting& test) : tRig(tSyncPulseAndTriggerRoutingSettings::supervisorName)
        {
            // This answer decides the engine in the name of the running source: with 1 it becomes
            // te1/ReferenceTrigger, and with 2, as a later test answers, ai/ReferenceTrigger.
            test.answer("engine", 440, bytesOf(uint16_t{1}, uint8_t{1}));
            for (uint32_t code = 4107; code <= 4111; ++code) test.answer("engine", code, {});
            // The 3 turns SyncPulse? into SyncPulse3. It has to be set before add commits the
            // generator.
            generator.settings.resource.assign(test.rack.guid, resourceNames::chassisSyncPulseGenerator, 3, status);
            record.device = test.rack.guid;
            record.generatorID = add(generator, "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor");
            record.subsystemID = engine.getSettingsID();
            record.timerID = add(timer, "nKVMRX100::tKMODCartridgeTimerSupervisor");
            record.committedSource = u"SyncPulse?";
            record.runningSource = u"?/ReferenceTrigger";
            record.destination = u"Slot1/TimerTrigger";
        }

        tSettingsManager<tKMODChassisSyncPulseGeneratorSettings> generator;
        tSettingsManager<tEmptySettings> timer;
    };

    // The codes that reached the driver, with their first byte; "+source" for a connection and "-" for its end.
    std::string takeWork()
    {
        std::string work;
        for (const auto& entry : log())
        {
            // Leaves out 4100, 4101 and the codes up to 400, among which are the control codes
            // that the tests themselves send.
            const bool isDriverCode = entry.request == tRequest::primitiveOperation && entry.code > 400 &&
                                      entry.code != 4100 && entry.code != 4101;
            if (isDriverCode)
                work += " " + std::to_string(entry.code) + (entry.in.empty() ? "" : "=" + std::to_string(entry.in[0]));
            if (entry.request != tRequest::route) continue;
            // std::size counts the closing zero of the literal, hence the 1 less. The source
            // begins at position 15 and ends before the next space, so a connection from
            // /rack1/Software becomes +Software.
            const size_t start = std::size("connect /rack1/") - 1;
            work += entry.name.starts_with("connect")
                        ? " +" + entry.name.substr(start, entry.name.find(' ', start) - start)
                        : " -";
        }
        clearLog();
        return work;
    }
};

TEST_F(SyncPulseRouting, feedsItsDestinationFromTheSourceOfEachPhase)
{
    tRouting rig(*this);
    rig.reserve();
    EXPECT_EQ(takeWork(), " 450 440");
    // The old connection ends before the new one is made, so the destination has at most one
    // source. The committed source serves from 1 on, the running one from 2, and Software from 3.
    // Code 4101 goes back to the committed source, and 4 passes through Software before it leaves
    // the destination free.
    const struct
    {
        uint32_t code;
        std::string work, source;
    } steps[] = {{1, " 750=1 740=0 743 749=1 748=0 747 +SyncPulse3 4107 4106 451", "SyncPulse3"},
                 {4100, "", "SyncPulse3"},
                 {2, " 4108 4109 4110 4111 - +te1/ReferenceTrigger", "te1/ReferenceTrigger"},
                 {3, " - +Software", "Software"},
                 {4101, " - +SyncPulse3 4107 4106 451", "SyncPulse3"},
                 {4, " 4109 4110 4111 - +Software -", ""}};
    for (const auto& [code, work, source] : steps)
    {
        rig.send({code});
        EXPECT_EQ(takeWork(), work);
        EXPECT_EQ(connections(),
                  source.empty() ? tLines() : tLines{"/rack1/" + source + " -> /rack1/Slot1/TimerTrigger"});
    }
    // A code that the supervisor doesn't know is an error, and the task can still be unreserved
    // without one.
    rig.ask(5);
    EXPECT_EQ(rig.takeCode(), -50256);
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(SyncPulseRouting, aListenerSendsNoPulseAndAResetOnlyChangesRoutes)
{
    tRouting rig(*this);
    rig.record.sendsSyncPulse = 0;
    rig.reserve();
    rig.send({1});
    // When the supervisor sends the pulse, 451 follows these two; for a listener the work has to
    // end before it.
    EXPECT_TRUE(takeWork().ends_with("+SyncPulse3 4107 4106"));
    rig.send({4100, 2});
    clearLog();
    EXPECT_EQ(rig.finish(), 0);
    // The run was left in the middle, after code 2. The unreserve makes up the route changes of 3,
    // 4101 and 4, and none of their driver codes.
    EXPECT_EQ(takeWork(), " - +Software - +SyncPulse3 - +Software -");
}

TEST_F(SyncPulseRouting, followsTheEngineOfEachNewConfiguration)
{
    tRouting rig(*this);
    rig.reserve();
    rig.send({1, 4100, 2, 3, 4101, 4});
    // Changed after a complete run and before the new configuration. A supervisor that kept the
    // engine it asked for first would connect te1 below instead of ai.
    answer("engine", 440, bytesOf(uint16_t{2}, uint8_t{1}));
    auto* supervisor = rig.supervisorAs<nKVRTL100::iPrimitiveSupervisor>();
    supervisor->unconfigure(rig.status);
    supervisor->configure(rig.status);
    rig.send({1, 4100, 2});
    EXPECT_EQ(connections(), tLines{"/rack1/ai/ReferenceTrigger -> /rack1/Slot1/TimerTrigger"});
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(SyncPulseRouting, reportsEveryFailureAndLeavesNothing)
{
    expectEveryFailureReported(
        *this, {tRequest::primitiveOperation, tRequest::runtimeStep, tRequest::route, tRequest::storeLookUp}, [&] {
            tRouting rig(*this);
            rig.reserve();
            // Goes through all the phases, so that requests from every one of them get their turn
            // to fail.
            rig.send({1, 4100, 2, 3, 4101, 4});
            return rig.finish();
        });
}

// The supervisor under test looks up the lines of named terminals and has the filter primitive
// attach a filter to each. The engine is asked first, since a name may depend on it.
struct DeferredFilterRoute : tSupervisorTest
{
    struct tFiltering : tRig<tKMODDeferredFilterRouteSettings>
    {
        explicit tFiltering(DeferredFilterRoute& test) : tRig("nKVMRX100::tKMODDeferredFilterRouteSupervisor")
        {
            test.answer("engine", 440, bytesOf(uint16_t{1}, uint8_t{1}));
            record.filterPrimitiveID = add(filters, nKVTMX5X100::filterLineSupervisorClassName);
            record.timingEnginePrimitiveID = engine.getSettingsID();
            // Belongs with the filter IDs by position: the start trigger gets filter 5 and PFI0
            // gets filter 7.
            record.terminalNames = {u"?/StartTrigger", u"PFI0"};
            record.filterIDs = {5, 7};
            record.deviceGUID = test.rack.guid;
        }

        tSettingsManager<tEmptySettings> filters;
    };
};

TEST_F(DeferredFilterRoute, attachesTheTerminalsOfTheEngineAndDetachesThemAgain)
{
    // The engine gives the same answer in both rounds, so it is the record's flag that makes the
    // question mark te1 or do.
    for (const auto& [isInput, terminal] : {std::pair{1u, "te1/StartTrigger"}, {0u, "do/StartTrigger"}})
    {
        tFiltering rig(*this);
        rig.record.usesInputTimingEngine = isInput;
        rig.reserve();
        const uint32_t first = terminalLine(rack, terminal), second = terminalLine(rack, "PFI0");
        // The block holds the number of pairs, then a line and its filter for each pair.
        EXPECT_EQ(log(tRequest::primitiveOperation).back().in, bytesOf(2u, first, 5u, second, 7u));
        EXPECT_EQ(terminalsWithFiltersAttached(*this), (std::vector{first, second}));
        rig.ask(1);
        EXPECT_EQ(rig.takeCode(), -50256);
        EXPECT_EQ(rig.finish(), 0);
        // Detaching sends the same filters again, with all bits set in place of the line.
        EXPECT_EQ(log(tRequest::primitiveOperation).back().in, bytesOf(2u, ~0u, 5u, ~0u, 7u));
    }
}

TEST_F(DeferredFilterRoute, refusesARecordThatDoesNotFitTogether)
{
    using tRecord = tKMODDeferredFilterRouteSettings;
    const std::pair<void (*)(tRecord&), int32_t> cases[] = {
        {[](tRecord& r) { r.filterIDs = {5}; }, -50150},
        {[](tRecord& r) { r.filterPrimitiveID = 0; }, -50004},
        {[](tRecord& r) { r.timingEnginePrimitiveID = 0; }, -50004}};
    for (const auto& [spoil, code] : cases)
    {
        tFiltering rig(*this);
        // Comes after the constructor has filled in the record and before reserve commits it.
        spoil(rig.record);
        clearLog();
        rig.reserve();
        // What reserve reported is still in the status, so finish gives its code.
        EXPECT_EQ(rig.finish(), code);
        // The record is refused before the engine is asked.
        EXPECT_EQ(std::ranges::count(codes(tRequest::primitiveOperation), 440u), 0);
    }
}

TEST_F(DeferredFilterRoute, reportsEveryFailureAndLeavesNothing)
{
    expectEveryFailureReported(*this, {tRequest::primitiveOperation, tRequest::runtimeStep, tRequest::storeLookUp},
                               [&] {
                                   tFiltering rig(*this);
                                   rig.reserve();
                                   return rig.finish();
                               });
}

// The supervisor under test runs a thread from code 2 to code 3. The thread asks the sync service
// about its domain once a simulated second, and tells the engine of a loss with code 1300. Time
// moves when a test moves it, so a test decides whether the thread gets to ask at all.
struct SyncMonitorThread : tSupervisorTest
{
    struct tMonitoring : tRig<tKMODChassisSyncMonitorSettings>
    {
        explicit tMonitoring(SyncMonitorThread& test, bool isCoherent = true)
            : tRig(tKMODChassisSyncMonitorSettings::supervisorName)
        {
            test.answer("engine", 1300, {});
            record.driverID = engine.getSettingsID();
            record.syncDomainName = u"/localhost/a/domain";
            record.isInitiallyCoherent = isCoherent;
            // Reserved here, as the tests have nothing to change in this record afterwards.
            reserve();
        }
    };

    // The same name as in the record, or the thread would ask about a domain that isn't there.
    SyncMonitorThread() { domains()["/localhost/a/domain"].isCoherent = true; }
    ~SyncMonitorThread() override { domains().clear(); }

    std::map<std::string, tSyncService::tDomain>& domains() { return states.get<tSyncService>().domains; }
    // The monitor is what makes service requests in these tests, so their number is that of its
    // questions.
    size_t queries() const { return count(tRequest::service); }
    size_t losses() const { return std::ranges::count(codes(tRequest::primitiveOperation), 1300u); }

    // Lets simulated time pass, in steps so small that the thread can't miss a second.
    template <class Condition> void runUntil(Condition condition)
    {
        // Measured on the real clock, since the loop itself moves the simulated one.
        const auto giveUp = std::chrono::steady_clock::now() + 20s;
        while (!condition())
        {
            // Ends this function but not the test, which goes on with its next check.
            ASSERT_LT(std::chrono::steady_clock::now(), giveUp);
            clock.advance(100ms);
            std::this_thread::yield();
        }
    }
};

TEST_F(SyncMonitorThread, asksOnceASecondAndReportsALossOnce)
{
    tMonitoring rig(*this);
    rig.send({2});
    runUntil([&] { return queries() >= 3; });
    // There are at most as many questions as full seconds have passed, so the first one also waits
    // for its second.
    EXPECT_LE(queries() * 1s, clock.elapsed());
    EXPECT_EQ(losses(), 0u);
    {
        // The thread may be reading the domain at this moment. The scope gives the lock back
        // before the wait, during which the thread needs to go on.
        const auto guard = lock();
        domains().begin()->second.endCoherence();
    }
    runUntil([&] { return losses() != 0; });
    // The loss was reported from the thread of the monitor and not from within a call of the test.
    EXPECT_NE(log().back().thread, std::this_thread::get_id());
    const size_t asked = queries();
    // An hour would bring many more questions if the thread went on after its report.
    clock.advance(1h);
    rig.send({3});
    EXPECT_EQ(queries(), asked);
    EXPECT_EQ(losses(), 1u);
    EXPECT_EQ(rig.finish(), 0);
}

// The clock stands, so a thread that slept its second out would never end.
TEST_F(SyncMonitorThread, endsAtOnceWhenItIsStoppedRestartedOrAbandoned)
{
    tMonitoring rig(*this);
    // Stops without a start, starts and stops, stops once more, then starts twice. The last thread
    // is still running when finish ends the task.
    rig.send({3, 2, 3, 3, 2, 2});
    rig.ask(1);
    EXPECT_EQ(rig.takeCode(), -50256);
    EXPECT_EQ(rig.finish(), 0);
    EXPECT_EQ(queries() + losses(), 0u);
}

TEST_F(SyncMonitorThread, reportsADomainThatNeverWasCoherentWithoutAsking)
{
    tMonitoring rig(*this, false);
    // The report still counts as a loss in the log, and its refusal has to reach the status that
    // finish returns.
    answer("engine", 1300, {}, scriptedRefusal);
    rig.send({2, 3});
    EXPECT_EQ(rig.finish(), scriptedRefusal);
    EXPECT_EQ(losses(), 1u);
    EXPECT_EQ(queries(), 0u);
}

TEST_F(SyncMonitorThread, tellsOfAFailedServiceAtItsStopAndDoesNotTakeItForALoss)
{
    tMonitoring rig(*this);
    refuse(tRequest::service, 1, scriptedRefusal);
    rig.send({2});
    // A refused request is logged too, so this ends once the thread has met the failure.
    runUntil([&] { return queries() != 0; });
    rig.send({3});
    // The thread's failure comes out under a code of its own instead of the one that the service
    // gave.
    EXPECT_EQ(rig.finish(), -209836);
    EXPECT_EQ(losses(), 0u);
}

TEST_F(SyncMonitorThread, reportsEveryFailureAndLeavesNothing)
{
    // Never asked for, since the clock stands; it would count as left behind.
    domains().clear();
    expectEveryFailureReported(*this, {tRequest::primitiveOperation, tRequest::runtimeStep}, [&] {
        tMonitoring rig(*this);
        rig.send({2, 3});
        return rig.finish();
    });
}

// Code 1102 asks for a time worked out from the engine's counters, and 1103 for the one kept in
// the record. Both answers have 16 bytes, with the fraction of a second first and the seconds
// since 1904 after it.
struct TimestampCorrelation : tSupervisorTest
{
    static constexpr int64_t from1904To1970 = 2082844800;
    // Half a second, as the fraction counts in units of 2 to the power of -64 seconds.
    static constexpr uint64_t half = uint64_t{1} << 63;

    struct tCorrelating : tRig<tTimestampCorrelationSettings>
    {
        tCorrelating(uint32_t multiplier, uint32_t divisor, uint32_t timescale)
            : tRig(tTimestampCorrelationSettings::supervisorName)
        {
            record.driverID = engine.getSettingsID();
            record.firstTimescale = u"chassis";
            record.secondTimescale = u"host";
            // Chooses how 1102 is answered: in these tests 16127 scales the ticks, and 16126 asks
            // for the time of the host.
            record.timescale = timescale;
            record.tickMultiplier = multiplier;
            record.tickDivisor = divisor;
            // The four halves are 1 to 4, so that a swapped half would show. In memory the low
            // half comes first, and the answer to 1103 reads 4, 3, 2, 1.
            record.timeSeconds = (uint64_t{1} << 32) + 2;
            record.timeFraction = (uint64_t{3} << 32) + 4;
            reserve();
        }
    };
};

using TimeCoordinators = tSupervisorTest;

TEST_F(TimeCoordinators, sendTicksAtTheCommitAndAtEveryStartButAPromptFirstOne)
{
    answer("engine", 1400, {});
    auto& timescale = states.get<tSyncService>().timescales["domain"];
    // Sets the offset so that the timescale reads the given time at this moment of the simulated
    // clock.
    const auto setTime = [&](std::chrono::nanoseconds time) {
        timescale.offset = time - nSimulation::tSimulatedClock::firstTimeSince1970 -
                           std::chrono::floor<std::chrono::nanoseconds>(nSimulation::now());
    };
    tRig<tUserModeTimeTriggerCoordinatorSettings> rig("nKVMRX100::tUserModeTimeTriggerCoordinatorSupervisor");
    rig.record.driverID = rig.engine.getSettingsID();
    rig.record.timescale = tCaseInsensitiveWString(u"domain");
    // The lead: ticks are worked out for two seconds after the moment of sending.
    rig.record.seconds = 2;
    // The third numerator has no denominator, and the expected blocks leave it out.
    rig.record.tickNumerators = {10, 20, 30};
    rig.record.tickDenominators = {1, 1};
    rig.supervised.commit(tUpdateMode::plain, rig.status);

    tSettingsManager<tUserModeTimeSyncPulseCoordinatorSettings> pulse;
    pulse.initialize(rig.task, nKVRTL100::tEnvironmentID::userMode(),
                     "nKVMRX100::tUserModeTimeSyncPulseCoordinatorSupervisor", rig.status);
    pulse.settings.driverID = rig.engine.getSettingsID();
    // Needs the ID of the trigger coordinator, which is why that one is set up first.
    pulse.settings.triggerCoordinatorID = rig.supervised.getSettingsID();
    // The pulse lies this much before the trigger: 100 ticks of 10 ns, or 50 of 20 ns.
    pulse.settings.nanoseconds = 1000;
    pulse.commit(tUpdateMode::plain, rig.status);
    rig.reserve();

    // Sends the code to both coordinators, the one for the trigger first, so its block comes
    // before that of the pulse.
    const auto sentAt = [&](uint32_t code) {
        clearLog();
        rig.send({code});
        rig.task.perform(std::array{nKVRTL100::tControlOperation{pulse.getSettingsID(), code}}, rig.status);
        std::vector<tBytes> blocks;
        for (const auto& entry : log(tRequest::primitiveOperation))
            if (entry.code == 1400) blocks.push_back(entry.in);
        return blocks;
    };
    const auto ticks = [](uint64_t of10ns, uint64_t of20ns) { return bytesOf(2u, 10u, 1u, of10ns, 20u, 1u, of20ns); };
    setTime(100s + 501ns);
    // Ticks are rounded up. The trigger is due at 102.000000501 s, which is 10'200'000'050.1 ticks
    // of 10 ns and 5'100'000'025.05 of 20 ns. The pulse is due 1000 ns before that.
    EXPECT_EQ(sentAt(1), (std::vector{ticks(10'200'000'051, 5'100'000'026), ticks(10'199'999'951, 5'099'999'976)}));
    setTime(101s);
    // The ticks sent at the commit still lie ahead, as a second has passed of the two, so this
    // start sends nothing.
    EXPECT_TRUE(sentAt(4100).empty());
    // A second start, a first one that comes late, and one before which the clock was put back.
    for (const uint64_t second : {101, 200, 150})
    {
        setTime(std::chrono::seconds(second));
        const uint64_t of10ns = (second + 2) * 100'000'000, of20ns = of10ns / 2;
        EXPECT_EQ(sentAt(4100), (std::vector{ticks(of10ns, of20ns), ticks(of10ns - 100, of20ns - 50)})) << second;
        // A new commit makes the start of the next round a first one again. The round at 200 s
        // then comes 99 s after its commit, and the one at 150 s comes 50 s before it.
        EXPECT_EQ(sentAt(1).size(), 2u);
    }
    rig.ask(4101);
    EXPECT_EQ(rig.takeCode(), -50256);
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(TimestampCorrelation, scalesTicksToTheTimeOfTheDomain)
{
    const struct
    {
        uint32_t multiplier, divisor;
        int64_t ticks, seconds;
        uint64_t fraction;
        int32_t code = 0;
    } cases[] = {{1, 1, 0, 0, 0},
                 {25, 2, 120'000'000, 1, half},
                 // The product takes more than 64 bits.
                 {25, 2, 1'700'000'000 * int64_t{80'000'000} * 4, 6'800'000'000, 0},
                 {25, 2, INT64_MAX, 0, 0, -50175},
                 {1, 0, 5, 0, 0, -50004}};
    for (const auto& [multiplier, divisor, ticks, seconds, fraction, code] : cases)
    {
        tCorrelating rig(multiplier, divisor, 16127);
        // The 77 is the second counter, which must have no effect on this timescale.
        answer("engine", 1101, bytesOf(ticks, int64_t{77}));
        clearLog();
        // With 25 / 2 a tick lasts 12.5 ns, so 120'000'000 ticks make 1.5 s: one second and a
        // fraction of half. The largest count gives more nanoseconds than fit and is refused, and
        // the answer then stays zero.
        EXPECT_EQ(rig.ask(1102, 16), code ? tBytes(16) : bytesOf(fraction, from1904To1970 + seconds));
        // A divisor of 0 is refused before the engine is asked.
        EXPECT_EQ(std::ranges::count(codes(tRequest::primitiveOperation), 1101u), divisor ? 1 : 0);
        EXPECT_EQ(rig.takeCode(), code);
        // The time in the record can be had even after a failed conversion.
        EXPECT_EQ(rig.ask(1103, 16), bytesOf(4u, 3u, 2u, 1u));
        EXPECT_EQ(rig.finish(), 0);
    }
}

TEST_F(TimestampCorrelation, givesTheHostsTimeOrWithAWarningTheSecondCounter)
{
    // A nanosecond before a full second, which a double can't tell from it.
    constexpr int64_t second = 1704067300;
    answer("engine", 1101, bytesOf(second * 1'000'000'000 - 1, int64_t{2'500'000'000}));
    tCorrelating rig(1, 1, 16126);
    // There is no correlator yet, so the answer comes from the second counter: 2'500'000'000 ns
    // are 2.5 s.
    EXPECT_EQ(rig.ask(1102, 16), bytesOf(half, from1904To1970 + 2));
    EXPECT_EQ(rig.takeCode(), 209804);

    tSyncService& service = states.get<tSyncService>();
    service.timescales["chassis"] = {};
    // The offset makes up for the missing nanosecond and adds 1.5 s, so the result is exactly half
    // a second past the next second. The host's own epoch must not show in it, as the answer
    // counts from 1904.
    service.timescales["host"] = {.epochOffset = 11644473600s, .offset = 1'500'000'001ns};
    service.correlators.insert({"chassis", "host"});
    EXPECT_EQ(rig.ask(1102, 16), bytesOf(half, from1904To1970 + second + 1));
    EXPECT_EQ(rig.takeCode(), 0);
    service.correlators.clear();

    // Without blocks there is nowhere to put an answer.
    rig.task.queryControlOperation({rig.supervised.getSettingsID(), 1102}, nullptr, nullptr, rig.status);
    EXPECT_EQ(rig.takeCode(), -50004);
    rig.ask(1);
    EXPECT_EQ(rig.takeCode(), -50256);
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(TimestampCorrelation, reportsEveryFailureAndLeavesNothing)
{
    expectEveryFailureReported(*this, {tRequest::primitiveOperation, tRequest::runtimeStep}, [&] {
        answer("engine", 1101, bytesOf(int64_t{1}, int64_t{2}));
        tCorrelating rig(1, 1, 16127);
        rig.ask(1102, 16);
        return rig.finish();
    });
}

TEST_F(TimestampCorrelation, answersNothingBeforeItIsBound)
{
    tStatus2 status;
    const auto supervisor = nKVOBX100::newInstanceOf<nKVRTL100::iPrimitiveSupervisor>(
        tTimestampCorrelationSettings::supervisorName, status);
    const tTimestampCorrelationSettings record;
    // Initialized directly and not through a task, so it is never bound to its driver.
    supervisor->initialize(&record, nullptr, status);
    tFixedSizeControlParameterBlock block(16, status);
    supervisor->control(1103, &block, &block, status);
    EXPECT_EQ(status.code(), -50004);
    // The same code also stands for missing blocks and a divisor of 0, so the line kept in the
    // status is compared too.
    EXPECT_EQ(status.line(), 173u);
}

// The far end of the kernel objects: its clock ticks unless the timeout is 0, and each byte of a scan is 7.
struct tFarEnd final : nSimulation::iSinglePointTransfer, nKVSCL100::iInputStream
{
    static constexpr char waitName[] = "nKVMRX100::tWFNSCSupervisor//1";
    static constexpr char streamName[] = "nKVMRX100::tInputSupervisor//2";

    tFarEnd()
    {
        // One object is published under both names, and so answers for the wait as well as for the
        // stream.
        for (const char* name : {waitName, streamName}) nSimulation::publishSinglePointTransfer(name, *this);
    }
    // Withdrawn before the object is gone, so that no name leads to it afterwards.
    ~tFarEnd() override { nSimulation::withdrawSinglePointTransfer(*this); }

    // emplace_back returns the element just added, so this records the timeout and tests it in one
    // go.
    bool waitForSampleClock(uint32_t timeoutMs) override { return timeouts.emplace_back(timeoutMs) != 0; }
    iInputStream* inputStream() override { return this; }
    uint32_t getAvailableScans(tStatus2&) override { return 9; }
    uint32_t read(uint32_t scans, uint32_t, std::span<uint8_t> buffer, nKVSCL100::iReadCompletion* times,
                  tStatus2& status) override
    {
        std::ranges::fill(buffer, 7);
        if (times) times->setFirstScanTime({1, 2}, status);
        if (times) times->setLastScanTime({3, 4}, status);
        return scans;
    }

    std::vector<uint32_t> timeouts;
};

// The supervisors under test run in user mode and pass waits and transfers on as service requests.
// The records name the kernel objects; tFarEnd plays those for waiting and input, while the output
// test scripts its answers.
struct SinglePointUser : tSupervisorTest
{
    struct tTransferring : tRig<tHWTSPUserControllerSettings>
    {
        explicit tTransferring(bool isInput)
            : tRig(isInput ? tHWTSPUserControllerSettings::inputSupervisorName
                           : tHWTSPUserControllerSettings::outputSupervisorName)
        {
            record.isInput = isInput;
            record.waitObjectName = tFarEnd::waitName;
            record.inputStreamName = tFarEnd::streamName;
            record.outputStreamName = "nKVMRX100::tOutputSupervisor//3";
            reserve();
        }

        iWaitForNextSampleClockSupervisor* waiter()
        {
            iWaitForNextSampleClockSupervisor* address = nullptr;
            // The answer is the address of an interface, copied because plain bytes needn't be
            // aligned for a pointer. If the question failed, the zeros give a null pointer.
            std::memcpy(&address, ask(402, 8).data(), 8);
            return address;
        }
    };

    tBytes lastRequest() const { return log(tRequest::service).back().in; }

    tFarEnd farEnd;
};

TEST_F(SinglePointUser, waitsInTheKernelComponentWhileItIsBound)
{
    tTransferring rig(true);
    rig.send({1});
    iWaitForNextSampleClockSupervisor* waiter = rig.waiter();
    ASSERT_TRUE(waiter);
    // Four different bytes, so that a wrong order or a lost half would show.
    waiter->waitWithTimeout(0x01020304, rig.status);
    // Has no timeout of its own and repeats the one given last.
    waiter->waitForNextSampleClock(rig.status);
    EXPECT_EQ(rig.takeCode(), 0);
    EXPECT_EQ(farEnd.timeouts, (std::vector<uint32_t>{0x01020304, 0x01020304}));
    // The far end sees no tick with a timeout of 0, and that has to come back as an error.
    waiter->waitWithTimeout(0, rig.status);
    EXPECT_LT(rig.takeCode(), 0);

    // Four bytes are too few for the address.
    rig.ask(402, 4);
    EXPECT_EQ(rig.takeCode(), -50150);
    rig.ask(2);
    EXPECT_EQ(rig.takeCode(), -50256);

    rig.supervisorAs<nKVRTL100::iPrimitiveSupervisor>()->unbind(rig.status);
    EXPECT_EQ(rig.supervisorAs<nKVSCL100::iInputStreamPrimitiveSupervisor>()->getInputStream(rig.status), nullptr);
    // The interface obtained before the unbind can still be called, but it refuses.
    waiter->waitForNextSampleClock(rig.status);
    EXPECT_EQ(rig.takeCode(), -88702);
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(SinglePointUser, readsThroughBlocksOfAFixedLayout)
{
    struct : nKVSCL100::iReadCompletion
    {
        void setFirstScanTime(const tSSTimeAbsolute& time, tStatus2&) override { times.push_back(time); }
        void setLastScanTime(const tSSTimeAbsolute& time, tStatus2&) override { times.push_back(time); }
        std::vector<tSSTimeAbsolute> times;
    } completion;
    tTransferring rig(true);
    auto* stream = rig.supervisorAs<nKVSCL100::iInputStreamPrimitiveSupervisor>()->getInputStream(rig.status);
    tBytes buffer(4);
    const uint64_t address = reinterpret_cast<uintptr_t>(buffer.data());

    // A warning handed in travels with the request, where it shows as the 50650 in the block.
    report(rig.status, 50650);
    EXPECT_EQ(stream->read(1, 2, buffer, &completion, rig.status), 1u);
    EXPECT_EQ(lastRequest(), bytesOf(1u, 2u, address, uint64_t{4}, 1u, 0u, 50650, 0u));
    // The far end filled the caller's buffer through the address in the block.
    EXPECT_EQ(buffer, tBytes(4, 7));
    EXPECT_EQ(completion.times, (std::vector<tSSTimeAbsolute>{{1, 2}, {3, 4}}));
    rig.takeCode();
    EXPECT_EQ(stream->getAvailableScans(rig.status), 9u);
    castTo<nKVSCL100::iCrossEnvCopyBuffer>(stream)->setCopyBufferSize(7, rig.status);
    // Uses the same block as a read, with the fields that don't concern it at zero. The warning
    // was taken out above, so the status in it is 0 as well.
    EXPECT_EQ(lastRequest(), bytesOf(0u, 0u, uint64_t{0}, uint64_t{0}, 0u, 7u, 0u, 0u));
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(SinglePointUser, writesThroughBlocksOfAnotherLayout)
{
    tTransferring rig(false);
    auto* stream = rig.supervisorAs<nKVSCL100::iOutputStreamPrimitiveSupervisor>()->getOutputStream(rig.status);
    // The tens tell the word of the answer and the units the code of the request. The 20 below is
    // thus the second word of code 0, and 31 the third word of code 1.
    for (const uint32_t code : {0, 1, 2}) answer("kvmrxk", code, bytesOf(10u + code, 20u + code, 30u + code, 40u));
    const tBytes buffer(4);
    const uint64_t address = reinterpret_cast<uintptr_t>(buffer.data());

    EXPECT_EQ(stream->write(1, 2, buffer, rig.status), 20u);
    // The address comes eight bytes later than in the block of a read, and the copy buffer size
    // below is the third word.
    EXPECT_EQ(lastRequest(), bytesOf(1u, 2u, uint64_t{0}, address, uint64_t{4}, 0u, 0u));
    EXPECT_EQ(stream->getRoomInScans(rig.status), 31u);
    castTo<nKVSCL100::iCrossEnvCopyBuffer>(stream)->setCopyBufferSize(7, rig.status);
    EXPECT_EQ(lastRequest(), bytesOf(0u, 0u, 7u, 0u, uint64_t{0}, uint64_t{0}, 0u, 0u));
    EXPECT_EQ(log().back().code, 2u);
    EXPECT_EQ(rig.finish(), 0);
}

TEST_F(SinglePointUser, reportsEveryFailureAndLeavesNothing)
{
    const auto flow = [&] {
        tTransferring rig(true);
        rig.send({1});
        // Null if the task failed earlier, and then there is nothing to wait on.
        if (auto* waiter = rig.waiter()) waiter->waitForNextSampleClock(rig.status);
        // Done with a separate status instead of finish(), so that the unreserve isn't handed an
        // error from the steps before it.
        withOwnStatus(rig.status, [&](tStatus2& own) { rig.task.unreserve(own); });
        return rig.takeCode();
    };
    expectEveryFailureReported(*this, {tRequest::service, tRequest::runtimeStep}, flow);
}

}
