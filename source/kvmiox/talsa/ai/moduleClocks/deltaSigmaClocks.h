// The clocks of modules whose converters run freely on an oversample timebase. A sync pulse starts them all at once;
// each then counts off a delay until its converter has settled.
#pragma once

#include "kvmiorlp/oversampling.h"
#include "kvmiox/talsa/ai/moduleClocks/tKMOD_DSACartridgeAISampleTimebaseSubExpert.h"

namespace nKVMEX100
{

class tKMOD_DSABaseCartridgeAISampleClockSubExpert : public tModuleSampleClock
{
public:
    using tModuleSampleClock::tModuleSampleClock;

    void initialize(tStatus2&) override;
    void setCollectors(nKVMRX100::tDeferredRoutingSettings& clock,
                       nKVMRX100::tDeferredRoutingSettings& syncPulse) override;
    void commit(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) const override;

protected:
    // In ticks of the chassis's timebase.
    struct tDelayCounts
    {
        int32_t timebasePeriod = 0;
        uint32_t added = 0; // what the chassis has asked for
        uint32_t total = 0;
    };

    virtual tDelayCounts _computeDelayCounts(tStatus2&) = 0;

    // Null, with an error, for a module without modes.
    const nKVMRX100::tOversampleCaps* _oversampleCaps(const char* sourceFile, uint32_t line, tStatus2&) const;
    double _chassisRate() const { return _module.context->chassisProduct->timebaseCaps->baseRate; }
    void _updateRateLimits(double lowest, double highest, tStatus2&);
    void _finalizeClock(tStatus2&);
    // The converter needs so many periods of its timebase to settle. An error names the place of the caller.
    tDelayCounts _countDelay(double settlingPeriods, const char* sourceFile, uint32_t line, tStatus2&);
    void _updateInputDelays(double converterDelay, const tDelayCounts&, tStatus2&);
    void _updateChannelDelays(tStatus2&);

    tKMOD_DSACartridgeAISampleTimebaseSubExpert _timebase{_module};
    tRouteSet _syncRoutes;
    double _oversampleRate = 0;
    nKVMRX100::tOversampling _chosen;

    tDoubleAttribute _lowestRate{attributes::minimumSampleClockRate};
    tU32Attribute _totalDivisor{attributes::sampleClockTimebaseDivisor};
    tDoubleAttribute _clockDelay{attributes::moduleSampleClockDelay};
    tTextAttribute _syncPulseSource{attributes::syncPulseSource};
    tDoubleAttribute _delayWithAdded{attributes::syncPulseMinimumDelay};
    tDoubleAttribute _ownDelay{attributes::moduleDelay};
    tDoubleAttribute _addedDelay{attributes::addedModuleDelay};

private:
    double channelDelay(tChannel&, double rate, tStatus2&) const;
};

// The rate decides the oversample mode.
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

// Converts from a clock of its own that is locked to the timebase, and the ADC timing mode decides the oversample mode.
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
        bool isOneOff = false;
        std::optional<double> cutoff;
    };

    tDelayCounts _computeDelayCounts(tStatus2&) override;
    tFilterWishes gatherFilterWishes(tStatus2&) const;
    const nKVMRX100::tTimingMode* findADCTimingMode(tStatus2&);
    void selectADCTimingMode(tStatus2&);
    // That the module needs to send a scan; 0 for no limit.
    uint32_t scanTicks() const;
    double converterDelay(tStatus2&) const;

    bool _usesCartridgeTimer = false;
};

}
