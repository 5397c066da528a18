// The names of the timing engines in terminals such as "ai/SampleClock". A name stands at the index by which the driver
// knows its engine. Chassis name their engines, and controllers number them.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"

namespace nKVMRX100::timingEngineNames
{

inline constexpr std::u16string_view namedInput[] = {u"te0", u"te1", u"ai", u"di"};
inline constexpr std::u16string_view namedOutput[] = {u"ao", u"do"};
inline constexpr std::u16string_view numberedInput[] = {u"it0", u"it1", u"it2", u"it3", u"it4", u"it5", u"it6", u"it7"};
inline constexpr std::u16string_view numberedOutput[] = {u"ot0", u"ot1", u"ot2", u"ot3",
                                                         u"ot4", u"ot5", u"ot6", u"ot7"};
// In a terminal's name this stands for an engine, or for the number of a line, that the device hands out only when the
// task is reserved.
inline constexpr std::u16string_view wildcard = u"?";

// Replaces only the first wildcard, because a terminal has one engine or line at most.
inline void replaceWildcard(tCaseInsensitiveWString& name, tWideView replacement)
{
    const size_t position = name.find(wildcard);
    if (position != tWideView::npos) name.replace(position, 1, replacement);
}

}
