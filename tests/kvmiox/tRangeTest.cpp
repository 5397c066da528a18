/*
 * Checks that a range takes its ends from a scaled table entry and stays unset without one or
 * after an earlier error.
 */
#include "kvmiox/tRange.h"

#include <gtest/gtest.h>

using nKVMEX100::tRange;

namespace
{

TEST(Range, takesBothEndsFromATableOrStaysUnset)
{
    // Each end is a number and a power of ten: -5 and 3 give -5000, 25 and -3 give 0.025.
    const nKVMRX100::tKFPXScaledRange stored{{-5, 3}, {25, -3}};
    tStatus2 status;
    const tRange range(&stored, status);
    EXPECT_EQ(range.low.getValue(status), -5000);
    EXPECT_EQ(range.high.getValue(status), 0.025);

    EXPECT_FALSE(tRange(nullptr, status).low.isSet());
    EXPECT_EQ(status.code(), statuses::missingObject);
    EXPECT_EQ(status.line(), 158u);
    // The entry is valid here, but the status still holds the error from above.
    EXPECT_FALSE(tRange(&stored, status).high.isSet());
}

}
