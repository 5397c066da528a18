// The start, reference and pause trigger of an engine that takes digital triggers only: that of analog output, and
// those of digital lines. Each routes the user's source to the engine, through its filter, and exports the trigger.
#pragma once

#include "kvmiox/routeExperts.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

// What the three triggers share: their type, the route of the source, the export and the filter.
class tTriggerExpert
{
public:
    tTriggerExpert(const tTriggerExpert&) = delete;
    tTriggerExpert& operator=(const tTriggerExpert&) = delete;

    // The terminal is the one that users are told until the engine is known. The record collects the trigger's routes.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tWideView terminal, nKVMRX100::tDeferredRoutingSettings&,
                    tFilterLines&, tStatus2&);
    void setSegment(uint32_t, bool bothSegments);
    // Changes the terminal that users are told.
    void setTerminalName(tWideView, tStatus2&);

    int32_t getType(tStatus2& status) { return _type.getValue(status); }
    // Tells the filter lines which filter this trigger needs, if any.
    void buildFilterLineSpecification(tStatus2&);
    void addControlOperations(tStep, tControlList&, tStatus2&);

protected:
    struct tKind;

    tTriggerExpert(const tKind&, tInputRouteExpert& input);
    ~tTriggerExpert() = default;

    virtual void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) = 0;
    // Compiles the route from the user's source, whose two ends are set already. The group may be empty. Otherwise the
    // signal has to pass one of its terminals, where it is filtered.
    virtual void _specifyInput(tNarrowView passthroughGroup, tStatus2&) = 0;
    // Compiles the route that stands in when there is no trigger, so that the engine runs without one.
    virtual void _routeIdleSource(tWideView terminal, tStatus2&) = 0;
    // Whether a clock makes the trigger, and no signal.
    virtual bool _startsAtTime() const { return false; }

    // Routes the trigger into the engine's terminal, and from there to the terminals of the export. A task on demand
    // has no engine that a trigger could reach, so it is refused one.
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

// A trigger that fires on an edge of its source: the start and the reference trigger.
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

// The trigger at which an engine begins. It may also fire at a time, and the engine waits for a delay after it.
class tStartTriggerExpert final : public tEdgeTriggerExpert
{
public:
    struct tClocks
    {
        // The rates by which the delay's units are converted. One that isn't known is unset.
        f64k sampleRate;
        f64k timebaseRate;
        // The source of a sample clock that comes from a terminal, or null. Such a clock allows no delay.
        tTextAttribute* routedSource = nullptr;
        // How many ticks of the timebase the engine can wait.
        nKVMRX100::tCountLimits delayTicks{};
    };

    tStartTriggerExpert();

    // Called once the owner has chosen its engine. The source is the engine for which a "?" in the trigger's source
    // stands.
    void setEngineTerminal(tWideView, tDeferredEnd source, tStatus2&);
    // Gives back the time trigger of a start at a time.
    void releaseTimeTrigger(tStatus2&);
    // Routes the trigger and coerces the delay, which it answers in ticks of the timebase.
    uint32_t configure(tEnumAttribute& timingType, const tClocks&, tWideView terminal, tStatus2&);
    // The rate of which one period is as long as the delay. It is unknown for a delay in ticks, whose length depends on
    // the timebase.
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

// The trigger around which a finite input keeps its samples, some from before it and some from after.
class tReferenceTriggerExpert final : public tEdgeTriggerExpert
{
public:
    tReferenceTriggerExpert();

    void configure(tEnumAttribute& timingType, tEnumAttribute& acquisitionType, tWideView terminal, tStatus2&);
    // How many samples to keep from before the trigger: 0 without a trigger.
    uint32_t getPretriggerSamples(tStatus2&);

private:
    void _initializeInput(tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings&, tStatus2&) override;

    tU32Attribute _pretriggerSamples{attributes::pretriggerSamples};
};

// The trigger that holds an engine while its source is at one level.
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
