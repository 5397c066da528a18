// The timing of an analog-input task, as far as it is decided for the chassis as a whole: its timing engine, clock,
// triggers and timestamps, and what keeps its modules in step. It leads the timing experts of the modules. The device
// expert of the chassis owns it, and takes it through verify and commit.
#pragma once

#include "kvmiox/talsa/ai/deltaSigmaTimebase.h"
#include "kvmiox/talsa/ai/tAbsoluteStartTime.h"
#include "kvmiox/talsa/ai/tCartridgeTimer.h"
#include "kvmiox/talsa/ai/tCartridgeTimerRouting.h"
#include "kvmiox/talsa/ai/tDeltaSigmaSyncPulse.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/tChassisTriggers.h"
#include "kvmiox/talsa/input/tInputAcquisition.h"
#include "kvmiox/talsa/tTimeSynchronisation.h"

namespace nKVMRX100
{
struct tTalsaAISubsystemSettings;
}

namespace nKVMEX100
{

class tKMODChassisAITimingExpert final : public iKMODChassisInputTimingExpert,
                                         public nKVEXL200::iSupportedSyncStrategies,
                                         public nKVEXL200::iWaitForValidTimestamp,
                                         public iSyncStrategyTaskInfoProvider,
                                         public iKMODCartridgeAITimingParent
{
public:
    static inline tClassKey<tKMODChassisAITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;
    tClass getClass(tStatus2&) const override;

    tKMODChassisAITimingExpert();
    ~tKMODChassisAITimingExpert() override;

    // Only once. All of these outlive the expert, and the subsystem's record has its ID already.
    void initialize(const tExpertContext&, tChassisChannels&, tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings>&,
                    tFilterLines&, tStatus2&);
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&);
    void verify(tStatus2&);
    // Before the modules' own.
    void commit(tStatus2&);

    // The device expert puts those of the subsystem between the two pieces of a list.
    void addCommitControlOperations(tControlList&, tStatus2&);
    void addLastCommitControlOperations(tControlList&, tStatus2&);
    void addStartControlOperations(tControlList&, tStatus2&);
    void addLastStartControlOperations(tControlList&, tStatus2&);
    void addStopControlOperations(tControlList&, tStatus2&);
    void addPostStopControlOperations(tControlList&, tStatus2&);
    void addUncommitControlOperations(tControlList&, tStatus2&);

    uint32_t getPretriggerSampleCount(tStatus2&);
    // One of values::referenceTriggerWord. With the cartridge timer, the modules handle the trigger themselves.
    int32_t getReferenceTriggerHandling(tStatus2&);
    bool isUntriggeredSampleClockTiming(tStatus2&);
    bool isSinglePointSampleMode(tStatus2& status) { return _acquisition.isSinglePoint(status); }
    // Appends the scan rate of each module that has channels.
    void getModuleRates(tVector<double>&, tStatus2&);
    uint32_t getDeltaSigmaSlotMask() const { return _syncPulse.slotMask(); }
    // A module that makes its timebase from a reference clock has channels.
    bool hasModuleTimebase() const { return _deltaSigma.usesReferenceClock; }

    const tCartridgeTimer& cartridgeTimer() const { return _timer; }
    tKMODChassisAISampleClockSubExpert& sampleClock() { return _clock; }
    tKMODChassisAISampleTimebaseSubExpert& sampleTimebase() { return _timebase; }
    tTimeSynchronisation& timeSynchronisation() { return _timeSync; }
    // All attributes as they stand, also those that queryTimingAttributePtr hides or works out first.
    tMIOAttributeMap& attributeMap() { return _attributes; }

    iAttribute* queryTimingAttributePtr(uint32_t id, uint32_t container, tStatus2&) override;
    // Of the chassis or the module that has this name.
    iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device, tStatus2&) override;
    // One that only a module has is an error.
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) override;
    void destroyTimingAttributeContainer(uint32_t, tStatus2&) override;
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    uint64_t getInputBlockSize(tStatus2&) override;
    bool isEndless(tStatus2&) override;
    uint32_t getTimingEngineIndex(tStatus2&) override;
    uint8_t getSegmentIndex() const override { return _segment; }
    int32_t getReferenceTriggerType(tStatus2&) override;

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;
    void waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2&) override;
    nKVEXL200::iTaskFacade* getTaskFacade(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;

    bool allowsSlowModules() const override;
    bool isAnyDeviceAController(tStatus2&) override;
    tAcquisition getAcquisition(tStatus2&) override;

private:
    tAITimingParts parts();
    bool checkInitialized(tStatus2&) const;
    void addOwnAttributes(tStatus2&);
    void installDefaults(uint32_t subsystemID, tStatus2&);
    bool sendsSyncPulseAtATime(tStatus2&);

    // In ..._attributes.cpp.
    iAttribute* lookUpOwnAttribute(uint32_t id, tStatus2&);
    bool isAvailable(uint32_t id, tStatus2&) const;
    void refreshTerminalName(iAttribute&, tStatus2&);

    // In ..._verify.cpp.
    void verifyAll(bool withTriggers, tStatus2&);
    bool selectSegment(tStatus2&);
    void followSegment(bool bothSegments, tStatus2&);
    iKMODCartridgeAITimingExpert* findTriggerSourceModule(tStatus2&);
    void handTimingTypeToModules(tStatus2&);
    void checkModulesCanPause(tStatus2&);
    void decideCartridgeTimer(tStatus2&);
    void clockDeltaSigmaModules(tWideView engineSampleClock, tStatus2&);
    void clockOtherModules(tWideView engineSampleClock, tStatus2&);
    void handTimebaseExportsToMaster(tStatus2&);
    void verifySampleClock(tStatus2&);
    void attachEngineRetrieval(tStatus2&);
    double waitAddedForTimer(tStatus2&);

    // In ..._commit.cpp.
    void verifyAgainIfRateChanged(tStatus2&);
    void lendDeferredRoutes(tStatus2&);
    void commitTimestamps(tStatus2&);
    void fillSubsystemRecord(tStatus2&);
    void commitSyncPulse(tStatus2&);

    const tExpertContext* _context = nullptr;
    tChassisChannels* _channels = nullptr;
    nKVMRX100::tTalsaAISubsystemSettings* _subsystem = nullptr;
    tFilterLines* _filterLines = nullptr;
    tMIOAttributeMap _attributes;
    tModuleTimingExperts _modules;

    tU32Attribute _requestedEngine{attributes::requestedTimingEngine};
    tU32Attribute _engine{attributes::timingEngineInUse};
    tU32Attribute _segmentAttribute{attributes::segmentIndex};
    tU32Attribute _exportedSignalLine{attributes::exportedSignalLine};
    tEnumAttribute _exportedSignal{attributes::exportedSignal};
    tTextAttribute _multiTaskCaps{attributes::multiTaskTimingCaps};

    // For the strategies of a task over several chassis.
    tEnumAttribute _syncRole{attributes::syncRole};
    tU32Attribute _sourceSubsystemID{attributes::sourceTimingControllerSettingsID};
    tU32Attribute _subsystemID{attributes::timingControllerSettingsID};
    tU32Attribute _hasFastModule{attributes::slowModuleAllowance};
    tU32Attribute _anyChassisHasFastModule{attributes::sharedSlowModuleAllowance};
    tU32Attribute _anyDeviceIsController{attributes::anyDeviceIsController};

    // Only kept for the device expert and its transfers; the last four on controllers.
    tU32Attribute _watchdogFlag{attributes::watchdogTaskFlag};
    tU64Attribute _inputBlockSize{attributes::inputBlockSize};
    tU32Attribute _transferValue1{attributes::transferValue1};
    tU32Attribute _transferValue2{attributes::transferValue2};
    tU32Attribute _controllerTransferValue{attributes::controllerTransferValue};
    tU32Attribute _singlePointSetting1{attributes::singlePointSetting1};
    tU32Attribute _singlePointSetting2{attributes::singlePointSetting2};
    tEnumAttribute _singlePointWaitMode{attributes::singlePointWaitMode};

    // These stand before the parts whose routes they collect.
    tDeferredRoutes _clockRoutes;   // the timebase into the engine, the sample clock out of it
    tDeferredRoutes _triggerRoutes; // the sample clock and the triggers into the engine, the triggers out of it
    tDeferredRoutes _startRoute;
    tUnknownTimingEngineDeferredRoutingRetrievalStrategy _engineRetrieval{tEngineSide::input};

    tInputAcquisition _acquisition;
    tKMODChassisAISampleTimebaseSubExpert _timebase;
    tKMODChassisAISampleClockSubExpert _clock;
    tChassisTriggers _triggers;
    tTimeSynchronisation _timeSync;
    tAbsoluteStartTime _startTime;
    tDeltaSigmaSyncPulse _syncPulse;
    tCartridgeTimer _timer;
    tCartridgeTimerRouting _timerRouting;

    // What the last verification found.
    uint8_t _segment = 0;
    tDeltaSigmaClocking _deltaSigma;
    double _verifiedRate = 0;
};

}
