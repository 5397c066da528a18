/*
 * Ties routes to the attributes that users set: an input expert reads its source from one, the
 * output expert its list of destinations. Initializing comes first and adds these attributes to
 * the map. After that source and destination are set, then passthrough group and signal modifiers,
 * and compiling ends the sequence. The edge variant derives its modifier from its attribute, while
 * the level variant swaps the modifier that it is given.
 */
#include "kvmiox/routeExperts.h"

#include "kvmiox/routeUtils.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVMRX100::tDeferredRoutingSettings;

namespace nKVMEX100
{
namespace
{

void initializeRoute(tRoute& route, const tExpertContext& context, tRouteRow row, tDeferredRoutingSettings* collector,
                     tStatus2& status)
{
    // The row has to be complete before `initialize` receives it. The collector itself can only
    // follow afterwards, so the flag tells the route in advance that one is coming.
    row.deferred = collector != nullptr;
    row.refusesIdenticalTerminals = true;
    route.initialize(context, row, status);
    if (collector) route.setCollector(*collector);
}

void compileWith(tRoute& route, uint32_t signalModifiers, tNarrowView passthroughGroup, tStatus2& status)
{
    // Source and destination must be set by the caller before this, as `compile` comes last and
    // works with what the route holds by then.
    route.setPassthroughTerminalGroupName(passthroughGroup, status);
    route.setSignalModifiers(signalModifiers, status);
    route.compile(status);
}

void addPolarity(tRoute& route, tEnumAttribute& attribute, tMIOAttributeMap& map, tStatus2& status)
{
    map.addAttribute(attribute, status);
    route.attachAttributeToPolarity(static_cast<int32_t>(attribute.getID()), status);
}

}

void tInputRouteExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                   tDeferredRoutingSettings* collector, tStatus2& status)
{
    initializeRoute(*this, context, {.source = chosenBy(source.getID())}, collector, status);
    map.addAttribute(source, status);
}

void tInputRouteExpert::specify(uint32_t signalModifiers, tNarrowView passthroughGroup, tStatus2& status)
{
    // Only a source that is a master timebase gets its destination changed, and the change is made
    // on a local copy of the given one. With other sources the destination stays as it was set.
    if (isMasterTimebaseName(localPartOf(getSource(), status)))
    {
        tCaseInsensitiveWString destination = _givenDestination();
        takeHighFrequencyPath(destination, status);
        setDestination(destination, status);
    }
    compileWith(*this, signalModifiers, passthroughGroup, status);
}

void tInputRouteExpert::route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2& status)
{
    // The source has to be in place before `specify`, which reads it back to recognize a master
    // timebase.
    setSource(from, status);
    setDestination(to, status);
    specify(signalModifiers, {}, status);
}

bool tInputRouteExpert::isDefaultSource(tWideView name, tStatus2& status) const
{
    // An error also answers true, so callers have to look at the status before they trust the
    // answer. Without `_onboardIsDefault`, even an empty name isn't the default.
    return status.isError() || (_onboardIsDefault && (name.empty() || name == terminalNames::onboardClock));
}

bool tInputRouteExpert::matchesDefaultSource(tWideView name, tStatus2& status) const
{
    if (!_checkInitialized(status) || !checkAllocation(name, status)) return false;
    const tExpertContext& context = _expertContext();
    // The plain comparison comes first; only when it fails are both names resolved for the device,
    // so that two spellings of one terminal match.
    return isDefaultSource(name, status) ||
           context.terminals->denoteSameTerminal(name, source.defaultValue, context.device, status);
}

void tInputRouteExpert::qualifySourceAttribute(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    const tExpertContext& context = _expertContext();
    source.setValueIfChanged(fullTerminalName(context, context.device, source.getValue(status), status), status);
}

void tEdgeInvertibleInputRouteExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                                 tDeferredRoutingSettings* collector, tStatus2& status)
{
    tInputRouteExpert::initialize(context, map, collector, status);
    addPolarity(*this, edge, map, status);
}

void tEdgeInvertibleInputRouteExpert::specifyEdge(tNarrowView passthroughGroup, tStatus2& status)
{
    // Only a falling edge inverts the signal; other values of the attribute give no modifier.
    specify(edge.getValue(status) == values::edge::falling ? signalModifier::inverted : 0, passthroughGroup, status);
}

tLevelInvertibleInputRouteExpert::tLevelInvertibleInputRouteExpert()
    : tInputRouteExpert(attributes::pauseTriggerDigitalSource, false), level(attributes::pauseTriggerDigitalLevel)
{}

void tLevelInvertibleInputRouteExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                                  tDeferredRoutingSettings* collector, tStatus2& status)
{
    tInputRouteExpert::initialize(context, map, collector, status);
    addPolarity(*this, level, map, status);
}

void tLevelInvertibleInputRouteExpert::route(tWideView from, tWideView to, uint32_t signalModifiers, tStatus2& status)
{
    // The modifier is swapped: `inverted` becomes 0, and 0 becomes `inverted`. The test is for
    // equality, so a value with further bits set also becomes plain `inverted`.
    tInputRouteExpert::route(from, to, signalModifiers == signalModifier::inverted ? 0 : signalModifier::inverted,
                             status);
}

void tOutputRouteExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                    tDeferredRoutingSettings* collector, tStatus2& status)
{
    initializeRoute(*this, context, {.destination = chosenBy(terminals.getID())}, collector, status);
    map.addAttribute(terminals, status);
    if (status.isError()) return;
    _terminalOperation.initialize(*context.task, status);
    _terminalOperation.setDefaultDevice(context.device, status);
    _terminalOperation.setWhatToDo(nKVRTE230::tTerminalOperationSpecifier::keepAsItIs, status);
}

void tOutputRouteExpert::specifyExport(tWideView from, const tVector<tCaseInsensitiveWString>& to,
                                       uint32_t signalModifiers, tStatus2& status)
{
    setSource(from, status);
    setDestinations(to, status);
    compileWith(*this, signalModifiers, {}, status);
}

void tOutputRouteExpert::exportToTerminals(tWideView from, uint32_t signalModifiers, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    const tExpertContext& context = _expertContext();
    tVector<tCaseInsensitiveWString> named;
    // Empty names are dropped, so a list with one empty text, as the installer writes for text
    // lists, exports to no terminal. The attribute and the route then both get the same list of
    // full names.
    for (const tCaseInsensitiveWString& name : terminals.getValue(status))
        if (!name.empty()) named.append(fullTerminalName(context, context.device, name, status));
    if (!checkAllocation(named, status)) return;
    terminals.setValueIfChanged(named, status);
    _terminalOperation.release(status);
    specifyExport(from, named, signalModifiers, status);
}

void tOutputRouteExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // The operation for the terminals goes into the list before those of the route, on commit and
    // on uncommit alike. Other steps add only what `tRoute` has.
    if (step == tStep::commit && _terminalOperation.expectsCommitControlOperation(status))
        list.add(_terminalOperation.getCommitControlOperation(status), status);
    if (step == tStep::uncommit && _terminalOperation.expectsUncommitControlOperation(status))
        list.add(_terminalOperation.getUncommitControlOperation(status), status);
    tRoute::addControlOperations(step, list, status);
}

}
