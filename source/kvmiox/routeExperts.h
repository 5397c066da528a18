// Routes that hold the attributes by which the user chooses their ends: where a clock or a trigger comes from, and to
// which terminals a signal is exported. Timing experts have one for each of their signals. `initialize` adds the
// attributes to the expert's map, and makes a deferred route when it is given a collector (tRoute.h).
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "kvrte2u/tTerminalOperationSpecifier.h"

namespace nKVMEX100
{

// The route of a signal that comes into the timing engine, from a source of the user's choice.
class tInputRouteExpert : public tRoute
{
public:
    // With onboardIsDefault, an empty source and "OnboardClock" mean the same as the attribute's default.
    tInputRouteExpert(uint32_t sourceID, bool onboardIsDefault) : source(sourceID), _onboardIsDefault(onboardIsDefault)
    {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);

    // Compiles the route between the terminals that were set, and moves it to a fast path if the source needs one. The
    // group is that of a filter through which the signal has to pass, or empty.
    void specify(uint32_t signalModifiers, tNarrowView passthroughGroup, tStatus2&);
    // Sets both terminals, and compiles a route without a filter.
    void route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2&);

    // Whether the name is one of those that stand for the onboard clock, if that is the default. Also true under an
    // error.
    bool isDefaultSource(tWideView name, tStatus2&) const;
    // Whether the name stands for the default source, or means the same terminal.
    bool matchesDefaultSource(tWideView name, tStatus2&) const;
    bool sourceAttributeMatchesDefault(tStatus2& status)
    {
        return matchesDefaultSource(source.getValue(status), status);
    }
    // Puts the device in front of the source that the attribute tells, so that users see a full name.
    void qualifySourceAttribute(tStatus2&);

    tTextAttribute source;

private:
    bool _onboardIsDefault;
};

// The route of a clock or of a trigger that acts at an edge. The user chooses the edge too.
class tEdgeInvertibleInputRouteExpert : public tInputRouteExpert
{
public:
    tEdgeInvertibleInputRouteExpert(uint32_t sourceID, uint32_t edgeID, bool onboardIsDefault = false)
        : tInputRouteExpert(sourceID, onboardIsDefault), edge(edgeID)
    {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);
    // Compiles the route, which inverts the signal when the user has chosen the falling edge.
    void specifyEdge(tNarrowView passthroughGroup, tStatus2&);

    tEnumAttribute edge;
};

// The route of a pause trigger, which acts by its level. The engine runs while the terminal is high, but the trigger
// says when to pause.
class tLevelInvertibleInputRouteExpert : public tInputRouteExpert
{
public:
    tLevelInvertibleInputRouteExpert();

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);
    // Compiles the route with the opposite of the given polarity.
    void route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2&);

    tEnumAttribute level;
};

// The route by which the user exports a signal of the timing engine to terminals.
class tOutputRouteExpert : public tRoute
{
public:
    explicit tOutputRouteExpert(uint32_t exportID) : terminals(exportID) {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);

    // Compiles a route from the engine's terminal to the given ones.
    void specifyExport(tWideView from, const tVector<tCaseInsensitiveWString>& to, uint32_t signalModifiers, tStatus2&);
    // Does the same for the terminals that the attribute names. Afterwards the attribute tells their full names, and no
    // empty ones.
    void exportToTerminals(tWideView from, uint32_t signalModifiers, tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

    tTextListAttribute terminals;

private:
    nKVRTE230::tTerminalOperationSpecifier _terminalOperation;
};

}
