// What an expert of a channel is to its task, and the task to it.
//
// A channel passes through several devices, and each of them has an expert for its share. These are links of a chain:
// the chassis's link is the parent, the module's its child, and below that there may be one of an accessory.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvaqxfu/tAttribute.h"
#include "kvobxu/tClass.h"

namespace nKVEXL200
{

struct tLocalChannelSpecification;

// One link of a channel. It has the attributes that concern its own device, and passes questions for others on.
class iChannelExpert : public virtual tObject
{
public:
    static tClassKey<iChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Once, and before all else. The parent is null for the link of a chassis.
    virtual void initialize(const tCaseInsensitiveWString& name, iTaskFacade&, iChannelExpert* parent, tStatus2&) = 0;
    // Tells a parent of the link below it. Null when that one ends.
    virtual void setChildChannelExpert(iChannelExpert*) = 0;
    // The attribute as it is kept for the named part of the channel, where a channel has several.
    virtual iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) = 0;
    // The attribute, from this link or one above it. Null, without an error, when none has it.
    virtual iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) = 0;
    // The first link that offers the interface, from this one towards the chassis. Null when none does.
    virtual tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) = 0;
    // The first link that offers the interface, from this one towards the accessory. Null when none does.
    virtual tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) = 0;
    // Writes the attributes that the user has set to a stream.
    virtual void exportChannelAttributes(iObjectWriter&, tStatus2&) = 0;
};

// Converts limits between the units that the user sees and those that the module measures in, through all links with a
// scale.
class iChannelExpertScaler : public virtual tObject
{
public:
    static tClassKey<iChannelExpertScaler> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The direction is one of scalingDirection. A link whose scale reverses the order of values toggles `inverted`,
    // because a minimum is then a maximum.
    virtual double computeScaling(double value, uint32_t boundKind, uint32_t direction, uint32_t option, bool& inverted,
                                  tStatus2&) = 0;
};

// What a channel expert can know and ask of its task's other channels.
class iChannelTaskFacade : public virtual tObject
{
public:
    static tClassKey<iChannelTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The lowest link of the channel with this name. Null when the task has no such channel.
    virtual iChannelExpert* getChannelExpert(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    virtual bool hasChannel(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    // Makes a channel for an expert's own use, such as one that measures the module's zero. It goes with its last
    // owner, and the user never reads it.
    virtual void createChannel(const tLocalChannelSpecification&, const tCaseInsensitiveWString& owner, tStatus2&) = 0;
    // Makes the named channel last until this owner gives it up too.
    virtual void addChannelOwner(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner,
                                 tStatus2&) = 0;
    // Gives up a channel that an expert has made. It goes when nobody else owns it.
    virtual void removeChannel(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner,
                               tStatus2&) = 0;
    // True while the task has no hardware that could be asked.
    virtual bool isDeviceReadRefused(tStatus2&) = 0;
    // Sends a command or question to a primitive of the task, while it holds its hardware.
    virtual void queryControlOperation(const nKVRTL100::tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                                       nKVRTL100::iControlParameterBlock* out, tStatus2&) = 0;
};

}
