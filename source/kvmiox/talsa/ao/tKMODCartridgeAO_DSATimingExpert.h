// The timing of a delta-sigma output module. It divides a fast timebase down to one of a few rates, and so makes the
// task's sample clock itself. A sync pulse and a delay of its own let it update together with the others.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOTimingExpert.h"

namespace nKVMEX100
{

class tBaseKFPX_AO_DSACalibrationDataRetriever;

class tKMODCartridgeAO_DSATimingExpert final : public tKMODCartridgeAOTimingExpert
{
public:
    static inline tClassKey<tKMODCartridgeAO_DSATimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tKMODCartridgeAOTimingExpert>(this, key); }

    void initialize(const tExpertContext&, const tChannels&, tStatus2&) override;
    void joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes&, tStatus2&) override;
    void verifyTiming(tStatus2&) override;
    void alignOutputDelay(tStatus2&) override;

    // Tells which channels there are, and what they put out while the task doesn't run. It comes before
    // configureRoutes.
    void describeChannels(const tBaseKFPX_AO_DSACalibrationDataRetriever&, uint32_t miscID, tStatus2&);
    void configureRoutes(uint32_t routeMode, tStatus2&) override;
    void withdraw(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) const override;

private:
    const nKVMRX100::tSoundAndVibrationCaps& caps() const;
    // The rate at which the chassis counts the module's delay.
    double chassisRate() const;
    // The module's own oscillator.
    tCaseInsensitiveWString ownTimebase(tStatus2&) const;

    // The fastest rate that the module can make from the timebase.
    double coerceMaximumRate(double timebase, tStatus2&);
    // Chooses the rate. The module only divides by multiples of its factor.
    void chooseDivisor(double timebase, double rate, tStatus2&);
    // Works out how long the module takes from the sync pulse to its first value.
    void computeDelay(double timebase, tStatus2&);
    void computePulseWidths(tStatus2&);

    void routeTimebase(tStatus2&);
    // Whether the timebase has to go by the path for high frequencies.
    bool takesHighFrequencyPath(tCaseInsensitiveWString& source, tStatus2&);

    tTextAttribute _syncPulse{attributes::syncPulseTerminal};
    // The delay of the slowest module of the task, in seconds.
    tDoubleAttribute _taskDelay{attributes::syncPulseMinimumDelay};
    // The delay of this module, in seconds.
    tDoubleAttribute _ownDelay{attributes::moduleDelay};
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tU32Attribute _timebaseDivisor{attributes::sampleClockTimebaseDivisor};
    tDoubleAttribute _timebaseRate{attributes::sampleClockTimebaseRate};
    tTextAttribute _timebaseSource{attributes::sampleClockTimebaseSource};
    tTextAttribute _ownTimebaseSource{attributes::moduleTimebaseSource};
    tDoubleAttribute _ownTimebaseRate{attributes::moduleTimebaseRate};

    tSettingsManager<nKVMRX100::tKMODCartridgeDSA_AOTimingControllerSettings> _controller;
};

}
