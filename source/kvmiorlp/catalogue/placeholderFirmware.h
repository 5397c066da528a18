// PLACEHOLDERS (see drafts.h): the program words of module firmware. No module could run them. Each image is another
// stretch of one sequence of 18-bit words, so that the wrong image is noticed.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace nKVMRX100::catalogue::placeholder
{

inline constexpr auto programWords = [] {
    std::array<uint32_t, 640> words{};
    for (uint32_t i = 0; i < words.size(); ++i) words[i] = (i + 1) * 40503 & 0x3FFFF;
    return words;
}();

constexpr std::span<const uint32_t> firmwareProgram(size_t imageNumber, size_t wordCount)
{
    return std::span(programWords).subspan(imageNumber, wordCount);
}

}
