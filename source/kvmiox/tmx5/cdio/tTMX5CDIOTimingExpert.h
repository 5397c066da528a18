// What the timing chip's digital input and output have in common: the steps from a timing type to an engine with its
// divisor and triggers, and the commands that go with them. The device expert has one for each direction, and uses that
// of the task's channels.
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

    // Takes the node that passes the timing on to the stream builders.
    void initialize(const tExpertContext&, tCDIODeviceNode&, tStatus2&);

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;

    // Belongs to the analysis, and comes after setSegment. The compile repeats it, when it knows what the channels
    // want.
    void selectTimingEngine(tStatus2&);

    // The first step of the compile: clock, triggers and the engine's record.
    void compileTiming(bool isBuffered, tStatus2&);
    // The second step, only for a task with a buffer or with single points: the filters, once all routes are there.
    void prepareRouting(tStatus2&);
    // The last step: has attributes that depend on the engine ask for it, if the driver chooses it.
    void bindDeferredEngineResolution(tStatus2&);
    // Whether the last compile has handed over the record of an engine.
    bool holdsEngine() const { return _controllerRecord().isAdded(); }
    // Takes that record back, and all that goes with it. compileTiming does so itself for a task without an engine.
    void withdrawEngine(tStatus2&);
    // Modules add their own routes from the engine to this record. After that they call commitDeferredRoutes.
    nKVMRX100::tDeferredRoutingSettings& timebaseRoutes() { return _clockRoutes.settings; }
    // Hands over the records of all routes that wait for the engine.
    void commitDeferredRoutes(tStatus2&);

    uint32_t getControllerID() const { return _controllerRecord().getSettingsID(); }
    // Takes the primitive that moves the samples over USB or the network. This comes before compileTiming.
    virtual void setTransferID(uint32_t) = 0;
    // Takes the primitive that has the samples. This comes before compileTiming.
    virtual void setDataID(uint32_t) = 0;

    // The rate that was asked for. It is unknown while nobody has set it.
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

    // What tells input from output.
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

    // By how much an engine can divide its timebase. The limits of a start delay, in ticks, are the same.
    static constexpr nKVMRX100::tCountLimits divisorLimits{2, UINT32_MAX};

    explicit tTMX5CDIOTimingExpert(const tDirection&);

    // The engine's record, which the two directions have in different classes.
    virtual const tSettingsRegistration& _controllerRecord() const = 0;
    virtual void _bindController(tStatus2&) = 0;
    // Called before the product's defaults are installed: adds what only this direction has.
    virtual void _initializeParts(tStatus2&) = 0;
    // Called after the installer.
    virtual void _finishInitialization(tStatus2&) = 0;

    // Whether an engine takes or puts out the samples.
    virtual bool _needsEngine() const;
    // Which of a controller's engines to take. anyEngine leaves that to the driver.
    virtual uint32_t _chooseEngine(tStatus2&) { return _requestedEngine.userDesiredValue; }

    // A step of compileTiming: settles where the sample clock comes from.
    virtual void _chooseClockSource(tStatus2&);
    // A step of compileTiming, when the rate is settled.
    virtual void _onRateCoerced(tStatus2&) {}
    // A step of compileTiming. Only inputs have a reference trigger.
    virtual void _configureReferenceTrigger(tStatus2&) {}
    // The last step of compileTiming: fills the engine's record and hands it over.
    virtual void _commitController(bool isBuffered, tStatus2&) = 0;
    // Its counterpart, for a task without an engine.
    virtual void _withdrawController(tStatus2&) = 0;

    // Of timebase, clock and triggers, for commit and uncommit. Input and output each have an order of their own.
    virtual void _addRoutes(tStep, tControlList&, tStatus2&) = 0;

    // Refuses a block size without a buffer that it could divide.
    void _refuseBlockSize(bool isBuffered, tStatus2&);
    // Tells the stream builders rate and number of samples.
    void _describeAcquisition();

    tCDIODeviceNode* _node = nullptr;
    uint32_t _startDelayTicks = 2;
    // Whether a finite task starts anew at each start trigger.
    tU32Attribute _retriggerable{attributes::startTriggerRecordSwitch};

private:
    bool _isAvailable(uint32_t id, tStatus2&) const override;
    bool isStartedByCommand() const;
    void addEngineOperations(tStep, tControlList&, tStatus2&);

    void configureTriggers(tStatus2&);
    void checkRetriggering(tStatus2&);

    // From here on, the functions are in tTMX5CDIOTimingExpert_clock.cpp.
    void compileSampleClock(tStatus2&);
    // The highest rate at which the chip moves samples in this direction.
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
