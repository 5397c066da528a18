/*
 * Checks lenient parsing of numbers, which stops at the first unusable character instead of
 * failing, and writing of digits into a caller's buffer.
 */
#include "kvkiwano/numberText.h"

#include <gtest/gtest.h>

using namespace nKVKIWANO_1_0;

TEST(NumberText, parsesLeniently)
{
    const std::pair<const char*, uint32_t> cases[] = {
        {"", 0},       {"  0x1F", 31}, {"\t\n\v\f\r7", 7}, {"0X1F", 0},     {"12ab", 12},
        {"8#178", 15}, {"2#101", 5},   {"16#ff", 255},     {"36#Zz", 1295}, {"0x10#11", 16},
        {"10#2#1", 2}, {"0#0", 0},     {"100#1-", 1},      {"-1", 0},       {"4294967299", 3}};
    for (const auto& [text, number] : cases) EXPECT_EQ(parseUnsigned(text), number) << text;

    const std::pair<const char*, int32_t> signedCases[] = {
        {" -42", -42}, {"42", 42}, {"-0x10", -16}, {"-", 0}, {"-2147483648", INT32_MIN}};
    for (const auto& [text, number] : signedCases) EXPECT_EQ(parseInteger(text), number) << text;
}

TEST(NumberText, writesDigitsAndAnswersTheirEnd)
{
    // Ten digits and the terminator are the longest decimal result.
    char buffer[11];
    EXPECT_EQ(unsignedToDecimal(buffer, 0), buffer + 1);
    EXPECT_STREQ(buffer, "0");
    EXPECT_EQ(unsignedToDecimal(buffer, UINT32_MAX), buffer + 10);
    EXPECT_STREQ(buffer, "4294967295");
    // This number has eleven digits and is refused instead of cut.
    EXPECT_EQ(unsignedToDecimal(buffer, 10'000'000'000), nullptr);
    EXPECT_EQ(unsignedToHex8(buffer, 255), buffer + 8);
    EXPECT_STREQ(buffer, "000000FF");
}
