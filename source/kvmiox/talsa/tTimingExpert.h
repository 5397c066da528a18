// The base of the timing experts whose engine takes digital triggers only, and divides its own sample clock from a
// fixed timebase unless it is given one: those of analog output and of digital lines.
//
// An engine's clock comes about in two divisions. The chassis divides its base rate down to a timebase, by one of a few
// fixed divisors. The engine divides that timebase down to the sample clock, by any whole number within its limits.
// Start delays are counted in ticks of the timebase too, so the timebase has to suit both.
#pragma once

#include "kvmiox/tFixedFreqTimebaseSubExpert.h"
#include "kvmiox/talsa/tChassisTimingExpert.h"
#include "kvmiox/talsa/triggerExperts.h"

namespace nKVMEX100
{

// Narrows the ascending divisors of the base rate to those whose timebases reach the wanted rate, when the engine
// divides them again by `least` to `most`. If none does, the one that comes nearest is left. If the rate is unknown,
// all are left. So the answer is never empty.
std::span<const uint32_t> selectDivisorRange(std::span<const uint32_t> divisors, double baseRate, f64k rate,
                                             double least, double most, tStatus2&);

class tTimingExpert : public tChassisTimingExpert
{
public:
    static inline tClassKey<tTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iTimingExpert>(this, key); }

    // The framework can make one by name, but that one times nothing.
    tTimingExpert() : tTimingExpert(tEngineSide::output, 0, {}, {}) {}

    using iTimingExpert::queryTimingAttributePtr;
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2& status) override
    {
        return _lookUpOwnAttribute(id, status);
    }

    // On a backplane with two segments, the device expert tells which one's engine serves the task, and whether the
    // other one has channels of the task too.
    virtual void setSegment(uint8_t, bool bothSegments, tStatus2&);
    uint8_t getSegment() const { return _segment; }

    bool isOnDemand() const { return timingType.currentValue == values::sampleTimingType::onDemand; }
    bool isFinite() const { return acquisitionType.currentValue == values::acquisitionType::finite; }
    bool isSinglePoint() const
    {
        return acquisitionType.currentValue == values::acquisitionType::hardwareTimedSinglePoint;
    }
    // Whether the task takes a timing engine, as the last analysis found.
    bool usesEngine() const { return _usesEngine; }

    // The device expert's choice of a transfer depends on these attributes, so they are public.
    tEnumAttribute timingType{attributes::sampleTimingType};
    tEnumAttribute acquisitionType{attributes::acquisitionType};
    tU64Attribute samplesPerChannel{attributes::samplesPerChannel};

protected:
    // A chassis keeps one engine for each kind of task, which is given here. On a controller, any free engine serves
    // any task.
    tTimingExpert(tEngineSide, uint32_t engineOfChassis, const tReportPlace& unknownTimestamp,
                  const tFixedFreqTimebaseSubExpert::tConflictPlaces&);

    // The controller is the primitive that holds the engine.
    void _initialize(const tExpertContext&, tAttributeHash, uint32_t controllerID, tStatus2&);

    // Refuses single points in a task on demand, since they go by a sample clock.
    void _refuseSinglePointOnDemand(const tReportPlace&, tStatus2&);
    // Notes the engine that a controller's task gets.
    void _takeEngine(uint32_t engineOfController, tStatus2&);
    // Has the start trigger end at the engine's terminal, once the engine is chosen.
    void _aimStartTrigger(tStatus2&);

    // Empties the lists of deferred routes, which each compile fills anew.
    void _clearRoutes(tStatus2&);
    // The lowest sample rate: that of the slowest timebase, divided by the most ticks that an engine counts in a
    // period.
    double _slowestRate(uint32_t mostTicks) const;
    // Whether the user has named the engine's own timebase as the sample clock.
    bool _sourceIsEngineTimebase(tStatus2&) const;
    // Chooses the fastest timebase in whose ticks both the sample period and the start delay can be counted, and
    // answers its divisor of the base rate. The rate is unknown where the user has chosen the divisor of the sample
    // clock instead.
    uint32_t _fastestTimebase(f64k rate, nKVMRX100::tCountLimits periodTicks, double leastDelayTicks, tStatus2&);
    // Withdraws the lists of deferred routes with the engine, for which their supervisors would ask.
    void _withdrawRoutes(tStatus2&);
    // Hands over the filters of the sample clock and the triggers, whose routes have to be compiled before.
    void _compileFilters(tStatus2&);
    virtual void _specifyTriggerFilters(tStatus2&);

    // The routes of timebase and sample clock are deferred: their records make them and take them down.
    void _addDeferredRoutes(tStep, tControlList&, tStatus2&) const;

    const uint32_t _engineOfChassis;
    bool _usesEngine = false;
    bool _bothSegments = false;
    // Whether the sample clock comes from a terminal. Then it is neither divided from the timebase nor made by a
    // delta-sigma module.
    bool _clockIsExternal = false;

    tDoubleAttribute _rate{attributes::sampleClockRate};
    tDoubleAttribute _maximumRate{attributes::maximumSampleClockRate};
    tU32Attribute _divisor{attributes::sampleClockTimebaseDivisor};
    tTextAttribute _clockTerminal{attributes::sampleClockTerminal};
    tTextAttribute _timebaseTerminal{attributes::sampleClockTimebaseTerminal};

    // Collects the routes of the timebase into the engine, and of the sample clock out to the slots. It stands before
    // the parts that refer to it.
    tDeferredRoutes _clockRoutes;
    tFilterLines _filterLines;
    tFixedFreqTimebaseSubExpert _timebase;
    tEdgeInvertibleInputRouteExpert _clock{attributes::sampleClockSource, attributes::sampleClockActiveEdge};
    tTerminalFilter _clockFilter{attributes::sampleClockFilterEnable};
    tOutputRouteExpert _clockExport{attributes::sampleClockExportTerminals};
    tStartTriggerExpert _startTrigger;
    tPauseTriggerExpert _pauseTrigger;
};

}
