// Formatted printing into a buffer of fixed size. The answer is the length of the text, or -1 when it doesn't fit, an
// argument is marked or the format is wrong; a buffer that has any room is terminated either way.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <variant>

namespace nKVKIWANO_1_0
{

[[gnu::format(printf, 2, 3)]] int32_t formatNarrow(std::span<char> buffer, const char* format, ...);

// No compiler checks a format of 16-bit units, so its arguments bring their types along.
using tFormatArgument = std::variant<int32_t, uint32_t, int64_t, uint64_t, double, tWideView>;
int32_t formatWideList(std::span<char16_t> buffer, std::u16string_view format, std::span<const tFormatArgument>);

// Takes printf's conversions of numbers, with flags, width and precision; %s and %c are wide.
template <class... Arguments>
int32_t formatWide(std::span<char16_t> buffer, std::u16string_view format, const Arguments&... arguments)
{
    const std::array<tFormatArgument, sizeof...(Arguments)> list{tFormatArgument(arguments)...};
    return formatWideList(buffer, format, list);
}

}
