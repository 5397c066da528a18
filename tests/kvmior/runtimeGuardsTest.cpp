/*
 * Checks the two ways in which runtime steps are undone: guards that each undo one transition at
 * the end of their scope, and a private runtime that takes itself down. The order of steps is read
 * from the simulation's operations or from the journal, the outcome from a status shared within
 * the test. Taking the code also empties that status, which lets the next part start without an
 * error.
 */
#include "kvmior/tScopedRuntimeTransition.h"

#include "fixtures/runtimes.h"
#include "kvmior/tPrivateRuntime.h"

namespace
{

using namespace nKVMRX100;
using RuntimeGuards = tRuntimeTest;

TEST_F(RuntimeGuards, transitionsAreUndoneInReverseAlsoAfterAnError)
{
    const uint32_t id = addSimulated("a");
    bringUp();
    // One of the undoing steps fails, to show that those after it still run.
    simulation.answer("a", 4101, {}, statuses::internalFault);
    {
        const tScopedRuntimeTransition committed(runtime.get(), id, 1, status);
        const tScopedRuntimeTransition withoutUndo(runtime.get(), id, 463, status);
        const tScopedRuntimeTransition prepared(runtime.get(), id, 4100, status);
        const tScopedRuntimeTransition started(runtime.get(), id, 2, status);
        report(status, scriptedRefusal);
        const tScopedRuntimeTransition tooLate(runtime.get(), id, 1, status);
    }
    // 2 is undone by 3, 4100 by 4101 and 1 by 4, while 463 has no counterpart. tooLate met an
    // error in the status, so it neither acts nor undoes.
    EXPECT_EQ(takeOperations(), (tLines{"a 1", "a 463", "a 4100", "a 2", "a 3", "a 4101", "a 4"}));
    EXPECT_EQ(takeCode(), scriptedRefusal);

    // The unnamed guard ends with this statement. No earlier error stands in the way now, so the
    // failure of 4101 gets through.
    tScopedRuntimeTransition(runtime.get(), id, 4100, status);
    EXPECT_EQ(takeCode(), statuses::internalFault);
}

TEST_F(RuntimeGuards, aTransitionThatDidNotHappenIsNotUndone)
{
    const uint32_t id = addSimulated("a");
    bringUp();
    tScopedRuntimeTransition(nullptr, id, 1, status);
    tScopedRuntimeTransition(runtime.get(), noRuntimePrimitiveID, 1, status);
    EXPECT_EQ(takeCode(), 0);

    simulation.refuse(tRequest::primitiveOperation, 1, scriptedRefusal);
    tScopedRuntimeTransition(runtime.get(), id, 1, status);
    EXPECT_EQ(takeCode(), scriptedRefusal);
    // The refused step was tried, but no 4 follows it.
    EXPECT_EQ(takeOperations(), tLines{"a 1"});
}

TEST_F(RuntimeGuards, aPrivateRuntimeComesDownFromAnyState)
{
    // Teardown covers what was reached: a failed configure is not unconfigured, and after a failed
    // bind nothing is left to undo. A step that fails during teardown doesn't stop the ones behind
    // it.
    const struct
    {
        const char* failingStep;
        bool started;
        tLines teardown;
    } cases[] = {{"a unconfigure", true, {"a unconfigure", "a unreserve", "a unbind"}},
                 {"a unbind", false, {"a unreserve", "a unbind"}},
                 {"a configure", true, {"a unreserve", "a unbind"}},
                 {"a bind", true, {}}};
    for (const auto& [failingStep, started, teardown] : cases)
    {
        journal.failures = {{failingStep, scriptedRefusal}};
        tPrivateRuntime own(status);
        tProbeSettings record = probeNamed("a");
        own.add(record, tProbeSupervisor::className, status);
        own.applyChanges(status);
        own.runtime().commit(status);
        if (started) own.runtime().start(status);
        // Drops the steps of building up, so that the comparison sees the teardown alone.
        journal.take();

        own.takeDown(status);
        EXPECT_EQ(journal.take(), teardown) << failingStep;
        EXPECT_EQ(takeCode(), scriptedRefusal) << failingStep;
    }
}

}
