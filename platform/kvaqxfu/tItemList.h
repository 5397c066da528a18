// A list that experts add to.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvdiagu/tReport.h"

namespace nKVEXL200
{

// Whoever asks experts for items makes one of these, and reads `items` afterwards.
template <class T> struct tItemList final : iItemAdder<T>
{
    void add(const T& item, tStatus2& status) override
    {
        if (status.isError()) return;
        if (items.tryAppend(item))
            checkAllocation(items.back(), status);
        else
            report(status, statuses::outOfMemory);
    }

    tVector<T> items;
};

}
