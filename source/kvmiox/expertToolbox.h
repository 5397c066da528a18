// Small jobs that experts of all kinds share.
#pragma once

#include "kvaqxfu/tAttribute.h"

#include <algorithm>

namespace nKVMEX100
{

// The hardware's code for a value of a wait-mode attribute.
uint32_t mapAttributeValueToIndex(int32_t waitMode, tStatus2&);

// 12 for "slot12", 0xFFFFFFFF for a name that doesn't end in a digit.
uint32_t parseTrailingNumber(tWideView name, tStatus2&);

// Stable, needs no memory, and also takes a comparison with a tolerance, which is no strict order.
template <class Items, class IsBefore> void sortByInsertion(Items& items, IsBefore isBefore)
{
    for (auto next = items.begin(); next != items.end(); ++next)
    {
        auto place = next;
        while (place != items.begin() && isBefore(*next, place[-1])) --place;
        std::rotate(place, next, next + 1);
    }
}

// For an attribute whose value differs from the one that another channel of the module has fixed.
void reportAttributeError(nKVEXL200::tAttribute<double>&, const char* path, uint32_t line, tStatus2&);
void reportAttributeError(nKVEXL200::tAttribute<int32_t>&, const char* path, uint32_t line, tStatus2&);
// The value is shown as one of an enumeration, unless it is negative as a signed number.
void reportAttributeError(nKVEXL200::tAttribute<uint32_t>&, const char* path, uint32_t line, tStatus2&);

}
