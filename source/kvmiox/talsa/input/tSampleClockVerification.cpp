#include "kvmiox/talsa/input/tSampleClockVerification.h"

#include "kvmiox/expertToolbox.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{
namespace
{

namespace id = attributes;
namespace units = values::digitalWidthUnits;

// Channels whose offsets differ by fewer seconds count as converted together, and keep their order.
constexpr double offsetResolution = 1e-9;
// A delay that is stopped at its limit is cut to this fraction of a tick.
constexpr double delayResolution = 1e-8;

double valueOr(f64k number, double otherwise)
{
    return number.isSet() ? withDroppedStatus([&](tStatus2& own) { return number.getValue(own); }) : otherwise;
}

}

tSampleClockVerification::tSampleClockVerification(tInputSampleClock& itsClock, const tEngineLimits& limits,
                                                   int32_t timingType, double requestedRate, tStatus2& itsStatus)
    : clock(itsClock), status(itsStatus), _around(*itsClock._around), _requestedRate(requestedRate), _limits(limits),
      _timingType(timingType)
{
    _offsets.reserve(_around.channels.size());
    for (const auto& channel : _around.channels)
        _offsets.append(typedAttribute<double>(*channel, id::aiChannelOffset, status));
    checkAllocation(_offsets, status);
}

tCaseInsensitiveWString tSampleClockVerification::qualified(tWideView name)
{
    return fullTerminalName(_around.context, _around.context.chassis, name, status);
}

auto tSampleClockVerification::_computeConversions() const -> tConversions
{
    if (status.isError()) return {};
    const double baseRate = _around.context.product->timebaseCaps->baseRate;
    const nKVMRX100::tChassisCaps& chassis = _around.context.chassisCaps();
    const double wantedRate =
        clock.conversionRate.isSetByUser() ? clock.conversionRate.userDesiredValue : baseRate / _limits.conversionTicks;
    double wantedTime = _limits.firstConversionTicks / baseRate - chassis.firstConversionOffset;
    // Nothing is fetched before the last channel of the scan is converted.
    for (const tDoubleAttribute* offset : _offsets) wantedTime = std::max(wantedTime, offset->userDesiredValue);
    if (clock.firstConversionTime.isSetByUser()) wantedTime = clock.firstConversionTime.userDesiredValue;

    tConversions found;
    // The engine counts whole ticks of the base rate. The rate is rounded up, so that the fetches aren't slower than
    // asked, and so is the first time, so that no fetch comes early. The ticks of that time include those that the
    // chassis adds of its own.
    found.rate = baseRate / std::max(1.0, std::floor(baseRate / wantedRate + defaultTolerance));
    found.firstTime = std::ceil((chassis.firstConversionOffset + wantedTime) * baseRate - defaultTolerance) / baseRate -
                      chassis.firstConversionOffset;
    // The next clock must come neither sooner than the time of one fetch, nor before the first fetch of this scan and
    // the overhead of the chassis.
    found.highestScanRate = _isOnDemand() ? std::numeric_limits<double>::max()
                                          : std::min(found.rate, 1 / (found.firstTime + chassis.conversionOverhead));
    return found;
}

void tSampleClockVerification::_chooseTimebase(f64k sampleRate)
{
    tInputSampleTimebase& timebase = _around.timebase;
    timebase.resetCandidates();
    timebase.narrowCandidates(sampleRate, _limits.divisors, status);
    // The engine also counts the start delay in whole ticks. So the delay narrows the choice like a rate whose period
    // is as long.
    timebase.narrowCandidates(1.0 / clock.getRequestedDelay(status), _limits.delayTicks, status);
    timebase.verify(status);
    _timebaseRate = timebase.getCoercedRate(status);
    if (_timebaseRate.isSet()) _tolerance = 1 / (_timebaseRate.getValue(status) * 2);
    clock.terminal.setValueIfChanged(qualified(clock.engineTerminal(tEngineSignal::sampleClock, status)), status);
}

void tSampleClockVerification::_chooseSource(bool dividesExternalClock, int32_t delayRefusal)
{
    const tCaseInsensitiveWString& wanted = clock.source.userDesiredValue;
    const bool namesSource = !_isOnDemand() && isSet(clock.source) && !isOnboardClock(wanted);
    if (_isOnDemand())
        _source = terminalNames::software;
    else if (_timingType == values::sampleTimingType::sampleClock)
        _source = namesSource ? wanted.view() : clock.engineTerminal(tEngineSignal::sampleClockTimebase, status);
    else
        report(status, statuses::internalFault);
    _isInternal = clock.isEngineTimebaseTerminal(_source, status);
    if (!namesSource || _isInternal) return;

    if (isSet(clock.divisor) && !dividesExternalClock)
        withSetting(report(status, statuses::divisorWithExternalClock), clock.divisor.getID(),
                    clock.divisor.userDesiredValue)
            .setting(id::sampleClockSource, wanted);
    if (isSet(clock.delay))
        withSetting(report(status, delayRefusal), id::startDelay, clock.delay.userDesiredValue)
            .setting(id::sampleClockSource, wanted);
}

void tSampleClockVerification::_chooseDivisor(bool isTold)
{
    if (!isTold && !_timebaseRate.isSet())
        refuseWithoutTimebaseRate(statuses::divisorNeedsTimebaseRate).setting(id::sampleClockRate, _requestedRate);
    if (status.isError()) return;
    _divisor = isTold ? clock.divisor.userDesiredValue : floorToUInt32(_timebaseRate.getValue(status) / _requestedRate);
}

void tSampleClockVerification::_limitDivisor()
{
    const nKVMRX100::tCountLimits& limits = _limits.divisors;
    if (_divisor < limits.least)
        withSetting(report(status, statuses::sampleClockRateTooHigh), id::sampleClockRate, _requestedRate)
            .newline()
            .item(reportItem::maximum, valueOr(_timebaseRate, 0) / limits.least);
    if (_divisor > limits.most) report(status, statuses::sampleClockRateRaised);
    _divisor = std::min(_divisor, limits.most);
}

void tSampleClockVerification::_mergeVerdictOfModules(const tStatus2& verdict)
{
    // An error of the modules is explained by the rate that they were given. Only a lack of memory has nothing to do
    // with it.
    if (verdict.isError() && verdict.code() != statuses::outOfMemory)
        withSetting(report(status, statuses::moduleRefusesRate), id::sampleClockRate,
                    valueOr(_rate, clock.rate.defaultValue));
    status.merge(verdict);
}

void tSampleClockVerification::_checkRate()
{
    if (status.isError() || !_rate.isSet()) return;
    const double rate = _rate.getValue(status);
    // The modules may have raised the rate since the divisor was chosen.
    if (_timebaseRate.isSet() && !isSet(clock.divisor)) _divisor = floorToUInt32(_timebaseRate.getValue(status) / rate);
    if (_isOnDemand() || !(_tolerant(rate) > _highestRate)) return;

    if (isSet(clock.divisor))
        withSetting(report(status, statuses::sampleClockRateTooHigh), clock.divisor.getID(),
                    clock.divisor.userDesiredValue)
            .newline()
            .item(reportItem::minimum, ceilToUInt32(valueOr(_timebaseRate, 0) / _highestRate));
    else if (isSet(clock.rate))
        report(status, statuses::sampleClockRateTooHigh)
            .attribute(reportItem::firstAttributeID, id::sampleClockRate)
            .item(reportItem::requestedValue, _requestedRate)
            .item(reportItem::attributeValue, rate)
            .newline()
            .item(reportItem::maximum, _highestRate);
    else
        report(status, statuses::internalFault);
}

double tSampleClockVerification::requestedDelayInTicks(f64k timebaseRate)
{
    const double wanted = clock.delay.userDesiredValue;
    const int32_t unit = clock.delayUnits.userDesiredValue;
    if (unit == units::timebaseTicks) return wanted;
    if (!timebaseRate.isSet() && (unit == units::sampleClockPeriods || unit == units::seconds))
        refuseWithoutTimebaseRate(statuses::delayNeedsTimebaseRate)
            .setting(id::startDelay, wanted)
            .setting(id::startDelayUnits, unit);

    const f64k ticks = convertDelay(wanted, timebaseRate, _rate, unit, units::timebaseTicks, status);
    if (!ticks.isSet()) report(status, statuses::internalFault);
    return ticks.getValue(status);
}

f64k tSampleClockVerification::_coerceDelay()
{
    const f64k timebaseRate = _around.timebase.getRate(status);
    if (status.isError()) return {};
    const auto inUsersUnit = [&](double ticks) {
        return convertDelay(ticks, timebaseRate, _rate, units::timebaseTicks, clock.delayUnits.userDesiredValue,
                            status);
    };

    // The limits are in ticks, so the delay is compared with them in ticks, and goes back to the user's unit at the
    // end.
    double ticks = _isInternal && isSet(clock.delay) ? requestedDelayInTicks(timebaseRate) : _limits.defaultDelayTicks;
    const auto stopAt = [&](double limit, int32_t code, uint32_t kind) {
        ticks = std::floor(limit / delayResolution) * delayResolution;
        const double shown = valueOr(inUsersUnit(limit), 0);
        if (isSet(clock.delay))
            withSetting(report(status, code), id::startDelay, clock.delay.userDesiredValue).newline().item(kind, shown);
    };
    if (!(tTolerantDouble{ticks} >= _limits.delayTicks.least))
        stopAt(_limits.delayTicks.least, statuses::convertDelayTooShort, reportItem::minimum);
    else if (tTolerantDouble{ticks} > _limits.delayTicks.most)
        stopAt(_limits.delayTicks.most, statuses::convertDelayTooLong, reportItem::maximum);
    return inUsersUnit(ticks);
}

void tSampleClockVerification::_publish(const tConversions& conversions, f64k delay)
{
    if (_source.empty()) report(status, statuses::internalFault);
    const tCaseInsensitiveWString source = qualified(_source);
    if (isSet(clock.exportTerminals))
        for (const tCaseInsensitiveWString& name : clock.exportTerminals.userDesiredValue) qualified(name);

    if (status.isError()) return;
    // The engine fetches the channels in the order in which they are converted. They are sorted only now, because the
    // modules have asked for offsets at each of their verifications.
    sortByInsertion(_offsets, [](const tDoubleAttribute* a, const tDoubleAttribute* b) {
        return tTolerantDouble{a->userDesiredValue, offsetResolution} < b->userDesiredValue;
    });
    for (size_t i = 0; i < _offsets.size(); ++i)
        _offsets[i]->setValueIfChanged(conversions.firstTime + static_cast<double>(i) / conversions.rate, status);

    clock.delay.setValueIfChanged(valueOr(delay, 0), status);
    clock.maximumRate.setValueIfChanged(_highestRate, status);
    clock.rate.setValueIfChanged(valueOr(_rate, 0), status);
    if (!status.isError()) clock._rateIsKnown = _rate.isSet();
    clock.firstConversionTime.setValueIfChanged(conversions.firstTime, status);
    clock.conversionRate.setValueIfChanged(conversions.rate, status);
    clock.source.setValueIfChanged(source, status);
    clock.divisor.setValueIfChanged(_divisor, status);
}

nKVDIAG100::tReport tSampleClockVerification::refuseWithoutTimebaseRate(int32_t code)
{
    return withSetting(report(status, code), id::sampleClockTimebaseSource, _around.timebase.source.currentValue)
        .setting(id::sampleClockTimebaseRate, terminalNames::none);
}

}
