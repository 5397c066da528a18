// What the analog-output experts of a chassis ask of those of its modules. All else goes by attributes.
#pragma once

#include "kvaqxfu/iDeviceExpert.h"
#include "kvaqxfu/iTimingExpert.h"

namespace nKVMRX100
{
template <class Record> class tSettingsManager;
struct tDeferredRoutingSettings;
}

namespace nKVMEX100
{

struct tExpertContext;

// The number by which records know an output. The slot is the physical one.
constexpr uint32_t outputAddress(uint32_t slotIndex, uint32_t channelIndex)
{
    return slotIndex << 5 | channelIndex % 32;
}

// What the chassis's device expert asks of a module's.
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

// The chassis's records of routes whose ends are only known once the task holds its hardware.
struct tLentOutputRoutes
{
    using tRecord = nKVMRX100::tSettingsManager<nKVMRX100::tDeferredRoutingSettings>;

    // Collects the routes of the sync pulse into the modules.
    tRecord* syncPulse = nullptr;
    // Collects the routes of the timebase into the engine, and of the sample clock out to the slots.
    tRecord* sampleClock = nullptr;
    // The modules add nothing to this one, and only hand it over.
    tRecord* triggers = nullptr;
};

// What the chassis's timing expert asks of a module's. A module whose expert answers for syncPulseTerminal needs the
// chassis's sync pulse.
class iKMODCartridgeAOTimingExpert : public virtual nKVEXL200::iTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<nKVEXL200::iTimingExpert>(this, key); }

    virtual const tExpertContext& getContext() const = 0;
    // Called once, when the module joins the task. Both arguments outlive the module's expert.
    virtual void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentOutputRoutes&, tStatus2&) = 0;

    // Coerces the task's timing to what this module can do.
    virtual void verifyTiming(tStatus2&) = 0;
    // Makes the module as slow as the slowest one. This comes after verifyTiming of all modules, when
    // syncPulseMinimumDelay holds the delay of the task.
    virtual void alignOutputDelay(tStatus2&) = 0;
};

}
