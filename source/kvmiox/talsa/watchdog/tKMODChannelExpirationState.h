// What becomes of one analog output, of some lines or of a counter's output when the watchdog expires. The user sets it
// through the attributes of the watchdog's task.
#pragma once

#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

namespace nKVMEX100
{

struct tKMODChannelExpirationState : tPlatformAllocated
{
    // The ID of the state tells the kind of channel: aoExpirationType, doExpirationState or coExpirationState.
    tKMODChannelExpirationState(const tCaseInsensitiveWString& channel, uint32_t stateID, nKVEXL200::iTaskFacade* task,
                                tStatus2& status)
        : name(channel), state(stateID)
    {
        checkAllocation(name, status);
        state.owner = level.owner = task;
        state.setAllValues(values::level::noExpiration, status);
        level.setAllValues(0, status);
    }

    bool isAnalog() const { return state.getID() == attributes::aoExpirationType; }
    // Finds one of the channel's attributes. It is null for one that this kind of channel lacks.
    iAttribute* find(uint32_t id)
    {
        if (id == level.getID() && isAnalog()) return &level;
        return id == state.getID() ? &state : nullptr;
    }

    const tCaseInsensitiveWString name;
    tEnumAttribute state;
    tDoubleAttribute level{attributes::aoExpirationLevel};
    // Whether the module keeps the state itself, so that no task has to write it.
    bool isKeptByModule = false;
};

}
