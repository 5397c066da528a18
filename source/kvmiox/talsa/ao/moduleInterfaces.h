// What the analog-output experts of a chassis ask of those of its modules. All else goes by attributes.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvmiox/talsa/iModuleTimingExpert.h"

namespace nKVMEX100
{

// Answers the number by which records know an output. The slot is the physical one.
constexpr uint32_t outputAddress(uint32_t slotIndex, uint32_t channelIndex)
{
    return slotIndex << 5 | channelIndex % 32;
}

// What the device expert of the chassis asks of that of a module.
class iKMODCartridgeAODeviceExpert : public virtual nKVEXL200::iDeviceExpert
{
public:
    static inline tClassKey<iKMODCartridgeAODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iDeviceExpert>(this, key); }

    virtual const tExpertContext& getContext() const = 0;
    // Tells the module the bits of the widest sample of the task. All samples of a scan take as many. This comes before
    // the module compiles.
    virtual void setSampleWidth(uint32_t bits, tStatus2&) = 0;
};

// The module's timing expert. One that answers for syncPulseTerminal needs the chassis's sync pulse.
class iKMODCartridgeAOTimingExpert : public iModuleTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    // Coerces the task's timing to what this module can do.
    virtual void verifyTiming(tStatus2&) = 0;
    // Makes the module as slow as the slowest one. This comes after verifyTiming of all modules, when
    // syncPulseMinimumDelay holds the delay of the task.
    virtual void alignOutputDelay(tStatus2&) = 0;
};

}
