/*
 * Checks two capability tables for analog input: which wire counts a resistance measurement may
 * use, and which sample rate applies to a range, measurement and setting. A rate is the base of
 * the matching range entry plus the addends that the other arguments select.
 */
#include "kvmiorlp/tModuleAICaps.h"

#include "fixtures/products.h"
#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using nKVMRXLP100::tDiscreteSampleRateCaps;

TEST(ResistanceCaps, offerTheirWireCountsToResistanceMeasurementsOnly)
{
    const tResistanceCaps twoOrFour{.configurations = {2, 4}};
    // Three wires are a valid question with the answer no, so the status stays 0. Five wires, or a
    // voltage measurement, are no valid question and report unknownValue, although 4 is among the
    // configurations.
    const struct
    {
        uint32_t wires, usageType;
        bool offered;
        int32_t status = 0;
    } cases[] = {{2, usagePosition::resistance, true},
                 {3, usagePosition::resistance, false},
                 {4, usagePosition::rtd, true},
                 {5, usagePosition::rtd, false, statuses::unknownValue},
                 {4, usagePosition::voltage, false, statuses::unknownValue}};
    for (const auto& c : cases)
    {
        tStatus2 status;
        EXPECT_EQ(testCapsMaskBit(twoOrFour, c.wires, c.usageType, status), c.offered) << &c - cases;
        EXPECT_EQ(status.code(), c.status) << &c - cases;
    }
}

TEST(DiscreteSampleRateCaps, addWhatMeasurementAndSettingSelectToTheEntryOfTheRange)
{
    // A copy at another address, so that ranges must be matched by value and not by pointer.
    const tKFPXScaledRange listed = plusMinus(10, rangeUnit::volts), same = listed,
                           other = plusMinus(5, rangeUnit::volts);
    const tDiscreteSampleRateCaps::tMeasurementAddend measurements[] = {{1, 100}, {2, 24}};
    const tDiscreteSampleRateCaps::tSettingAddends settings[] = {{3, 10, 5}};
    // The entry without a range serves as the fallback for an unlisted range and for a null one.
    const tDiscreteSampleRateCaps::tEntry entries[] = {{&listed, 1000, measurements, settings}, {nullptr, 7}};
    const tDiscreteSampleRateCaps caps{.entries = entries};
    const auto getRate = tDiscreteSampleRateCaps::getRate;

    tStatus2 status;
    // 1000 for the range, 24 for measurement 2 and 10 for setting 3 make 1034; the flag adds the
    // setting's second addend, 5. Measurement 7 and setting 4 are unlisted and add nothing, which
    // leaves 1010 and 1024.
    EXPECT_EQ(getRate(&caps, &same, 2, 3, false, status), 1034);
    EXPECT_EQ(getRate(&caps, &same, 2, 3, true, status), 1039);
    EXPECT_EQ(getRate(&caps, &same, 7, 3, false, status), 1010);
    EXPECT_EQ(getRate(&caps, &same, 2, 4, true, status), 1024);
    EXPECT_EQ(getRate(&caps, &other, 2, 3, true, status), 7);
    EXPECT_EQ(getRate(&caps, nullptr, 2, 3, true, status), 7);

    const tDiscreteSampleRateCaps& ofCatalogue =
        productWithID(0x78A0).aiCaps.module->oversample->modes[1].sampleRates[0];
    EXPECT_EQ(ofCatalogue.sampleRate, 20e6 / 4);
    // Here a rate of 0 comes without an error, unlike the 0 for absent entries below.
    EXPECT_EQ(getRate(&ofCatalogue, &same, 2, 3, true, status), 0);
    EXPECT_EQ(status.code(), 0);

    const tDiscreteSampleRateCaps withoutEntries;
    for (const tDiscreteSampleRateCaps* missing :
         std::array<const tDiscreteSampleRateCaps*, 2>{&withoutEntries, nullptr})
    {
        status.clear();
        EXPECT_EQ(getRate(missing, &same, 2, 3, true, status), 0);
        EXPECT_EQ(status.code(), statuses::missingObject);
    }
}
