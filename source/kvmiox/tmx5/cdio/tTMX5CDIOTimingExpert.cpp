#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{

namespace id = attributes;
namespace code = controls::supervisor;

tTMX5CDIOTimingExpert::tTMX5CDIOTimingExpert(const tDirection& direction)
    : blockSize(direction.blockSizeID), _direction(direction), _engineRetrieval(direction.side)
{}

void* tTMX5CDIOTimingExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<tTimingExpert, iSupportedSyncStrategies, iWaitForValidTimestamp, iSyncStrategyTaskInfoProvider>(
        this, key);
}

void tTMX5CDIOTimingExpert::initialize(const tExpertContext& context, tCDIODeviceNode& node, tStatus2& status)
{
    if (status.isError()) return;
    if (!context.isOpen() || !context.product->cdioCaps) return void(report(status, statuses::missingObject));
    _context = &context;
    _node = &node;
    _bindController(status);
    bindDeferredRoutes(_timebaseRoutes, context, _engineEnd(), _engineEnd(), status);
    bindDeferredRoutes(_sampleClockRoutes, context, _engineEnd(), _engineEnd(), status);
    bindDeferredRoutes(_startRoutes, context, {}, _engineEnd(), status);

    // Until an engine is selected, the terminals have the names that they have on a chassis.
    const auto terminalOf = _direction.side == tEngineSide::input ? inputEngineTerminal : outputEngineTerminal;
    const auto named = [&](tEngineSignal signal) {
        return terminalOf(signal, chassisKind::chassis, _direction.engineOfChassis, status);
    };
    _initialize(context, _direction.hash, _direction.side, named(tEngineSignal::sampleClock), _timebaseRoutes.settings,
                _sampleClockRoutes.settings, status);
    _filterLines.setEngine(getControllerID());
    _engineRetrieval.initialize(context, getControllerID());
    _clockExport.initialize(context, _attributes, &_sampleClockRoutes.settings, status);
    addOwnAttributes(status);
    _startTrigger.initialize(context, _attributes, named(tEngineSignal::startTrigger), _startRoutes.settings,
                             _filterLines, status);
    _pauseTrigger.initialize(context, _attributes, named(tEngineSignal::pauseTrigger), _sampleClockRoutes.settings,
                             _filterLines, status);
    _initializeParts(status);
    _timebaseTerminal.setAllValues(
        fullTerminalName(context, context.device, named(tEngineSignal::sampleClockTimebase), status), status);

    runProductInstaller(_direction.sheetColumn, *context.product, _attributes, status);
    _sourceControllerID.setAllValues(getControllerID(), status);
    _controllerID.setAllValues(getControllerID(), status);
    _finishInitialization(status);
    if (status.isError()) _context = nullptr;
}

void tTMX5CDIOTimingExpert::addOwnAttributes(tStatus2& status)
{
    _attributes.addAttributes(listOf(&samplesPerChannel, &acquisitionType, &timingType, &_maximumRate, &blockSize,
                                     &transferValue1, &transferValue2, &_retriggerable, &_watchdogFlag,
                                     &_segmentAttribute, &_timebaseTerminal, &_engine, &_controllerID,
                                     &_sourceControllerID),
                              status);
    if (_context->numbersEngines())
        _attributes.addAttributes(listOf(&controllerTransferValue, &_requestedEngine, &singlePointSetting1,
                                         &singlePointSetting2, &singlePointWaitMode),
                                  status);
    controllerTransferValue.setAllValues(specialValue::none, status);
    _maximumRate.setAllValues(0, status);
    _segmentAttribute.setAllValues(0, status);
}

bool tTMX5CDIOTimingExpert::isAvailable(uint32_t attribute) const
{
    switch (attribute)
    {
    case id::singlePointSetting1:
    case id::singlePointSetting2:
    case id::singlePointWaitMode: return _context->product->cdioCaps->singlePoint;
    default: return chassisHasUseFor(attribute, *_context);
    }
}

iAttribute* tTMX5CDIOTimingExpert::queryTimingAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (!_context || !isAvailable(attributeID)) return nullptr;
    iAttribute* attribute = _attributes.getAttributePtr(attributeID, status);
    // With the strategy, only the driver knows the engine.
    if (attribute && !_requestedEngine.retrieval)
        refreshTerminalName(*attribute, {*_context, _segment}, _engineIndex(), _direction.side, status);
    return status.isError() ? nullptr : attribute;
}

void tTMX5CDIOTimingExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names, tStatus2& status)
{
    offerStrategies(names,
                    {{"nKVMEX100::tKMODTimeSyncStrategy", _context && _context->keepsTime()},
                     {"nKVMEX100::tKMODHybridTimeSyncStrategy"},
                     {_direction.syncStrategy}},
                    status);
}

void tTMX5CDIOTimingExpert::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                                                  tStatus2& status)
{
    if (_context && _context->keepsTime() && !_timeSync.findTimestamp(kind))
        report(status, statuses::attributeNotSupported, _direction.sourceFile, _direction.lines.unknownTimestamp);
    _timeSync.waitForValidTimestamp(kind, timeoutSeconds, out, status);
}

nKVEXL200::iTaskFacade* tTMX5CDIOTimingExpert::getTaskFacade(tStatus2& status)
{
    return _context && !status.isError() ? _context->task : nullptr;
}

const nKVMRX100::tProductDescriptor* tTMX5CDIOTimingExpert::getProductDescriptor(tStatus2& status)
{
    return _context && !status.isError() ? _context->product : nullptr;
}

void tTMX5CDIOTimingExpert::setSegment(uint32_t segment, tStatus2& status)
{
    _segmentAttribute.set(attributeState::setByExpert, segment, status);
    tTimingExpert::setSegment(segment, status);
    if (status.isError()) return;
    _engineRetrieval.setSegment(segment);
    _clockExport.setSegment(segment);
    _startTrigger.setSegment(segment);
    _pauseTrigger.setSegment(segment);
}

void tTMX5CDIOTimingExpert::setCrossSegmentRouting(bool on, tStatus2& status)
{
    tTimingExpert::setCrossSegmentRouting(on, status);
    if (status.isError()) return;
    _spansSegments = on;
    _clockExport.setCrossSegmentRouting(on);
    _startTrigger.setCrossSegmentRouting(on);
    _pauseTrigger.setCrossSegmentRouting(on && _pauseTrigger.getType(status) != values::triggerType::none);
}

tWideView tTMX5CDIOTimingExpert::_engineTerminal(tEngineSignal signal, tStatus2& status) const
{
    const auto terminalOf = _direction.side == tEngineSide::input ? inputEngineTerminal : outputEngineTerminal;
    return terminalOf(signal, _context->chassisCaps().engineScheme, _engineIndex(), status);
}

tTriggerTerminals tTMX5CDIOTimingExpert::_triggerTerminals(tEngineSignal signal, tStatus2& status) const
{
    const tWideView terminal = _engineTerminal(signal, status);
    return {terminal, terminal};
}

tDeferredEnd tTMX5CDIOTimingExpert::_engineEnd() const
{
    return {getControllerID(), _direction.side == tEngineSide::input ? deferredRouteSource::inputTimingEngine
                                                                     : deferredRouteSource::outputTimingEngine};
}

// Where the timing chip's own transfer moves the samples, that starts and stops the engine too.
bool tTMX5CDIOTimingExpert::startsByCommand() const
{
    return isSinglePoint() || streamsOverLink(*_context);
}

void tTMX5CDIOTimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    tTimingExpert::addCommitControlOperations(list, status);
    if (_sampleClocked)
    {
        addOperations(
            list, {{_startRoutes, code::commit}, {_sampleClockRoutes, code::commit}, {_timebaseRoutes, code::commit}},
            status);
        _addRouteCommits(list, status);
        _timeSync.addControlOperations(tPhase::commit, list, status, tLatchOrder::afterRoute);
        addOperation(list, _controllerRecord(), code::commit, status);
    }
    _filterLines.addCommitControlOperations(list, status);
}

void tTMX5CDIOTimingExpert::addPreStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!_sampleClocked) return;
    _startTrigger.addTimeTriggerControlOperations(code::prepareStart, list, status);
    _timeSync.addControlOperations(tPhase::start, list, status);
    addOperation(list, _controllerRecord(), code::prepareStart, status);
}

void tTMX5CDIOTimingExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!_sampleClocked) return;
    const bool isInput = _direction.side == tEngineSide::input;
    if (isInput) _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
    if (startsByCommand()) addOperation(list, _controllerRecord(), code::start, status);
    if (!isInput) _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
}

void tTMX5CDIOTimingExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (!_sampleClocked) return;
    if (startsByCommand()) addOperation(list, _controllerRecord(), code::stop, status);
    _startTrigger.addTimeTriggerControlOperations(code::finishStop, list, status);
}

void tTMX5CDIOTimingExpert::addPostStopControlOperations(tControlList& list, tStatus2& status)
{
    if (!_sampleClocked) return;
    addOperation(list, _controllerRecord(), code::finishStop, status);
    _timeSync.addControlOperations(tPhase::stop, list, status);
}

void tTMX5CDIOTimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _filterLines.addUncommitControlOperations(list, status);
    if (_sampleClocked)
    {
        addOperation(list, _controllerRecord(), code::uncommit, status);
        _timeSync.addControlOperations(tPhase::uncommit, list, status);
        _addRouteUncommits(list, status);
    }
    tTimingExpert::addUncommitControlOperations(list, status);
}

void tTMX5CDIOTimingExpert::_addDeferredRouteUncommits(tControlList& list, tStatus2& status) const
{
    addOperations(
        list, {{_timebaseRoutes, code::uncommit}, {_sampleClockRoutes, code::uncommit}, {_startRoutes, code::uncommit}},
        status);
}

}
