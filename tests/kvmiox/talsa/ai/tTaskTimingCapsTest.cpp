/*
 * Checks how intersectTimingCaps reduces the capabilities of several tasks to what they share.
 * Small builders make caps with one kind of timebase, and common() runs the intersection and turns
 * the outcome into a line of text, or into the status code if it fails. The tests pair equal kinds
 * first and then mixed ones, often in both orders, because the order of tasks and of timebases can
 * change the result.
 */
#include "kvmiox/talsa/ai/tTaskTimingCaps.h"

#include <gtest/gtest.h>

using namespace nKVMEX100;

namespace
{

constexpr uint32_t noLimit = 0xFFFFFFFF;

tTaskTimingCaps ranges(std::initializer_list<tRangeDivisorTimebase> timebases)
{
    return {.rangeDivisorTimebases = timebases};
}

tTaskTimingCaps discrete(std::initializer_list<tDiscreteDivisorTimebase> timebases)
{
    return {.discreteDivisorTimebases = timebases};
}

tTaskTimingCaps reference(uint32_t refClkRate, const tRangeDivisorTimebase& timebase)
{
    return {.rangeDivisorSingleRefClkTimebases = {{timebase, refClkRate}}};
}

std::string textOf(const tDivisorRange& range)
{
    return std::to_string(range.least) + ".." + std::to_string(range.most);
}

std::string textOf(const tVector<uint32_t>& list)
{
    std::string text;
    for (const uint32_t divisor : list) text += (text.empty() ? "" : ",") + std::to_string(divisor);
    return text;
}

// "name rate divisors/replication divisors; " for each timebase.
std::string common(std::initializer_list<tTaskTimingCaps> tasks)
{
    // The result starts with a timebase that no task has, so an intersection that fails to clear
    // its output shows up in the text, even for an empty list of tasks.
    tTaskTimingCaps caps = ranges({{u"stale"}});
    tPlainStatus status;
    intersectTimingCaps(tasks, caps, status);
    if (status.code != 0) return std::to_string(status.code);
    std::string text = caps.refClkNarrowed ? "narrowed: " : "";
    const auto add = [&](const auto& timebases) {
        for (const auto& timebase : timebases)
            text += std::string(timebase.name.begin(), timebase.name.end()) + " " + std::to_string(timebase.rate) +
                    " " + textOf(timebase.divisors) + "/" + textOf(timebase.replicationDivisors) + "; ";
    };
    add(caps.rangeDivisorTimebases);
    add(caps.rangeDivisorSingleRefClkTimebases);
    add(caps.discreteDivisorTimebases);
    return text;
}

}

TEST(TimingCaps, rangesAreMatchedByPosition)
{
    const auto first = ranges({{u"a", 20, {2, 100}, {2, 10}}, {u"b", 80, {1, 9}, {1, 9}}});
    // Ranges without a common value, here 2..10 and 20..30, become 0..0 and are no error. The
    // second timebase has no partner in the shorter list and passes unchanged.
    EXPECT_EQ(common({first, ranges({{u"x", 20, {50, noLimit}, {20, 30}}})}), "a 20 50..100/0..0; b 80 1..9/1..9; ");
    EXPECT_EQ(common({first, ranges({{u"b", 80, {1, 9}, {1, 9}}})}), "-52003");
    EXPECT_EQ(common({}), "");
}

TEST(TimingCaps, discreteDivisorsOutweighAllOthers)
{
    const auto lists = discrete({{u"a", 10, {8, 1, 2, 4, 8}, {1, 2}}, {u"b", 13, {1, 2, 4}, {2, 4}}});
    const tDiscreteDivisorTimebase ten{u"x", 10, {16, 8, 2}, {2}}, twelve{u"y", 12}, thirteen{u"z", 13, {3}, {4}};
    // Lists are reduced to their common values, sorted and without duplicates. The rate of 12 is
    // passed over, and 13 stays although no divisor is left.
    EXPECT_EQ(common({lists, discrete({ten, twelve, thirteen})}), "a 10 2,8/2; b 13 /4; ");
    // The search for 13 goes on after the match for 10, so the reversed order finds nothing.
    EXPECT_EQ(common({lists, discrete({thirteen, ten})}), "-52003");
    EXPECT_EQ(common({discrete({ten, ten}), discrete({ten})}), "-52003") << "a list matches once";

    const tRangeDivisorTimebase tenRange{u"x", 10, {2, 4}, {2, 2}}, thirteenRange{u"z", 13, {4, noLimit}, {5, 9}};
    // The discrete lists lend their names although the ranges come first. Of 1, 2 and 4 only 4
    // lies in the range from 4 up, and neither 2 nor 4 lies in 5..9.
    EXPECT_EQ(common({ranges({{u"w", 1}, tenRange, thirteenRange}), lists}), "a 10 2,4/2; b 13 4/; ");
    EXPECT_EQ(common({ranges({thirteenRange, tenRange}), lists}), "-52003");
    EXPECT_EQ(common({ranges({tenRange}), discrete({ten, ten})}), "x 10 2/2; x 10 2/2; ") << "a range matches again";

    // The rate of the reference clock, 13, is matched here and not the timebase rate of 99. The
    // next case has them the other way round and fails.
    EXPECT_EQ(common({reference(13, {u"r", 99, {2, 9}, {1, 2}}), lists}), "narrowed: b 13 2,4/2; ");
    EXPECT_EQ(common({reference(12, {u"r", 13, {2, 9}, {1, 2}}), lists}), "-52003");
    EXPECT_EQ(common({lists, {}}), "-52003");
}

TEST(TimingCaps, aSingleReferenceClockMeetsOtherTimebasesAtWholeRatios)
{
    const auto twenty = reference(10, {u"a", 20, {1, 100}, {1, 50}});
    // 80 is four times 20, so 8..400 becomes 2..100 and the least replication divisor of 9 becomes
    // 2.25, rounded up to 3. The rate of 30 is no whole multiple and is passed over.
    EXPECT_EQ(common({ranges({{u"x", 30, {1, 1}}, {u"y", 80, {8, 400}, {9, noLimit}}}), twenty}),
              "a 20 2..100/3..50; ");
    EXPECT_EQ(common({ranges({{u"x", 30, {1, 100}, {1, 100}}}), twenty}), "a 20 0..0/0..0; ");

    // The last task lends its name, the slower one its rate.
    const auto sixty = reference(10, {u"b", 60, {4, 200}, {200, noLimit}});
    // At a ratio of 3, 4..200 becomes 2..66: the lower end is rounded up and the upper one down. A
    // replication divisor of 200 becomes 67, above the limit of 50, so that range is empty.
    EXPECT_EQ(common({twenty, sixty}), "b 20 2..66/0..0; ");
    EXPECT_EQ(common({sixty, twenty}), "a 20 2..66/0..0; ");
    EXPECT_EQ(common({reference(10, {u"c", 50, {1, 9}, {1, 9}}), twenty}), "a 20 0..0/0..0; ");
    // A rate of 0 has no ratio either and must end in empty ranges, not in a division by zero.
    EXPECT_EQ(common({reference(10, {u"c", 0, {1, 9}, {1, 9}}), twenty}), "a 20 0..0/0..0; ");
    EXPECT_EQ(common({twenty, {}}), "-52003");
}
