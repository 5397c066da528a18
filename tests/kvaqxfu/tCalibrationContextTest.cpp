#include "kvaqxfu/tCalibrationContext.h"

#include "fixtures/refusedAllocations.h"

using nKVCLB110::tCalibrationContext;

namespace
{

constexpr char16_t longName[] = u"Chassis1Module1/ai0";

TEST(CalibrationContext, keepsTheLastValueOfEachKeyAndConvertsNumbers)
{
    tStatus2 status;
    tCalibrationContext context;
    context.setValue<tCaseInsensitiveWString>(1, u"replaced", status);
    context.setValue<uint32_t>(2, 7, status);
    context.setValue(1, -2.75, status);

    EXPECT_EQ(context.getValue<double>(1, status), -2.75);
    EXPECT_EQ(context.getValue<int32_t>(1, status), -2);
    EXPECT_EQ(context.getValue<uint32_t>(2, status), 7u);
    EXPECT_EQ(status.code(), 0);
    EXPECT_TRUE(context.getValue<tCaseInsensitiveWString>(2, status).empty());
    EXPECT_EQ(status.code(), statuses::wrongInterface);
}

TEST(CalibrationContext, underAnErrorAnswersDefaultsAndTakesOnlyUntypedValues)
{
    tStatus2 failed, status;
    tCalibrationContext context;
    EXPECT_EQ(context.getValue<int32_t>(1, failed), -1);
    EXPECT_EQ(failed.code(), statuses::internalFault);

    context.setValuePtr(1, nKVVLU100::tValue<int32_t>(5), failed);
    context.setValue(1, 6, failed);
    EXPECT_EQ(context.getValue<int32_t>(1, status), 5);
    EXPECT_EQ(context.getValue<int32_t>(1, failed), -1);
    EXPECT_EQ(context.getValue<uint32_t>(1, failed), 0u);
}

TEST(CalibrationContext, aCopyKeepsNothingOfWhatItHeld)
{
    tStatus2 status;
    tCalibrationContext copy;
    copy.setValue(2, 0.5, status);
    copy.assign({}, status);
    EXPECT_EQ(copy.getValue<double>(2, status), 0.0);
    EXPECT_EQ(status.code(), statuses::internalFault);
}

TEST(CalibrationContext, aCopyHasItsOwnValuesOrReportsItsLackOfMemory)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        tCalibrationContext original, copy;
        original.setValue<tCaseInsensitiveWString>(1, longName, status);
        copy.assign(original, status);
        original.setValue(1, 0.0, status);
        const auto name = copy.getValue<tCaseInsensitiveWString>(1, status);
        EXPECT_EQ(name == longName, !status.isError());
        return status.code();
    });
}

}
