// Operations on the status record of the sync-domain service. That service explains its errors by a JSON object inside
// the record, and so does whoever hands a status on to it.
#pragma once

#include "kvclkapi/tJsonStatus.h"
#include "kvkiwano/jsonWriter.h"

namespace nKVKIWANO_1_0
{

// Answers the record's text. The service writes it too, so a text without a terminator ends where its buffer does.
std::string_view jsonStatusText(const tJsonStatus&);

// The usual `grow` callback of a record. Buffers are powers of two from 512 bytes on, and never shrink; a capacity of 0
// frees the buffer.
bool jsonStatusGrow(tJsonStatus*, uint32_t capacity);

// A record with the usual `grow` callback, which frees its text at the end.
struct tScopedJsonStatus : tJsonStatus
{
    tScopedJsonStatus() { grow = jsonStatusGrow; }
    tScopedJsonStatus(const tScopedJsonStatus&) = delete;
    tScopedJsonStatus& operator=(const tScopedJsonStatus&) = delete;
    ~tScopedJsonStatus() { grow(this, 0); }
};

// The place that a status tells.
struct tSourceLocation
{
    const char* path;
    uint32_t line;
    // Null leaves the component out of the text.
    const char* component = nullptr;
};

// Sets a code if it replaces the one that the record holds, by the same rule as in `tStatus2`, and answers whether it
// did. The text then tells the location, as far as there is memory for it.
bool jsonStatusSetCode(tJsonStatus&, int32_t code, const tSourceLocation&);

// Makes the code a success and the text "{}".
void jsonStatusClear(tJsonStatus&);

// Lets the functions of `jsonWriter.h` add items to the record's text, and ask the record's owner for more room.
tJsonGrower jsonStatusGrower(tJsonStatus&);

}
