/*
 * Runs the start, pause and reference trigger of an input engine with one class, which learns from
 * a constant role which attributes, terminal and types are its own. Initialization creates a
 * sub-expert for each type that the task can offer. In a compile, verify picks the sub-expert of
 * the type in force and publishes the terminals, and commit then configures routes and filters for
 * that choice, so verify has to come first. All three triggers work on the same attribute map and
 * filter lines, but the route of the start trigger is collected apart from the others. Only the
 * start trigger adds commands of its own to a control list.
 */
#include "kvmiox/talsa/input/tChassisTriggers.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"
#include "kvmiox/talsa/input/triggerTypes.h"
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"
#include "kvmiox/terminalNames.h"
#include "numbers/values.h"

namespace nKVMEX100
{

// What tells the start, pause and reference trigger apart. A trigger lacks the attributes whose IDs are 0.
struct tTriggerRole
{
    tEngineSignal signal;
    tWideView defaultTerminal;
    uint32_t filterCode; // the filter lines know this input of the engine by it
    uint32_t type, terminal, exportTerminals, filterEnable;
    // Only the cartridge timer heeds these. A pause trigger has none of them.
    uint32_t recordCount = 0, firstDuration = 0, secondDuration = 0;
    // Also serves as the list of values that the trigger knows: a value without a row is an
    // internal fault, while one with a row but no sub-expert is refused as not supported.
    std::span<const tTriggerTypeRow> types;
};

namespace
{

using namespace attributes;
namespace triggerType = values::triggerType;

// Marks a duration that nobody has asked for. It is exempt from the range check and is never
// rounded.
constexpr double noDuration = iKMODCartridgeAITimingParent::tAcquisition::unset;

// clang-format off
constexpr tTriggerTypeRow startTypes[] = {
    {.value = triggerType::none},
    {.value = triggerType::digitalEdge, .source = startTriggerDigitalSource, .condition = startTriggerDigitalEdge},
    {.value = triggerType::analogEdge, .source = startTriggerAnalogEdgeSource, .condition = startTriggerAnalogEdgeSlope,
     .coupling = startTriggerAnalogEdgeCoupling, .level = startTriggerAnalogEdgeLevel,
     .hysteresis = startTriggerAnalogEdgeHysteresis},
    {.value = triggerType::analogMultiEdge, .source = startTriggerMultiEdgeSources,
     .condition = startTriggerMultiEdgeSlopes, .coupling = startTriggerMultiEdgeCouplings,
     .level = startTriggerMultiEdgeLevels, .hysteresis = startTriggerMultiEdgeHystereses},
    {.value = triggerType::analogWindow, .source = startTriggerAnalogWindowSource,
     .condition = startTriggerAnalogWindowCondition, .coupling = startTriggerAnalogWindowCoupling,
     .top = startTriggerAnalogWindowTop, .bottom = startTriggerAnalogWindowBottom},
    {.value = triggerType::time},
};

// A pause follows a state, not a moment, so there are no rows for edges or for a time.
constexpr tTriggerTypeRow pauseTypes[] = {
    {.value = triggerType::none},
    {.value = triggerType::digitalLevel, .source = pauseTriggerDigitalSource, .condition = pauseTriggerDigitalLevel},
    {.value = triggerType::analogLevel, .source = pauseTriggerAnalogLevelSource,
     .condition = pauseTriggerAnalogLevelCondition, .coupling = pauseTriggerAnalogLevelCoupling,
     .level = pauseTriggerAnalogLevel, .hysteresis = pauseTriggerAnalogLevelHysteresis},
    {.value = triggerType::analogWindow, .source = pauseTriggerAnalogWindowSource,
     .condition = pauseTriggerAnalogWindowCondition, .coupling = pauseTriggerAnalogWindowCoupling,
     .top = pauseTriggerAnalogWindowTop, .bottom = pauseTriggerAnalogWindowBottom},
};

// Offers the same types as the start trigger except for time, which only a start can have.
constexpr tTriggerTypeRow referenceTypes[] = {
    {.value = triggerType::none},
    {.value = triggerType::digitalEdge, .source = referenceTriggerDigitalSource,
     .condition = referenceTriggerDigitalEdge},
    {.value = triggerType::analogEdge, .source = referenceTriggerAnalogEdgeSource,
     .condition = referenceTriggerAnalogEdgeSlope, .coupling = referenceTriggerAnalogEdgeCoupling,
     .level = referenceTriggerAnalogEdgeLevel, .hysteresis = referenceTriggerAnalogEdgeHysteresis},
    {.value = triggerType::analogMultiEdge, .source = referenceTriggerMultiEdgeSources,
     .condition = referenceTriggerMultiEdgeSlopes, .coupling = referenceTriggerMultiEdgeCouplings,
     .level = referenceTriggerMultiEdgeLevels, .hysteresis = referenceTriggerMultiEdgeHystereses},
    {.value = triggerType::analogWindow, .source = referenceTriggerAnalogWindowSource,
     .condition = referenceTriggerAnalogWindowCondition, .coupling = referenceTriggerAnalogWindowCoupling,
     .top = referenceTriggerAnalogWindowTop, .bottom = referenceTriggerAnalogWindowBottom},
};

constexpr tTriggerRole startRole{
    .signal = tEngineSignal::startTrigger, .defaultTerminal = u"ai/StartTrigger", .filterCode = 1,
    .type = startTriggerType, .terminal = startTriggerTerminal, .exportTerminals = startTriggerExportTerminals,
    .filterEnable = startTriggerFilterEnable, .recordCount = startTriggerRecordCount,
    .firstDuration = startTriggerFirstDuration, .secondDuration = startTriggerSecondDuration, .types = startTypes};

// The record count and durations stay 0, which makes hasDurations() false and keeps those
// attributes out of the map even in an analog task.
constexpr tTriggerRole pauseRole{
    .signal = tEngineSignal::pauseTrigger, .defaultTerminal = u"ai/PauseTrigger", .filterCode = 2,
    .type = pauseTriggerType, .terminal = pauseTriggerTerminal, .exportTerminals = pauseTriggerExportTerminals,
    .filterEnable = pauseTriggerFilterEnable, .types = pauseTypes};

constexpr tTriggerRole referenceRole{
    .signal = tEngineSignal::referenceTrigger, .defaultTerminal = u"ai/ReferenceTrigger", .filterCode = 3,
    .type = referenceTriggerType, .terminal = referenceTriggerTerminal,
    .exportTerminals = referenceTriggerExportTerminals, .filterEnable = referenceTriggerFilterEnable,
    .recordCount = referenceTriggerRecordCount, .firstDuration = referenceTriggerFirstDuration,
    .secondDuration = referenceTriggerSecondDuration, .types = referenceTypes};
// clang-format on

// Null for a value that the trigger doesn't know.
const tTriggerTypeRow* rowOf(const tTriggerRole& role, int32_t value)
{
    // The pointer leads into one of the constant tables above, so callers may keep it.
    const auto row = std::ranges::find(role.types, value, &tTriggerTypeRow::value);
    return row != role.types.end() ? &*row : nullptr;
}

// Each module rounds the duration to whole ticks of its timebase. The user reads back the shortest that any of them
// makes of it.
void coerceDuration(tDoubleAttribute& duration, const tModuleTimingList& modules, tStatus2& status)
{
    // Starts from what the user asked for, not from the current value, so that repeated compiles
    // don't round a result that is already rounded.
    const double desired = duration.userDesiredValue;
    // With no modules the loop wouldn't run, and the largest double would be published as the
    // duration.
    if (desired == noDuration || modules.empty()) return;
    double shortest = std::numeric_limits<double>::max();
    for (const iKMODCartridgeAITimingExpert* module : modules)
    {
        const nKVMRX100::tTimebaseCaps* timebase = module->getContext().product->timebaseCaps;
        // A module without a usable timebase counts with one tick per second, which avoids a
        // division by zero and rounds to whole seconds.
        const double rate = timebase && timebase->baseRate != 0 ? timebase->baseRate : 1.0;
        // For example, 0.00123 s is 1.23 ticks at a rate of 1000 and becomes 0.001 s, while at
        // 10000 it is 12.3 ticks and becomes 0.0012 s. The user then reads back 0.001 s.
        shortest = std::min(shortest, static_cast<double>(clampedCast<uint64_t>(std::round(desired * rate))) / rate);
    }
    duration.setValueIfChanged(shortest, status);
}

}

// Attributes that the role lacks are still constructed, with ID 0. initialize has to keep them out
// of the attribute map, which it does through hasDurations().
tChassisTrigger::tChassisTrigger(const tTriggerRole& role)
    : _role(role), _exportTerminals(role.exportTerminals), _type(role.type), _terminal(role.terminal),
      _recordCount(role.recordCount), _firstDuration(role.firstDuration), _secondDuration(role.secondDuration),
      _filter(role.filterEnable)
{}

bool tChassisTrigger::isStart() const
{
    // Compares addresses, not contents, so a trigger built from a copy of startRole wouldn't count
    // as the start trigger.
    return &_role == &startRole;
}

bool tChassisTrigger::hasDurations() const
{
    // Both conditions matter: the modules are null when the task has no analog timing to heed a
    // duration, and the ID is 0 for a pause trigger.
    return _analogModules && _role.firstDuration != 0;
}

// The start trigger goes by its current value, because a start time makes it a time trigger, whatever was asked for.
int32_t tChassisTrigger::selectedValue(tStatus2& status)
{
    return isStart() ? _type.getValue(status) : _type.userDesiredValue;
}

void tChassisTrigger::initialize(const tTriggerServices& services, tStatus2& status)
{
    if (status.isError()) return;
    // The context, attribute map, start route and module list are kept by pointer, so they have to
    // outlive the trigger.
    _context = &services.context;
    _attributes = &services.attributes;
    _startRoute = &services.startRoute;
    _analogModules = services.analogModules;

    _filter.initialize(services.filterLines, status);
    _attributes->addAttributes(_filter.attributeList(), status);
    _attributes->addAttributes(listOf(&_exportTerminals, &_type, &_terminal), status);
    if (hasDurations()) _attributes->addAttributes(listOf(&_recordCount, &_firstDuration, &_secondDuration), status);
    _terminal.setAllValues(tCaseInsensitiveWString(_role.defaultTerminal), status);

    _exportRoute.initialize(*_context, {.deferred = true, .destination = chosenBy(_role.exportTerminals)}, status);
    _exportRoute.setCollector(services.engineRoutes);
    _route.initialize(*_context, {.deferred = true, .refusesIdenticalTerminals = true}, status);
    // The start trigger's route goes to the start route, whose source resolveSelectedTrigger fills
    // in later. The other triggers, and the export routes of all three, go to the engine's
    // collector.
    _route.setCollector(isStart() ? services.startRoute : services.engineRoutes);

    // A type that can't be had is left out instead of being stored as null, so findType can tell
    // it from one that is on offer. Each table has a row for none, which gives _selected a valid
    // start; later steps use that pointer without a check.
    for (const tTriggerTypeRow& row : _role.types)
        if (auto type = createType(row, status)) _offers.append(tOffer{row.value, std::move(type)});
    // A task that isn't clocked may never come to select one.
    if (checkAllocation(_offers, status)) _selected = findType(triggerType::none, status);
}

// Null for a type that the expert or the chassis doesn't have.
std::unique_ptr<iKMODChassisTriggerSubExpert> tChassisTrigger::createType(const tTriggerTypeRow& row, tStatus2& status)
{
    if (isAnalogTriggerType(row.value) && !_analogModules) return nullptr;
    // All types but time come from the common factory, which is also told whether it builds for
    // the pause trigger.
    if (row.value != triggerType::time)
        return createTriggerType(row, {*_context, *_attributes, _analogModules, _route, _type, &_role == &pauseRole},
                                 status);

    // Only the start trigger's table has a row for time, so the sub-expert can be tied to the
    // start without asking for the role. It also gets the start route.
    if (status.isError() || !_context->keepsTime()) return nullptr;
    auto type = takeNew(new tChassisTimeTriggerSubExpert(timeTriggers::start), status);
    if (type) type->initialize(*_context, *_attributes, _route, *_startRoute, status);
    return type;
}

iKMODChassisTriggerSubExpert* tChassisTrigger::findType(int32_t value, tStatus2& status) const
{
    if (const tOffer* offer = std::ranges::find(_offers, value, &tOffer::value); offer != _offers.end())
        return offer->type.get();
    // Not on offer can mean two things. A value without a row should never get here, for example
    // an edge for the pause trigger. A value with a row was turned down by createType, so an
    // analog edge in a task without analog modules is reported as not available.
    if (!rowOf(_role, value))
        report(status, statuses::internalFault);
    else
        report(status,
               value == triggerType::time ? statuses::timeTriggerNotSupported : statuses::analogTriggerNotAvailable);
    return nullptr;
}

void tChassisTrigger::resolveSelectedTrigger(tStatus2& status)
{
    // The engine has to be chosen before this runs, because the terminal's name depends on its
    // number. That terminal is the destination of the trigger's own route and at the same time the
    // source of the export route.
    const auto engine = desiredValueOfAttribute<uint32_t>(*_attributes, timingEngineInUse, status);
    const tWideView terminal = inputEngineTerminal(_role.signal, _context->chassisCaps().engineScheme, engine, status);
    _route.setDestination(terminal, status);
    _exportRoute.setSource(terminal, status);

    const int32_t value = selectedValue(status);
    // For every start but one at a time, the start route gets its source from the timing engine.
    // The sub-expert for a time was handed the same start route when it was created, so nothing is
    // entered here for it.
    if (isStart() && value != triggerType::time)
    {
        _startRoute->sourceDriverID =
            desiredValueOfAttribute<uint32_t>(*_attributes, sourceTimingControllerSettingsID, status);
        _startRoute->sourceNameKind = deferredRouteSource::inputTimingEngine;
    }
    iKMODChassisTriggerSubExpert* chosen = findType(value, status);
    // Leaving before the exchange keeps the former selection, so _selected never becomes null
    // through a failed look-up.
    if (status.isError()) return;
    // The new choice is put in place first, and the former one is then detached before the new one
    // is attached. If the type hasn't changed nothing is detached, but attach still runs on each
    // compile.
    if (chosen != _selected) std::exchange(_selected, chosen)->detach(status);
    if (hasDurations()) coerceDurations(status);
    _selected->attach(status);
    publishTerminals(terminal, status);
}

void tChassisTrigger::coerceDurations(tStatus2& status)
{
    // Written as a negated comparison so that NaN is refused along with negative values. Both
    // durations are checked before either is rounded.
    for (const tDoubleAttribute* duration : {&_firstDuration, &_secondDuration})
        if (!(duration->userDesiredValue >= 0) && duration->userDesiredValue != noDuration)
            report(status, statuses::invalidDuration);
    for (tDoubleAttribute* duration : {&_firstDuration, &_secondDuration})
        coerceDuration(*duration, *_analogModules, status);
}

// The user reads terminals back by their full names.
void tChassisTrigger::publishTerminals(tWideView engineTerminal, tStatus2& status)
{
    const auto fullName = [&](tWideView name) {
        tCaseInsensitiveWString full;
        _context->terminals->qualifyTerminalName(name, _context->chassis, full, status);
        return full;
    };
    // Works from the names as the user gave them, so each compile qualifies the originals and not
    // its own earlier results.
    tVector<tCaseInsensitiveWString> exports;
    for (const tCaseInsensitiveWString& name : _exportTerminals.userDesiredValue) exports.append(fullName(name));
    _exportTerminals.setValueIfChanged(exports, status);
    _terminal.setValueIfChanged(fullName(engineTerminal), status);
}

void tChassisTrigger::configureSelectedTrigger(tStatus2& status)
{
    if (status.isError()) return;
    // The order counts: the selected type configures its route first, because configureFilter
    // reads the source of that route. The export route gets its destinations before it is
    // compiled, and they are the full names that publishTerminals has stored.
    _selected->configureRoute(status);
    _exportRoute.setDestinations(_exportTerminals.getValue(status), status);
    _exportRoute.compile(status);
    if (_context->hasFilterLines()) configureFilter(status);
}

// Only digital types can be filtered. For any other type the filter is released, the passthrough
// group is dropped and the rest is skipped. A digital type with the filter off also drops the
// group, but still passes on its source attribute and destination.
void tChassisTrigger::configureFilter(tStatus2& status)
{
    const tTriggerTypeRow* row = rowOf(_role, selectedValue(status));
    if (!row) report(status, statuses::internalFault);
    if (status.isError()) return;
    const bool isDigital = row->value == triggerType::digitalEdge || row->value == triggerType::digitalLevel;
    if (!isDigital) _filter.release(status);
    // Without this, a group set by an earlier compile with the filter on would stay on the route.
    if (!isDigital || !_filter.isEnabled(status)) _route.forgetPassthroughGroup(status);
    if (!isDigital) return;
    if (_filter.isEnabled(status))
    {
        // The group is set on the route before its source is read for the filter.
        _route.setPassthroughTerminalGroupName(_filter.passthroughGroup(status), status);
        _filter.setSource(_route.getSource(), status);
        _filter.setDestinationCode(_role.filterCode);
    }
    if (tTextAttribute* source = typedAttribute<tCaseInsensitiveWString>(*_attributes, row->source, status))
        _filter.specify(*source, true, status);
    _filter.attachAtRunTime(_route.getDestination(), status);
}

tChassisTriggers::tChassisTriggers() : start(startRole), pause(pauseRole), reference(referenceRole) {}

void tChassisTriggers::initialize(const tTriggerServices& services, tStatus2& status)
{
    for (tChassisTrigger* trigger : all()) trigger->initialize(services, status);
}

void tChassisTriggers::setSegment(uint32_t index, bool spansBothSegments)
{
    for (tChassisTrigger* trigger : all())
        for (tRoute* route : {&trigger->_route, &trigger->_exportRoute})
        {
            // If the task spans both segments, the start trigger's routes cross even when its type
            // is none, while those of a pause or reference trigger cross only when a type is
            // chosen. If it doesn't span both, no route crosses.
            route->setSegment(index);
            // Both segments have to start together, even on a command.
            route->setCrossSegmentRouting(spansBothSegments &&
                                          (trigger->isStart() || trigger->_type.userDesiredValue != triggerType::none));
        }
}

void tChassisTriggers::verify(tStatus2& status)
{
    // The status is checked before each trigger because resolveSelectedTrigger sets up terminals
    // before it looks at the status itself. After an error the remaining triggers keep their
    // former selection.
    for (tChassisTrigger* trigger : all())
        if (!status.isError()) trigger->resolveSelectedTrigger(status);
}

void tChassisTriggers::commit(tStatus2& status)
{
    // Needs no check here, since configureSelectedTrigger returns at once on an error.
    for (tChassisTrigger* trigger : all()) trigger->configureSelectedTrigger(status);
}

void tChassisTriggers::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // Pause and reference triggers are set up through their routes and add no commands here.
    if (!status.isError()) start._selected->addControlOperations(step, list, status);
}

bool tChassisTriggers::startsAtATime(tStatus2& status)
{
    return start.getTriggerType(status) == triggerType::time;
}

}
