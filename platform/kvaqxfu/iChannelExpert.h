// One device's share of a task's channel. The shares form a chain from the chassis (the parent) over the module down to
// an accessory.
#pragma once

#include "kvaqxfu/iTaskFacade.h"
#include "kvaqxfu/tAttribute.h"
#include "kvobxu/tClass.h"

namespace nKVEXL200
{

struct tLocalChannelSpecification;

class iChannelExpert : public virtual tObject
{
public:
    static tClassKey<iChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initialize(const tCaseInsensitiveWString& name, iTaskFacade&, iChannelExpert* parent, tStatus2&) = 0;
    virtual void setChildChannelExpert(iChannelExpert*) = 0;
    virtual iAttribute* queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) = 0;
    virtual iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) = 0;
    // The first link that offers the interface, from this one on.
    virtual tObject* queryChannelExpertInterfaceChainToParent(const tClass&, tStatus2&) = 0;
    virtual tObject* queryChannelExpertInterfaceChainToChild(const tClass&, tStatus2&) = 0;
    virtual void exportChannelAttributes(iObjectWriter&, tStatus2&) = 0;
};

class iChannelExpertScaler : public virtual tObject
{
public:
    static tClassKey<iChannelExpertScaler> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The direction is a scalingDirection. A link whose scale reverses the order of values toggles `inverted`.
    virtual double computeScaling(double value, uint32_t boundKind, uint32_t direction, uint32_t option, bool& inverted,
                                  tStatus2&) = 0;
};

// What a channel expert knows of its task's other channels.
class iChannelTaskFacade : public virtual tObject
{
public:
    static tClassKey<iChannelTaskFacade> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The lowest link of the chain.
    virtual iChannelExpert* getChannelExpert(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    virtual bool hasChannel(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    // A channel that an expert makes goes with its last owner.
    virtual void createChannel(const tLocalChannelSpecification&, const tCaseInsensitiveWString& owner, tStatus2&) = 0;
    virtual void addChannelOwner(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner,
                                 tStatus2&) = 0;
    virtual void removeChannel(const tCaseInsensitiveWString& name, const tCaseInsensitiveWString& owner,
                               tStatus2&) = 0;
    // True while the task has no runtime.
    virtual bool isDeviceReadRefused(tStatus2&) = 0;
    virtual void queryControlOperation(const nKVRTL100::tControlOperation&, nKVRTL100::iControlParameterBlock* in,
                                       nKVRTL100::iControlParameterBlock* out, tStatus2&) = 0;
};

}
