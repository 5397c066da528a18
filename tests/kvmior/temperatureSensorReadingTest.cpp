/*
 * Compares raw temperature words with their degrees for the kinds 4 and 5, and expects three other
 * kinds to give the number back as it is.
 */
#include "kvmior/temperatureSensorReading.h"

#include <gtest/gtest.h>

using nKVMRX100::convertTemperatureSensorReading;

TEST(TemperatureSensorReading, isSixteenthsOfADegreeInTwelveSignedBits)
{
    // The upper four bits don't count: 0xF190 becomes 0x190, and 400 / 16 is 25.
    const std::pair<uint16_t, double> readings[] = {{0x0000, 0.0},  {0x0001, 0.0625},  {0x07FF, 127.9375},
                                                    {0x0800, -128}, {0x0FFF, -0.0625}, {0x0FF0, -1.0},
                                                    {0xF190, 25.0}, {0xFFFF, -0.0625}};
    for (const auto& [raw, degrees] : readings)
    {
        for (const uint32_t kind : {4u, 5u}) EXPECT_EQ(convertTemperatureSensorReading(kind, raw), degrees) << raw;
        for (const uint32_t other : {0u, 3u, 6u}) EXPECT_EQ(convertTemperatureSensorReading(other, raw), raw);
    }
}
