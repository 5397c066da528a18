// Builds compact JSON in place, without a tree of objects in memory.
//
// A buffer holds the text, its terminator, zeros as the free room, and 'J' in its last byte. An insertion finds out how
// much room there is by counting the zeros, so a position in the text is all that it needs to know.
#pragma once

#include "os/tBasicString.h"
#include "os/tVector.h"

#include <cstdint>
#include <string_view>

namespace nKVKIWANO_1_0
{

// Puts a text into a buffer and marks the buffer's end. A null text keeps the one that the buffer holds already.
// Answers the position of the text's last character, or null when the text is empty or doesn't fit.
char* jsonBufferInit(char* buffer, size_t size, const char* text);

// How an insertion gets a larger buffer when there isn't enough room. Without a `grow` function it fails instead.
struct tJsonGrower
{
    // Answers where the position is in the new buffer, or null to give up.
    char* (*grow)(char* position, void* argument) = nullptr;
    void* argument = nullptr;
};

// The jsonAdd functions insert an item into the object or array whose bracket the position names: a closing bracket
// puts it last, an opening one first. An item of an array has a null name.
//
// They answer the position behind the inserted item. At a closing bracket that is the same bracket again, so the next
// call can go on from there. When one fails it answers null and leaves the text as it was; the next call hands the null
// on, so only the last answer needs a test.
char* jsonAddString(char* position, const char* name, std::string_view value, tJsonGrower = {});
char* jsonAddUnsigned(char* position, const char* name, uint32_t value, tJsonGrower = {});
// Inserts the line number of a source file as "line".
char* jsonAddLine(char* position, int32_t line, tJsonGrower = {});
// Inserts an empty object. Its closing brace, where its members go, is the byte before the answer.
char* jsonAddObject(char* position, const char* name, tJsonGrower = {});
// Inserts an empty array. Its closing bracket, where its items go, is the byte before the answer.
char* jsonAddArray(char* position, const char* name, tJsonGrower = {});

// Appends a text in quotation marks, with its special characters escaped. It is for JSON that is put together by hand.
void jsonAppendQuoted(tNarrowString& json, tNarrowView text);

// A JSON text that starts as "{}" and owns its buffer, which doubles when it is full.
class tJsonBuffer
{
public:
    tJsonBuffer();

    // Answers the closing brace of the outermost object, where new members go last. Null when there was no memory for
    // the buffer.
    char* end();
    tJsonGrower grower() { return {growJSONBuffer, this}; }
    std::string_view text() const { return _bytes.empty() ? "" : _bytes.data(); }
    bool allocationFailed() const { return _bytes.allocationFailed(); }

private:
    static char* growJSONBuffer(char* position, void* buffer);

    tVector<char> _bytes;
};

}
