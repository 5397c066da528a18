// Tasks of every kind take back what they have told their primitives. A runtime that ends undoes whatever still stands,
// which would hide a step that is missing from a list; so these tasks keep their runtime from one run to the next.
#include "analogOutputs.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/tCabledBench.h"
#include "fixtures/triggeredTasks.h"
#include "kvobxu/tClass.h"
#include "kvrte2u/topographies.h"
#include "numbers/controls.h"
#include "sim/routing.h"

using namespace attributes;
using namespace nSimulation;
using namespace std::chrono_literals;
using namespace controls::supervisor;
namespace triggerType = values::triggerType;

namespace
{

// A run shows its number to the last module, or has the task put it out there, and answers what arrived.
struct tKind
{
    const char16_t* channel;
    nKVEXL200::tChannelOptions options;
    double (*run)(tTestTask&, tDevice& lastModule, uint32_t number);
};

double lastSampleOf(tTestTask& task)
{
    const tSamples samples = task.read(4, 20);
    return samples.back().empty() ? -1 : samples.back().back();
}

void putOut(tTestTask& task, double value)
{
    const bool isBuffered =
        task.peek<int32_t>(onTiming(), sampleTimingType) != values::sampleTimingType::onDemand &&
        task.peek<int32_t>(onTiming(), acquisitionType) != values::acquisitionType::hardwareTimedSinglePoint;
    task.write(tSamples(task.task.channels().size(), std::vector<double>(isBuffered ? 4 : 1, value))).start();
    waitUntil(now() + 5s);
}

const tKind analogIn{u"ai0", {}, [](tTestTask& task, tDevice& module, uint32_t number) {
                         setSignal(module, "ai0", constant(number / 100.0));
                         return lastSampleOf(task) * 100;
                     }};

const tKind analogOut{u"ao0", {}, [](tTestTask& task, tDevice& module, uint32_t number) {
                          putOut(task, number / 2.0);
                          return analogOutputOf(module, "ao0").valueAt(now()) * 2;
                      }};

const tKind linesIn{u"port0/line0:3", lineInputs, [](tTestTask& task, tDevice& module, uint32_t number) {
                        linesOf(module).apply(number);
                        waitUntil(now() + 1ms);
                        return lastSampleOf(task);
                    }};

const tKind changesIn{u"port0/line0:3", lineInputs, [](tTestTask& task, tDevice& module, uint32_t number) {
                          task.start();
                          linesOf(module).apply({{now(), 0}, {now() + 1ms, number | 0x10}});
                          const tSamples samples = task.read(1, 1);
                          return samples.back().empty() ? -1 : samples.back().back();
                      }};

const tKind linesOut{u"port0/line0:3", lineOutputs, [](tTestTask& task, tDevice& module, uint32_t number) {
                         putOut(task, number);
                         return static_cast<double>(linesOf(module).levelsAt() & 0xF);
                     }};

const tKind frequencyIn{u"ctr0",
                        {values::channelType::counterInput, values::usageTypeCI::frequency},
                        [](tTestTask& task, tDevice& module, uint32_t number) {
                            for (const char* line : {"PFI0", "PFI1"})
                                terminalOf(module, line).apply(squareWave(number * 10e3, now()));
                            task.start();
                            waitUntil(now() + 1ms);
                            return lastSampleOf(task) / 10e3;
                        }};

const tKind pulsesOut{u"ctr1",
                      {values::channelType::counterOutput, values::counterOutputUsageType::pulseFrequency},
                      [](tTestTask& task, tDevice& module, uint32_t number) {
                          const tTime before = now();
                          task.start();
                          waitUntil(now() + 5s);
                          const auto& line = terminalOf(module, "PFI7").signal();
                          return static_cast<double>(number * line.countEdges(tEdge::rising, before, now(), 9).count);
                      }};

using tSlots = std::vector<std::string>;

const std::string usb = "kMOD-Q123", network = "kMOD-Q136", timed = "kMOD-Q140", controller = "kFPX-Q108";
const std::string multiplexed = "kMOD-Q142", simultaneous = "kMOD-Q155", deltaSigma = "kMOD-Q169", slow = "kMOD-Q153";
const std::string withComparator = "kMOD-Q145", withTimer = "kMOD-Q227";
const std::string output = "kMOD-Q190", deltaSigmaOutput = "kMOD-Q188";
const std::string parallel = "kMOD-Q199", serialInput = "kMOD-Q206", serialOutput = "kMOD-Q201", counters = "kMOD-Q197";

tSlots inBothSegments(const std::string& first, const std::string& second)
{
    return {"kMOD-Q135", first, "", "", "", "", "", "", second};
}

tSettings clocked(int32_t acquisition, double rate = 3200)
{
    return {{sampleTimingType, values::sampleTimingType::sampleClock},
            {acquisitionType, acquisition},
            {samplesPerChannel, 4},
            {sampleClockRate, rate}};
}

const tSettings finite = clocked(values::acquisitionType::finite);
const tSettings continuous = clocked(values::acquisitionType::continuous);
const tSettings singlePoint = clocked(values::acquisitionType::hardwareTimedSinglePoint);
const tSettings fast = clocked(values::acquisitionType::finite, 100e3);

// Edges come in at this terminal all the time.
constexpr const char16_t* edges = u"/rack1/PFI0";
const tSettings started{{startTriggerType, triggerType::digitalEdge}, {startTriggerDigitalSource, edges}};
const tSettings referenced{
    {referenceTriggerType, triggerType::digitalEdge}, {referenceTriggerDigitalSource, edges}, {pretriggerSamples, 2}};
const tSettings paused{{pauseTriggerType, triggerType::digitalLevel}, {pauseTriggerDigitalSource, edges}};
const tSettings armed{{armStartTriggerType, triggerType::digitalEdge}, {armStartTriggerDigitalSource, edges}};
const tSettings filtered =
    started + tSettings{{startTriggerFilterEnable, 1}, {startTriggerFilterMinimumPulseWidth, 1e-5}};
const tSettings clockedFromOutside{{sampleClockSource, edges}};
const tSettings filteredClock =
    clockedFromOutside + tSettings{{sampleClockFilterEnable, 1}, {sampleClockFilterMinimumPulseWidth, 1e-5}};
const tSettings exported{{startTriggerExportTerminals, nameList(u"/rack1/PFI1")},
                         {sampleClockExportTerminals, nameList(u"/rack1/PFI2")}};
const tSettings watched{{watchdogTaskFlag, 0}};
const tSettings stamped{{startTriggerTimestampEnable, 1}};
const tSettings timerChosen{{aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer}};
const tSettings onChanges{{sampleTimingType, values::sampleTimingType::changeDetection},
                          {risingEdgeLines, nameList(u"mod1/port0/line4")}};
const tSettings unbuffered{{inputBufferSize, 0}};

// The first of several modules has a sine.
const tSettings startedByALevel{{startTriggerType, triggerType::analogEdge},
                                {startTriggerAnalogEdgeSource, u"mod1/ai0"},
                                {startTriggerAnalogEdgeLevel, 0.5}};

// These tasks are stopped before their time has come.
const tSettings atATime{{startTriggerType, triggerType::time},
                        {startTriggerTime, toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + 2h)}};
const tSettings pulseAtATime{{syncPulseType, values::syncPulseType::time},
                             {syncPulseTime, toAbsoluteTime(tSimulatedClock::firstTimeSince1970 + 1h)}};

struct tFlow
{
    const char* name;
    const tKind& kind;
    tSlots products;
    tSettings settings{};
    bool delivers = true;
};

void PrintTo(const tFlow& flow, std::ostream* out)
{
    *out << flow.name;
}

const tFlow flows[] = {
    {"analogInOnDemand", analogIn, {usb, slow, multiplexed, simultaneous}},
    {"analogInOnDemandOnAController", analogIn, {controller, multiplexed}, watched},
    {"analogInOfAllFamilies", analogIn, {usb, slow, multiplexed, simultaneous, deltaSigma}, finite},
    {"analogInTriggered", analogIn, {usb, multiplexed}, finite + filtered + referenced + exported},
    {"analogInPaused", analogIn, {network, simultaneous}, continuous + paused},
    {"analogInClockedFromOutside", analogIn, {usb, simultaneous}, finite + filteredClock},
    {"analogInStartedByALevel", analogIn, {usb, withComparator, multiplexed}, finite + startedByALevel},
    {"analogInOverTwoSegments", analogIn, inBothSegments(multiplexed, deltaSigma), finite + started},
    {"analogInWithTimestamps", analogIn, {timed, deltaSigma}, continuous + stamped},
    {"analogInAtATime", analogIn, {controller, deltaSigma}, finite + atATime + pulseAtATime, false},
    {"analogInOnAController", analogIn, {controller, multiplexed, deltaSigma}, finite},
    {"analogInSinglePoints", analogIn, {controller, multiplexed}, singlePoint},
    {"analogInWithAReferenceClock", analogIn, {usb, withTimer}, fast},
    {"analogInByTheModulesTimer", analogIn, {usb, withTimer, withTimer}, fast + timerChosen + started},
    {"analogInByTheModulesComparator", analogIn, {usb, withTimer, withTimer}, fast + startedByALevel},
    {"analogInByCables", analogIn, {usb, multiplexed, usb, multiplexed}, finite + referenced},
    {"analogInMixedByCables", analogIn, {usb, deltaSigma, usb, deltaSigma, usb, multiplexed}, finite},
    {"analogInByTime", analogIn, {timed, multiplexed, controller, multiplexed}, finite},
    {"analogInByTimeAndCables", analogIn, {timed, deltaSigma, timed, deltaSigma, usb, deltaSigma}, finite},

    {"analogOutOnDemand", analogOut, {usb, output}},
    {"analogOutOnDemandOnAController", analogOut, {controller, output}, watched},
    {"analogOutTriggered", analogOut, {usb, output}, finite + filtered + exported},
    {"analogOutPaused", analogOut, {network, output}, continuous + paused},
    {"analogOutClockedFromOutside", analogOut, {usb, output}, finite + filteredClock},
    {"analogOutOverTwoSegments", analogOut, inBothSegments(output, deltaSigmaOutput), finite + started},
    {"analogOutFromMemory",
     analogOut,
     {network, deltaSigmaOutput},
     continuous + tSettings{{aoUseOnlyOnboardMemory, 1}}},
    {"analogOutWithTimestamps", analogOut, {timed, output}, finite + stamped},
    {"analogOutAtATime", analogOut, {controller, deltaSigmaOutput}, finite + atATime + pulseAtATime, false},
    {"analogOutOnAController", analogOut, {controller, output}, finite},
    {"analogOutSinglePoints", analogOut, {controller, output}, singlePoint},
    {"analogOutMixedByCables", analogOut, {usb, deltaSigmaOutput, usb, deltaSigmaOutput, usb, output}, finite},
    {"analogOutByTime", analogOut, {timed, deltaSigmaOutput, controller, deltaSigmaOutput}, finite},

    {"linesInOnDemand", linesIn, {usb, serialInput, parallel}},
    {"linesInTriggered", linesIn, {usb, parallel}, finite + filtered + referenced + exported},
    {"linesInPaused", linesIn, {network, serialInput}, continuous + paused},
    {"linesInClockedFromOutside", linesIn, {usb, parallel}, finite + filteredClock},
    {"linesInOverTwoSegments", linesIn, inBothSegments(parallel, parallel), finite + started},
    {"linesInWithTimestamps", linesIn, {timed, parallel}, finite + stamped},
    {"linesInAtATime", linesIn, {controller, parallel}, finite + atATime, false},
    {"linesInSinglePoints", linesIn, {controller, parallel}, singlePoint},
    {"linesInByCables", linesIn, {usb, parallel, usb, parallel}, finite},
    {"linesInByTime", linesIn, {timed, parallel, controller, parallel}, finite},
    {"changesStreamed",
     changesIn,
     {usb, parallel},
     onChanges + tSettings{{changeDetectionExportTerminals, nameList(u"/rack1/PFI1")}}},
    {"changesUnbuffered", changesIn, {network, parallel}, onChanges + unbuffered},
    {"changesInAChassisOfTwoSegments", changesIn, {"kMOD-Q135", parallel}, onChanges},
    {"changesAsSinglePoints",
     changesIn,
     {controller, parallel},
     onChanges + tSettings{{acquisitionType, values::acquisitionType::hardwareTimedSinglePoint}}},

    {"linesOutOnDemand", linesOut, {usb, serialOutput, parallel}},
    {"linesOutTriggered", linesOut, {usb, parallel}, finite + filtered + exported},
    {"linesOutPaused", linesOut, {network, serialOutput}, continuous + paused},
    {"linesOutOverTwoSegments", linesOut, inBothSegments(parallel, parallel), finite + started},
    {"linesOutWithTimestamps", linesOut, {timed, parallel}, finite + stamped},
    {"linesOutAtATime", linesOut, {controller, parallel}, finite + atATime, false},
    {"linesOutSinglePoints", linesOut, {controller, parallel}, singlePoint + watched},
    {"linesOutByTimeAndCables", linesOut, {timed, parallel, timed, parallel, usb, parallel}, finite},

    {"countersOnDemand", frequencyIn, {usb, counters}},
    {"countersArmed", frequencyIn, {network, counters}, continuous + armed},
    {"countersClockedFromOutside", frequencyIn, {usb, counters}, finite + clockedFromOutside},
    {"countersOverTwoSegments", frequencyIn, inBothSegments(counters, counters), finite},
    {"countersOnAController", frequencyIn, {controller, counters}, finite + watched},
    {"borrowedCounterOnDemand", frequencyIn, {usb, parallel}},
    {"borrowedCounterClocked", frequencyIn, {timed, parallel}, finite + clockedFromOutside + armed},
    {"borrowedCounterMakesAPulse", pulsesOut, {usb, parallel}, started},
};

struct tCommand
{
    // "tRoutingSupervisor #17"
    std::string primitive;
    uint32_t code;

    auto operator<=>(const tCommand&) const = default;
};

void PrintTo(const tCommand& command, std::ostream* out)
{
    *out << command.primitive << ": " << command.code;
}

using tCommands = std::vector<tCommand>;

struct tStep
{
    uint32_t up, down;
};

// A primitive takes those that it needs in this order, and takes them back in the reverse.
constexpr tStep steps[] = {{controls::primitive::joinWatchdog, controls::primitive::leaveWatchdog},
                           {controls::primitive::beginBatch, controls::primitive::endBatch},
                           {commit, uncommit},
                           {prepareStart, finishStop},
                           {start, stop}};

// Codes that have no counterpart, and need none.
const struct
{
    const char* supervisor;
    uint32_t code;
    const tKind* onlyOf = nullptr;
} oneWayCodes[] = {
    // These only load their settings, which the next commit replaces.
    {"tKMODCartridgeFIFOSupervisor", commit},
    {"tKMODCartridgeAOScanlistSupervisor", commit},
    // The same holds for the ports whose changes are watched, though not for those that are read.
    {"tKMODChassisDigSupervisor", commit, &changesIn},
    {"tKMODChassisDigSupervisor", uncommit, &changesIn},
    // Armed anew for each run; the comparator of a stopped task starts nothing.
    {"tKMODCartridgeAnalogTriggerSupervisor", prepareStart},
    // finishStop calls its time off.
    {"tChassisPeltoTimeTriggerSupervisor", start},
    // They work out a time for each start, and hold nothing.
    {"tUserModeTimeTriggerCoordinatorSupervisor", commit},
    {"tUserModeTimeTriggerCoordinatorSupervisor", prepareStart},
    {"tUserModeTimeSyncPulseCoordinatorSupervisor", commit},
    {"tUserModeTimeSyncPulseCoordinatorSupervisor", prepareStart},
    // It writes whenever it is told to, without a start.
    {"tAOImmedTransferSupervisor", stop}};

class WayDown : public testing::TestWithParam<tFlow>
{
protected:
    WayDown()
    {
        const auto isChassis = [](const std::string& name) {
            return name == usb || name == timed || name == controller;
        };
        bench = std::ranges::count_if(flow.products, isChassis) > 1 ? std::make_shared<tCabledBench>(flow.products)
                                                                    : std::make_shared<tTestBench>(flow.products);
        for (tDevice& device : bench->devices())
            if (device.name.starts_with("mod")) modules.push_back(&device);
        terminalOf(bench->device("rack1"), "PFI0").apply(squareWave(2000));
        setSignal(*modules.front(), "ai0", sine(0, 1, 10));
    }

    void reserve(tTestTask& task)
    {
        for (const tDevice* module : modules)
            task.add(std::u16string(module->name.begin(), module->name.end()) + u"/" + flow.kind.channel,
                     flow.kind.options);
        if (&flow.kind == &analogOut) task.range(-4, 4);
        ASSERT_FALSE(setAll(task, flow.settings).reserve().status.isError());
    }

    void run(tTestTask& task, uint32_t number)
    {
        if (flow.delivers)
            EXPECT_NEAR(flow.kind.run(task, *modules.back(), number), number, 0.3);
        else if (&flow.kind == &analogOut || &flow.kind == &linesOut)
            putOut(task, number);
        else
            task.start();
    }

    // Follows the task's commands since the last call, and answers them.
    tCommands follow()
    {
        tCommands commands;
        for (const tLogEntry& entry : bench->log())
        {
            if (entry.request == tRequest::runtimeStep && entry.name.starts_with("reset")) break;
            if (entry.request != tRequest::primitiveOperation) continue;
            const std::string supervisor = entry.target.substr(entry.target.rfind(':') + 1);
            const tCommand command{supervisor + entry.name.substr(entry.name.find(' ')), entry.code};
            const tStep* step = std::ranges::find_if(
                steps, [&](const tStep& each) { return command.code == each.up || command.code == each.down; });
            if (step == std::end(steps)) continue;
            commands.push_back(command);
            if (!isOneWay(supervisor, command.code)) take(command, step);
        }
        bench->clearLog();
        return commands;
    }

    std::set<tCommand> whatStands() const { return {standing.begin(), standing.end()}; }

    const tFlow& flow = GetParam();
    std::shared_ptr<tTestBench> bench;
    std::vector<tDevice*> modules;

private:
    bool isOneWay(const std::string& supervisor, uint32_t code) const
    {
        return std::ranges::any_of(oneWayCodes, [&](const auto& row) {
            return supervisor == row.supervisor && code == row.code && (!row.onlyOf || row.onlyOf == &flow.kind);
        });
    }

    void take(const tCommand& command, const tStep* step)
    {
        SCOPED_TRACE(testing::PrintToString(command));
        for (const tStep& later : std::span(step + 1, std::end(steps)))
            EXPECT_FALSE(whatStands().contains({command.primitive, later.up})) << later.up << " still stands";
        if (command.code == step->up)
        {
            EXPECT_FALSE(whatStands().contains(command)) << "it was never taken back";
            standing.push_back(command);
            return;
        }
        // What was started last feeds all before it, so it has to stop first.
        if (command.code == stop)
        {
            for (auto other = standing.rbegin(); other != standing.rend() && other->primitive != command.primitive;
                 ++other)
                EXPECT_NE(other->code, start) << other->primitive << " still runs";
        }
        EXPECT_EQ(std::erase(standing, tCommand{command.primitive, step->up}), 1u) << "there is nothing to take back";
    }

    // In the order of their sending.
    tCommands standing;
};

TEST_P(WayDown, takesBackTheWayUpAndLeavesTheTaskFitForAnotherRun)
{
    tTestTask task;
    ASSERT_NO_FATAL_FAILURE(reserve(task));
    bench->clearLog();

    // An input task that wasn't committed before goes all the way down after its run, and up again.
    run(task, 1);
    task.stop().commit();
    follow();
    const std::set<tCommand> whileCommitted = whatStands();
    const std::vector<std::string> routes = connections();
    EXPECT_FALSE(whileCommitted.empty());

    std::vector<tCommands> runs;
    for (const uint32_t number : {2u, 3u})
    {
        run(task, number);
        task.stop();
        runs.push_back(follow());
        EXPECT_EQ(whatStands(), whileCommitted);
        EXPECT_EQ(connections(), routes);
    }
    EXPECT_EQ(runs[0], runs[1]);

    task.unreserve();
    follow();
    EXPECT_EQ(whatStands(), std::set<tCommand>());
}

// Everything in a topography as connections() would tell it: terminals, and routes between them.
void collectTopography(const tDevice& device, std::set<std::string>& known)
{
    tStatus2 status;
    const auto topography = newInstanceOf<nKVRTE230::iReferenceCountingTopography>(device.topography, status);
    topography->addReference(status);
    const nKVRTE210::tTopographyInformation& content = *topography->getTopographyInformation();
    const auto nameOf = [&](size_t terminal) { return "/" + device.name + "/" + content.terminals[terminal]; };
    for (size_t i = 0; i < content.terminals.size(); ++i) known.insert(nameOf(i));
    for (const auto& [from, to] : content.routes) known.insert(nameOf(from) + " -> " + nameOf(to));
    topography->releaseReference(status);
    EXPECT_EQ(status.code(), 0);
}

TEST_P(WayDown, connectsOnlyWhatTheTopographiesHold)
{
    std::set<std::string> known;
    for (const tDevice& device : bench->devices()) collectTopography(device, known);
    tTestTask task;
    ASSERT_NO_FATAL_FAILURE(reserve(task));
    task.commit();
    for (std::string route : connections())
    {
        SCOPED_TRACE(route);
        route.resize(std::min(route.size(), route.find(" (")));
        const size_t arrow = route.find(" -> "), device = route.find('/', 1) + 1;
        const std::string source = route.substr(0, arrow), destination = route.substr(arrow + 4);
        const bool staysOnDevice = route.compare(0, device, destination, 0, device) == 0 && source != destination;
        EXPECT_TRUE(known.contains(staysOnDevice ? route : source));
        EXPECT_TRUE(known.contains(destination));
    }
}

INSTANTIATE_TEST_SUITE_P(, WayDown, testing::ValuesIn(flows), testing::PrintToStringParamName());

}
