// Builds compact JSON in place. A buffer holds the text, its terminator, zeros (the free room) and 'J' in its last
// byte: so a position in the text is all that an insertion needs to know.
#pragma once

#include "os/tBasicString.h"
#include "os/tVector.h"

#include <cstdint>
#include <string_view>

namespace nKVKIWANO_1_0
{

// Answers the position of the text's last character; null when it doesn't fit. A null text keeps the buffer's own.
char* jsonBufferInit(char* buffer, size_t size, const char* text);

// Makes a buffer larger and answers where the position is now, or null to give up.
struct tJsonGrower
{
    char* (*grow)(char* position, void* argument) = nullptr;
    void* argument = nullptr;
};

// An item goes last when the position is a closing bracket, first when it is an opening one. A null name makes an
// element of an array. The answer is the position behind what was inserted, so items can follow each other at a closing
// bracket. Null leaves the text as it was, and is passed on by the next call: test only the last answer.
char* jsonAddString(char* position, const char* name, std::string_view value, tJsonGrower = {});
char* jsonAddUnsigned(char* position, const char* name, uint32_t value, tJsonGrower = {});
char* jsonAddLine(char* position, int32_t line, tJsonGrower = {});
// The byte before the answer is the closing bracket of the new, empty container.
char* jsonAddObject(char* position, const char* name, tJsonGrower = {});
char* jsonAddArray(char* position, const char* name, tJsonGrower = {});

// For JSON that is put together by hand: appends the text escaped and between quotation marks.
void jsonAppendQuoted(tNarrowString& json, tNarrowView text);

// A buffer that starts as "{}" and doubles when it is full.
class tJsonBuffer
{
public:
    tJsonBuffer();

    // The closing brace of the outermost object. Null without memory.
    char* end();
    tJsonGrower grower() { return {growJSONBuffer, this}; }
    std::string_view text() const { return _bytes.empty() ? "" : _bytes.data(); }
    bool allocationFailed() const { return _bytes.allocationFailed(); }

private:
    static char* growJSONBuffer(char* position, void* buffer);

    tVector<char> _bytes;
};

}
