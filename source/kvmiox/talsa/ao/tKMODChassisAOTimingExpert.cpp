#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;
namespace code = controls::supervisor;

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
    _controller.settings.controller.hasWatchdog = context.chassisCaps().extension && context.numbersEngines();
    const uint32_t controllerID = _controller.getSettingsID();

    _initialize(context, hashes::tKMODChassisAOTimingExpertAttributeHash{}, controllerID, status);
    _attributes.addAttributes(listOf(&_allowsDefaultRate, &_engineOnDemand, &_syncRole, &_timebaseExports), status);
    _timeSync.initialize(context, _attributes, {&timestampEvents::sampleClock, &timestampEvents::startTrigger},
                         _engineEnd, status);
    _syncPulse.initialize(context, _attributes, controllerID, status);
    _rateCommittal.initialize(controllerID, *context.task, &_timebase.rate(), &_divisor, status);

    _install(tableColumn::aoTiming, status);
    _maximumRate.setAllValues(0, status);
    _syncPulse.installDefaults(status);
}

void tKMODChassisAOTimingExpert::addModuleTimingExpert(iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeAOTimingExpert>(&expert, status);
    if (status.isError()) return;
    if (!_modules.tryAppend(module)) report(status, statuses::outOfMemory);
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
    _offerStrategies(names,
                     {"nKVMEX100::tKMOD_AOSyncStrategy", "nKVMEX100::tKMOD_AO_DSASyncStrategy",
                      "nKVMEX100::tKMOD_AOMixedSyncStrategy"},
                     _syncPulse.modules().size(), _modules.size(), status);
}

void tKMODChassisAOTimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    _syncPulse.addControlOperations(code::commit, list, status);
    _timeSync.addControlOperations(tPhase::commit, list, status, tLatchOrder::afterRoute);
    if (_usesEngine)
    {
        _addRouteCommits(list, status);
        addOperation(list, _controller, code::commit, status);
    }
    _filterLines.addCommitControlOperations(list, status);
}

void tKMODChassisAOTimingExpert::addPreStartControlOperations(tControlList& list, tStatus2& status)
{
    _startTrigger.addTimeTriggerControlOperations(code::prepareStart, list, status);
    _timeSync.addControlOperations(tPhase::start, list, status);
    addOperation(list, _controller, code::prepareStart, status);
    _syncPulse.addControlOperations(code::prepareStart, list, status);
}

// On a controller a stream starts its engine itself, once it has samples for it.
bool tKMODChassisAOTimingExpert::isStartedByCommand() const
{
    return !_context->numbersEngines() || isSinglePoint() || usesEngineOnDemand();
}

void tKMODChassisAOTimingExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!isSlave()) _syncPulse.addControlOperations(code::start, list, status);
    if (isStartedByCommand()) addOperation(list, _controller, code::start, status);
    _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
}

void tKMODChassisAOTimingExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (isStartedByCommand()) addOperation(list, _controller, code::stop, status);
    if (!isSlave()) _syncPulse.addControlOperations(code::stop, list, status);
    _startTrigger.addTimeTriggerControlOperations(code::finishStop, list, status);
}

void tKMODChassisAOTimingExpert::addPostStopControlOperations(tControlList& list, tStatus2& status)
{
    _syncPulse.addControlOperations(code::finishStop, list, status);
    addOperation(list, _controller, code::finishStop, status);
    _timeSync.addControlOperations(tPhase::stop, list, status);
}

void tKMODChassisAOTimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _filterLines.addUncommitControlOperations(list, status);
    if (_usesEngine)
    {
        addOperation(list, _controller, code::uncommit, status);
        _addDeferredRouteUncommits(list, status);
        _startTrigger.addUncommitControlOperations(list, status);
        _pauseTrigger.addUncommitControlOperations(list, status);
        _clockExport.addUncommitControlOperations(list, status);
    }
    _timeSync.addControlOperations(tPhase::uncommit, list, status);
    _syncPulse.addControlOperations(code::uncommit, list, status);
}

}
