// The sample clock of an input task on a chassis: its source and rate, the times at which the channels are taken within
// a scan, and the routes of the clock into the timing engine and out of it. Analog and counter input each verify it
// with their modules in their own way.
#pragma once

#include "kvmiox/talsa/chassisChannels.h"
#include "kvmiox/talsa/input/tInputSampleTimebase.h"
#include "kvmiox/terminalFilters.h"
#include "kvrte2u/tTerminalOperationSpecifier.h"
#include "numbers/values.h"

namespace nKVMRX100
{
struct tTimingEngineRecord;
}

namespace nKVMEX100
{

// Converts a delay from one of the digitalWidthUnits to another: seconds, periods of the sample clock or ticks of the
// timebase. The result is unknown when it depends on a rate that is unknown.
f64k convertDelay(f64k delay, f64k timebaseRate, f64k sampleRate, int32_t fromUnits, int32_t toUnits, tStatus2&);

class tInputSampleClock
{
public:
    // All of these outlive the clock.
    struct tSurroundings
    {
        const tExpertContext& context;
        tMIOAttributeMap& attributes; // belongs to the timing expert
        tChassisChannels& channels;
        tInputSampleTimebase& timebase;
        nKVMRX100::tTimingEngineRecord& engine;
        nKVMRX100::tDeferredRoutingSettings& timebaseRoutes; // collect the routes of the sample pulse and the exports
        nKVMRX100::tDeferredRoutingSettings& triggerRoutes;  // collect the route of the clock into the engine
        tFilterLines& filterLines;
    };

    virtual ~tInputSampleClock() = default;

    // Also tells the timebase the segment.
    void setSegment(uint32_t segment, bool bothSegments);

    // The rate that was asked for, by itself or as a divisor of the timebase. Unknown when neither was.
    virtual f64k getRequestedRate(tStatus2&);
    // The delay that was asked for, in seconds. Unknown when none was.
    f64k getRequestedDelay(tStatus2&);

    // Unknown on demand, and with an external clock whose rate wasn't told.
    f64k getCoercedRate(tStatus2&);
    // Answers the start delay that was asked for. It is unknown in a unit whose rate is unknown.
    f64k getDelayInTimebaseTicks(tStatus2&);
    // Whether a source stands for the timebase of an input engine. The engine then divides the clock itself, and any
    // other source is an external clock.
    bool isEngineTimebaseTerminal(tWideView name, tStatus2&) const;
    // The terminal of the engine that was asked for. While the driver may choose the engine, the name has a "?" in its
    // place.
    tWideView engineTerminal(tEngineSignal, tStatus2&) const;

    // Commits the timebase too, whose control operations the timing expert gathers itself.
    void commit(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);

    tEnumAttribute activeEdge{attributes::sampleClockActiveEdge};
    tDoubleAttribute delay{attributes::startDelay}; // from the start trigger to the first sample, in delayUnits
    tEnumAttribute delayUnits{attributes::startDelayUnits};
    tDoubleAttribute maximumRate{attributes::maximumSampleClockRate};      // hertz
    tDoubleAttribute rate{attributes::sampleClockRate};                    // hertz
    tDoubleAttribute firstConversionTime{attributes::firstConversionTime}; // seconds from clock to first channel
    tDoubleAttribute conversionRate{attributes::channelConversionRate};    // channels of a scan per second
    tTextAttribute source{attributes::sampleClockSource};
    tU32Attribute divisor{attributes::sampleClockTimebaseDivisor};
    tTextAttribute terminal{attributes::sampleClockTerminal};
    tTerminalFilter filter{attributes::sampleClockFilterEnable};
    tTextListAttribute exportTerminals{attributes::sampleClockExportTerminals};
    tEnumAttribute pulseSource{attributes::samplePulseSource};

protected:
    // May be called only once.
    void _initialize(const tSurroundings&, tWideView defaultTerminal, tStatus2&);
    // Whether a module makes the sample clock by a timer of its own. The engine is then given no clock.
    virtual bool _isClockedByModule() const { return false; }

    std::optional<tSurroundings> _around;

private:
    friend class tSampleClockVerification;

    void fillEngineRecord(tStatus2&);
    void compileClockRoute(tStatus2&);
    void compilePulseRoute(tStatus2&);
    void compileExports(tStatus2&);
    void specifyFilter(tStatus2&);

    tRouteSet _routes;
    nKVRTE230::tTerminalOperationSpecifier _directExports;
    uint32_t _segment = 0;
    bool _rateIsKnown = false;
};

}
