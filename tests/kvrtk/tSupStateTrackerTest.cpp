#include "kvrtk/tSupStateTracker.h"

#include <gtest/gtest.h>

namespace
{

using nKVRTK100::tSupStateTracker;
using tCodes = std::vector<uint32_t>;

const tCodes allSix = {1, 4100, 2, 3, 4101, 4};

tSupStateTracker trackerAfter(const tCodes& flags, const tCodes& steps)
{
    tSupStateTracker tracker;
    tStatus2 status;
    for (const uint32_t code : flags) tracker.setFlagForCode(code, true, status);
    for (const uint32_t code : steps) tracker.onTransition(code, status);
    return tracker;
}

tStatus2 failure()
{
    tStatus2 status;
    report(status, statuses::internalFault);
    return status;
}

TEST(StateTracker, stepsUpCountOnlyWithoutAnError)
{
    tSupStateTracker tracker;
    tStatus2 warning;
    report(warning, statuses::endOfBlock);
    int32_t expected = 0;
    for (const uint32_t code : {4096, 4097, 4098, 4099, 1, 4100, 2})
    {
        tracker.onTransition(code, failure());
        EXPECT_EQ(tracker.getState(), expected) << code;
        tracker.onTransition(code, warning);
        EXPECT_EQ(tracker.getState(), expected += 10) << code;
    }
}

TEST(StateTracker, stepsDownAlwaysCountAndSkipTheLevelsWithoutAFlag)
{
    const struct
    {
        tCodes flags;
        uint32_t from, code;
        int32_t state;
    } cases[] = {{{4100}, 2, 3, 60},   {{4101}, 2, 3, 60},   {{1}, 2, 3, 50},      {{4}, 2, 3, 50},
                 {{2, 3}, 2, 3, 40},   {{1}, 2, 4101, 50},   {{4}, 2, 4101, 50},   {{4100, 4101}, 2, 4101, 40},
                 {allSix, 2, 4, 40},   {{}, 4098, 3, 40},    {{}, 1, 4105, 40},    {{}, 4098, 4105, 30},
                 {{}, 4099, 4102, 30}, {{}, 4098, 4103, 20}, {{}, 4097, 4104, 10}, {allSix, 2, 5, 70}};
    for (const auto& [flags, from, code, state] : cases)
    {
        tSupStateTracker tracker = trackerAfter(flags, {from});
        tracker.onTransition(code, failure());
        EXPECT_EQ(tracker.getState(), state) << code << " with flags " << testing::PrintToString(flags);
    }
}

TEST(StateTracker, eachOfTheSixCodesHasAFlagOfItsOwn)
{
    for (const uint32_t cleared : allSix)
    {
        tSupStateTracker tracker = trackerAfter({1, 4100, 2, 3, 4101, 4, 4102}, {});
        tStatus2 status;
        tracker.setFlagForCode(cleared, false, status);
        status = failure();
        tracker.setFlagForCode(cleared, true, status);

        for (const uint32_t code : allSix) EXPECT_EQ(tracker.isFlagSetForCode(code), code != cleared);
        EXPECT_FALSE(tracker.isFlagSetForCode(4102));
    }
}

}
