// The sample clock of digital lines: divided from a timebase, or routed from a terminal.
#include "kvkiwano/numbers.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

namespace nKVMEX100
{
namespace
{

// The place by which users know those errors that are the same for input and output.
constexpr char baseSourceFile[] = "source\\kvmiox\\tTimingExpert";

}

// The order matters. The source decides _clockIsExternal, which the timebase, the limits and the
// rounding all depend on. The limits are checked before coerceRate, so they judge the rate that
// was asked for and not the rounded one.
void tTMX5CDIOTimingExpert::compileSampleClock(tStatus2& status)
{
    // The current values are what an earlier clock made of them.
    returnToWish(_rate, status);
    returnToWish(_divisor, status);
    // _chooseClockSource puts this terminal in place of the onboard clock, so it has to be known
    // before that call.
    _timebaseTerminal.setValueIfChanged(_qualified(_engineTerminal(tEngineSignal::sampleClockTimebase, status), status),
                                        status);
    raiseRateToMinimum(status);
    _chooseClockSource(status);
    _clockIsExternal = !_sourceIsEngineTimebase(status);
    coerceTimebase(status);
    checkRateLimits(status);

    const tWideView terminal = _engineTerminal(tEngineSignal::sampleClock, status);
    _clockTerminal.setValueIfChanged(_qualified(terminal, status), status);
    if (_usesEngine)
    {
        routeSampleClock(terminal, status);
        coerceRate(status);
    }
    else
        _clock.release(status);
    findMaximumRate(status);
    _onRateCoerced(status);
}

double tTMX5CDIOTimingExpert::fastestRate() const
{
    const auto& rates = _context->product->cdioCaps->rates;
    return _side == tEngineSide::input ? rates.input : rates.output;
}

void tTMX5CDIOTimingExpert::raiseRateToMinimum(tStatus2& status)
{
    // The slowest rate is the one that the largest divisor gives. Only the current value is
    // raised; the user's wish stays, and chooseDivisor still divides by that wish.
    const double slowest = _slowestRate(divisorLimits.most);
    if (_rate.currentValue >= slowest) return;
    report(status, statuses::sampleClockRateRaised, _direction.sourceFile, _direction.lines.rateRaised);
    _rate.setValueIfChanged(slowest, status);
}

void tTMX5CDIOTimingExpert::_chooseClockSource(tStatus2& status)
{
    tTextAttribute& source = _clock.source;
    // The onboard clock is expressed as the engine's own timebase terminal. By that name
    // compileSampleClock then recognizes the clock as internal.
    source.setValueIfChanged(
        isOnboardClock(source.userDesiredValue) ? _timebaseTerminal.currentValue : source.userDesiredValue, status);
}

void tTMX5CDIOTimingExpert::coerceTimebase(tStatus2& status)
{
    const tWideView terminal = _engineTerminal(tEngineSignal::sampleClockTimebase, status);
    if (!_usesEngine) return _timebase.releaseRoute(status);
    if (_clockIsExternal) return _timebase.specifyMasterTimebaseRoute(terminal, status);

    // If the user has set the divisor, the rate follows from it and must not influence the choice
    // of timebase, so it is passed as unset.
    const f64k rate = isSet(_divisor) ? f64k() : _rate.currentValue;
    // A start delay has to last as long as the fastest sample period, counted in ticks of the base rate.
    const double leastDelayTicks = _timebase.getBaseRate() / fastestRate();
    _timebase.specifyTimebaseRoute(_fastestTimebase(rate, divisorLimits, leastDelayTicks, status), terminal, status);
}

void tTMX5CDIOTimingExpert::checkRateLimits(tStatus2& status)
{
    const double fastestRouted = _context->product->cdioCaps->externalTimebaseRate;
    // This is negative for a product that takes no timebase from outside. Then nothing is checked here.
    if (fastestRouted < 0) return;
    const auto objectAbove = [&](double limit, int32_t code, uint32_t line) {
        if (_rate.currentValue > limit)
            report(status, code, _direction.sourceFile, line)
                .attributeWithValue(_rate.getID(), _rate.userDesiredValue)
                .item(reportItem::maximum, limit);
    };
    const tReportLines& lines = _direction.lines;
    // An internal clock has only the chip's own limit. An external one is held against both
    // limits, and the second has an error code of its own.
    if (!_clockIsExternal) return objectAbove(fastestRate(), statuses::sampleClockRateTooHigh, lines.rateAboveOwnLimit);
    objectAbove(fastestRouted, statuses::sampleClockRateTooHigh, lines.rateAboveRoutedLimit);
    objectAbove(fastestRate(), statuses::rateAboveModuleLimit, lines.rateAboveSafeLimit);
}

void tTMX5CDIOTimingExpert::routeSampleClock(tWideView destination, tStatus2& status)
{
    if (_clock.sourceAttributeMatchesDefault(status))
        _clock.source.setValueIfChanged(_clock.source.defaultValue, status);
    _clock.setSource(_clock.source.currentValue, status);
    _clock.setDestination(destination, status);

    // The filter may not be used this time, and then ends from an earlier compile would still be
    // set.
    _clockFilter.forgetEnds();
    tNarrowView group;
    if (_clockFilter.isEnabled(status) && !isFilterableUserTerminal(_clock.getSource(), *_context, status))
    {
        if (!_clock.matchesDefaultSource(_clock.getSource(), status))
            _clockFilter.setSource(_clock.getSource(), status);
        _clockFilter.setDestination(_clock.getDestination(), status);
        group = _clockFilter.passthroughGroup(status);
    }
    // This is needed with and without a filter. Without one, group has been left as it was made.
    _clock.specifyEdge(group, status);
}

// The rate becomes the nearest that the divisors allow. That of an external clock is 0 unless the user has told it.
void tTMX5CDIOTimingExpert::coerceRate(tStatus2& status)
{
    if (status.isError()) return;
    if (!_clockIsExternal)
    {
        const f64k timebaseRate = _timebase.getCoercedRate(status);
        if (!isSet(_divisor)) chooseDivisor(timebaseRate, status);
        // With a divisor from the user, a timebase of unknown rate is no error: the sample rate
        // then becomes 0.
        const double undivided = timebaseRate.isSet() ? timebaseRate.getValue(status) : 0;
        _rate.setValueIfChanged(undivided / _divisor.getValue(status), status);
    }
    else if (isSet(_rate))
        checkRateOfNamedTimebase(status);
    else
        _rate.setValueIfChanged(0, status);
}

void tTMX5CDIOTimingExpert::chooseDivisor(f64k timebaseRate, tStatus2& status)
{
    // Neither a rate nor a divisor can be derived from a timebase of unknown rate. The report
    // names all three settings, and the divisor stays as it is.
    if (!timebaseRate.isSet())
    {
        constexpr uint32_t timebaseID = attributes::sampleClockTimebaseRate;
        const auto told = valueOfAttribute<double>(_attributes, timebaseID, status);
        report(status, statuses::divisorNeedsTimebaseRate, baseSourceFile, 347)
            .conflictingAttribute(timebaseID, told)
            .conflictingAttribute(_rate.getID(), _rate.currentValue)
            .conflictingAttribute(_divisor.getID(), _divisor.currentValue);
        return;
    }
    // Adding 0.5 before the cut rounds to the nearest divisor: 100 MHz for a wish of 3 MHz gives
    // 33.83, so 33, and coerceRate makes that about 3.03 MHz.
    const double undivided = timebaseRate.getValue(status);
    // The divisor is rounded in 64 bits. In 32 bits, one that is too large would pass for the largest.
    const auto divisor = clampedCast<uint64_t>(undivided / _rate.userDesiredValue + 0.5);
    // From 100 MHz, a wish of 80 MHz gives divisor 1 and is refused with a maximum of 50 MHz. A
    // wish of 60 MHz still rounds to 2 and becomes 50 MHz.
    if (divisor < divisorLimits.least)
        report(status, statuses::sampleClockRateTooHigh, baseSourceFile, 359)
            .attributeWithValue(_rate.getID(), _rate.userDesiredValue)
            .item(reportItem::maximum, undivided / divisorLimits.least);
    // For example, 100 kHz for a wish of 0.00001 Hz would need a divisor of 10000000000, so it is
    // cut to 4294967295.
    if (divisor > divisorLimits.most) report(status, statuses::timebaseDivisorClamped, baseSourceFile, 364);
    _divisor.setValueIfChanged(static_cast<uint32_t>(std::min<uint64_t>(divisor, divisorLimits.most)), status);
}

void tTMX5CDIOTimingExpert::checkRateOfNamedTimebase(tStatus2& status)
{
    constexpr std::pair<tWideView, double> timebases[] = {{terminalNames::timebase100kHz, 100e3},
                                                          {u"10MHzRefClock", 10e6},
                                                          {terminalNames::timebase20MHz, 20e6},
                                                          {terminalNames::timebase80MHz, 80e6},
                                                          {u"100MHzTimebase", 100e6}};
    const tCaseInsensitiveWString& source = _clock.source.userDesiredValue;
    // The name may stand anywhere in the source, so a device in front of it does no harm. A source
    // with 10MHzRefClock and a told rate of 5 MHz is reported, while tiny differences from
    // rounding are tolerated.
    for (const auto& [name, rate] : timebases)
        if (source.find(name) != source.npos && tTolerantDouble{_rate.currentValue} != rate)
            report(status, statuses::sampleClockRateDiffersFromTimebase, baseSourceFile, 402)
                .item(reportItem::sampleClockRate, _rate.currentValue)
                .item(reportItem::sourceTerminal, source);
}

void tTMX5CDIOTimingExpert::findMaximumRate(tStatus2& status)
{
    const double timebase = _timebase.rate().getValue(status);
    // The divisor is rounded up so that the result stays within the fastest rate: a 100 MHz
    // timebase and a limit of 30 MHz give 4, and so 25 MHz. The least divisor caps it at half the
    // timebase.
    _maximumRate.setValueIfChanged(timebase / std::max(ceilToUInt32(timebase / fastestRate()), divisorLimits.least),
                                   status);
    // Rounding can lift a rate over the limit after checkRateLimits has let it pass. With a limit
    // of 30 MHz, a wish of 30 MHz from 100 MHz gets divisor 3 and ends at 33.3 MHz. A fastest rate
    // of 0 turns this check off.
    if (fastestRate() != 0 && _rate.currentValue > fastestRate())
        report(status, statuses::rateAboveModuleLimit, _direction.sourceFile,
               _direction.lines.coercedRateAboveSafeLimit);
}

}
