/*
 * Checks the conversions between narrow and wide text against the C library and against tables of
 * worked cases. Each call takes a status, whose code tells the tests whether the text was
 * converted, cut or refused. Conversions into a string object leave it untouched when they fail,
 * while those into a buffer store what fits and report the lack of room. Two tests claim sizes of
 * two gigabytes over a few units of real memory, so the size has to be refused before the memory
 * is touched.
 */
#include "kvkiwano/textConversions.h"

#include "fixtures/refusedAllocations.h"

#include <iconv.h>

using namespace nKVKIWANO_1_0;
using namespace std::literals;

namespace
{

// By the C library's converter, which shares nothing with ours.
template <class Unit> std::basic_string<Unit> everyCharacterIn(const char* encoding)
{
    std::u32string characters;
    // Surrogates are not characters and have no valid encoding of their own, so iconv would stop
    // at them.
    for (char32_t c = 0; c <= 0x10FFFF; ++c)
        if (c < 0xD800 || c > 0xDFFF) characters += c;
    // Four bytes for each character suffice for both encodings, since UTF-8 takes at most four
    // bytes and UTF-16 at most two units. iconv lowers room by what it writes, and what is left of
    // it is cut off below.
    size_t unread = characters.size() * 4, room = unread;
    std::basic_string<Unit> text(room / sizeof(Unit), 0);
    auto* in = reinterpret_cast<char*>(characters.data());
    auto* out = reinterpret_cast<char*>(text.data());
    const iconv_t converter = iconv_open(encoding, "UTF-32LE");
    EXPECT_EQ(iconv(converter, &in, &unread, &out, &room), 0u);
    iconv_close(converter);
    return text.substr(0, text.size() - room / sizeof(Unit));
}

}

TEST(TextConversions, agreeWithTheCLibraryOnEveryCharacter)
{
    const std::string utf8 = everyCharacterIn<char>("UTF-8");
    const std::u16string utf16 = everyCharacterIn<char16_t>("UTF-16LE");
    tPlainStatus status;
    tCaseInsensitiveWString wide;
    tNarrowString narrow;
    utf8ToWide(utf8, wide, status);
    wideToUtf8(utf16, narrow, status);
    EXPECT_EQ(status.code, 0);
    // EXPECT_EQ would print megabytes of text on a failure.
    EXPECT_TRUE(wide.units() == utf16);
    EXPECT_TRUE(narrow.units() == utf8);
}

TEST(TextConversions, refuseMalformedTextAndLeaveTheResultAlone)
{
    // In order: a stray continuation byte, a missing one, a lead byte followed by a bracket, an
    // overlong slash, the surrogate 0xD800, the number 0x110000 just past the last character, and
    // a byte that UTF-8 never uses.
    for (const char* bytes : {"a\x80", "\xC3", "\xC3(", "\xC0\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xFF"})
    {
        tStatus2 status;
        tCaseInsensitiveWString wide = u"before";
        nKVMRX100::convertMultiByteToWide(bytes, wide, status);
        EXPECT_EQ(status.code(), -200811) << bytes;
        EXPECT_STREQ(status.component(), "kvmrxu");
        EXPECT_TRUE(wide == u"before");
    }
    // A high surrogate needs a low one after it, and 0xE000 is the first unit past the low ones.
    // The last text begins with a low surrogate.
    for (const char16_t* units : {u"\xD800", u"\xD800z", u"\xD800\xE000", u"\xDC00\xDC00"})
    {
        tStatus2 status;
        tNarrowString narrow;
        nKVMRX100::convertWideToMultiByte(units, narrow, status);
        EXPECT_EQ(status.code(), -200810);
    }
}

TEST(TextConversions, neverWritePastABuffer)
{
    using enum tTermination;
    // The question marks show which units were left alone. With nul, conversion stops at the first
    // zero of the source and the terminator needs a unit too: "abc" in three units stores only
    // "ab" and the zero, yet answers 3.
    const struct
    {
        std::string_view source;
        size_t capacity;
        tTermination termination;
        size_t answer;
        int32_t code;
        std::u16string_view buffer;
    } cases[] = {
        {"abc", 3, none, 3, 0, u"abc??"},       {"abc", 2, none, 2, -52019, u"ab???"},
        {"abc", 0, none, 0, -52019, u"?????"},  {"", 0, none, 0, 0, u"?????"},
        {"a\0c"sv, 4, none, 3, 0, u"a\0c??"sv}, {"a\0c"sv, 4, nul, 1, 0, u"a\0???"sv},
        {"abc", 4, nul, 3, 0, u"abc\0?"sv},     {"abc", 3, nul, 3, -52019, u"ab\0??"sv},
        {"", 0, nul, 0, -52019, u"?????"},      {"abc", size_t{1} << 31, none, 0, -52005, u"?????"},
    };
    for (const auto& c : cases)
    {
        for (const bool ascii : {false, true})
        {
            SCOPED_TRACE(testing::Message() << "case " << &c - cases << ", ASCII " << ascii);
            std::u16string buffer = u"?????";
            const std::span destination(buffer.data(), c.capacity);
            tPlainStatus status;
            EXPECT_EQ(ascii ? asciiToWideBuffer(c.source, destination, c.termination, status)
                            : narrowToWideBuffer(c.source, destination, codePage::system, c.termination, status),
                      c.answer);
            EXPECT_EQ(status.code, c.code);
            EXPECT_EQ(buffer, c.buffer);
        }
    }
}

TEST(TextConversions, measureWithoutADestinationAndNeverSplitACharacter)
{
    tPlainStatus status;
    // The answer leaves out the terminator: one byte each for the digit and the space, three for
    // the euro sign.
    EXPECT_EQ(wideToNarrowBuffer(u"5 €", {}, codePage::utf8, tTermination::nul, status), 5u);
    char buffer[5];
    // Five bytes lack one for the terminator. The euro sign is then dropped whole, although two of
    // its bytes would fit.
    wideToNarrowBuffer(u"5 €", buffer, codePage::utf8, tTermination::nul, status);
    EXPECT_EQ(status.code, -52019);
    EXPECT_STREQ(buffer, "5 ");
}

TEST(TextConversions, refuseASourceOfTwoGigabytesBeforeReadingIt)
{
    tPlainStatus status;
    tNarrowString narrow;
    wideToUtf8({u"a", size_t{1} << 31}, narrow, status);
    EXPECT_EQ(status.code, -52005);
}

TEST(TextConversions, asciiExtendsTheSignAndAnEmptySourceEmpties)
{
    tPlainStatus status;
    tCaseInsensitiveWString wide;
    // As a signed byte 0xE9 is -23, which widens to 0xFFE9 and not to 0x00E9.
    asciiToWide("a\x7F\xE9", wide, status);
    EXPECT_EQ(wide.units(), u"a\x7F\xFFE9");
    narrowToWide("", wide, systemLanguage, status);
    EXPECT_TRUE(wide.empty());
    EXPECT_EQ(status.code, 0);
}

TEST(TextConversions, ofTheLanguagesOnlyTheSystemsIsInstalled)
{
    // Indexed by language. A page is named even for languages whose conversion is then refused.
    const uint32_t pages[] = {0, 1252, 1252, 1252, 932, 949, 936, 65535};
    for (uint32_t language = 0; language < std::size(pages); ++language)
    {
        EXPECT_EQ(codePageForLanguage(language), pages[language]);
        tPlainStatus status;
        tNarrowString narrow;
        wideToNarrow(u"a", narrow, language, status);
        EXPECT_EQ(status.code, language == 0 ? 0 : -200810);
    }
}

TEST(TextConversions, reportALackOfMemoryAndDoNothingUnderAnError)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        tCaseInsensitiveWString wide;
        tNarrowString narrow = "before";
        nKVMRX100::convertMultiByteToWide("a name too long to live inside its string", wide, status);
        nKVMRX100::convertWideToMultiByte(wide, narrow, status);
        // If the first conversion fails, the second finds the error in the status and must do
        // nothing. If the second fails itself, it must also keep the old text.
        EXPECT_STREQ(narrow.c_str(), status.isError() ? "before" : "a name too long to live inside its string");
        return status.code();
    });
}
