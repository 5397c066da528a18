#include "kvmiox/tRoute.h"

#include "numbers/values.h"

using nKVMRX100::tRouteOperations;
using nKVMRX100::tSharedRoute;

namespace nKVMEX100
{
namespace
{

using tEndKind = tRouteEnd::tKind;
using tRule = tRoutePolarity::tRule;

void addOperationOf(const tSharedRoute& leg, decltype(&tRouteOperations::commit) which, tControlList& list,
                    tStatus2& status)
{
    if (!leg || !leg->liveSpecifier()) return;
    if (const auto operation = leg->operations(status).*which) list.add(*operation, status);
}

}

void tRoute::initialize(const tExpertContext& context, const tRouteRow& row, nKVEXL200::iAttributeProvider* attributes,
                        tStatus2& status)
{
    if (!context.isOpen()) report(status, statuses::missingObject);
    if (status.isError()) return;
    *this = tRoute();
    _primary = tSharedRoute::create(status);
    if (context.chassisCaps().segments > 1) _bridge = tSharedRoute::create(status);
    if (status.isError()) return;
    // The user chooses the destinations only of what the chassis itself exports. A bridge begins where the route ends.
    _primary->startsAtOwnEngine = row.destination.attributeID != 0;
    if (_bridge) _bridge->startsAtOwnEngine = true;

    _context = &context;
    _attributes = attributes;
    _row = row;
    _segment = context.device == context.chassis ? 0 : context.segment();
    if (!row.deferred) _primary->createRouteSpecifier(*context.task, status);
    if (!row.deferred && _bridge) _bridge->createRouteSpecifier(*context.task, status);
    setDefaultDevice(row.defaultsToChassis ? context.chassis : context.device, status);
    if (row.polarity.attributeID) attachAttributeToPolarity(static_cast<int32_t>(row.polarity.attributeID), status);
    if (row.source.attributeID) attachAttributeToSource(static_cast<int32_t>(row.source.attributeID), status);
    if (row.destination.attributeID)
        attachAttributeToDestination(static_cast<int32_t>(row.destination.attributeID), status);
    if (row.refusesIdenticalTerminals) setErrorOnIdenticalTerminals(true, status);
    // Some experts initialize a route when they first need it. After an error they will try again, and have to find it
    // as it was.
    if (status.isError()) *this = tRoute();
}

void tRoute::setDefaultDevice(const tGUID& device, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _defaultDevice = device;
    _primary->defaultDevice.set(device);
    if (_bridge) _bridge->defaultDevice.set(device);
}

void tRoute::setSource(tWideView name, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _source.assign(name);
    tCaseInsensitiveWString inSegment = _source;
    names().addSegmentPrefix(inSegment, status);
    _fullSource = fullTerminalName(*_context, _defaultDevice, inSegment, status);
    _primary->setSource(inSegment, status);
}

void tRoute::setDestination(tWideView name, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _chassisDestinations.clear();
    _destination.assign(name);
    const tCaseInsensitiveWString inSegment = prepareDestination(_destination, status);
    _fullDestination = fullTerminalName(*_context, _defaultDevice, inSegment, status);
    _primary->setDestination(inSegment, status);
}

void tRoute::setDestinations(const tVector<tCaseInsensitiveWString>& given, tStatus2& status)
{
    if (!_checkInitialized(status) || !checkAllocation(given, status)) return;
    _chassisDestinations.clear();
    tVector<tCaseInsensitiveWString> inSegment;
    // An attribute that names no terminal holds one empty name.
    for (const tCaseInsensitiveWString& name : given)
        if (!name.empty()) inSegment.append(prepareDestination(name, status));
    if (checkAllocation(inSegment, status)) _primary->setDestinations(inSegment, status);
}

void tRoute::setSignalModifiers(uint32_t modifiers, tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.signalModifiers.set(modifiers);
}

void tRoute::setPassthroughTerminalGroupName(tNarrowView group, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _primary->options.passthroughGroup.set(tNarrowString(group));
    checkAllocation(_primary->options.passthroughGroup.value, status);
    if (auto* live = _primary->liveSpecifier()) live->setPassthroughTerminalGroupName(group, status);
}

void tRoute::setErrorOnIdenticalTerminals(bool on, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _primary->options.refusesIdenticalTerminals.set(on);
    if (_bridge) _bridge->options.refusesIdenticalTerminals.set(on);
}

void tRoute::attachAttributeToPolarity(int32_t id, tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.polarityAttribute.set(id);
}

void tRoute::attachAttributeToSource(int32_t id, tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.sourceAttribute.set(id);
}

void tRoute::attachAttributeToDestination(int32_t id, tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.destinationAttribute.set(id);
}

void tRoute::compile(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    applyRow(status);
    compileLeg(_primary, status);
    compileBridge(status);
}

void tRoute::compile(tWideView source, tWideView destination, tStatus2& status)
{
    setSource(source, status);
    setDestination(destination, status);
    compile(status);
}

void tRoute::release(tStatus2& status)
{
    if (!isInitialized()) return;
    releaseLeg(_primary, status);
    if (_bridgeIsUsed) releaseLeg(_bridge, status);
}

void tRoute::forgetPolarity(tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.signalModifiers.takeBack();
}

void tRoute::forgetPolarityAndAttributes(tStatus2& status)
{
    forgetPolarity(status);
    if (!_checkInitialized(status)) return;
    nKVMRX100::tRouteOptions& options = _primary->options;
    options.polarityAttribute.takeBack(options.noAttribute);
    options.sourceAttribute.takeBack(options.noAttribute);
}

void tRoute::forgetPassthroughGroup(tStatus2& status)
{
    if (_checkInitialized(status)) _primary->options.passthroughGroup.takeBack();
}

void tRoute::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    const auto add = [&](const auto& route, auto operation) { addOperationOf(route, operation, list, status); };
    if (step == tStep::commit)
    {
        if (_bridgeIsUsed) add(_bridge, &tRouteOperations::commit);
        add(_primary, &tRouteOperations::commit);
    }
    if (step == tStep::uncommit)
    {
        add(_primary, &tRouteOperations::uncommit);
        if (_bridgeIsUsed) add(_bridge, &tRouteOperations::uncommit);
    }
}

bool tRoute::_checkInitialized(tStatus2& status) const
{
    if (!isInitialized()) report(status, statuses::missingObject);
    return !status.isError();
}

tCaseInsensitiveWString tRoute::nameOf(const tRouteEnd& end, tStatus2& status) const
{
    if (end.kind == tEndKind::slot) return slotTerminal(*_context, end.name, status);
    if (end.kind == tEndKind::attribute)
        return valueOfAttribute<tCaseInsensitiveWString>(*_attributes, end.attributeID, status);
    const tGUID& device = end.kind == tEndKind::chassis ? _context->chassis : _context->device;
    return fullTerminalName(*_context, device, end.name, status);
}

// Answers the name with its segment. On two segments it also notes terminals of the chassis, for compileBridge.
tCaseInsensitiveWString tRoute::prepareDestination(tWideView name, tStatus2& status)
{
    tCaseInsensitiveWString inSegment(name);
    if (!checkAllocation(inSegment, status) || !_bridge) return inSegment;
    tGUID owner;
    tNarrowString local;
    _context->terminals->splitTerminalNameForDevice(name, _defaultDevice, owner, local, status);
    if (owner == _context->chassis) _chassisDestinations.append(inSegment);
    checkAllocation(_chassisDestinations, status);
    names().addSegmentPrefix(inSegment, status);
    return inSegment;
}

void tRoute::applyRow(tStatus2& status)
{
    const tRule rule = _row.polarity.rule;
    const bool followsEdge = rule == tRule::invertedIfFalling || rule == tRule::invertedUnlessFalling;
    const bool listsDestinations = _row.destination.kind == tEndKind::attribute;
    if (!_attributes && (followsEdge || listsDestinations || _row.source.kind == tEndKind::attribute))
        report(status, statuses::missingObject);
    if (status.isError()) return;

    if (rule == tRule::inverted) setInverted(true, status);
    if (followsEdge)
    {
        const int32_t edge = valueOfAttribute<int32_t>(*_attributes, _row.polarity.attributeID, status);
        setInverted((edge == values::edge::falling) == (rule == tRule::invertedIfFalling), status);
    }
    if (_row.source.kind != tEndKind::open) setSource(nameOf(_row.source, status), status);
    if (listsDestinations)
        setDestinations(
            valueOfAttribute<tVector<tCaseInsensitiveWString>>(*_attributes, _row.destination.attributeID, status),
            status);
    else if (_row.destination.kind != tEndKind::open)
        setDestination(nameOf(_row.destination, status), status);
}

// Connects the twins of the destinations in the other segment, when the task needs them there. One route serves them
// all, so the source that the last of them asks for counts.
void tRoute::compileBridge(tStatus2& status)
{
    tCaseInsensitiveWString source;
    tVector<tCaseInsensitiveWString> destinations;
    for (const tCaseInsensitiveWString& destination : _chassisDestinations)
    {
        if (!_crossesSegments || !isSegmentBridgedTerminal(destination, status)) continue;
        tTerminalNameBuilder::tBridge ends = names().buildSegmentBridgeNames(_source, destination, status);
        source = std::move(ends.source);
        destinations.append(std::move(ends.destination));
    }
    if (!checkAllocation(destinations, status)) return;

    if (_bridgeIsUsed && destinations.empty()) releaseLeg(_bridge, status);
    _bridgeIsUsed = !destinations.empty();
    if (!_bridgeIsUsed) return;
    _bridge->setSource(source, status);
    _bridge->setDestinations(destinations, status);
    compileLeg(_bridge, status);
}

// Only a route that isn't deferred has a live specifier, which can be compiled now.
void tRoute::compileLeg(const tSharedRoute& leg, tStatus2& status)
{
    if (status.isError()) return;
    if (leg->liveSpecifier())
    {
        leg->compileRoute(*_context->task, status);
        return;
    }
    if (!_collector) report(status, statuses::missingObject);
    leg->requestCommit();
    collect(leg, status);
}

void tRoute::releaseLeg(const tSharedRoute& leg, tStatus2& status)
{
    if (status.isError()) return;
    if (leg->liveSpecifier()) return leg->releaseRoute(status);
    leg->requestRelease();
    if (leg->isReleaseRequested()) collect(leg, status);
}

void tRoute::collect(const tSharedRoute& leg, tStatus2& status)
{
    if (_collector) _collector->addRouteSpecifier(leg, status);
}

void tRouteSet::initialize(const tExpertContext& context, std::span<const tRouteRow> rows,
                           nKVEXL200::iAttributeProvider* attributes, tStatus2& status)
{
    if (status.isError()) return;
    const size_t first = _routes.size();
    _routes.resize(first + rows.size());
    if (!checkAllocation(_routes, status)) return;
    for (size_t i = 0; i < rows.size(); ++i) _routes[first + i].initialize(context, rows[i], attributes, status);
}

void tRouteSet::setCollector(nKVMRX100::tDeferredRoutingSettings& collector)
{
    for (tRoute& route : _routes) route.setCollector(collector);
}

void tRouteSet::setSegment(uint32_t segment)
{
    for (tRoute& route : _routes) route.setSegment(segment);
}

void tRouteSet::setCrossSegmentRouting(bool on)
{
    for (tRoute& route : _routes) route.setCrossSegmentRouting(on);
}

void tRouteSet::compile(tIndexes indexes, tStatus2& status)
{
    for (const size_t index : indexes) (*this)[index].compile(status);
}

void tRouteSet::release(tIndexes indexes, tStatus2& status)
{
    for (const size_t index : indexes) (*this)[index].release(status);
}

void tRouteSet::compile(tStatus2& status)
{
    for (tRoute& route : _routes) route.compile(status);
}

void tRouteSet::release(tStatus2& status)
{
    for (size_t i = _routes.size(); i-- > 0;) _routes[i].release(status);
}

void tRouteSet::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    for (size_t i = 0; i < _routes.size(); ++i)
        _routes[goesUp(step) ? i : _routes.size() - 1 - i].addControlOperations(step, list, status);
}

}
