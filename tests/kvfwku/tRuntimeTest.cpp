#include "fixtures/descriptionText.h"
#include "fixtures/runtimes.h"
#include "kvfwku/parameterBlocks.h"
#include "sim/resources.h"

namespace
{

using namespace nKVRTL100;
using nKVRTL110::tRuntimeFactory;

// Reads a word more, or a word less, than it wrote.
struct tLopsidedSettings : tSettingsRecord<tLopsidedSettings>
{
    uint32_t wordsWritten = 1;
    void fields(tFields& f)
    {
        for (uint32_t i = 0, word = 0; i < wordsWritten; ++i) f(word);
    }
};
const tRegistration<tLopsidedSettings> lopsided{"nTests::tLopsidedSettings"};

class Runtime : public tRuntimeTest
{
protected:
    uint32_t addInThisProcess(const tProbeSettings& record)
    {
        return add(record, tProbeSupervisor::className, tEnvironmentID::userMode());
    }
    tProbeSupervisor* probe(uint32_t id)
    {
        return castTo<tProbeSupervisor>(runtime->getPrimitiveSupervisor(id, status));
    }

    // Another runtime, committed with a primitive on one of the rack's resources.
    std::unique_ptr<nKVRTL110::iRuntime> holdEngine(int32_t index, std::string_view name = "Engine")
    {
        nSimulation::playSupervisor(simulation, "engine");
        auto other = tRuntimeFactory::createRuntime("", status);
        tProbeSettings record;
        record.resource.assign(rack.guid, name, index, status);
        record.setRuntimePrimitiveID(other->allocateRuntimePrimitiveID(status), status);
        tChangeList list;
        list.addPrimitiveSettings(record, "engine", tEnvironmentID::kernelMode(), status);
        other->applyChangeList(list, status);
        other->commit(status);
        return other;
    }
};

TEST_F(Runtime, takesTheDriversSideUpFirstAndDownLast)
{
    addInThisProcess(probeNamed("user"));
    add(probeNamed("a"));
    add(probeNamed("b"));
    runtime->applyChangeList(changes, status);
    EXPECT_EQ(state(), 1);
    journal.take();

    using tRuntime = nKVRTL110::tRuntime;
    const struct
    {
        void (tRuntime::*step)(tStatus2&);
        int32_t state;
        tLines work;
    } steps[] = {{&tRuntime::commit, 2, {"a bind", "b bind", "user bind", "a reserve", "b reserve", "user reserve"}},
                 {&tRuntime::commit, 2, {}},
                 {&tRuntime::start, 3, {"a configure", "b configure", "user configure"}},
                 {&tRuntime::postStart, 4, {}},
                 {&tRuntime::stop, 2, {"user unconfigure", "b unconfigure", "a unconfigure"}},
                 {&tRuntime::stop, 2, {}},
                 {&tRuntime::uncommit,
                  1,
                  {"user unreserve", "b unreserve", "a unreserve", "user unbind", "b unbind", "a unbind"}},
                 {&tRuntime::stop, 1, {}}};
    for (const auto& expected : steps)
    {
        std::invoke(expected.step, runtime, status);
        EXPECT_EQ(takeCode(), 0);
        EXPECT_EQ(state(), expected.state);
        EXPECT_EQ(journal.take(), expected.work);
    }
    runtime->start(status);
    EXPECT_EQ(takeCode(), statuses::internalFault);
}

TEST_F(Runtime, aFailedStepUndoesItselfAndLeavesTheEarlierOnesStanding)
{
    for (const char* label : {"a", "b", "c"}) add(probeNamed(label));
    runtime->applyChangeList(changes, status);
    runtime->commit(status);
    journal.take();
    journal.failures = {{"b configure", scriptedRefusal}, {"b unconfigure", statuses::internalFault}};

    runtime->start(status);
    EXPECT_EQ(takeCode(), scriptedRefusal);
    EXPECT_EQ(journal.take(), (tLines{"a configure", "b configure", "b unconfigure", "a unconfigure"}));
    EXPECT_EQ(state(), -1);

    runtime->recoverFromFailure(status);
    EXPECT_EQ(state(), 2);
    journal.failures.clear();
    runtime->start(status);
    EXPECT_EQ(state(), 3);
}

TEST_F(Runtime, onlyWhatIsStreamedReachesTheDriversSide)
{
    tProbeSettings record;
    record.words = {7, 8};
    record.localOnly = 9;
    const uint32_t far = add(record);
    const uint32_t near = addInThisProcess(record);
    bringUp();
    ASSERT_EQ(status.code(), 0);
    EXPECT_EQ(probe(far)->_settings().words, record.words);
    EXPECT_EQ(probe(far)->_settings().getRuntimePrimitiveID(status), far);
    EXPECT_EQ(probe(far)->_settings().localOnly, 0u);
    EXPECT_EQ(probe(near)->_settings().localOnly, 9u);
}

TEST_F(Runtime, refusesARecordThatDoesNotReadWhatItWrites)
{
    for (const uint32_t words : {0, 2})
    {
        tLopsidedSettings record;
        record.wordsWritten = words;
        record.setRuntimePrimitiveID(runtime->allocateRuntimePrimitiveID(status), status);
        changes.addPrimitiveSettings(record, tProbeSupervisor::className, tEnvironmentID::kernelMode(), status);
        bringUp();
        EXPECT_EQ(takeCode(), statuses::internalFault);
    }
}

TEST_F(Runtime, aChangeListUpdatesAndRemovesOnceTheRuntimeIsDown)
{
    const uint32_t kept = add(probeNamed("a"));
    const uint32_t removed = addSimulated("gone");
    bringUp();
    journal.take();

    tProbeSettings changed = probeNamed("changed");
    changed.setRuntimePrimitiveID(kept, status);
    changes.updatePrimitiveSettings(changed, tEnvironmentID::kernelMode(), 1, status);
    changes.removePrimitiveSettings(removed, tEnvironmentID::kernelMode(), status);
    changes.removePrimitiveSettings(removed, tEnvironmentID::kernelMode(), status);
    runtime->applyChangeList(changes, status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(state(), 1);
    EXPECT_EQ(journal.take(), (tLines{"a unconfigure", "a unreserve", "a unbind", "changed settings"}));
    EXPECT_EQ(runtime->getPrimitiveSupervisor(removed, status), nullptr);
}

TEST_F(Runtime, aChangeListThatFailsAddsNothing)
{
    const uint32_t earlier = add(probeNamed("a"));
    bringUp();
    const uint32_t added = add(probeNamed("b"));
    tProbeSettings neverAdded;
    neverAdded.setRuntimePrimitiveID(runtime->allocateRuntimePrimitiveID(status), status);
    changes.updatePrimitiveSettings(neverAdded, tEnvironmentID::kernelMode(), 1, status);

    runtime->applyChangeList(changes, status);
    EXPECT_EQ(takeCode(), statuses::internalFault);
    EXPECT_EQ(state(), -1);
    EXPECT_NE(probe(earlier), nullptr);
    EXPECT_EQ(probe(added), nullptr);
}

TEST_F(Runtime, aPrimitiveGoesWithItsIDButNotWhileOthersAreBoundToIt)
{
    const uint32_t first = add(probeNamed("a"));
    const uint32_t second = add(probeNamed("b"));
    bringUp();
    runtime->freeRuntimePrimitiveID(first, status);
    EXPECT_NE(probe(first), nullptr);
    runtime->uncommit(status);
    EXPECT_EQ(probe(first), nullptr);
    runtime->freeRuntimePrimitiveID(second, status);
    EXPECT_EQ(probe(second), nullptr);
    EXPECT_EQ(takeCode(), 0);

    runtime->freeRuntimePrimitiveID(second, status);
    EXPECT_EQ(takeCode(), statuses::internalFault);
}

TEST_F(Runtime, aSupervisorReachesOthersThroughProxiesOrDirectly)
{
    tProbeSettings record;
    record.driverID = addSimulated("engine");
    const uint32_t toEngine = addInThisProcess(record);
    record.driverID = toEngine;
    const uint32_t toNeighbour = addInThisProcess(record);
    const uint32_t toNothing = addInThisProcess({});
    bringUp();
    EXPECT_EQ(castTo<tProbeSupervisor>(probe(toNeighbour)->driver), probe(toEngine));

    simulation.answer("engine", 440, bytesOf(uint16_t{2}, uint8_t{1}));
    tFixedSizeControlParameterBlock in(1, status), out(3, status);
    in.writeU8(5, status);
    castTo<tDriverProxy>(probe(toEngine)->driver)->duplicate(status)->control(440, &in, &out, status);
    EXPECT_EQ(out.readU16(status), 2);
    EXPECT_EQ(simulation.log().back().in, bytesOf(uint8_t{5}));
    EXPECT_EQ(takeCode(), 0);

    castTo<tDriverProxy>(probe(toNothing)->driver)->control(1, nullptr, nullptr, status);
    EXPECT_EQ(takeCode(), statuses::unknownPrimitive);
}

TEST_F(Runtime, aControlListEndsAtItsFirstFailureAndRecoveryUndoesWhatStands)
{
    const uint32_t a = addSimulated("a");
    const uint32_t b = addSimulated("b");
    bringUp();
    simulation.answer("b", 2, {}, scriptedRefusal);
    const tControlOperation list[] = {{a, 490}, {a, 1}, {b, 1}, {b, 4100}, {a, 2}, {b, 2}, {a, 491}};
    runtime->controlList(list, status);
    EXPECT_EQ(takeCode(), scriptedRefusal);
    EXPECT_EQ(takeOperations(), (tLines{"a 490", "a 1", "b 1", "b 4100", "a 2", "b 2"}));
    EXPECT_EQ(state(), 3);

    runtime->recoverFromFailure(status);
    EXPECT_EQ(takeOperations(), (tLines{"b 4101", "b 4", "a 3", "a 4"}));
    runtime->control({a, 12345}, nullptr, nullptr, status);
    EXPECT_EQ(takeCode(), statuses::notSupported);
}

TEST_F(Runtime, aResourceBelongsToOneRuntimeFromCommitToUncommit)
{
    nSimulation::limitResources(rack, "Engine", 2);
    auto first = holdEngine(0);
    holdEngine(0);
    EXPECT_EQ(takeCode(), statuses::deviceTaken);

    auto second = holdEngine(tGeneralIdentifier::anyIndex);
    EXPECT_EQ(takeCode(), 0);
    holdEngine(tGeneralIdentifier::anyIndex);
    EXPECT_EQ(takeCode(), statuses::deviceTaken);

    // Within a runtime records share it.
    first->uncommit(status);
    tProbeSettings record;
    record.resource.assign(rack.guid, "Engine", 0, status);
    add(record);
    add(record);
    bringUp();
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Runtime, whatServesAWholeChassisIsHeldByAllItsTasks)
{
    for (const char* name : {"kMODDMAAdaptor", "TandemEndpointManager", "kMODMultiChangeDetection", "Removal"})
    {
        auto first = holdEngine(0, name);
        const auto second = holdEngine(0, name);
        EXPECT_EQ(takeCode(), 0) << name;
        first.reset();
        EXPECT_EQ(simulation.leftovers().size(), 1u) << name;
    }
}

TEST_F(Runtime, aPrimitiveThatAskedForAnyIndexLearnsWhichItGot)
{
    const auto other = holdEngine(0);
    tProbeSettings any, fixed;
    any.resource.assign(rack.guid, "Engine", tGeneralIdentifier::anyIndex, status);
    fixed.resource.assign(rack.guid, "Engine", 1, status);
    const uint32_t anyID = add(any), fixedID = add(fixed);
    bringUp();
    EXPECT_EQ(nSimulation::heldIndex(any.resource, anyID), 2);
    EXPECT_EQ(nSimulation::heldIndex(fixed.resource, fixedID), 1);
    runtime->uncommit(status);
    EXPECT_EQ(nSimulation::heldIndex(any.resource, anyID), std::nullopt);
}

TEST_F(Runtime, refusesAMisspeltSupervisorByItsName)
{
    for (const auto& [name, code] : {std::pair{"nKVMRX100::tKMODCartridgeTimerSupervisor", 0},
                                     {"nKVMRX100::tKMODChassisTimerSupervisor", -88305},
                                     {"nKVMRX100::tKMODCartridgeTimer", -88305}})
    {
        tProbeSettings record;
        record.setRuntimePrimitiveID(runtime->allocateRuntimePrimitiveID(status), status);
        changes.addPrimitiveSettings(record, name, tEnvironmentID::kernelMode(), status);
        bringUp();
        EXPECT_EQ(bool(mentions(status, name)), code != 0);
        EXPECT_EQ(takeCode(), code) << name;
    }
}

TEST_F(Runtime, needsAHostThatExists)
{
    EXPECT_EQ(tRuntimeFactory::createRuntime("elsewhere", status), nullptr);
    EXPECT_EQ(takeCode(), statuses::connectionLost50405);
}

}
