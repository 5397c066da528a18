// One verification of the sample clock of an input task. Analog and counter input derive from this class, and each puts
// the steps together in its own way, with the modules in between. The steps stand here in the order in which they are
// taken, and leave their findings in the members for those that follow.
//
// After each sample clock, the modules convert their channels, and the engine fetches the results one after the other.
// The chassis calls the time of the first fetch and the rate of the others "conversions".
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
        uint32_t conversionTicks;           // least time between two fetches, in ticks of the chassis's base rate
        uint32_t firstConversionTicks;      // least time to the first fetch, in ticks of the chassis's base rate
        nKVMRX100::tCountLimits divisors;   // limits of the sample clock's divisor
        nKVMRX100::tCountLimits delayTicks; // limits of the start delay, in ticks of the timebase
        uint32_t defaultDelayTicks;         // start delay when none is asked for, in ticks of the timebase
    };

    struct tConversions
    {
        double highestScanRate = 0; // hertz
        double firstTime = 0;       // seconds from the sample clock
        double rate = 0;            // hertz
    };

    tSampleClockVerification(tInputSampleClock&, const tEngineLimits&, int32_t timingType, double requestedRate,
                             tStatus2&);

    // Finds the times that suit the chassis. The modules may limit the scan rate further.
    tConversions _computeConversions() const;
    // Takes the fastest timebase from which the engine can count down both the sample rate and the start delay.
    void _chooseTimebase(f64k sampleRate);
    // An external clock comes when it comes: a delay for it is refused with the given code, and so is a divisor, unless
    // dividesExternalClock says that the engine divides it.
    void _chooseSource(bool dividesExternalClock, int32_t delayRefusal);
    // Takes the divisor of the user when isTold, and else the largest that doesn't make the clock slower than was
    // asked.
    void _chooseDivisor(bool isTold);
    // Refuses a rate that is too fast for the engine. One that is too slow only becomes the slowest, with a warning.
    void _limitDivisor();
    // Takes over what the modules have reported when they were given the rate.
    void _mergeVerdictOfModules(const tStatus2&);
    // Refuses a rate above _highestRate, and names the setting that asked for it.
    void _checkRate();
    // Answers the start delay in the unit that the user has chosen.
    f64k _coerceDelay();
    // Shows all findings in the attributes of the clock and of its channels.
    void _publish(const tConversions&, f64k delay);

    bool _isOnDemand() const { return _timingType == values::sampleTimingType::onDemand; }
    tTolerantDouble _tolerant(double rate) const { return {rate, _tolerance}; }

    tInputSampleClock& clock;
    tStatus2& status;
    const tInputSampleClock::tSurroundings& _around;
    const double _requestedRate;

    double _highestRate = 0;
    f64k _timebaseRate;                   // unknown for an external timebase whose rate wasn't told
    double _tolerance = defaultTolerance; // rates that differ by less are the same
    bool _isInternal = false;             // the engine divides the clock from its timebase
    uint32_t _divisor = 0;                // 0 for a clock that isn't divided
    f64k _rate;                           // unknown on demand, and for an external clock that wasn't described

private:
    tCaseInsensitiveWString qualified(tWideView name);
    // Begins a report about an external timebase whose rate isn't known. The caller adds what would need it.
    nKVDIAG100::tReport refuseWithoutTimebaseRate(int32_t code);
    double requestedDelayInTicks(f64k timebaseRate);

    const tEngineLimits _limits;
    const int32_t _timingType;
    // The offset of each channel, in seconds from the sample clock. The value that is asked for comes from the module,
    // and tells when it has converted the channel. The current value comes from here, and tells when the engine fetches
    // it.
    tVector<tDoubleAttribute*> _offsets;
    tWideView _source;
};

}
