// Tells whether a text that somebody else wrote is JSON into which items can be inserted.
#pragma once

namespace nKVKIWANO_1_0
{

// The closing bracket of the object or array with which the text starts; what follows it isn't looked at. Null for any
// other text, and without memory for deep nesting. Lenient about numbers: "-", "1." and "1e+" pass.
const char* validateJson(const char* text);

constexpr bool isJsonBlank(char c)
{
    return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

}
