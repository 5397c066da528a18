// The timing of an analog-output task on one chassis: its timing engine, clock, triggers and timestamps, and what keeps
// its modules in step. It leads the timing experts of the modules. The device expert of the chassis owns it.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiox/tUpdateRateCommittalStrategy.h"
#include "kvmiox/talsa/ao/tOutputSyncPulse.h"
#include "kvmiox/talsa/tTimingExpert.h"

namespace nKVMEX100
{

class tKMODChassisAOTimingExpert final : public tTimingExpert
{
public:
    static inline tClassKey<tKMODChassisAOTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisTimingExpert>(this, key); }

    tKMODChassisAOTimingExpert();

    // May be called only once, and before all else but the framework's interfaces. The context outlives the expert.
    void initialize(const tExpertContext&, tStatus2&);
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&);
    // The first step of a verification. It comes before the strategy of a task over several chassis has its turn.
    void beginVerification(uint32_t slotsWithChannels, tStatus2&);

    // Gives the modules the task's clock, before their device experts analyse their timing.
    void analyzeOutputTimingEngine(bool onboardOnly, tStatus2&);
    // Brings the timing of all modules to agree, after their device experts have analysed it.
    void analyzeModuleTiming(tStatus2&);

    // Fills the engine's record, before the transfer adds its share to it.
    void compile(uint32_t channelCount, bool buffered, tStatus2&);
    // Hands over the engine's record, after the transfer has compiled.
    void commitAfterTransfer(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&);

    // Whether a task on demand uses the engine. It does so only to have all its outputs change together.
    bool usesEngineOnDemand() const { return _engineOnDemand.currentValue != 0; }

    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings>& controller() { return _controller; }

    void getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>&, tStatus2&) override;

private:
    static constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ao\\tKMODChassisAOTimingExpert";
    static constexpr char timebaseSourceFile[] =
        "source\\kvmiox\\talsa\\ao\\tKMODChassisAOTimingSampleTimebaseSubExpert";

    const nKVMRX100::tChassisAOCaps& caps() const { return *_context->product->aoCaps.chassis; }
    // By how much the engine can divide its timebase.
    nKVMRX100::tCountLimits divisorLimits() const
    {
        return {caps().leastUpdateDivisors.updateRate, caps().largestUpdateDivisor};
    }
    bool isSlave() const { return _syncRole.currentValue == values::syncRole::slave; }
    bool _isAvailable(uint32_t id, tStatus2&) const override;
    bool isStartedByCommand() const;

    // From here on, the functions are in tKMODChassisAOTimingExpert_verify.cpp.
    void chooseSegment(uint32_t slotsWithChannels, tStatus2&);
    void chooseEngine(bool onboardOnly, tStatus2&);
    void checkDeltaSigmaTiming(tStatus2&);
    void aggregateModuleTiming(tStatus2&);
    void takeSampleClockFromModule(tStatus2&);
    void pushTimingToModules(tStatus2&);
    void checkModulesAgree(tStatus2&);

    // From here on, the functions are in tKMODChassisAOTimingExpert_timebase.cpp.
    void chooseMasterTimebase(tStatus2&);
    void compileTimebase(tStatus2&);
    void takeFastPaths(tCaseInsensitiveWString& from, tCaseInsensitiveWString& to, tStatus2&);
    void divideSampleClock(tStatus2&);
    void chooseDivisor(tStatus2&);

    // From here on, the functions are in tKMODChassisAOTimingExpert_compile.cpp.
    void compileSampleClock(tStatus2&);
    void routeSampleClock(tWideView destination, tStatus2&);
    void checkRate(uint32_t channelCount, tStatus2&);
    void allowRateChanges(uint32_t channelCount, tStatus2&);
    void compileTriggers(tStatus2&);
    void fillControllerRecord(bool buffered, tStatus2&);
    void attachEngineRetrieval(bool driverChooses, tStatus2&);

    tOutputModuleList _modules;

    tU32Attribute _allowsDefaultRate{attributes::allowDefaultSampleClockRate};
    tU32Attribute _engineOnDemand{attributes::useOutputControllerOnDemand};
    tEnumAttribute _syncRole{attributes::syncRole};
    // The engine can't export its timebase. This attribute is there only to be refused.
    tTextListAttribute _timebaseExports{attributes::sampleClockTimebaseExportTerminals};

    tSettingsManager<nKVMRX100::tOutputTimingControllerSettings> _controller;
    tUpdateRateCommittalStrategy _rateCommittal;
    tOutputSyncPulse _syncPulse;
};

}
