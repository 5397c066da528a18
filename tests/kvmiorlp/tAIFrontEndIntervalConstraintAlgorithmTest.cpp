/*
 * Checks how a module's rules narrow its list of input ranges to those that suit a channel's
 * settings. The fixture holds three ranges and one set of settings, swaps in the rules of each
 * case and reads the surviving candidates back as letters. Rules run in order on what earlier ones
 * left, and a faulty rule stops the pass. The last test runs the rules of real products and
 * compares the high ends of the ranges that remain.
 */
#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"

#include "fixtures/products.h"
#include "kvmiorlp/tModuleAICaps.h"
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
        // The algorithm was built before these rules were set, so it has to see the fixture's caps
        // themselves and not a copy. Each pass also starts again from all ranges, which lets one
        // test call this many times.
        caps.rangeRules = rules;
        tStatus2 status;
        algorithm.applyConstraints(status);
        EXPECT_EQ(status.code(), expectedCode);
        std::string letters;
        // The letter is the distance from the first range, so candidates must point into the list
        // in caps; pointers to copies would give meaningless letters.
        for (const tKFPXScaledRange* range : algorithm.candidates) letters += static_cast<char>('a' + (range - a));
        return letters;
    }

    // The order of these members matters: caps refers to ranges, the pointers to caps, and the
    // algorithm to caps as well, and members are initialised in the order of declaration.
    const tKFPXScaledRange ranges[3] = {plusMinus(10, 1), plusMinus(5, 1), plusMinus(1, 1)};
    tModuleAICaps caps{.ranges = ranges};
    const tKFPXScaledRange *a = &caps.ranges[0], *b = a + 1, *c = a + 2;
    // Each setting has another number, so that a rule which reads the wrong one shows.
    nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm{caps,       10, 11, 12, 13, 14, excitations::none,
                                                                  u"_source", 15, 16};
};

}

TEST_F(FrontEndConstraints, aRuleActsOnlyWhenAllItsKeysMatch)
{
    // The key of each rule equals the number of the setting it should read, for example 13 for
    // terminals. Removing b leaves "ac" and keeping b leaves "b". The source is matched without
    // regard to case, since "_SOURCE" meets "_source".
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
        // One step off in the first key must disable the rule. For a keep rule this means that all
        // ranges stay, not that none do.
        ++other.key1;
        EXPECT_EQ(apply({other}), "abc");
        other = rule;
        ++other.key2;
        // The second key counts only for kinds that use it. Such cases carry a nonzero key2, so a
        // changed one disables them, while the others must ignore the change and still act.
        EXPECT_EQ(apply({other}), rule.key2 != 0 ? "abc" : left);
    }
    EXPECT_EQ(apply({{removeForExcitation, b, 0, 0, excitations::none}}), "ac");
    EXPECT_EQ(apply({{removeForExcitation, b, 0, 0, excitations::external}}), "abc");
    EXPECT_EQ(apply({{keepForFirstSelectorAndSource, b, 11, 0, nullptr, u"_other"}}), "abc");
}

TEST_F(FrontEndConstraints, aRangeThatIsGoneStaysGone)
{
    EXPECT_EQ(apply({{removeForShunt, b, 16}, {removeForShunt, b, 16}}), "ac");
    // The keep rule matches, but b is already gone and is not brought back, so nothing is left.
    EXPECT_EQ(apply({{removeForShunt, b, 16}, {keepForTerminals, b, 13}}), "");
}

TEST_F(FrontEndConstraints, aFaultyRuleEndsThePass)
{
    // Kind 16 is rejected, and so is a source rule that names no source, although its first key 11
    // matches. The result "bc" shows that the removal of a before the fault stands and the removal
    // of c after it never ran.
    for (const tRangeRule::tKind faulty : {tRangeRule::tKind{16}, keepForFirstSelectorAndSource})
        EXPECT_EQ(apply({{removeForShunt, a, 16}, {faulty, b, 11}, {removeForShunt, c, 16}}, statuses::internalFault),
                  "bc");
}

TEST(RangeRules, leaveAChannelOfAUniversalModuleTheRangesOfWhatItMeasures)
{
    using namespace usagePosition;
    const struct
    {
        const char* product;
        // The channel matters only through its first excitation selector, which is why channels 0
        // and 8 of one product can end up with different ranges.
        size_t channel;
        uint32_t usageType, bridgeCode, accessory;
        std::vector<double> highEnds;
    } cases[] = {{"kMOD-Q147", 0, current, 3, 0, {10}},
                 {"kMOD-Q147", 8, current, 3, 0, {0.022}},
                 {"kMOD-Q158", 0, voltage, 0, 0, {16, 5, 0.065}},
                 {"kMOD-Q158", 0, current, 0, 0, {16, 5, 0.065}},
                 {"kMOD-Q158", 0, current, 0, accessory::q229D, {0.02}},
                 {"kMOD-Q158", 0, strain, 0, 0, {0.022}},
                 {"kMOD-Q159", 0, voltage, 0, 0, {60, 15, 4, 1, 0.125}},
                 {"kMOD-Q159", 0, thermocouple, 0, 0, {0.125}},
                 {"kMOD-Q159", 0, current, 0, 0, {0.025}},
                 {"kMOD-Q159", 0, resistance, 0, 0, {10500, 1050}},
                 {"kMOD-Q159", 0, rtd, 0, 0, {5050, 505}},
                 {"kMOD-Q159", 0, bridge, 0, 0, {0.0625, 0.0078125}},
                 {"kMOD-Q159", 0, strain, 1, 0, {0.5}},
                 {"kMOD-Q159", 0, strain, 2, 0, {390, 150}}};
    for (const auto& c : cases)
    {
        const tProductDescriptor& product = productNamed(c.product);
        // Settings not named here keep their defaults, so rules on terminals, shunt or second
        // selector see those.
        nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm algorithm{
            .caps = *product.aiCaps.module,
            .bridgeConfiguration = c.bridgeCode,
            .firstSelector = product.channelCaps->analogInput[c.channel].excitationSelectors[0],
            .usageType = c.usageType,
            .accessory = c.accessory};
        tStatus2 status;
        algorithm.applyConstraints(status);
        // A wrong count ends the test here, because the loop below indexes the candidates by the
        // expected list.
        ASSERT_EQ(algorithm.candidates.size(), c.highEnds.size()) << c.product << ", usage " << c.usageType;
        for (size_t i = 0; i < c.highEnds.size(); ++i)
            EXPECT_DOUBLE_EQ(valueToDouble(algorithm.candidates[i]->high), c.highEnds[i]) << c.product;
    }
}
