// What the analog-output experts of a chassis ask of those of its modules. All else goes by attribute.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvmiox/talsa/iModuleTimingExpert.h"

namespace nKVMEX100
{

// By which records know an output. The slot is the physical one.
constexpr uint32_t outputAddress(uint32_t slotIndex, uint32_t channelIndex)
{
    return slotIndex << 5 | channelIndex % 32;
}

// The module's device expert.
class iKMODCartridgeAODeviceExpert : public virtual nKVEXL200::iDeviceExpert
{
public:
    static inline tClassKey<iKMODCartridgeAODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iDeviceExpert>(this, key); }

    virtual const tExpertContext& getContext() const = 0;
    // Before its compile: the bits of the widest sample of the task.
    virtual void setSampleWidth(uint32_t bits, tStatus2&) = 0;
};

// The module's timing expert. One that answers for syncPulseTerminal needs the chassis's sync pulse.
class iKMODCartridgeAOTimingExpert : public iModuleTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    virtual void verifyTiming(tStatus2&) = 0;
    // After verifyTiming of all modules, when syncPulseMinimumDelay holds the delay of the task.
    virtual void alignOutputDelay(tStatus2&) = 0;
};

}
