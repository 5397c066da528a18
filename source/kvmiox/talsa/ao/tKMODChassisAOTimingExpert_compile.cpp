// Routes the sample clock and checks its rate, and hands the timing over as records and routes.
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/exportedSignals.h"
#include "kvmiox/talsa/outputEngine.h"

namespace nKVMEX100
{
namespace
{

// The ticks of the base rate that the chassis needs to send one sample of each channel.
uint64_t ticksPerUpdate(uint32_t channelCount)
{
    return 3 * uint64_t{channelCount} + 2;
}

}

void tKMODChassisAOTimingExpert::compile(uint32_t channelCount, bool buffered, tStatus2& status)
{
    refuseExportsToOneTerminal(_attributes, *_context, status);
    if (status.isError()) return;
    // The transfer fills its part of the record later. Nothing that an earlier one has told may be left.
    auto& output = _controller.settings.output;
    output = {};
    output.engineIndex = _segment;
    output.bothSegments = _bothSegments;
    auto& controller = _controller.settings.controller;
    controller.transferID = controller.dataID = noRuntimePrimitiveID;
    controller.engineMask =
        _context->numbersEngines() ? numberedOutputEngineMask(*_context, isSinglePoint()) : 1u << _engineOfChassis;
    _syncPulse.clearRoutes(status);
    _clearRoutes(status);
    // The record is handed over already now, so that it stands before the records that name it. It is filled later.
    if (_usesEngine) _controller.commit(status);

    _syncPulse.compile(_segment, status);
    if (_syncPulse.isNeeded() && _syncPulse.usesTimeTrigger(status)) _timeSync.checkStartFollowsSyncPulse(status);

    compileTimebase(status);
    compileSampleClock(status);
    checkRate(channelCount, status);
    allowRateChanges(channelCount, status);
    if (!status.isError()) _timeSync.commitTimestamps(status);
    compileTriggers(status);
    _clockExport.exportToTerminals(_engineTerminal(tEngineSignal::sampleClock, status), 0, status);
    if (_usesEngine)
        fillControllerRecord(buffered, status);
    else
    {
        _withdrawRoutes(status);
        _controller.uncommit(status);
    }
    _compileFilters(status);

    if (!_context->numbersEngines()) return;
    _attachSourceRetrieval(_clock.source, status);
    attachEngineRetrieval(_usesEngine && !_requestedEngine.isSetByUser(), status);
}

void tKMODChassisAOTimingExpert::compileSampleClock(tStatus2& status)
{
    if (usesEngineOnDemand() && !isOnDemand()) report(status, statuses::controllerOptionNeedsOnDemand);
    _clockFilter.forgetEnds();
    if (!_usesEngine) return _clock.release(status);
    const tWideView terminal = _engineTerminal(tEngineSignal::sampleClock, status);
    if (isOnDemand())
        return _clock.route(_engineTerminal(tEngineSignal::sampleClockTimebase, status), terminal, 0, status);

    routeSampleClock(terminal, status);
    if (!_clockIsExternal) divideSampleClock(status);
}

// The filters are the chassis's, so only a clock from one of its own terminals goes through them.
void tKMODChassisAOTimingExpert::routeSampleClock(tWideView destination, tStatus2& status)
{
    _clock.qualifySourceAttribute(status);
    _clock.setSource(_clock.source.currentValue, status);
    _clock.setDestination(destination, status);

    tGUID owner;
    tNarrowString local;
    if (_clockFilter.isEnabled(status))
        _context->terminals->splitTerminalNameForDevice(_clock.getSource(), _context->device, owner, local, status);
    if (owner != _context->device) return _clock.specifyEdge({}, status);

    if (_clockIsExternal) _clockFilter.setSource(_clock.getSource(), status);
    _clockFilter.setDestination(_clock.getDestination(), status);
    _clock.specifyEdge(_clockFilter.passthroughGroup(status), status);
}

void tKMODChassisAOTimingExpert::checkRate(uint32_t channelCount, tStatus2& status)
{
    const double ticks = static_cast<double>(ticksPerUpdate(channelCount));
    // The chassis limits the rate by the time that it needs to send a scan. Modules may be slower still.
    double fastest = _timebase.getBaseRate() / ticks;
    _maximumRate.setValueIfChanged(fastest, status);

    const f64k timebaseRate = _timebase.getCoercedRate(status);
    if (_rate.currentValue > fastest && (!_divisor.isSetByUser() || timebaseRate.isSet()))
    {
        const double leastDivisor = _timebase.rate().currentValue * ticks / _timebase.getBaseRate();
        nKVDIAG100::tReport explanation = report(status, statuses::sampleClockRateTooHigh);
        if (_divisor.isSetByUser())
            explanation.attributeWithValue(_divisor.getID(), _divisor.userDesiredValue)
                .item(reportItem::minimum, ceilToUInt32(leastDivisor, 1e-12));
        else
            explanation.attributeWithValue(_rate.getID(), _rate.userDesiredValue);
        explanation.item(reportItem::maximumRate, fastest).item(reportItem::channelCount, channelCount);
    }

    for (iKMODCartridgeAOTimingExpert* module : _modules)
        fastest = std::min(fastest, moduleValue<double>(*module, _maximumRate.getID(), status).value_or(fastest));
    _maximumRate.setValueIfChanged(fastest, status);
    if (_rate.currentValue > fastest) report(status, statuses::rateAboveModuleMaximum);
}

// The rate may change while the task runs, but only where the engine divides the clock itself, from a timebase whose
// rate is known. A new divisor wouldn't reach a delta-sigma module, and would reach chassis that share nothing but the
// time one after the other.
void tKMODChassisAOTimingExpert::allowRateChanges(uint32_t channelCount, tStatus2& status)
{
    const bool isAllowed = caps().rateCommittal && !isOnDemand() && !_clockIsExternal && !_syncPulse.isNeeded() &&
                           !_timeSync.sharesSyncDomain() && _timebase.getCoercedRate(status).isSet();
    _rate.committal = nullptr;
    if (!isAllowed || status.isError()) return;
    _rate.committal = &_rateCommittal;
    const double fastest = _timebase.getBaseRate() / static_cast<double>(ticksPerUpdate(channelCount));
    _rateCommittal.computeRateRange(_rate.currentValue, fastest, divisorLimits(), status);
}

void tKMODChassisAOTimingExpert::compileTriggers(tStatus2& status)
{
    const tWideView start = _engineTerminal(tEngineSignal::startTrigger, status);
    const tWideView pause = _engineTerminal(tEngineSignal::pauseTrigger, status);
    if (status.isError()) return;
    if (!_usesEngine)
    {
        _refuseUnclockedTrigger(attributes::startTriggerType, {sourceFile}, status);
        _refuseUnclockedTrigger(attributes::pauseTriggerType, {sourceFile}, status);
        return _pauseTrigger.setTerminalName(pause, status);
    }

    const tStartTriggerExpert::tClocks clocks{.sampleRate = _rate.currentValue,
                                              .timebaseRate = _timebase.getCoercedRate(status),
                                              .routedSource =
                                                  _clockIsExternal && !isOnDemand() ? &_clock.source : nullptr,
                                              .delayTicks = caps().startDelayTicks};
    _controller.settings.output.startDelayTicks = _startTrigger.configure(timingType, clocks, start, status);
    _pauseTrigger.configure(timingType, pause, status);
    _startRoutes.commit(status);
}

void tKMODChassisAOTimingExpert::fillControllerRecord(bool buffered, tStatus2& status)
{
    namespace type = values::acquisitionType;
    const nKVMRX100::tLoopLimits& limits = caps().loopLimits;
    const int32_t acquisition = acquisitionType.getValue(status);
    const bool isEndless = acquisition == type::continuous || usesEngineOnDemand();

    const uint64_t wanted = samplesPerChannel.userDesiredValue;
    const uint64_t most = uint64_t{limits.mostSamplesPerLoop} * limits.mostLoops - 1;
    if (!isEndless && acquisition == type::finite && (wanted < limits.fewestSamples || wanted > most))
        report(status, statuses::valueOutOfRange)
            .continuousRangeError<uint64_t>(samplesPerChannel.getID(), wanted, limits.fewestSamples, most);
    if (status.isError()) return;

    auto& record = _controller.settings.output;
    if (isEndless)
        countEndlessly(record, limits);
    else
        countInLoops(record, samplesPerChannel.getValue(status), limits);
    if (!_clockIsExternal) record.divisor = _divisor.getValue(status);
    record.continuous = acquisition != type::finite;
    record.buffered = buffered;
    record.runsOnDemand = _engineOnDemand.getValue(status);
    record.singlePoint = isSinglePoint();
}

// The attribute for the engine keeps the number that the user asked for. With delta-sigma modules, the timebase's
// terminal tells its source, and not the engine's.
void tKMODChassisAOTimingExpert::attachEngineRetrieval(bool driverChooses, tStatus2& status)
{
    _attachEngineRetrieval(driverChooses, status);
    _requestedEngine.retrieval = nullptr;
    if (_syncPulse.isNeeded()) _timebaseTerminal.retrieval = nullptr;
}

void tKMODChassisAOTimingExpert::commitAfterTransfer(tStatus2& status)
{
    if (_usesEngine) _controller.commit(status);
    _syncPulse.commit(_startTrigger.getType(status) != values::triggerType::none, status);
}

}
