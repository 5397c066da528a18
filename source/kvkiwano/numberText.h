// Numbers to text and back, without regard to the locale and without allocation.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace nKVKIWANO_1_0
{

// Both answer the position of the terminator, or null when the buffer is too small.
char* unsignedToDecimal(std::span<char> buffer, uint64_t value);
char* unsignedToHex8(std::span<char> buffer, uint32_t value);

// Lenient: skips blanks, takes "31", "0x1F" and "2#11111", ends at the first other character, and wraps.
uint32_t parseUnsigned(std::string_view text);
// The same with an optional "-".
int32_t parseInteger(std::string_view text);

// Strict, for the numbers in names: nothing but decimal digits, and no more than 32 bits hold.
std::optional<uint32_t> parseDigits(tWideView text);

}
