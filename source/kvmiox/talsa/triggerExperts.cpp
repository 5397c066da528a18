/*
 * Compiles the start, reference and pause trigger of an engine into routes, filter requests and,
 * for the start, a delay in ticks. The base class does the shared work and calls virtual methods
 * for what differs, such as the inversion of the signal or the source that stands in for a missing
 * trigger. Initialization comes first, since it keeps the context that later calls read.
 * Configuring then sets the ends of the routes, on which the filter specification relies. The
 * start trigger may also fire at a time, and then a sub-expert takes over its route.
 */
#include "kvmiox/talsa/triggerExperts.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/reportPlaces.h"
#include "kvmiox/routeUtils.h"
#include "numbers/values.h"

using nKVMRX100::tDeferredRoutingSettings;
namespace triggerType = values::triggerType;
namespace delayUnits = values::digitalWidthUnits;

namespace nKVMEX100
{

// What tells one of the three triggers from the others.
struct tTriggerExpert::tKind
{
    uint32_t typeID;
    uint32_t exportID;
    uint32_t terminalID;
    uint32_t filterID;
    // The one type that is routed from a signal of the user's. _configureRoutes takes any type but
    // this and none for an internal fault.
    int32_t digitalType;

    // The places that users know for the faults of this trigger: files and lines of the driver's own numbering.
    const char* sourceFile;
    uint32_t unknownTypeLine;
    uint32_t unknownFilterLine;
    tReportPlace noSource;

    // setSegment tells the start trigger by the address of its kind, so a trigger has to refer to
    // these objects and not to copies.
    static const tKind start, reference, pause;
};

constexpr tTriggerExpert::tKind tTriggerExpert::tKind::start{
    .typeID = attributes::startTriggerType,
    .exportID = attributes::startTriggerExportTerminals,
    .terminalID = attributes::startTriggerTerminal,
    .filterID = attributes::startTriggerFilterEnable,
    .digitalType = triggerType::digitalEdge,
    .sourceFile = "tStartTriggerExpert",
    .unknownTypeLine = 231,
    .unknownFilterLine = 497,
    .noSource = {"tEdgeTriggerExpert", 135},
};
constexpr tTriggerExpert::tKind tTriggerExpert::tKind::reference{
    .typeID = attributes::referenceTriggerType,
    .exportID = attributes::referenceTriggerExportTerminals,
    .terminalID = attributes::referenceTriggerTerminal,
    .filterID = attributes::referenceTriggerFilterEnable,
    .digitalType = triggerType::digitalEdge,
    .sourceFile = "tReferenceTriggerExpert",
    .unknownTypeLine = 104,
    .unknownFilterLine = 216,
    .noSource = {"tEdgeTriggerExpert", 135},
};
constexpr tTriggerExpert::tKind tTriggerExpert::tKind::pause{
    .typeID = attributes::pauseTriggerType,
    .exportID = attributes::pauseTriggerExportTerminals,
    .terminalID = attributes::pauseTriggerTerminal,
    .filterID = attributes::pauseTriggerFilterEnable,
    .digitalType = triggerType::digitalLevel,
    .sourceFile = "tPauseTriggerExpert",
    .unknownTypeLine = 102,
    .unknownFilterLine = 182,
    .noSource = {"tLevelTriggerExpert", 140},
};

// The input is a member of the derived class and isn't constructed yet when this runs. So its
// reference may be stored here, but nothing may be called on it.
tTriggerExpert::tTriggerExpert(const tKind& kind, tInputRouteExpert& input)
    : _type(kind.typeID), _export(kind.exportID), _kind(kind), _source(input), _terminal(kind.terminalID),
      _filter(kind.filterID)
{}

void tTriggerExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map, tWideView terminal,
                                tDeferredRoutingSettings& routes, tFilterLines& filterLines, tStatus2& status)
{
    if (status.isError()) return;
    // This has to be set before _initializeInput, whose overrides pass the context on to their
    // routes.
    _context = &context;
    map.addAttributes(listOf(&_type, &_terminal), status);
    map.addAttributes(_filter.attributeList(), status);
    _export.initialize(context, map, &routes, status);
    _initializeInput(map, routes, status);
    _terminal.setAllValues(fullTerminalName(context, context.device, terminal, status), status);
    _filter.initialize(filterLines, status);
}

// The start trigger crosses between the segments whenever both are used, the others only if they
// have a type. This reads the current type, so a change of type needs another call.
void tTriggerExpert::setSegment(uint32_t segment, bool bothSegments)
{
    // Both segments have to start together, even on a command.
    const bool crosses = bothSegments && (&_kind == &tKind::start || _type.currentValue != triggerType::none);
    for (tRoute* route : std::initializer_list<tRoute*>{&_source, &_export})
    {
        route->setSegment(segment);
        route->setCrossSegmentRouting(crosses);
    }
}

void tTriggerExpert::setTerminalName(tWideView name, tStatus2& status)
{
    _terminal.setValueIfChanged(fullTerminalName(*_context, _context->device, name, status), status);
}

// Sets both ends of the route before it asks for a filter, because the filter is given the same
// two ends. The route is specified last, when it is known whether the signal has to pass a group
// of filterable terminals.
void tTriggerExpert::routeUsersSource(tWideView terminal, tStatus2& status)
{
    const tCaseInsensitiveWString& source = _source.source.getValue(status);
    if (source.empty())
        report(status, statuses::triggerSourceEmpty, _kind.noSource.path, _kind.noSource.line)
            .attribute(reportItem::attributeID, _source.source.getID());
    _source.setSource(source, status);
    _source.setDestination(terminal, status);

    // Ends left from an earlier compile would otherwise remain where the filter is now off or sits
    // at the user's terminal.
    _filter.forgetEnds();
    tNarrowView group;
    // A terminal of the user's can have its filter right there. Any other source has to pass a line that can be
    // filtered.
    if (_filter.isEnabled(status) && !isFilterableUserTerminal(source, *_context, status))
    {
        _filter.setSource(_source.getSource(), status);
        _filter.setDestination(_source.getDestination(), status);
        group = _filter.passthroughGroup(status);
    }
    // The group is still empty if no filter is wanted or the terminal has its own, and the signal
    // then needs no detour.
    _specifyInput(group, status);
}

void tTriggerExpert::_configureRoutes(tEnumAttribute& timingType, tWideView terminal, tStatus2& status)
{
    const int32_t type = getType(status);
    if (type == triggerType::none)
        _routeIdleSource(terminal, status);
    else if (type != _kind.digitalType)
        report(status, statuses::internalFault, _kind.sourceFile, _kind.unknownTypeLine);
    else
    {
        routeUsersSource(terminal, status);
        if (timingType.getValue(status) == values::sampleTimingType::onDemand)
            report(status, statuses::triggerNeedsSampleClock, "tTriggerExpert", 115)
                .attributeWithValue(_type.getID(), type)
                .attributeWithValue(timingType.getID(), timingType.currentValue);
    }
    _export.exportToTerminals(terminal, 0, status);
}

// Needs the destination that routeUsersSource has set, so it belongs after configuring. A trigger
// without a signal gives its filter back, which matters when an earlier compile had one and the
// type has changed since.
void tTriggerExpert::buildFilterLineSpecification(tStatus2& status)
{
    const int32_t type = getType(status);
    if (type == _kind.digitalType)
        _filter.specifyForEngine(_source.source, _source.getDestination(), status);
    else if (type == triggerType::none || _startsAtTime())
        _filter.release(status);
    else
        report(status, statuses::internalFault, _kind.sourceFile, _kind.unknownFilterLine);
}

void tTriggerExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    addInTurn(step, list, status, _source, _export);
}

void tEdgeTriggerExpert::_initializeInput(tMIOAttributeMap& map, tDeferredRoutingSettings& routes, tStatus2& status)
{
    _input.initialize(*_context, map, &routes, status);
}

void tEdgeTriggerExpert::_specifyInput(tNarrowView passthroughGroup, tStatus2& status)
{
    _input.specifyEdge(passthroughGroup, status);
}

// Without a trigger the engine begins at the command to start.
void tEdgeTriggerExpert::_routeIdleSource(tWideView terminal, tStatus2& status)
{
    _input.route(terminalNames::software, terminal, 0, status);
}

tStartTriggerExpert::tStartTriggerExpert()
    : tEdgeTriggerExpert(tKind::start, attributes::startTriggerDigitalSource, attributes::startTriggerDigitalEdge)
{}

void tStartTriggerExpert::_initializeInput(tMIOAttributeMap& map, tDeferredRoutingSettings& routes, tStatus2& status)
{
    // Kept for setEngineTerminal, which writes into this record the engine that a "?" stands for.
    _routes = &routes;
    tEdgeTriggerExpert::_initializeInput(map, routes, status);
    map.addAttributes(listOf(&_delay, &_delayUnits), status);
    // The time trigger works on _input, so the base has to initialize that first. On a chassis
    // that keeps no time it stays uninitialized, which is why its other uses are guarded by the
    // same test.
    if (_context->keepsTime()) _timeTrigger.initialize(*_context, map, _input, routes, status);
}

bool tStartTriggerExpert::_startsAtTime() const
{
    // If the type is a time but the chassis keeps none, this is false. _configureRoutes then meets
    // a type it doesn't know and reports an internal fault.
    return _type.currentValue == triggerType::time && _context->keepsTime();
}

void tStartTriggerExpert::setEngineTerminal(tWideView name, tDeferredEnd source, tStatus2& status)
{
    if (status.isError()) return;
    _input.setDestination(name, status);

    // A "?" in the source is then a time trigger of the chassis, otherwise an engine.
    if (_startsAtTime())
        _timeTrigger.attach(status);
    else
    {
        // An earlier compile may have attached the time trigger, and the type may have changed to
        // an edge or none since.
        releaseTimeTrigger(status);
        _routes->sourceDriverID = source.settingsID;
        _routes->sourceNameKind = source.kind;
    }
    setTerminalName(name, status);
}

void tStartTriggerExpert::releaseTimeTrigger(tStatus2& status)
{
    if (_context->keepsTime()) _timeTrigger.detach(status);
}

uint32_t tStartTriggerExpert::configure(tEnumAttribute& timingType, const tClocks& clocks, tWideView terminal,
                                        tStatus2& status)
{
    if (_startsAtTime())
    {
        // The route may have been that of an edge.
        _input.forgetPolarity(status);
        _input.forgetPassthroughGroup(status);
        _timeTrigger.configureRoute(status);
        _export.exportToTerminals(terminal, 0, status);
    }
    else
        _configureRoutes(timingType, terminal, status);
    // A clock from a terminal excludes a delay that is set, but coerceDelay still runs, since an
    // engine needs a count of ticks even when no delay was asked for.
    if (clocks.routedSource) refuseDelay(*clocks.routedSource, status);
    return coerceDelay(clocks, status);
}

// What counts is whether the delay or its units are set, not their values, so even a delay of 0
// conflicts. The report names just those that are set.
void tStartTriggerExpert::refuseDelay(tTextAttribute& routedSource, tStatus2& status)
{
    const bool hasDelay = isSet(_delay);
    const bool hasUnits = isSet(_delayUnits);
    if (!hasDelay && !hasUnits) return;
    auto explanation = report(status, statuses::startDelayConflict, tKind::start.sourceFile, 258);
    explanation.attributeWithValue(routedSource.getID(), routedSource.currentValue);
    if (hasDelay) explanation.attributeWithValue(_delay.getID(), _delay.currentValue);
    if (hasUnits) explanation.attributeWithValue(_delayUnits.getID(), _delayUnits.currentValue);
}

// Converts the delay to ticks, checks it against the engine's limits and writes back the delay
// that whole ticks really give. With a timebase of 1 MHz and a sample rate of 1 kHz, 2 periods are
// 2 * 1000000 / 1000 = 2000 ticks. A delay in ticks has both rates at 1 and stays as it is, apart
// from rounding.
uint32_t tStartTriggerExpert::coerceDelay(const tClocks& clocks, tStatus2& status)
{
    const char* sourceFile = tKind::start.sourceFile;
    const int32_t units = _delayUnits.getValue(status);
    const bool inSeconds = units == delayUnits::seconds;
    const bool inPeriods = units == delayUnits::sampleClockPeriods;
    if (!inSeconds && !inPeriods && units != delayUnits::timebaseTicks)
        report(status, statuses::unknownValue, sourceFile, 300);
    // Seconds and periods can't be turned into ticks without the timebase's rate, while a delay in
    // ticks does without it.
    if ((inSeconds || inPeriods) && !clocks.timebaseRate.isSet())
        report(status, statuses::delayNeedsTimebaseRate, sourceFile, inSeconds ? 284 : 269);

    // One unit of the delay is tickRate / unitRate ticks.
    const double tickRate = inSeconds || inPeriods ? clocks.timebaseRate.getValue(status) : 1;
    const double unitRate = inPeriods ? clocks.sampleRate.getValue(status) : 1;
    // The inverse of the conversion below, used for the limits in the reports and for the coerced
    // value: 2000 ticks in the example above give 1000 * 2000 / 1000000 = 2 periods again.
    const auto delayOf = [&](uint32_t ticks) { return unitRate * ticks / tickRate; };
    // The current value is what an earlier timebase made of it.
    const double delay = _delay.userDesiredValue;
    // Leaves before the division, as the rates may be unusable once something was reported.
    if (status.isError()) return 0;

    const double exact = delay * tickRate / unitRate;
    // Written as a negation so that a NaN, for which every comparison is false, is refused here as
    // well.
    if (!(exact >= clocks.delayTicks.least))
        report(status, statuses::startDelayTooShort, sourceFile, 318)
            .attributeWithValue(_delay.getID(), delay)
            .item(reportItem::minimum, delayOf(clocks.delayTicks.least));
    if (exact > clocks.delayTicks.most)
        report(status, statuses::startDelayTooLong, sourceFile, 329)
            .attributeWithValue(_delay.getID(), delay)
            .item(reportItem::maximum, delayOf(clocks.delayTicks.most));

    // A delay in seconds is rounded up to whole ticks. What lies beyond eight decimals is an error of the computation,
    // and must not cost another tick.
    const uint32_t ticks = inSeconds ? ceilToInteger(std::floor(exact / 1e-8) * 1e-8) : floorToUInt32(exact);
    // With a timebase of 100 MHz, 25 ns are 2.5 ticks, which become 3, and the attribute then
    // reads 30 ns. In the other units a fraction is dropped, so 2.5 ticks become 2.
    _delay.setValueIfChanged(delayOf(ticks), status);
    return status.isError() ? 0 : ticks;
}

// Lets a caller treat the delay like a period when it looks for a timebase: 0.01 seconds answer
// 100 Hz, and 2 periods at 1 kHz answer 500 Hz.
f64k tStartTriggerExpert::getDelayRate(f64k sampleRate, tStatus2& status)
{
    const int32_t units = _delayUnits.getValue(status);
    const double delay = _delay.userDesiredValue;
    if (status.isError()) return {};
    if (units == delayUnits::sampleClockPeriods) return sampleRate / delay;
    return units == delayUnits::seconds ? 1 / delay : f64k();
}

// The base's method isn't virtual, so this one hides it. It has to be called on a
// tStartTriggerExpert, or a start at a time would get the operations of an ordinary route.
void tStartTriggerExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (_startsAtTime())
        _timeTrigger.addControlOperations(step, list, status);
    else
        tTriggerExpert::addControlOperations(step, list, status);
}

tReferenceTriggerExpert::tReferenceTriggerExpert()
    : tEdgeTriggerExpert(tKind::reference, attributes::referenceTriggerDigitalSource,
                         attributes::referenceTriggerDigitalEdge)
{}

void tReferenceTriggerExpert::_initializeInput(tMIOAttributeMap& map, tDeferredRoutingSettings& routes,
                                               tStatus2& status)
{
    tEdgeTriggerExpert::_initializeInput(map, routes, status);
    map.addAttribute(_pretriggerSamples, status);
}

void tReferenceTriggerExpert::configure(tEnumAttribute& timingType, tEnumAttribute& acquisitionType, tWideView terminal,
                                        tStatus2& status)
{
    _configureRoutes(timingType, terminal, status);
    // Without a trigger any acquisition type will do. With one, the task has to be finite.
    if (getType(status) != triggerType::none && acquisitionType.getValue(status) != values::acquisitionType::finite)
        report(status, statuses::referenceTriggerNeedsFinite, tKind::reference.sourceFile, 117)
            .attributeWithValue(_type.getID(), _type.currentValue)
            .attributeWithValue(acquisitionType.getID(), acquisitionType.currentValue);
    setTerminalName(terminal, status);
}

uint32_t tReferenceTriggerExpert::getPretriggerSamples(tStatus2& status)
{
    // The attribute may hold a count although there is no trigger, so the type decides first.
    const uint32_t samples = getType(status) == triggerType::none ? 0 : _pretriggerSamples.getValue(status);
    return status.isError() ? 0 : samples;
}

tPauseTriggerExpert::tPauseTriggerExpert() : tTriggerExpert(tKind::pause, _input) {}

void tPauseTriggerExpert::_initializeInput(tMIOAttributeMap& map, tDeferredRoutingSettings& routes, tStatus2& status)
{
    _input.initialize(*_context, map, &routes, status);
}

// The engine runs while its terminal is high, so a pause while the source is high needs the signal inverted.
void tPauseTriggerExpert::_specifyInput(tNarrowView passthroughGroup, tStatus2& status)
{
    // If it pauses at high, a high source arrives inverted as low and holds the engine. If it
    // pauses at low, a low source does so unchanged. Any level but low is treated as high.
    const bool pausesWhenLow = _input.level.getValue(status) == values::level::low;
    _input.specify(pausesWhenLow ? 0 : signalModifier::inverted, passthroughGroup, status);
}

// Without a trigger the terminal has to stay high, or the engine would never run.
void tPauseTriggerExpert::_routeIdleSource(tWideView terminal, tStatus2& status)
{
    _input.route(terminalNames::high, terminal, 0, status);
}

void tPauseTriggerExpert::configure(tEnumAttribute& timingType, tWideView terminal, tStatus2& status)
{
    _configureRoutes(timingType, terminal, status);
    // The start trigger's terminal is told in setEngineTerminal. This trigger and the reference
    // trigger learn theirs with each configure, so they update it here.
    setTerminalName(terminal, status);
}

}
