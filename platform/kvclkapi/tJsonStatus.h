// The status that the sync-domain service takes: a code under the usual rule, explained by a JSON object.
// Its buffer belongs to the caller, so the service asks for room through the callback.
#pragma once

#include <cstdint>

// The layout is the service's. The library turns this into a tStatus2.
struct tJsonStatus
{
    int32_t code = 0;
    uint32_t capacity = 0;
    // Gives the record a buffer of at least that many bytes, with the same text. 0 frees it.
    bool (*grow)(tJsonStatus*, uint32_t capacity) = nullptr;
    // The text, its terminator, zeros, and 'J' in the last byte. Null until the first growth.
    char* text = nullptr;
};
