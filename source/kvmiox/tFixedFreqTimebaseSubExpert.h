// The timebase of a timing engine: one of the chassis's fixed clocks, or a terminal that the user names. It keeps the
// timebase's rate and its source in agreement.
#pragma once

#include "kvmiox/routeExperts.h"

namespace nKVMEX100
{

class tFixedFreqTimebaseSubExpert
{
public:
    tFixedFreqTimebaseSubExpert();

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings& routes, tStatus2&);
    void setSegment(uint32_t);
    void setCrossSegmentRouting(bool on) { _route.setCrossSegmentRouting(on); }

    // One of these three at every analysis. Where the user chose neither source nor rate, the first takes the clock
    // that the divisor makes of the base rate.
    void specifyTimebaseRoute(uint32_t divisor, tWideView destination, tStatus2&);
    void specifyMasterTimebaseRoute(tWideView destination, tStatus2&);
    void releaseRoute(tStatus2& status) { _route.release(status); }

    double getBaseRate() const { return _context->product->timebaseCaps->baseRate; }
    // Unknown for a terminal whose rate the user didn't tell.
    f64k getCoercedRate(tStatus2&);

    void addCommitControlOperations(tControlList& list, tStatus2& status) const
    {
        _route.addCommitControlOperations(list, status);
    }
    void addUncommitControlOperations(tControlList& list, tStatus2& status) const
    {
        _route.addUncommitControlOperations(list, status);
    }

protected:
    // Where a rate is reported that isn't the source's, or that of any timebase.
    struct tConflictPlaces
    {
        const char* sourceFile;
        uint32_t otherRateLine;
        uint32_t unknownRateLine;
    };

    explicit tFixedFreqTimebaseSubExpert(const tConflictPlaces&);

    // Brings rate and source to agree, and answers the source with its device.
    tCaseInsensitiveWString _settleSource(uint32_t divisor, tStatus2&);
    void _compileRoute(tWideView from, tWideView to, tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap* _attributes = nullptr;
    tDoubleAttribute _rate;
    tEdgeInvertibleInputRouteExpert _route;

private:
    bool isRateChosen() const { return _rate.state != attributeState::installedDefault; }
    tWideView settleSourceAndRate(uint32_t divisor, tStatus2&);
    void reportRateConflict(uint32_t line, tStatus2&);

    tConflictPlaces _places;
    bool _rateIsKnown = false;
    uint32_t _segment = 0;
};

}
