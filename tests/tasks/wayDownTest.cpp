// Tasks of every kind take back what they have told their primitives. A runtime that ends undoes whatever still stands,
// which would hide a step that is missing from a list; so these tasks keep their runtime from one run to the next.
#include "fixtures/taskFlows.h"
#include "kvobxu/tClass.h"
#include "kvrte2u/topographies.h"
#include "numbers/controls.h"
#include "sim/routing.h"

using namespace nSimulation;
using namespace controls::supervisor;

namespace
{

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
    void reserve()
    {
        flowBench.prepare();
        ASSERT_FALSE(task.reserve().status.isError());
    }

    // Follows the task's commands since the last call, and answers them.
    tCommands follow()
    {
        tCommands commands;
        for (const tLogEntry& entry : bench.log())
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
        bench.clearLog();
        return commands;
    }

    std::set<tCommand> whatStands() const { return {standing.begin(), standing.end()}; }

    const tFlow& flow = GetParam();
    tFlowBench flowBench{flow};
    tTestBench& bench = *flowBench.bench;
    tTestTask& task = flowBench.task;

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
    ASSERT_NO_FATAL_FAILURE(reserve());
    bench.clearLog();

    // An input task that wasn't committed before goes all the way down after its run, and up again.
    flowBench.run(1);
    task.stop().commit();
    follow();
    const std::set<tCommand> whileCommitted = whatStands();
    const std::vector<std::string> routes = connections();
    EXPECT_FALSE(whileCommitted.empty());

    std::vector<tCommands> runs;
    for (const double number : {2, 3})
    {
        flowBench.run(number);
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
    for (const tDevice& device : bench.devices()) collectTopography(device, known);
    ASSERT_NO_FATAL_FAILURE(reserve());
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

INSTANTIATE_TEST_SUITE_P(, WayDown, testing::ValuesIn(taskFlows().begin(), taskFlows().end()),
                         testing::PrintToStringParamName());

}
