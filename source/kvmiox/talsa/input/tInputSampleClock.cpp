/*
 * Turns the settings of the sample clock into tick counts in the engine's record and into deferred
 * routes for the clock, the sample pulse and the exports. _initialize has to come first, because
 * setSegment and commit reach the timebase, the record and the filter lines through what it
 * stores. Verification then settles the rates and times, and commit reads them back. Within commit
 * the filter comes last, since it takes its terminals from the compiled clock route.
 * addControlOperations finally hands out the commands of the routes and direct exports.
 */
#include "kvmiox/talsa/input/tInputSampleClock.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/chassisTiming.h"

namespace nKVMEX100
{
namespace
{

// These index _routes, so their order has to match that of routeRows.
enum
{
    clockRoute,
    pulseRoute,
    exportRoute
};

constexpr tRouteRow routeRows[] = {
    {.deferred = true,
     .source = chosenBy(attributes::sampleClockSource),
     .polarity = invertedIfFalling(attributes::sampleClockActiveEdge),
     .refusesIdenticalTerminals = true},
    {.deferred = true, .source = chosenBy(attributes::samplePulseSource)},
    {.deferred = true, .destination = chosenBy(attributes::sampleClockExportTerminals)},
};

// The driver knows the engine's inputs by these codes when it attaches a filter. This is the clock's.
constexpr uint32_t sampleClockInputCode = 0;

}

// Goes by way of seconds: dividing by the units per second of the old unit, then multiplying by
// those of the new one. Ten sample clock periods at 1 kHz, with a timebase of 20 MHz, become 10 /
// 1000 * 20000000 = 200000 ticks.
f64k convertDelay(f64k delay, f64k timebaseRate, f64k sampleRate, int32_t fromUnits, int32_t toUnits, tStatus2& status)
{
    if (status.isError()) return {};
    // Equal units need no rate, so the delay stays known even when both rates are unknown.
    if (fromUnits == toUnits) return delay;
    const auto perSecond = [&](int32_t units) -> f64k {
        if (units == values::digitalWidthUnits::seconds) return 1.0;
        if (units == values::digitalWidthUnits::sampleClockPeriods) return sampleRate;
        if (units == values::digitalWidthUnits::timebaseTicks) return timebaseRate;
        report(status, statuses::internalFault);
        return {};
    };
    return delay / perSecond(fromUnits) * perSecond(toUnits);
}

void tInputSampleClock::_initialize(const tSurroundings& around, tWideView defaultTerminal, tStatus2& status)
{
    if (status.isError()) return;
    _around.emplace(around);
    filter.initialize(around.filterLines, status);
    around.attributes.addAttributes(listOf(&activeEdge, &delay, &delayUnits, &maximumRate, &rate, &firstConversionTime,
                                           &conversionRate, &source, &divisor, &terminal, &exportTerminals,
                                           &pulseSource),
                                    status);
    around.attributes.addAttributes(filter.attributeList(), status);
    terminal.setAllValues(tCaseInsensitiveWString(defaultTerminal), status);

    _routes.initialize(around.context, routeRows, &around.attributes, status);
    // The whole set gets the collector of the timebase routes first, and the clock route is then
    // moved to that of the triggers. The other way round, the first setting would be overwritten.
    _routes.setCollector(around.timebaseRoutes);
    _routes[clockRoute].setCollector(around.triggerRoutes);
    _directExports.initialize(*around.context.task, status);
    _directExports.setDefaultDevice(around.context.chassis, status);
    _directExports.setWhatToDo(nKVRTE230::tTerminalOperationSpecifier::keepAsItIs, status);
}

void tInputSampleClock::setSegment(uint32_t segment, bool bothSegments)
{
    _segment = segment;
    _routes.setSegment(segment);
    _routes.setCrossSegmentRouting(bothSegments);
    _around->timebase.setSegment(segment, bothSegments);
}

f64k tInputSampleClock::getRequestedRate(tStatus2& status)
{
    if (status.isError()) return {};
    // A divisor takes precedence over a rate. With a timebase of 100 kHz and a divisor of 4, the
    // answer is 25 kHz, whatever rate holds.
    if (isSet(divisor)) return _around->timebase.getRate(status) / divisor.userDesiredValue;
    return isSet(rate) ? rate.userDesiredValue : f64k();
}

f64k tInputSampleClock::getRequestedDelay(tStatus2& status)
{
    if (status.isError() || !isSet(delay)) return {};
    const f64k sampleRate = getRequestedRate(status);
    // Works from the rates that were asked for, so it can be used while the coerced ones aren't
    // settled yet.
    return convertDelay(delay.userDesiredValue, _around->timebase.getRate(status), sampleRate,
                        delayUnits.userDesiredValue, values::digitalWidthUnits::seconds, status);
}

f64k tInputSampleClock::getCoercedRate(tStatus2& status)
{
    // The flag decides, not the number in rate. It starts out false, so the rate is unknown until
    // a verification has settled it.
    return _rateIsKnown && !status.isError() ? rate.getValue(status) : f64k();
}

f64k tInputSampleClock::getDelayInTimebaseTicks(tStatus2& status)
{
    if (status.isError()) return {};
    const double value = delay.getValue(status);
    // Unlike getRequestedDelay, this takes the coerced rates, so verification has to come first. A
    // delay of 0.001 seconds at 20 MHz gives 20000 ticks.
    const f64k timebaseRate = _around->timebase.getCoercedRate(status), sampleRate = getCoercedRate(status);
    return convertDelay(value, timebaseRate, sampleRate, delayUnits.getValue(status),
                        values::digitalWidthUnits::timebaseTicks, status);
}

bool tInputSampleClock::isEngineTimebaseTerminal(tWideView name, tStatus2& status) const
{
    if (status.isError()) return false;
    const tExpertContext& context = _around->context;
    const tTerminalNameBuilder names(context, _segment);
    const auto isThatOf = [&](uint32_t engine) {
        const uint32_t scheme = context.chassisCaps().engineScheme;
        return names.isSameTerminal(
            name, inputEngineTerminal(tEngineSignal::sampleClockTimebase, scheme, engine, status), status);
    };

    // The name may be the general one, which leaves the engine open, or that of a particular
    // engine. The general one is tried first, and the loop ends at the first match.
    bool found = isThatOf(anyEngine);
    for (uint32_t engine = 0; !found && engine < (context.numbersEngines() ? 8 : 3); ++engine) found = isThatOf(engine);
    return found;
}

tWideView tInputSampleClock::engineTerminal(tEngineSignal signal, tStatus2& status) const
{
    const auto engine = desiredValueOfAttribute<uint32_t>(_around->attributes, attributes::timingEngineInUse, status);
    return inputEngineTerminal(signal, _around->context.chassisCaps().engineScheme, engine, status);
}

void tInputSampleClock::commit(tStatus2& status)
{
    if (status.isError()) return;
    // A source that isn't the timebase terminal of an engine is an external clock, and the
    // timebase has to know this to choose what it routes.
    _around->timebase.commit(!isEngineTimebaseTerminal(source.getValue(status), status), status);
    fillEngineRecord(status);
    compileClockRoute(status);
    if (!_around->context.numbersEngines()) compilePulseRoute(status);
    compileExports(status);
    // Has to follow compileClockRoute, since the filter is set up with that route's source and
    // destination. When a module makes the clock, that route is released, and so is the filter.
    if (_around->filterLines.isPresent()) _isClockedByModule() ? filter.release(status) : specifyFilter(status);
}

void tInputSampleClock::fillEngineRecord(tStatus2& status)
{
    const tExpertContext& context = _around->context;
    const double baseRate = context.product->timebaseCaps->baseRate;
    const double toFirstConversion = context.chassisCaps().firstConversionOffset + firstConversionTime.getValue(status);
    const double conversions = conversionRate.getValue(status);
    const f64k delayTicks = getDelayInTimebaseTicks(status);
    // If one of the readings above failed, the record is left untouched.
    if (status.isError()) return;

    nKVMRX100::tTimingEngineRecord& engine = _around->engine;
    // Verifying has made whole ticks of these two times, so rounding only undoes the errors of the divisions.
    engine.convertDelayTicks = roundToNearestUInt32(toFirstConversion * baseRate);
    // A base rate of 20 MHz and 250000 conversions per second give a divisor of 80.
    engine.convertDivisor = roundToNearestUInt32(baseRate / conversions);
    // The period is rounded down: at 300000 conversions per second, 3.33 microseconds are stored
    // as 3. A single channel gets 0.
    engine.channelPeriodMicroseconds = _around->channels.size() > 1 ? floorToInteger(1e6 / conversions) : 0;
    // An unknown delay is written as 0.
    engine.sampleClockDelayTicks = delayTicks.isSet() ? roundToNearestUInt32(delayTicks.getValue(status)) : 0;
    engine.sampleClockDivisor = divisor.getValue(status);
    engine.convertEnabled = 1;
}

void tInputSampleClock::compileClockRoute(tStatus2& status)
{
    // Releasing, rather than just skipping the compile, gives up a route that an earlier commit
    // may have made.
    if (_isClockedByModule()) return _routes[clockRoute].release(status);
    const tCaseInsensitiveWString& from = source.getValue(status);
    _routes[clockRoute].compile(from, engineTerminal(tEngineSignal::sampleClock, status), status);
}

void tInputSampleClock::compilePulseRoute(tStatus2& status)
{
    using namespace values::samplePulseSource;
    const int32_t wanted = pulseSource.getValue(status);
    // Any other value continues as scanInProgress, but with the error already in the status.
    if (wanted != sampleStart && wanted != scanInProgress) report(status, statuses::internalFault);
    const tEngineSignal signal = wanted == sampleStart ? tEngineSignal::sampleStart : tEngineSignal::scanInProgress;
    const tWideView from = engineTerminal(signal, status);
    _routes[pulseRoute].compile(from, engineTerminal(tEngineSignal::samplePulse, status), status);
}

// A terminal from which the clock comes has it already, and a route back to it would be a loop.
void tInputSampleClock::compileExports(tStatus2& status)
{
    const tExpertContext& context = _around->context;
    tVector<tCaseInsensitiveWString> routed;
    tVector<tCaseInsensitiveWString> direct;
    // With PFI0 as the source and exports to PFI0 and PFI1, PFI0 goes to the direct exports and
    // PFI1 to the routed ones.
    for (const tCaseInsensitiveWString& name : exportTerminals.getValue(status))
        (context.terminals->denoteSameTerminal(name, source.currentValue, context.chassis, status) ? direct : routed)
            .append(name);
    checkAllocation(routed, status);
    checkAllocation(direct, status);

    tRoute& route = _routes[exportRoute];
    route.setSource(engineTerminal(tEngineSignal::sampleClock, status), status);
    // The lists are handed over even when empty, so that those of an earlier commit don't stay in
    // force.
    route.setDestinations(routed, status);
    route.compile(status);
    _directExports.setTerminals(direct, status);
    _directExports.compile(status);
}

void tInputSampleClock::specifyFilter(tStatus2& status)
{
    tRoute& route = _routes[clockRoute];
    if (filter.isEnabled(status))
    {
        route.setPassthroughTerminalGroupName(filter.passthroughGroup(status), status);
        filter.setSource(route.getSource(), status);
        filter.setDestinationCode(sampleClockInputCode);
    }
    else
        route.forgetPassthroughGroup(status);
    filter.specify(source, true, status);
    filter.attachAtRunTime(route.getDestination(), status);
}

void tInputSampleClock::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    // The routes come before the direct exports on the way up and after them on the way down, so
    // that what was made first is taken down last.
    if (goesUp(step)) _routes.addControlOperations(step, list, status);
    if (step == tStep::commit && _directExports.expectsCommitControlOperation(status))
        list.add(_directExports.getCommitControlOperation(status), status);
    if (step == tStep::uncommit && _directExports.expectsUncommitControlOperation(status))
        list.add(_directExports.getUncommitControlOperation(status), status);
    if (!goesUp(step)) _routes.addControlOperations(step, list, status);
}

}
