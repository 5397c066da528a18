// The status collector and the tie to the watchdog.
#include "fixtures/tasks.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "numbers/controls.h"

namespace
{

TEST(StatusCollector, listsTheChannelsOfAllModulesOnceForEachReadOfTheStatus)
{
    using tNames = tVector<tCaseInsensitiveWString>;
    using nSimulation::bytesOf;
    tTestBench bench{"kMOD-Q172", "kMOD-Q172"};
    tTestTask task(u"mod1/ai0:1,mod2/ai0:1");
    task.clock(1000).start();
    const auto anyReported = [&] { return task.peek<uint32_t>(onDevice(), attributes::aiStatus5Reported); };
    const auto channels = [&] { return task.peek<tNames>(onDevice(), attributes::aiStatus5Channels); };
    EXPECT_EQ(anyReported(), 0u);
    EXPECT_EQ(channels(), tNames());

    bench.answerInTurn("nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor", controls::primitive::readAIStatus5,
                       {{bytesOf(0u, 1u)}, {bytesOf(1u, 1u)}});
    EXPECT_EQ(anyReported(), 1u);
    EXPECT_EQ(channels(), (tNames{u"mod1/ai1", u"mod2/ai0", u"mod2/ai1"}));
    channels();
    EXPECT_EQ(task.takeCode(), statuses::statusListReadFirst);
}

TEST(WatchdogInteraction, onlyTheWatchdogsOwnTasksHaveTheModulesKeepTheirMessages)
{
    using controls::primitive::joinWatchdog;
    using controls::primitive::leaveWatchdog;
    tTestBench bench{"kFPX-Q108", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    for (const uint32_t isOrdinary : {1, 0, 1})
    {
        bench.clearLog();
        task.set(onTiming(), attributes::watchdogTaskFlag, isOrdinary).commit().unreserve();
        std::vector<uint32_t> sent;
        for (const nSimulation::tLogEntry& entry : bench.log())
            if (entry.code == joinWatchdog || entry.code == leaveWatchdog) sent.push_back(entry.code);
        EXPECT_EQ(sent, isOrdinary ? std::vector<uint32_t>() : (std::vector{joinWatchdog, leaveWatchdog}));

        const auto records = task.records<nKVCHC100::tKMODChassisWatchdogManagerSettings>();
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(records[0]->isOrdinaryTask, isOrdinary);
        EXPECT_EQ(records[0]->device, bench.device("rack1").guid);
    }
}

}
