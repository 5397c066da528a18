// What the timing chip's digital input and output have in common: an engine with its sample clock, start and pause
// trigger and timestamps, and the routes that wait for the driver to say which engine it is.
#pragma once

#include "kvmiox/deferredRoutingStrategies.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tTimingExpert.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"
#include "kvmiox/triggerExperts.h"

namespace nKVMEX100
{

struct tCDIODeviceNode;

class tTMX5CDIOTimingExpert : public tTimingExpert,
                              public nKVEXL200::iSupportedSyncStrategies,
                              public nKVEXL200::iWaitForValidTimestamp,
                              public iSyncStrategyTaskInfoProvider
{
public:
    static inline tClassKey<tTMX5CDIOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    // The node gets the timing that the stream builders need.
    void initialize(const tExpertContext&, tCDIODeviceNode&, tStatus2&);

    using tTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

    // The analysis, in this order. The first two only on a backplane with two segments.
    void setSegment(uint32_t, tStatus2&) override;
    void setCrossSegmentRouting(bool, tStatus2&) override;
    void selectTimingEngine(tStatus2&);

    // The compile, in this order. Only a buffered task or one of single points prepares routing.
    void compileTiming(bool isBuffered, tStatus2&);
    void prepareRouting(tStatus2&);
    void bindDeferredEngineResolution(tStatus2&);
    // Takes all that needs an engine out of the task. compileTiming does so itself where there is no clock.
    void releaseEngine(tStatus2&);
    // Modules enter their own routes from the engine here, and then have the deferred routes handed over.
    nKVMRX100::tDeferredRoutingSettings& timebaseRoutes() { return _timebaseRoutes.settings; }
    void commitDeferredRoutes(tStatus2&);

    uint32_t getControllerID() const { return _controllerRecord().getSettingsID(); }
    // The primitive that moves the samples over USB or the network, and the one that has them. Before compileTiming.
    virtual void setTransferID(uint32_t) = 0;
    virtual void setDataID(uint32_t) = 0;
    // One of values::syncUnlockBehavior.
    void setSyncUnlockBehavior(int32_t behavior) { _timeSync.setSyncUnlockBehavior(behavior); }

    bool isSinglePoint() const
    {
        return acquisitionType.currentValue == values::acquisitionType::hardwareTimedSinglePoint;
    }
    bool isFinite() const { return acquisitionType.currentValue == values::acquisitionType::finite; }
    // Unknown while nobody has set it.
    f64k getChosenRate() const { return isSet(_sampleRate) ? _sampleRate.userDesiredValue : f64k(); }
    double getRate() const { return _sampleRate.currentValue; }
    uint32_t getSegment() const { return _segment; }

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addPreStartControlOperations(tControlList&, tStatus2&);
    void addStartControlOperations(tControlList&, tStatus2&);
    void addStopControlOperations(tControlList&, tStatus2&);
    void addPostStopControlOperations(tControlList&, tStatus2&);
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

    // The device expert's choice of a transfer depends on these.
    tEnumAttribute timingType{attributes::sampleTimingType};
    tEnumAttribute acquisitionType{attributes::acquisitionType};
    tU64Attribute samplesPerChannel{attributes::samplesPerChannel};
    tU64Attribute blockSize;
    tU32Attribute transferValue1{attributes::transferValue1};
    tU32Attribute transferValue2{attributes::transferValue2};
    // Only controllers answer for these.
    tU32Attribute controllerTransferValue{attributes::controllerTransferValue};
    tU32Attribute singlePointSetting1{attributes::singlePointSetting1};
    tU32Attribute singlePointSetting2{attributes::singlePointSetting2};
    tEnumAttribute singlePointWaitMode{attributes::singlePointWaitMode};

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
        uint32_t engineOfChassis; // a controller has no engine of its own for digital lines
        uint32_t blockSizeID;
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
    virtual uint32_t _chooseEngine(bool /*isCompiling*/, tStatus2&) { return _requestedEngine.userDesiredValue; }

    // The steps of compileTiming, in their order.
    virtual void _chooseClockSource(tStatus2&);
    virtual void _onRateCoerced(tStatus2&) {}
    virtual void _configureReferenceTrigger(tStatus2&) {}
    virtual void _commitController(bool isBuffered, tStatus2&) = 0;
    virtual void _withdrawController(tStatus2&) = 0;
    virtual void _specifyFilters(tStatus2&);

    // Between the records of the deferred routes and the timestamps, and the same on the way down.
    virtual void _addRouteCommits(tControlList&, tStatus2&) = 0;
    virtual void _addRouteUncommits(tControlList&, tStatus2&) = 0;
    void _addDeferredRouteUncommits(tControlList&, tStatus2&) const;

    tWideView _engineTerminal(tEngineSignal, tStatus2&) const;
    tTriggerTerminals _triggerTerminals(tEngineSignal, tStatus2&) const;
    tDeferredEnd _engineEnd() const;
    uint32_t _engineIndex() const { return _engine.currentValue; }
    void _refuseUnclockedTrigger(uint32_t typeID, uint32_t line, tStatus2&);
    void _refuseBlockSize(bool isBuffered, tStatus2&);
    void _describeAcquisition();

    tCDIODeviceNode* _node = nullptr;
    bool _sampleClocked = false;
    bool _spansSegments = false;
    uint32_t _startDelayTicks = 2;

    tDeferredRoutes _sampleClockRoutes; // also its export, and the pause and reference triggers
    tOutputRouteExpert _clockExport{attributes::sampleClockExportTerminals};
    tStartTriggerExpert _startTrigger;
    tPauseTriggerExpert _pauseTrigger;
    tTimeSynchronisation _timeSync;
    tU32Attribute _retriggerable{attributes::startTriggerRecordSwitch};
    tU32Attribute _requestedEngine{attributes::requestedTimingEngine};

private:
    void addOwnAttributes(tStatus2&);
    bool isAvailable(uint32_t id) const;
    bool startsByCommand() const;

    void selectEngine(bool isCompiling, tStatus2&);
    double fastestRate() const;
    void raiseRateToMinimum(tStatus2&);
    void coerceTimebase(tStatus2&);
    void checkRateLimits(tStatus2&);
    void coerceRate(tStatus2&);
    void configureTriggers(tStatus2&);
    void checkRetriggering(tStatus2&);

    const tDirection& _direction;
    tDeferredRoutes _timebaseRoutes;
    tDeferredRoutes _startRoutes;
    tUnknownTimingEngineDeferredRoutingRetrievalStrategy _engineRetrieval;

    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tTextAttribute _timebaseTerminal{attributes::sampleClockTimebaseTerminal};
    tU32Attribute _engine{attributes::timingEngineInUse};
    tU32Attribute _segmentAttribute{attributes::segmentIndex};
    tU32Attribute _watchdogFlag{attributes::watchdogTaskFlag};
    tU32Attribute _controllerID{attributes::timingControllerSettingsID};
    // In a task over several chassis, that of the chassis whose clock this one takes.
    tU32Attribute _sourceControllerID{attributes::sourceTimingControllerSettingsID};
};

}
