// Small jobs that experts of all kinds share.
#pragma once

#include "kvaqxfu/tAttribute.h"

#include <algorithm>

namespace nKVMEX100
{

// Answers the code by which settings records tell how to wait for samples, for a value of a wait-mode attribute.
uint32_t waitModeCodeOf(int32_t waitMode, tStatus2&);

// Answers 12 for "slot12", and 0xFFFFFFFF for a name that doesn't end in a digit.
uint32_t parseTrailingNumber(tWideView name, tStatus2&);

// Sorts without changing the order of equal items, and without allocating. Unlike the standard algorithms it also works
// with a comparison that allows a tolerance, which is no strict order.
template <class Items, class IsBefore> void sortByInsertion(Items& items, IsBefore isBefore)
{
    for (auto next = items.begin(); next != items.end(); ++next)
    {
        auto place = next;
        while (place != items.begin() && isBefore(*next, place[-1])) --place;
        std::rotate(place, next, next + 1);
    }
}

// Reports that the attribute's value differs from the one that another channel of the module has, for a setting that
// all channels of the module share. Path and line are the place that the status tells.
void reportChannelsDiffer(nKVEXL200::tAttribute<double>&, const char* path, uint32_t line, tStatus2&);
void reportChannelsDiffer(nKVEXL200::tAttribute<int32_t>&, const char* path, uint32_t line, tStatus2&);
// Reports the same, and shows the value as one of an enumeration, unless it is negative as a signed number.
void reportChannelsDiffer(nKVEXL200::tAttribute<uint32_t>&, const char* path, uint32_t line, tStatus2&);

}
