#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"
#include "kvaqxfu/channelNames.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvfwku/tRuntime.h"
#include "kvkiwano/hosts.h"
#include "kvkiwano/jsonWriter.h"
#include "kvkiwano/textConversions.h"
#include "kvobxu/byteStreams.h"

#include <functional>

namespace
{

static_assert(!std::is_convertible_v<tCaseInsensitiveWString, std::u16string_view>);
static_assert(!std::is_convertible_v<tWideView, std::u16string_view>);
static_assert(!std::is_convertible_v<tNarrowString, std::string_view>);

// Empty, as a string is whose first value got no memory.
template <class String> String marked()
{
    String text;
    text.reserve(SIZE_MAX);
    return text;
}

}

TEST(TextViews, compareAsTheirStringsDo)
{
    const tCaseInsensitiveWString name(u"/Rack/ai/SampleClock");
    const tWideView view = name;
    EXPECT_TRUE(view == tWideView(u"/rack/AI/sampleclock"));
    EXPECT_TRUE(view.substr(1, 4) == u"RACK");
    EXPECT_TRUE(view.startsWith(u"/rack/") && view.endsWith(u"CLOCK"));
    EXPECT_FALSE(view.startsWith(u"rack") || view.endsWith(u"Sample") || view.substr(17).endsWith(u"Clock"));
    EXPECT_EQ(view.find(u"AI/"), 6u);
    EXPECT_TRUE(view.substr(99).empty());
    EXPECT_FALSE(tNarrowView("Rack") == "rack");
}

TEST(TextViews, whatIsMadeOfAMarkedTextIsMarked)
{
    const auto bad = marked<tCaseInsensitiveWString>();
    const std::function<void(tCaseInsensitiveWString&)> uses[] = {
        [&](auto& text) { text.append(bad); },
        [&](auto& text) { text.insert(1, bad); },
        [&](auto& text) { text.assign(bad.substr(1)); },
        [&](auto& text) {
            text = tCaseInsensitiveWString::joined({u"/", bad, u"/", text});
        },
    };
    for (const auto& use : uses)
    {
        tCaseInsensitiveWString text(u"ai0");
        use(text);
        EXPECT_TRUE(text.allocationFailed()) << &use - uses;
    }
    tNarrowString json;
    nKVKIWANO_1_0::jsonAppendQuoted(json, marked<tNarrowString>());
    EXPECT_TRUE(json.allocationFailed());
}

// An empty host would be this computer, and an empty name no error at all.
TEST(TextViews, whoeverTakesAMarkedTextReportsIt)
{
    const tTestSimulation simulation;
    const auto wide = marked<tCaseInsensitiveWString>();
    const auto narrow = marked<tNarrowString>();
    tCaseInsensitiveWString first, second;
    tNarrowString converted;
    uint8_t bytes[8];
    const std::function<void(tStatus2&)> takers[] = {
        [&](tStatus2& status) { nKVTAI100::parseNameToComponentsW(wide, first, second, status); },
        [&](tStatus2& status) { nKVKIWANO_1_0::splitNameAndPort(wide, status); },
        [&](tStatus2& status) { nKVMRX100::convertWideToMultiByte(wide, converted, status); },
        [&](tStatus2& status) { nKVMRX100::convertMultiByteToWide(narrow, first, status); },
        [&](tStatus2& status) { nKVOBX100::tByteWriter(bytes).writeWideString(wide, status); },
        [&](tStatus2& status) { nKVDVC100::tDVHConfiguration::initialize(wide, 0, status); },
        [&](tStatus2& status) { nKVRTL110::tRuntimeFactory::createRuntime(narrow, status); },
    };
    for (const auto& take : takers)
    {
        tStatus2 status;
        take(status);
        EXPECT_EQ(status.code(), statuses::outOfMemory) << &take - takers;
    }
}
