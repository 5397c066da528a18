/*
 * Binds settings managers to a task that records what reaches it, and checks what commits,
 * withdrawals and destruction leave there. A manager has to be bound before it is committed; its
 * first commit adds a record and later ones update it, until uncommit or the manager's end takes
 * the record out. The fixture's status runs through the calls of a test, and an error left in it
 * keeps the next commit from adding. The results are read from the task's records and from the
 * count of its primitive IDs.
 */
#include "kvmior/records/tSettingsManager.h"

#include "fixtures/runtimes.h"
#include "kvaqxfu/tTaskRecords.h"
#include "kvmior/tPrivateRuntime.h"

namespace
{

using nKVRTL100::tEnvironmentID;
using tManager = tSettingsManager<tProbeSettings>;

// Stands in for the task but keeps real records, since both overrides pass the call on to the base
// class. Updates are noted with their mode, and a removal can be made to fail.
struct tRecordingTask : nKVEXL200::tTaskRecords
{
    void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings& record, const tEnvironmentID& environment,
                                 uint32_t mode, tStatus2& status) override
    {
        updateModes.push_back(mode);
        tTaskRecords::updatePrimitiveSettings(record, environment, mode, status);
    }
    void removePrimitiveSettings(uint32_t id, const tEnvironmentID& environment, tStatus2& status) override
    {
        // The refusal is in the status before the base class gets it, so the base removal starts
        // with an error.
        if (refusesToRemove) report(status, scriptedRefusal);
        tTaskRecords::removePrimitiveSettings(id, environment, status);
    }

    std::vector<uint32_t> updateModes;
    bool refusesToRemove = false;
};

class SettingsManager : public testing::Test
{
protected:
    void bind(tManager& manager) { manager.initialize(task, tEnvironmentID::userMode(), "supervisor", status); }

    tRecordingTask task;
    tStatus2 status;
};

TEST_F(SettingsManager, addsItsRecordOnceAndUpdatesItFromThenOn)
{
    tManager manager;
    bind(manager);
    manager.commit(status);
    manager.settings.label = "changed";
    manager.commit(status);

    EXPECT_EQ(status.code(), 0);
    // Two commits leave one mode: the first added the record and so didn't pass through
    // updatePrimitiveSettings. The 1 is what commit passes when no mode is given.
    EXPECT_EQ(task.updateModes, std::vector<uint32_t>{1});
    ASSERT_EQ(task.records().size(), 1u);
    const nKVRTL100::tPrimitiveSpecification& record = task.records()[0];
    EXPECT_EQ(record.id, manager.getSettingsID());
    EXPECT_EQ(record.supervisorClassName, "supervisor");
    EXPECT_EQ(record.environment, tEnvironmentID::userMode());
    EXPECT_EQ(castTo<tProbeSettings>(record.settings.get())->label, "changed");
}

TEST_F(SettingsManager, withdrawsItsOwnRecordAmongThoseOfOneName)
{
    tManager first, second;
    for (tManager* manager : {&first, &second})
    {
        // Both are bound under the same name and environment, which leaves the ID as the one thing
        // to tell their records by.
        bind(*manager);
        manager->commit(tUpdateMode::plain, status);
    }
    second.uncommit(status);
    ASSERT_EQ(task.records().size(), 1u);
    EXPECT_EQ(task.records()[0].id, first.getSettingsID());

    // Once withdrawn, the manager has to add its record again, as an update would find none.
    second.commit(tUpdateMode::plain, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.records().size(), 2u);
}

TEST_F(SettingsManager, givesItsIDBackAndTheRecordGoesWithIt)
{
    {
        tManager bound, neverBound;
        bind(bound);
        bound.commit(tUpdateMode::plain, status);
        EXPECT_EQ(task.primitiveIDs().count(), 1u);
        neverBound.commit(tUpdateMode::plain, status);
        EXPECT_EQ(status.code(), statuses::missingObject);
    }
    EXPECT_EQ(task.primitiveIDs().count(), 0u);
    EXPECT_TRUE(task.records().empty());
}

TEST_F(SettingsManager, givesItsIDBackThoughWithdrawingTheRecordFails)
{
    task.refusesToRemove = true;
    {
        tManager boundAgain, destroyed;
        for (tManager* manager : {&boundAgain, &destroyed})
        {
            bind(*manager);
            manager->commit(status);
        }
        // Binding again first has to withdraw the earlier record, and that is refused. The ID goes
        // back all the same and no new one is taken, so the one still counted belongs to the other
        // manager.
        bind(boundAgain);
        EXPECT_EQ(status.code(), scriptedRefusal);
        EXPECT_EQ(task.primitiveIDs().count(), 1u);
    }
    EXPECT_EQ(task.primitiveIDs().count(), 0u);
}

TEST_F(SettingsManager, boundAgainItLeavesNothingOfTheEarlierBinding)
{
    tManager manager;
    for (int i = 0; i < 2; ++i)
    {
        bind(manager);
        manager.commit(tUpdateMode::plain, status);
    }
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.primitiveIDs().count(), 1u);
    ASSERT_EQ(task.records().size(), 1u);
    EXPECT_EQ(task.records()[0].id, manager.getSettingsID());
}

TEST_F(SettingsManager, alsoTakesItsRecordOutOfARuntimeOfOurOwn)
{
    // Declared before the runtime, so that it is destroyed after it.
    const nSimulation::tSimulation simulation;
    nKVMRX100::tPrivateRuntime own(status);
    {
        tManager manager;
        manager.initialize(own.manager(), tEnvironmentID::kernelMode(), "supervisor", status);
        manager.commit(status);
    }
    const auto changes = own.changes().changes();
    // One change comes from the commit and one from the manager's destructor, both with the same
    // ID.
    ASSERT_EQ(changes.size(), 2u);
    EXPECT_EQ(changes[1].kind, nKVRTL100::tChangeList::tKind::remove);
    EXPECT_EQ(changes[1].primitive.id, changes[0].primitive.id);
    EXPECT_EQ(status.code(), 0);
}

TEST_F(SettingsManager, addsAgainAfterAnAddThatFailed)
{
    tManager manager;
    bind(manager);
    // With an error already in the status, commit must not add, nor take the record for added.
    report(status, scriptedRefusal);
    manager.commit(tUpdateMode::plain, status);
    EXPECT_FALSE(manager.isAdded());

    status.clear();
    nAllocationScript::refuse(1);
    manager.commit(tUpdateMode::plain, status);
    manager.uncommit(status);
    // Reads the code and empties the status in one step, so that the last commit starts without an
    // error. One record at the end shows that neither failed try left its own behind.
    EXPECT_EQ(std::exchange(status, {}).code(), statuses::outOfMemory);
    manager.commit(tUpdateMode::plain, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.records().size(), 1u);
}

}
