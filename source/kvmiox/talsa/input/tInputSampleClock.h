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

// Between the digitalWidthUnits. Unknown when a rate that it takes is.
f64k convertDelay(f64k delay, f64k timebaseRate, f64k sampleRate, int32_t fromUnits, int32_t toUnits, tStatus2&);

class tInputSampleClock
{
public:
    // All of these outlive the clock.
    struct tSurroundings
    {
        const tExpertContext& context;
        tMIOAttributeMap& attributes; // the timing expert's
        tChassisChannels& channels;
        tInputSampleTimebase& timebase;
        nKVMRX100::tTimingEngineRecord& engine;
        nKVMRX100::tDeferredRoutingSettings& timebaseRoutes; // take the sample pulse and the exports too
        nKVMRX100::tDeferredRoutingSettings& triggerRoutes;  // take the clock's own
        tFilterLines& filterLines;
    };

    virtual ~tInputSampleClock() = default;

    // Tells the timebase too.
    void setSegment(uint32_t segment, bool bothSegments);

    // Unknown unless they were asked for. The delay is in seconds.
    virtual f64k getRequestedRate(tStatus2&);
    f64k getRequestedDelay(tStatus2&);

    // Unknown on demand, and with an external clock whose rate wasn't told.
    f64k getCoercedRate(tStatus2&);
    f64k getDelayInTimebaseTicks(tStatus2&);
    bool isEngineTimebaseTerminal(tWideView name, tStatus2&) const;
    // Of the engine that was asked for, or with "?".
    tWideView engineTerminal(tEngineSignal, tStatus2&) const;

    // Commits the timebase too, whose control operations the timing expert gathers itself.
    void commit(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);

    tEnumAttribute activeEdge{attributes::sampleClockActiveEdge};
    tDoubleAttribute delay{attributes::startDelay};
    tEnumAttribute delayUnits{attributes::startDelayUnits};
    tDoubleAttribute maximumRate{attributes::maximumSampleClockRate};
    tDoubleAttribute rate{attributes::sampleClockRate};
    tDoubleAttribute firstConversionTime{attributes::firstConversionTime};
    tDoubleAttribute conversionRate{attributes::channelConversionRate};
    tTextAttribute source{attributes::sampleClockSource};
    tU32Attribute divisor{attributes::sampleClockTimebaseDivisor};
    tTextAttribute terminal{attributes::sampleClockTerminal};
    tTerminalFilter filter{attributes::sampleClockFilterEnable};
    tTextListAttribute exportTerminals{attributes::sampleClockExportTerminals};
    tEnumAttribute pulseSource{attributes::samplePulseSource};

protected:
    // Only once.
    void _initialize(const tSurroundings&, tWideView defaultTerminal, tStatus2&);
    // Then the engine gets no clock.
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
