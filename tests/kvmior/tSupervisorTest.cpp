/*
 * Drives the supervisor's state machine through a probe class whose calls are written to the
 * journal. A supervisor starts at 0, reaches 10 when initialized and 40 when configured, and
 * control codes take it further, to 60 after 1 and 4100. Reset brings it back to 40 by sending the
 * undo codes still owed. The tests compare states, journal lines and the code left in the shared
 * status, which an earlier error turns into a brake on further steps.
 */
#include "fixtures/runtimes.h"
#include "kvrte2u/tRoutingSettings.h"

namespace
{

using nKVMRX100::tSupervisorTraits;

// Code 3 undoes 2, 4101 undoes 4100 and 4 undoes 1. Reset sends them in that order, the reverse of
// the way up.
const tSupervisorTraits allSix{.codes = {1, 4100, 2, 3, 4101, 4}, .goesDownUnderError = true};

class Supervisor : public tRuntimeTest
{
protected:
    // Configures the supervisor, sends the codes and empties the journal.
    void raise(tProbeSupervisor& supervisor, const std::vector<uint32_t>& codes)
    {
        supervisor.initialize(&record, nullptr, status);
        supervisor.bind(*runtime, status);
        supervisor.reserve(status);
        supervisor.configure(status);
        for (const uint32_t code : codes) supervisor.control(code, nullptr, nullptr, status);
        // A failed ASSERT leaves this helper but not the test that called it.
        ASSERT_EQ(status.code(), 0);
        journal.take();
    }

    const tProbeSettings record = probeNamed("a");
};

TEST_F(Supervisor, takesOnlyARecordOfItsOwnClass)
{
    const nKVRTE220::tRoutingSettings foreign;
    tProbeSupervisor supervisor;
    // A missing record and one of another class get the same answer, and the state stays at 0.
    for (const auto* wrong : std::vector<const nKVRTL100::iPrimitiveSettings*>{nullptr, &foreign})
    {
        supervisor.initialize(wrong, nullptr, status);
        EXPECT_EQ(takeCode(), statuses::wrongInterface);
        EXPECT_EQ(supervisor.getState(), 0);
    }
    supervisor.initialize(&record, nullptr, status);
    // The record handed over is the supervisor's own, so copying it onto itself must not lose the
    // label.
    supervisor.setSettings(&supervisor._settings(), status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(supervisor.getState(), 10);
    EXPECT_EQ(supervisor._settings().label, "a");
}

TEST_F(Supervisor, noticesACopyWithoutMemoryBeforeItsClassSeesIt)
{
    tProbeSettings large = record;
    // The hundred words make the copy need memory, which is refused below. The empty journal shows
    // that the probe's own code was not called with a half-made copy.
    large.words.resize(100);
    tProbeSupervisor supervisor;
    nAllocationScript::refuse(1);
    supervisor.initialize(&large, nullptr, status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
    EXPECT_EQ(journal.take(), tLines());
}

TEST_F(Supervisor, reportsAFailedConstructionOnce)
{
    tProbeSupervisor supervisor;
    // Stands for a constructor that ran out of memory. The first initialize hands the error on and
    // stays at 0; the second finds it gone and succeeds.
    report(supervisor._constructionStatus(), statuses::outOfMemory);
    supervisor.initialize(&record, nullptr, status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
    EXPECT_EQ(supervisor.getState(), 0);
    supervisor.initialize(&record, nullptr, status);
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Supervisor, refusesCodesThatItHasNeitherAFlagNorWorkFor)
{
    // Code 402 has no flag either, yet raise demands a clear status after it, so it passes as a
    // code the probe has work for. Refusals carry the source position given here.
    tProbeSupervisor supervisor({.codes = {1, 4100}, .sourceFile = "source\\kvmior\\tProbe", .refusalLine = 259});
    raise(supervisor, {1, 4100, 402});

    // A refused code on the way down moves the state all the same.
    for (const auto& [code, state] : {std::pair{5, 60}, {2, 60}, {4101, 50}})
    {
        supervisor.control(code, nullptr, nullptr, status);
        EXPECT_STREQ(status.path(), "source\\kvmior\\tProbe");
        EXPECT_EQ(status.line(), 259u);
        EXPECT_EQ(takeCode(), statuses::notSupported);
        EXPECT_EQ(supervisor.getState(), state);
    }
}

TEST_F(Supervisor, resetSendsTheUndoCodesThatAreOwedAndFlagged)
{
    // An undo code is sent if its step was taken, has not been undone yet and the undo code is
    // flagged. After 1, 4100 and 4101 only 4 is owed; with flags 1, 2 and 4, the missing 3 is
    // skipped. The state returns to 40 even if nothing is sent.
    const struct
    {
        tSupervisorTraits traits;
        std::vector<uint32_t> sent;
        tLines undone;
    } cases[] = {{allSix, {1, 4100, 2}, {"a 3 (reset)", "a 4101 (reset)", "a 4 (reset)"}},
                 {allSix, {1, 4100}, {"a 4101 (reset)", "a 4 (reset)"}},
                 {allSix, {1, 4100, 4101}, {"a 4 (reset)"}},
                 {allSix, {}, {}},
                 {{.codes = {1, 2, 4}}, {1, 2}, {"a 4 (reset)"}},
                 {{.codes = {1, 4100}}, {1, 4100}, {}}};
    for (const auto& [traits, sent, undone] : cases)
    {
        tProbeSupervisor supervisor(traits);
        raise(supervisor, sent);
        supervisor.reset(status);
        EXPECT_EQ(takeCode(), 0);
        EXPECT_EQ(journal.take(), undone);
        EXPECT_EQ(supervisor.getState(), 40);
    }
}

TEST_F(Supervisor, resetGoesOnAfterAFailureAndReportsTheFirst)
{
    tProbeSupervisor supervisor;
    raise(supervisor, {1, 4100, 2});
    // Two of three undo codes fail. The third is sent all the same, the first failure is the one
    // reported, and the 1 that follows is accepted as a fresh start.
    journal.failures = {{"a 3 (reset)", statuses::internalFault}, {"a 4101 (reset)", statuses::notSupported}};
    supervisor.reset(status);
    EXPECT_EQ(takeCode(), statuses::internalFault);

    supervisor.control(1, nullptr, nullptr, status);
    EXPECT_EQ(journal.take(), (tLines{"a 3 (reset)", "a 4101 (reset)", "a 4 (reset)", "a 1"}));
}

TEST_F(Supervisor, underAnErrorGoesDownOnlyIfItsClassSaysSo)
{
    for (const bool goesDown : {true, false})
    {
        tProbeSupervisor supervisor({.codes = allSix.codes, .goesDownUnderError = goesDown});
        raise(supervisor, {1, 4100});
        report(status, scriptedRefusal);

        // With an error pending, the steps upwards and reset do nothing, so the state stays at 60
        // in both rounds.
        supervisor.initialize(&record, nullptr, status);
        supervisor.bind(*runtime, status);
        supervisor.reserve(status);
        supervisor.configure(status);
        supervisor.control(2, nullptr, nullptr, status);
        supervisor.reset(status);
        EXPECT_EQ(supervisor.getState(), 60);

        // Going down, the state moves from 60 to 50, but the journal below has no line for 4101:
        // under an error the probe's own control is not called.
        supervisor.control(4101, nullptr, nullptr, status);
        EXPECT_EQ(supervisor.getState(), goesDown ? 50 : 60);
        supervisor.unconfigure(status);
        supervisor.unreserve(status);
        supervisor.unbind(status);
        EXPECT_EQ(supervisor.getState(), goesDown ? 10 : 60);
        EXPECT_EQ(journal.take(), (goesDown ? tLines{"a unconfigure", "a unreserve", "a unbind"} : tLines()));
        // The steps on the way down must not replace the error that was there first.
        EXPECT_EQ(takeCode(), scriptedRefusal);
    }
}

}
