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
