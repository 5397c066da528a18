#include "package/version.h"

#include "kvdiagu/checks.h"
#include "os/eventLog.h"

#include <gtest/gtest.h>

using nKVMRX100::compareVersion;

namespace
{

constexpr uint32_t current = 0x1680C0D4;
constexpr uint32_t compatible = 0x02004000;

std::vector<std::string> logOfMismatch(const char* component)
{
    int32_t code = 0;
    takeLoggedEvents();
    compareVersion({0xFFFFFFFF}, {0x17128003}, code, component);
    EXPECT_EQ(code, -50252);
    return takeLoggedEvents();
}

}

TEST(Version, rangesMustOverlapAndIncludeTheirEnds)
{
    const struct
    {
        uint32_t newest, oldest;
        int32_t held, expected;
    } cases[] = {
        {current, current, 0, 0},
        {compatible, compatible, 0, 0},
        {0xFFFFFFFF, 0, 0, 0},
        {compatible - 1, 0, 0, -50253},
        {current + 1, current + 1, 0, -50252},
        {compatible - 1, current + 1, 0, -50000},
        {current, compatible, 300, 300},
        {compatible, current, 300, -50000},
        {compatible, current, -1, -1},
    };
    takeLoggedEvents();
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << std::hex << c.oldest << " to " << c.newest);
        int32_t code = c.held;
        compareVersion({c.newest}, {c.oldest}, code, "caller");
        EXPECT_EQ(code, c.expected);
        EXPECT_EQ(takeLoggedEvents().empty(), c.expected == c.held);
    }
}

TEST(Version, aMismatchIsLoggedWithBothRanges)
{
    const std::string place = "kvmrxu objects/codegen/kvmrx/version:";
    const std::string failed = ": trace 105, type 0: version check failed with status = -50252. ";
    const std::string ranges =
        " desires the range 23.1.2b3 - 255.15.15f4095 however the installed range is 2.0.0a0 - 22.8.0f212";
    EXPECT_EQ(logOfMismatch("caller"), (std::vector{place + "117: warning: CHECK(pltStatusIsNonfatal(status)) failed",
                                                    place + "117: continuing after the warning",
                                                    place + "117" + failed + "Component 'caller'" + ranges}));
    EXPECT_EQ(logOfMismatch(nullptr).at(2), place + "105" + failed + "The calling component" + ranges);
}

TEST(Version, withChecksOffAMismatchOnlySetsTheCode)
{
    nKVDIAG100::enableChecks(false);
    EXPECT_TRUE(logOfMismatch("caller").empty());
    nKVDIAG100::enableChecks(true);
}
