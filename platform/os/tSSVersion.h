// A version in one word, from the top: major 8 bits, minor 4, update 4, phase 4, build 12. Later versions are larger.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>

struct tSSVersion
{
    // The size of a buffer that is enough for every version, with the terminator.
    static constexpr size_t textSize = 16;

    // Writes a text such as "22.8.0f212", cut to the buffer and terminated. The letter is the phase: development,
    // alpha, beta or final.
    void toString(char* buffer, size_t size) const;

    friend constexpr auto operator<=>(const tSSVersion&, const tSSVersion&) = default;

    uint32_t word = 0;
};
