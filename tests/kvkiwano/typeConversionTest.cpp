/*
 * Checks the conversion of doubles to 32-bit words, where a value is scaled by a power of two, cut
 * towards zero and refused with an error if it lies outside the range.
 */
#include "kvkiwano/typeConversion.h"

#include "numbers/statuses.h"

#include <gtest/gtest.h>

#include <cmath>
#include <optional>

using namespace nKVKIWANO_1_0;

TEST(TypeConversion, wordsHoldWhatFitsSignedOrUnsigned)
{
    // Accepted values run from -2^31 to 2^32 - 1. The limits apply before the cut, so 4294967295.5
    // is refused although it would be cut to a valid word. With 16 fraction bits -1.5 becomes
    // -98304, or 0xFFFE8000.
    const struct
    {
        double value;
        uint32_t fractionBits;
        std::optional<uint32_t> word;
    } cases[] = {
        {3.9, 0, 3},
        {-0.9, 0, 0},
        {-1.0, 0, 0xFFFFFFFF},
        {-2147483648.0, 0, 0x80000000},
        {-2147483648.5, 0, {}},
        {4294967295.0, 0, 0xFFFFFFFF},
        {4294967295.5, 0, {}},
        {NAN, 0, {}},
        {-1.5, 16, 0xFFFE8000},
        {0.75, 32, 0xC0000000},
        {1.0, 32, {}},
        {1.0, UINT32_MAX, {}},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.value);
        tStatus2 status;
        EXPECT_EQ(toFixedPoint32(c.value, c.fractionBits, status), c.word.value_or(0));
        EXPECT_EQ(status.code(), c.word ? 0 : statuses::internalFault);
    }
}

TEST(TypeConversion, aFaultNamesItsPlaceAndStopsLaterConversions)
{
    tStatus2 status;
    toU32Checked(1e10, status);
    EXPECT_STREQ(status.path(), "typeConversion");
    // This is the line of the check in the converted source, so edits above it there change the
    // number.
    EXPECT_EQ(status.line(), 87u);
    EXPECT_EQ(toU32Checked(5.0, status), 0u);
}
