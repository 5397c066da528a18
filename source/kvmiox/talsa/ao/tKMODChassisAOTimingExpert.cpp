#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

using tExpert = tKMODChassisAOTimingExpert;
namespace id = attributes;
namespace code = controls::supervisor;

const tRegistration<tExpert> registration{"nKVMEX100::tKMODChassisAOTimingExpert"};

}

void* tExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iTimingExpert, iSupportedSyncStrategies, iWaitForValidTimestamp, iSyncStrategyTaskInfoProvider>(
        this, key);
}

void tExpert::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes.initialize(context.task, hashes::tKMODChassisAOTimingExpertAttributeHash{}, status);
    addOwnAttributes(status);

    _controller.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps().controllerSupervisor, status);
    _controller.settings.controller.simulated = context.simulated;
    _controller.settings.controller.hasWatchdog = context.chassisCaps().extension && context.numbersEngines();
    const tDeferredEnd engine{_controller.getSettingsID(), deferredRouteSource::outputTimingEngine};
    bindDeferredRoutes(_clockRoutes, context, engine, engine, status);
    bindDeferredRoutes(_triggerRoutes, context, engine, engine, status);
    bindDeferredRoutes(_startRoutes, context, {}, engine, status);
    _engineRetrieval.initialize(context, engine.settingsID);
    _filterLines.initialize(context, engine.settingsID, false, status);

    _timebase.initialize(context, _attributes, _clockRoutes.settings, status);
    _clock.initialize(context, _attributes, &_triggerRoutes.settings, status);
    _clockFilter.initialize(_filterLines, status);
    _clockExport.initialize(context, _attributes, &_triggerRoutes.settings, status);
    _startTrigger.initialize(context, _attributes, u"ao/StartTrigger", _startRoutes.settings, _filterLines, status);
    _pauseTrigger.initialize(context, _attributes, u"ao/PauseTrigger", _triggerRoutes.settings, _filterLines, status);
    _timeSync.initialize(context, _attributes, {&timestampEvents::sampleClock, &timestampEvents::startTrigger}, engine,
                         status);
    _syncPulse.initialize(context, _attributes, engine.settingsID, status);
    _rateCommittal.initialize(engine.settingsID, *context.task, &_timebase.rate(), &_timebase.divisor, status);

    _clockTerminal.setAllValues(qualified(terminalNames::aoSampleClock, status), status);
    _sourceControllerID.setAllValues(engine.settingsID, status);
    _controllerID.setAllValues(engine.settingsID, status);
    runProductInstaller(tableColumn::aoTiming, *context.product, _attributes, status);
    _maximumRate.setAllValues(0, status);
    _segment.setAllValues(0, status);
    _syncPulse.installDefaults(status);
}

void tExpert::addOwnAttributes(tStatus2& status)
{
    _attributes.addAttributes(listOf(&_rate, &_maximumRate, &_allowsDefaultRate, &_clockTerminal, &_timingType,
                                     &_acquisitionType, &_samplesPerChannel, &_engineOnDemand, &_engine, &_segment,
                                     &_syncRole, &_sourceControllerID, &_controllerID, &_watchdogFlag, &_blockSize,
                                     &_transferValue1, &_transferValue2),
                              status);
    _attributes.addAttributes(_clockFilter.attributeList(), status);
    if (!_context->numbersEngines()) return;

    _attributes.addAttributes(listOf(&_requestedEngine, &_controllerTransferValue, &_singlePointSetting1,
                                     &_singlePointSetting2, &_singlePointWaitMode),
                              status);
    _controllerTransferValue.setAllValues(specialValue::none, status);
}

void tExpert::addModuleTimingExpert(iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeAOTimingExpert>(&expert, status);
    if (status.isError()) return;
    if (!_joinedModules.tryAppend(module)) report(status, statuses::outOfMemory);
    module->joinChassis(*this, {&_syncPulse.routesToModules, &_clockRoutes, &_triggerRoutes}, status);
    heedModulesIn(allSlots, status);
}

void tExpert::heedModulesIn(uint32_t slots, tStatus2& status)
{
    if (status.isError()) return;
    _modules.clear();
    for (iKMODCartridgeAOTimingExpert* module : _joinedModules)
        if ((slots & bitOfSlot(module->getContext().slotIndex)) != 0 && !_modules.tryAppend(module))
            report(status, statuses::outOfMemory);
    _syncPulse.findModulesThatNeedPulse(_modules, status);
}

// The engine of the first segment with channels serves the task.
void tExpert::setSegment(uint32_t segment, bool bothSegments, tStatus2& status)
{
    _segment.set(attributeState::setByExpert, segment, status);
    _filterLines.setSegment(segment, status);
    if (status.isError()) return;
    _controller.settings.output.engineIndex = segment;
    _controller.settings.output.bothSegments = bothSegments;

    const auto follow = [&](auto& user, bool crosses) {
        user.setSegment(segment);
        user.setCrossSegmentRouting(crosses);
    };
    follow(_timebase, bothSegments);
    follow(_clock, bothSegments);
    follow(_clockExport, bothSegments);
    follow(_startTrigger, bothSegments);
    follow(_pauseTrigger, bothSegments && _pauseTrigger.getType(status) != values::triggerType::none);
    _syncPulse.setSegment(segment, bothSegments);
    _engineRetrieval.setSegment(segment);
}

tWideView tExpert::engineTerminal(tEngineSignal signal, tStatus2& status) const
{
    return outputEngineTerminal(signal, _context->chassisCaps().engineScheme, _engine.userDesiredValue, status);
}

tCaseInsensitiveWString tExpert::qualified(tWideView terminal, tStatus2& status) const
{
    return fullTerminalName(*_context, _context->device, terminal, status);
}

bool tExpert::isAvailable(uint32_t attribute) const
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

    default: return chassisHasUseFor(attribute, *_context);
    }
}

iAttribute* tExpert::queryTimingAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (!_context || !isAvailable(attributeID)) return nullptr;
    iAttribute* attribute = _attributes.getAttributePtr(attributeID, status);
    // With the strategy, only the driver knows the engine.
    if (attribute && !_clockTerminal.retrieval)
        refreshTerminalName(*attribute, {*_context, _segment.currentValue}, _engine.currentValue, tEngineSide::output,
                            status);
    return status.isError() ? nullptr : attribute;
}

void tExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

void tExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names, tStatus2& status)
{
    const bool byTime = _context && _context->keepsTime();
    const bool noDeltaSigma = !_syncPulse.isNeeded();
    const bool onlyDeltaSigma = !noDeltaSigma && _syncPulse.modules().size() == _modules.size();
    offerStrategies(names,
                    {{"nKVMEX100::tKMODTimeSyncStrategy", byTime && noDeltaSigma},
                     {"nKVMEX100::tKMOD_DSATimeSyncStrategy", byTime && onlyDeltaSigma},
                     {"nKVMEX100::tKMODMixedTimeSyncStrategy", byTime},
                     {"nKVMEX100::tKMODHybridTimeSyncStrategy", noDeltaSigma},
                     {"nKVMEX100::tKMOD_DSAHybridTimeSyncStrategy", onlyDeltaSigma},
                     {"nKVMEX100::tKMODMixedHybridTimeSyncStrategy"},
                     {"nKVMEX100::tKMOD_AOSyncStrategy", noDeltaSigma},
                     {"nKVMEX100::tKMOD_AO_DSASyncStrategy", onlyDeltaSigma},
                     {"nKVMEX100::tKMOD_AOMixedSyncStrategy"}},
                    status);
}

void tExpert::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out, tStatus2& status)
{
    _timeSync.waitForValidTimestamp(kind, timeoutSeconds, out, status);
}

nKVEXL200::iTaskFacade* tExpert::getTaskFacade(tStatus2& status)
{
    return _context && !status.isError() ? _context->task : nullptr;
}

const nKVMRX100::tProductDescriptor* tExpert::getProductDescriptor(tStatus2& status)
{
    return _context && !status.isError() ? _context->product : nullptr;
}

// The routes of timebase and sample clock are deferred: their records make them. Those of the engine are in the task
// only while it is used.
void tExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    _syncPulse.addControlOperations(code::commit, list, status);
    _timeSync.addControlOperations(tPhase::commit, list, status, tLatchOrder::afterRoute);
    if (_usesEngine)
    {
        addOperations(
            list, {{_startRoutes, code::commit}, {_triggerRoutes, code::commit}, {_clockRoutes, code::commit}}, status);
        _startTrigger.addCommitControlOperations(list, status);
        _pauseTrigger.addCommitControlOperations(list, status);
        _clockExport.addCommitControlOperations(list, status);
        addOperation(list, _controller, code::commit, status);
    }
    _filterLines.addCommitControlOperations(list, status);
}

void tExpert::addPreStartControlOperations(tControlList& list, tStatus2& status)
{
    _startTrigger.addTimeTriggerControlOperations(code::prepareStart, list, status);
    _timeSync.addControlOperations(tPhase::start, list, status);
    addOperation(list, _controller, code::prepareStart, status);
    _syncPulse.addControlOperations(code::prepareStart, list, status);
}

// On a controller a stream starts its engine itself, once it has samples for it.
bool tExpert::isStartedByCommand() const
{
    return !_context->numbersEngines() || isSinglePoint() || usesEngineOnDemand();
}

void tExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!isSlave()) _syncPulse.addControlOperations(code::start, list, status);
    if (isStartedByCommand()) addOperation(list, _controller, code::start, status);
    _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
}

void tExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (isStartedByCommand()) addOperation(list, _controller, code::stop, status);
    if (!isSlave()) _syncPulse.addControlOperations(code::stop, list, status);
    _startTrigger.addTimeTriggerControlOperations(code::finishStop, list, status);
}

void tExpert::addPostStopControlOperations(tControlList& list, tStatus2& status)
{
    _syncPulse.addControlOperations(code::finishStop, list, status);
    addOperation(list, _controller, code::finishStop, status);
    _timeSync.addControlOperations(tPhase::stop, list, status);
}

void tExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _filterLines.addUncommitControlOperations(list, status);
    if (_usesEngine)
    {
        addOperations(list,
                      {{_controller, code::uncommit},
                       {_clockRoutes, code::uncommit},
                       {_triggerRoutes, code::uncommit},
                       {_startRoutes, code::uncommit}},
                      status);
        _startTrigger.addUncommitControlOperations(list, status);
        _pauseTrigger.addUncommitControlOperations(list, status);
        _clockExport.addUncommitControlOperations(list, status);
    }
    _timeSync.addControlOperations(tPhase::uncommit, list, status);
    _syncPulse.addControlOperations(code::uncommit, list, status);
}

}
