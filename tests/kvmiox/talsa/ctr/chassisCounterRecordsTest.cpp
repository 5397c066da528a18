// What a task on counter modules tells the driver of its chassis, and in which order.
#include "fixtures/chassisKinds.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvobxu/byteStreams.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "sim/tSyncService.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;

namespace
{

constexpr char counters[] = "kMOD-Q197";
constexpr char timeAware[] = "kMOD-Q140";
const tSettings withStatus{{counterStatusReporting, values::counterStatusReporting::on}};

// Checks by verify() alone which engine a task gets and what its records say of the transfer, for
// three kinds of chassis.
TEST(ChassisCounterRecords, claimTheEngineAndTheTransferOfTheirChassis)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
        // The requested number counts the set bits of the mask: with 6, which has bits 1 and 2,
        // request 0 gives engine 1 and request 1 gives engine 2; with 255, request 7 gives 7.
        // Without a sample clock no engine is taken, shown as -1.
        int32_t engine;
        uint32_t engineMask;
        int32_t transferKind;
        size_t routableResources, connections;
    } cases[] = {
        {usb, {}, -1, 6, 0, 0, 0},
        {usb, {{sampleClockRate, 100}, {requestedTimingEngine, 1}}, 2, 6, 5, 0, 0},
        {timeAware, {{sampleClockRate, 100}, {requestedTimingEngine, 0}}, 1, 6, 5, 0, 1},
        {controller, {{sampleClockRate, 100}, {requestedTimingEngine, 7}}, 7, 255, 3, 1, 0},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, counters};
        tTestTask task(u"mod1/ctr0");
        const auto record = theRecord<tTalsaCISubsystemSettings>(setAll(task, c.settings).verify());
        // The index appears twice in the record, and both must agree.
        EXPECT_EQ(std::pair(record.data.subsystem.getIndex(), record.data.inputSubsystem.getIndex()),
                  std::pair(c.engine, c.engine));
        EXPECT_EQ(record.data.engineMask, c.engineMask);
        EXPECT_EQ(record.subsystem.mode.transferKind, c.transferKind);
        // No row sets a start trigger, so the clocked ones expect 1, while the row without a
        // sample clock has transfer kind 0 and expects 0.
        EXPECT_EQ(record.subsystem.mode.startsWithoutTrigger, c.transferKind != 0);
        EXPECT_EQ(task.records<tInputRoutableResourceSettings>().size(), c.routableResources);
        EXPECT_EQ(task.records<nKVCNR100::tConnectionReestablishingSettings>().size(), c.connections);
    }
}

TEST(ChassisCounterRecords, haveTheCountsAndDelaysOfTheEngine)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0:1");
    // The 500 samples include those before the reference trigger, so 100 of them leave 400 to come
    // after it.
    setAll(task.clock(0.001, 500), {{referenceTriggerType, triggerType::digitalEdge},
                                    {pretriggerSamples, 100},
                                    {startTriggerType, triggerType::digitalEdge},
                                    {startDelayUnits, values::digitalWidthUnits::seconds},
                                    {startDelay, 0.25},
                                    {channelConversionRate, 40e3}});
    const auto record = theRecord<tTalsaCISubsystemSettings>(task.verify()).subsystem;
    const tTimingEngineRecord& engine = record.timing.engine;
    // The opposite of the clocked rows above, because this task has a digital start trigger.
    EXPECT_EQ(record.mode.startsWithoutTrigger, 0u);
    EXPECT_EQ(std::tuple(engine.acquisitionMode, engine.pretriggerCount, engine.postTriggerCount),
              std::tuple(2, 100u, 400u));
    // 0.25 s times 100,000 ticks per second.
    EXPECT_EQ(engine.sampleClockDelayTicks, 25'000u) << "of the 100 kHz timebase";
    // 40 kHz is one conversion in 25 us; a divisor of 2000 for it means a clock of 80 MHz.
    EXPECT_EQ(std::pair(engine.convertDivisor, engine.channelPeriodMicroseconds), std::pair(2000u, 25u));
    EXPECT_EQ(task.get<int32_t>(overwriteMode), values::overwriteMode::overwrite);
}

// Words are counted for each segment apart, as the two streams are merged by these divisors, and
// the bytes per scan must match their sum.
TEST(ChassisCounterRecords, countAStatusWithTheBytesOfItsSegment)
{
    tTestBench bench{twoSegments, counters, "", "", "", "", "", "", counters};
    tTestTask task(u"mod1/ctr0, mod2/ctr0:1", {.usage = values::usageTypeCI::period});
    const auto wordsBySegment = [&](int32_t reporting) {
        // Set on one channel of the second module only, so the first segment must stay as it was.
        task.clock(100).set(onChannels(u"mod2/ctr1"), counterStatusReporting, reporting);
        const auto merger = theRecord<tStreamFpgaSettings>(task.verify());
        // Four bytes per word: 4 * (2 + 4) = 24 without the status and 4 * (2 + 6) = 32 with it.
        EXPECT_EQ(theRecord<tTalsaCISubsystemSettings>(task.verify()).subsystem.control.bytesPerScan,
                  4 * (merger.firstStreamDivisor + merger.secondStreamDivisor));
        return std::pair(merger.firstStreamDivisor, merger.secondStreamDivisor);
    };
    // A period takes two words per counter: one counter in the first segment, two in the second.
    EXPECT_EQ(wordsBySegment(values::counterStatusReporting::off), std::pair(2u, 4u));
    EXPECT_EQ(wordsBySegment(values::counterStatusReporting::on), std::pair(2u, 6u));
}

// Segments count from 0 in the records but from 1 in terminal names, so segment 1 here and
// Segment2 below are the same.
TEST(ChassisCounterRecords, useTheEngineAndFiltersOfTheSecondSegmentForModulesThere)
{
    tTestBench bench{twoSegments, "", "", "", "", "", "", "", "", counters};
    tTestTask task(u"mod1/ctr0");
    setAll(task.clock(100), {{sampleClockSource, u"PFI0"},
                             {sampleClockFilterEnable, 1},
                             {sampleClockFilterMinimumPulseWidth, 1e-6},
                             {armStartTriggerType, triggerType::digitalEdge},
                             {armStartTriggerDigitalSource, u"PFI1"},
                             {armStartTriggerFilterEnable, 1}});
    const auto record = theRecord<tTalsaCISubsystemSettings>(task.verify()).subsystem;
    EXPECT_EQ(std::tuple(record.mode.segment, record.control.segment, record.timing.engine.segment),
              std::tuple(1u, 1, 1));
    EXPECT_EQ(std::pair(record.control.bothSegments, record.timing.engine.bothSegments), std::pair(0u, 0u));
    const auto filters = theRecord<nKVTMX5X100::tFilterLineSettings>(task.verify());
    // Two lines, for the filters of the sample clock and of the arm start trigger, both in the
    // segment of the module.
    EXPECT_EQ(std::pair(filters.segment, filters.lines.size()), std::pair(1u, size_t{2}));
    EXPECT_EQ(theRecord<tKMODDeferredFilterRouteSettings>(task.verify()).terminalNames.size(), 1u)
        << "only that of the clock";
    EXPECT_EQ(task.get<std::string>(armStartTriggerTerminal), "/rack1/Segment2/Slot2/Oversample");

    // Routes are made by the commit; up to here the task was only verified.
    task.commit();
    EXPECT_TRUE(isConnected("/rack1/Segment2/Slot2/Timer -> /rack1/Segment2/Slot2/Oversample"));
    EXPECT_EQ(task.get<std::string>(sampleClockTerminal), "/rack1/Segment2/te0/SampleClock");
}

TEST(ChassisCounterRecords, exportTheClockButNotToWhereItComesFrom)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0");
    task.clock(100).set(sampleClockSource, u"PFI0");
    // The source was given as PFI0 and comes back here as /rack1/PFI0. The two must be recognised
    // as one terminal, or the clock would be driven onto its own input.
    task.set(sampleClockExportTerminals, tVector<tCaseInsensitiveWString>{u"/rack1/PFI0", u"PFI1"}).commit();
    EXPECT_TRUE(isConnected("/rack1/PFI0 -> /rack1/te0/SampleClock"));
    EXPECT_TRUE(isConnected("/rack1/te0/SampleClock -> /rack1/PFI1"));
    EXPECT_TRUE(isNotConnected("/rack1/te0/SampleClock -> /rack1/PFI0"));
}

// A trigger at a time must not fire before what it starts is ready, and a controller's stream needs a running engine.
TEST(ChassisCounterRecords, areStartedAndStoppedInTheOrderOfTheirChassis)
{
    // One hour after the simulated clock begins, so the time is still ahead when the task starts.
    // The test does not wait for it, as it checks the commands alone.
    const auto at = [](uint32_t typeID, uint32_t timeID) {
        return tSettings{{typeID, triggerType::time},
                         {timeID, toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + std::chrono::hours(1))}};
    };
    // For an arm start, "time 2" comes before "stamp 4100" and "ci 4100"; for a start trigger it
    // comes after both, right before "ci 2". The two timeAware rows differ in nothing else.
    const tSettings armed = at(armStartTriggerType, armStartTriggerTime);
    const tSettings started = at(startTriggerType, startTriggerTime);
    // "time 3" is what the runtime still owes at its end.
    const std::tuple<const char*, tSettings, std::string> cases[] = {
        {usb, {}, "ci 1, stream 1, stream 2, ci 4100, ci 2, ci 3, ci 4101, stream 3, stream 4, ci 4, "},
        {timeAware, armed,
         "time 1, stamp 1, ci 1, stream 1, stream 2, time 4100, time 2, stamp 4100, ci 4100, ci 2, "
         "ci 3, ci 4101, stamp 4101, time 4101, stream 3, stream 4, ci 4, stamp 4, time 4, time 3, "},
        {timeAware, started,
         "time 1, stamp 1, ci 1, stream 1, stream 2, time 4100, stamp 4100, ci 4100, time 2, ci 2, "
         "ci 3, ci 4101, stamp 4101, time 4101, stream 3, stream 4, ci 4, stamp 4, time 4, time 3, "},
        {controller, started,
         "time 1, stamp 1, ci 1, stream 1, time 4100, stamp 4100, ci 4100, time 2, stream 2, "
         "stream 3, ci 4101, stamp 4101, time 4101, stream 4, ci 4, stamp 4, time 4, time 3, "}};
    // The controller also moves its stream: "stream 2" comes last of the start, after "time 2",
    // and "stream 3" comes before "ci 4101" rather than after "time 4101".
    for (const auto& [chassis, settings, expected] : cases)
    {
        tTestBench bench{chassis, counters};
        tTestTask task(u"mod1/ctr0");
        // Start and unreserve follow at once, so the log holds the whole life of the task from
        // setup to release.
        setAll(task.clock(100, 10), settings).start().unreserve();
        const std::string sent = commandsTo(
            bench,
            {{"CISubsystem", "ci"}, {"DMAInputStream", "stream"}, {"TimeTrigger", "time"}, {"Timestamp", "stamp"}});
        EXPECT_EQ(sent, expected) << chassis;
    }
}

TEST(ChassisCounterRecords, haveTheSynchronisationWatchedWhileACounterWantsIt)
{
    using namespace values::syncUnlockBehavior;
    tTestBench bench{timeAware, counters};
    tTestTask task(u"mod1/ctr0:1", {.usage = values::usageTypeCI::period});
    // Only ctr0 ignores a loss of synchronisation; ctr1 keeps its default, and one such counter is
    // enough for the monitor to be there.
    setAll(task.clock(100), withStatus).set(onChannels(u"mod1/ctr0"), attributes::syncUnlockBehavior, ignore);
    task.verify();
    // The monitor must name the very primitive that reads the counters, since it reports to that
    // one.
    EXPECT_EQ(theRecord<tKMODChassisSyncMonitorSettings>(task).driverID,
              theRecord<tTalsaCISubsystemSettings>(task).getRuntimePrimitiveID(task.status));

    // Ends the coherence behind the back of the verified task, which must then report it.
    for (auto& [name, domain] : bench.states.get<tSyncService>().domains) domain.endCoherence();
    EXPECT_EQ(task.get<uint32_t>(inputSyncUnlocked), 1u);
    // Both channels are listed, even ctr0, which was told to ignore the loss.
    EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(inputSyncUnlockedChannels),
              (tVector<tCaseInsensitiveWString>{u"mod1/ctr0", u"mod1/ctr1"}));

    // The line is compared along with the code, so a refusal with the same code from another place
    // does not pass. If the refusing code moves, the numbers here must follow.
    const auto refusal = [&] {
        const tStatus2 status = task.verify().takeStatus();
        return std::pair(status.code(), status.line());
    };
    task.set(timeSyncExcluded, 1).set(sampleClockTimestampEnable, 0);
    EXPECT_EQ(refusal(), std::pair(statuses::notSupported, 1084u));
    // Without a sample clock the refused combination is accepted again, and no monitor is made.
    task.set(sampleTimingType, values::sampleTimingType::onDemand).verify();
    EXPECT_TRUE(task.records<tKMODChassisSyncMonitorSettings>().empty());
    // Asking for the monitor outright in that state is a conflict, not something to drop silently.
    task.set(attributes::syncUnlockBehavior, monitor);
    EXPECT_EQ(refusal(), std::pair(statuses::conflictingSettings, 815u));
}

// The question comes before the task is clocked and is answered with 1, not in step. The record
// made afterwards must still start out as coherent, so the early answer may not linger.
TEST(ChassisCounterRecords, areNotChangedByTheQuestionWhetherTheChassisIsInStep)
{
    tTestBench bench{timeAware, counters};
    // Once for a counter of a module and once for one of the chassis itself.
    for (const char16_t* channel : {u"mod1/ctr0", u"rack1/_ctr0"})
    {
        tTestTask task(channel, {.usage = values::usageTypeCI::countEdges});
        EXPECT_EQ(task.peek<uint32_t>(onDevice(), inputSyncUnlocked), 1u);
        task.clock(100).set(sampleClockSource, u"PFI3").verify();
        EXPECT_EQ(theRecord<tKMODChassisSyncMonitorSettings>(task).isInitiallyCoherent, 1u);
    }
}

// Both the module and the chassis have a part in a channel's attributes. If a setting were stored
// by both, one word would add 28 bytes instead of 14.
TEST(ChassisCounterRecords, aChannelStoresWhatItsUserSetOnModuleAndChassisOnce)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0");
    const auto storedBytes = [&] {
        tVector<uint8_t> bytes;
        nKVOBX100::tByteWriter out(bytes);
        task.task.channels()[0]->expert->exportChannelAttributes(out, task.status);
        return bytes.size();
    };
    constexpr size_t ofOneWord = 4 + 2 + 4 + 4; // ID, kind, state, value
    // Measured first, because the export need not be empty before the user sets anything; only the
    // growth is compared.
    const size_t before = storedBytes();
    task.set(initialCount, 5);
    EXPECT_EQ(storedBytes(), before + ofOneWord);
    task.set(ciTransferMechanism, values::dataTransferActiveTransferMode::programmedIO);
    EXPECT_EQ(storedBytes(), before + 2 * ofOneWord);
}

}
