// The clocks of modules whose converters run freely on an oversample timebase. A sync pulse starts them all at once;
// each then counts off a delay until its converter has settled.
#pragma once

#include "kvmiorlp/oversampling.h"
#include "kvmiox/talsa/ai/moduleClocks/tKMOD_DSACartridgeAISampleTimebaseSubExpert.h"

namespace nKVMEX100
{

// The part of the clock that all delta-sigma modules have in common: the sync pulse, the delays, and a rate that is the
// timebase divided by a factor and a divisor.
class tKMOD_DSABaseCartridgeAISampleClockSubExpert : public tModuleSampleClock
{
public:
    using tModuleSampleClock::tModuleSampleClock;

    void initialize(tStatus2&) override;
    void setCollectors(nKVMRX100::tDeferredRoutingSettings& clock,
                       nKVMRX100::tDeferredRoutingSettings& syncPulse) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) const override;

protected:
    // The delay of the module. It is all in ticks of the chassis's timebase, by which the module counts.
    struct tDelayCounts
    {
        int32_t timebasePeriod = 0; // one period of the module's timebase, rounded up
        uint32_t added = 0;         // the delay that the chassis has asked for
        uint32_t total = 0;         // what the module counts off after the sync pulse
    };

    virtual tDelayCounts _computeDelayCounts(tStatus2&) = 0;

    // Answers null, with an error, for a module without oversample modes.
    const nKVMRX100::tOversampleCaps* _oversampleCaps(const char* sourceFile, uint32_t line, tStatus2&) const;
    // The rate of the chassis's timebase, in hertz.
    double _chassisRate() const { return _module.context->chassisProduct->timebaseCaps->baseRate; }
    void _updateRateLimits(double lowest, double highest, tStatus2&);
    void _finalizeClock(tStatus2&);
    // Counts the delay of a converter that takes `settlingPeriods` of its timebase to settle. An error names the place
    // of the caller.
    tDelayCounts _countDelay(double settlingPeriods, const char* sourceFile, uint32_t line, tStatus2&);
    // Tells the chassis what the module needs after the sync pulse. The delay of the converter is in seconds.
    void _updateInputDelays(double converterDelay, const tDelayCounts&, tStatus2&);
    void _updateChannelDelays(tStatus2&);

    tKMOD_DSACartridgeAISampleTimebaseSubExpert _timebase{_module};
    tRouteSet _syncRoutes;
    double _oversampleRate = 0;       // rate of the timebase that is divided, in hertz
    nKVMRX100::tOversampling _chosen; // how the timebase is divided

    tDoubleAttribute _lowestRate{attributes::minimumSampleClockRate};
    tU32Attribute _totalDivisor{attributes::sampleClockTimebaseDivisor};
    tDoubleAttribute _clockDelay{attributes::moduleSampleClockDelay}; // seconds
    tTextAttribute _syncPulseSource{attributes::syncPulseSource};
    tDoubleAttribute _delayWithAdded{attributes::syncPulseMinimumDelay}; // seconds from the sync pulse to a sample
    tDoubleAttribute _ownDelay{attributes::moduleDelay};                 // seconds that the module itself needs
    tDoubleAttribute _addedDelay{attributes::addedModuleDelay};          // seconds that the chassis has added

private:
    double channelDelay(tChannel&, double rate, tStatus2&) const;
};

// The clock of a delta-sigma module that takes its timebase as it comes. The sample rate decides its oversample mode.
class tKMOD_DSACartridgeAISampleClockSubExpert final : public tKMOD_DSABaseCartridgeAISampleClockSubExpert
{
public:
    using tKMOD_DSABaseCartridgeAISampleClockSubExpert::tKMOD_DSABaseCartridgeAISampleClockSubExpert;

    void initialize(tStatus2&) override;
    void coerce(tStatus2&) override;
    void commit(tStatus2&) override;
    double getInputGain() const override;
    void completeCommit(tStatus2& status) override { _updateChannelDelays(status); }

private:
    tDelayCounts _computeDelayCounts(tStatus2&) override;
    double highestRate(const nKVMRX100::tOversampleCaps&) const;
    double converterDelay(tStatus2&);
};

// The clock of a delta-sigma module that makes its timebase from a reference clock. The ADC timing mode decides its
// oversample mode.
class tKMOD_DSARefClockCartridgeAISampleClockSubExpert final : public tKMOD_DSABaseCartridgeAISampleClockSubExpert
{
public:
    using tKMOD_DSABaseCartridgeAISampleClockSubExpert::tKMOD_DSABaseCartridgeAISampleClockSubExpert;

    void initialize(tStatus2&) override;
    void coerce(tStatus2&) override;
    void commit(tStatus2&) override;

private:
    // What the user has asked of the channels' filters.
    struct tFilterWishes
    {
        bool isOneOff = false;        // some channel is to have no filter
        std::optional<double> cutoff; // hertz
    };

    tDelayCounts _computeDelayCounts(tStatus2&) override;
    tFilterWishes gatherFilterWishes(tStatus2&) const;
    const nKVMRX100::tTimingMode* findADCTimingMode(tStatus2&);
    void selectADCTimingMode(tStatus2&);
    // The ticks that the module needs to send a scan, or 0 when that doesn't limit the rate.
    uint32_t scanTicks() const;
    double converterDelay(tStatus2&) const;

    bool _usesCartridgeTimer = false;
};

}
