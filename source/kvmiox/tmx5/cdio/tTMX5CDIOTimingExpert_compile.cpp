// From what the user asked for to an engine, a divisor, routes and records.
#include "kvkiwano/numbers.h"
#include "kvmiox/cdio/correlatedParts.h"
#include "kvmiox/settingReports.h"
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
    selectEngine(false, status);
}

void tTMX5CDIOTimingExpert::selectEngine(bool isCompiling, tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    if (timingType.currentValue == values::sampleTimingType::onDemand && isSinglePoint())
        withSetting(
            report(status, statuses::singlePointOnDemand, _direction.sourceFile, _direction.lines.singlePointOnDemand),
            timingType.getID(), timingType.currentValue)
            .setting(acquisitionType.getID(), acquisitionType.currentValue);
    if (status.isError()) return;

    _sampleClocked = _needsEngine();
    if (_context->numbersEngines())
    {
        const uint32_t engine = _sampleClocked ? _chooseEngine(isCompiling, status) : 0;
        _requestedEngine.setValueIfChanged(engine, status);
        _engine.set(attributeState::setByExpert, engine, status);
        _sampleClockRoute.source.retrieval = nullptr;
    }
    _sampleClockRoutes.settings.sourceDriverID = _sourceControllerID.userDesiredValue;
    _timeSync.verifyTimestamps(status);
    _startTrigger.setEngineTerminal(_direction.side, status);
}

void tTMX5CDIOTimingExpert::compileTiming(bool isBuffered, tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    if (status.isError()) return;
    for (tDeferredRoutes* routes : {&_timebaseRoutes, &_sampleClockRoutes, &_startRoutes})
        routes->settings.clear(status);
    _filterLines.clearAttachments(status);
    // What the last compile made of the rate mustn't decide this one.
    _sampleRate.setValueIfChanged(_sampleRate.userDesiredValue, status);
    _timeSync.joinSyncDomain(status);
    selectEngine(true, status);

    _timebaseTerminal.setValueIfChanged(fullTerminalName(*_context, _context->device,
                                                         _engineTerminal(tEngineSignal::sampleClockTimebase, status),
                                                         status),
                                        status);
    raiseRateToMinimum(status);
    _chooseClockSource(status);
    _sampleClockRouted = !tTerminalNameBuilder(*_context, _segment)
                              .isEngineTimebase(_sampleClockRoute.source.currentValue, _direction.side,
                                                _direction.engineOfChassis, status);
    coerceTimebase(status);
    checkRateLimits(status);
    coerceRate(status);
    configureTriggers(status);
    _clockExport.exportToTerminals(_engineTerminal(tEngineSignal::sampleClock, status), 0, status);
    if (!_sampleClocked) return releaseEngine(status);
    _timeSync.commitTimestamps(status);
    _commitController(isBuffered, status);
}

void tTMX5CDIOTimingExpert::raiseRateToMinimum(tStatus2& status)
{
    const nKVMRX100::tTimebaseCaps& timebases = *_context->product->timebaseCaps;
    const double slowest = std::floor(timebases.baseRate / (timebases.divisors.back() * double{divisorLimits.most}));
    if (_sampleRate.currentValue >= slowest) return;
    report(status, statuses::sampleClockRateRaised, _direction.sourceFile, _direction.lines.rateRaised);
    _sampleRate.setValueIfChanged(slowest, status);
}

void tTMX5CDIOTimingExpert::_chooseClockSource(tStatus2& status)
{
    tTextAttribute& source = _sampleClockRoute.source;
    source.setValueIfChanged(
        isOnboardClock(source.userDesiredValue) ? _timebaseTerminal.currentValue : source.userDesiredValue, status);
}

double tTMX5CDIOTimingExpert::fastestRate() const
{
    const auto& rates = _context->product->cdioCaps->rates;
    return _direction.side == tEngineSide::input ? rates.input : rates.output;
}

// The fastest timebase that can be divided into both the sample period and the start delay.
void tTMX5CDIOTimingExpert::coerceTimebase(tStatus2& status)
{
    const tWideView terminal = _engineTerminal(tEngineSignal::sampleClockTimebase, status);
    if (!_sampleClocked) return _timebase.releaseRoute(status);
    if (_sampleClockRouted) return _timebase.specifyMasterTimebaseRoute(terminal, status);

    const double base = _timebase.getBaseRate();
    const f64k rate = isSet(_divisor) ? f64k() : f64k(_sampleRate.currentValue);
    auto divisors = selectDivisorRange(_context->product->timebaseCaps->divisors, base, rate, divisorLimits.least,
                                       divisorLimits.most, status);
    divisors = selectDivisorRange(divisors, base, _startTrigger.getDelayRate(rate, status), base / fastestRate(),
                                  divisorLimits.most, status);
    _timebase.specifyTimebaseRoute(divisors.front(), terminal, status);
}

void tTMX5CDIOTimingExpert::checkRateLimits(tStatus2& status)
{
    const double fastestRouted = _context->product->cdioCaps->externalTimebaseRate;
    if (fastestRouted < 0) return;
    const auto objectAbove = [&](double limit, int32_t code, uint32_t line) {
        if (_sampleRate.currentValue > limit)
            report(status, code, _direction.sourceFile, line)
                .attributeWithValue(_sampleRate.getID(), _sampleRate.userDesiredValue)
                .item(reportItem::maximum, limit);
    };
    const tReportLines& lines = _direction.lines;
    if (!_sampleClockRouted)
        return objectAbove(fastestRate(), statuses::sampleClockRateTooHigh, lines.rateAboveOwnLimit);
    objectAbove(fastestRouted, statuses::sampleClockRateTooHigh, lines.rateAboveRoutedLimit);
    objectAbove(fastestRate(), statuses::rateAboveModuleLimit, lines.rateAboveSafeLimit);
}

void tTMX5CDIOTimingExpert::coerceRate(tStatus2& status)
{
    const tWideView terminal = _engineTerminal(tEngineSignal::sampleClock, status);
    if (_sampleClocked)
        _selectTimebase(divisorLimits, terminal, status);
    else
        _releaseSampleClock(terminal, status);

    const double timebase = valueOfAttribute<double>(_attributes, id::sampleClockTimebaseRate, status);
    _maximumRate.setValueIfChanged(timebase / std::max(ceilToUInt32(timebase / fastestRate()), divisorLimits.least),
                                   status);
    if (fastestRate() != 0 && _sampleRate.currentValue > fastestRate())
        report(status, statuses::rateAboveModuleLimit, _direction.sourceFile,
               _direction.lines.coercedRateAboveSafeLimit);
    _onRateCoerced(status);
}

void tTMX5CDIOTimingExpert::_refuseUnclockedTrigger(uint32_t typeID, uint32_t line, tStatus2& status)
{
    const auto type = valueOfAttribute<int32_t>(_attributes, typeID, status);
    if (type != triggerType::none)
        report(status, statuses::triggerNeedsSampleClock, _direction.sourceFile, line)
            .attributeWithValue(typeID, type)
            .attributeWithValue(timingType.getID(), timingType.currentValue);
}

void tTMX5CDIOTimingExpert::configureTriggers(tStatus2& status)
{
    const tTriggerTerminals pause = _triggerTerminals(tEngineSignal::pauseTrigger, status);
    if (!_sampleClocked)
    {
        _refuseUnclockedTrigger(id::startTriggerType, _direction.lines.startTriggerUnclocked, status);
        _refuseUnclockedTrigger(id::pauseTriggerType, _direction.lines.pauseTriggerUnclocked, status);
        _configureReferenceTrigger(status);
        return _pauseTrigger.setTerminalName(pause.input, status);
    }
    _startDelayTicks = _startTrigger.configure(
        timingType, {_sampleRate.currentValue, _timebase.getCoercedRate(status), _routedSource(), divisorLimits},
        _triggerTerminals(tEngineSignal::startTrigger, status), status);
    checkRetriggering(status);
    _configureReferenceTrigger(status);
    _pauseTrigger.configure(timingType, pause, status);
    _startRoutes.commit(1, status);
}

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

void tTMX5CDIOTimingExpert::releaseEngine(tStatus2& status)
{
    if (status.isError()) return;
    _withdrawController(status);
    for (tDeferredRoutes* routes : {&_timebaseRoutes, &_sampleClockRoutes, &_startRoutes}) routes->uncommit(status);
    _startTrigger.releaseTimeTrigger(status);
    _filterLines.releaseAll(status);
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
    _node->rate = _sampleRate.currentValue;
}

void tTMX5CDIOTimingExpert::_specifyFilters(tStatus2& status)
{
    _startTrigger.buildFilterLineSpecification(status);
    _pauseTrigger.buildFilterLineSpecification(status);
}

void tTMX5CDIOTimingExpert::prepareRouting(tStatus2& status)
{
    if (status.isError()) return;
    _specifyFilters(status);
    _buildTriggerFilterLineSpecification(status);
    _filterLines.compile(status);
    _filterLines.commitAttachments(status);

    tTextAttribute& source = _sampleClockRoute.source;
    if (_context->numbersEngines() &&
        tTerminalNameBuilder(*_context, _segment).isSameTerminal(source.currentValue, u"?/SampleClockTimebase", status))
        source.retrieval = &_engineRetrieval;
}

void tTMX5CDIOTimingExpert::bindDeferredEngineResolution(tStatus2& status)
{
    if (status.isError() || !_context->numbersEngines()) return;
    const bool isLeftToDriver = _sampleClocked && !isSet(_requestedEngine);
    for (const uint32_t attributeID :
         {id::requestedTimingEngine, id::sampleClockTimebaseTerminal, id::sampleClockTerminal, id::startTriggerTerminal,
          id::referenceTriggerTerminal, id::pauseTriggerTerminal})
        if (iAttribute* attribute = _attributes.getAttributePtr(attributeID, status))
            attribute->retrieval = isLeftToDriver ? &_engineRetrieval : nullptr;
}

void tTMX5CDIOTimingExpert::commitDeferredRoutes(tStatus2& status)
{
    if (!_sampleClocked) return;
    for (tDeferredRoutes* routes : {&_timebaseRoutes, &_sampleClockRoutes})
        if (!routes->settings.routes.empty()) routes->commit(1, status);
}

}
