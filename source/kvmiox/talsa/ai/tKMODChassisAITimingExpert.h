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

    // May be called only once. All arguments outlive the expert, and the subsystem's record has its ID already.
    void initialize(const tExpertContext&, tChassisChannels&, tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings>&,
                    tFilterLines&, tStatus2&);
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&) override;
    // Decides all timing of the task, modules included, and shows it in the attributes. May be called many times.
    void analyzeTiming(tStatus2&);
    // Hands the timing to the task as records and routes. Comes before the modules compile, since they need the records
    // that this lends them.
    void compile(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) override;
    // Adds the command that connects the cartridge timer. The device expert puts it at the end of its commit list,
    // after all else is set up.
    void addTimerRoutes(tControlList&, tStatus2&);

    // One of values::referenceTriggerWord. With the cartridge timer, the modules handle the trigger themselves.
    int32_t getReferenceTriggerHandling(tStatus2&);
    bool isSinglePointSampleMode(tStatus2& status) { return _acquisition.isSinglePoint(status); }
    // Appends the scan rate of each module that has channels.
    void getModuleRates(tVector<double>&, tStatus2&);
    uint32_t getDeltaSigmaSlotMask() const { return _deltaSigma.hasChannels ? _syncPulse.slotMask() : 0; }
    // Whether a module with channels makes its timebase itself, from a reference clock.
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

    // These are defined in tKMODChassisAITimingExpert_attributes.cpp.
    bool _isAvailable(uint32_t id, tStatus2&) const override;
    void _bringUpToDate(uint32_t id, tStatus2&) override;

    // These are defined in tKMODChassisAITimingExpert_verify.cpp.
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

    // These are defined in tKMODChassisAITimingExpert_compile.cpp.
    void verifyAgainIfRateChanged(tStatus2&);
    void commitTimestamps(tStatus2&);
    void fillSubsystemRecord(tStatus2&);
    void commitSyncPulse(tStatus2&);
    void addSyncPulseTimeOperations(tStep, tControlList&, tStatus2&);

    tChassisChannels* _channels = nullptr;
    nKVMRX100::tTalsaAISubsystemSettings* _subsystem = nullptr;
    tModuleTimingExperts _modules;

    tTextAttribute _multiTaskCaps{attributes::multiTaskTimingCaps};

    // Through these the strategy of a task over several chassis learns of slow modules and controllers, and tells each
    // chassis its role and what the others have.
    tEnumAttribute _syncRole{attributes::syncRole};
    tU32Attribute _hasFastModule{attributes::hasFastModule};
    tU32Attribute _anyChassisHasFastModule{attributes::anyDeviceHasFastModule};
    tU32Attribute _anyDeviceIsController{attributes::anyDeviceIsController};

    // Collects the routes of the timebase into the engine, and of the sample clock out of it. It is declared before the
    // parts that keep a reference to it.
    tDeferredRoutes _clockRoutes;

    tKMODChassisAISampleTimebaseSubExpert _timebase;
    tKMODChassisAISampleClockSubExpert _clock;
    tAbsoluteStartTime _startTime;
    tDeltaSigmaSyncPulse _syncPulse;
    tCartridgeTimer _timer;
    tCartridgeTimerRouting _timerRouting;

    tDeltaSigmaClocking _deltaSigma; // as the last verification found it
    double _verifiedRate = 0;        // the sample rate of the last verification, in hertz
};

}
