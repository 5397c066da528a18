// What the device expert of a watchdog offers besides the usual. It has no channels of its own: it keeps attributes for
// those of other tasks, by their physical names.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

// What the user of a running watchdog can have it do.
class iWatchdogExpert : public virtual tObject
{
public:
    static tClassKey<iWatchdogExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Starts the timer anew, so that the watchdog doesn't expire yet.
    virtual void resetTimer(tStatus2&) = 0;
    // Has the outputs obey their tasks again after the watchdog has expired.
    virtual void clearExpiration(tStatus2&) = 0;
};

// Finds the attributes that a device keeps for several channels at once.
class iDeviceExpertMultiAttributeAccessor : public virtual tObject
{
public:
    using tAttributes = iItemAdder<iAttribute*>;

    static tClassKey<iDeviceExpertMultiAttributeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Adds the attribute of a channel, or of each of its lines. Nothing is added for one that the channel lacks.
    virtual void queryChannelAttributePtrs(uint32_t id, const tCaseInsensitiveWString& channel, tAttributes&,
                                           tStatus2&) = 0;
    // Adds the attributes of all channels that have one.
    virtual void queryChannelAttributePtrs(uint32_t id, tAttributes&, tStatus2&) = 0;
};

}
