// What a task on counter modules tells the driver of its chassis, and in which order.
#include "fixtures/triggeredTasks.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/syncRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvobxu/byteStreams.h"
#include "kvtmx5ru/tFilterLineManager.h"
#include "sim/routing.h"
#include "sim/tSyncService.h"

using namespace attributes;
using namespace nKVMRX100;
using namespace nSimulation;
namespace triggerType = values::triggerType;

namespace
{

constexpr char counters[] = "kMOD-Q197";
constexpr char usb[] = "kMOD-Q123", twoSegments[] = "kMOD-Q135", network[] = "kMOD-Q140", controller[] = "kFPX-Q108";
const tSettings withStatus{{counterStatusReporting, values::counterStatusReporting::on}};

template <class Record> Record recordOf(tTestTask& task)
{
    const auto records = task.verify().records<Record>();
    EXPECT_EQ(records.size(), 1u);
    return records.empty() ? Record() : *records.front();
}

bool isConnected(const std::string& connection)
{
    return std::ranges::count(connections(), connection) == 1;
}

TEST(ChassisCounterRecords, claimTheEngineAndTheTransferOfTheirChassis)
{
    const struct
    {
        const char* chassis;
        tSettings settings;
        int32_t engine;
        uint32_t engineMask;
        int32_t transferKind;
        size_t routableResources, connections;
    } cases[] = {
        {usb, {}, -1, 6, 0, 0, 0},
        {usb, {{sampleClockRate, 100}, {requestedTimingEngine, 1}}, 2, 6, 5, 0, 0},
        {network, {{sampleClockRate, 100}, {requestedTimingEngine, 0}}, 1, 6, 5, 0, 1},
        {controller, {{sampleClockRate, 100}, {requestedTimingEngine, 7}}, 7, 255, 3, 1, 0},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, counters};
        tTestTask task(u"mod1/ctr0");
        const auto record = recordOf<tTalsaCISubsystemSettings>(setAll(task, c.settings));
        EXPECT_EQ(std::pair(record.data.subsystem.getIndex(), record.data.inputSubsystem.getIndex()),
                  std::pair(c.engine, c.engine));
        EXPECT_EQ(record.data.engineMask, c.engineMask);
        EXPECT_EQ(record.subsystem.mode.transferKind, c.transferKind);
        EXPECT_EQ(record.subsystem.mode.startsWithoutTrigger, c.transferKind != 0);
        EXPECT_EQ(task.records<tInputRoutableResourceSettings>().size(), c.routableResources);
        EXPECT_EQ(task.records<nKVCNR100::tConnectionReestablishingSettings>().size(), c.connections);
    }
}

TEST(ChassisCounterRecords, haveTheCountsAndDelaysOfTheEngine)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0:1");
    setAll(task.clock(0.001, 500), {{referenceTriggerType, triggerType::digitalEdge},
                                    {pretriggerSamples, 100},
                                    {startTriggerType, triggerType::digitalEdge},
                                    {startDelayUnits, values::digitalWidthUnits::seconds},
                                    {startDelay, 0.25},
                                    {channelConversionRate, 40e3}});
    const auto record = recordOf<tTalsaCISubsystemSettings>(task).subsystem;
    const tTimingEngineRecord& engine = record.timing.engine;
    EXPECT_EQ(record.mode.startsWithoutTrigger, 0u);
    EXPECT_EQ(std::tuple(engine.acquisitionMode, engine.pretriggerCount, engine.postTriggerCount),
              std::tuple(2, 100u, 400u));
    EXPECT_EQ(engine.sampleClockDelayTicks, 25'000u) << "of the 100 kHz timebase";
    EXPECT_EQ(std::pair(engine.convertDivisor, engine.channelPeriodMicroseconds), std::pair(2000u, 25u));
    EXPECT_EQ(task.get<int32_t>(overwriteMode), values::overwriteMode::overwrite);
}

TEST(ChassisCounterRecords, countAStatusWithTheBytesOfItsSegment)
{
    tTestBench bench{twoSegments, counters, "", "", "", "", "", "", counters};
    tTestTask task(u"mod1/ctr0, mod2/ctr0:1", {.usage = values::usageTypeCI::period});
    const auto wordsBySegment = [&](int32_t reporting) {
        task.clock(100).set(onChannels(u"mod2/ctr1"), counterStatusReporting, reporting);
        const auto merger = recordOf<tStreamFpgaSettings>(task);
        EXPECT_EQ(recordOf<tTalsaCISubsystemSettings>(task).subsystem.control.bytesPerScan,
                  4 * (merger.firstStreamDivisor + merger.secondStreamDivisor));
        return std::pair(merger.firstStreamDivisor, merger.secondStreamDivisor);
    };
    EXPECT_EQ(wordsBySegment(values::counterStatusReporting::off), std::pair(2u, 4u));
    EXPECT_EQ(wordsBySegment(values::counterStatusReporting::on), std::pair(2u, 6u));
}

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
    const auto record = recordOf<tTalsaCISubsystemSettings>(task).subsystem;
    EXPECT_EQ(std::tuple(record.mode.segment, record.control.segment, record.timing.engine.segment),
              std::tuple(1u, 1, 1));
    EXPECT_EQ(std::pair(record.control.bothSegments, record.timing.engine.bothSegments), std::pair(0u, 0u));
    const auto filters = recordOf<nKVTMX5X100::tFilterLineSettings>(task);
    EXPECT_EQ(std::pair(filters.segment, filters.lines.size()), std::pair(1u, size_t{2}));
    EXPECT_EQ(recordOf<tKMODDeferredFilterRouteSettings>(task).terminalNames.size(), 1u) << "only that of the clock";
    EXPECT_EQ(task.get<std::string>(armStartTriggerTerminal), "/rack1/Segment2/Slot2/Oversample");

    task.commit();
    EXPECT_TRUE(isConnected("/rack1/Segment2/Slot2/Timer -> /rack1/Segment2/Slot2/Oversample"))
        << testing::PrintToString(connections());
    EXPECT_EQ(task.get<std::string>(sampleClockTerminal), "/rack1/Segment2/te0/SampleClock");
}

TEST(ChassisCounterRecords, exportTheClockButNotToWhereItComesFrom)
{
    tTestBench bench{counters};
    tTestTask task(u"mod1/ctr0");
    task.clock(100).set(sampleClockSource, u"PFI0");
    task.set(sampleClockExportTerminals, tVector<tCaseInsensitiveWString>{u"/rack1/PFI0", u"PFI1"}).commit();
    EXPECT_TRUE(isConnected("/rack1/PFI0 -> /rack1/te0/SampleClock"));
    EXPECT_TRUE(isConnected("/rack1/te0/SampleClock -> /rack1/PFI1"));
    EXPECT_FALSE(isConnected("/rack1/te0/SampleClock -> /rack1/PFI0"));
}

// A trigger at a time must not fire before what it starts is ready, and a controller's stream needs a running engine.
TEST(ChassisCounterRecords, areStartedAndStoppedInTheOrderOfTheirChassis)
{
    const auto at = [](uint32_t typeID, uint32_t timeID) {
        return tSettings{{typeID, triggerType::time},
                         {timeID, toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + std::chrono::hours(1))}};
    };
    const tSettings armed = at(armStartTriggerType, armStartTriggerTime);
    const tSettings started = at(startTriggerType, startTriggerTime);
    // "time3" is what the runtime still owes at its end.
    const std::tuple<const char*, tSettings, std::string> cases[] = {
        {usb, {}, "ci1 stream1 stream2 ci4100 ci2 ci3 ci4101 stream3 stream4 ci4 "},
        {network, armed,
         "time1 stamp1 ci1 stream1 stream2 time4100 time2 stamp4100 ci4100 ci2 "
         "ci3 ci4101 stamp4101 time4101 stream3 stream4 ci4 stamp4 time4 time3 "},
        {network, started,
         "time1 stamp1 ci1 stream1 stream2 time4100 stamp4100 ci4100 time2 ci2 "
         "ci3 ci4101 stamp4101 time4101 stream3 stream4 ci4 stamp4 time4 time3 "},
        {controller, started,
         "time1 stamp1 ci1 stream1 time4100 stamp4100 ci4100 time2 stream2 "
         "stream3 ci4101 stamp4101 time4101 stream4 ci4 stamp4 time4 time3 "}};
    const std::pair<const char*, std::string> names[] = {
        {"CISubsystem", "ci"}, {"DMAInputStream", "stream"}, {"TimeTrigger", "time"}, {"Timestamp", "stamp"}};
    for (const auto& [chassis, settings, expected] : cases)
    {
        tTestBench bench{chassis, counters};
        tTestTask task(u"mod1/ctr0");
        setAll(task.clock(100, 10), settings).start().unreserve();
        std::string sent;
        for (const tLogEntry& entry : bench.log(tRequest::primitiveOperation))
            for (const auto& [part, name] : names)
                if (entry.target.find(part) != std::string::npos && (entry.code <= 4 || entry.code >= 4100))
                    sent += name + std::to_string(entry.code) + " ";
        EXPECT_EQ(sent, expected) << chassis;
    }
}

TEST(ChassisCounterRecords, haveTheSynchronisationWatchedWhileACounterWantsIt)
{
    using namespace values::syncUnlockBehavior;
    tTestBench bench{network, counters};
    tTestTask task(u"mod1/ctr0:1", {.usage = values::usageTypeCI::period});
    setAll(task.clock(100), withStatus).set(onChannels(u"mod1/ctr0"), attributes::syncUnlockBehavior, ignore);
    EXPECT_EQ(recordOf<tKMODChassisSyncMonitorSettings>(task).driverID,
              recordOf<tTalsaCISubsystemSettings>(task).getRuntimePrimitiveID(task.status));

    for (auto& [name, domain] : bench.states.get<tSyncService>().domains) domain.endCoherence();
    EXPECT_EQ(task.get<uint32_t>(inputSyncUnlocked), 1u);
    EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(inputSyncUnlockedChannels),
              (tVector<tCaseInsensitiveWString>{u"mod1/ctr0", u"mod1/ctr1"}));

    const auto refusal = [&] {
        const tStatus2 status = task.verify().takeStatus();
        return std::pair(status.code(), status.line());
    };
    task.set(timeSyncExcluded, 1).set(sampleClockTimestampEnable, 0);
    EXPECT_EQ(refusal(), std::pair(statuses::notSupported, 1084u));
    task.set(sampleTimingType, values::sampleTimingType::onDemand).verify();
    EXPECT_TRUE(task.records<tKMODChassisSyncMonitorSettings>().empty());
    task.set(attributes::syncUnlockBehavior, monitor);
    EXPECT_EQ(refusal(), std::pair(statuses::conflictingSettings, 815u));
}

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
    const size_t before = storedBytes();
    task.set(initialCount, 5);
    EXPECT_EQ(storedBytes(), before + ofOneWord);
    task.set(ciTransferMechanism, values::dataTransferActiveTransferMode::programmedIO);
    EXPECT_EQ(storedBytes(), before + 2 * ofOneWord);
}

}
