// A value, such as a call handle, and the status under which it was obtained.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVKIWANO_1_0
{

struct tValueWithStatus
{
    // The caller hears of the held status first; after an error, its own or the held one, the value stays.
    void set(uint64_t newValue, tStatus2& callersStatus)
    {
        callersStatus.merge(status);
        if (!callersStatus.isError()) value = newValue;
    }

    uint64_t value = 0;
    tStatus2 status;
};

}
