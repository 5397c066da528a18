// What the timing chip's digital input and output have in common: the steps from a timing type to an engine with its
// divisor and triggers, and the commands that go with them.
#pragma once

#include "kvmiox/talsa/tTimingExpert.h"

namespace nKVMEX100
{

struct tCDIODeviceNode;

class tTMX5CDIOTimingExpert : public tTimingExpert
{
public:
    static inline tClassKey<tTMX5CDIOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tTimingExpert, tChassisTimingExpert>(this, key);
    }

    // The node gets the timing that the stream builders need.
    void initialize(const tExpertContext&, tCDIODeviceNode&, tStatus2&);

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;

    // The analysis, after setSegment. The compile repeats it, when it knows what the channels want.
    void selectTimingEngine(tStatus2&);

    // The compile, in this order. Only a buffered task or one of single points prepares routing.
    void compileTiming(bool isBuffered, tStatus2&);
    void prepareRouting(tStatus2&);
    void bindDeferredEngineResolution(tStatus2&);
    // Modules enter their own routes from the engine here, and then have the deferred routes handed over.
    nKVMRX100::tDeferredRoutingSettings& timebaseRoutes() { return _clockRoutes.settings; }
    void commitDeferredRoutes(tStatus2&);

    uint32_t getControllerID() const { return _controllerRecord().getSettingsID(); }
    // The primitive that moves the samples over USB or the network, and the one that has them. Before compileTiming.
    virtual void setTransferID(uint32_t) = 0;
    virtual void setDataID(uint32_t) = 0;

    // Unknown while nobody has set it.
    f64k getChosenRate() const { return isSet(_rate) ? _rate.userDesiredValue : f64k(); }
    double getRate() const { return _rate.currentValue; }

    virtual void addControlOperations(tStep, tControlList&, tStatus2&);

protected:
    // The places by which users know the errors.
    struct tReportLines
    {
        uint32_t unknownTimestamp, singlePointOnDemand, rateRaised;
        uint32_t rateAboveOwnLimit, rateAboveRoutedLimit, rateAboveSafeLimit, coercedRateAboveSafeLimit;
        uint32_t startTriggerUnclocked, pauseTriggerUnclocked;
        uint32_t retriggerWithoutTrigger, retriggerNotFinite, blockSizeUnbuffered;
    };

    struct tDirection
    {
        tEngineSide side;
        uint32_t engineOfChassis;
        uint32_t sheetColumn;
        tAttributeHash hash;
        const char* syncStrategy;
        const char* sourceFile;
        tReportLines lines;
    };

    static constexpr nKVMRX100::tCountLimits divisorLimits{2, UINT32_MAX};

    explicit tTMX5CDIOTimingExpert(const tDirection&);

    virtual const tSettingsRegistration& _controllerRecord() const = 0;
    virtual void _bindController(tStatus2&) = 0;
    // Before and after the installer.
    virtual void _initializeParts(tStatus2&) = 0;
    virtual void _finishInitialization(tStatus2&) = 0;

    // Whether an engine takes the samples, and which of a controller's; anyEngine leaves that to the driver.
    virtual bool _needsEngine() const;
    virtual uint32_t _chooseEngine(tStatus2&) { return _requestedEngine.userDesiredValue; }

    // The steps of compileTiming, in their order.
    virtual void _chooseClockSource(tStatus2&);
    virtual void _onRateCoerced(tStatus2&) {}
    virtual void _configureReferenceTrigger(tStatus2&) {}
    virtual void _commitController(bool isBuffered, tStatus2&) = 0;

    // Of timebase, clock and triggers, for commit and uncommit. Input and output each have an order of their own.
    virtual void _addRoutes(tStep, tControlList&, tStatus2&) = 0;

    void _refuseBlockSize(bool isBuffered, tStatus2&);
    void _describeAcquisition();

    tCDIODeviceNode* _node = nullptr;
    uint32_t _startDelayTicks = 2;
    tU32Attribute _retriggerable{attributes::startTriggerRecordSwitch};

private:
    bool _isAvailable(uint32_t id, tStatus2&) const override;
    bool isStartedByCommand() const;
    void addEngineOperations(tStep, tControlList&, tStatus2&);

    void configureTriggers(tStatus2&);
    void checkRetriggering(tStatus2&);
    void disableTimestamps(tStatus2&);

    // In ..._clock.cpp.
    void compileSampleClock(tStatus2&);
    double fastestRate() const;
    void raiseRateToMinimum(tStatus2&);
    void coerceTimebase(tStatus2&);
    void checkRateLimits(tStatus2&);
    void routeSampleClock(tWideView destination, tStatus2&);
    void coerceRate(tStatus2&);
    void chooseDivisor(f64k timebaseRate, tStatus2&);
    void checkRateOfNamedTimebase(tStatus2&);
    void findMaximumRate(tStatus2&);

    const tDirection& _direction;
};

}
