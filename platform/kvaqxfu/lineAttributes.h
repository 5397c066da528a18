// A digital channel has some attributes once for each of its lines. The user names the channel for all of them, or some
// of its lines by their physical names.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

// Finds the attributes of a channel's lines. Nothing is added for an attribute that the channel lacks, or for a name
// that means neither it nor one of its lines.
class iChannelExpertMultiAttributeAccessor : public virtual tObject
{
public:
    using tAttributes = iItemAdder<iAttribute*>;
    using tNames = iItemAdder<tCaseInsensitiveWString>;

    static tClassKey<iChannelExpertMultiAttributeAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Adds the attribute of the channel or of the lines that have this name.
    virtual void queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tAttributes&,
                                          tStatus2&) = 0;
    // Adds the attribute of the channel or of all its lines.
    virtual void queryChannelAttributePtr(uint32_t id, tAttributes&, tStatus2&) = 0;
    // Tells whose attributes those are: adds the channel's name, or the full names of lines.
    virtual void expandChannelContext(uint32_t id, const tCaseInsensitiveWString& name, tNames&, tStatus2&) = 0;
    // Tells whose attributes one gets without a name.
    virtual void expandEmptyChannelContext(uint32_t id, tNames&, tStatus2&) = 0;
};

// Lets attributes of several lines change at once: what is set between the two calls reaches the hardware together.
class iAttributeTransaction : public virtual tObject
{
public:
    static tClassKey<iAttributeTransaction> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void beginAttributeTransaction(uint32_t id, tStatus2&) = 0;
    virtual void endAttributeTransaction(uint32_t id, tStatus2&) = 0;
};

}
