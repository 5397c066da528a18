// The expert of one device in one verification of a task. The task initializes it, links it to others, makes channels
// and says the user's wishes; then it has the expert analyse and compile, and after a successful compile asks for
// control operations. For the next verification it makes new experts, so an expert needn't forget anything.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/iTaskFacade.h"
#include "kvdvcu/storeObjects.h"

namespace nKVEXL200
{

class tPhysicalChannelConfigurationItr;

class iDeviceExpertAccessor : public virtual tObject
{
public:
    static tClassKey<iDeviceExpertAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Null for an interface that neither the expert nor one of its parts offers.
    virtual tObject* queryExpertInterface(const tClass&, tStatus2&) = 0;
    virtual iAttribute* queryDeviceAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) = 0;
    virtual iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) = 0;
};

class iDeviceExpert : public virtual iDeviceExpertAccessor
{
public:
    static tClassKey<iDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpertAccessor>(this, key); }

    virtual void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) = 0;
    // A chassis is the parent of its modules.
    virtual void setParentExpert(iDeviceExpert&, tStatus2&) = 0;
    virtual void addChildExpert(iDeviceExpert&, tStatus2&) = 0;
    // The device expert owns the channel.
    virtual iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                          tStatus2&) = 0;
    virtual void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    virtual void exportDeviceAttributes(iObjectWriter&, tStatus2&) = 0;
    virtual void analyzeChannels(tStatus2&) = 0;
    virtual void analyzeTiming(tStatus2&) = 0;
    virtual void compile(tStatus2&) = 0;
};

// Tells, in order, the commands that take a compiled task through each of its phases.
class iControlProviderExpert : public virtual tObject
{
public:
    static tClassKey<iControlProviderExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void addCommitControlOperations(iItemAdder<nKVRTL100::tControlOperation>&, tStatus2&) = 0;
    virtual void addStartControlOperations(iItemAdder<nKVRTL100::tControlOperation>&, tStatus2&) = 0;
    virtual void addStopControlOperations(iItemAdder<nKVRTL100::tControlOperation>&, tStatus2&) = 0;
    virtual void addUncommitControlOperations(iItemAdder<nKVRTL100::tControlOperation>&, tStatus2&) = 0;
};

}
