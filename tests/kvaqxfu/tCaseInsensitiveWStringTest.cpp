#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <sstream>

using tComparitor = nKVAQXS100::tLocaleConsideringWideStringComparitor;

namespace
{

// The common and the full mappings of Debian's unicode-data.
std::map<uint32_t, std::u16string> readUnicodeFoldings()
{
    std::map<uint32_t, std::u16string> foldings;
    std::ifstream file("/usr/share/unicode/CaseFolding.txt");
    for (std::string line; std::getline(file, line);)
    {
        std::istringstream fields(line);
        uint32_t code = 0;
        char separator = 0, kind = 0;
        if (!(fields >> std::hex >> code >> separator >> kind >> separator) || (kind != 'C' && kind != 'F')) continue;
        for (uint32_t unit = 0; fields >> unit;) foldings[code] += static_cast<char16_t>(unit);
    }
    return foldings;
}

bool isFolded(uint32_t unit)
{
    const std::pair<uint32_t, uint32_t> ranges[] = {{0x41, 0x232},    {0x1E00, 0x1E9B}, {0x2160, 0x216F},
                                                    {0x24B6, 0x24CF}, {0xFB00, 0xFB06}, {0xFF21, 0xFF3A}};
    return std::any_of(std::begin(ranges), std::end(ranges),
                       [=](auto range) { return unit >= range.first && unit <= range.second; });
}

}

TEST(WideString, foldsLatinLettersAsUnicodeDoesAndNothingElse)
{
    const auto foldings = readUnicodeFoldings();
    ASSERT_GT(foldings.size(), 1000u);
    for (uint32_t code = 0; code <= 0xFFFF; ++code)
    {
        const std::u16string unit(1, static_cast<char16_t>(code));
        const std::u16string& unicode = foldings.contains(code) ? foldings.at(code) : unit;
        std::array<char16_t, 3> folded;
        const size_t length = tComparitor::fold(unit[0], folded);
        ASSERT_EQ(std::u16string(folded.data(), length), isFolded(code) ? unicode : unit) << code;
        ASSERT_EQ(tComparitor::compare(unit, unicode) == 0, isFolded(code) || unicode == unit) << code;
    }
}

TEST(WideString, ordersByFoldedUnits)
{
    const struct
    {
        std::u16string a, b;
        int32_t order;
    } cases[] = {
        {u"Slot0/ai0", u"SLOT0/AI0", 0},
        {u"", u"", 0},
        {u"", u"a", -1},
        {u"ai0", u"AI00", -1},
        {u"b", u"A", 1},
        {u"_", u"A", -1},            // between the capitals and the small letters
        {u"s\u00DF", u"\u00DFS", 0}, // foldings that end at different places
        {u"\uFB03", u"F\uFB01", 0},
        {u"\u00DF", u"s", 1},
        {u"\u0391", u"\u03B1", -1},
        {std::u16string(u"a\0", 2), u"A", 1},
    };
    for (const auto& [a, b, order] : cases)
    {
        SCOPED_TRACE(testing::PrintToString(a));
        EXPECT_EQ(tComparitor::compare(a, b), order);
        EXPECT_EQ(tComparitor::compare(b, a), -order);
    }
}

TEST(WideString, searchesWithoutCaseFromEitherEnd)
{
    constexpr size_t none = tCaseInsensitiveWString::npos;
    const struct
    {
        tCaseInsensitiveWString text;
        std::u16string_view needle;
        size_t start, first, last;
    } cases[] = {
        {u"/Dev1/te0/sampleclock", u"SampleClock", 0, 10, none},
        {u"/Dev1/te0/sampleclock", u"SampleClock", 10, 10, 10},
        {u"/Dev1/te0/sampleclock", u"SampleClock", 11, none, 10},
        {u"AbA", u"a", none, none, 2},
        {u"AbA", u"a", 1, 2, 0},
        {u"Ma\u00DFe", u"SSE", 2, 2, 2},
        {u"Masse", u"\u00DF", 3, none, 2},
        {u"ab", u"abc", 0, none, none},
        {u"ab", u"", 0, none, none},
        {u"", u"a", 0, none, none},
    };
    for (const auto& [text, needle, start, first, last] : cases)
    {
        EXPECT_EQ(text.find(needle, start), first);
        EXPECT_EQ(text.rfind(needle, start), last);
    }
}
