// Conversion between bytes and 16-bit units. The system's code page is UTF-8 here, and no other is installed.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// What came of a conversion.
struct tConversion
{
    enum class tOutcome
    {
        done,
        bufferTooSmall,
        // The text is malformed, or the code page is unknown.
        cannotConvert
    };

    tOutcome outcome;
    // The units that were written or, without a destination, the units that are needed.
    size_t length;
};

// Converts a text. A destination whose data() is null only measures. Nothing is terminated, and a NUL is a character
// like any other.
tConversion convertText(uint32_t page, std::string_view source, std::span<char16_t> destination);
tConversion convertText(uint32_t page, std::u16string_view source, std::span<char> destination);
