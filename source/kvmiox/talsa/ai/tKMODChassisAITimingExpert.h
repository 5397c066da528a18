// The timing of an analog-input task, as far as it is decided for the chassis as a whole: its timing engine, clock,
// triggers and timestamps, and what keeps its modules in step. It leads the timing experts of the modules. The device
// expert of the chassis owns it, and takes it through analyzeTiming and compile.
#pragma once

#include "kvmiox/talsa/ai/deltaSigmaTimebase.h"
#include "kvmiox/talsa/ai/tAbsoluteStartTime.h"
#include "kvmiox/talsa/ai/tCartridgeTimer.h"
#include "kvmiox/talsa/ai/tCartridgeTimerRouting.h"
#include "kvmiox/talsa/ai/tDeltaSigmaSyncPulse.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/input/tChassisInputTimingExpert.h"

namespace nKVMRX100
{
struct tTalsaAISubsystemSettings;
}

namespace nKVMEX100
{

class tKMODChassisAITimingExpert final : public tChassisInputTimingExpert, public iKMODCartridgeAITimingParent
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
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&) override;
    void analyzeTiming(tStatus2&);
    // Before the modules' own.
    void compile(tStatus2&);

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addLastCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addPostStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

    // One of values::referenceTriggerWord. With the cartridge timer, the modules handle the trigger themselves.
    int32_t getReferenceTriggerHandling(tStatus2&);
    bool isSinglePointSampleMode(tStatus2& status) { return _acquisition.isSinglePoint(status); }
    // Appends the scan rate of each module that has channels.
    void getModuleRates(tVector<double>&, tStatus2&);
    uint32_t getDeltaSigmaSlotMask() const { return _syncPulse.slotMask(); }
    // A module that makes its timebase from a reference clock has channels.
    bool hasModuleTimebase() const { return _deltaSigma.usesReferenceClock; }

    const tCartridgeTimer& cartridgeTimer() const { return _timer; }
    tKMODChassisAISampleClockSubExpert& sampleClock() { return _clock; }
    tKMODChassisAISampleTimebaseSubExpert& sampleTimebase() { return _timebase; }

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;

    bool allowsSlowModules() const override;
    bool isAnyDeviceAController(tStatus2&) override;
    tAcquisition getAcquisition(tStatus2&) override;

private:
    tAITimingParts parts();
    void addOwnAttributes(tStatus2&);
    void installDefaults(tStatus2&);

    // In ..._attributes.cpp.
    bool _isAvailable(uint32_t id, tStatus2&) const override;
    void _bringUpToDate(uint32_t id, tStatus2&) override;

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
    double waitAddedForTimer(tStatus2&);

    // In ..._compile.cpp.
    void verifyAgainIfRateChanged(tStatus2&);
    void commitTimestamps(tStatus2&);
    void fillSubsystemRecord(tStatus2&);
    void commitSyncPulse(tStatus2&);
    void addSyncPulseTimeOperations(uint32_t code, tControlList&, tStatus2&);

    tChassisChannels* _channels = nullptr;
    nKVMRX100::tTalsaAISubsystemSettings* _subsystem = nullptr;
    tModuleTimingExperts _modules;

    tTextAttribute _multiTaskCaps{attributes::multiTaskTimingCaps};

    // For the strategies of a task over several chassis.
    tEnumAttribute _syncRole{attributes::syncRole};
    tU32Attribute _hasFastModule{attributes::slowModuleAllowance};
    tU32Attribute _anyChassisHasFastModule{attributes::sharedSlowModuleAllowance};
    tU32Attribute _anyDeviceIsController{attributes::anyDeviceIsController};

    // It stands before the parts whose routes it collects.
    tDeferredRoutes _clockRoutes; // the timebase into the engine, the sample clock out of it

    tKMODChassisAISampleTimebaseSubExpert _timebase;
    tKMODChassisAISampleClockSubExpert _clock;
    tAbsoluteStartTime _startTime;
    tDeltaSigmaSyncPulse _syncPulse;
    tCartridgeTimer _timer;
    tCartridgeTimerRouting _timerRouting;

    // What the last verification found.
    tDeltaSigmaClocking _deltaSigma;
    double _verifiedRate = 0;
};

}
