/*
 * Checks how a settings manager keeps one record in a task: the first successful commit adds it
 * under the manager's own ID, later ones send updates, and the manager's end withdraws both record
 * and ID. The fixture owns the task and the status, and the managers are locals of the tests, so
 * the task outlives them. The status carries errors from one call into the next, which the last
 * test relies on.
 */
#include "kvmiox/tSettingsManager.h"

#include "fixtures/runtimes.h"
#include "kvaqxfu/tTaskRecords.h"

namespace
{

using nKVRTL100::tEnvironmentID;
using tManager = nKVMEX100::tSettingsManager<tProbeSettings>;

// The base class does the real bookkeeping; only the mode is noted, so that a test can tell an
// update from an add, which leaves no entry.
struct tRecordingTask : nKVEXL200::tTaskRecords
{
    void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings& record, const tEnvironmentID& environment,
                                 uint32_t mode, tStatus2& status) override
    {
        updateModes.push_back(mode);
        tTaskRecords::updatePrimitiveSettings(record, environment, mode, status);
    }

    std::vector<uint32_t> updateModes;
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
    manager.commit(7, status);
    manager.settings.label = "changed";
    manager.commit(8, status);

    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.updateModes, std::vector<uint32_t>{8});
    ASSERT_EQ(task.records().size(), 1u);
    const nKVRTL100::tPrimitiveSpecification& record = task.records()[0];
    EXPECT_EQ(record.id, manager.getSettingsID());
    EXPECT_EQ(record.supervisorClassName, "supervisor");
    EXPECT_EQ(record.environment, tEnvironmentID::userMode());
    EXPECT_EQ(castTo<tProbeSettings>(record.settings.get())->label, "changed");
}

TEST_F(SettingsManager, givesItsIDBackAndTheRecordGoesWithIt)
{
    {
        tManager bound, neverBound;
        bind(bound);
        bound.commit(0, status);
        EXPECT_EQ(task.primitiveIDs().count(), 1u);
        neverBound.commit(0, status);
        EXPECT_EQ(status.code(), statuses::missingObject);
    }
    EXPECT_EQ(task.primitiveIDs().count(), 0u);
    EXPECT_TRUE(task.records().empty());
}

TEST_F(SettingsManager, boundAgainItLeavesNothingOfTheEarlierBinding)
{
    tManager manager;
    for (int i = 0; i < 2; ++i)
    {
        bind(manager);
        manager.commit(0, status);
    }
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.primitiveIDs().count(), 1u);
    ASSERT_EQ(task.records().size(), 1u);
    EXPECT_EQ(task.records()[0].id, manager.getSettingsID());
}

TEST_F(SettingsManager, addsAgainAfterAnAddThatFailed)
{
    tManager manager;
    bind(manager);
    report(status, scriptedRefusal);
    manager.commit(0, status);
    EXPECT_FALSE(manager.isAdded());

    // Without the clear the commit would stop at the old error, as above, and never get to the
    // allocation that is refused here.
    status.clear();
    nAllocationScript::refuse(1);
    manager.commit(0, status);
    // The exchange also empties the status, so the third commit starts without an error and can
    // succeed.
    EXPECT_EQ(std::exchange(status, {}).code(), statuses::outOfMemory);
    manager.commit(0, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.records().size(), 1u);
}

}
