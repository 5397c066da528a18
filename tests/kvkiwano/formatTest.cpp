#include "kvkiwano/format.h"

#include "fixtures/descriptionText.h"
#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <gtest/gtest.h>

using namespace nKVKIWANO_1_0;

namespace
{

// The text, with a '!' in front when formatting failed.
template <size_t size = 64, class... Arguments> std::string wide(const char16_t* format, const Arguments&... arguments)
{
    std::vector<char16_t> buffer(size, u'?');
    const int32_t length = formatWide(buffer, format, arguments...);
    const std::string text = asciiOf(buffer.data());
    EXPECT_TRUE(length == -1 || length == std::ssize(text));
    return length < 0 ? "!" + text : text;
}

}

TEST(FormatWide, writesWhatPrintfWould)
{
    EXPECT_EQ(wide(u"Slot%d/Timer", 3u), "Slot3/Timer");
    EXPECT_EQ(wide(u"%d %u %x %X", -1, -1, -1, uint8_t{171}), "-1 4294967295 ffffffff AB");
    EXPECT_EQ(wide(u"%lld %llu", INT64_MIN, UINT64_MAX), "-9223372036854775808 18446744073709551615");
    EXPECT_EQ(wide(u"%04d|%-4d|%+d|%#x|%.3d", 7, 7, 7, 255, 7), "0007|7   |+7|0xff|007");
    EXPECT_EQ(wide(u"%f %.2f %g %e", 0.5, 2.0f, 1e9, 1.0), "0.500000 2.00 1e+09 1.000000e+00");
    EXPECT_EQ(wide(u"%s/%4ls|%-3.1s|%c 100%%", tCaseInsensitiveWString(u"dev"), u"ai", u"xy", u'z'),
              "dev/  ai|x  |z 100%");
}

TEST(FormatWide, failsWhereFormatAndArgumentsDisagree)
{
    EXPECT_EQ(wide(u"a%d"), "!a");
    EXPECT_EQ(wide(u"a%", 1), "!a");
    EXPECT_EQ(wide(u"a%s", 1), "!a");
    EXPECT_EQ(wide(u"a%n", 1), "!a");
    EXPECT_EQ(wide(u"a%d", 1.0), "!a");
    EXPECT_EQ(wide(u"a%d", u"text"), "!a");
}

TEST(FormatWide, cutsAndTerminatesWhatDoesNotFit)
{
    EXPECT_EQ(wide<5>(u"ai%d", 12), "ai12");
    EXPECT_EQ(wide<4>(u"ai%d", 12), "!ai1");
    EXPECT_EQ(wide<4>(u"%99999999999s", u"a"), "!   ");
    EXPECT_EQ(wide<1>(u"a"), "!");
    EXPECT_EQ(formatWide({}, u""), -1);
}
