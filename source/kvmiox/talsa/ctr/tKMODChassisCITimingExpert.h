// The timing of a task on counter modules, as far as it is decided for the chassis as a whole: its timing engine,
// clock, triggers and timestamps. It leads the timing experts of the modules. The device expert of the chassis owns it,
// and takes it through analyzeTiming and compile.
#pragma once

#include "kvmiox/talsa/ctr/tKMODChassisArmStartTriggerSubExpert.h"
#include "kvmiox/talsa/ctr/tKMODChassisCISampleClockSubExpert.h"
#include "kvmiox/talsa/input/tChassisInputTimingExpert.h"

namespace nKVMRX100
{
struct tTalsaCISubsystemSettings;
}

namespace nKVMEX100
{

class tKMODChassisCITimingExpert final : public tChassisInputTimingExpert
{
public:
    static inline tClassKey<tKMODChassisCITimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputTimingExpert>(this, key); }
    tClass getClass(tStatus2&) const override;

    tKMODChassisCITimingExpert();

    // May be called only once. All arguments outlive the expert, and the subsystem's record has its ID already.
    void initialize(const tExpertContext&, tChassisChannels& counters,
                    tSettingsManager<nKVMRX100::tTalsaCISubsystemSettings>&, tFilterLines&, tStatus2&);
    void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&) override;

    void analyzeTiming(tStatus2&);
    // Called before the modules compile their own timing.
    void compile(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    tInputSampleClock& sampleClock() { return _clock; }

private:
    bool _isAvailable(uint32_t id, tStatus2&) const override;

    // Finds the backplane segment whose engine serves the task.
    void selectSegment(tStatus2&);
    bool anyModuleHasChannels(tStatus2&);
    // Tells the modules where their sample clock comes from.
    void clockModules(tStatus2&);
    void verifySampleCounts(tStatus2&);

    nKVMRX100::tTalsaCISubsystemSettings* _subsystem = nullptr;
    tCounterModuleList _modules;

    tInputSampleTimebase _timebase;
    tKMODChassisCISampleClockSubExpert _clock;
    tKMODChassisArmStartTriggerSubExpert _armStart;
};

}
