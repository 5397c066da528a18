/*
 * Checks decimal quantities held as mantissa, exponent and unit: converting them to and from
 * double, bringing two to one exponent, and comparing quantities and ranges. Results are compared
 * field by field, so an equal value in another notation fails. Comparison rests on alignment, and
 * a failed alignment shows in the status.
 */
#include "kvmiorlp/tKFPXScaledQuantity.h"

#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;

namespace
{

auto fieldsOf(const tKFPXScaledQuantity& quantity)
{
    return std::tuple(quantity.mantissa, quantity.exponent, quantity.unit);
}

TEST(ScaledQuantity, convertsOnlyEngineeringExponents)
{
    // The exponents -15 to 6 listed here scale the mantissa; -1 and 9 are ignored, so {7, -1}
    // gives 7. The comparison is exact, without tolerance.
    const std::pair<tKFPXScaledQuantity, double> cases[] = {{{25, -3}, 0.025},
                                                            {{-5, 6}, -5e6},
                                                            {{7, 3}, 7000},
                                                            {{1, -6}, 1e-6},
                                                            {{1, -9}, 1e-9},
                                                            {{1, -12}, 1e-12},
                                                            {{INT32_MAX, -15}, INT32_MAX * 1e-15},
                                                            {{INT32_MIN, 0}, -2147483648.0},
                                                            {{7, -1}, 7},
                                                            {{7, 9}, 7}};
    for (const auto& [quantity, value] : cases) EXPECT_EQ(valueToDouble(quantity), value);
}

TEST(ScaledQuantity, isWrittenInTablesWithTheHighestExactExponent)
{
    EXPECT_EQ(fieldsOf(scaledQuantity(10500, 5)), fieldsOf({10500, 0, 5}));
    EXPECT_EQ(fieldsOf(scaledQuantity(-0.065, 1)), fieldsOf({-65, -3, 1}));
    // Exponent -6 would need the mantissa 7812.5, so the next lower step, -9, is taken.
    EXPECT_EQ(fieldsOf(scaledQuantity(0.0078125, -2)), fieldsOf({7812500, -9, -2}));
}

TEST(ScaledQuantity, alignsToTheLowerExponentOrChangesNothing)
{
    // An empty aligned value means refusal with both operands untouched. 2147483 times 1000 still
    // fits an int32_t while 2147484 times 1000 does not, and zero fits at any distance. A
    // difference of two decades or of units is refused too.
    const struct
    {
        tKFPXScaledQuantity high, low;
        std::optional<int32_t> aligned;
    } cases[] = {{{-2, 0, 1}, {5, -6, 1}, -2000000}, {{2147483, 0, 1}, {5, -3, 1}, 2147483000},
                 {{0, 300, 1}, {5, -300, 1}, 0},     {{2147484, 0, 1}, {5, -3, 1}, {}},
                 {{1, 300, 1}, {5, -300, 1}, {}},    {{2, 0, 1}, {5, -2, 1}, {}},
                 {{2, 0, 1}, {5, -3, 2}, {}}};
    for (const auto& c : cases)
        for (const bool swapped : {false, true})
        {
            tKFPXScaledQuantity high = c.high, low = c.low;
            tStatus2 status;
            // Either operand may be the higher one; the result must not depend on the order of the
            // arguments.
            tKFPXScaledQuantity::alignExponents(swapped ? low : high, swapped ? high : low, status);
            EXPECT_EQ(status.code(), c.aligned ? 0 : statuses::internalFault);
            EXPECT_EQ(fieldsOf(high),
                      fieldsOf(c.aligned ? tKFPXScaledQuantity{*c.aligned, c.low.exponent, 1} : c.high));
            EXPECT_EQ(fieldsOf(low), fieldsOf(c.low));
        }
}

TEST(ScaledRange, isEqualWhenBothEndsAre)
{
    // Where -3 meets -4 the exponents cannot be aligned, and the answer follows the bare
    // mantissas: 65 against 650 is false, 65 against 65 is true. The result therefore means
    // something only while the status is 0.
    const struct
    {
        tKFPXScaledRange other;
        bool equal;
        int32_t code = 0;
    } cases[] = {{{{-65000, -6, 1}, {65000, -6, 1}}, true},
                 {{{0, -3, 1}, {65, -3, 1}}, false},
                 {{{-65, -3, 1}, {66, -3, 1}}, false},
                 {{{-65, -3, 1}, {65, -3, 2}}, false},
                 {{{-650, -4, 1}, {650, -4, 1}}, false, statuses::internalFault},
                 {{{-65, -4, 1}, {65, -4, 1}}, true, statuses::internalFault}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        EXPECT_EQ(tKFPXScaledRange::isEqual(plusMinus(0.065, 1), c.other, status), c.equal);
        EXPECT_EQ(status.code(), c.code);
    }
}

TEST(ScaledQuantity, isEqualOnlyUnderTheSameTag)
{
    tStatus2 status;
    EXPECT_TRUE(tKFPXScaledQuantity::isEqual({1, {2, 0, 1}}, {1, {2000, -3, 1}}, status));
    EXPECT_FALSE(tKFPXScaledQuantity::isEqual({1, {2, 0, 1}}, {2, {2, 0, 1}}, status));
    EXPECT_EQ(status.code(), 0);
}

}
