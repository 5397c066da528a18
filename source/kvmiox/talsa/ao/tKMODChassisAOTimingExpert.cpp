/*
 * Sets up the chassis side of an analog-output task's timing, links the modules to it and lists
 * the operations for the steps of a run. Setup ties one settings record to the attributes, the
 * sync pulse and the rate committal. Modules then join one at a time, and both _modules and
 * _syncPulse are told of them. addControlOperations later reads what compilation has settled, such
 * as _usesEngine, and asks the parts for their operations in an order that depends on the step.
 */
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

// The number of the engine that a chassis keeps for analog output.
constexpr uint32_t analogEngine = 0;

const tRegistration<tKMODChassisAOTimingExpert> registration{"nKVMEX100::tKMODChassisAOTimingExpert"};

}

tKMODChassisAOTimingExpert::tKMODChassisAOTimingExpert()
    : tTimingExpert(tEngineSide::output, analogEngine, {}, {timebaseSourceFile, 219, 259})
{}

void tKMODChassisAOTimingExpert::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _controller.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                           context.product->aoCaps.chassis->controllerSupervisor, status);
    _controller.settings.controller.simulated = context.simulated;
    _controller.settings.controller.hasWatchdog = context.chassisCaps().watchdog && context.numbersEngines();
    // Fetched once the manager is set up, because three of the calls below tie their parts to this
    // record.
    const uint32_t controllerID = _controller.getSettingsID();

    _initialize(context, hashes::tKMODChassisAOTimingExpertAttributeHash{}, controllerID, status);
    _attributes.addAttributes(listOf(&_allowsDefaultRate, &_engineOnDemand, &_syncRole, &_timebaseExports), status);
    _timeSync.initialize(context, _attributes, {&timestampEvents::sampleClock, &timestampEvents::startTrigger},
                         _engineEnd, status);
    _syncPulse.initialize(context, _attributes, controllerID, status);
    _rateCommittal.initialize(controllerID, *context.task, &_timebase.rate(), &_divisor, status);

    _install(tableColumn::aoTiming, status);
    // The limit depends on the number of channels, so it stays 0 until checkRate works it out.
    // Four channels take 3 * 4 + 2 = 14 ticks, so it is then a fourteenth of the timebase's base
    // rate, or less if a module is slower.
    _maximumRate.setAllValues(0, status);
    _syncPulse.installDefaults(status);
}

void tKMODChassisAOTimingExpert::addModuleTimingExpert(iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeAOTimingExpert>(&expert, status);
    // If the cast has failed, module must not be dereferenced.
    if (status.isError()) return;
    _modules.add(*module, status);
    // The module gets the addresses of route groups held here, so this expert must stay in place
    // while a module uses them.
    module->joinChassis(*this, {&_clockRoutes, &_triggerRoutes, &_syncPulse.routesToModules}, status);
    _syncPulse.addModule(*module, status);
}

bool tKMODChassisAOTimingExpert::_isAvailable(uint32_t attribute, tStatus2& status) const
{
    switch (attribute)
    {
    case id::syncPulseType:
    case id::syncPulseTime:
    case id::syncPulseTimescale:
    case id::syncPulseSource:
    case id::syncPulseMinimumDelay:
    case id::syncPulseDelay:
    case id::moduleDelay:
    case id::addedModuleDelay: return _syncPulse.isNeeded();

    default: return tTimingExpert::_isAvailable(attribute, status);
    }
}

void tKMODChassisAOTimingExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names,
                                                            tStatus2& status)
{
    // The two counts tell tasks apart: of three modules, none, some or all may take part in the
    // sync pulse.
    _offerStrategies(names,
                     {"nKVMEX100::tKMOD_AOSyncStrategy", "nKVMEX100::tKMOD_AO_DSASyncStrategy",
                      "nKVMEX100::tKMOD_AOMixedSyncStrategy"},
                     _syncPulse.modules().size(), _modules.size(), status);
}

void tKMODChassisAOTimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    const auto addController = [&] { addOperation(list, _controller, step, status); };
    switch (step)
    {
    case tStep::commit:
        _syncPulse.addControlOperations(step, list, status);
        _timeSync.addControlOperations(step, list, status, tLatchOrder::afterRoute);
        // Without the engine, compile has withdrawn the routes and the controller's record, so
        // there is nothing of them to commit.
        if (_usesEngine)
        {
            _addDeferredRoutes(step, list, status);
            addInTurn(step, list, status, _startTrigger, _pauseTrigger, _clockExport);
            // The controller follows the routes and triggers here and precedes them in uncommit,
            // so the engine is set up last and undone first.
            addController();
        }
        // Outside the condition, because compile prepares the filters with or without the engine.
        return _filterLines.addControlOperations(step, list, status);
    case tStep::prepareStart:
        _startTrigger.addControlOperations(step, list, status);
        // A timestamp tells the first event since it was made ready, so it comes before the engine.
        _timeSync.addControlOperations(step, list, status);
        addController();
        // This sends the sync pulse. When the modules have settled, the engine may start, so it is ready by now.
        return _syncPulse.addControlOperations(step, list, status);
    case tStep::start:
        // A slave leaves the pulse out of start and stop only; it still takes part in the other
        // steps.
        if (!isSlave()) _syncPulse.addControlOperations(step, list, status);
        if (isStartedByCommand()) addController();
        return _startTrigger.addControlOperations(step, list, status);
    case tStep::stop:
        // Must be the same test as in start, so that an engine started by its stream gets no
        // command in either step.
        if (isStartedByCommand()) addController();
        if (!isSlave()) _syncPulse.addControlOperations(step, list, status);
        // The start trigger gets its finishStop work already in this step, as the case below
        // doesn't call it.
        return _startTrigger.addControlOperations(tStep::finishStop, list, status);
    case tStep::finishStop:
        // Pulse, controller, timestamps: the reverse of their order in prepareStart.
        _syncPulse.addControlOperations(step, list, status);
        addController();
        return _timeSync.addControlOperations(step, list, status);
    case tStep::uncommit:
        _filterLines.addControlOperations(step, list, status);
        if (_usesEngine)
        {
            addController();
            _addDeferredRoutes(step, list, status);
            _startTrigger.addControlOperations(step, list, status);
            _pauseTrigger.addControlOperations(step, list, status);
            _clockExport.addControlOperations(step, list, status);
        }
        _timeSync.addControlOperations(step, list, status);
        return _syncPulse.addControlOperations(step, list, status);
    }
}

// On a controller a stream starts its engine itself, once it has samples for it.
bool tKMODChassisAOTimingExpert::isStartedByCommand() const
{
    // With numbered engines, a buffered task that is neither single-point nor on demand with the
    // engine yields false, and its stream does the starting.
    return !_context->numbersEngines() || isSinglePoint() || usesEngineOnDemand();
}

}
