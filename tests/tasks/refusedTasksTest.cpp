// Whole tasks, from their channels' names to their end, with any one thing that they ask for refused.
#include "fixtures/digitalTasks.h"
#include "sim/tSyncService.h"

namespace id = attributes;

namespace
{

// One row of the tables below. The functions are plain pointers, so their lambdas can capture
// nothing, and each try sets up its task from the same row.
struct tFlow
{
    const char* name;
    std::vector<std::string> products;
    const char16_t* channels;
    void (*configure)(tTestTask&);
    void (*use)(tTestTask&) = [](tTestTask& task) { task.read(); };
    nKVEXL200::tChannelOptions options{};
};

// GoogleTest names each test by what this prints, so a name may hold only letters, digits and
// underscores, and may occur just once in its table.
void PrintTo(const tFlow& flow, std::ostream* out)
{
    *out << flow.name;
}

// Each thing is set once: for a second value the task makes new experts, and the old ones have nobody to report to.
void clockSinglePoints(tTestTask& task)
{
    task.set(id::sampleTimingType, values::sampleTimingType::sampleClock).set(id::sampleClockRate, 1e3);
    task.set(id::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint);
}

const tFlow inputFlows[] = {
    {"onDemandWithAutoZero", {"kMOD-Q153"}, u"mod1/ai0", [](tTestTask&) {}},
    {"finiteOverTwoSegments",
     {"kMOD-Q135", "kMOD-Q142", "", "", "", "", "", "", "kMOD-Q155"},
     u"mod1/ai0:1, mod2/ai0",
     [](tTestTask& task) { task.clock(1e3, 4); }},
    {"continuousDeltaSigmaOverTheNetwork",
     {"kMOD-Q136", "kMOD-Q169"},
     u"mod1/ai0",
     [](tTestTask& task) { task.clock(10e3); }},
    {"finiteOnAController", {"kFPX-Q108", "kMOD-Q142"}, u"mod1/ai0", [](tTestTask& task) { task.clock(1e3, 4); }},
    {"recordsOfTheCartridgeTimerBehindAFilter",
     {"kFPX-Q108", "kMOD-Q227"},
     u"mod1/ai0",
     [](tTestTask& task) {
         // The start waits for an edge that nothing in this flow sends, so its use is to start and
         // not to read.
         task.clock(100e3, 4)
             .set(id::startTriggerType, values::triggerType::digitalEdge)
             .set(id::startTriggerRecordCount, 3)
             .set(id::startTriggerFilterSecondEnable, 1);
     },
     [](tTestTask& task) { task.start(); }},
    {"singlePoint", {"kFPX-Q108", "kMOD-Q142"}, u"mod1/ai0", clockSinglePoints},
};

// Writes a single zero to each channel. After an earlier failure it leaves the task alone, as the
// list of channels that sizes the samples may then be incomplete.
void putOutAScan(tTestTask& task)
{
    if (!task.status.isError()) task.write(tSamples(task.task.channels().size(), {0})).start();
}

const tFlow outputFlows[] = {
    {"onDemand", {"kMOD-Q190"}, u"mod1/ao0", [](tTestTask&) {}, putOutAScan},
    {"streamedToTheSecondSegment",
     {"kMOD-Q135", "", "", "", "", "", "", "", "kMOD-Q190"},
     u"mod1/ao0",
     [](tTestTask& task) { task.clock(1e3, 4); },
     putOutAScan},
    {"deltaSigmaFromMemoryOverTheNetwork",
     {"kMOD-Q136", "kMOD-Q188 (BNC)"},
     u"mod1/ao0",
     [](tTestTask& task) { task.clock(25600).set(id::aoUseOnlyOnboardMemory, 1u); },
     putOutAScan},
    {"singlePoint", {"kFPX-Q108", "kMOD-Q190"}, u"mod1/ao0", clockSinglePoints, putOutAScan},
};

// Runs a flow once undisturbed to learn its usual commands, then again with one request or
// allocation refused. A refusal must come out as the expected code, a second try of the same task
// must send the usual commands, and the bench must be clean after the task is gone.
class RefusedTask : public testing::TestWithParam<tFlow>
{
protected:
    struct tOutcome
    {
        int32_t code = 0;
        // A task that destroys itself has nobody to report to.
        bool refusedBeforeItsEnd = false;
    };

    tStatus2 attempt(tTestTask& task)
    {
        // At a second try the task may already have its channels, and adding them again would
        // double them. The settings are simply made once more.
        if (task.task.channels().empty()) task.add(GetParam().channels, GetParam().options);
        GetParam().configure(task);
        GetParam().use(task);
        // The status is taken before the unreserve below, so what attempt returns covers the steps
        // up to here and nothing after them.
        const tStatus2 status = task.stop().unreserve().takeStatus();
        // If the unreserve above was the refused step, this gives it another go. It has a status
        // of its own, which is dropped, so it can't change the result.
        withDroppedStatus([&](tStatus2& own) { task.task.unreserve(own); });
        return status;
    }

    // What the task told the hardware, from an entry of the log on. The runtime then undoes the rest in its own order.
    std::string commandsSince(size_t first) const
    {
        std::string commands;
        // A named copy, because the span in the loop only points into it.
        const std::vector<nSimulation::tLogEntry> log = bench.log();
        // Keeps the order of the commands and routes, as the texts of two tries are compared as a
        // whole. Entries of other kinds are passed over.
        for (const nSimulation::tLogEntry& entry : std::span(log).subspan(first))
            if (entry.request == tRequest::runtimeStep && entry.name.starts_with("reset"))
                break;
            else if (entry.request == tRequest::primitiveOperation)
                commands += entry.target + " " + std::to_string(entry.code) + "\n";
            else if (entry.name.starts_with("connect"))
                commands += entry.name + "\n";
        return commands;
    }

    // A task that has failed gets a second try, and has to do what one does that never failed.
    tOutcome run(const std::function<bool()>& refusalIsPending = [] { return true; })
    {
        // With an empty log, commandsSince(0) covers this task alone.
        bench.clearLog();
        tTestTask task;
        // Braces evaluate from left to right, so the question whether the refusal is still pending
        // comes after the attempt, but before the task is destroyed. A refusal that strikes only
        // in the destructor therefore leaves code 0 and refusedBeforeItsEnd false.
        const tOutcome outcome{attempt(task).code(), !refusalIsPending()};
        if (outcome.code == 0)
        {
            // Filled by the first run that succeeds, which is why both tests begin with a run
            // without refusals.
            if (usualCommands.empty()) usualCommands = commandsSince(0);
            return outcome;
        }
        // Leaves out what the failed try has logged, so that only the second is compared.
        const size_t logged = bench.log().size();
        const tStatus2 again = attempt(task);
        EXPECT_EQ(again.code(), 0) << "at the second try, from " << again.path() << " line " << again.line();
        EXPECT_EQ(commandsSince(logged), usualCommands);
        return outcome;
    }

    void expectCleanAfter(const tOutcome& outcome, int32_t expected)
    {
        // A refusal during the attempt must come out as the expected code. One that came later, or
        // never, must leave 0.
        EXPECT_EQ(outcome.code, outcome.refusedBeforeItsEnd ? expected : 0);
        // At its end a task only deletes its sync domain, and has no second try.
        if (!outcome.refusedBeforeItsEnd)
        {
            // A refused deletion leaves the domain in the service, and expectClean would complain
            // about it. So the service is emptied by hand, for this case only.
            auto& service = bench.states.get<nSimulation::tSyncService>();
            service.domains.clear();
            service.correlators.clear();
        }
        bench.expectClean();
    }

    tTestBench bench{GetParam().products};
    std::string usualCommands;
};

// Some refusals reach the user in the library's own words.
int32_t codeFor(const nSimulation::tLogEntry& refused, int32_t reported)
{
    // The cases below hand back the reported code only if it is the one named there. With any
    // other code the result is scriptedRefusal, and the comparison in expectCleanAfter fails.
    if (refused.request == tRequest::service && refused.target == nSimulation::tSyncService::name)
        return statuses::syncServiceFailed;
    if (refused.name == "getCapabilityByCLSID" && reported == statuses::capabilityDataMissing) return reported;
    // Whatever goes wrong in a module while it is offered a rate.
    if (refused.request == tRequest::storeLookUp && reported == statuses::moduleRefusesRate) return reported;
    return scriptedRefusal;
}

TEST_P(RefusedTask, namesTheRefusedRequestAndCanBeTriedAgain)
{
    for (const tRequest kind : {tRequest::deviceOperation, tRequest::primitiveOperation, tRequest::runtimeStep,
                                tRequest::storeLookUp, tRequest::route, tRequest::service})
    {
        // Shows whether the flow makes requests of this kind at all. If it makes none, there is
        // nothing to refuse.
        ASSERT_EQ(run().code, 0);
        if (bench.count(kind) == 0) continue;
        tOutcome outcome;
        // The first function runs the flow and returns just the code, so the whole outcome goes
        // through a variable outside for the second function, which checks it.
        bench.refuseEachInTurn(
            kind, [&] { return (outcome = run([&] { return bench.isRefusalPending(); })).code; },
            [&](const nSimulation::tLogEntry& refused, int32_t code) {
                expectCleanAfter(outcome, codeFor(refused, code));
            });
    }
}

TEST_P(RefusedTask, namesTheLackOfMemoryAndCanBeTriedAgain)
{
    ASSERT_EQ(run().code, 0);
    // Refuses the first allocation, then the second, and so on. If a run makes 500 of them, the
    // refusal for n = 501 is still pending at its end, and the loop stops there.
    for (uint32_t n = 1; true; ++n)
    {
        SCOPED_TRACE("allocation " + std::to_string(n) + " refused");
        nAllocationScript::refuse(n);
        const tOutcome outcome = run(nAllocationScript::isRefusalPending);
        // Asked after the task's destructor has run, unlike refusedBeforeItsEnd, so it also counts
        // a refusal at the task's end.
        const bool wasRefused = !nAllocationScript::isRefusalPending();
        // Disarmed before the checks, whose own allocations could otherwise be hit.
        nAllocationScript::refuse(0);
        // Has to come before expectCleanAfter, which empties the sync service when the attempt met
        // no refusal, and would hide what an undisturbed run left there.
        if (!wasRefused) bench.expectClean();
        expectCleanAfter(outcome, statuses::outOfMemory);
        if (!wasRefused) break;
    }
}

// The same tests run for four tables, and GoogleTest needs a different prefix for each.
INSTANTIATE_TEST_SUITE_P(AnalogInput, RefusedTask, testing::ValuesIn(inputFlows), testing::PrintToStringParamName());
INSTANTIATE_TEST_SUITE_P(AnalogOutput, RefusedTask, testing::ValuesIn(outputFlows), testing::PrintToStringParamName());

void start(tTestTask& task)
{
    task.start();
}

void detectChanges(tTestTask& task)
{
    // Watches line1 too, although the flows that use this have only line0 as their channel.
    task.set(id::sampleTimingType, values::sampleTimingType::changeDetection)
        .set(id::risingEdgeLines, tVector<tCaseInsensitiveWString>{u"mod1/port0/line0:1"});
}

const tFlow digitalFlows[] = {
    {"changesStreamedOverTwoSegments",
     {"kMOD-Q135", "kMOD-Q199"},
     u"mod1/port0/line0",
     detectChanges,
     start,
     lineInputs},
    {"changesReadByTheHost",
     {"kMOD-Q125", "kMOD-Q199"},
     u"mod1/port0/line0",
     [](tTestTask& task) { detectChanges(task.set(id::inputBufferSize, 0)); },
     start,
     lineInputs},
    {"triggeredSerialOutputOverTheNetwork",
     {"kMOD-Q136", "kMOD-Q201"},
     u"mod1/port0/line0",
     [](tTestTask& task) {
         task.clock(1e3)
             .set(id::startTriggerType, values::triggerType::digitalEdge)
             .set(id::startTriggerFilterEnable, 1);
     },
     putOutAScan,
     lineOutputs},
    {"singlePointsOut", {"kFPX-Q108", "kMOD-Q199"}, u"mod1/port0/line0", clockSinglePoints, putOutAScan, lineOutputs},
};

INSTANTIATE_TEST_SUITE_P(Digital, RefusedTask, testing::ValuesIn(digitalFlows), testing::PrintToStringParamName());

// The last two flows name their counter under rack1 and not under a module.
const tFlow counterFlows[] = {
    {"onDemandOnAModule", {"kMOD-Q197"}, u"mod1/ctr0", [](tTestTask&) {}},
    {"clockedWithStatus",
     {"kMOD-Q197"},
     u"mod1/ctr0",
     [](tTestTask& task) { task.clock(1e3, 4).set(id::counterStatusReporting, values::counterStatusReporting::on); },
     [](tTestTask& task) { task.read(); },
     {.usage = values::usageTypeCI::frequency}},
    {"onTheLinesOfADigitalModule", {"kMOD-Q199"}, u"mod1/ctr0", [](tTestTask&) {}},
    {"onTheTimingChip", {"kMOD-Q123"}, u"rack1/_ctr0", [](tTestTask&) {}},
    {"clockedOnATimingChipThatKeepsTime",
     {"kFPX-Q108"},
     u"rack1/_ctr0",
     [](tTestTask& task) { task.clock(1e5, 4).set(id::sampleClockSource, u"100kHzTimebase"); }},
};

INSTANTIATE_TEST_SUITE_P(Counters, RefusedTask, testing::ValuesIn(counterFlows), testing::PrintToStringParamName());

}
