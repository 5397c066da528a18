/*
 * Checks the searches in a table of timing modes, by mode, by divisor and by rate, and the mapping
 * between table indices and enumeration values. The searches by divisor and rate run through one
 * small table whose equal divisors and rates show that the first suitable entry wins.
 */
#include "kvmiorlp/timingModes.h"

#include "kvdiagu/tReport.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;

namespace
{

constexpr tTimingMode modes[] = {{.mode = 2, .divisor = 2, .rate = 500},  {.mode = 3, .divisor = 8, .rate = 1000},
                                 {.mode = 4, .divisor = 1, .rate = 1000}, {.mode = 5, .divisor = 8, .rate = 2000},
                                 {.mode = 6, .divisor = 1, .rate = 2000}, {.mode = 7, .divisor = 4, .rate = 10}};
constexpr int32_t none = statuses::capabilityEntryNotFound;

// The mode found, or else the status.
template <typename... tArguments>
int32_t outcome(auto find, std::span<const tTimingMode> entries, tArguments... arguments)
{
    // An error on entry must stop the search and survive it, whatever the table holds.
    tStatus2 error;
    report(error, -1);
    EXPECT_EQ(find(entries, arguments..., error), nullptr);
    EXPECT_EQ(error.code(), -1);

    tStatus2 status;
    const tTimingMode* found = find(entries, arguments..., status);
    // Null without an error comes out as 0, which is no mode in the table.
    return found && status.code() == 0 ? found->mode : status.code();
}

TEST(TimingModes, areFoundByModeOrSmallestDivisor)
{
    EXPECT_EQ(outcome(findCapsEntryByID, modes, 5), 5);
    EXPECT_EQ(outcome(findCapsEntryByID, modes, 1), none);
    EXPECT_EQ(outcome(findEntryWithSmallestDivisor, modes), 4);
    EXPECT_EQ(outcome(findEntryWithSmallestDivisor, {}), none);
}

TEST(TimingModes, giveTheFirstOfTheLargestDivisorsThatFit)
{
    // The second number is rounded up to a multiple of the divisor and must not exceed the first.
    // For 30, divisor 8 gives 32, which fits 32 but not 31; divisor 4 gives 32 too, so 31 leaves
    // divisor 2 with 30.
    EXPECT_EQ(outcome(findEntryForDivisor, modes, 32, 30), 3);
    EXPECT_EQ(outcome(findEntryForDivisor, modes, 31, 30), 2);
    EXPECT_EQ(outcome(findEntryForDivisor, modes, 29, 30), none);
    EXPECT_EQ(outcome(findEntryForDivisor, modes, 100, 0xFFFFFFFF), none) << "rounding up must not wrap round to 0";
}

TEST(TimingModes, giveTheFirstThatFitsAndReachesTheRate)
{
    // An excess of 1e-8 over the rate 1000 is tolerated, one of 1e-6 calls for the mode with 2000.
    EXPECT_EQ(outcome(findEntryForRateAndDivisor, modes, 100, 30, 1000 + 1e-8), 3);
    EXPECT_EQ(outcome(findEntryForRateAndDivisor, modes, 100, 30, 1000 + 1e-6), 5);
    EXPECT_EQ(outcome(findEntryForRateAndDivisor, modes, 31, 30, 1000), 4);
    EXPECT_EQ(outcome(findEntryForRateAndDivisor, modes, 100, 30, 3000), none);

    const tTimingMode firstWithoutRate[] = {{.mode = 2, .divisor = 1}, modes[1]};
    // An entry that fits but has no rate ends the search with null and no error, although the next
    // one offers 1000.
    EXPECT_EQ(outcome(findEntryForRateAndDivisor, firstWithoutRate, 100, 30, 1), 0);
}

TEST(TimingModes, mapToTheEnumerationAndBackExceptCustom)
{
    // The indices 6 and 7 share the value 10137, so it cannot be mapped back and gives 0 with an
    // error.
    for (const auto& [value, index] :
         {std::pair{16097, 1}, {14713, 2}, {14714, 3}, {14712, 4}, {10195, 5}, {10137, 6}, {10137, 7}})
    {
        tStatus2 status;
        EXPECT_EQ(capsIndexToEnumValue(index, status), value);
        EXPECT_EQ(enumValueToCapsIndex(value, status), index <= 5 ? index : 0);
        EXPECT_EQ(status.code(), index <= 5 ? 0 : statuses::valueNotInTable);
    }
    tStatus2 status;
    EXPECT_EQ(capsIndexToEnumValue(8, status), 0);
    EXPECT_EQ(status.code(), statuses::valueNotInTable);
    // Index 1 is valid, but the status still holds the error from index 8.
    EXPECT_EQ(capsIndexToEnumValue(1, status), 0);
}

}
