/*
 * Decides where the arm-start trigger of a task comes from and lays its way to the modules. verify
 * has to run before compile: it looks for the module that owns the source, keeps it in _master and
 * writes the trigger's attributes into the modules. compile then either leaves the routing to that
 * master and hands it the filter, or routes the trigger to the first slot's timer line and fans it
 * out. The modules read those attributes when they make their own routes and records, so both
 * steps have to come before that.
 */
#include "kvmiox/talsa/ctr/tKMODChassisArmStartTriggerSubExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisArmStartTriggerSubExpert";

// A module's filter counts steps of this many ticks of its timebase, in 16 bits.
constexpr double ticksPerFilterStep = 8;
constexpr double mostFilterSteps = 65535;

// Adds the segment to the plain slot name in place, so that lines of different slots can be ends
// of one route.
tCaseInsensitiveWString lineOfSlot(const iKMODCartridgeCITimingExpert& module, tWideView signal, tStatus2& status)
{
    const tExpertContext& context = module.getContext();
    tCaseInsensitiveWString name = slotTerminal(context, signal, status);
    tTerminalNameBuilder(context, context.segment()).addSegmentPrefix(name, status);
    return name;
}

}

void tKMODChassisArmStartTriggerSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& map,
                                                      const tCounterModuleList& modules, tFilterLines& filterLines,
                                                      tDeferredEnd engine, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _modules = &modules;
    _filter.initialize(filterLines, status);
    map.addAttributes(listOf(&_terminal, &_type, &_edge, &_source), status);
    map.addAttributes(_filter.attributeList(), status);
    // Only a starting value. compile replaces it with the Oversample line of the first module.
    _terminal.setAllValues(tCaseInsensitiveWString(u"ai/StartTrigger"), status);
    _sourceRoute.initialize(context, {}, status);
    _fanOutRoute.initialize(context, {}, status);
    // Without timekeeping the time trigger is never set up, which is why isTimed() asks
    // keepsTime() before it looks at the type.
    if (context.keepsTime()) _timeTrigger.initialize(context, map, engine, status);
}

void tKMODChassisArmStartTriggerSubExpert::setSegment(uint32_t segment, bool spansBothSegments)
{
    for (tRoute* route : {&_sourceRoute, &_fanOutRoute, &_timeTrigger.route})
    {
        route->setSegment(segment);
        route->setCrossSegmentRouting(spansBothSegments);
    }
}

bool tKMODChassisArmStartTriggerSubExpert::isTimed() const
{
    return _context->keepsTime() && _type.userDesiredValue == values::triggerType::time;
}

// A source without a type counts, and so does a source with the digital-edge type. A type of none
// set by the user, a timed trigger or an empty name rules it out.
bool tKMODChassisArmStartTriggerSubExpert::comesFromTerminal() const
{
    const bool isOff = _type.isSetByUser() && _type.userDesiredValue == values::triggerType::none;
    return !isTimed() && !isOff && _source.isSetByUser() && !_source.userDesiredValue.empty();
}

void tKMODChassisArmStartTriggerSubExpert::verify(tStatus2& status)
{
    // Only a type that the user has set to digital edge makes the source compulsory. With no type
    // and no source, the trigger is a command.
    if (_type.isSetByUser() && _type.userDesiredValue == values::triggerType::digitalEdge && !comesFromTerminal())
        report(status, statuses::triggerSourceEmpty).attribute(reportItem::attributeID, _source.getID());
    if (status.isError()) return;
    if (_context->keepsTime()) isTimed() ? _timeTrigger.attach(status) : _timeTrigger.detach(status);
    _master = nullptr;
    // Everything handed over before is cleared first. Otherwise a module would keep the source or
    // the filter from an earlier verify after the user has changed them.
    for (iKMODCartridgeCITimingExpert* module : *_modules) module->forgetArmStart(status);
    if (comesFromTerminal()) handSourceToModules(status);
    // Also holds for a named source that is on none of the modules: they get the source and this
    // flag, and the chassis routes the signal.
    if (!_master) handToModules<uint32_t>(*_modules, id::armStartFromBackplane, 1, status);
}

void tKMODChassisArmStartTriggerSubExpert::handSourceToModules(tStatus2& status)
{
    // The name has to be complete before it is split, because the owner found in it is compared
    // with the modules' devices.
    const auto source = fullTerminalName(*_context, _context->chassis, _source.userDesiredValue, status);
    tGUID owner;
    tNarrowString local;
    _context->terminals->splitTerminalName(source, owner, local, status);
    // A module of which the task only has the status channel makes no routes, so it can't pass the trigger on.
    for (iKMODCartridgeCITimingExpert* module : *_modules)
        if (!_master && module->getContext().device == owner &&
            valueOfAttribute<uint32_t>(*module, id::moduleChannelCount, status) != 0)
            _master = module;

    handToModules<tCaseInsensitiveWString>(*_modules, _source.getID(), source, status);
    handToModules<int32_t>(*_modules, _edge.getID(), _edge.getValue(status), status);
    // Every module is told, the master included. That does no harm there, since a module looks for
    // the source on its own lines before it turns to the master.
    for (iKMODCartridgeCITimingExpert* module : *_modules) module->setArmStartMaster(_master);
}

void tKMODChassisArmStartTriggerSubExpert::compile(tStatus2& status)
{
    // The lines below are named after the first module, so there has to be one.
    if (status.isError() || _modules->empty()) return;
    const tCaseInsensitiveWString timerLine = lineOfSlot(*_modules->front(), u"Timer", status);
    _terminal.setValueIfChanged(lineOfSlot(*_modules->front(), u"Oversample", status), status);
    // Released on every compile. Only routeToTimerLine specifies it again, so a filter that is
    // switched off or moves to the master doesn't linger on the chassis.
    _filter.release(status);
    // The master drives the backplane from its own slot, so both chassis routes have to go.
    if (_master)
    {
        handFilterToMaster(status);
        _fanOutRoute.release(status);
        return _sourceRoute.release(status);
    }

    if (isTimed())
    {
        // Both routes end at the same timer line, so the one for a command or signal has to be
        // gone before the timed one is compiled.
        _sourceRoute.release(status);
        _timeTrigger.route.setDestination(timerLine, status);
        _timeTrigger.compile(status);
    }
    else
        routeToTimerLine(timerLine, status);
    fanOut(timerLine, status);
}

// The module has a filter of its own, which runs on its timebase and on no other.
void tKMODChassisArmStartTriggerSubExpert::handFilterToMaster(tStatus2& status)
{
    const uint32_t enable = _filter.enable.getValue(status);
    if (status.isError() || enable == 0) return;

    // The width becomes a whole number of filter steps.
    const double timebase = _master->getContext().product->counterCaps.module->timebaseRate;
    // The range runs from 1 step to 65535 steps. With a timebase of 80 MHz, that is 100 ns to
    // 6.5535 ms.
    const double shortest = ticksPerFilterStep / timebase;
    const double longest = ticksPerFilterStep * mostFilterSteps / timebase;
    tDoubleAttribute& width = _filter.minimumPulseWidth;
    const double wanted = width.userDesiredValue;
    // Written as a negated test so that a width that is not a number is refused as well.
    if (!(wanted >= shortest && wanted <= longest))
        report(status, statuses::valueOutOfRange, sourceFile, 430)
            .continuousRangeError(width.getID(), wanted, shortest, longest);
    // Tells the user the width that really applies. At 80 MHz, a wanted 1.03 µs is 10.3 steps,
    // which becomes 10 steps and so 1 µs.
    width.setValueIfChanged(
        roundToNearestUInt32(timebase * wanted / ticksPerFilterStep) * ticksPerFilterStep / timebase, status);

    // Objects only to what the user has set, so defaults of these attributes pass.
    const auto refuse = [&](const iAttribute& attribute, uint32_t line) {
        if (attribute.isSetByUser())
            report(status, statuses::attributeNotSupported, sourceFile, line)
                .attribute(reportItem::firstAttributeID, attribute.getID());
    };
    refuse(_filter.timebaseRate, 442);
    refuse(_filter.timebaseSource, 450);
    refuse(_filter.secondEnable, 458);

    // Goes to the master alone and under the same attribute IDs. The master's fillArmStart needs
    // both values, as it filters only if enable and width have been handed over.
    setByExpert<uint32_t>(*_master, _filter.enable.getID(), enable, status);
    setByExpert<double>(*_master, width.getID(), width.currentValue, status);
}

void tKMODChassisArmStartTriggerSubExpert::routeToTimerLine(const tCaseInsensitiveWString& timerLine, tStatus2& status)
{
    tRoute& route = _sourceRoute;
    const bool isTold = comesFromTerminal();
    route.setSource(isTold ? _source.getValue(status).view() : terminalNames::software, status);
    route.setDestination(timerLine, status);
    // A software command has no attribute behind it. noAttribute also replaces the source
    // attribute that an earlier compile may have attached.
    route.attachAttributeToSource(
        isTold ? static_cast<int32_t>(_source.getID()) : nKVMRX100::tRouteOptions::noAttribute, status);

    // Needs the ends of the route, so it comes after they are set, and the group it yields has to
    // be in the route before compile. Without a filter, the group from an earlier compile is
    // dropped, because the route object is used again.
    if (isTold && _filter.enable.getValue(status) != 0)
    {
        _filter.setSource(route.getSource(), status);
        _filter.setDestination(route.getDestination(), status);
        _filter.specify(_source, false, status);
        route.setPassthroughTerminalGroupName(_filter.passthroughGroup(status), status);
    }
    else
        route.forgetPassthroughGroup(status);
    route.compile(status);
}

void tKMODChassisArmStartTriggerSubExpert::fanOut(const tCaseInsensitiveWString& timerLine, tStatus2& status)
{
    tVector<tCaseInsensitiveWString> slots;
    // The first module's slot is among the destinations too. Three modules give one route from the
    // first slot's Timer line to three Oversample lines.
    for (const iKMODCartridgeCITimingExpert* module : *_modules)
        slots.append(lineOfSlot(*module, u"Oversample", status));
    tRoute& route = _fanOutRoute;
    route.setSource(timerLine, status);
    route.setDestinations(slots, status);
    route.compile(status);
}

// On the way up, the time trigger comes last, so that the routes to the slots are in place before
// it. On the way down it goes first.
void tKMODChassisArmStartTriggerSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!goesUp(step)) _timeTrigger.addControlOperations(step, list, status);
    _fanOutRoute.addControlOperations(step, list, status);
    _sourceRoute.addControlOperations(step, list, status);
    if (goesUp(step)) _timeTrigger.addControlOperations(step, list, status);
}

}
