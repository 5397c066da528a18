// The status collector and the tie to the watchdog.
#include "fixtures/taskSettings.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvmior/records/watchdogRecords.h"
#include "numbers/controls.h"

namespace
{

using tNames = tVector<tCaseInsensitiveWString>;

constexpr char frontEnd[] = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";

// Reading the reported flag collects the channels, and the list may then be read once. A second
// read without a new look at the flag is an error.
TEST(StatusCollector, listsTheChannelsOfAllModulesOnceForEachReadOfTheStatus)
{
    using nSimulation::bytesOf;
    tTestBench bench{"kMOD-Q172", "kMOD-Q172"};
    tTestTask task(u"mod1/ai0:1,mod2/ai0:1");
    task.clock(1000).start();
    const auto anyReported = [&] { return task.peek<uint32_t>(onDevice(), attributes::aiStatus5Reported); };
    const auto channels = [&] { return task.peek<tNames>(onDevice(), attributes::aiStatus5Channels); };
    EXPECT_EQ(anyReported(), 0u);
    EXPECT_EQ(channels(), tNames());

    // One answer per module, with one word per channel: the first reports only its ai1, the second
    // both of its channels, which makes three names in the order of the task.
    bench.answerInTurn(frontEnd, controls::primitive::readAIStatus5, {{bytesOf(0u, 1u)}, {bytesOf(1u, 1u)}});
    EXPECT_EQ(anyReported(), 1u);
    EXPECT_EQ(channels(), (tNames{u"mod1/ai1", u"mod2/ai0", u"mod2/ai1"}));
    // The list was used up by the line before, so this call is made for its error alone.
    channels();
    EXPECT_EQ(task.takeCode(), statuses::statusListReadFirst);
}

TEST(StatusCollector, collectsEachStatusOfAnalogModules)
{
    using namespace attributes;
    using namespace controls::primitive;
    // Some modules are given a sample rate, excitation or no auto zero for the status in question;
    // the rows without settings are committed as they are.
    const tSettings clocked{{sampleClockRate, 1000}}, excited{{sampleClockRate, 1000}, {excitationValue, 3.3}};
    const tSettings withoutAutoZero{{autoZeroMode, values::autoZeroMode::none}};
    // Each row ties a pair of attributes to the primitive behind them and to a module on which
    // that status can be read. A new status needs a row with the settings its module requires.
    const struct
    {
        uint32_t reported, channels, question;
        const char* module;
        const char16_t* channel;
        tSettings settings{};
    } cases[] = {{aiStatus1Reported, aiStatus1Channels, readAIStatus1, "KTS-Q241", u"mod1/power"},
                 {aiStatus2Reported, aiStatus2Channels, readAIStatus2, "kMOD-Q158", u"mod1/ai0", excited},
                 {aiStatus3Reported, aiStatus3Channels, readAIStatus3, "kMOD-Q227", u"mod1/ai0", clocked},
                 {aiStatus4Reported, aiStatus4Channels, readAIStatus4, "kMOD-Q172", u"mod1/ai0", clocked},
                 {aiStatus5Reported, aiStatus5Channels, readAIStatus5, "kMOD-Q159", u"mod1/ai0"},
                 {aiStatus6Reported, aiStatus6Channels, readAIStatus6, "KTS-Q241", u"mod1/power"},
                 {aiStatus7Reported, aiStatus7Channels, readAIStatus7, "kMOD-Q187", u"mod1/ai0", clocked},
                 {aiStatus8Reported, aiStatus8Channels, readAIStatus8, "kMOD-Q187", u"mod1/ai0", clocked},
                 {aiStatus9Reported, aiStatus9Channels, readAIStatus9, "KTS-Q241", u"mod1/power"},
                 {aiStatus10Reported, aiStatus10Channels, readAIStatus10, "KTS-Q241", u"mod1/power"},
                 {aiStatus11Reported, aiStatus11Channels, readAIStatus11, "kMOD-Q153", u"mod1/ai0", withoutAutoZero},
                 {aiStatus12Reported, aiStatus12Channels, readAIStatus12, "kMOD-Q153", u"mod1/ai0", withoutAutoZero},
                 {outputStatus1Reported, outputStatus1Channels, readOutputStatus1, "kMOD-Q190", u"mod1/ao0"},
                 {outputStatus2Reported, outputStatus2Channels, readOutputStatus2, "kMOD-Q190", u"mod1/ao0"},
                 {outputStatus3Reported, outputStatus3Channels, readOutputStatus3, "kMOD-Q190", u"mod1/ao0"},
                 {outputStatus4Reported, outputStatus4Channels, readOutputStatus4, "kMOD-Q190", u"mod1/ao0"}};
    for (const auto& c : cases)
    {
        // Names the row by its index, as the module alone is not unique.
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.module};
        tTestTask task(c.channel);
        // Committed before the answer is changed, so the first read finds 0 and the second proves
        // that the status is asked for anew.
        setAll(task, c.settings).commit();
        EXPECT_EQ(task.get<uint32_t>(c.reported), 0u);
        // The table mixes input and output modules, so both targets get the answer whichever of
        // them the row uses.
        for (const char* target : {frontEnd, "nKVMRX100::tKMODCartridgeDACSupervisor"})
            bench.answer(target, c.question, nSimulation::bytesOf(1u));
        EXPECT_EQ(task.get<uint32_t>(c.reported), 1u);
        const auto channels = task.get<tNames>(onDevice(), c.channels);
        // Must end the test on failure, because the next line reads the first entry.
        ASSERT_EQ(channels.size(), 1u);
        EXPECT_EQ(channels[0], c.channel);
    }
}

// The flag reads the other way round from its name: 1 makes an ordinary task, which sends neither
// message, and 0 one of the watchdog's own, which sends both.
TEST(WatchdogInteraction, onlyTheWatchdogsOwnTasksHaveTheModulesKeepTheirMessages)
{
    using controls::primitive::joinWatchdog;
    using controls::primitive::leaveWatchdog;
    tTestBench bench{"kFPX-Q108", "kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    // The second 1 shows that a task which was the watchdog's own can become ordinary again and
    // leaves no message behind.
    for (const uint32_t isOrdinary : {1, 0, 1})
    {
        // Each pass must see its own messages only.
        bench.clearLog();
        task.set(onTiming(), attributes::watchdogTaskFlag, isOrdinary).commit().unreserve();
        std::vector<uint32_t> sent;
        for (const nSimulation::tLogEntry& entry : bench.log())
            if (entry.code == joinWatchdog || entry.code == leaveWatchdog) sent.push_back(entry.code);
        // The order counts as well: joining comes before leaving over one commit and unreserve.
        EXPECT_EQ(sent, isOrdinary ? std::vector<uint32_t>() : (std::vector{joinWatchdog, leaveWatchdog}));

        // The record is there for either kind of task and names the chassis, not the module; only
        // its flag differs.
        const auto records = task.records<nKVCHC100::tKMODChassisWatchdogManagerSettings>();
        ASSERT_EQ(records.size(), 1u);
        EXPECT_EQ(records[0]->isOrdinaryTask, isOrdinary);
        EXPECT_EQ(records[0]->device, bench.device("rack1").guid);
    }
}

}
