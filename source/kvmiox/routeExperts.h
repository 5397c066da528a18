// Routes that hold the attributes by which the user chooses their ends: where a clock or a trigger comes from, and to
// which terminals a signal is exported. Each is deferred when it is given a collector.
#pragma once

#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"

namespace nKVMEX100
{

class tInputRouteExpert : public tRoute
{
public:
    // With onboardIsDefault, no source and "OnboardClock" count as the default one.
    tInputRouteExpert(uint32_t sourceID, bool onboardIsDefault) : source(sourceID), _onboardIsDefault(onboardIsDefault)
    {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);

    // Compiles between the terminals that were set, on the fast path if the source needs it. The group may be empty.
    void specify(uint32_t signalModifiers, tNarrowView passthroughGroup, tStatus2&);
    // Sets the terminals, and specifies without a group.
    void route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2&);

    bool isDefaultSource(tWideView name, tStatus2&) const;
    bool matchesDefaultSource(tWideView name, tStatus2&) const;
    bool sourceAttributeMatchesDefault(tStatus2& status)
    {
        return matchesDefaultSource(source.getValue(status), status);
    }
    // Puts the device in front of the attribute's current value.
    void qualifySourceAttribute(tStatus2&);

    tTextAttribute source;

private:
    bool _onboardIsDefault;
};

class tEdgeInvertibleInputRouteExpert : public tInputRouteExpert
{
public:
    tEdgeInvertibleInputRouteExpert(uint32_t sourceID, uint32_t edgeID, bool onboardIsDefault = false)
        : tInputRouteExpert(sourceID, onboardIsDefault), edge(edgeID)
    {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);
    // Inverted for the falling edge.
    void specifyEdge(tNarrowView passthroughGroup, tStatus2&);

    tEnumAttribute edge;
};

// The route of a pause trigger, whose terminal lets the engine run while it is high.
class tLevelInvertibleInputRouteExpert : public tInputRouteExpert
{
public:
    tLevelInvertibleInputRouteExpert();

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);
    // With the opposite polarity.
    void route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2&);

    tEnumAttribute level;
};

class tOutputRouteExpert : public tRoute
{
public:
    explicit tOutputRouteExpert(uint32_t exportID) : terminals(exportID) {}

    void initialize(const tExpertContext&, tMIOAttributeMap&, nKVMRX100::tDeferredRoutingSettings* collector,
                    tStatus2&);

    void specifyExport(tWideView from, const tVector<tCaseInsensitiveWString>& to, uint32_t signalModifiers, tStatus2&);
    // To the attribute's terminals, which it leaves there with their devices and without empty names.
    void exportToTerminals(tWideView from, uint32_t signalModifiers, tStatus2&);

    tTextListAttribute terminals;
};

}
