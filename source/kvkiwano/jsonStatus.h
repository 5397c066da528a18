// The operations on the status record of the sync-domain service, whose details are a JSON object.
#pragma once

#include "kvclkapi/tJsonStatus.h"
#include "kvkiwano/jsonWriter.h"

namespace nKVKIWANO_1_0
{

// The record's text. Others write it too, so it ends with its buffer where the terminator is missing.
std::string_view jsonStatusText(const tJsonStatus&);

// The usual grow callback: powers of two from 512 bytes on. It never shrinks a buffer.
bool jsonStatusGrow(tJsonStatus*, uint32_t capacity);

// A record that frees its text.
struct tScopedJsonStatus : tJsonStatus
{
    tScopedJsonStatus() { grow = jsonStatusGrow; }
    tScopedJsonStatus(const tScopedJsonStatus&) = delete;
    tScopedJsonStatus& operator=(const tScopedJsonStatus&) = delete;
    ~tScopedJsonStatus() { grow(this, 0); }
};

struct tSourceLocation
{
    const char* path;
    uint32_t line;
    const char* component = nullptr;
};

// Follows statusReplaces and answers whether the code was taken. The text then tells the location, as far as there is
// memory for it.
bool jsonStatusSetCode(tJsonStatus&, int32_t code, const tSourceLocation&);

// Success, and the text "{}".
void jsonStatusClear(tJsonStatus&);

// For adding items to the record's text.
tJsonGrower jsonStatusGrower(tJsonStatus&);

}
