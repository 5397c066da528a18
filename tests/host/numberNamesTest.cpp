/*
 * Checks the look-up of numbers by name and of names by number. A name that isn't found is an
 * empty text, a number that isn't found is no value. Both ways need a group, because the same
 * number can have different names in different groups.
 */
#include "numberNames.h"

#include <gtest/gtest.h>

namespace
{

TEST(NumberNames, leadFromNumberToNameAndBack)
{
    // 10304 stands here twice, once for each of two enumerations, so only the full group leads
    // back to the right name.
    const tNamedNumber cases[] = {{"attributes", "aiDataJustification", 80},
                                  {"attributes", "sampleClockRate", 4932},
                                  {"statuses", "conflictingSettings", -201298},
                                  {"statuses", "sampleClockTimestampsEnabled", 209805},
                                  {"reportItem", "channelName", 0},
                                  {"values", "finite", 10178},
                                  {"values::digitalWidthUnits", "timebaseTicks", 10304},
                                  {"values::timeUnits", "ticks", 10304},
                                  {"controls::supervisor", "commit", 1},
                                  {"storeProperty", "components", 0xEEC00049},
                                  {"epochOffset", "from1904To1", -60052752000}};
    for (const auto& [group, name, number] : cases)
    {
        EXPECT_EQ(nameOf(group, number), name);
        EXPECT_EQ(numberNamed(group, name), number) << name;
    }
}

TEST(NumberNames, belongToTheirGroupAlone)
{
    EXPECT_EQ(nameOf("attributes", 99999), "");
    EXPECT_EQ(nameOf("statuses", 80), "");
    EXPECT_EQ(nameOf("epoch", 2082844800), "") << "that is one of epochOffset";
    EXPECT_EQ(numberNamed("attributes", "finite"), std::nullopt);
    // One letter short: a name has to match as a whole.
    EXPECT_EQ(numberNamed("attributes", "sampleClockRat"), std::nullopt);
}

TEST(NumberNames, ofSeveralMeaningsNeedTheirEnumeration)
{
    // A name that occurs in several enumerations still has an answer as long as its numbers agree.
    // Where they differ, as below, the enumeration has to be part of the name.
    EXPECT_EQ(numberNamed("values", "voltage"), 10322) << "the same number everywhere";
    EXPECT_EQ(numberNamed("values", "automatic"), std::nullopt);
    EXPECT_EQ(allNamed("values", "automatic").size(), 2u);
    EXPECT_EQ(numberNamed("values", "adcTimingMode::automatic"), 16097);
    EXPECT_EQ(numberNamed("values", "syncPulseType::automatic"), 16128);
}

}
