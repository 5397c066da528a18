// From what the user asked for to an engine, triggers, routes and records.
#include "kvmiox/cdio/correlatedParts.h"
#include "kvmiox/talsa/exportedSignals.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

namespace nKVMEX100
{

namespace id = attributes;
namespace triggerType = values::triggerType;

bool tTMX5CDIOTimingExpert::_needsEngine() const
{
    return timingType.currentValue == values::sampleTimingType::sampleClock;
}

void tTMX5CDIOTimingExpert::selectTimingEngine(tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    _refuseSinglePointOnDemand({_direction.sourceFile, _direction.lines.singlePointOnDemand}, status);
    if (status.isError()) return;

    _usesEngine = _needsEngine();
    if (_context->numbersEngines()) _takeEngine(_usesEngine ? _chooseEngine(status) : 0, status);
    _clock.source.retrieval = nullptr;
    _triggerRoutes.settings.sourceDriverID = _sourceControllerID.userDesiredValue;
    _timeSync.verifyTimestamps(status);
    _aimStartTrigger(status);
}

void tTMX5CDIOTimingExpert::compileTiming(bool isBuffered, tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    if (status.isError()) return;
    _clearRoutes(status);
    // The domain comes first, since triggers at a time and timestamps go by its timescale.
    _timeSync.joinSyncDomain(status);
    selectTimingEngine(status);

    compileSampleClock(status);
    configureTriggers(status);
    _clockExport.exportToTerminals(_engineTerminal(tEngineSignal::sampleClock, status), 0, status);
    if (!_usesEngine) return withdrawEngine(status);
    _timeSync.commitTimestamps(status);
    _commitController(isBuffered, status);
}

void tTMX5CDIOTimingExpert::configureTriggers(tStatus2& status)
{
    const tWideView pause = _engineTerminal(tEngineSignal::pauseTrigger, status);
    if (!_usesEngine)
    {
        _refuseUnclockedTrigger(id::startTriggerType, {_direction.sourceFile, _direction.lines.startTriggerUnclocked},
                                status);
        _refuseUnclockedTrigger(id::pauseTriggerType, {_direction.sourceFile, _direction.lines.pauseTriggerUnclocked},
                                status);
        _configureReferenceTrigger(status);
        return _pauseTrigger.setTerminalName(pause, status);
    }
    const tStartTriggerExpert::tClocks clocks{.sampleRate = _rate.currentValue,
                                              .timebaseRate = _timebase.getCoercedRate(status),
                                              .routedSource = _clockIsExternal ? &_clock.source : nullptr,
                                              .delayTicks = divisorLimits};
    _startDelayTicks =
        _startTrigger.configure(timingType, clocks, _engineTerminal(tEngineSignal::startTrigger, status), status);
    checkRetriggering(status);
    _configureReferenceTrigger(status);
    _pauseTrigger.configure(timingType, pause, status);
    _startRoutes.commit(status);
}

// A task can start anew only if it ends, and has a trigger to start at.
void tTMX5CDIOTimingExpert::checkRetriggering(tStatus2& status)
{
    if (_retriggerable.currentValue == 0) return;
    const auto refuseWith = [&](uint32_t otherID, int32_t value, uint32_t line) {
        report(status, statuses::startTriggerRecordConflict, _direction.sourceFile, line)
            .conflictingAttribute(otherID, value)
            .conflictingAttribute(_retriggerable.getID(), _retriggerable.currentValue);
    };
    if (_startTrigger.getType(status) == triggerType::none)
        refuseWith(id::startTriggerType, triggerType::none, _direction.lines.retriggerWithoutTrigger);
    if (!isFinite())
        refuseWith(acquisitionType.getID(), acquisitionType.currentValue, _direction.lines.retriggerNotFinite);
}

void tTMX5CDIOTimingExpert::withdrawEngine(tStatus2& status)
{
    _usesEngine = false;
    _withdrawController(status);
    _startTrigger.releaseTimeTrigger(status);
    _clearRoutes(status);
    _withdrawRoutes(status);
    _compileFilters(status);
    // Without an engine there are no events to stamp.
    for (const uint32_t enableID :
         {id::sampleClockTimestampEnable, id::startTriggerTimestampEnable, id::referenceTriggerTimestampEnable})
        if (auto* enable = optionalAttribute<uint32_t>(_attributes, enableID, status))
            enable->setValueIfChanged(0, status);
    _timeSync.commitTimestamps(status);
}

void tTMX5CDIOTimingExpert::_refuseBlockSize(bool isBuffered, tStatus2& status)
{
    if ((isSinglePoint() || !isBuffered) && blockSize.currentValue != 0)
        report(status, statuses::blockSizeWithoutBuffer, _direction.sourceFile, _direction.lines.blockSizeUnbuffered);
}

void tTMX5CDIOTimingExpert::_describeAcquisition()
{
    _node->acquisitionType = acquisitionType.currentValue;
    _node->retriggerable = _retriggerable.currentValue;
    _node->samplesPerChannel = static_cast<uint32_t>(samplesPerChannel.currentValue);
    _node->rate = _rate.currentValue;
}

void tTMX5CDIOTimingExpert::prepareRouting(tStatus2& status)
{
    refuseExportsToOneTerminal(_attributes, *_context, status);
    _compileFilters(status);
    if (!status.isError() && _context->numbersEngines()) _attachSourceRetrieval(_clock.source, status);
}

void tTMX5CDIOTimingExpert::bindDeferredEngineResolution(tStatus2& status)
{
    if (!status.isError() && _context->numbersEngines())
        _attachEngineRetrieval(_usesEngine && !isSet(_requestedEngine), status);
}

void tTMX5CDIOTimingExpert::commitDeferredRoutes(tStatus2& status)
{
    if (!_usesEngine) return;
    for (tDeferredRoutes* routes : {&_clockRoutes, &_triggerRoutes}) commitIfUsed(*routes, status);
}

}
