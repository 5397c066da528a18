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
// What a row leaves open, the expert sets on the route before it compiles it. Compiling fills a record; the connection
// itself is made when the task is committed.
//
// A deferred route begins or ends at a timing engine or line that nobody has chosen yet. It goes into a record that all
// such routes of the expert share, the collector. When the task is committed, that record's supervisor asks which
// engine it is, and makes the routes.
#pragma once

#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmiox/controlLists.h"
#include "kvmiox/tTerminalNameBuilder.h"

namespace nKVMEX100
{

// Where a route begins or ends. Rows make it by the functions below.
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
    uint32_t attributeID = 0; // An error about this end names the attribute.
};

// The terminal of that name in the module's slot, such as "Slot2/Timer".
constexpr tRouteEnd inSlot(tWideView name)
{
    return {tRouteEnd::tKind::slot, name};
}
// A terminal of the chassis, also in the route of a module.
constexpr tRouteEnd onChassis(tWideView name)
{
    return {tRouteEnd::tKind::chassis, name};
}
// A terminal of the device that the expert stands for.
constexpr tRouteEnd onDevice(tWideView name)
{
    return {tRouteEnd::tKind::device, name};
}
// The terminals that an attribute names when the route is compiled. A source needs an attribute with one text, and
// destinations one with a list of texts.
constexpr tRouteEnd valueOf(uint32_t attributeID)
{
    return {tRouteEnd::tKind::attribute, {}, attributeID};
}
// An end that the expert sets itself, by what this attribute says. An error about the end names the attribute.
constexpr tRouteEnd chosenBy(uint32_t attributeID)
{
    return {tRouteEnd::tKind::open, {}, attributeID};
}

// Whether a route inverts its signal. Rows make it by the functions below.
struct tRoutePolarity
{
    enum class tRule : uint8_t
    {
        open, // The signal isn't inverted until the expert says so.
        inverted,
        invertedIfFalling,
        invertedUnlessFalling
    };

    tRule rule = tRule::open;
    uint32_t attributeID = 0;
};

inline constexpr tRoutePolarity alwaysInverted{tRoutePolarity::tRule::inverted};
// Inverts the signal while the edge attribute says "falling".
constexpr tRoutePolarity invertedIfFalling(uint32_t edgeID)
{
    return {tRoutePolarity::tRule::invertedIfFalling, edgeID};
}
// Inverts the signal while the edge attribute says "rising".
constexpr tRoutePolarity invertedUnlessFalling(uint32_t edgeID)
{
    return {tRoutePolarity::tRule::invertedUnlessFalling, edgeID};
}
// A polarity that the expert sets itself, by what this attribute says. An error about it names the attribute.
constexpr tRoutePolarity polarityChosenBy(uint32_t attributeID)
{
    return {tRoutePolarity::tRule::open, attributeID};
}

// What never changes about a route.
struct tRouteRow
{
    // A deferred route may have terminals with a "?" in their names. It needs a collector. A destination of the user's
    // choice makes it an export, which begins at the chassis's own engine, whomever the collector asks for sources.
    bool deferred = false;
    // Has names without a device mean terminals of the chassis, also in a module's route.
    bool defaultsToChassis = false;
    tRouteEnd source{};
    tRouteEnd destination{};
    tRoutePolarity polarity{};
    // Makes it an error when the destination is the source. Without this such a route just connects nothing.
    bool refusesIdenticalTerminals = false;
};

// One connection between terminals. On a backplane of two segments it may also connect the same signal in the other
// segment, by a second route, its *bridge*.
//
// Context, attributes and collector have to outlive the route. Before it is initialized it has nothing to release and
// no control operations, and any other call reports missingObject.
class tRoute
{
public:
    tRoute() = default;
    tRoute(tRoute&&) = default;
    tRoute& operator=(tRoute&&) = default;

    // The attributes may be null for a row that reads none. The route starts in the segment of the context's module,
    // and that of a chassis in the first.
    void initialize(const tExpertContext&, const tRouteRow&, nKVEXL200::iAttributeProvider*, tStatus2&);
    void initialize(const tExpertContext& context, const tRouteRow& row, tStatus2& status)
    {
        initialize(context, row, nullptr, status);
    }
    bool isInitialized() const { return _context != nullptr; }

    // Names the record into which a deferred route enters itself when it is compiled or released.
    void setCollector(nKVMRX100::tDeferredRoutingSettings& collector) { _collector = &collector; }
    // Puts the terminals that are set from now on into this segment. Those that were set before stay where they are.
    void setSegment(uint32_t segment) { _segment = segment; }
    // Has clocks, triggers and sync pulses also go to the terminal of the same name in the other segment. A task with
    // modules in both segments needs that.
    void setCrossSegmentRouting(bool on) { _crossesSegments = on; }

    // Names the device to which terminals belong whose names don't begin with one.
    void setDefaultDevice(const tGUID&, tStatus2&);
    void setSource(tWideView, tStatus2&);
    void setDestination(tWideView, tStatus2&);
    // An empty list, or one of empty names, makes a route that connects nothing.
    void setDestinations(const tVector<tCaseInsensitiveWString>&, tStatus2&);
    void setSignalModifiers(uint32_t, tStatus2&);
    void setInverted(bool inverted, tStatus2& status)
    {
        setSignalModifiers(inverted ? signalModifier::inverted : 0, status);
    }
    // Has the signal pass one terminal of the group on its way, which is how it comes through a filter. This also
    // changes a route that is compiled already.
    void setPassthroughTerminalGroupName(tNarrowView, tStatus2&);
    void setErrorOnIdenticalTerminals(bool, tStatus2&);
    // An error about polarity, source or destination names the attribute that was attached to it last.
    // tRouteOptions::noAttribute has it name none.
    void attachAttributeToPolarity(int32_t id, tStatus2&);
    void attachAttributeToSource(int32_t id, tStatus2&);
    void attachAttributeToDestination(int32_t id, tStatus2&);

    // The full names of the terminals that setSource and setDestination were given, with device and segment.
    const tCaseInsensitiveWString& getSource() const { return _fullSource; }
    const tCaseInsensitiveWString& getDestination() const { return _fullDestination; }

    // Sets the ends and the polarity that the row gives, and then fills the record. Call it again after a change.
    void compile(tStatus2&);
    // Sets both ends, and compiles.
    void compile(tWideView source, tWideView destination, tStatus2&);
    void release(tStatus2&);
    // These take back what was set beside the terminals, for a signal of another kind, or one without a filter.
    void forgetPolarity(tStatus2&);
    void forgetPolarityAndAttributes(tStatus2&);
    void forgetPassthroughGroup(tStatus2&);

    // A deferred route has none: its record's operations make it and take it down.
    void addControlOperations(tStep, tControlList&, tStatus2&) const;

protected:
    const tExpertContext& _expertContext() const { return *_context; }
    bool _checkInitialized(tStatus2&) const;
    // The destination as setDestination was given it, without device and segment.
    const tCaseInsensitiveWString& _givenDestination() const { return _destination; }

private:
    using tSharedRoute = nKVMRX100::tSharedRoute;

    tTerminalNameBuilder names() const { return {*_context, _segment, _defaultDevice}; }
    tCaseInsensitiveWString nameOf(const tRouteEnd&, tStatus2&) const;
    tCaseInsensitiveWString prepareDestination(tWideView, tStatus2&);
    void applyRow(tStatus2&);
    void compileBridge(tStatus2&);
    void compileLeg(const tSharedRoute&, tStatus2&);
    void releaseLeg(const tSharedRoute&, tStatus2&);
    void collect(const tSharedRoute&, tStatus2&);

    const tExpertContext* _context = nullptr;
    nKVEXL200::iAttributeProvider* _attributes = nullptr;
    nKVMRX100::tDeferredRoutingSettings* _collector = nullptr;
    tRouteRow _row;
    tGUID _defaultDevice;
    uint32_t _segment = 0;
    bool _crossesSegments = false;
    bool _bridgeIsUsed = false;

    tSharedRoute _primary;
    // The route into the other segment. It is empty on a backplane of one segment.
    tSharedRoute _bridge;
    // These two are the names that were given, and the two after them have device and segment.
    tCaseInsensitiveWString _source;
    tCaseInsensitiveWString _destination;
    tCaseInsensitiveWString _fullSource;
    tCaseInsensitiveWString _fullDestination;
    // The given destinations that are terminals of the chassis: only these can have a twin in the other segment.
    tVector<tCaseInsensitiveWString> _chassisDestinations;
};

// The routes of one expert. The hardware makes them in the order of their rows, and takes them down the other way
// round. The expert knows each by the index of its row.
class tRouteSet
{
public:
    using tIndexes = std::initializer_list<size_t>;

    // Appends a route for each row, so that several tables can make one set.
    void initialize(const tExpertContext&, std::span<const tRouteRow>, nKVEXL200::iAttributeProvider*, tStatus2&);

    // When initialize failed before it made the route, the answer is one that reports missingObject on any use.
    tRoute& operator[](size_t index) { return index < _routes.size() ? _routes[index] : _missing; }

    // These three set the same for every route.
    void setCollector(nKVMRX100::tDeferredRoutingSettings&);
    void setSegment(uint32_t);
    void setCrossSegmentRouting(bool);

    // Compiles the listed routes, in the order of the list.
    void compile(tIndexes, tStatus2&);
    // Releases the listed routes.
    void release(tIndexes, tStatus2&);
    // Compiles all routes, from the first row to the last.
    void compile(tStatus2&);
    void release(tStatus2&);

    void addControlOperations(tStep, tControlList&, tStatus2&) const;

private:
    tVector<tRoute> _routes;
    tRoute _missing;
};

}
