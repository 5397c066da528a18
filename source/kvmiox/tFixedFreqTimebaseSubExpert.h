// The timebase of a timing engine: one of the chassis's fixed clocks, or a terminal that the user names. It keeps the
// timebase's rate and its source in agreement.
#pragma once

#include "kvmiox/routeExperts.h"

namespace nKVMEX100
{

class tFixedFreqTimebaseSubExpert
{
public:
    // Where a rate is reported that isn't the source's, or that of any timebase.
    struct tConflictPlaces
    {
        const char* sourceFile = "source\\kvmiox\\tFixedFreqTimebaseSubExpert";
        uint32_t otherRateLine = 186;
        uint32_t unknownRateLine = 207;
    };

    explicit tFixedFreqTimebaseSubExpert(const tConflictPlaces&);

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& routes, tStatus2&);
    void setSegment(uint32_t, bool bothSegments);

    // Brings rate and source to agree, and answers the source with its device. Where the user chose neither, it takes
    // the clock that the divisor makes of the base rate.
    tCaseInsensitiveWString settleSource(uint32_t divisor, tStatus2&);
    void compileRoute(tWideView from, tWideView to, tStatus2&);
    // In place of those two, for digital lines: both from what the user asked for, or the undivided timebase.
    void specifyTimebaseRoute(uint32_t divisor, tWideView destination, tStatus2&);
    void specifyMasterTimebaseRoute(tWideView destination, tStatus2&);

    double getBaseRate() const { return _context->product->timebaseCaps->baseRate; }
    // Unknown for a terminal whose rate the user didn't tell.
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
