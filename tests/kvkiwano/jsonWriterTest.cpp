/*
 * Inserts items into JSON text in place, at a bracket the caller points to, and checks the text
 * and the pointer that comes back. That pointer lies just behind the new item, so calls can be
 * chained. A buffer is prepared by jsonBufferInit, which marks its last byte; tJsonBuffer adds a
 * grower that enlarges the text when an item does not fit.
 */
#include "kvkiwano/jsonWriter.h"

#include "fixtures/refusedAllocations.h"

#include <vector>

using namespace nKVKIWANO_1_0;
using namespace std::literals;

namespace
{

TEST(JsonWriter, insertsLastAtAClosingBracketAndFirstAtAnOpeningOne)
{
    const struct
    {
        const char* before;
        // At a closing bracket the item becomes the last one, at an opening bracket the first. A
        // comma is added just where a neighbour exists, as {"a":1} at 0 shows and {} at 0 does
        // not.
        size_t position;
        const char* name;
        const char* after;
        const char* rest;
    } cases[] = {
        {"{}", 1, "n", R"({"n":7})", "}"},
        {"{}", 0, "n", R"({"n":7})", "}"},
        {"[ \t\r\n]", 5, nullptr, "[ \t\r\n7]", "]"},
        {"[ ]", 0, nullptr, "[7 ]", " ]"},
        {R"({"a":"["})", 8, "n", R"({"a":"[","n":7})", "}"},
        {R"({"a":1})", 0, "n", R"({"n":7,"a":1})", R"("a":1})"},
        {"[[]]", 3, nullptr, "[[],7]", "]"},
        {"[[],1]", 2, nullptr, "[[7],1]", "],1]"},
    };
    for (const auto& c : cases)
    {
        char buffer[32];
        jsonBufferInit(buffer, sizeof buffer, c.before);
        EXPECT_STREQ(jsonAddUnsigned(buffer + c.position, c.name, 7), c.rest);
        EXPECT_STREQ(buffer, c.after);
    }
}

TEST(JsonWriter, newContainersAreFilledOneByteBack)
{
    char buffer[64];
    char* end = jsonAddArray(jsonBufferInit(buffer, sizeof buffer, "{}"), "list");
    // The pointer lies behind the new array, so one byte back is its closing bracket, where items
    // are appended.
    jsonAddString(jsonAddUnsigned(end - 1, nullptr, UINT32_MAX), nullptr, "x");
    // Inserting at the front moves the list along, so the older end pointer is no longer valid
    // after this.
    jsonAddLine(jsonAddObject(buffer, "first") - 1, -3);
    EXPECT_STREQ(buffer, R"({"first":{"line":-3},"list":[4294967295,"x"]})");
}

TEST(JsonWriter, escapesNamesAndValues)
{
    tJsonBuffer json;
    // The sv suffix gives the value its length, so the zero inside does not end it. Control
    // characters and 0x7f are escaped, the bytes of the é are not.
    jsonAddString(json.end(), "\"\\/", "\b\t\n\f\r\0\x1f\x7f \xc3\xa9"sv);
    EXPECT_EQ(json.text(), R"({"\"\\/":"\b\t\n\f\r\u0000\u001f\u007f )"
                           "\xc3\xa9\"}");
}

TEST(JsonWriter, needsExactlyTheRoomThatItUses)
{
    constexpr std::string_view after = R"([1,"\t\u0001"])";
    // The text takes 14 bytes, the terminator and the mark in the last byte one each: 16 fit, 15
    // do not.
    for (const size_t size : {after.size() + 1, after.size() + 2})
    {
        const bool fits = size == after.size() + 2;
        std::vector<char> buffer(size, 'x');
        EXPECT_EQ(jsonAddString(jsonBufferInit(buffer.data(), size, "[1]"), nullptr, "\t\x01") != nullptr, fits);
        // A refused insertion must leave the old text untouched.
        EXPECT_EQ(buffer.data(), fits ? after : "[1]");
        EXPECT_EQ(buffer.back(), 'J');
    }

    // Three bytes hold the text and its terminator but leave none for the mark.
    char small[] = {'{', '}', 0};
    EXPECT_EQ(jsonBufferInit(small, sizeof small, "{}"), nullptr);
    EXPECT_EQ(jsonBufferInit(small, sizeof small, nullptr), nullptr);
}

TEST(JsonWriter, refusesAPositionThatIsNoBracket)
{
    tJsonBuffer json;
    char* end = jsonAddUnsigned(json.end(), "a", 1);
    // One byte before the closing bracket lies the digit 1; a grower does not help at a wrong
    // position.
    EXPECT_EQ(jsonAddUnsigned(end - 1, "b", 2, json.grower()), nullptr);
    EXPECT_EQ(jsonAddObject(nullptr, "b", json.grower()), nullptr);
    EXPECT_EQ(json.text(), R"({"a":1})");
}

TEST(JsonWriter, bufferGrowsAsOftenAsNeededOrSaysThatItCouldNot)
{
    const std::string value(1500, 'v');
    expectEveryRefusedAllocationReported([&] {
        tJsonBuffer json;
        char* end = jsonAddUnsigned(json.end(), "a", 1, json.grower());
        // Growth may move the text, so each call must go on from the pointer the last one
        // returned.
        end = jsonAddString(end, "b", value, json.grower());
        end = jsonAddUnsigned(end, "c", 2, json.grower());
        // With a valid position a null answer can only come from a failed allocation.
        EXPECT_EQ(end == nullptr, json.allocationFailed());
        if (!end) return statuses::outOfMemory;
        EXPECT_EQ(json.text(), R"({"a":1,"b":")" + value + R"(","c":2})");
        return 0;
    });
}

}
