// Text as users write it: the names of terminals, channels and devices, and attributes that are texts. It has 16-bit
// units and compares without regard to case.
#pragma once

#include "os/tBasicString.h"

#include <array>
#include <cstdint>

namespace nKVAQXS100
{

// How such texts compare. It is full Unicode case folding, but only for Latin letters: Greek, Cyrillic and all other
// scripts compare exactly.
struct tLocaleConsideringWideStringComparitor
{
    // Writes the folding of a unit, and answers its length, which is 1 to 3.
    static size_t fold(char16_t unit, std::array<char16_t, 3>& folded);
    // Answers -1, 0 or 1, as the first text comes before the second one, equals it or comes after it.
    static int32_t compare(std::u16string_view a, std::u16string_view b);
    // The first match at or after the start. npos for none, and for an empty needle.
    static size_t findFirst(std::u16string_view text, size_t start, std::u16string_view needle);
    // The last match at or before the start. npos for none, and for an empty needle.
    static size_t findLast(std::u16string_view text, size_t start, std::u16string_view needle);
};

// A text that is only read. It doesn't own its units.
using tWideView = tBasicView<char16_t, tLocaleConsideringWideStringComparitor>;
// A text that owns its units.
using tCaseInsensitiveWString = tBasicString<char16_t, tLocaleConsideringWideStringComparitor>;

// Compares two standard texts without regard to case. A string or a tWideView does that by itself with ==.
inline bool equalIgnoringCase(tWideView a, tWideView b)
{
    return a == b;
}

}

extern template class tBasicString<char16_t, nKVAQXS100::tLocaleConsideringWideStringComparitor>;

using nKVAQXS100::tCaseInsensitiveWString;
using nKVAQXS100::tWideView;
