/*
 * Checks a retrieval strategy hung on an attribute: reading fails before the task is committed,
 * and afterwards two reads get the module's constants through scripted answers.
 */
#include "kvmiox/talsa/tKMODCartridgeSelfCalConstantsRetrievalStrategy.h"

#include "fixtures/tasks.h"

TEST(SelfCalConstants, areAskedOfTheModuleAtEveryReadWhileTheTaskHoldsIt)
{
    constexpr char frontEnd[] = "nKVMRX100::tKMODCartridgeAIScanningFrontEndSupervisor";
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    const auto records = task.verify().task.records();
    const auto record =
        std::ranges::find_if(records, [&](const auto& one) { return one.supervisorClassName == frontEnd; });
    ASSERT_NE(record, records.end());
    nKVMEX100::tKMODCartridgeSelfCalConstantsRetrievalStrategy strategy(task.task, record->id, 0x0106, 2);
    nKVEXL200::tAttribute<tVector<int32_t>> constants(attributes::aiSelfCalibrationConstants);
    constants.retrieval = &strategy;

    constants.getValue(task.status);
    EXPECT_EQ(task.takeCode(), -200479);

    task.commit();
    // The second answer comes with a refusal. Its bytes 1 and 2 must not reach the caller: the
    // read still gives -7 and 8, while the refusal stays in the task's status.
    bench.answerInTurn(frontEnd, 4105, {{bytesOf(-7, 8)}, {bytesOf(1, 2), scriptedRefusal}});
    EXPECT_EQ(constants.getValue(task.status), (tVector{-7, 8}));
    EXPECT_EQ(bench.log().back().in, bytesOf(uint16_t{0x0106}));
    EXPECT_EQ(constants.getValue(task.status), (tVector{-7, 8}));
    EXPECT_EQ(task.takeCode(), scriptedRefusal);
}
