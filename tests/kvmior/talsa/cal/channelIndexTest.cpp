/*
 * Looks up channel names in a hand-made product and compares the index found with the one expected
 * for each terminal configuration. The fixture's product reaches its one channel through pointers,
 * so a test that writes channel.index changes what the next lookup sees. Failures come back
 * through the status together with an index of 0. As 0 is also a proper result (274 gives 0), a
 * caller has to look at the status.
 */
#include "kvmior/talsa/cal/channelIndex.h"

#include "numbers/attributes.h"
#include "numbers/values.h"

#include <gtest/gtest.h>

using namespace nKVMRX100;
using nKVCLB110::tCalibrationContext;

namespace
{

struct ChannelIndex : testing::Test
{
    tChannelCaps channel{.name = u"ai3", .index = 19};
    const tChannelCapsBlock channels{.analogInput = {&channel, 1}};
    const tProductDescriptor product{.channelCaps = &channels};
    tStatus2 status;
};

TEST_F(ChannelIndex, closesTheGapsBetweenBanksUnlessSingleEnded)
{
    tCalibrationContext empty, differential, singleEnded;
    differential.setValue<uint32_t>(attributes::aiTerminalConfiguration, values::terminalConfiguration::differential,
                                    status);
    singleEnded.setValue<uint32_t>(attributes::aiTerminalConfiguration,
                                   values::terminalConfiguration::referencedSingleEnded, status);

    // Banks of eight that begin at 16, 32 and 48 move down by half their first number: 39 - 16 =
    // 23 and 55 - 24 = 31. The bank at 274 moves down to 0, and numbers outside these banks, such
    // as 24 or 282, stay.
    const std::pair<uint32_t, uint32_t> cases[] = {{7, 7},   {15, 15}, {16, 8},   {23, 15}, {24, 24},
                                                   {32, 16}, {39, 23}, {48, 24},  {55, 31}, {56, 56},
                                                   {274, 0}, {281, 7}, {282, 282}};
    for (const auto& [hardwareIndex, index] : cases)
    {
        channel.index = hardwareIndex;
        // A context without a terminal configuration gives the same index as a differential one,
        // and AI3 finds the channel named ai3.
        EXPECT_EQ(getChannelIndexFromName(u"Mod1/AI3", empty, &product, status), index);
        EXPECT_EQ(getChannelIndexFromName(u"Mod1/ai3", differential, &product, status), index);
        EXPECT_EQ(getChannelIndexFromName(u"Mod1/ai3", singleEnded, &product, status), hardwareIndex);
    }
    EXPECT_EQ(status.code(), 0);
}

TEST_F(ChannelIndex, needsAProductThatHasTheChannel)
{
    const tProductDescriptor withoutChannels;
    const struct
    {
        const char16_t* name;
        const tProductDescriptor* product;
        int32_t codeBefore, code;
    } cases[] = {
        {u"Mod1/ai3", nullptr, 0, statuses::missingObject},
        {u"Mod1/ai4", &product, 0, statuses::internalFault},
        {u"Mod1/ai3", &withoutChannels, 0, statuses::internalFault},
        {u"Mod1/ai3", &product, statuses::outOfMemory, statuses::outOfMemory},
    };
    for (const auto& c : cases)
    {
        // The fixture's status outlives a row, and an earlier error stays in it, as the last row
        // shows with outOfMemory. Without clearing, the first row's missingObject would still
        // stand in the second.
        status.clear();
        report(status, c.codeBefore);
        EXPECT_EQ(getChannelIndexFromName(c.name, {}, c.product, status), 0u);
        EXPECT_EQ(status.code(), c.code);
    }
}

}
