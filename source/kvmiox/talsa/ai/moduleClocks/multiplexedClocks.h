// The clocks of a module with one converter for all channels. Each sample clock starts a scan; after a delay, the
// convert clock then paces its conversions.
#pragma once

#include "kvmiox/talsa/ai/moduleClocks/tModuleSampleClock.h"

namespace nKVMEX100
{

// The convert clock, and its timebase, which is always the 80 MHz of the chassis.
class tKMOD_MIOCartridgeAIConvertClockSubExpert
{
public:
    explicit tKMOD_MIOCartridgeAIConvertClockSubExpert(tModuleTiming& module) : _module(module) {}

    void initialize(tStatus2&);
    void coerce(tStatus2&);
    void commit(tStatus2&);
    void release(tStatus2& status) { _routes.release(status); }
    const tRouteSet& routes() const { return _routes; }

    // The delay from the sample clock to the first conversion, in ticks or in seconds.
    double getDelay(int32_t unit, tStatus2&);
    double getConvertRate(tStatus2& status) { return _rate.getValue(status); }
    double getHighestConvertRate(tStatus2& status) { return _highestRate.getValue(status); }

private:
    struct tLimits
    {
        uint32_t leastTicks = 0; // for a conversion in the present ADC timing mode
        double leastPeriod = 0;  // seconds for a conversion in the present ADC timing mode
        double highestRate = 0;  // conversions per second in the fastest mode that may still be chosen
    };

    double timebaseRate(uint32_t line, tStatus2&);
    tLimits findLimits(double timebase, tStatus2&) const;
    tCaseInsensitiveWString chooseSource(tStatus2&);
    uint32_t chooseDivisor(double timebase, const tLimits&, tStatus2&) const;
    void reportRateTooHigh(const tLimits&, tStatus2&) const;
    uint32_t chooseDelayTicks(double timebase, tStatus2&);
    double convertDelay(double value, int32_t from, int32_t to, tStatus2&);

    tModuleTiming& _module;
    tRouteSet _routes;
    tEnumAttribute _timebaseSource{attributes::convertTimebaseSource};
    tEnumAttribute _activeEdge{attributes::convertClockActiveEdge};
    tDoubleAttribute _delay{attributes::convertDelay};
    tEnumAttribute _delayUnits{attributes::convertDelayUnits};
    tDoubleAttribute _highestRate{attributes::maximumConvertRate};
    tDoubleAttribute _extraTime{attributes::extraConvertTime}; // seconds that the chassis adds to each conversion
    tDoubleAttribute _rate{attributes::convertRate};
    tTextAttribute _source{attributes::convertClockSource};
    tU32Attribute _divisor{attributes::convertDivisor};
};

// The sample clock of a module with one converter. A scan takes as many conversions as it has channels, and that limits
// the rate.
class tKMOD_MIOCartridgeAISampleClockSubExpert final : public tTriggeredConverterClock
{
public:
    using tTriggeredConverterClock::tTriggeredConverterClock;

    void initialize(tStatus2&) override;
    void chooseADCTimingMode(tStatus2&) override;
    void coerce(tStatus2&) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) const override;

private:
    double conversionDelay(tStatus2&) const;
    void placeChannels(tStatus2&);

    tKMOD_MIOCartridgeAIConvertClockSubExpert _convertClock{_module};
    tDoubleAttribute _highestScanRate{attributes::maximumScanRate}; // hertz, at the present convert rate
};

}
