// Lists of 32-bit words outside a record: on a stream, and as the bytes that a module's serial link takes.
#pragma once

#include "kvobxu/objectStreams.h"

namespace nKVMRX100
{

void writeU32Vector(const tVector<uint32_t>&, iObjectWriter&, tStatus2&);
void readU32Vector(tVector<uint32_t>&, iObjectReader&, tStatus2&);

struct tWordsWithStatus
{
    tVector<uint32_t> words;
    tStatus2 heldStatus; // what went wrong while they were put together
};

// Replaces the bytes. A lack of memory beyond the first 16 only marks the list.
void packWordsBigEndian(const tWordsWithStatus& source, tVector<uint8_t>& bytes, tStatus2&);

}
