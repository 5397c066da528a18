#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"

#include "numbers/statuses.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using enum tRangeRule::tKind;

namespace
{

struct FrontEndConstraints : testing::Test
{
    // The letters of the ranges that are left.
    std::string apply(std::initializer_list<tRangeRule> rules, int32_t expectedCode = 0)
    {
        caps.rangeRules = rules;
        tStatus2 status;
        algorithm.applyConstraints(status);
        EXPECT_EQ(status.code(), expectedCode);
        std::string letters;
        for (const tKFPXScaledRange* range : algorithm.candidates) letters += static_cast<char>('a' + (range - a));
        return letters;
    }

    tModuleAICaps caps{.ranges = {plusMinus(10, 1), plusMinus(5, 1), plusMinus(1, 1)}};
    const tKFPXScaledRange *a = &caps.ranges[0], *b = a + 1, *c = a + 2;
    // Each setting has another number, so that a rule which reads the wrong one shows.
    nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm{caps,       10, 11, 12, 13, 14, excitations::none,
                                                                  u"_source", 15, 16};
};

}

TEST_F(FrontEndConstraints, aRuleActsOnlyWhenAllItsKeysMatch)
{
    const std::pair<tRangeRule, const char*> cases[] = {
        {{removeForBridgeConfiguration, b, 10}, "ac"},
        {{removeForFirstSelector, b, 11}, "ac"},
        {{removeForSecondSelector, b, 12}, "ac"},
        {{removeForTerminals, b, 13}, "ac"},
        {{removeForFirstSelectorAndTerminals, b, 11, 13}, "ac"},
        {{removeForSecondSelectorAndTerminals, b, 12, 13}, "ac"},
        {{removeForUsageType, b, 14}, "ac"},
        {{removeForAccessory, b, 15}, "ac"},
        {{removeForShunt, b, 16}, "ac"},
        {{keepForFirstSelector, b, 11}, "b"},
        {{keepForSecondSelector, b, 12}, "b"},
        {{keepForTerminals, b, 13}, "b"},
        {{keepForFirstSelectorAndTerminals, b, 11, 13}, "b"},
        {{keepForSecondSelectorAndTerminals, b, 12, 13}, "b"},
        {{keepForFirstSelectorAndSource, b, 11, 0, nullptr, u"_SOURCE"}, "b"},
    };
    for (const auto& [rule, left] : cases)
    {
        SCOPED_TRACE(static_cast<int>(rule.kind));
        EXPECT_EQ(apply({rule}), left);
        tRangeRule other = rule;
        ++other.key1;
        EXPECT_EQ(apply({other}), "abc");
        other = rule;
        ++other.key2;
        EXPECT_EQ(apply({other}), rule.key2 != 0 ? "abc" : left);
    }
    EXPECT_EQ(apply({{removeForExcitation, b, 0, 0, excitations::none}}), "ac");
    EXPECT_EQ(apply({{removeForExcitation, b, 0, 0, excitations::external}}), "abc");
    EXPECT_EQ(apply({{keepForFirstSelectorAndSource, b, 11, 0, nullptr, u"_other"}}), "abc");
}

TEST_F(FrontEndConstraints, aRangeThatIsGoneStaysGone)
{
    EXPECT_EQ(apply({{removeForShunt, b, 16}, {removeForShunt, b, 16}}), "ac");
    EXPECT_EQ(apply({{removeForShunt, b, 16}, {keepForTerminals, b, 13}}), "");
}

TEST_F(FrontEndConstraints, aFaultyRuleEndsThePass)
{
    for (const tRangeRule::tKind faulty : {tRangeRule::tKind{16}, keepForFirstSelectorAndSource})
        EXPECT_EQ(apply({{removeForShunt, a, 16}, {faulty, b, 11}, {removeForShunt, c, 16}}, statuses::internalFault),
                  "bc");
}
