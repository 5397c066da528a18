// Converts between narrow text, which services and exported functions use, and wide text, which names and attributes
// use. Most callers want one of the two functions at the end, or those into strings; the ones into buffers are for code
// that must not allocate.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvkiwano/tPlainStatus.h"

#include <span>

namespace nKVKIWANO_1_0
{

// The number of a language stands for the code page of its narrow text. This one takes the page that the computer is
// set to.
inline constexpr uint32_t systemLanguage = 0;
// Answers `codePage::none` for an unknown language, with which every conversion fails.
uint32_t codePageForLanguage(uint32_t language);

// Whether the texts of a conversion into a buffer end with a NUL, as those of C functions do.
enum class tTermination
{
    // The whole source is converted, NULs included, and the destination isn't terminated.
    none,
    // The source ends at its first NUL. The destination gets one too and needs room for it, but the answered length
    // doesn't count it.
    nul
};

// The conversions into a buffer answer how many units they wrote. When the buffer is too small they report an error,
// fill it as far as it goes, and answer its capacity. With {} as the buffer they write nothing and answer how many
// units the text needs.
size_t narrowToWideBuffer(tNarrowView, std::span<char16_t>, uint32_t page, tTermination, tPlainStatus&);
size_t wideToNarrowBuffer(tWideView, std::span<char>, uint32_t page, tTermination, tPlainStatus&);
// Makes a wide unit of each byte by extending its sign, whatever the code page. So only ASCII comes out as the same
// text.
size_t asciiToWideBuffer(tNarrowView, std::span<char16_t>, tTermination, tPlainStatus&);

// The conversions into a string leave it as it was when they fail.
void narrowToWide(tNarrowView, tCaseInsensitiveWString&, uint32_t language, tPlainStatus&);
void wideToNarrow(tWideView, tNarrowString&, uint32_t language, tPlainStatus&);
void utf8ToWide(tNarrowView, tCaseInsensitiveWString&, tPlainStatus&);
void wideToUtf8(tWideView, tNarrowString&, tPlainStatus&);
void asciiToWide(tNarrowView, tCaseInsensitiveWString&, tPlainStatus&);

}

namespace nKVMRX100
{

// Converts from the code page that the computer is set to.
void convertMultiByteToWide(tNarrowView, tCaseInsensitiveWString&, tStatus2&);
// Converts to the code page that the computer is set to.
void convertWideToMultiByte(tWideView, tNarrowString&, tStatus2&);

}
