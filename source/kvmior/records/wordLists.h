// Lists of 32-bit words outside a record: on a stream, and as the bytes that a module's serial link takes.
#pragma once

#include "kvobxu/objectStreams.h"

namespace nKVMRX100
{

void writeU32Vector(const tVector<uint32_t>&, iObjectWriter&, tStatus2&);
void readU32Vector(tVector<uint32_t>&, iObjectReader&, tStatus2&);

// A list of words, with the error that has kept it from being complete.
struct tWordsWithStatus
{
    tVector<uint32_t> words;
    tStatus2 heldStatus; // This is what went wrong while the list was made.
};

// Replaces the bytes by those of the words, the most significant of each first. A lack of memory for more than 16 bytes
// isn't reported: the caller has to check the list.
void packWordsBigEndian(const tWordsWithStatus& source, tVector<uint8_t>& bytes, tStatus2&);

}
