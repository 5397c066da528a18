// The start, reference and pause trigger of an engine that takes digital triggers only: that of analog output, and
// those of digital lines. Each routes the user's source to the engine, through its filter, and exports the trigger.
#pragma once

#include "kvmiox/routeExperts.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

class tTriggerExpert
{
public:
    tTriggerExpert(const tTriggerExpert&) = delete;
    tTriggerExpert& operator=(const tTriggerExpert&) = delete;

    // The terminal is the one that users are told until the engine is known. The record collects both routes.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tWideView terminal, nKVMRX100::tDeferredRoutingSettings&,
                    tFilterLines&, tStatus2&);
    void setSegment(uint32_t, bool bothSegments);
    void setTerminalName(tWideView, tStatus2&);

    int32_t getType(tStatus2& status) { return _type.getValue(status); }
    void buildFilterLineSpecification(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);

protected:
    struct tKind;

    tTriggerExpert(const tKind&, tInputRouteExpert& input);
    ~tTriggerExpert() = default;

    virtual void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) = 0;
    // Compile the route from the user's source, whose ends are set, and the one that stands for no trigger.
    virtual void _specifyInput(tNarrowView passthroughGroup, tStatus2&) = 0;
    virtual void _routeIdleSource(tWideView terminal, tStatus2&) = 0;
    virtual bool _startsAtTime() const { return false; }

    void _configureRoutes(tEnumAttribute& timingType, tWideView terminal, tStatus2&);

    const tExpertContext* _context = nullptr;
    tEnumAttribute _type;
    tOutputRouteExpert _export;

private:
    void routeUsersSource(tWideView terminal, tStatus2&);

    const tKind& _kind;
    tInputRouteExpert& _source;
    tTextAttribute _terminal;
    tTerminalFilter _filter;
};

class tEdgeTriggerExpert : public tTriggerExpert
{
protected:
    tEdgeTriggerExpert(const tKind& kind, uint32_t sourceID, uint32_t edgeID)
        : tTriggerExpert(kind, _input), _input(sourceID, edgeID)
    {}
    ~tEdgeTriggerExpert() = default;

    void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) override;
    void _specifyInput(tNarrowView passthroughGroup, tStatus2&) override;
    void _routeIdleSource(tWideView terminal, tStatus2&) override;

    tEdgeInvertibleInputRouteExpert _input;
};

// It may also fire at a time, and the engine waits for a delay after it.
class tStartTriggerExpert final : public tEdgeTriggerExpert
{
public:
    struct tClocks
    {
        f64k sampleRate;
        f64k timebaseRate;
        // A sample clock from a terminal allows no delay.
        tTextAttribute* routedSource = nullptr;
        nKVMRX100::tCountLimits delayTicks{};
    };

    tStartTriggerExpert();

    // Once the owner has chosen its engine. The source is the engine for which a "?" in the trigger's source stands.
    void setEngineTerminal(tWideView, tDeferredEnd source, tStatus2&);
    // Answers the delay in ticks of the timebase.
    uint32_t configure(tEnumAttribute& timingType, const tClocks&, tWideView terminal, tStatus2&);
    // The rate whose period is the delay; unknown for one in ticks.
    f64k getDelayRate(f64k sampleRate, tStatus2&);

    // A trigger at a time has something for every step but stop, the routes of any other only for commit and uncommit.
    void addControlOperations(tStep, tControlList&, tStatus2&);

private:
    void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) override;
    bool _startsAtTime() const override;
    void refuseDelay(tTextAttribute& routedSource, tStatus2&);
    uint32_t coerceDelay(const tClocks&, tStatus2&);

    nKVMRX100::tDeferredRoutingSettings* _routes = nullptr;
    tDoubleAttribute _delay{attributes::startDelay};
    tEnumAttribute _delayUnits{attributes::startDelayUnits};
    tChassisTimeTriggerSubExpert _timeTrigger{timeTriggers::start};
};

class tReferenceTriggerExpert final : public tEdgeTriggerExpert
{
public:
    tReferenceTriggerExpert();

    void configure(tEnumAttribute& timingType, tEnumAttribute& acquisitionType, tWideView terminal, tStatus2&);
    // 0 without a trigger.
    uint32_t getPretriggerSamples(tStatus2&);

private:
    void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) override;

    tU32Attribute _pretriggerSamples{attributes::pretriggerSamples};
};

class tPauseTriggerExpert final : public tTriggerExpert
{
public:
    tPauseTriggerExpert();

    void configure(tEnumAttribute& timingType, tWideView terminal, tStatus2&);

private:
    void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) override;
    void _specifyInput(tNarrowView passthroughGroup, tStatus2&) override;
    void _routeIdleSource(tWideView terminal, tStatus2&) override;

    tLevelInvertibleInputRouteExpert _input;
};

}
