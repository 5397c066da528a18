// The timebase of an analog-output task, and the divisor that makes the sample clock of it.
#pragma once

#include "kvmiox/tFixedFreqTimebaseSubExpert.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tKMODChassisAOTimingSampleTimebaseSubExpert final : private tFixedFreqTimebaseSubExpert
{
public:
    tKMODChassisAOTimingSampleTimebaseSubExpert();

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& routes, tStatus2&);
    using tFixedFreqTimebaseSubExpert::getBaseRate;
    using tFixedFreqTimebaseSubExpert::getCoercedRate;
    using tFixedFreqTimebaseSubExpert::setCrossSegmentRouting;
    using tFixedFreqTimebaseSubExpert::setSegment;

    tDoubleAttribute& rate() { return _rate; }
    tTextAttribute& source() { return _route.source; }

    // One of these two at every compile. Where the user chose neither source nor rate, the first takes the clock that
    // the candidate divides from the base rate. With `tellsSource`, users are given the source for the terminal.
    void resolveTimebase(uint32_t candidate, tWideView engineTerminal, bool tellsSource, tStatus2&);
    void releaseTimebase(tWideView engineTerminal, tStatus2&);

    // To the nearest that a divisor gives, unless the divisor was chosen.
    void coerceSampleClockRate(tDoubleAttribute& sampleRate, nKVMRX100::tCountLimits divisors, tStatus2&);

    tU32Attribute divisor{attributes::sampleClockTimebaseDivisor};
    tTextAttribute terminal{attributes::sampleClockTimebaseTerminal};

private:
    void takeFastPaths(tCaseInsensitiveWString& from, tCaseInsensitiveWString& to, tStatus2&);
    void chooseDivisor(const tDoubleAttribute& sampleRate, nKVMRX100::tCountLimits divisors, tStatus2&);

    tTextListAttribute _exportTerminals{attributes::sampleClockTimebaseExportTerminals}; // only to be refused
};

}
