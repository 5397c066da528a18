// The timing of an analog-output task on one chassis: its timing engine, clock, triggers and timestamps, and what keeps
// its modules in step. It leads the timing experts of the modules. The device expert of the chassis owns it.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tUpdateRateCommittalStrategy.h"
#include "kvmiox/talsa/ao/tKMODChassisAOTimingSampleTimebaseSubExpert.h"
#include "kvmiox/talsa/ao/tOutputSyncPulse.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"
#include "kvmiox/triggerExperts.h"

namespace nKVMEX100
{

class tKMODChassisAOTimingExpert final : public virtual nKVEXL200::iTimingExpert,
                                         public nKVEXL200::iSupportedSyncStrategies,
                                         public nKVEXL200::iWaitForValidTimestamp,
                                         public iSyncStrategyTaskInfoProvider
{
public:
    static inline tClassKey<tKMODChassisAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    static constexpr uint32_t allSlots = UINT32_MAX;

    // Only once, and before all else but the framework's interfaces. The context outlives the expert.
    void initialize(const tExpertContext&, tStatus2&);
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&);
    // A module stays in the task when its channels are taken back, but only those in these slots have a say.
    void heedModulesIn(uint32_t slots, tStatus2&);
    // The first step of a verification, before a strategy of several chassis has its turn.
    void beginAnalysis(uint32_t slotsWithChannels, tStatus2&);

    // Before and after the modules' device experts analyse their timing.
    void analyzeOutputTimingEngine(bool onboardOnly, tStatus2&);
    void analyzeModuleTiming(tStatus2&);

    // Before and after the transfer, which has its share in the controller's record.
    void compile(uint32_t channelCount, bool buffered, tStatus2&);
    void commitAfterTransfer(tStatus2&);

    // For each of the codes of controls::supervisor. The device expert puts its own in between.
    void addCommitControlOperations(tControlList&, tStatus2&);
    void addPreStartControlOperations(tControlList&, tStatus2&);
    void addStartControlOperations(tControlList&, tStatus2&);
    void addStopControlOperations(tControlList&, tStatus2&);
    void addPostStopControlOperations(tControlList&, tStatus2&);
    void addUncommitControlOperations(tControlList&, tStatus2&);

    // As of the last analysis. A task on demand uses the engine only to have all its outputs change together.
    bool usesEngine() const { return _usesEngine; }
    bool usesEngineOnDemand() const { return _engineOnDemand.currentValue != 0; }
    bool isOnDemand() const { return _timingType.currentValue == values::sampleTimingType::onDemand; }
    bool isSinglePoint() const { return _usesEngine && wantsSinglePoints(); }

    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings>& controller() { return _controller; }
    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }

    iAttribute* queryTimingAttributePtr(uint32_t, uint32_t, tStatus2&) override { return nullptr; }
    iAttribute* queryTimingAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) override { return 0; }
    void destroyTimingAttributeContainer(uint32_t, tStatus2&) override {}
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

private:
    static constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ao\\tKMODChassisAOTimingExpert";

    const nKVMRX100::tChassisAOCaps& caps() const { return *_context->product->aoCaps.chassis; }
    bool wantsSinglePoints() const
    {
        return _acquisitionType.currentValue == values::acquisitionType::hardwareTimedSinglePoint;
    }
    bool isSlave() const { return _syncRole.currentValue == values::syncRole::slave; }
    tWideView engineTerminal(tEngineSignal, tStatus2&) const;
    tCaseInsensitiveWString qualified(tWideView terminal, tStatus2&) const;

    void addOwnAttributes(tStatus2&);
    void setSegment(uint32_t segment, bool bothSegments, tStatus2&);
    bool isAvailable(uint32_t id) const;
    bool isStartedByCommand() const;

    // In ..._verify.cpp.
    void forgetLastCompile(tStatus2&);
    void chooseEngine(bool onboardOnly, tStatus2&);
    void checkDeltaSigmaTiming(tStatus2&);
    void aggregateModuleTiming(tStatus2&);
    void takeSampleClockFromModule(tStatus2&);
    void pushTimingToModules(tStatus2&);
    void checkModulesAgree(tStatus2&);

    // In ..._compile.cpp.
    void compileTimebase(tStatus2&);
    void compileSampleClock(tStatus2&);
    void routeSampleClock(tWideView destination, tStatus2&);
    void checkRate(uint32_t channelCount, tStatus2&);
    void allowRateChanges(tStatus2&);
    void compileTriggers(tStatus2&);
    void refuseTrigger(uint32_t typeID, int32_t type, tStatus2&);
    void fillControllerRecord(bool buffered, tStatus2&);
    void withdrawEngine(tStatus2&);
    void compileFilters(tStatus2&);
    void attachEngineRetrieval(bool on, tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    tOutputModuleList _joinedModules;
    tOutputModuleList _modules; // those of them that have a say

    tDoubleAttribute _rate{attributes::sampleClockRate};
    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tU32Attribute _allowsDefaultRate{attributes::allowDefaultSampleClockRate};
    tTextAttribute _clockTerminal{attributes::sampleClockTerminal};
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tEnumAttribute _acquisitionType{attributes::acquisitionType};
    tU64Attribute _samplesPerChannel{attributes::samplesPerChannel};
    tU32Attribute _engineOnDemand{attributes::useOutputControllerOnDemand};
    tU32Attribute _requestedEngine{attributes::requestedTimingEngine};
    tU32Attribute _engine{attributes::timingEngineInUse};
    tU32Attribute _segment{attributes::segmentIndex};

    // For the strategies of a task over several chassis.
    tEnumAttribute _syncRole{attributes::syncRole};
    tU32Attribute _sourceControllerID{attributes::sourceTimingControllerSettingsID};
    tU32Attribute _controllerID{attributes::timingControllerSettingsID};

    // Only kept for the device expert and its transfers; the last four on controllers.
    tU32Attribute _watchdogFlag{attributes::watchdogTaskFlag};
    tU64Attribute _blockSize{attributes::outputBlockSize};
    tU32Attribute _transferValue1{attributes::transferValue1};
    tU32Attribute _transferValue2{attributes::transferValue2};
    tU32Attribute _controllerTransferValue{attributes::controllerTransferValue};
    tU32Attribute _singlePointSetting1{attributes::singlePointSetting1};
    tU32Attribute _singlePointSetting2{attributes::singlePointSetting2};
    tEnumAttribute _singlePointWaitMode{attributes::singlePointWaitMode};

    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings> _controller;
    // These stand before the parts whose routes they collect. The modules hand the first two over.
    tDeferredRoutes _clockRoutes;   // the timebase into the engine, the sample clock out to the slots
    tDeferredRoutes _triggerRoutes; // the sample clock and the pause trigger, into the engine and out of the chassis
    tDeferredRoutes _startRoutes;
    tUnknownTimingEngineDeferredRoutingRetrievalStrategy _engineRetrieval{tEngineSide::output};
    tUpdateRateCommittalStrategy _rateCommittal;

    tFilterLines _filterLines;
    tKMODChassisAOTimingSampleTimebaseSubExpert _timebase;
    tEdgeInvertibleInputRouteExpert _clock{attributes::sampleClockSource, attributes::sampleClockActiveEdge};
    tTerminalFilter _clockFilter{attributes::sampleClockFilterEnable};
    tOutputRouteExpert _clockExport{attributes::sampleClockExportTerminals};
    tStartTriggerExpert _startTrigger;
    tPauseTriggerExpert _pauseTrigger;
    tTimeSynchronisation _timeSync;
    tOutputSyncPulse _syncPulse;

    bool _usesEngine = false;
    bool _clockIsExternal = false; // neither divided from the timebase nor a delta-sigma module's
};

}
