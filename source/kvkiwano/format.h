// Formatted printing into a buffer of fixed size, with the C library's printf. The answer is the length of the text, or
// -1 when it doesn't fit; a buffer that has any room is terminated either way.
#pragma once

#include <cstdint>
#include <span>

namespace nKVKIWANO_1_0
{

[[gnu::format(printf, 2, 3)]] int32_t formatNarrow(std::span<char> buffer, const char* format, ...);
// For names, which are plain ASCII: the format is narrow, so that the compiler can check it.
[[gnu::format(printf, 2, 3)]] int32_t formatWide(std::span<char16_t> buffer, const char* format, ...);

}
