// The text of terminal names, channel names and attributes: 16-bit units that compare without regard to case.
#pragma once

#include "os/tBasicString.h"

#include <array>
#include <cstdint>

namespace nKVAQXS100
{

// Full Unicode case folding, for Latin letters only: Greek, Cyrillic and all other scripts compare exactly.
struct tLocaleConsideringWideStringComparitor
{
    // Answers the length of the folding, 1 to 3.
    static size_t fold(char16_t unit, std::array<char16_t, 3>& folded);
    // -1, 0 or 1.
    static int32_t compare(std::u16string_view a, std::u16string_view b);
    // The first match at or after start, the last at or before it. npos for none, and for an empty needle.
    static size_t findFirst(std::u16string_view text, size_t start, std::u16string_view needle);
    static size_t findLast(std::u16string_view text, size_t start, std::u16string_view needle);
};

using tWideView = tBasicView<char16_t, tLocaleConsideringWideStringComparitor>;
using tCaseInsensitiveWString = tBasicString<char16_t, tLocaleConsideringWideStringComparitor>;

// For texts of which neither is a string or a tWideView.
inline bool equalIgnoringCase(tWideView a, tWideView b)
{
    return a == b;
}

}

extern template class tBasicString<char16_t, nKVAQXS100::tLocaleConsideringWideStringComparitor>;

using nKVAQXS100::tCaseInsensitiveWString;
using nKVAQXS100::tWideView;
