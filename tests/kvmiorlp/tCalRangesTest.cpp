/*
 * Checks the lookups in calibration tables and the constants that products keep in them. A table
 * joins three lists: input entries with limits, scalings with exponents, and output entries found
 * by mode. The lookups return a pointer into the list or null, and share a status that, once it
 * holds an error, makes later lookups return null too. The first tests use a small constant table,
 * the others the tables of the product catalogue.
 */
#include "kvmiorlp/tCalRanges.h"

#include "fixtures/products.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/statuses.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace nKVMRX100;
using nKVMRXLP100::tCalRanges;
using rangeUnit::volts;

namespace
{

// Equals plus or minus 10 V but is written with another mantissa and exponent, -10000 x 10^-3, so
// that a lookup comparing the fields instead of the values would miss it.
constexpr tKFPXScaledRange tenVolts{{-10000, -3, volts}, {10, 0, volts}};
constexpr tCalRanges::tInputEntry inputs[] = {{plusMinus(5, volts)}, {plusMinus(10, volts)}};
constexpr tCalRanges::tScalingEntry scalings[] = {{plusMinus(10, volts)},
                                                  {scaledRange(0, 2, volts)},
                                                  {scaledRange(0, 1.9999999, volts)},
                                                  {scaledRange(0, 1, rangeUnit::amperes)}};
// Mode 12 appears twice to show that the first entry is returned.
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
    // A null range is simply not found and leaves the status at 0, whereas a null table below is
    // an error.
    EXPECT_EQ(tCalRanges::findRangeByKey(&table, nullptr, status), nullptr);
    EXPECT_EQ(tCalRanges::findByMode(&table, -1, status), nullptr);
    EXPECT_EQ(status.code(), 0);

    EXPECT_EQ(tCalRanges::findRangeByKey(nullptr, nullptr, status), nullptr);
    EXPECT_EQ(status.code(), statuses::missingObject);
    EXPECT_STREQ(status.path(), "source/kvmiorlp/tCalRanges");
    // Mode 12 was found above; now the error left in the status alone makes the lookup return
    // null.
    EXPECT_EQ(tCalRanges::findByMode(&table, 12, status), nullptr);
}

TEST(CalRanges, theBestRangeIsTheFirstOfTheNarrowest)
{
    tStatus2 status;
    // The range up to 1.9999999 V is narrower by only 1e-7, which counts as equal, so the earlier
    // entry up to 2 V wins.
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 1, volts, status), &scalings[1]);
    EXPECT_EQ(tCalRanges::findBestRange(&table, -1, 1, volts, status), &scalings[0]);
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 11, volts, status), nullptr);
    // So small an interval finds no range although several contain it, and this is not reported as
    // an error.
    EXPECT_EQ(tCalRanges::findBestRange(&table, 0, 1e-7, volts, status), nullptr);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(tCalRanges::findBestRange(&table, 1, 0, volts, status), nullptr);
    EXPECT_EQ(status.code(), statuses::internalFault);
}

TEST(CalRanges, theConstantsOfEveryInputRangeHaveNineDigitsAndLimitsAroundThem)
{
    for (const tProductDescriptor& product : productDescriptors())
    {
        // Products without a module description for analog input have no input ranges to check.
        if (!product.aiCaps.module) continue;
        SCOPED_TRACE(product.productName.c_str());
        for (const tKFPXScaledRange& range : product.aiCaps.module->ranges)
        {
            tStatus2 status;
            const auto* scaling = tCalRanges::findRangeByKey(product.calibrationCaps->ranges, &range, status);
            const auto* entry = tCalRanges::findRangeByID(product.calibrationCaps->ranges, &range, status);
            ASSERT_TRUE(scaling && entry) << status.code();

            const double span = valueToDouble(range.high) - valueToDouble(range.low);
            // The gain is the size of one code step, scaled by the exponent stored with the range.
            // For 20 V and 16 bits, 20 / 65536 / 10^-12 is about 305175781, which has nine digits.
            const double gain =
                span / std::pow(2, product.aiCaps.module->resolution) / std::pow(10, scaling->gainExponent);
            EXPECT_TRUE(gain > 0.999e8 && gain < 1e9) << gain;
            EXPECT_NEAR(entry->limits.gain.nominal, gain, 1);
            EXPECT_NEAR(entry->limits.gain.lower, 0.95 * gain, 1);
            // The offset may reach a twentieth of the span, which is 1 V for a span of 20 V; the
            // stored limit has to be scaled back by its own exponent before comparing.
            EXPECT_NEAR(entry->limits.offset.upper * std::pow(10, scaling->offsetExponent), span / 20, span * 1e-8);
        }
    }
}

TEST(CalRanges, sixteenBitsOverTwentyVoltsAreScaledAlikeInBothDirections)
{
    const tCalibrationCaps& input = *productNamed("kMOD-Q145").calibrationCaps;
    EXPECT_EQ(input.ranges->scalings[0].gainExponent, -12);
    EXPECT_EQ(input.ranges->scalings[0].offsetExponent, -7);

    const tCalibrationCaps& output = *productNamed("kMOD-Q190").calibrationCaps;
    EXPECT_EQ(output.outputFormat->gainExponent, -12);
    EXPECT_EQ(output.outputFormat->offsetExponent, -7);
    EXPECT_FALSE(output.outputFormat->offsetIsNegated);
    // The same step of 20 / 65536 V as for the input, so equal exponents must lead to the same
    // nominal gain.
    EXPECT_NEAR(output.ranges->outputLimits[0].limits.gain.nominal, 305175781, 1);
}

TEST(CalRanges, anOutputHasLimitsUnderTheModeOfItsRange)
{
    // The mode is the key under which an output's limits are stored, so a product whose mode has
    // no entry would have no limits to find.
    const std::pair<const char*, int32_t> cases[] = {{"kMOD-Q190", 0}, {"kMOD-Q192", 12}, {"kMOD-Q188", 13}};
    for (const auto& [name, mode] : cases)
    {
        tStatus2 status;
        EXPECT_TRUE(tCalRanges::findByMode(productNamed(name).calibrationCaps->ranges, mode, status)) << name;
    }
}
