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

    // Some experts have several sets of attributes, called containers, and some answer for several devices by name. By
    // default there is one set, of one device.
    virtual iAttribute* queryTimingAttributePtr(uint32_t, uint32_t /*container*/, tStatus2&) { return nullptr; }
    virtual iAttribute* queryTimingAttributePtr(uint32_t, const tCaseInsensitiveWString& /*device*/, tStatus2&)
    {
        return nullptr;
    }
    // The attribute of the device itself. Null, without an error, when there is none.
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) = 0;
    virtual uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) { return 0; }
    virtual void destroyTimingAttributeContainer(uint32_t, tStatus2&) {}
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
