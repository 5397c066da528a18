/*
 * Moves lists of 32-bit words to and from object streams through the record functions, and unpacks
 * such a list into bytes.
 */
#include "kvmior/records/wordLists.h"

#include "kvfwku/tFields.h"

namespace nKVMRX100
{

void writeU32Vector(const tVector<uint32_t>& words, iObjectWriter& out, tStatus2& status)
{
    nKVRTL100::writeRecord(words, out, status);
}

void readU32Vector(tVector<uint32_t>& words, iObjectReader& in, tStatus2& status)
{
    nKVRTL100::readRecord(words, in, status);
}

void packWordsBigEndian(const tWordsWithStatus& source, tVector<uint8_t>& bytes, tStatus2& status)
{
    constexpr size_t usualBytes = 16;

    status.merge(source.heldStatus);
    // Returning before the clear leaves the caller's old bytes as they were.
    if (status.isError()) return;
    bytes.clear();
    bytes.reserve(usualBytes);
    if (!checkAllocation(bytes, status)) return;
    for (const uint32_t word : source.words)
    {
        // The word 0x12345678 is appended as 12, 34, 56, 78.
        for (const int shift : {24, 16, 8, 0}) bytes.append(static_cast<uint8_t>(word >> shift));
    }
}

}
