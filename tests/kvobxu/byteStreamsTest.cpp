/*
 * Checks the binary reader and writer: the layout of values in both byte orders, and what happens
 * when the bytes run out or a length is false. Running out is a warning and not an error, so
 * reading goes on with zeros, and the position moves to the end. Lengths taken from the data are
 * not believed beyond what the block could justify.
 */
#include "kvobxu/byteStreams.h"

#include <gtest/gtest.h>

using namespace nKVOBX100;

TEST(ByteStreams, layValuesOutInEitherByteOrder)
{
    // In big-endian order 258 is 0, 0, 1, 2, then -2 is 0xFF, 0xFE and 1.0f is 0x3F, 0x80, 0, 0.
    // The string follows as a 32-bit count of 1 and its one 16-bit unit.
    const struct
    {
        std::endian order;
        tVector<uint8_t> bytes;
    } cases[] = {
        {std::endian::big, {0, 0, 1, 2, 0xFF, 0xFE, 0x3F, 0x80, 0, 0, 0, 0, 0, 1, 0x20, 0xAC}},
        {std::endian::little, {2, 1, 0, 0, 0xFE, 0xFF, 0, 0, 0x80, 0x3F, 1, 0, 0, 0, 0xAC, 0x20}},
    };
    for (const auto& [order, bytes] : cases)
    {
        tStatus2 status;
        tVector<uint8_t> written;
        tByteWriter out(written, order);
        out.writeU32(258, status);
        out.writeI16(-2, status);
        out.writeF32(1.0f, status);
        out.writeWideString(u"\u20AC", status);
        EXPECT_TRUE(written == bytes);

        tByteReader in(bytes, order);
        EXPECT_EQ(in.readU32(status), 258u);
        EXPECT_EQ(in.readI16(status), -2);
        EXPECT_EQ(in.readF32(status), 1.0f);
        EXPECT_TRUE(in.readWideString(status) == u"\u20AC");
        EXPECT_EQ(status.code(), 0);
    }
}

TEST(ByteStreams, warnAtTheEndAndUseUpWhatIsLeft)
{
    uint8_t bytes[] = {1, 2};
    tStatus2 read, written;
    tByteReader in(bytes);
    EXPECT_EQ(in.readU32(read), 0u);
    EXPECT_EQ(in.remaining(), 0u);
    EXPECT_EQ(read.code(), statuses::endOfBlock);

    // The byte would fit, but not at its place in the sequence.
    tByteWriter out(bytes);
    // An array cannot grow as a vector does, so four bytes do not fit into two and nothing is
    // stored.
    out.writeU32(0xFFFFFFFF, written);
    out.writeU8(0xFF, written);
    EXPECT_EQ(bytes[0], 1);
    EXPECT_EQ(written.code(), statuses::endOfBlock);
}

TEST(ByteStreams, takeNoMoreMemoryThanTheirLengthJustifies)
{
    const uint8_t cut[] = {4, 0, 0, 0, 'a', 'b'}, madeUp[] = {0xFF, 0xFF, 0xFF, 0xFF, 'a', 'b'};
    tStatus2 status;
    // The announced length of 4 is kept and the two missing characters are filled with zeros.
    EXPECT_EQ(tByteReader(cut).readString(status).units(), std::string_view("ab\0\0", 4));
    // Here the length is cut down: the 2 bytes left plus the 6 of the whole block give 8
    // characters, not 4294967295.
    EXPECT_EQ(tByteReader(madeUp).readString(status).size(), 2 + sizeof madeUp);
    EXPECT_EQ(status.code(), statuses::endOfBlock);

    tByteReader in(madeUp);
    // The old element shows that a failed read empties the list instead of leaving former content
    // in it. The endOfBlock still in status is a warning, which the error may replace.
    tVector<uint16_t> list{1};
    readValue(in, list, status);
    EXPECT_EQ(status.code(), statuses::outOfMemory);
    EXPECT_TRUE(list.empty());
}

TEST(ByteStreams, endAtAListWhoseCountDoesNotFit)
{
    tStatus2 status;
    tVector<uint8_t> written;
    tByteWriter out(written);
    writeCount(out, 0xFFFFFFFF, status);
    EXPECT_EQ(status.code(), 0);
    // One more than 32 bits can hold. The count is refused and not cut to 0, and the size stays at
    // the 4 bytes of the first one.
    writeCount(out, size_t{1} << 32, status);
    EXPECT_EQ(status.code(), -50175);
    EXPECT_EQ(written.size(), 4u);
}

TEST(GUID, isNewEachTime)
{
    tStatus2 status;
    EXPECT_NE(tGUID::createNew(status), tGUID::createNew(status));
}
