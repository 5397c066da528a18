// The sample clock of an analog-input task on a chassis: its source, a rate at which every module can run, the times
// of the conversions within a scan, and the routes of the clock into the timing engine and out of it.
#pragma once

#include "kvmiox/talsa/ai/tKMODChassisAISampleTimebaseSubExpert.h"
#include "kvmiox/talsa/chassisChannels.h"
#include "kvmiox/terminalFilters.h"
#include "kvrte2u/tTerminalOperationSpecifier.h"
#include "numbers/values.h"

namespace nKVMRX100
{
struct tTimingEngineRecord;
}

namespace nKVMEX100
{

class iKMODCartridgeAITimingExpert;

// Between the digitalWidthUnits. Unknown when a rate that it takes is.
f64k convertDelay(f64k delay, f64k timebaseRate, f64k sampleRate, int32_t fromUnits, int32_t toUnits, tStatus2&);

class tKMODChassisAISampleClockSubExpert
{
public:
    // All of these outlive the sub-expert.
    struct tSurroundings
    {
        const tExpertContext& context;
        tMIOAttributeMap& attributes; // the timing expert's
        const tVector<iKMODCartridgeAITimingExpert*>& modules;
        tChassisChannels& channels;
        tKMODChassisAISampleTimebaseSubExpert& timebase;
        nKVMRX100::tTimingEngineRecord& engine;
        nKVMRX100::tDeferredRoutingSettings& timebaseRoutes; // take the sample pulse and the exports too
        nKVMRX100::tDeferredRoutingSettings& triggerRoutes;  // take the clock's own
        tFilterLines& filterLines;
    };

    // What the timing expert tells before each verification.
    struct tConditions
    {
        int32_t timingType = values::sampleTimingType::onDemand;
        bool sharesTimebase = false;   // the clock is divided from a timebase that the task has in common with others
        bool hasDeltaSigma = false;    // a delta-sigma module has channels
        bool moduleIsTimebase = false; // a module has a timebase of its own
        bool clockedByModule = false;  // and the task runs on the cartridge timer
    };

    // Only once.
    void initialize(const tSurroundings&, tStatus2&);
    // Both tell the timebase too.
    void setSegment(uint32_t segment, tStatus2&);
    void setBothSegments(bool, tStatus2&);

    // Unknown unless they were asked for. The delay is in seconds.
    f64k getRequestedRate(tStatus2&);
    f64k getRequestedDelay(tStatus2&);

    // Verifies the timebase and the modules' clocks too, and puts the channels into the order of the scan.
    void verify(tStatus2&);
    // Unknown on demand, and with an external clock whose rate wasn't told.
    f64k getCoercedRate(tStatus2&);
    f64k getDelayInTimebaseTicks(tStatus2&);
    // Before it was rounded to a whole divisor.
    double getRateLimit() const { return _rateLimit; }

    void verifyModules(tStatus2&);
    bool isEngineTimebaseTerminal(tWideView name, tStatus2&) const;

    // Commits the timebase too, whose control operations the timing expert gathers itself.
    void commit(tStatus2&);
    void addCommitControlOperations(tControlList&, tStatus2&);
    void addUncommitControlOperations(tControlList&, tStatus2&);

    tConditions conditions;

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
    tDoubleAttribute multiTaskRate{attributes::multiTaskSampleClockRate};
    tTextListAttribute exportTerminals{attributes::sampleClockExportTerminals};
    tEnumAttribute pulseSource{attributes::samplePulseSource};

private:
    class tVerification;

    f64k timebaseRateForDivisor(tStatus2&);
    tWideView engineTerminal(tEngineSignal, tStatus2&) const;
    void fillEngineRecord(tStatus2&);
    void compileClockRoute(tStatus2&);
    void compilePulseRoute(tStatus2&);
    void compileExports(tStatus2&);
    void specifyFilter(tStatus2&);

    std::optional<tSurroundings> _around;
    tRouteSet _routes;
    nKVRTE230::tTerminalOperationSpecifier _directExports;
    uint32_t _segment = 0;
    bool _rateIsKnown = false;
    double _rateLimit = 0;
};

}
