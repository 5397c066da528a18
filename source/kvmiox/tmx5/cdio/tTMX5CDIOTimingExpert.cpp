#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{

namespace id = attributes;
namespace code = controls::supervisor;

tTMX5CDIOTimingExpert::tTMX5CDIOTimingExpert(const tDirection& direction)
    : tTimingExpert(direction.side, direction.engineOfChassis, {direction.sourceFile, direction.lines.unknownTimestamp},
                    {}),
      _direction(direction)
{}

void tTMX5CDIOTimingExpert::initialize(const tExpertContext& context, tCDIODeviceNode& node, tStatus2& status)
{
    if (status.isError()) return;
    if (!context.isOpen() || !context.product->cdioCaps) return void(report(status, statuses::missingObject));
    _context = &context;
    _node = &node;
    _bindController(status);
    _initialize(context, _direction.hash, getControllerID(), status);
    _attributes.addAttribute(_retriggerable, status);
    _maximumRate.setAllValues(0, status);
    _initializeParts(status);
    _install(_direction.sheetColumn, status);
    _finishInitialization(status);
    if (status.isError()) _context = nullptr;
}

bool tTMX5CDIOTimingExpert::_isAvailable(uint32_t attribute, tStatus2& status) const
{
    switch (attribute)
    {
    case id::singlePointSetting1:
    case id::singlePointSetting2:
    case id::singlePointWaitMode: return _context->product->cdioCaps->singlePoint;
    default: return tTimingExpert::_isAvailable(attribute, status);
    }
}

void tTMX5CDIOTimingExpert::getSupportedSyncStrategies(nKVEXL200::iItemAdder<tNarrowString>& names, tStatus2& status)
{
    _offerStrategies(names, {_direction.syncStrategy}, 0, 0, status);
}

// Where the timing chip's own transfer moves the samples, that starts and stops the engine too.
bool tTMX5CDIOTimingExpert::isStartedByCommand() const
{
    return isSinglePoint() || streamsOverLink(*_context);
}

void tTMX5CDIOTimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    if (_usesEngine)
    {
        _addRouteCommits(list, status);
        _timeSync.addControlOperations(tPhase::commit, list, status, tLatchOrder::afterRoute);
        addOperation(list, _controllerRecord(), code::commit, status);
    }
    _filterLines.addCommitControlOperations(list, status);
}

void tTMX5CDIOTimingExpert::addPreStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!_usesEngine) return;
    _startTrigger.addTimeTriggerControlOperations(code::prepareStart, list, status);
    _timeSync.addControlOperations(tPhase::start, list, status);
    addOperation(list, _controllerRecord(), code::prepareStart, status);
}

void tTMX5CDIOTimingExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    if (!_usesEngine) return;
    const bool isInput = _side == tEngineSide::input;
    if (isInput) _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
    if (isStartedByCommand()) addOperation(list, _controllerRecord(), code::start, status);
    if (!isInput) _startTrigger.addTimeTriggerControlOperations(code::start, list, status);
}

void tTMX5CDIOTimingExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    if (!_usesEngine) return;
    if (isStartedByCommand()) addOperation(list, _controllerRecord(), code::stop, status);
    _startTrigger.addTimeTriggerControlOperations(code::finishStop, list, status);
}

void tTMX5CDIOTimingExpert::addPostStopControlOperations(tControlList& list, tStatus2& status)
{
    if (!_usesEngine) return;
    addOperation(list, _controllerRecord(), code::finishStop, status);
    _timeSync.addControlOperations(tPhase::stop, list, status);
}

void tTMX5CDIOTimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    _filterLines.addUncommitControlOperations(list, status);
    if (_usesEngine)
    {
        addOperation(list, _controllerRecord(), code::uncommit, status);
        _timeSync.addControlOperations(tPhase::uncommit, list, status);
        _addRouteUncommits(list, status);
    }
}

}
