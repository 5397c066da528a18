// The base of the timing experts that drive one engine of a chassis for digital lines. It owns the sample clock: its
// route and its filter, the timebase, and the divisor that makes the one of the other.
#pragma once

#include "kvaqxfu/iTimingExpert.h"
#include "kvmiox/tFixedFreqTimebaseSubExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

// Narrows ascending divisors of the base rate to the timebases that reach the rate when they are divided again by
// `least` to `most`. A rate that none reaches leaves the nearest one; an unknown rate leaves all. Never empty.
std::span<const uint32_t> selectDivisorRange(std::span<const uint32_t> divisors, double baseRate, f64k rate,
                                             double least, double most, tStatus2&);

class tTimingExpert : public virtual nKVEXL200::iTimingExpert
{
public:
    static inline tClassKey<tTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTimingExpert>(this, key); }

    tTimingExpert();

    iAttribute* queryTimingAttributePtr(uint32_t, uint32_t, tStatus2&) override { return nullptr; }
    iAttribute* queryTimingAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    uint32_t createTimingAttributeContainer(uint32_t, tStatus2&) override { return 0; }
    void destroyTimingAttributeContainer(uint32_t, tStatus2&) override {}
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    virtual void setSegment(uint32_t, tStatus2&);
    virtual void setCrossSegmentRouting(bool, tStatus2&);
    virtual void addCommitControlOperations(tControlList&, tStatus2&);
    virtual void addUncommitControlOperations(tControlList&, tStatus2&);

protected:
    // The two records collect the routes of timebase and sample clock, and have to outlive them.
    void _initialize(const tExpertContext&, tAttributeHash, tEngineSide, tWideView sampleClockTerminal,
                     nKVMRX100::tDeferredRoutingSettings& timebaseRoutes,
                     nKVMRX100::tDeferredRoutingSettings& sampleClockRoutes, tStatus2&);

    // Routes the sample clock to the engine's terminal and answers its rate, 0 for a routed one that nobody told. A
    // clock that isn't routed is divided from the timebase, as near to the rate asked for as the divisors allow.
    f64k _selectTimebase(nKVMRX100::tCountLimits divisors, tWideView sampleClockTerminal, tStatus2&);
    // In its place, for a task without a sample clock.
    void _releaseSampleClock(tWideView sampleClockTerminal, tStatus2&);
    // Null while the sample clock is divided from the timebase.
    tTextAttribute* _routedSource() { return _sampleClockRouted ? &_sampleClockRoute.source : nullptr; }
    virtual void _specifySampleClockRoute(tWideView destination, tStatus2&);
    void _buildTriggerFilterLineSpecification(tStatus2&);

    const tExpertContext* _context = nullptr;
    tMIOAttributeMap _attributes;
    uint32_t _segment = 0;
    tFilterLines _filterLines;
    tFixedFreqTimebaseSubExpert _timebase;

    tDoubleAttribute _sampleRate;
    tU32Attribute _divisor;
    tTextAttribute _sampleClockTerminal;
    tEdgeInvertibleInputRouteExpert _sampleClockRoute;
    tTerminalFilter _sampleClockFilter;
    // The clock comes from a terminal, and not from the timebase. The derived expert decides.
    bool _sampleClockRouted = false;

private:
    void nameSampleClockTerminal(tWideView, tStatus2&);
    void chooseDivisor(f64k timebaseRate, nKVMRX100::tCountLimits, tStatus2&);
    void checkRateOfNamedTimebase(tStatus2&);
};

}
