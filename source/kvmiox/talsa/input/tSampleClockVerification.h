// The steps of which analog and counter input make one verification of their sample clock, and what these find out for
// each other. They stand in the order in which they are taken.
#pragma once

#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/input/tInputSampleClock.h"

namespace nKVMEX100
{

class tSampleClockVerification
{
protected:
    struct tEngineLimits
    {
        uint32_t conversionTicks; // these two of the chassis's base rate, unless the user wants more
        uint32_t firstConversionTicks;
        nKVMRX100::tCountLimits divisors;
        nKVMRX100::tCountLimits delayTicks;
        uint32_t defaultDelayTicks;
    };

    struct tConversions
    {
        double highestScanRate = 0;
        double firstTime = 0;
        double rate = 0;
    };

    tSampleClockVerification(tInputSampleClock&, const tEngineLimits&, int32_t timingType, double requestedRate,
                             tStatus2&);

    // As far as the chassis has a say.
    tConversions _computeConversions() const;
    void _chooseTimebase(f64k sampleRate);
    // An external clock takes no delay, which is refused with the given code.
    void _chooseSource(bool dividesExternalClock, int32_t delayRefusal);
    void _chooseDivisor(bool isTold);
    void _limitDivisor();
    // What the modules have reported when they were given the rate.
    void _mergeVerdictOfModules(const tStatus2&);
    void _checkRate();
    // In the user's unit.
    f64k _coerceDelay();
    void _publish(const tConversions&, f64k delay);

    bool _isOnDemand() const { return _timingType == values::sampleTimingType::onDemand; }
    tTolerantDouble _tolerant(double rate) const { return {rate, _tolerance}; }

    tInputSampleClock& clock;
    tStatus2& status;
    const tInputSampleClock::tSurroundings& _around;
    const double _requestedRate;

    double _highestRate = 0;
    f64k _timebaseRate;
    double _tolerance = defaultTolerance;
    bool _isInternal = false;
    uint32_t _divisor = 0;
    f64k _rate;

private:
    tCaseInsensitiveWString qualified(tWideView name);
    // The start of a report about an external timebase whose rate isn't known.
    nKVDIAG100::tReport refuseWithoutTimebaseRate(int32_t code);
    double requestedDelayInTicks(f64k timebaseRate);

    const tEngineLimits _limits;
    const int32_t _timingType;
    tVector<tDoubleAttribute*> _offsets; // of the channels' conversions
    tWideView _source;
};

}
