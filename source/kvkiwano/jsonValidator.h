// Checks whether a text that somebody else wrote is JSON into which items can be inserted.
#pragma once

namespace nKVKIWANO_1_0
{

// Answers the closing bracket of the object or array with which the text starts, and doesn't look at what follows it.
// Answers null for any other text, and when memory runs out on deep nesting. It is lenient about numbers: "-", "1." and
// "1e+" pass.
const char* validateJson(const char* text);

constexpr bool isJsonBlank(char c)
{
    return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

}
