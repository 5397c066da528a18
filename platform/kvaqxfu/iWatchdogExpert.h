// What the device expert of a watchdog offers besides the usual. It has no channels of its own: it keeps attributes for
// those of other tasks, by their physical names.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

class iWatchdogExpert : public virtual tObject
{
public:
    static tClassKey<iWatchdogExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void resetTimer(tStatus2&) = 0;
    virtual void clearExpiration(tStatus2&) = 0;
};

class iDeviceExpertMultiAttributeAccessor : public virtual tObject
{
public:
    using tAttributes = iItemAdder<iAttribute*>;

    static tClassKey<iDeviceExpertMultiAttributeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Nothing is added for an attribute that the channel lacks.
    virtual void queryChannelAttributePtrs(uint32_t id, const tCaseInsensitiveWString& channel, tAttributes&,
                                           tStatus2&) = 0;
    virtual void queryChannelAttributePtrs(uint32_t id, tAttributes&, tStatus2&) = 0;
};

}
