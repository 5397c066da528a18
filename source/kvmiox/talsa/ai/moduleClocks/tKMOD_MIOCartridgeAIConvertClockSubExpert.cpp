/*
 * Works out how fast a module converts and the delay of its convert clock, both as ticks of an 80
 * MHz timebase. coerce turns the wishes into a divisor and a delay and writes the rounded values
 * back to the attributes. It starts from what was asked for and not from its last result, so
 * repeated rounds don't add up their rounding. commit reads the values that coerce has left, so it
 * has to come later, and puts them into the module's record before it compiles the clock's routes.
 * A wish out of range is reported through the status, and the computation still runs to its end.
 */
#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/ai/moduleClocks/multiplexedClocks.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

using values::timeUnits::seconds, values::timeUnits::ticks;

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_MIOCartridgeAIConvertClockSubExpert";
constexpr const char* timebaseSourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_MIOCartridgeAIConvertTimebaseSubExpert";

// These index _routes, so their order has to be that of rows.
enum
{
    timebaseRoute,
    pulseRoute,
    sourceRoute
};

// The clock travels in two steps: the last row puts the source onto the slot's ConvertPulse line,
// and the middle row leads that line into the module. Both have to name the same line.
constexpr tRouteRow rows[] = {
    {.defaultsToChassis = true,
     .source = {tRouteEnd::tKind::chassis, terminalNames::timebase80MHz, attributes::convertTimebaseSource},
     .destination = inSlot(u"TimerTimebase")},
    {.source = inSlot(u"ConvertPulse"), .destination = onDevice(terminalNames::aiConvertClock)},
    {.source = valueOf(attributes::convertClockSource),
     .destination = inSlot(u"ConvertPulse"),
     .polarity = invertedUnlessFalling(attributes::convertClockActiveEdge)}};

// Refuses a setting, and tells what was asked for and the limit that it has passed.
template <class T>
void refuse(tStatus2& status, int32_t code, uint32_t line, const tAttribute<T>& attribute, uint32_t limitKind,
            auto limit)
{
    report(status, code, sourceFile, line)
        .attribute(reportItem::firstAttributeID, attribute.getID())
        .item(reportItem::attributeValue, attribute.userDesiredValue)
        .item(limitKind, limit);
}

}

void tKMOD_MIOCartridgeAIConvertClockSubExpert::initialize(tStatus2& status)
{
    _module.attributes.addAttributes(listOf(&_timebaseSource, &_activeEdge, &_delay, &_delayUnits, &_highestRate,
                                            &_extraTime, &_rate, &_source, &_divisor),
                                     status);
    _routes.initialize(*_module.context, rows, &_module.attributes, status);
}

double tKMOD_MIOCartridgeAIConvertClockSubExpert::timebaseRate(uint32_t line, tStatus2& status)
{
    // Any other timebase is reported, but the answer is 80 MHz all the same, so callers can go on
    // dividing by it.
    if (_timebaseSource.getValue(status) != values::convertTimebaseSource::timebase80MHz)
        report(status, statuses::internalFault, timebaseSourceFile, line);
    return clockRate::timebase80MHz;
}

double tKMOD_MIOCartridgeAIConvertClockSubExpert::convertDelay(double value, int32_t from, int32_t to, tStatus2& status)
{
    const double timebase = timebaseRate(172, status);
    if (from == to) return value;
    // For example, 5 µs * 80 MHz = 400 ticks, and the division below turns 400 ticks back into 5
    // µs.
    if (from == seconds && to == ticks) return value * timebase;
    // Any other pair of units is reported and then still divided, so the result means nothing
    // without a look at the status.
    if (from != ticks || to != seconds) report(status, statuses::internalFault, sourceFile, 226);
    return value / timebase;
}

double tKMOD_MIOCartridgeAIConvertClockSubExpert::getDelay(int32_t unit, tStatus2& status)
{
    const double delay = _delay.getValue(status);
    return convertDelay(delay, _delayUnits.getValue(status), unit, status);
}

void tKMOD_MIOCartridgeAIConvertClockSubExpert::coerce(tStatus2& status)
{
    const double timebase = timebaseRate(172, status);
    const tLimits limits = findLimits(timebase, status);
    const tCaseInsensitiveWString source = chooseSource(status);
    const uint32_t divisor = chooseDivisor(timebase, limits, status);
    // The comparison is tolerant, so that a rate which differs from the limit by no more than
    // floating-point noise is not refused.
    if (tTolerantDouble{timebase / divisor} > limits.highestRate) reportRateTooHigh(limits, status);
    const uint32_t delayTicks = chooseDelayTicks(timebase, status);

    _delay.setValueIfChanged(convertDelay(delayTicks, ticks, _delayUnits.getValue(status), status), status);
    _highestRate.setValueIfChanged(limits.highestRate, status);
    // Rounded up to whole ticks just as in chooseDivisor, so that the attribute shows the time
    // that was used: 30 ns are 2.4 ticks, which become 3 ticks or 37.5 ns.
    _extraTime.setValueIfChanged(std::ceil(timebase * _extraTime.userDesiredValue) / timebase, status);
    // This is the rate that the whole divisor really gives, which can be a little above the one
    // asked for.
    _rate.setValueIfChanged(timebase / divisor, status);
    _source.setValueIfChanged(source, status);
    _divisor.setValueIfChanged(divisor, status);
}

// The hardware limits the time of a conversion, and an ADC timing mode may take longer. Some kinds of module are also
// held to a number of scans per second.
tKMOD_MIOCartridgeAIConvertClockSubExpert::tLimits tKMOD_MIOCartridgeAIConvertClockSubExpert::findLimits(
    double timebase, tStatus2& status) const
{
    const tModuleAICaps& caps = _module.caps();
    const uint32_t conversions = _module.scanlist->getConversionCount(status);
    uint32_t least = conversions == 1 ? caps.leastConvertTicks.oneChannel : caps.leastConvertTicks.severalChannels;
    uint32_t leastOfAnyMode = least;
    if (const tADCTimingModes modes{_module})
    {
        const tTimingMode* current = modes.current(status);
        // While the mode is still open, the highest rate is that of the fastest mode, but the
        // least period remains that of the current one.
        const tTimingMode* fastest = modes.isLeftOpen(status) ? modes.fastest(status) : current;
        // Both pointers are used below, so the status has to be checked first.
        if (status.isError()) return {};
        leastOfAnyMode = std::max(least, fastest->divisor);
        least = std::max(least, current->divisor);
    }

    // With 800 ticks for the current mode and 160 for the fastest, the least period is 10 µs, and
    // the highest rate is 500 kHz.
    tLimits limits{.leastTicks = least, .leastPeriod = least / timebase, .highestRate = timebase / leastOfAnyMode};
    // Zero means that the module has no limit on scans.
    if (caps.mostScansPerSecond == 0) return limits;
    // With 3 conversions and 10000 scans per second, 80 MHz / 30000 = 2666.7 is cut to 2666 ticks.
    // Rounding down keeps the full number of scans within reach.
    const double ticksAtMostScans = std::floor(timebase / (conversions * caps.mostScansPerSecond));
    if (limits.highestRate / conversions > caps.mostScansPerSecond) limits.highestRate = timebase / ticksAtMostScans;
    // Tested apart from the highest rate, because a slow current mode may keep to the limit when
    // the fastest mode doesn't.
    if (1 / limits.leastPeriod / conversions > caps.mostScansPerSecond)
        limits.leastPeriod = ticksAtMostScans / timebase;
    return limits;
}

tCaseInsensitiveWString tKMOD_MIOCartridgeAIConvertClockSubExpert::chooseSource(tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    const uint32_t kind = _module.caps().convertSource;
    if (kind != convertSourceKind::slotTimer && kind != convertSourceKind::software)
        report(status, statuses::notSupported, sourceFile, 403);
    tCaseInsensitiveWString source = kind == convertSourceKind::slotTimer
                                         ? slotTerminal(context, u"Timer", status)
                                         : fullTerminalName(context, context.chassis, terminalNames::software, status);

    const tCaseInsensitiveWString& asked = _source.userDesiredValue;
    // No wish, an empty name, the onboard clock and another name for the same terminal all come to
    // the module's given source. Anything else is reported, and the given source is returned even
    // then.
    if (!isSet(_source) || asked.empty() || asked == terminalNames::onboardClock ||
        context.terminals->denoteSameTerminal(asked, source, context.device, status))
        return source;
    const tCaseInsensitiveWString allowed[] = {
        {}, tCaseInsensitiveWString(terminalNames::onboardClock), slotTerminal(context, u"Timer", status)};
    report(status, statuses::valueOutOfRange, sourceFile, 431)
        .attribute(reportItem::firstAttributeID, _source.getID())
        .item(reportItem::attributeValue, asked)
        .newline()
        .items(reportItem::allowedValues, allowed);
    return source;
}

// Answers the ticks of a conversion. They are rounded down from a rate, so that the clock is never slower than asked.
// When nothing was asked for, a conversion gets its least time and what the chassis has added.
uint32_t tKMOD_MIOCartridgeAIConvertClockSubExpert::chooseDivisor(double timebase, const tLimits& limits,
                                                                  tStatus2& status) const
{
    const double extraTime = std::ceil(timebase * _extraTime.userDesiredValue) / timebase;
    // A divisor takes precedence over a rate. A wish for 30 kHz gives 80 MHz / 30 kHz = 2666.7,
    // cut to 2666 ticks, and so about 30007.5 Hz.
    const uint32_t wanted = isSet(_divisor) ? _divisor.userDesiredValue
                            : isSet(_rate)  ? floorToUInt32(timebase / _rate.userDesiredValue)
                                            : floorToUInt32((extraTime + limits.leastPeriod) * timebase);
    const auto [least, most] = _module.caps().convertDivisors;
    if (wanted < least && isSet(_divisor))
        refuse(status, statuses::convertRateOutOfRange, 471, _divisor, reportItem::minimum, least);
    if (wanted < least && isSet(_rate))
        refuse(status, statuses::convertRateOutOfRange, 481, _rate, reportItem::maximum, limits.highestRate);
    // Too large a wish is reported as clamped and not as out of range, because the most that the
    // module can count is used in its place.
    if (wanted > most && (isSet(_divisor) || isSet(_rate)))
        report(status, statuses::convertDivisorClamped, sourceFile, 490);
    // Without a wish, a value outside the range is moved to its nearest end with no report.
    return std::clamp(wanted, least, most);
}

void tKMOD_MIOCartridgeAIConvertClockSubExpert::reportRateTooHigh(const tLimits& limits, tStatus2& status) const
{
    // The report names the attribute that decided the divisor, in the same order of precedence as
    // in chooseDivisor. With neither set, the divisor came from the limits themselves, so a rate
    // above them is an internal fault.
    if (isSet(_divisor))
        refuse(status, statuses::convertRateOutOfRange, 504, _divisor, reportItem::maximum, limits.leastTicks);
    else if (isSet(_rate))
        refuse(status, statuses::convertRateOutOfRange, 514, _rate, reportItem::maximum, limits.highestRate);
    else
        report(status, statuses::internalFault, sourceFile, 522);
}

uint32_t tKMOD_MIOCartridgeAIConvertClockSubExpert::chooseDelayTicks(double timebase, tStatus2& status)
{
    // The delay covers the chassis and the module together, so their least delays add up. commit
    // takes the share of the chassis off again.
    const uint32_t least =
        _module.context->chassisProduct->aiCaps.chassis->delayTicks.least + _module.caps().delayTicks.least;
    const uint32_t most = _module.caps().delayTicks.most;
    if (!isSet(_delay)) return std::min(least, most);

    const int32_t unit = _delayUnits.getValue(status);
    if (unit != ticks && unit != seconds) report(status, statuses::internalFault, sourceFile, 542);
    // A delay is cut to 10 ns, or to that fraction of a tick, and then rounded up to whole ticks.
    const double onGrid = std::floor(_delay.userDesiredValue / 1e-8) * 1e-8;
    // For example, 1.238 µs is cut to 1.23 µs, which is 98.4 ticks and becomes 99. Without the cut
    // it would be 99.04 ticks and become 100.
    const uint32_t wanted = unit == ticks ? ceilToInteger(onGrid) : ceilToUInt32(onGrid * timebase);
    // The limit is converted to the user's unit, so that it can be compared with the value
    // reported beside it.
    if (wanted < least)
        refuse(status, statuses::convertDelayTooShort, 563, _delay, reportItem::minimum,
               convertDelay(least, ticks, unit, status));
    if (wanted > most)
        refuse(status, statuses::convertDelayTooLong, 583, _delay, reportItem::maximum,
               convertDelay(most, ticks, unit, status));
    return wanted;
}

void tKMOD_MIOCartridgeAIConvertClockSubExpert::commit(tStatus2& status)
{
    // Called only for its check of the timebase; the rate is not needed here.
    timebaseRate(197, status);
    _routes.compile({timebaseRoute}, status);
    // A delay kept in seconds may come back as slightly less than a whole number of ticks, so it
    // is rounded to the nearest and not just cut.
    const uint32_t delayTicks = floorToInteger(getDelay(ticks, status) + 0.5);
    const uint32_t divisor = _divisor.getValue(status);
    // After an error the record is left untouched. The subtraction below relies on coerce having
    // kept the delay at or above the chassis's share: 260 ticks with a share of 200 leave 60.
    if (status.isError()) return;
    // The chassis's own least delay passes anyway, so the module counts only the rest.
    _module.record->convertDelayTicks = delayTicks - _module.context->chassisProduct->aiCaps.chassis->delayTicks.least;
    _module.record->convertDivisor = divisor;
    _module.record->convertEnabled = 1;
    _routes.compile({sourceRoute, pulseRoute}, status);
}

}
