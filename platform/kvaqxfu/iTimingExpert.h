// The expert of the clocks and triggers of one device in a task, and what it may offer besides.
#pragma once

#include "kvaqxfu/iItemAdder.h"
#include "kvaqxfu/tAttribute.h"

namespace nKVEXL200
{

class iTimingExpert : public virtual tObject
{
public:
    static tClassKey<iTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual iAttribute* queryTimingAttributePtr(uint32_t id, uint32_t container, tStatus2&) = 0;
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& name, tStatus2&) = 0;
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) = 0;
    virtual uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) = 0;
    virtual void destroyTimingAttributeContainer(uint32_t, tStatus2&) = 0;
    virtual void exportTimingAttributes(iObjectWriter&, tStatus2&) = 0;
};

class iSupportedSyncStrategies : public virtual tObject
{
public:
    static tClassKey<iSupportedSyncStrategies> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Class names, the preferred one first.
    virtual void getSupportedSyncStrategies(iItemAdder<tNarrowString>&, tStatus2&) = 0;
};

class iWaitForValidTimestamp : public virtual tObject
{
public:
    static tClassKey<iWaitForValidTimestamp> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // The kind is one of values::timestampKind.
    virtual void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) = 0;
};

class iWaitForNextSampleClockExpert : public virtual tObject
{
public:
    static tClassKey<iWaitForNextSampleClockExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void waitForNextSampleClock(double timeoutSeconds, bool& isLate, tStatus2&) = 0;
};

}
