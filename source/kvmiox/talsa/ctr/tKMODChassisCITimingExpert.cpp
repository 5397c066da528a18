/*
 * Decides the timing that a counter task has in common across its chassis, and leads the timing
 * experts of the modules. After initialize the modules join one by one. analyzeTiming then picks
 * the segment, tells the modules their clock, and verifies the triggers, the clock and the sample
 * counts. compile turns the outcome into route records and the engine's part of the subsystem
 * record, and addControlOperations lists the operations for each step of the task. The clock, the
 * triggers and the timebase share one record of routes, while the start trigger has its own.
 */
#include "kvmiox/talsa/ctr/tKMODChassisCITimingExpert.h"

#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/reportPlaces.h"
#include "kvmiox/talsa/ctr/iKMODCartridgeCITimingExpert.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisCITimingExpert";

const tRegistration<tKMODChassisCITimingExpert> registration{"nKVMEX100::tKMODChassisCITimingExpert"};

}

// Hands the base class the places under which its errors are reported for this class.
tKMODChassisCITimingExpert::tKMODChassisCITimingExpert()
    : tChassisInputTimingExpert({.containers = {sourceFile, 1771, 1783, 1795},
                                 .unknownTimestamp = {sourceFile, 1861},
                                 .attributeOfModules = {sourceFile, 1714},
                                 .twoModulesOfOneName = {sourceFile, 1750}})
{}

tClass tKMODChassisCITimingExpert::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tKMODChassisCITimingExpert>();
}

void tKMODChassisCITimingExpert::initialize(const tExpertContext& context, tChassisChannels& counters,
                                            tSettingsManager<nKVMRX100::tTalsaCISubsystemSettings>& subsystem,
                                            tFilterLines& filterLines, tStatus2& status)
{
    if (status.isError()) return;
    // Points into the settings of the device expert, so compile writes straight into the record
    // which that expert commits.
    _subsystem = &subsystem.settings;
    _initialize(context, hashes::tKMODChassisCITimingExpertAttributeHash{}, subsystem.getSettingsID(), filterLines,
                status);

    // One record takes all routes of the engine, but for that of its start trigger.
    nKVMRX100::tDeferredRoutingSettings& routes = _triggerRoutes.settings;
    // The timebase comes before the clock, which is given a reference to it.
    _timebase.initialize(context, _attributes, routes, status);
    _clock.initialize(
        {context, _attributes, counters, _timebase, _subsystem->subsystem.timing.engine, routes, routes, filterLines},
        _modules, status);
    _armStart.initialize(context, _attributes, _modules, filterLines, _engineEnd, status);
    // The start trigger gets _startRoutes while the others write to the shared record. That lets
    // its route be committed separately, and later than the shared ones.
    _triggers.initialize({context, _attributes, filterLines, routes, _startRoutes.settings, nullptr}, status);
    _timeSync.initialize(context, _attributes,
                         {&timestampEvents::armStartTrigger, &timestampEvents::sampleClock,
                          &timestampEvents::startTrigger, &timestampEvents::referenceTrigger},
                         _engineEnd, status);

    _install(tableColumn::ciTiming, status);
    // Without a context the expert does not count as initialized, so nothing works on with a half
    // finished setup.
    if (status.isError()) _context = nullptr;
}

void tKMODChassisCITimingExpert::addModuleTimingExpert(nKVEXL200::iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeCITimingExpert>(&expert, status);
    if (!_checkInitialized(status)) return;
    // The module goes into two lists: the typed one here, which the clock and the arm start
    // trigger also read, and that of the base class.
    _modules.add(*module, status);
    _addModule(expert, status);
    // The module gets the shared record for the route of its sample clock. This ties the order of
    // the compiles together: the chassis clears that record before the modules compile.
    module->joinChassis(*this, {.sampleClock = &_triggerRoutes}, status);
}

bool tKMODChassisCITimingExpert::_isAvailable(uint32_t attributeID, tStatus2& status) const
{
    // These two attributes depend on whether the device keeps time. The others are left to the
    // base class.
    if (attributeID == id::armStartTriggerTime || attributeID == id::armStartTriggerTimestamp)
        return _context->keepsTime();
    return tChassisInputTimingExpert::_isAvailable(attributeID, status);
}

void tKMODChassisCITimingExpert::analyzeTiming(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    _timeSync.joinSyncDomain(status);
    // Has to precede clockModules, so that the modules are told a clock terminal that suits the
    // chosen segment.
    if (_context->chassisCaps().segments > 1) selectSegment(status);
    // Drops what an earlier compile attached to the source. compile attaches it anew at its end.
    _clock.source.retrieval = nullptr;
    // Starts again from the user's wish, so an engine found for an earlier run does not stay.
    _engine.set(attributeState::setByExpert, _requestedEngine.userDesiredValue, status);
    // A module can be in the task only for its status channel, and needs no timing then.
    if (!anyModuleHasChannels(status)) return;
    clockModules(status);
    if (namesAnyTerminal(_timebase.exportTerminals.userDesiredValue))
        report(status, statuses::attributeNotSupported, sourceFile, 817)
            .attribute(reportItem::firstAttributeID, id::sampleClockTimebaseExportTerminals);

    _armStart.verify(status);
    _triggers.verify(status);
    _timeSync.verifyTimestamps(status);
    // Takes the timing type after clockModules has filled in a default for it. The check that the
    // triggers have a clock follows, since it needs the settled clock.
    _clock.verify(_acquisition.timingType.userDesiredValue, status);
    _verifyTriggersHaveClock(status);
    verifySampleCounts(status);
    _attachEngineRetrieval(!isSet(_requestedEngine), status);
}

// The engine is that of the first segment with a module of the task.
void tKMODChassisCITimingExpert::selectSegment(tStatus2& status)
{
    const nKVMRX100::tChassisCaps& backplane = _context->chassisCaps();
    uint32_t slots = 0;
    // Gathers the slots into one mask, so several modules can be looked up in a single step.
    for (const iKMODCartridgeCITimingExpert* module : _modules) slots |= bitOfSlot(module->getContext().slotIndex);
    // If no segment matches the slots, the present one is kept.
    _setSegment(firstSegmentWith(slots, backplane).value_or(_segment), status);
    const bool both = spanBothSegments(slots, backplane);

    auto& record = _subsystem->subsystem;
    // The clock, the arm start trigger and the record must agree on the segment and on whether
    // both are spanned, so the values found above are passed on unchanged.
    _followSegment(_clock, record.timing.engine, record.control, both, status);
    _armStart.setSegment(_segment, both);
    _subsystem->data.bothSegments = both;
}

bool tKMODChassisCITimingExpert::anyModuleHasChannels(tStatus2& status)
{
    // Stops at the first module with a channel: counts of 0, 2 and 1 are decided at the second
    // module.
    const bool any = std::ranges::any_of(_modules, [&](iKMODCartridgeCITimingExpert* module) {
        return valueOfAttribute<uint32_t>(*module, id::moduleChannelCount, status) != 0;
    });
    // An error while reading counts as no channels. analyzeTiming then returns early, with the
    // error in its status.
    return any && !status.isError();
}

void tKMODChassisCITimingExpert::clockModules(tStatus2& status)
{
    // Comes first because the timing type handed out next may be the default made here.
    _defaultTimingType(_clock.getRequestedRate(status), status);
    // The modules go by the timing type when they compile.
    handToModules<int32_t>(_modules, id::sampleTimingType, _acquisition.timingType.userDesiredValue, status);
    // Fixed to rising, whatever edge the user asks for, because the modules run on the clock of
    // the engine and not on the user's source.
    handToModules<int32_t>(_modules, id::sampleClockActiveEdge, values::edge::rising, status);
    // The modules get the engine's own clock terminal under its qualified name, so they all sample
    // on the same signal.
    handToModules<tCaseInsensitiveWString>(_modules, id::sampleClockSource,
                                           _qualified(_engineTerminal(tEngineSignal::sampleClock, status), status),
                                           status);
}

void tKMODChassisCITimingExpert::verifySampleCounts(tStatus2& status)
{
    using namespace statuses;
    // The checks differ with a reference trigger, which needs a finite task and has pretrigger
    // samples, so its type is read first and passed along.
    const auto referenceType = desiredValueOfAttribute<int32_t>(_attributes, id::referenceTriggerType, status);
    withPlaces(
        status, sourceFile,
        {{referenceTriggerNeedsFinite, 851},
         {valueOutOfRange, 875},
         {fewerSamplesThanPretrigger, 891},
         {tooManyPosttriggerSamples, 912},
         {tooManySamples, 924}},
        [&] { _acquisition.verify(_context->product->counterCaps.chassis->sampleLimits, referenceType, status); });
}

void tKMODChassisCITimingExpert::compile(tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    // Clears what an earlier compile left. The modules add to _triggerRoutes when they compile, so
    // this must come before them or their routes would be lost.
    for (tDeferredRoutes* routes : {&_triggerRoutes, &_startRoutes}) routes->settings.clear(status);
    _clock.commit(status);
    _armStart.compile(status);
    _triggers.commit(status);
    // Only the start routes are committed here. The shared record is still open to the modules,
    // whose compile comes later.
    _startRoutes.commit(status);
    _timeSync.commitTimestamps(status);
    // Follows the clock and the triggers, because they were all given these filter lines to use.
    _filterLines->compile(status);

    _fillRecord(_subsystem->subsystem.timing.engine, _subsystem->data, status);
    _attributes.markAllAttributes(status);
    _attachSourceRetrieval(_clock.source, status);
}

void tKMODChassisCITimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (!_checkInitialized(status)) return;
    switch (step)
    {
    // Builds up from the timebase to the clock, the triggers, the routes and at last the filter
    // lines. The uncommit case takes exactly the reverse order, so a change to one needs the same
    // change in the other.
    case tStep::commit:
        _timebase.addControlOperations(step, list, status);
        _clock.addControlOperations(step, list, status);
        _armStart.addControlOperations(step, list, status);
        _triggers.addControlOperations(step, list, status);
        addOperation(list, _triggerRoutes, step, status);
        _timeSync.addControlOperations(step, list, status);
        addOperations(list, {{_armStart.timeRouteRecord(), step}, {_startRoutes, step}}, status);
        return _filterLines->addControlOperations(step, list, status);
    case tStep::prepareStart:
        // The arm start trigger goes through both prepareStart and start at this point, ahead of
        // the other triggers. That is why the start case below no longer mentions it.
        for (const tStep its : {step, tStep::start}) _armStart.addControlOperations(its, list, status);
        return _addStartOfTriggers(step, list, status);
    case tStep::start: return _addStartOfTriggers(step, list, status);
    // Nothing is undone at the stop itself. The work is left to finishStop.
    case tStep::stop: return;
    // Winds down in the opposite order to the commit: timestamps, triggers, and the arm start
    // trigger last.
    case tStep::finishStop:
        _timeSync.addControlOperations(step, list, status);
        _triggers.addControlOperations(step, list, status);
        return _armStart.addControlOperations(step, list, status);
    case tStep::uncommit:
        _filterLines->addControlOperations(step, list, status);
        addOperations(list, {{_startRoutes, step}, {_armStart.timeRouteRecord(), step}}, status);
        _timeSync.addControlOperations(step, list, status);
        addOperation(list, _triggerRoutes, step, status);
        _triggers.addControlOperations(step, list, status);
        _armStart.addControlOperations(step, list, status);
        _clock.addControlOperations(step, list, status);
        return _timebase.addControlOperations(step, list, status);
    }
}

}
