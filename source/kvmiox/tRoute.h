// The routes of an expert. It says once, in a row for each, what never changes about them:
//
//     enum { slotTimer, clock };
//     constexpr tRouteRow rows[] = {
//         {.source = inSlot(u"Timer"), .destination = inSlot(u"Interrupt")},
//         {.deferred = true, .source = valueOf(attributes::sampleClockSource), .destination = inSlot(u"Timer"),
//          .polarity = invertedIfFalling(attributes::sampleClockActiveEdge)}};
//
//     _routes.initialize(context, rows, &attributeMap, status);
//     _routes[clock].setCollector(deferredRoutes.settings);
//     _routes.compile({slotTimer, clock}, status);
//
// What a row leaves open, the expert sets on the route before it compiles it.
#pragma once

#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

struct tRouteEnd
{
    enum class tKind : uint8_t
    {
        open,
        slot,
        chassis,
        device,
        attribute
    };

    tKind kind = tKind::open;
    tWideView name{};
    uint32_t attributeID = 0; // an error about this end names it
};

// The terminal "Slot2/name" of the module's slot, one of the chassis, and one of the context's own device.
constexpr tRouteEnd inSlot(tWideView name)
{
    return {tRouteEnd::tKind::slot, name};
}
constexpr tRouteEnd onChassis(tWideView name)
{
    return {tRouteEnd::tKind::chassis, name};
}
constexpr tRouteEnd onDevice(tWideView name)
{
    return {tRouteEnd::tKind::device, name};
}
// The current value of an attribute: a text for a source, a list of texts for the destinations.
constexpr tRouteEnd valueOf(uint32_t attributeID)
{
    return {tRouteEnd::tKind::attribute, {}, attributeID};
}
// Left open, but what the expert sets follows from this attribute.
constexpr tRouteEnd chosenBy(uint32_t attributeID)
{
    return {tRouteEnd::tKind::open, {}, attributeID};
}

struct tRoutePolarity
{
    enum class tRule : uint8_t
    {
        open, // not inverted until the expert says so
        inverted,
        invertedIfFalling,
        invertedUnlessFalling
    };

    tRule rule = tRule::open;
    uint32_t attributeID = 0;
};

inline constexpr tRoutePolarity alwaysInverted{tRoutePolarity::tRule::inverted};
// By the current value of an edge attribute.
constexpr tRoutePolarity invertedIfFalling(uint32_t edgeID)
{
    return {tRoutePolarity::tRule::invertedIfFalling, edgeID};
}
constexpr tRoutePolarity invertedUnlessFalling(uint32_t edgeID)
{
    return {tRoutePolarity::tRule::invertedUnlessFalling, edgeID};
}
constexpr tRoutePolarity polarityChosenBy(uint32_t attributeID)
{
    return {tRoutePolarity::tRule::open, attributeID};
}

struct tRouteRow
{
    // Made by the supervisor of its collector, so that its terminals may have a "?" in their names.
    bool deferred = false;
    // In a module's route, a name without a device is the chassis's instead of the module's.
    bool defaultsToChassis = false;
    tRouteEnd source{};
    tRouteEnd destination{};
    tRoutePolarity polarity{};
    // A destination that is the source is an error. Otherwise it just needs no connection.
    bool refusesIdenticalTerminals = false;
};

// Context, attributes and collector have to outlive a route. One that isn't initialized has no operations; anything
// else is missingObject.
class tRoute
{
public:
    tRoute() = default;
    tRoute(tRoute&&) = default;
    tRoute& operator=(tRoute&&) = default;

    // Only a row that reads attributes needs them. The route starts in the segment of the context's module, or the
    // first.
    void initialize(const tExpertContext&, const tRouteRow&, nKVEXL200::iAttributeProvider*, tStatus2&);
    void initialize(const tExpertContext& context, const tRouteRow& row, tStatus2& status)
    {
        initialize(context, row, nullptr, status);
    }
    bool isInitialized() const { return _context != nullptr; }

    // The record that a deferred route enters itself in when it is compiled.
    void setCollector(nKVMRX100::tDeferredRoutingSettings& collector) { _collector = &collector; }
    // For the terminals that are set from now on.
    void setSegment(uint32_t segment) { _segment = segment; }
    // Whether clocks, triggers and sync pulses also go to their destination's twin in the other segment.
    void setCrossSegmentRouting(bool on) { _crossesSegments = on; }

    void setDefaultDevice(const tGUID&, tStatus2&);
    void setSource(tWideView, tStatus2&);
    void setDestination(tWideView, tStatus2&);
    // With none, the route connects nothing.
    void setDestinations(const tVector<tCaseInsensitiveWString>&, tStatus2&);
    void setSignalModifiers(uint32_t, tStatus2&);
    void setInverted(bool inverted, tStatus2& status)
    {
        setSignalModifiers(inverted ? signalModifier::inverted : 0, status);
    }
    // The signal has to pass one terminal of the group. This also counts for a route that is compiled already.
    void setPassthroughTerminalGroupName(tNarrowView, tStatus2&);
    void setErrorOnIdenticalTerminals(bool, tStatus2&);
    // tRouteOptions::noAttribute detaches.
    void attachAttributeToPolarity(int32_t id, tStatus2&);
    void attachAttributeToSource(int32_t id, tStatus2&);
    void attachAttributeToDestination(int32_t id, tStatus2&);

    // With device and segment, as setSource and setDestination left them.
    const tCaseInsensitiveWString& getSource() const { return _fullSource; }
    const tCaseInsensitiveWString& getDestination() const { return _fullDestination; }

    // Sets what the row says first.
    void compile(tStatus2&);
    void compile(tWideView source, tWideView destination, tStatus2&);

    // A deferred route has none: its record's operations make it and take it down.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

protected:
    const tExpertContext& _expertContext() const { return *_context; }
    bool _checkInitialized(tStatus2&) const;
    // As it was given.
    const tCaseInsensitiveWString& _givenDestination() const { return _destination; }

private:
    using tSharedRoute = nKVMRX100::tSharedRoute;

    tTerminalNameBuilder names() const { return {*_context, _segment, _defaultDevice}; }
    tCaseInsensitiveWString nameOf(const tRouteEnd&, tStatus2&) const;
    tCaseInsensitiveWString prepareDestination(tWideView, tStatus2&);
    void applyRow(tStatus2&);
    void compileBridge(tStatus2&);
    void compileLeg(const tSharedRoute&, tStatus2&);

    const tExpertContext* _context = nullptr;
    nKVEXL200::iAttributeProvider* _attributes = nullptr;
    nKVMRX100::tDeferredRoutingSettings* _collector = nullptr;
    tRouteRow _row;
    tGUID _defaultDevice;
    uint32_t _segment = 0;
    bool _crossesSegments = false;
    bool _bridgeIsUsed = false;

    tSharedRoute _primary;
    // Into the other segment; only on a backplane that has one.
    tSharedRoute _bridge;
    tCaseInsensitiveWString _source;
    tCaseInsensitiveWString _destination;
    tCaseInsensitiveWString _fullSource;
    tCaseInsensitiveWString _fullDestination;
    tVector<tCaseInsensitiveWString> _chassisDestinations;
};

// Routes that are made in the order of their rows, and taken down the other way round. Each is known by its row's
// index.
class tRouteSet
{
public:
    using tIndexes = std::initializer_list<size_t>;

    // Appends a route for each row.
    void initialize(const tExpertContext&, std::span<const tRouteRow>, nKVEXL200::iAttributeProvider*, tStatus2&);

    // Where initialize didn't get that far, a route that isn't initialized.
    tRoute& operator[](size_t index) { return index < _routes.size() ? _routes[index] : _missing; }

    // For all of them.
    void setCollector(nKVMRX100::tDeferredRoutingSettings&);
    void setSegment(uint32_t);
    void setCrossSegmentRouting(bool);

    // Those that are listed, in that order.
    void compile(tIndexes, tStatus2&);
    // All, first to last.
    void compile(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    tVector<tRoute> _routes;
    tRoute _missing;
};

}
