#include "kvmiorlp/tCalRanges.h"

#include "fixtures/products.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using nKVMRXLP100::tCalRanges;
using rangeUnit::volts;

namespace
{

constexpr tKFPXScaledRange tenVolts{{-10000, -3, volts}, {10, 0, volts}};
constexpr tCalRanges::tInputEntry inputs[] = {{plusMinus(5, volts)}, {plusMinus(10, volts)}};
constexpr tCalRanges::tScalingEntry scalings[] = {{plusMinus(10, volts)},
                                                  {scaledRange(0, 2, volts)},
                                                  {scaledRange(0, 1.9999999, volts)},
                                                  {scaledRange(0, 1, rangeUnit::amperes)}};
constexpr tCalRanges::tOutputEntry outputs[] = {{0}, {12}, {12}};
constexpr tCalRanges table{inputs, scalings, outputs};

}

TEST(CalRanges, findsTheFirstEntryOfEqualValueInEachList)
{
    tStatus2 status;
    const tKFPXScaledRange absent = plusMinus(3, volts);
    EXPECT_EQ(tCalRanges::findRangeByID(&table, &tenVolts, status), &inputs[1]);
    EXPECT_EQ(tCalRanges::findRangeByKey(&table, &tenVolts, status), &scalings[0]);
    EXPECT_EQ(tCalRanges::findByMode(&table, 12, status), &outputs[1]);
    EXPECT_EQ(tCalRanges::findRangeByID(&table, &absent, status), nullptr);
    EXPECT_EQ(tCalRanges::findRangeByKey(&table, nullptr, status), nullptr);
    EXPECT_EQ(tCalRanges::findByMode(&table, -1, status), nullptr);
    EXPECT_EQ(status.code(), 0);

    EXPECT_EQ(tCalRanges::findRangeByKey(nullptr, nullptr, status), nullptr);
    EXPECT_EQ(status.code(), statuses::missingObject);
    EXPECT_STREQ(status.path(), "source/kvmiorlp/tCalRanges");
    EXPECT_EQ(tCalRanges::findByMode(&table, 12, status), nullptr);
}

TEST(CalRanges, theBestRangeIsTheFirstOfTheNarrowest)
{
    tStatus2 status;
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 1, volts, status), &scalings[1]);
    EXPECT_EQ(tCalRanges::findBestRange(&table, -1, 1, volts, status), &scalings[0]);
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 11, volts, status), nullptr);
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 1e-7, volts, status), nullptr);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(tCalRanges::findBestRange(&table, 1, 0, volts, status), nullptr);
    EXPECT_EQ(status.code(), statuses::internalFault);
}

TEST(CalRanges, everyInputRangeOfTheCatalogueHasItsScaling)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        if (!product.aiCaps.module) continue;
        const tCalibrationCaps& calibration = *product.calibrationCaps;
        for (const tKFPXScaledRange& range : product.aiCaps.module->ranges)
        {
            tStatus2 status;
            const auto* entry = tCalRanges::findRangeByKey(calibration.ranges, &range, status);
            ASSERT_TRUE(entry) << product.productName.c_str() << ": " << status.code();
            EXPECT_EQ(entry->gainExponent, calibration.inputFormat.gainExponent);
            EXPECT_EQ(entry->offsetExponent, calibration.inputFormat.offsetExponent);
        }
    }
}
