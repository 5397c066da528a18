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

    // Some experts have several sets of attributes, called containers, and some answer for several devices by name. By
    // default there is one set, of one device.
    virtual iAttribute* queryTimingAttributePtr(uint32_t, uint32_t /*container*/, tStatus2&) { return nullptr; }
    virtual iAttribute* queryTimingAttributePtr(uint32_t, const tCaseInsensitiveWString& /*device*/, tStatus2&)
    {
        return nullptr;
    }
    virtual iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) = 0;
    virtual uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) { return 0; }
    virtual void destroyTimingAttributeContainer(uint32_t, tStatus2&) {}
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
