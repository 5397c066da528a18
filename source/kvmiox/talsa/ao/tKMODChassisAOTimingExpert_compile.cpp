// Divides the sample clock from a timebase, and hands the timing over as records and routes.
#include "kvmiox/talsa/ao/tKMODChassisAOTimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/tTimingExpert.h"
#include "kvmiox/talsa/outputEngine.h"

namespace nKVMEX100
{
namespace
{

using tExpert = tKMODChassisAOTimingExpert;

// The engine of a chassis that names them.
constexpr uint32_t analogEngine = 0;

// The ticks of the base rate that the chassis needs to send one sample of each channel.
uint64_t ticksPerUpdate(uint32_t channelCount)
{
    return 3 * uint64_t{channelCount} + 2;
}

}

void tExpert::compile(uint32_t channelCount, bool buffered, tStatus2& status)
{
    if (status.isError()) return;
    _controller.settings.controller.engineMask =
        _context->numbersEngines() ? numberedOutputEngineMask(*_context, isSinglePoint()) : 1u << analogEngine;
    for (tDeferredRoutes* routes :
         {&_syncPulse.routesToModules, &_syncPulse.routesOfChassis, &_clockRoutes, &_triggerRoutes, &_startRoutes})
        routes->settings.clear(status);
    _filterLines.clearAttachments(status);
    // Already now, so that it stands before the records that name it.
    if (_usesEngine) _controller.commit(1, status);

    _syncPulse.compile(_segment.currentValue, status);
    if (_syncPulse.isNeeded() && _context->keepsTime() && _syncPulse.isAtATime(status))
        _timeSync.checkStartFollowsSyncPulse(status);

    compileTimebase(status);
    compileSampleClock(status);
    checkRate(channelCount, status);
    allowRateChanges(status);
    if (!status.isError()) _timeSync.commitTimestamps(status);
    compileTriggers(status);
    _clockExport.exportToTerminals(engineTerminal(tEngineSignal::sampleClock, status), 0, status);
    if (_usesEngine)
        fillControllerRecord(buffered, status);
    else
        withdrawEngine(status);
    compileFilters(status);

    if (!_context->numbersEngines()) return;
    if (tTerminalNameBuilder(*_context, _segment.currentValue)
            .isSameTerminal(_clock.source.currentValue, u"?/SampleClockTimebase", status))
        _clock.source.retrieval = &_engineRetrieval;
    attachEngineRetrieval(_usesEngine && !_requestedEngine.isSetByUser(), status);
}

void tExpert::compileTimebase(tStatus2& status)
{
    const double baseRate = _timebase.getBaseRate();
    const double largestDivisor = caps().largestUpdateDivisor;
    std::span<const uint32_t> candidates = _context->product->timebaseCaps->divisors;
    const double slowest = std::floor(baseRate / (largestDivisor * candidates.back()));
    _rate.setValueIfChanged(std::max(_rate.currentValue, slowest), status);

    _clockIsExternal = !_syncPulse.isNeeded() &&
                       !tTerminalNameBuilder(*_context, _segment.currentValue)
                            .isEngineTimebase(_clock.source.currentValue, tEngineSide::output, analogEngine, status);
    const tWideView terminal = engineTerminal(tEngineSignal::sampleClockTimebase, status);
    if (!_usesEngine) return _timebase.releaseTimebase(terminal, status);

    // The start delay is counted in ticks of the same timebase.
    const f64k rate = _timebase.divisor.isSetByUser() ? f64k() : _rate.currentValue;
    const nKVMRX100::tUpdateDivisors& least = caps().leastUpdateDivisors;
    candidates = selectDivisorRange(candidates, baseRate, rate, least.updateRate, largestDivisor, status);
    candidates = selectDivisorRange(candidates, baseRate, _startTrigger.getDelayRate(rate, status), least.startTrigger,
                                    largestDivisor, status);
    _timebase.resolveTimebase(candidates.front(), terminal, _syncPulse.isNeeded() || _syncPulse.comesFromOtherChassis(),
                              status);
}

void tExpert::compileSampleClock(tStatus2& status)
{
    if (usesEngineOnDemand() && !isOnDemand()) report(status, statuses::controllerOptionNeedsOnDemand, sourceFile);
    const tWideView terminal = engineTerminal(tEngineSignal::sampleClock, status);
    if (!_usesEngine) return _clock.release(status);
    if (isOnDemand())
        return _clock.route(engineTerminal(tEngineSignal::sampleClockTimebase, status), terminal, 0, status);

    routeSampleClock(terminal, status);
    if (!_clockIsExternal)
        _timebase.coerceSampleClockRate(_rate, {caps().leastUpdateDivisors.updateRate, caps().largestUpdateDivisor},
                                        status);
}

// Only the chassis's own terminals go through its filters.
void tExpert::routeSampleClock(tWideView destination, tStatus2& status)
{
    _clock.qualifySourceAttribute(status);
    _clock.setSource(_clock.source.currentValue, status);
    _clock.setDestination(destination, status);

    tGUID owner;
    tNarrowString local;
    if (_clockFilter.isEnabled(status))
        _context->terminals->splitTerminalNameForDevice(_clock.getSource(), _context->device, owner, local, status);
    if (owner != _context->device) return _clock.specifyEdge({}, status);

    if (_clockIsExternal)
        _clockFilter.setSource(_clock.getSource(), status);
    else
        _clockFilter.forgetSourceLine();
    _clockFilter.setDestination(_clock.getDestination(), status);
    _clock.specifyEdge(_clockFilter.passthroughGroup(status), status);
}

void tExpert::checkRate(uint32_t channelCount, tStatus2& status)
{
    const double ticks = static_cast<double>(ticksPerUpdate(channelCount));
    double fastest = _timebase.getBaseRate() / ticks;
    _maximumRate.setValueIfChanged(fastest, status);

    const tU32Attribute& divisor = _timebase.divisor;
    const f64k timebaseRate = _timebase.getCoercedRate(status);
    if (_rate.currentValue > fastest && (!divisor.isSetByUser() || timebaseRate.isSet()))
    {
        const double leastDivisor = _timebase.rate().currentValue * ticks / _timebase.getBaseRate();
        nKVDIAG100::tReport explanation = report(status, statuses::sampleClockRateTooHigh, sourceFile);
        if (divisor.isSetByUser())
            explanation.attributeWithValue(divisor.getID(), divisor.userDesiredValue)
                .item(reportItem::minimum, ceilToUInt32(leastDivisor, 1e-12));
        else
            explanation.attributeWithValue(_rate.getID(), _rate.userDesiredValue);
        explanation.item(reportItem::maximumRate, fastest).item(reportItem::channelCount, channelCount);
    }

    for (iKMODCartridgeAOTimingExpert* module : _modules)
        fastest = std::min(fastest, moduleValue<double>(*module, _maximumRate.getID(), status).value_or(fastest));
    _maximumRate.setValueIfChanged(fastest, status);
    if (_rate.currentValue > fastest) report(status, statuses::rateAboveModuleMaximum, sourceFile);
}

// Only where the engine divides the clock itself, from a timebase whose rate is known: a new divisor wouldn't reach a
// delta-sigma module.
void tExpert::allowRateChanges(tStatus2& status)
{
    const bool isAllowed = caps().rateCommittal && !isOnDemand() && !_clockIsExternal && !_syncPulse.isNeeded() &&
                           _timebase.getCoercedRate(status).isSet();
    _rate.committal = isAllowed && !status.isError() ? &_rateCommittal : nullptr;
    if (isAllowed)
        _rateCommittal.computeRateRange(_rate.currentValue, caps().leastUpdateDivisors.updateRate,
                                        caps().largestUpdateDivisor, status);
}

void tExpert::compileTriggers(tStatus2& status)
{
    const tWideView start = engineTerminal(tEngineSignal::startTrigger, status);
    const tWideView pause = engineTerminal(tEngineSignal::pauseTrigger, status);
    if (status.isError()) return;
    if (!_usesEngine)
    {
        refuseTrigger(attributes::startTriggerType, _startTrigger.getType(status), status);
        refuseTrigger(attributes::pauseTriggerType, _pauseTrigger.getType(status), status);
        return _pauseTrigger.setTerminalName(pause, status);
    }

    const tStartTriggerExpert::tClocks clocks{.sampleRate = _rate.currentValue,
                                              .timebaseRate = _timebase.getCoercedRate(status),
                                              .routedSource =
                                                  _clockIsExternal && !isOnDemand() ? &_clock.source : nullptr,
                                              .delayTicks = {caps().startTriggerWords[0], caps().startTriggerWords[1]}};
    _controller.settings.output.startDelayTicks = _startTrigger.configure(_timingType, clocks, {start, start}, status);
    _pauseTrigger.configure(_timingType, {pause, pause}, status);
    _startRoutes.commit(1, status);
}

void tExpert::refuseTrigger(uint32_t typeID, int32_t type, tStatus2& status)
{
    if (type != values::triggerType::none)
        report(status, statuses::triggerNeedsSampleClock, sourceFile)
            .attributeWithValue(typeID, type)
            .attributeWithValue(_timingType.getID(), _timingType.currentValue);
}

void tExpert::fillControllerRecord(bool buffered, tStatus2& status)
{
    namespace type = values::acquisitionType;
    const nKVMRX100::tLoopLimits& limits = caps().loopLimits;
    const int32_t acquisition = _acquisitionType.getValue(status);
    const bool isEndless = acquisition == type::continuous || usesEngineOnDemand();

    const uint64_t wanted = _samplesPerChannel.userDesiredValue;
    const uint64_t most = uint64_t{limits.mostSamplesPerLoop} * limits.mostLoops - 1;
    if (!isEndless && acquisition == type::finite && (wanted < limits.fewestSamples || wanted > most))
        report(status, statuses::valueOutOfRange, sourceFile)
            .continuousRangeError<uint64_t>(_samplesPerChannel.getID(), wanted, limits.fewestSamples, most);
    if (status.isError()) return;

    auto& record = _controller.settings.output;
    if (isEndless)
        countEndlessly(record, limits);
    else
        countInLoops(record, _samplesPerChannel.getValue(status), limits);
    if (!_clockIsExternal) record.divisor = _timebase.divisor.getValue(status);
    record.continuous = acquisition != type::finite;
    record.buffered = buffered;
    record.runsOnDemand = _engineOnDemand.getValue(status);
    record.singlePoint = isSinglePoint();
}

// With the routes of an earlier compile, whose supervisors would ask for the engine.
void tExpert::withdrawEngine(tStatus2& status)
{
    for (tDeferredRoutes* routes : {&_clockRoutes, &_triggerRoutes, &_startRoutes}) routes->uncommit(status);
    _controller.uncommit(status);
}

void tExpert::compileFilters(tStatus2& status)
{
    if (status.isError() || !_filterLines.isPresent()) return;
    _startTrigger.buildFilterLineSpecification(status);
    _pauseTrigger.buildFilterLineSpecification(status);
    if (_usesEngine)
        _clockFilter.specifyForEngine(_clock.source, _clock.getDestination(), status);
    else
        _clockFilter.release(status);
    _filterLines.compile(status);
    _filterLines.commitAttachments(status);
}

void tExpert::attachEngineRetrieval(bool on, tStatus2& status)
{
    for (const uint32_t id :
         {attributes::sampleClockTerminal, attributes::startTriggerTerminal, attributes::pauseTriggerTerminal})
        if (iAttribute* terminal = _attributes.getAttributePtr(id, status))
            terminal->retrieval = on ? &_engineRetrieval : nullptr;
    // With delta-sigma modules this one tells the timebase's source.
    _timebase.terminal.retrieval = _syncPulse.isNeeded() ? nullptr : _clockTerminal.retrieval;
}

void tExpert::commitAfterTransfer(tStatus2& status)
{
    if (_usesEngine) _controller.commit(1, status);
    _syncPulse.commit(_startTrigger.getType(status) != values::triggerType::none, status);
}

}
