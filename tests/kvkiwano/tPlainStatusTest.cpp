/*
 * Checks how status codes move between the plain record, a struct with fixed text fields, and
 * tStatus2. One rule governs setting and merging: an error replaces a warning or nothing, a
 * warning replaces nothing but 0, and what came first otherwise stays. Texts and details travel
 * with a code that is taken. A record also states its own size, and one too short for the later
 * fields has only its code read or written. The value holder at the end applies the same rule
 * before it hands over a value.
 */
#include "kvkiwano/tPlainStatus.h"
#include "kvkiwano/tValueWithStatus.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace
{

// What lies behind the code of a short record belongs to somebody else.
tPlainStatus shortRecord(int32_t code)
{
    // A size of 16 covers the code but not the texts, the line or the details behind it.
    return {16, code, "foreign", "foreign", 77, {5}};
}

}

TEST(PlainStatus, keepsTheFirstErrorAndBeforeItTheFirstWarning)
{
    const struct
    {
        int32_t held, offered;
        // An offered 0 is never taken, not even over the warning 300.
        bool taken;
    } cases[] = {{0, 0, false},        {0, 300, true},          {0, -1, true},   {200017, -50150, true},
                 {200017, 300, false}, {-50150, 200017, false}, {-1, -2, false}, {300, 0, false}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.held << " then " << c.offered);
        tPlainStatus record{.code = c.held, .component = "older", .path = "older", .line = 1, .details = {9}};
        EXPECT_EQ(statusRecordSet(record, c.offered, "new", "path", 2), c.taken);
        EXPECT_EQ(record.code, c.taken ? c.offered : c.held);
        EXPECT_STREQ(record.component, c.taken ? "new" : "older");
        EXPECT_STREQ(record.path, c.taken ? "path" : "older");
        EXPECT_EQ(record.line, c.taken ? 2u : 1u);
        // A new code clears the details of the old one, since they would no longer belong to it.
        EXPECT_EQ(record.details[0], c.taken ? 0u : 9u);
    }
}

TEST(PlainStatus, cutsTheEndOfAComponentAndTheMiddleOfAPath)
{
    // Head and tail have 49 characters each. With two more the path fills its 100 characters; with
    // three the middle gives way to two dots.
    const std::string head = "<" + std::string(48, 'h'), tail = std::string(48, 't') + ">";
    const std::pair<std::string, std::string> middles[] = {{"12", "12"}, {"123", ".."}, {std::string(500, 'm'), ".."}};
    for (const auto& [middle, stored] : middles)
    {
        tPlainStatus record;
        statusRecordSet(record, -1, "abcdefghijkl", head + middle + tail, 1);
        EXPECT_STREQ(record.component, "abcdefghi");
        EXPECT_EQ(record.path, head + stored + tail);
    }
}

TEST(PlainStatus, mergesTheDetailsUpToTheirEnd)
{
    tPlainStatus destination{.details = {9, 9, 9, 9, 9}};
    // Copying stops after the first 0, so the 4 is left out and the 9 in fifth place remains.
    EXPECT_TRUE(statusRecordMerge(destination, {.code = 7, .path = "file", .line = 3, .details = {1, 2, 3, 0, 4}}));
    EXPECT_STREQ(destination.path, "file");
    EXPECT_TRUE(std::ranges::equal(destination.details, std::array<uint64_t, 10>{1, 2, 3, 0, 9}));

    // Ten details without a 0 fill the array, so the copy has to end by its size.
    tPlainStatus full{.code = 8, .details = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1}};
    // The warning 7 came first, so 8 brings nothing along; as an error the same record is taken.
    EXPECT_FALSE(statusRecordMerge(destination, full));
    EXPECT_EQ(destination.details[1], 2u);
    full.code = -8;
    EXPECT_TRUE(statusRecordMerge(destination, full));
    EXPECT_TRUE(std::ranges::equal(destination.details, full.details));
}

TEST(PlainStatus, ofAShortRecordOnlyTheCodeIsTouched)
{
    tPlainStatus destination = shortRecord(0);
    EXPECT_TRUE(statusRecordMerge(destination, {.code = -1, .component = "c", .path = "p", .line = 3, .details = {1}}));
    EXPECT_EQ(destination.code, -1);
    // The fields beyond the stated size must stay untouched although the code was taken.
    EXPECT_STREQ(destination.component, "foreign");
    EXPECT_EQ(destination.line, 77u);
    EXPECT_EQ(destination.details[0], 5u);

    tStatus2 status;
    EXPECT_TRUE(statusRecordMerge(status, shortRecord(-2)));
    EXPECT_EQ(status.code(), -2);
    // The foreign text and line of the short record must not be read into the status.
    EXPECT_STREQ(status.path(), "");
    EXPECT_EQ(status.line(), 0u);
}

TEST(PlainStatus, textsWithoutTerminatorEndWithTheirField)
{
    tPlainStatus foreign{.code = -1};
    // Every byte of the field is filled, so reading must be bounded by the field and not by a
    // terminator.
    std::memset(foreign.component, 'c', sizeof foreign.component);
    std::memset(foreign.path, 'p', sizeof foreign.path);
    tStatus2 status;
    statusRecordMerge(status, foreign);
    EXPECT_EQ(status.component(), std::string(9, 'c'));
    EXPECT_EQ(status.path(), std::string(100, 'p'));
}

TEST(PlainStatus, aStepSeesTheCallersStatusAndReportsIntoIt)
{
    tStatus2 status;
    report(status, 300, "earlier", 5).attribute(reportItem::attributeID, 1);
    // The step sees the warning and its result is passed through. As it reports nothing, the
    // caller's description survives.
    EXPECT_EQ(withPlainStatus(status, [](tPlainStatus& record) { return record.code; }), 300);
    EXPECT_NE(status.description(), nullptr);

    withPlainStatus(status, [](tPlainStatus& record) { report(record, -7, "later", 6); });
    EXPECT_EQ(status.code(), -7);
    EXPECT_STREQ(status.component(), "kvmrxu");
    EXPECT_STREQ(status.path(), "later");
    EXPECT_EQ(status.line(), 6u);
}

TEST(ValueWithStatus, takesAValueOnlyWithoutAnErrorOnEitherSide)
{
    const struct
    {
        int32_t held, callers, merged;
        uint64_t value;
    } cases[] = {{0, 0, 0, 42}, {300, 0, 300, 42}, {-1, 300, -1, 0}, {0, -2, -2, 0}};
    for (const auto& c : cases)
    {
        nKVKIWANO_1_0::tValueWithStatus holder;
        tStatus2 status;
        report(holder.status, c.held);
        report(status, c.callers);
        // Setting merges the holder's status into the caller's, and the value is stored only if
        // neither side has an error.
        holder.set(42, status);
        EXPECT_EQ(status.code(), c.merged);
        EXPECT_EQ(holder.value, c.value);
    }
}
