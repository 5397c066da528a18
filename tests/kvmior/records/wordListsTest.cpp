/*
 * Checks how lists of words are written, read back and packed into bytes, and where a lack of
 * memory shows in each case. Such a lack is held by the list itself, and a status may or may not
 * tell of it as well.
 */
#include "kvmior/records/wordLists.h"

#include "fixtures/typedStreams.h"
#include "os/allocationScript.h"

using namespace nKVMRX100;

namespace
{

TEST(WordLists, travelAsCountAndWordsUnlessTheyLackMemory)
{
    tStatus2 status;
    tTypedWriter writer;
    writeU32Vector({5, 6}, writer, status);
    EXPECT_EQ(writer.values, (tTypedValues{"u32=2", "u32=5", "u32=6"}));

    tVector<uint32_t> words{1, 2, 3};
    tTypedReader reader(writer.values);
    // The old contents 1, 2, 3 are replaced, not added to.
    readU32Vector(words, reader, status);
    EXPECT_EQ(words, (tVector<uint32_t>{5, 6}));

    words.markAllocationFailed();
    tStatus2 writing, reading;
    writeU32Vector(words, writer, writing);
    readU32Vector(words, reader, reading);
    // Still the three values from before: a marked list doesn't even send its count.
    EXPECT_EQ(writer.values.size(), 3u);
    EXPECT_EQ(writing.code(), statuses::outOfMemory);
    EXPECT_EQ(reading.code(), statuses::outOfMemory);
}

TEST(WordLists, packMostSignificantByteFirstAndPassOnTheHeldStatus)
{
    // The word 1 gives the bytes 0, 0, 0, 1, and 0x04030102 gives 4, 3, 1, 2.
    const tVector<uint8_t> before{9}, packed{0, 0, 0, 1, 4, 3, 1, 2};
    for (const int32_t held : {0, statuses::endOfBlock, statuses::internalFault})
    {
        tWordsWithStatus source{{1, 0x04030102}, {}};
        report(source.heldStatus, held);
        tVector<uint8_t> bytes = before;
        tStatus2 status;
        packWordsBigEndian(source, bytes, status);
        EXPECT_EQ(status.code(), held);
        // A held code below 0 leaves the old bytes alone; with other codes they are replaced. The
        // code is passed on in both cases.
        EXPECT_EQ(bytes, held < 0 ? before : packed);
    }
}

TEST(WordLists, packingReportsOnlyItsFirstAllocationInTheStatus)
{
    const tWordsWithStatus source{{1, 2, 3, 4, 5}, {}};
    for (const uint32_t refused : {1u, 2u})
    {
        tVector<uint8_t> bytes;
        tStatus2 status;
        nAllocationScript::refuse(refused);
        packWordsBigEndian(source, bytes, status);
        EXPECT_TRUE(bytes.allocationFailed());
        // When the second allocation fails, the status stays at 0, so a caller must also ask the
        // list itself.
        EXPECT_EQ(status.code(), refused == 1 ? statuses::outOfMemory : 0);
    }
}

}
