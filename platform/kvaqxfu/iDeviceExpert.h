// What an expert of a device is to its task. The library has an expert for each kind of device and task; the task
// creates it by its class name.
#pragma once

#include "kvaqxfu/iChannelExpert.h"
#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/iTaskFacade.h"
#include "kvdvcu/storeObjects.h"

namespace nKVEXL200
{

class tPhysicalChannelConfigurationItr;

// The questions that anybody may ask a device expert. What a device offers beyond its channels, such as control
// operations, is found by interface.
class iDeviceExpertAccessor : public virtual tObject
{
public:
    static tClassKey<iDeviceExpertAccessor> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The expert itself, or the one of its parts that offers the interface. Null when none does.
    virtual tObject* queryExpertInterface(const tClass&, tStatus2&) = 0;
    // An attribute that the device keeps for one of its channels. Null, without an error, when there is none.
    virtual iAttribute* queryDeviceAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2&) = 0;
    // An attribute of the device as a whole. Null, without an error, when there is none.
    virtual iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) = 0;
};

// The expert of one device in a task. The operations are called in the order in which they stand here: the task
// initializes the expert, links it to others, makes channels and says the user's wishes; then it has the expert analyse
// and compile. Those two may come again after the wishes have changed.
class iDeviceExpert : public virtual iDeviceExpertAccessor
{
public:
    static tClassKey<iDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDeviceExpertAccessor>(this, key); }

    // Once, and before all else. The configuration is the device's entry in the store.
    virtual void initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) = 0;
    // Tells an expert whose device hangs on another one, as a module hangs on its chassis, of that device's expert. The
    // parent outlives the child.
    virtual void setParentExpert(iDeviceExpert&, tStatus2&) = 0;
    // Tells a parent of an expert below it, after setParentExpert has told the child.
    virtual void addChildExpert(iDeviceExpert&, tStatus2&) = 0;
    // Makes the link of a channel that this device has, and asks its parent for the link above. Only the lowest device
    // of a channel is asked by the task. The device expert owns the link.
    virtual iChannelExpert* createChannel(const tCaseInsensitiveWString& name, const tPhysicalChannelConfigurationItr&,
                                          tStatus2&) = 0;
    // Gives up a channel that the user, or the expert that wanted it, has removed.
    virtual void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) = 0;
    // Writes the attributes that the user has set to a stream.
    virtual void exportDeviceAttributes(iObjectWriter&, tStatus2&) = 0;
    // Checks and coerces the attributes of the channels. Children come before their parent, which needs to know their
    // results.
    virtual void analyzeChannels(tStatus2&) = 0;
    // Checks and coerces rates, clocks and triggers. The task calls this only for a chassis, which calls its modules
    // when it needs them.
    virtual void analyzeTiming(tStatus2&) = 0;
    // Makes settings records of the attributes, and hands them to the task. A parent comes before its children, which
    // refer to its records.
    virtual void compile(tStatus2&) = 0;
};

// Tells, in order, the commands that take a compiled task through each of its phases (docs/a-task.md, chapter 4). The
// task asks only its chassis, and these put the commands of their modules in the right places.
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
