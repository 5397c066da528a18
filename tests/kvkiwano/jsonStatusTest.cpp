/*
 * Exercises a status record that keeps its code together with a JSON text describing where the
 * code came from. Setting a code writes the text item by item and calls the record's grow function
 * when an item does not fit. The tests use the usual heap growth first, then a record with its own
 * grow function, to follow the requests and to let growth go wrong. A scoped record frees its text
 * itself; a bare one is released by growing it to 0.
 */
#include "kvkiwano/jsonStatus.h"

#include "os/allocationScript.h"

#include <gtest/gtest.h>

using namespace nKVKIWANO_1_0;

namespace
{

TEST(JsonStatus, aCodeThatIsTakenReplacesTheTextByItsPlace)
{
    tScopedJsonStatus record;
    // Code 0 is not taken, so no buffer is made for it.
    EXPECT_FALSE(jsonStatusSetCode(record, 0, {"none", 1}));
    EXPECT_EQ(record.text, nullptr);

    EXPECT_TRUE(jsonStatusSetCode(record, 5, {"dir\\a", 2, "part"}));
    // The first warning stays against a second one, but the error -7 below replaces it, and -8
    // comes too late again.
    EXPECT_FALSE(jsonStatusSetCode(record, 6, {"b", 3}));
    EXPECT_STREQ(record.text, R"({"file":"dir\\a","line":2,"component":"part"})");

    EXPECT_TRUE(jsonStatusSetCode(record, -7, {"c", 4}));
    EXPECT_FALSE(jsonStatusSetCode(record, -8, {"d", 5}));
    EXPECT_EQ(record.code, -7);
    // The text is started anew for the new code, so the component of the older one is gone.
    EXPECT_STREQ(record.text, R"({"file":"c","line":4})");

    jsonStatusClear(record);
    EXPECT_EQ(record.code, 0);
    EXPECT_STREQ(record.text, "{}");
}

TEST(JsonStatus, keepsTheCodeWithoutMemoryForTheText)
{
    tScopedJsonStatus record;
    nAllocationScript::refuse(1);
    // The code is stored even though its text cannot be, and the call still answers that it was
    // taken.
    EXPECT_TRUE(jsonStatusSetCode(record, -7, {"a", 1}));
    EXPECT_EQ(record.code, -7);
    EXPECT_EQ(record.text, nullptr);
}

TEST(JsonStatus, growsInPowersOfTwoAndNeverShrinks)
{
    const struct
    {
        uint32_t request;
        bool succeeds;
        // Capacities start at 512, and 1022 is rounded up to 1024. The request for 0x80000000
        // fails and leaves the 2048 bytes usable, while 0 gives them back.
        uint32_t capacity;
    } steps[] = {{6, true, 512},  {512, true, 512},          {1022, true, 1024}, {2048, true, 2048},
                 {4, true, 2048}, {0x80000000, false, 2048}, {0, true, 0}};
    const int64_t blocksBefore = nAllocationScript::blocksInUse();
    tJsonStatus record;
    for (const auto& step : steps)
    {
        EXPECT_EQ(jsonStatusGrow(&record, step.request), step.succeeds);
        ASSERT_EQ(record.capacity, step.capacity);
        EXPECT_STREQ(record.text, step.capacity ? "{}" : nullptr);
    }
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocksBefore);
}

TEST(JsonStatus, endsWithItsBufferWhereSomebodyOverwroteTheTerminator)
{
    tScopedJsonStatus record;
    jsonStatusGrow(&record, 512);
    std::strcpy(record.text, R"({"a":1}, and what follows the buffer)");
    // Seven bytes are exactly the length of {"a":1}, so no terminator lies within the capacity and
    // the reader must stop there by itself.
    record.capacity = 7;
    EXPECT_EQ(jsonStatusText(record), R"({"a":1})");
    // Growing must carry over those seven bytes and nothing of what follows them.
    jsonStatusGrow(&record, 8);
    EXPECT_EQ(jsonStatusText(record), R"({"a":1})");
}

// Grows within its own bytes, to exactly what is asked for.
struct tExactRecord : tJsonStatus
{
    tExactRecord()
    {
        grow = [](tJsonStatus* base, uint32_t wanted) {
            // The cast holds because the constructor installs this function in no other type.
            auto& self = *static_cast<tExactRecord*>(base);
            self.requests.push_back(wanted);
            // Claiming success without making room is how the stingy owner below behaves.
            if (wanted > self.limit) return true;
            // The first call starts an empty object. Later a null text keeps what the bytes hold,
            // and any other text overwrites it.
            jsonBufferInit(self.bytes, wanted, self.text ? self.textAfterGrowth : "{}");
            self.text = self.bytes;
            self.capacity = wanted;
            return true;
        };
    }

    char bytes[64] = {};
    uint32_t limit = sizeof bytes;
    const char* textAfterGrowth = nullptr;
    std::vector<uint32_t> requests;
};

TEST(JsonStatus, asksItsOwnerForRoomUntilTheItemFits)
{
    tExactRecord record;
    jsonStatusSetCode(record, -1, {"a", 1});
    // Each request is twice the capacity less two: 4, 6, 10, 18, 34. The finished text has 21
    // characters, too many for 18 bytes.
    EXPECT_EQ(record.requests, (std::vector<uint32_t>{4, 6, 10, 18, 34}));
    EXPECT_STREQ(record.text, R"({"file":"a","line":1})");
}

TEST(JsonStatus, givesUpOnAnOwnerWhoMakesNoRoomOrSpoilsTheText)
{
    tExactRecord stingy;
    // The file item makes 12 characters and fits into 18 bytes; the line does not, so the text
    // stays valid without it.
    stingy.limit = 18;
    jsonStatusSetCode(stingy, -1, {"a", 1});
    EXPECT_STREQ(stingy.text, R"({"file":"a"})");

    tExactRecord careless;
    careless.textAfterGrowth = "{";
    jsonStatusSetCode(careless, -1, {"a", 1});
    // The second growth leaves a lone brace, where nothing can be inserted, so no third request
    // follows.
    EXPECT_EQ(careless.requests, (std::vector<uint32_t>{4, 6}));
}

}
