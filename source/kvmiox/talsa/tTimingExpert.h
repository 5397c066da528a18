// The base of the timing experts whose engine takes digital triggers only, and divides its own sample clock from a
// fixed timebase unless it is given one: those of analog output and of digital lines.
#pragma once

#include "kvmiox/tFixedFreqTimebaseSubExpert.h"
#include "kvmiox/talsa/tChassisTimingExpert.h"
#include "kvmiox/talsa/triggerExperts.h"

namespace nKVMEX100
{

// Narrows ascending divisors of the base rate to the timebases that reach the rate when they are divided again by
// `least` to `most`. A rate that none reaches leaves the nearest one; an unknown rate leaves all. Never empty.
std::span<const uint32_t> selectDivisorRange(std::span<const uint32_t> divisors, double baseRate, f64k rate,
                                             double least, double most, tStatus2&);

class tTimingExpert : public tChassisTimingExpert
{
public:
    static inline tClassKey<tTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTimingExpert>(this, key); }

    // One that was made by name times nothing.
    tTimingExpert() : tTimingExpert(tEngineSide::output, 0, {}, {}) {}

    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2& status) override
    {
        return _lookUpOwnAttribute(id, status);
    }

    // On a backplane of two: the segment whose engine serves the task, and whether the other has channels too.
    virtual void setSegment(uint8_t, bool bothSegments, tStatus2&);
    uint8_t getSegment() const { return _segment; }

    bool isOnDemand() const { return timingType.currentValue == values::sampleTimingType::onDemand; }
    bool isFinite() const { return acquisitionType.currentValue == values::acquisitionType::finite; }
    bool isSinglePoint() const
    {
        return acquisitionType.currentValue == values::acquisitionType::hardwareTimedSinglePoint;
    }
    // As of the last analysis.
    bool usesEngine() const { return _usesEngine; }

    // The device expert's choice of a transfer depends on these.
    tEnumAttribute timingType{attributes::sampleTimingType};
    tEnumAttribute acquisitionType{attributes::acquisitionType};
    tU64Attribute samplesPerChannel{attributes::samplesPerChannel};

protected:
    // A chassis keeps one engine for this kind of task; a controller has none of its own for it.
    tTimingExpert(tEngineSide, uint32_t engineOfChassis, const tReportPlace& unknownTimestamp,
                  const tFixedFreqTimebaseSubExpert::tConflictPlaces&);

    void _initialize(const tExpertContext&, tAttributeHash, uint32_t controllerID, tStatus2&);

    // Steps of an analysis.
    void _refuseSinglePointOnDemand(const tReportPlace&, tStatus2&);
    void _takeEngine(uint32_t engineOfController, tStatus2&);
    void _aimStartTrigger(tStatus2&);

    // Steps of a compile.
    double _slowestRate(uint32_t mostTicks) const;
    bool _sourceIsEngineTimebase(tStatus2&) const;
    // As the divisor of the base rate: the fastest timebase in whose ticks both the sample period and the start delay
    // can be counted. The rate is unknown where the divisor of the sample clock was chosen.
    uint32_t _fastestTimebase(f64k rate, nKVMRX100::tCountLimits periodTicks, double leastDelayTicks, tStatus2&);
    void _refuseUnclockedTrigger(uint32_t typeID, const tReportPlace&, tStatus2&);
    void _compileFilters(tStatus2&);
    virtual void _specifyTriggerFilters(tStatus2&);

    // The routes of timebase and sample clock are deferred: their records make them and take them down.
    void _addDeferredRouteCommits(tControlList&, tStatus2&) const;
    void _addDeferredRouteUncommits(tControlList&, tStatus2&) const;
    // Those of the records, and then what the triggers and the export of the clock have themselves.
    virtual void _addRouteCommits(tControlList&, tStatus2&);

    const uint32_t _engineOfChassis;
    bool _usesEngine = false;
    bool _bothSegments = false;
    bool _clockIsExternal = false; // neither divided from the timebase nor a delta-sigma module's

    tDoubleAttribute _rate{attributes::sampleClockRate};
    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tU32Attribute _divisor{attributes::sampleClockTimebaseDivisor};
    tTextAttribute _clockTerminal{attributes::sampleClockTerminal};
    tTextAttribute _timebaseTerminal{attributes::sampleClockTimebaseTerminal};

    // It stands before the parts whose routes it collects.
    tDeferredRoutes _clockRoutes; // the timebase into the engine, the sample clock out to the slots
    tFilterLines _filterLines;
    tFixedFreqTimebaseSubExpert _timebase;
    tEdgeInvertibleInputRouteExpert _clock{attributes::sampleClockSource, attributes::sampleClockActiveEdge};
    tTerminalFilter _clockFilter{attributes::sampleClockFilterEnable};
    tOutputRouteExpert _clockExport{attributes::sampleClockExportTerminals};
    tStartTriggerExpert _startTrigger;
    tPauseTriggerExpert _pauseTrigger;
};

}
