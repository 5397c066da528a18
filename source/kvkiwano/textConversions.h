// Between the narrow text of services and exported functions, and the wide text of names and attributes.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvkiwano/tPlainStatus.h"

#include <span>

namespace nKVKIWANO_1_0
{

inline constexpr uint32_t systemLanguage = 0;
uint32_t codePageForLanguage(uint32_t language);

enum class tTermination
{
    none,
    // The source ends at its first NUL, and the destination needs room for one, which isn't counted.
    nul
};

// These answer the units written, or the capacity when that is too small. Without a destination, {}, they answer the
// units needed.
size_t narrowToWideBuffer(tNarrowView, std::span<char16_t>, uint32_t page, tTermination, tPlainStatus&);
size_t wideToNarrowBuffer(tWideView, std::span<char>, uint32_t page, tTermination, tPlainStatus&);
// Extends the sign of each byte.
size_t asciiToWideBuffer(tNarrowView, std::span<char16_t>, tTermination, tPlainStatus&);

// After a failure the string is as it was.
void narrowToWide(tNarrowView, tCaseInsensitiveWString&, uint32_t language, tPlainStatus&);
void wideToNarrow(tWideView, tNarrowString&, uint32_t language, tPlainStatus&);
void utf8ToWide(tNarrowView, tCaseInsensitiveWString&, tPlainStatus&);
void wideToUtf8(tWideView, tNarrowString&, tPlainStatus&);
void asciiToWide(tNarrowView, tCaseInsensitiveWString&, tPlainStatus&);

}

namespace nKVMRX100
{

// In the system's code page.
void convertMultiByteToWide(tNarrowView, tCaseInsensitiveWString&, tStatus2&);
void convertWideToMultiByte(tWideView, tNarrowString&, tStatus2&);

}
