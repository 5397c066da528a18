#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"

#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAITimingExpert> registration{"nKVMEX100::tKMODChassisAITimingExpert"};
const tAbstractRegistration<iKMODChassisInputTimingExpert> inputTiming{"nKVMEX100::iKMODChassisInputTimingExpert"};

}

tKMODChassisAITimingExpert::tKMODChassisAITimingExpert() = default;
tKMODChassisAITimingExpert::~tKMODChassisAITimingExpert() = default;

void* tKMODChassisAITimingExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iKMODChassisInputTimingExpert, iSupportedSyncStrategies, iWaitForValidTimestamp,
                     iSyncStrategyTaskInfoProvider, iKMODCartridgeAITimingParent>(this, key);
}

tClass tKMODChassisAITimingExpert::getClass(tStatus2& status) const
{
    return status.isError() ? tClass() : staticGetClass<tKMODChassisAITimingExpert>();
}

tAITimingParts tKMODChassisAITimingExpert::parts()
{
    return {*_context, _attributes, _modules, *_channels, _clock, _timebase, _segment};
}

bool tKMODChassisAITimingExpert::checkInitialized(tStatus2& status) const
{
    if (!_context) report(status, statuses::wrongInterface);
    return !status.isError();
}

void tKMODChassisAITimingExpert::initialize(const tExpertContext& context, tChassisChannels& channels,
                                            tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings>& subsystem,
                                            tFilterLines& filterLines, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _channels = &channels;
    _subsystem = &subsystem.settings;
    _filterLines = &filterLines;
    _attributes.initialize(context.task, hashes::tKMODChassisAITimingExpertAttributeHash{}, status);
    addOwnAttributes(status);

    const tDeferredEnd engine{subsystem.getSettingsID(), deferredRouteSource::inputTimingEngine};
    _syncPulse.initialize(context, _attributes, status);
    bindDeferredRoutes(_clockRoutes, context, engine, engine, status);
    bindDeferredRoutes(_triggerRoutes, context, engine, engine, status);
    bindDeferredRoutes(_startRoute, context, {}, engine, status);
    _engineRetrieval.initialize(context, engine.settingsID);

    _timebase.initialize(context, _attributes, _clockRoutes.settings, status);
    _clock.initialize({context, _attributes, _modules.all, channels, _timebase, _subsystem->subsystem.timing.engine,
                       _clockRoutes.settings, _triggerRoutes.settings, filterLines},
                      status);
    _triggers.initialize(
        {context, _attributes, filterLines, _triggerRoutes.settings, _startRoute.settings, &_modules.all}, status);
    _timeSync.initialize(
        context, _attributes,
        {&timestampEvents::sampleClock, &timestampEvents::startTrigger, &timestampEvents::referenceTrigger},
        {engine.settingsID, engine.kind}, status);
    if (context.keepsTime()) _startTime.initialize(_attributes, status);
    _timerRouting.initialize(context, _syncPulse.generator.getSettingsID(), engine.settingsID, status);

    runProductInstaller(tableColumn::aiTiming, *context.product, _attributes, status);
    installDefaults(engine.settingsID, status);
    if (status.isError()) _context = nullptr;
}

void tKMODChassisAITimingExpert::addOwnAttributes(tStatus2& status)
{
    _attributes.addAttributes(_acquisition.attributeList(), status);
    _attributes.addAttributes(_timer.attributeList(), status);
    _attributes.addAttributes(listOf(&_requestedEngine, &_engine, &_segmentAttribute, &_exportedSignalLine,
                                     &_exportedSignal, &_multiTaskCaps, &_syncRole, &_sourceSubsystemID, &_subsystemID,
                                     &_hasFastModule, &_anyChassisHasFastModule, &_anyDeviceIsController,
                                     &_watchdogFlag, &_inputBlockSize, &_transferValue1, &_transferValue2),
                              status);
    _multiTaskCaps.setAllValues({}, status);
    if (!_context->numbersEngines()) return;
    _attributes.addAttributes(
        listOf(&_controllerTransferValue, &_singlePointSetting1, &_singlePointSetting2, &_singlePointWaitMode), status);
    _controllerTransferValue.setAllValues(specialValue::none, status);
}

void tKMODChassisAITimingExpert::installDefaults(uint32_t subsystemID, tStatus2& status)
{
    _sourceSubsystemID.setAllValues(subsystemID, status);
    _subsystemID.setAllValues(subsystemID, status);
    for (tU32Attribute* attribute :
         {&_segmentAttribute, &_hasFastModule, &_anyChassisHasFastModule, &_anyDeviceIsController})
        attribute->setAllValues(0, status);
    _syncPulse.installDefaults(status);
    _timer.installDefaults(status);
    _timeSync.publishSampleClockTimestamp(status);
}

void tKMODChassisAITimingExpert::addModuleTimingExpert(nKVEXL200::iTimingExpert& expert, tStatus2& status)
{
    auto* module = castTo<iKMODCartridgeAITimingExpert>(&expert, status);
    if (!checkInitialized(status)) return;
    _modules.add(*module, status);
    if (_hasFastModule.getValue(status) == 0)
        _hasFastModule.set(attributeState::setByExpert, !module->isSlowDevice(), status);
}

// A controller lets slow modules lag only beside a fast one. In a task with a controller, all chassis follow that rule.
bool tKMODChassisAITimingExpert::allowsSlowModules() const
{
    if (!_context) return false;
    const bool isShared = isSet(_anyChassisHasFastModule);
    const bool isAnyFast = isShared && _anyChassisHasFastModule.currentValue != 0;
    if (_context->numbersEngines())
        return isAnyFast || !std::ranges::all_of(_modules.all, &iKMODCartridgeAITimingExpert::isSlowDevice);
    if (isShared && !isAnyFast && _anyDeviceIsController.currentValue != 0) return false;
    return _context->chassisCaps().slowModuleAllowance != 0;
}

bool tKMODChassisAITimingExpert::isAnyDeviceAController(tStatus2& status)
{
    return isSet(_anyDeviceIsController) && _anyDeviceIsController.getValue(status) != 0 && !status.isError();
}

auto tKMODChassisAITimingExpert::getAcquisition(tStatus2& status) -> tAcquisition
{
    if (!checkInitialized(status)) return {};
    return {.samplesPerChannel = _acquisition.samplesPerChannel.getValue(status),
            .pretriggerSamples = getPretriggerSampleCount(status),
            .recordCount = _timer.recordCount(),
            .firstDuration = _timer.firstDuration(),
            .secondDuration = _timer.secondDuration(),
            .sampleRate = _clock.getCoercedRate(status)};
}

uint64_t tKMODChassisAITimingExpert::getInputBlockSize(tStatus2& status)
{
    return status.isError() ? 0 : _inputBlockSize.getValue(status);
}

bool tKMODChassisAITimingExpert::isEndless(tStatus2& status)
{
    return !_acquisition.isFinite(status) && !status.isError();
}

uint32_t tKMODChassisAITimingExpert::getTimingEngineIndex(tStatus2& status)
{
    return status.isError() ? 0 : _engine.userDesiredValue;
}

int32_t tKMODChassisAITimingExpert::getReferenceTriggerType(tStatus2& status)
{
    return status.isError() ? values::triggerType::none : _triggers.reference.getTriggerType(status);
}

uint32_t tKMODChassisAITimingExpert::getPretriggerSampleCount(tStatus2& status)
{
    return _acquisition.getPretriggerCount(getReferenceTriggerType(status), status);
}

int32_t tKMODChassisAITimingExpert::getReferenceTriggerHandling(tStatus2& status)
{
    if (!checkInitialized(status)) return 0;
    const bool usesTimer = !_channels->empty() &&
                           valueOfAttribute<int32_t>(*_channels->front(), attributes::aiTransferCondition, status) ==
                               values::inputDataTransferCondition::cartridgeTimer;
    return usesTimer || getReferenceTriggerType(status) == values::triggerType::none
               ? values::referenceTriggerWord::withoutReferenceTrigger
               : values::referenceTriggerWord::withReferenceTrigger;
}

bool tKMODChassisAITimingExpert::isUntriggeredSampleClockTiming(tStatus2& status)
{
    return !status.isError() && _acquisition.timingType.getValue(status) == values::sampleTimingType::sampleClock &&
           _triggers.start.getTriggerType(status) == values::triggerType::none;
}

void tKMODChassisAITimingExpert::getModuleRates(tVector<double>& rates, tStatus2& status)
{
    for (iKMODCartridgeAITimingExpert* module : _modules.all)
        if (const auto rate = moduleValue<double>(*module, attributes::moduleScanRate, status)) rates.append(*rate);
    checkAllocation(rates, status);
}

void tKMODChassisAITimingExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names,
                                                            tStatus2& status)
{
    if (!checkInitialized(status) || !_modules.withReferenceClock.empty()) return;
    const bool byTime = _context->keepsTime();
    const bool noDeltaSigma = _modules.deltaSigma.empty();
    const bool onlyDeltaSigma = !noDeltaSigma && _modules.sampleClocked.empty();
    offerStrategies(names,
                    {{"nKVMEX100::tKMODTimeSyncStrategy", byTime && noDeltaSigma},
                     {"nKVMEX100::tKMOD_DSATimeSyncStrategy", byTime && onlyDeltaSigma},
                     {"nKVMEX100::tKMODMixedTimeSyncStrategy", byTime},
                     {"nKVMEX100::tKMODHybridTimeSyncStrategy", noDeltaSigma},
                     {"nKVMEX100::tKMOD_DSAHybridTimeSyncStrategy", onlyDeltaSigma},
                     {"nKVMEX100::tKMODMixedHybridTimeSyncStrategy"},
                     {"nKVMEX100::tKMOD_AISyncStrategy", noDeltaSigma},
                     {"nKVMEX100::tKMOD_AI_DSASyncStrategy", onlyDeltaSigma},
                     {"nKVMEX100::tKMOD_AIMixedSyncStrategy"}},
                    status);
}

void tKMODChassisAITimingExpert::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                                                       tStatus2& status)
{
    _timeSync.waitForValidTimestamp(kind, timeoutSeconds, out, status);
}

nKVEXL200::iTaskFacade* tKMODChassisAITimingExpert::getTaskFacade(tStatus2& status)
{
    return _context && !status.isError() ? _context->task : nullptr;
}

const nKVMRX100::tProductDescriptor* tKMODChassisAITimingExpert::getProductDescriptor(tStatus2& status)
{
    return _context && !status.isError() ? _context->product : nullptr;
}

}
