// The timebase of an output or digital timing engine, which the engine divides into its sample clock. It is one of the
// chassis's fixed clocks, or a terminal that the user names. The user can set its source, its rate or both, and this
// class brings the two to agree.
#pragma once

#include "kvmiox/routeExperts.h"

namespace nKVMEX100
{

class tFixedFreqTimebaseSubExpert
{
public:
    // The places by which users know the two conflicts between rate and source.
    struct tConflictPlaces
    {
        const char* sourceFile = "source\\kvmiox\\tFixedFreqTimebaseSubExpert";
        uint32_t otherRateLine = 186;   // The source is a clock of another rate.
        uint32_t unknownRateLine = 207; // No clock of the chassis has the rate.
    };

    explicit tFixedFreqTimebaseSubExpert(const tConflictPlaces&);

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& routes, tStatus2&);
    void setSegment(uint32_t, bool bothSegments);

    // Brings rate and source to agree, and answers the full name of the source. When the user has chosen neither, it
    // takes the clock whose rate is the base rate over the divisor.
    tCaseInsensitiveWString settleSource(uint32_t divisor, tStatus2&);
    // Compiles the route from the source to the engine.
    void compileRoute(tWideView from, tWideView to, tStatus2&);
    // Does both for digital lines. It starts from what the user asked for, so it can be called for each analysis.
    void specifyTimebaseRoute(uint32_t divisor, tWideView destination, tStatus2&);
    // Takes the undivided clock of the chassis, whatever the user has set, and compiles its route.
    void specifyMasterTimebaseRoute(tWideView destination, tStatus2&);
    void releaseRoute(tStatus2& status) { _route.release(status); }

    double getBaseRate() const { return _context->product->timebaseCaps->baseRate; }
    // Answers the rate, or an unknown one for a terminal of the user who didn't tell its rate.
    f64k getCoercedRate(tStatus2&);

    tDoubleAttribute& rate() { return _rate; }
    tTextAttribute& source() { return _route.source; }

private:
    bool isRateChosen() const { return isSet(_rate); }
    tWideView settleSourceAndRate(uint32_t divisor, tStatus2&);
    void reportRateConflict(uint32_t line, tStatus2&);

    const tConflictPlaces _places;
    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    tDoubleAttribute _rate;
    tEdgeInvertibleInputRouteExpert _route;
    bool _rateIsKnown = false;
    uint32_t _segment = 0;
};

}
