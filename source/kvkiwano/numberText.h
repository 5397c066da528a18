// Turns numbers into text and back, without regard to the locale and without allocation.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace nKVKIWANO_1_0
{

// Answers the position of the terminator, or null when the buffer is too small.
char* unsignedToDecimal(std::span<char> buffer, uint64_t value);
// Writes eight digits in capitals, with leading zeros. Answers like `unsignedToDecimal`.
char* unsignedToHex8(std::span<char> buffer, uint32_t value);

// Reads "31", "0x1F" or "2#11111", where the base comes first. It is lenient: it skips blanks in front, ends at the
// first character that isn't a digit, and wraps when the number is too large.
uint32_t parseUnsigned(std::string_view text);
// Reads the same forms as `parseUnsigned`, with an optional "-" in front.
int32_t parseInteger(std::string_view text);

// Reads the numbers within names, such as the 12 of "port12". It is strict: a text with anything but decimal digits, or
// with a number above 32 bits, gives nothing.
std::optional<uint32_t> parseDigits(tWideView text);

}
