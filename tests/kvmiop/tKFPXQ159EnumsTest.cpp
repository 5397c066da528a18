/*
 * Checks the table that gives the index of a wiring from measurement, range, number of wires and
 * bridge, where a combination without an entry gives -1 and an internal fault.
 */
#include "kvmiop/tKFPXQ159Enums.h"

#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;

namespace
{

TEST(Q159Wiring, followsFromMeasurementRangeWiresAndBridge)
{
    // The same range plusMinus(0.125, 1) has index 4 in mode 8 and 10 in mode 7. The range to 1050
    // has an entry for four wires but none for three, and plusMinus(0.5, -2) in mode 10 has one
    // for bridge 1 but none for 0.
    const struct
    {
        uint32_t mode;
        std::optional<tKFPXScaledRange> range;
        uint32_t wires, bridgeCode;
        int32_t index;
    } cases[] = {{8, plusMinus(60, 1), 0, 4, 0},
                 {8, plusMinus(0.125, 1), 0, 4, 4},
                 {7, plusMinus(0.125, 1), 0, 4, 10},
                 {0, plusMinus(0.025, 2), 3, 1, 5},
                 {2, scaledRange(0, 1050, 5), 4, 4, 7},
                 {2, scaledRange(0, 10500, 5), 2, 4, 8},
                 {5, scaledRange(0, 505, 5), 3, 4, 14},
                 {3, scaledRange(0, 150, 5), 0, 2, 16},
                 {10, plusMinus(0.5, -2), 0, 1, 17},
                 {18, plusMinus(0.0078125, -2), 0, 0, 20},
                 {2, scaledRange(0, 1050, 5), 3, 4, -1},
                 {10, plusMinus(0.5, -2), 0, 0, -1},
                 {0, plusMinus(0.025, 1), 0, 4, -1},
                 {19, plusMinus(60, 1), 0, 4, -1},
                 {8, {}, 0, 4, -1}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        // The arguments come in another order than the columns, and as three of them are plain
        // integers a swap would still compile.
        EXPECT_EQ(tKFPXQ159Enums::getRangeIndex(c.bridgeCode, c.range ? &*c.range : nullptr, c.wires, c.mode, status),
                  c.index);
        EXPECT_EQ(status.code(), c.index == -1 ? statuses::internalFault : 0) << c.index;
    }
}

}
