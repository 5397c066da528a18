// A version in one word, from the top: major 8 bits, minor 4, update 4, phase 4, build 12. Later versions are larger.
#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>

struct tSSVersion
{
    // Enough for every word, with the terminator.
    static constexpr size_t textSize = 16;

    // "22.8.0f212". The letter is the phase: development, alpha, beta or final. Cut to the buffer, and terminated.
    void toString(char* buffer, size_t size) const;

    friend constexpr auto operator<=>(const tSSVersion&, const tSSVersion&) = default;

    uint32_t word = 0;
};
