// Keeps a value, such as the handle of a call, together with the status under which it was obtained.
#pragma once

#include "kvdiagu/tStatus2.h"

namespace nKVKIWANO_1_0
{

struct tValueWithStatus
{
    // Stores a new value, unless the caller's status or the kept one holds an error. The kept status is merged into the
    // caller's, so the caller hears of it.
    void set(uint64_t newValue, tStatus2& callersStatus)
    {
        callersStatus.merge(status);
        if (!callersStatus.isError()) value = newValue;
    }

    uint64_t value = 0;
    tStatus2 status;
};

}
