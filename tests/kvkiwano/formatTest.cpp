/*
 * Checks that formatWide writes printf-style text as char16_t, terminates it within the buffer and
 * answers its length, or -1 when it was cut.
 */
#include "kvkiwano/format.h"

#include "fixtures/descriptionText.h"

#include <gtest/gtest.h>

TEST(FormatWide, writesWhatPrintfWouldAndCutsWhatDoesNotFit)
{
    const struct
    {
        size_t size;
        const char* text;
        // Nine characters need ten units with the terminator, so size 9 keeps eight characters.
        int32_t length;
    } cases[] = {{64, "Slot12/ai", 9}, {10, "Slot12/ai", 9}, {9, "Slot12/a", -1}, {1, "", -1}};
    for (const auto& c : cases)
    {
        std::vector<char16_t> buffer(c.size, u'?');
        EXPECT_EQ(nKVKIWANO_1_0::formatWide(buffer, "Slot%u/%s", 12u, "ai"), c.length);
        EXPECT_EQ(asciiOf(buffer.data()), c.text);
    }
    EXPECT_EQ(nKVKIWANO_1_0::formatWide({}, "%s", ""), -1);
}
