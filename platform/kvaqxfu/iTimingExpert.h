// The expert of the clocks and triggers of one device in a task, and what it may offer besides. A device expert makes
// it, and hands it out by queryExpertInterface.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

// Keeps the timing attributes of a device, such as the sample clock rate and the type of the start trigger.
class iTimingExpert : public virtual tObject
{
public:
    static tClassKey<iTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The attribute in one of several sets, called containers. No expert of the library has more than one set.
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, uint32_t container, tStatus2&) = 0;
    // The attribute of the module with this name, which its chassis is asked for.
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tStatus2&) = 0;
    // The attribute of the device itself. Null, without an error, when there is none.
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) = 0;
    // Makes another set of attributes, and answers its number.
    virtual uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) = 0;
    virtual void destroyTimingAttributeContainer(uint32_t, tStatus2&) = 0;
    // Writes the attributes that the user has set to a stream.
    virtual void exportTimingAttributes(iObjectWriter&, tStatus2&) = 0;
};

// Tells in which ways a chassis can be kept in step with others. A task over several chassis picks a way that all
// offer.
class iSupportedSyncStrategies : public virtual tObject
{
public:
    static tClassKey<iSupportedSyncStrategies> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Adds the class names of the strategies, the preferred one first.
    virtual void getSupportedSyncStrategies(iItemAdder<tNarrowString>&, tStatus2&) = 0;
};

// Waits for an event of a running task, and tells when it came. The user gets this by tTask::getInterface.
class iWaitForValidTimestamp : public virtual tObject
{
public:
    static tClassKey<iWaitForValidTimestamp> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The kind is one of values::timestampKind.
    virtual void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) = 0;
};

// Lets the user of a hardware-timed single-point task keep pace with its clock.
class iWaitForNextSampleClockExpert : public virtual tObject
{
public:
    static tClassKey<iWaitForNextSampleClockExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Returns at the next tick. `isLate` tells that the tick had come before the call.
    virtual void waitForNextSampleClock(double timeoutSeconds, bool& isLate, tStatus2&) = 0;
};

}
