// What the analog-input experts of a chassis and those of its modules ask of each other.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/tModuleList.h"

namespace nKVMEX100
{

// What the chassis asks of a module's device expert.
class iKMODSlowAIDeviceProxy : public virtual tObject
{
public:
    static inline tClassKey<iKMODSlowAIDeviceProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool isSlowDevice() const = 0;
    // In slow mode a module converts once for each clock or read. Otherwise it runs at its own pace.
    virtual void setSlowMode(bool, tStatus2&) = 0;

    virtual uint32_t getChannelCount() const = 0;
    // The module's share of the data rate that its channels ask for, or 0 for a module that can't pace its data. `all`
    // counts the channels of the whole chassis, `fewest` and `most` those of the modules that have the fewest and the
    // most.
    virtual double computeDataRate(uint32_t all, uint32_t fewest, uint32_t most, tStatus2&) = 0;
};

// What the chassis asks of a module's timing expert.
class iKMODCartridgeAITimingExpert : public virtual iTimingExpertWithQueryInterface, public iModuleTimingExpert
{
public:
    static inline tClassKey<iKMODCartridgeAITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iTimingExpertWithQueryInterface>(this, key);
    }

    virtual bool isSlowDevice() const = 0;
    virtual void appendChannelNames(tVector<tCaseInsensitiveWString>&, tStatus2&) = 0;
    virtual bool isADCTimingModeSet(tStatus2&) = 0;
    // The mode as it was coerced when `current` is true, or else as it was asked for. A module without modes answers 1,
    // which stands for automatic.
    virtual int32_t getFirstChannelADCTimingModeCode(bool current, tStatus2&) = 0;

    // With the cartridge timer the module paces itself, and the chassis's sample clock isn't routed to its slot.
    virtual void setUsesCartridgeTimer(bool) = 0;
    // Whether analyzeTiming works out the analog trigger too. The chassis switches that off while it verifies again
    // within its compile, so that the triggers stay as they were settled before.
    virtual void setAnalyzesTriggers(bool) = 0;

    // Works out the divisor of a delta-sigma module anew, once the chassis has given it another timebase.
    virtual void updateTimebaseDivisor(tStatus2&) = 0;
    // Coerces the module's clocks to what the chassis has proposed. The chassis reads the answer from the module's
    // attributes, and may propose and ask many times in one verification.
    virtual void analyzeTiming(tStatus2&) = 0;
    virtual void commit(tStatus2&) = 0;
};

using tModuleTimingList = tModuleList<iKMODCartridgeAITimingExpert>;

// What the modules ask of the timing expert of their chassis.
class iKMODCartridgeAITimingParent : public virtual tObject
{
public:
    static inline tClassKey<iKMODCartridgeAITimingParent> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    struct tAcquisition
    {
        static constexpr double unset = -1.0;

        uint64_t samplesPerChannel = 0;
        uint32_t pretriggerSamples = 0;
        uint32_t recordCount = 0;
        // A trigger that works through the cartridge timer has two durations, in seconds.
        double firstDuration = unset;
        double secondDuration = unset;
        f64k sampleRate{}; // unknown until it is coerced
    };

    // Whether a slow module may lag behind the sample clock, which then takes its latest results.
    virtual bool allowsSlowModules() const = 0;
    // Whether one of the chassis in the task is a controller. Only the strategy of a task over several chassis tells
    // that, and without it the answer is false.
    virtual bool isAnyDeviceAController(tStatus2&) = 0;
    virtual tAcquisition getAcquisition(tStatus2&) = 0;
};

}
