/*
 * Exercises the template that ties one settings record to a runtime and a change list. Binding
 * takes an ID from the runtime; the first apply then records an add, later ones record updates,
 * and withdrawing records a removal if an add is outstanding. Releasing withdraws and gives the ID
 * back, which the destructor does too. The tests judge this by the recorded changes and by trying
 * to free the ID themselves. The variant for routes answers for its ID and refuses the rest.
 */
#include "kvmior/tRuntimeSettingsManager.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/runtimes.h"
#include "kvmior/tPrimitiveSettingsManager.h"

namespace
{

using namespace nKVMRX100;
using nKVRTL100::tEnvironmentID;
using tManager = tRuntimeSettingsManager<tProbeSettings>;

class RuntimeSettingsManager : public tRuntimeTest
{
protected:
    void bind(iRuntimeSettingsManager& manager)
    {
        manager.initialize(runtime.get(), &changes, tEnvironmentID::kernelMode(), tProbeSupervisor::className, status);
    }

    tLines changeLines() const
    {
        tLines lines;
        // The kind serves as an index, so its values must stay 0 for add, 1 for update and 2 for
        // remove. The number after it is the update mode, as in "update 8".
        for (const auto& change : changes.changes())
            lines.push_back(std::array{"add ", "update ", "remove "}[static_cast<int>(change.kind)] +
                            std::to_string(change.updateMode));
        return lines;
    }

    // Gives it back if it is.
    bool isStillHandedOut(uint32_t id)
    {
        // A separate status keeps the expected failure to free an ID out of the fixture's status.
        tStatus2 own;
        runtime->freeRuntimePrimitiveID(id, own);
        return !own.isError();
    }
};

TEST_F(RuntimeSettingsManager, addsThenUpdatesAndWithdrawsWhenDestroyed)
{
    uint32_t id = 0;
    {
        tManager manager;
        bind(manager);
        id = manager.getRuntimePrimitiveID(status);
        // Nothing has been added yet, so this leaves no trace: the list checked below starts with
        // the add.
        manager.withdraw(status);
        manager.getSettings().label = "first";
        // The mode of a first apply is not recorded: 7 ends up as "add 0", while the 8 of the
        // second gives "update 8".
        manager.apply(7, status);
        manager.getSettings().label = "second";
        manager.apply(8, status);
        runtime->applyChangeList(changes, status);
        EXPECT_EQ(journal.take(), (tLines{"first settings", "second settings"}));
        EXPECT_NE(runtime->getPrimitiveSupervisor(id, status), nullptr);
    }
    // The manager is gone by now, so the removal and the freed ID are the work of its destructor.
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(changeLines(), (tLines{"add 0", "update 8", "remove 0"}));
    EXPECT_EQ(changes.changes().back().primitive.id, id);
    EXPECT_FALSE(isStillHandedOut(id));
}

TEST_F(RuntimeSettingsManager, addsAgainAfterAFailedAddAndAfterWithdrawing)
{
    tManager manager;
    bind(manager);
    // An add that could not be recorded must not count as done, or the next apply would record an
    // update for a primitive that was never added.
    nAllocationScript::refuse(1);
    manager.apply(1, status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
    manager.apply(1, status);
    manager.withdraw(status);
    // With the removal already recorded, a second one has nothing to do. The list holds one
    // "remove 0".
    manager.withdraw(status);
    manager.apply(1, status);
    EXPECT_EQ(changeLines(), (tLines{"add 0", "remove 0", "add 0"}));
}

TEST_F(RuntimeSettingsManager, releaseNeedsACleanStatusAndFreesTheIDEvenWhenWithdrawingFails)
{
    tManager manager;
    bind(manager);
    const uint32_t id = manager.getRuntimePrimitiveID(status);
    // So that the removal needs memory.
    for (int i = 0; i < 4; ++i) manager.apply(0, status);

    // Under an earlier error release does nothing, so the ID is still the same after the status is
    // cleared.
    report(status, scriptedRefusal);
    manager.release(status);
    status.clear();
    EXPECT_EQ(manager.getRuntimePrimitiveID(status), id);

    // The removal would be the fifth change, after one add and three updates, and finds no memory.
    // The ID must go back to the runtime regardless, or it would stay taken.
    nAllocationScript::refuse(1);
    manager.release(status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
    EXPECT_EQ(manager.getRuntimePrimitiveID(status), noRuntimePrimitiveID);
    EXPECT_FALSE(isStillHandedOut(id));
}

TEST_F(RuntimeSettingsManager, bindingAgainEndsTheEarlierBinding)
{
    tManager manager;
    bind(manager);
    const uint32_t earlier = manager.getRuntimePrimitiveID(status);
    manager.apply(0, status);
    bind(manager);
    manager.apply(0, status);
    EXPECT_EQ(changeLines(), (tLines{"add 0", "remove 0", "add 0"}));
    // The second binding may have been given the same number as the first, so the earlier ID is
    // looked up after this one has been released too.
    manager.release(status);
    EXPECT_FALSE(isStillHandedOut(earlier));
}

TEST_F(RuntimeSettingsManager, takesNoIDWithoutARuntimeAndAppliesNothingUnbound)
{
    tManager manager;
    manager.release(status);
    EXPECT_EQ(takeCode(), 0);
    manager.apply(0, status);
    EXPECT_EQ(takeCode(), statuses::missingObject);

    // Without a runtime there is nobody to ask for an ID, so the 5 set here stays and the recorded
    // add carries it. Release then resets it.
    manager.getSettings().setRuntimePrimitiveID(5, status);
    manager.initialize(nullptr, &changes, {}, "any", status);
    manager.apply(0, status);
    manager.release(status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(manager.getRuntimePrimitiveID(status), noRuntimePrimitiveID);
    EXPECT_EQ(changes.changes().front().primitive.id, 5u);
}

TEST_F(RuntimeSettingsManager, staysUnboundWithoutANewIDSoThatAnEarlierOneIsNotUsed)
{
    tManager manager;
    // If the failed binding went on with this leftover 5, apply would record a change for a
    // primitive that is not the manager's.
    manager.getSettings().setRuntimePrimitiveID(5, status);
    nAllocationScript::refuse(1);
    manager.initialize(runtime.get(), &changes, {}, "any", status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
    manager.apply(0, status);
    EXPECT_EQ(takeCode(), statuses::missingObject);
    EXPECT_EQ(changeLines(), tLines());
}

TEST_F(RuntimeSettingsManager, reportsEveryRefusedAllocation)
{
    // Runtime, list and manager are made inside the function, so one run leaves nothing to the
    // next. Two applies take it through the add and the update, and release through the removal.
    expectEveryRefusedAllocationReported([] {
        tStatus2 own;
        const auto ownRuntime = nKVRTL110::tRuntimeFactory::createRuntime("", own);
        nKVRTL100::tChangeList list;
        tManager manager;
        manager.initialize(ownRuntime.get(), &list, {}, tProbeSupervisor::className, own);
        manager.apply(0, own);
        manager.apply(0, own);
        manager.release(own);
        return own.code();
    });
}

TEST_F(RuntimeSettingsManager, ofARouteTellsOnlyItsID)
{
    tPrimitiveSettingsManager owner(u"", *runtime, changes);
    tRuntimeSettingsManager<nKVRTE220::tRouteSpecifier> manager;
    manager.getSettings().initialize(owner, status);
    EXPECT_EQ(manager.getRuntimePrimitiveID(status),
              manager.getSettings().getCommitControlOperation(status).runtimePrimitiveID);

    // These operations are refused with notSupported, and asking for the settings gives null as
    // well.
    const std::function<void()> refused[] = {[&] { bind(manager); }, [&] { manager.apply(0, status); },
                                             [&] { manager.withdraw(status); }, [&] { manager.release(status); },
                                             [&] { EXPECT_EQ(manager.getPrimitiveSettings(status), nullptr); }};
    for (const auto& operation : refused)
    {
        operation();
        EXPECT_EQ(takeCode(), statuses::notSupported);
    }
}

TEST_F(RuntimeSettingsManager, answersTheKeysOfItsInterfaceAndItsClass)
{
    tManager manager;
    tRuntimeSettingsManager<nKVRTE220::tRouteSpecifier> route;
    EXPECT_EQ(manager.___CPPKRLDynamicCast(&tManager::___classID), &manager);
    // The interface may lie at another address than the object, so this compares with null and not
    // with the manager.
    EXPECT_NE(manager.___CPPKRLDynamicCast(&iRuntimeSettingsManager::___classID), nullptr);
    EXPECT_NE(route.___CPPKRLDynamicCast(&iRuntimeSettingsManager::___classID), nullptr);
    // Each instantiation has a class key of its own, so the one for probe settings does not fit a
    // route.
    EXPECT_EQ(route.___CPPKRLDynamicCast(&tManager::___classID), nullptr);
}

}
