// The timebase from which a chassis divides the sample clock of an input task: one of the chassis's own or an external
// one, and its route to the timing engine.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class tInputSampleTimebase
{
public:
    virtual ~tInputSampleTimebase() = default;

    // Works out which timebases the chassis offers. The attributes go into the map, which belongs to the timing expert.
    virtual void initialize(const tExpertContext&, tMIOAttributeMap&,
                            nKVMRX100::tDeferredRoutingSettings& deferredRoutes, tStatus2&);
    void setSegment(uint32_t segment, bool bothSegments);

    // The rate that was asked for, by itself or by the name of a timebase whose rate is known. Unknown when neither
    // was.
    virtual f64k getRate(tStatus2& status) { return _requestedRate(rate, source, status); }

    // Unless it is told which timebase to take, verify takes the fastest candidate. At first, all timebases of the
    // chassis are candidates. Narrowing leaves those from which a divisor within the limits gives the rate.
    void resetCandidates();
    void narrowCandidates(f64k dividedRate, const nKVMRX100::tCountLimits& divisors, tStatus2&);
    virtual void verify(tStatus2&);
    // Unknown for an external timebase whose rate wasn't told.
    f64k getCoercedRate(tStatus2&);

    virtual void commit(bool sampleClockIsExternal, tStatus2& status)
    {
        _compileRoute(sampleClockIsExternal, false, status);
    }
    void addControlOperations(tStep, tControlList&, tStatus2&);

    tEnumAttribute activeEdge{attributes::sampleClockTimebaseActiveEdge};
    tDoubleAttribute rate{attributes::sampleClockTimebaseRate};
    tTextAttribute source{attributes::sampleClockTimebaseSource};
    tTextListAttribute exportTerminals{attributes::sampleClockTimebaseExportTerminals};
    tTextAttribute terminal{attributes::sampleClockTimebaseTerminal};

protected:
    struct tTimebase
    {
        tCaseInsensitiveWString source;
        f64k rate;
    };

    // Whether narrowing takes away only the candidates that are too fast, and leaves the slow ones for a later
    // narrowing.
    virtual bool _keepsSlowCandidates() const { return false; }
    f64k _requestedRate(const tDoubleAttribute& rateOfPair, const tTextAttribute& sourceOfPair, tStatus2&) const;
    tTimebase _fastestCandidate(tStatus2&) const;
    // Shows the timebase in the attributes that the user reads back.
    void _take(const tTimebase&, tStatus2&);
    // A timebase that several devices share takes the paths of the backplane that can carry a fast clock.
    void _compileRoute(bool sampleClockIsExternal, bool isShared, tStatus2&);

    tMIOAttributeMap* _attributes = nullptr;
    bool _rateIsKnown = false;

private:
    f64k rateOf(const tCaseInsensitiveWString& name, tStatus2&) const;
    tTimebase onboardTimebase(f64k ofRate, tStatus2&) const;
    tTimebase choose(tStatus2&);
    tWideView engineTerminal(tStatus2&) const;

    const tExpertContext* _context = nullptr;
    tRoute _route;
    tVector<double> _rates;              // every timebase that the chassis offers, in hertz, the slowest first
    std::span<const double> _candidates; // what narrowing has left of _rates
    uint32_t _segment = 0;
};

}
