#include "fixtures/tasks.h"

using namespace attributes;

namespace
{

struct AttributeScopes : testing::Test
{
    tTestBench bench{"kMOD-Q145", "kMOD-Q145", "kMOD-Q155", "kMOD-Q211", "kMOD-Q124", "kMOD-Q142"};
    tTestTask task{u"mod1/ai0:2, mod2/ai0, mod3/ai0"};
};

}

TEST_F(AttributeScopes, reachTheChannelsAndDevicesThatTheyName)
{
    task.range(-1, 1, u"mod1/ai1:2").clock(100, 10).set(onTiming(u"mod2"), convertRate, 2000);
    std::vector<double> maxima;
    for (const auto* channel : task.task.channels())
        maxima.push_back(task.get<double>(onChannels(channel->name), aiMaximum));
    EXPECT_EQ(maxima, (std::vector<double>{10, 1, 1, 10, 10}));
    EXPECT_EQ(task.get<double>(onTiming(u"MOD2"), convertRate), 2000);
    EXPECT_NE(task.get<double>(onTiming(u"mod1"), convertRate), 2000);
}

TEST_F(AttributeScopes, anywhereIsEveryHolderOfTheFirstKindThatHasIt)
{
    task.add(u"mod5/ai0").clock(100, 10).set(convertRate, 4000).set(inputBufferSize, 77);
    for (const char16_t* module : {u"mod1", u"mod2", u"mod5"})
        EXPECT_EQ(task.get<double>(onTiming(module), convertRate), 4000);
    for (const char16_t* chassis : {u"rack1", u"rack2"})
    {
        EXPECT_EQ(task.get<double>(onTiming(chassis), sampleClockRate), 100);
        EXPECT_EQ(task.get<uint32_t>(onDevice(chassis), inputBufferSize), 77u);
    }
}

TEST_F(AttributeScopes, sayWhatIsMissingOrDoesNotFit)
{
    const struct
    {
        nKVEXL200::tAttributeScope scope;
        uint32_t id;
        nKVVLU100::iValue value;
        int32_t code;
        std::string described;
    } cases[] = {
        {onChannels(u"mod1/ai3"), aiMaximum, 1, -200486, "0:\"mod1/ai3\""},
        {onChannels(), sampleClockRate, 1, -200452, "43:attribute 4932 | newline | 0:\"mod1/ai0\""},
        {onTiming(), convertRate, 1000, -201126, "166:attribute"},
        {onTiming(u"mod3"), convertRate, 1000, -200452, "43:attribute"},
        {onDevice(u"rack2"), inputBufferSize, 1, -200452, "43:attribute 6252"},
        {onDevice(), inputBufferSize, -1, -200077, "43:attribute 6252 | 36:-1 |"},
        {onTiming(), samplesPerChannel, 2.5, -200077, "43:attribute 4880 | 36:2.5 |"},
        {onTiming(), samplesPerChannel, 0x1p64, -200077, "43:attribute 4880"},
        {onTiming(), samplesPerChannel, std::nan(""), -200077, "43:attribute 4880"},
        {onTiming(), sampleClockRate, u"fast", -89000, "43:attribute 4932"},
    };
    for (const auto& c : cases)
    {
        const tStatus2 status = task.set(c.scope, c.id, c.value).takeStatus();
        EXPECT_EQ(status.code(), c.code) << &c - cases;
        EXPECT_EQ(descriptionText(status).substr(0, c.described.size()), c.described);
    }
}
