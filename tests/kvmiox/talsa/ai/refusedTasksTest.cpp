// Whole tasks, from their channels' names to their end, with any one thing that they ask for refused.
#include "fixtures/tasks.h"

namespace id = attributes;

namespace
{

// One row of the suite: which products are on the bench, which channels the task reads and how it
// is timed. The name becomes part of the test's name, so it must be unique and made of letters and
// digits.
struct tFlow
{
    const char* name;
    std::vector<std::string> products;
    const char16_t* channels;
    void (*configure)(tTestTask&);
};

const tFlow flows[] = {
    {"onDemandWithAutoZero", {"kMOD-Q153"}, u"mod1/ai0", [](tTestTask&) {}},
    {"finiteOverTwoSegments",
     {"kMOD-Q135", "kMOD-Q142", "", "", "", "", "", "", "kMOD-Q155"},
     u"mod1/ai0:1, mod2/ai0",
     [](tTestTask& task) { task.clock(1e3, 4); }},
    {"continuousDeltaSigmaOverTheNetwork", {"kMOD-Q136", "kMOD-Q169"}, u"mod1/ai0", [](tTestTask& task) { task.clock(10e3); }},
    {"finiteOnAController", {"kFPX-Q108", "kMOD-Q142"}, u"mod1/ai0", [](tTestTask& task) { task.clock(1e3, 4); }},
    {"singlePoint", {"kFPX-Q108", "kMOD-Q142"}, u"mod1/ai0",
     [](tTestTask& task) { task.clock(1e3).set(id::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint); }},
};

class RefusedTask : public testing::TestWithParam<tFlow>
{
protected:
    // Tells whether the refusal had come before the task began to destroy itself, which has nobody to report to.
    int32_t run(const std::function<bool()>& isPending = [] { return false; })
    {
        tTestTask task(GetParam().channels);
        GetParam().configure(task);
        task.read();
        task.stop().unreserve();
        // The code is taken before the second unreserve, so nothing that this meets can change it.
        // Whether a refusal is still pending has to be asked here too, before the task's
        // destructor runs at the end of the scope.
        const int32_t code = task.takeCode();
        withDroppedStatus([&](tStatus2& own) { task.task.unreserve(own); });
        cameInTime = !isPending();
        return code;
    }

    tTestBench bench{GetParam().products};
    bool cameInTime = false;
};

TEST_P(RefusedTask, namesTheRefusedRequestAndLeavesNothingBehind)
{
    for (const tRequest kind : {tRequest::deviceOperation, tRequest::primitiveOperation, tRequest::runtimeStep,
                                tRequest::storeLookUp, tRequest::route, tRequest::service})
    {
        bench.clearLog();
        // An undisturbed run shows that the flow works and fills the log with its requests. Kinds
        // that it doesn't use are skipped.
        ASSERT_EQ(run(), 0);
        if (bench.count(kind) == 0) continue;
        bench.refuseEachInTurn(
            kind, [&] { return run([&] { return bench.isRefusalPending(); }); },
            [&](const nSimulation::tLogEntry&, int32_t code) {
                // A refusal met during destruction has no code to compare, but the bench must be
                // clean even then.
                if (cameInTime) EXPECT_EQ(code, scriptedRefusal);
                bench.expectClean();
            });
    }
}

TEST_P(RefusedTask, namesTheLackOfMemoryAndLeavesNothingBehind)
{
    ASSERT_EQ(run(), 0);
    // Refuses the first allocation, then the second, and so on, until a run ends with the refusal
    // still pending. A flow with 40 allocations thus runs 41 times here. The first failure ends
    // the loop too.
    for (uint32_t n = 1; !HasFailure(); ++n)
    {
        SCOPED_TRACE("allocation " + std::to_string(n) + " refused");
        bench.clearLog();
        nAllocationScript::refuse(n);
        const int32_t code = run(nAllocationScript::isRefusalPending);
        // Must be read before refuse(0) clears it, and that has to come before the checks, which
        // may allocate memory themselves.
        const bool wasRefused = !nAllocationScript::isRefusalPending();
        nAllocationScript::refuse(0);

        EXPECT_EQ(code, cameInTime ? statuses::outOfMemory : 0);
        bench.expectClean();
        if (!wasRefused) break;
    }
}

INSTANTIATE_TEST_SUITE_P(AnalogInput, RefusedTask, testing::ValuesIn(flows), [](const auto& row) { return row.param.name; });

}
