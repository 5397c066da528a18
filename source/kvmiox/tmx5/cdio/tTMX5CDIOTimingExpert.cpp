/*
 * Holds the frame that digital input and output timing share: setting up an expert, and turning
 * each step of a task into an ordered list of operations. What differs between the directions
 * comes from the tDirection given to the constructor and from virtual functions. initialize has to
 * succeed before anything else is used, because it sets the context and node that the other
 * methods read.
 */
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{

namespace id = attributes;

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
    // This has to come first, since the next line passes on the ID of the record that it
    // registers.
    _bindController(status);
    _initialize(context, _direction.hash, getControllerID(), status);
    _attributes.addAttribute(_retriggerable, status);
    // Stays 0 until a compile works out the real limit in findMaximumRate.
    _maximumRate.setAllValues(0, status);
    _initializeParts(status);
    _install(_direction.sheetColumn, status);
    _finishInitialization(status);
    // A failed setup leaves no context behind, so a half-built expert doesn't look like a finished
    // one.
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

void tTMX5CDIOTimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The filters are committed after the engine and its routes and are taken back before them.
    // They go in even when the task has no engine.
    if (step == tStep::uncommit) _filterLines.addControlOperations(step, list, status);
    if (_usesEngine) addEngineOperations(step, list, status);
    if (step == tStep::commit) _filterLines.addControlOperations(step, list, status);
}

// A timestamp tells the first event since it was made ready, so it comes before the engine. An input arms its trigger
// at a time before it starts the engine, and an output afterwards. No reason is known for that difference.
void tTMX5CDIOTimingExpert::addEngineOperations(tStep step, tControlList& list, tStatus2& status)
{
    const auto addController = [&] { addOperation(list, _controllerRecord(), step, status); };
    const bool isInput = _side == tEngineSide::input;
    switch (step)
    {
    case tStep::commit:
        _addRoutes(step, list, status);
        _timeSync.addControlOperations(step, list, status, tLatchOrder::afterRoute);
        return addController();
    case tStep::prepareStart:
        _startTrigger.addControlOperations(step, list, status);
        _timeSync.addControlOperations(step, list, status);
        return addController();
    case tStep::start:
        if (isInput) _startTrigger.addControlOperations(step, list, status);
        // Otherwise the engine gets no operation of its own at start or stop, only at the steps
        // around them.
        if (isStartedByCommand()) addController();
        if (!isInput) _startTrigger.addControlOperations(step, list, status);
        return;
    case tStep::stop:
        if (isStartedByCommand()) addController();
        // The trigger gets its finishStop already here, which is why the case below leaves it out.
        return _startTrigger.addControlOperations(tStep::finishStop, list, status);
    case tStep::finishStop: addController(); return _timeSync.addControlOperations(step, list, status);
    case tStep::uncommit:
        // The reverse of commit: the engine lets go first, then the timestamps, and the routes
        // that fed them last.
        addController();
        _timeSync.addControlOperations(step, list, status);
        return _addRoutes(step, list, status);
    }
}

}
