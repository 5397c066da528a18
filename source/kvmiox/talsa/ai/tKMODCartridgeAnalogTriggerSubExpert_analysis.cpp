// Finds out whether the triggers that watch a module can share its one trigger, and at which levels.
#include "kvmiox/talsa/ai/tKMODCartridgeAnalogTriggerSubExpert.h"

#include "kvaqxfu/channelNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{
namespace
{

using tTrigger = tAnalogTriggerRegistration;
using tRequest = tTriggerThresholds::tRequest;

tRequest requestOf(tDoubleAttribute& attribute, tStatus2& status)
{
    return {attribute.getID(), attribute.userDesiredValue, attribute.getValue(status), attribute.isSetByUser()};
}

// The index must lie within both lists, which is why coerceMultiEdge has the lengths checked
// first. Whether the user has set the value is known only for the list as a whole, so all its
// elements share that answer.
tRequest requestOf(const tAttribute<tVector<double>>& list, size_t index)
{
    return {list.getID(), list.userDesiredValue[index], list.currentValue[index], list.isSetByUser()};
}

bool isWindow(const tTrigger& trigger)
{
    return trigger.typeValue == values::triggerType::analogWindow;
}

// A rising edge counts as "above" and any other edge as "below", so that edges and levels can be
// compared with each other and share one comparator.
tCoercedLevel coerceLevelOf(const tTrigger& trigger, const tTriggerThresholds& thresholds, tStatus2& status)
{
    const bool isEdge = trigger.typeValue == values::triggerType::analogEdge;
    const bool above =
        trigger.condition->userDesiredValue == (isEdge ? values::edge::rising : values::levelCondition::above);
    // Read ahead of the call because C++ does not fix the order in which arguments are evaluated.
    // Both reads can put an error into the status, and this way the level always comes first.
    const tRequest level = requestOf(*trigger.level, status);
    return thresholds.coerceLevel(above, level, requestOf(*trigger.hysteresis, status), status);
}

// An edge into or out of a window is the beginning of being inside or outside.
tCoercedWindow coerceWindowOf(const tTrigger& trigger, const tTriggerThresholds& thresholds, tStatus2& status)
{
    // After this, a start trigger on entering the window and a pause trigger on being inside it
    // have the same condition, and coerceWindows can let them share the comparator.
    int32_t condition = trigger.condition->userDesiredValue;
    if (condition == values::windowCondition::triggerInsideWindow) condition = values::windowCondition::insideWindow;
    if (condition == values::windowCondition::triggerOutsideWindow) condition = values::windowCondition::outsideWindow;
    // Read ahead of the call for the same reason as the level above: the top is always evaluated
    // before the bottom.
    const tRequest top = requestOf(*trigger.top, status);
    return thresholds.coerceWindow(condition, top, requestOf(*trigger.bottom, status), status);
}

// Two triggers, and the report that they differ in one of their attributes.
struct tPair
{
    // Takes a pointer to a member of tTrigger, so that one argument picks the same attribute from
    // both triggers. The report shows the values that the user asked for, not the coerced ones.
    template <class T> void mustAgree(bool agree, tAttribute<T>* tTrigger::*attribute, tStatus2& status) const
    {
        if (agree) return;
        const tAttribute<T>&a = *(first.*attribute), &b = *(other.*attribute);
        report(status, statuses::analogTriggersConflict)
            .item(reportItem::deviceGUID, module)
            .newline()
            .conflictingSettings()
            .setting(a.getID(), a.userDesiredValue)
            .setting(b.getID(), b.userDesiredValue);
    }

    // These are references, so a pair is valid only while the triggers it was made from stay in
    // place. forEachPair makes it for a single call.
    const tGUID& module;
    const tTrigger& first;
    const tTrigger& other;
};

// Compares each later trigger with the first one only. For a test of equality that is enough: of
// three triggers, the pairs (0,1) and (0,2) also settle (1,2). No trigger or a single one makes no
// pair.
template <class Check> void forEachPair(const tGUID& module, std::span<const tTrigger> triggers, Check check)
{
    for (size_t i = 1; i < triggers.size(); ++i) check(tPair{module, triggers[0], triggers[i]});
}

void checkOneSource(const tGUID& module, std::span<const tTrigger> triggers, tStatus2& status)
{
    forEachPair(module, triggers, [&](const tPair& pair) {
        pair.mustAgree(pair.first.source->userDesiredValue == pair.other.source->userDesiredValue, &tTrigger::source,
                       status);
    });
}

// A module that compares samples finds only edges. It would never tell of a level or a window.
void checkOnlyEdges(const tGUID& module, std::span<const tTrigger> triggers, tStatus2& status)
{
    for (const tTrigger& trigger : triggers)
        if (trigger.typeValue != values::triggerType::analogEdge)
            report(status, statuses::attributeNotSupported)
                .item(reportItem::deviceGUID, module)
                .setting(trigger.type->getID(), trigger.typeValue);
}

void checkFinite(bool isFinite, const tGUID& module, const tEnumAttribute& type, tStatus2& status)
{
    if (isFinite) return;
    report(status, statuses::conflictingSettings)
        .item(reportItem::deviceGUID, module)
        .newline()
        .conflictingSettings()
        .setting(type.getID(), type.userDesiredValue)
        .setting(attributes::acquisitionType, values::acquisitionType::continuous);
}

}

// Needs a registered multi-edge trigger, as it follows _multiEdge.sources. The analysis and
// fillTriggerChannelEntries both take the names from here, so an index means the same source in
// both.
tVector<tCaseInsensitiveWString> tKMODCartridgeAnalogTriggerSubExpert::multiEdgeSources(tStatus2& status) const
{
    return nKVTAI100::parseColonSyntaxStringToVectorW(_multiEdge.sources->userDesiredValue, status);
}

void tKMODCartridgeAnalogTriggerSubExpert::checkCoupling(uint32_t id, int32_t coupling, tStatus2& status) const
{
    if (coupling == values::coupling::ac && !caps().acAllowed)
        report(status, statuses::attributeNotSupported)
            .item(reportItem::deviceGUID, _context->device)
            .setting(id, coupling);
}

// Checks every coupling first, then takes one of three ways: a single edge on compared samples,
// several edges on compared samples, or the shared comparator. With nothing registered it leaves
// _kind alone, which is none after forgetTriggers.
void tKMODCartridgeAnalogTriggerSubExpert::analyzeTriggers(bool isFinite, tStatus2& status)
{
    if (status.isError()) return;
    if (caps().sampleCompare) checkOnlyEdges(_context->device, _registrations, status);
    const bool hasEdge = _latestEdge.type;
    // A single edge takes precedence, and the multi-edge trigger is then neither checked nor
    // coerced.
    const bool hasMultiEdge = !hasEdge && _multiEdge.type;
    for (const tTrigger& trigger : _registrations)
        checkCoupling(trigger.coupling->getID(), trigger.coupling->getValue(status), status);
    if (hasMultiEdge)
        for (const int32_t coupling : _multiEdge.couplings->getValue(status))
            checkCoupling(_multiEdge.couplings->getID(), coupling, status);

    if (caps().sampleCompare && hasEdge)
    {
        checkFinite(isFinite, _context->device, *_latestEdge.type, status);
        checkOneSource(_context->device, _registrations, status);
        // The span holds just the latest edge, so coerceLevels has no pairs to compare and writes
        // the coerced values back to this one trigger.
        coerceLevels({&_latestEdge, 1}, {*_context, findChannel(_latestEdge.source->userDesiredValue), status}, status);
    }
    else if (caps().sampleCompare && hasMultiEdge)
    {
        checkFinite(isFinite, _context->device, *_multiEdge.type, status);
        coerceMultiEdge(multiEdgeSources(status), status);
    }
    else if (!_registrations.empty())
        shareComparator(_registrations, status);
}

// Needs at least one trigger. Kind and source are compared before anything is coerced, because the
// thresholds are then made once, from the first trigger's source, and serve all of them.
void tKMODCartridgeAnalogTriggerSubExpert::shareComparator(tTriggers triggers, tStatus2& status)
{
    const tTrigger& first = triggers.front();
    forEachPair(_context->device, triggers, [&](const tPair& pair) {
        pair.mustAgree(isWindow(pair.first) == isWindow(pair.other), &tTrigger::type, status);
    });
    checkOneSource(_context->device, triggers, status);
    if (status.isError()) return;

    // Null when the source is an extra source instead of a channel; the thresholds are made with
    // that null.
    tKMODCartridgeAIChannelExpert* channel = findChannel(first.source->userDesiredValue);
    const tTriggerThresholds thresholds(*_context, channel, status);
    if (isWindow(first))
        coerceWindows(triggers, thresholds, status);
    else
        coerceLevels(triggers, thresholds, status);

    if (channel) typedAttribute<int32_t>(*channel, attributes::aiCoupling, status);
    forEachPair(_context->device, triggers, [&](const tPair& pair) {
        const tEnumAttribute& coupling = *pair.other.coupling;
        // A later trigger whose coupling is not set agrees with whatever the first one has. If the
        // first asks for DC, a second without a setting passes, while a second that is set to AC
        // is reported.
        pair.mustAgree(!isSet(coupling) || coupling.userDesiredValue == first.coupling->userDesiredValue,
                       &tTrigger::coupling, status);
    });
    // The first trigger's coupling stands for all of them. commitSettings passes it on to the
    // comparator.
    _isACCoupled = first.coupling->userDesiredValue == values::coupling::ac;
}

void tKMODCartridgeAnalogTriggerSubExpert::coerceLevels(tTriggers triggers, const tTriggerThresholds& thresholds,
                                                        tStatus2& status)
{
    _kind = tKind::level;
    _level = coerceLevelOf(triggers.front(), thresholds, status);
    forEachPair(_context->device, triggers, [&](const tPair& pair) {
        const tCoercedLevel other = coerceLevelOf(pair.other, thresholds, status);
        pair.mustAgree(other.above == _level.above, &tTrigger::condition, status);
        pair.mustAgree(other.comparatorCode == _level.comparatorCode, &tTrigger::level, status);
        pair.mustAgree(other.hysteresisCode == _level.hysteresisCode, &tTrigger::hysteresis, status);
    });
    // Writing back waits until all pairs are compared, because coerceLevelOf also reads the
    // current values of each trigger. Every trigger then shows the level and hysteresis that the
    // shared comparator really uses.
    for (const tTrigger& trigger : triggers)
    {
        trigger.level->setValueIfChanged(_level.level, status);
        trigger.hysteresis->setValueIfChanged(_level.hysteresis, status);
    }
}

void tKMODCartridgeAnalogTriggerSubExpert::coerceWindows(tTriggers triggers, const tTriggerThresholds& thresholds,
                                                         tStatus2& status)
{
    _kind = tKind::window;
    _window = coerceWindowOf(triggers.front(), thresholds, status);
    forEachPair(_context->device, triggers, [&](const tPair& pair) {
        const tCoercedWindow other = coerceWindowOf(pair.other, thresholds, status);
        // Both conditions have been through coerceWindowOf, so entering a window and being inside
        // it count as equal here.
        pair.mustAgree(other.condition == _window.condition, &tTrigger::condition, status);
        pair.mustAgree(other.upperCode == _window.upperCode, &tTrigger::top, status);
        pair.mustAgree(other.lowerCode == _window.lowerCode, &tTrigger::bottom, status);
    });
    // As with the levels, the attributes change only after every trigger has been coerced from its
    // own values.
    for (const tTrigger& trigger : triggers)
    {
        trigger.top->setValueIfChanged(_window.top, status);
        trigger.bottom->setValueIfChanged(_window.bottom, status);
    }
}

void tKMODCartridgeAnalogTriggerSubExpert::coerceMultiEdge(std::span<const tCaseInsensitiveWString> sources,
                                                           tStatus2& status)
{
    _kind = tKind::level;
    // The loop below uses one index for the sources, slopes, levels and hystereses, so their
    // lengths are checked first. If that fails, the levels of the previous analysis are left
    // untouched.
    if (!_multiEdge.checkLengths(status)) return;
    _multiEdgeLevels.clear();
    tVector<double> levels, hystereses;
    for (size_t i = 0; i < sources.size(); ++i)
    {
        // Each source gets thresholds for its own channel. Unlike the triggers that share the
        // comparator, these edges need not agree with each other.
        const tTriggerThresholds thresholds(*_context, findChannel(sources[i]), status);
        const tCoercedLevel coerced =
            thresholds.coerceLevel(_multiEdge.slopes->userDesiredValue[i] == values::edge::rising,
                                   requestOf(*_multiEdge.levels, i), requestOf(*_multiEdge.hystereses, i), status);
        _multiEdgeLevels.append(coerced);
        levels.append(coerced.level);
        hystereses.append(coerced.hysteresis);
    }
    checkAllocation(_multiEdgeLevels, status);
    // The lists are collected and written only after the loop, because requestOf reads the current
    // values of these same attributes for each index.
    _multiEdge.hystereses->setValueIfChanged(hystereses, status);
    _multiEdge.levels->setValueIfChanged(levels, status);
}

}
