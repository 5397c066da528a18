#include "kvfwku/parameterBlocks.h"

#include "fixtures/refusedAllocations.h"

using nKVRTL100::tFixedSizeControlParameterBlock;

namespace
{

std::vector<uint8_t> bytesOf(const tFixedSizeControlParameterBlock& block)
{
    return {block.getBufferPtr(), block.getBufferPtr() + block.getBufferSize()};
}

TEST(ParameterBlock, packsLittleEndianAndReadsFromItsStart)
{
    tStatus2 status;
    tFixedSizeControlParameterBlock block(20, status);
    block.writeU8(1, status);
    block.writeU16(0x0302, status);
    block.writer().writeU32(0x07060504, status);
    block.writeI32(-2, status);
    block.writeU64(0x8000000000000008, status);
    EXPECT_EQ(bytesOf(block),
              (std::vector<uint8_t>{1, 2, 3, 4, 5, 6, 7, 254, 255, 255, 255, 8, 0, 0, 0, 0, 0, 0, 128, 0}));

    EXPECT_EQ(block.readU8(status), 1);
    EXPECT_EQ(block.readU16(status), 0x0302);
    EXPECT_EQ(block.readU32(status), 0x07060504u);
    EXPECT_EQ(block.readI32(status), -2);
    EXPECT_EQ(block.readI64(status), INT64_MIN + 8);
    EXPECT_EQ(status.code(), 0);
}

TEST(ParameterBlock, anAccessPastTheEndWarnsAndTouchesNothing)
{
    uint8_t buffer[] = {1, 2, 3, 4};
    tStatus2 status;
    tFixedSizeControlParameterBlock block(buffer, 3, status);

    tStatus2 error;
    report(error, statuses::internalFault);
    block.writeU8(9, error);
    EXPECT_EQ(block.readU8(error), 0);

    tStatus2 writing, reading;
    block.writeU32(0, writing);
    EXPECT_EQ(block.readU8(reading), 1);
    EXPECT_EQ(block.readU32(reading), 0u);
    EXPECT_EQ(writing.code(), statuses::endOfBlock);
    EXPECT_EQ(reading.code(), statuses::endOfBlock);
    EXPECT_EQ(bytesOf(block), (std::vector<uint8_t>{1, 2, 3}));
}

TEST(ParameterBlock, isEmptyWithoutMemory)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        const tFixedSizeControlParameterBlock block(8, status);
        EXPECT_EQ(block.getBufferSize(), status.isError() ? 0u : 8u);
        return status.code();
    });
}

}
