// What the analog-input experts of a chassis and those of its modules ask of each other.
#pragma once

#include "kvkiwano/f64k.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/iModuleTimingExpert.h"

namespace nKVMEX100
{

// The module's device expert.
class iKMODSlowAIDeviceProxy : public virtual tObject
{
public:
    static inline tClassKey<iKMODSlowAIDeviceProxy> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual bool isSlowDevice() const = 0;
    // In slow mode a module converts once for each clock or read. Otherwise it runs at its own pace.
    virtual void setSlowMode(bool, tStatus2&) = 0;

    virtual uint32_t getChannelCount() const = 0;
    // The module's share of the data rate that its channels ask for; 0 for one that can't pace its data. The counts
    // are the channels of the chassis, and those of the modules with the fewest and the most.
    virtual double computeDataRate(uint32_t all, uint32_t fewest, uint32_t most, tStatus2&) = 0;
};

// The module's timing expert.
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
    // Of the mode as coerced, or else as asked for. 1, automatic, for a module that has no modes.
    virtual int32_t getFirstChannelADCTimingModeCode(bool current, tStatus2&) = 0;

    // Then the module's own timer paces it, and the chassis's sample clock stays away from its slot.
    virtual void setUsesCartridgeTimer(bool) = 0;
    // Off while the chassis verifies a second time, within its commit.
    virtual void setAnalyzesTriggers(bool) = 0;

    virtual void updateTimebaseDivisor(tStatus2&) = 0;
    virtual void analyzeTiming(tStatus2&) = 0;
    virtual void commit(tStatus2&) = 0;
};

// The chassis's timing expert, as its modules see it.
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
        double firstDuration = unset; // of the trigger, in seconds
        double secondDuration = unset;
        f64k sampleRate{}; // once it is coerced
    };

    // Whether a slow module may lag behind the sample clock.
    virtual bool allowsSlowModules() const = 0;
    // False while nobody has set the attribute.
    virtual bool isAnyDeviceAController(tStatus2&) = 0;
    virtual tAcquisition getAcquisition(tStatus2&) = 0;
};

}
