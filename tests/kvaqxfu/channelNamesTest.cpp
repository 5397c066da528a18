#include "kvaqxfu/channelNames.h"

#include "fixtures/refusedAllocations.h"

using nKVTAI100::parseNameToComponentsW;

TEST(ChannelNames, splitAtTheSlashAfterTheDevice)
{
    const struct
    {
        std::u16string_view name, device, channel;
    } cases[] = {
        {u"Mod1/ai0", u"Mod1", u"ai0"},
        {u"/Mod1/port0/line3", u"Mod1", u"port0/line3"},
        {u"ai0", u"", u"ai0"},
        {u"", u"", u""},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        tCaseInsensitiveWString device(c.name), channel(u"old");
        parseNameToComponentsW(device, device, channel, status);
        EXPECT_EQ(device.units(), c.device);
        EXPECT_EQ(channel.units(), c.channel);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST(ChannelNames, reportRefusedMemory)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        tCaseInsensitiveWString device, channel;
        parseNameToComponentsW(u"TestStandChassisMod1/_aignd_vs_aignd_0", device, channel, status);
        return status.code();
    });
}

TEST(ChannelNames, listsAndRangesAreWrittenOut)
{
    const struct
    {
        std::u16string_view list;
        std::string names;
        int32_t code = 0;
    } cases[] = {
        {u"mod1/ai0:2", "mod1/ai0 mod1/ai1 mod1/ai2 "},
        {u" mod1/ai11 : AI9,,\tmod2/port0/line3:3 , power ", "mod1/ai11 mod1/ai10 mod1/ai9 mod2/port0/line3 power "},
        {u"mod1/ai0:mod1/ai1", "mod1/ai0 mod1/ai1 "},
        {u" , ", ""},
        {u"mod1/ai0, mod1/ai0:", "", -200050},
        {u"mod1/ai:3", "", -200050},
        {u"mod1/ai0:ao3", "", -200050},
        {u"mod1/ai0:1:2", "", -200050},
        {u"mod1/ai0:4294967295", "", -200050},
    };
    for (const auto& c : cases)
    {
        tStatus2 status;
        std::string names;
        for (const auto& name : nKVTAI100::parseColonSyntaxStringToVectorW(c.list, status))
            names += std::string(name.begin(), name.end()) + " ";
        EXPECT_EQ(names, c.names);
        EXPECT_EQ(status.code(), c.code) << &c - cases;
    }
}
