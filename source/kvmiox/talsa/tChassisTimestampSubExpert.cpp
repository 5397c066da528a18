/*
 * Gets the absolute time of one event of a task from one of three sources, which verify settles
 * and the later calls follow. For a measured time, commit compiles a route from the event's
 * terminal to a latch in the chassis, and a correlation record in user mode turns the latched
 * ticks into seconds and a fraction. For a start time that the user gave, it hands over only the
 * correlation record, and for a time from another chassis nothing at all. A measured time is asked
 * for through _pair, so initialize must come first, then verify, then commit.
 */
#include "kvmiox/talsa/tChassisTimestampSubExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvkiwano/numbers.h"
#include "kvkiwano/tTimerTimeout.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"
#include "kvnws/tSyncDomainCoordinator.h"

namespace nKVMEX100
{
namespace
{

using nKVRTL100::tEnvironmentID;

constexpr double noTimeout = -1.0;
// The longest wait in seconds whose milliseconds fit 32 bits.
constexpr double longestTimeout = 4294967.0;
// A wait is cut into rounds of this many milliseconds, between which it can notice that the chassis has lost its time.
constexpr uint32_t longestRound = 1000;

}

void tChassisTimestampSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& attributes,
                                            tDeferredEnd engine, tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &attributes;
    attributes.addAttributes(listOf(&_enable, &_timescale, &_value), status);
    _value.retrieval = this;
    // The attributes are added before this return, but timeSync is dereferenced below, so a
    // chassis that keeps no time must leave here.
    if (!context.keepsTime()) return;

    const nKVMRX100::tTimeSyncCaps& caps = *context.chassisCaps().timeSync;
    auto& correlation = _correlation.settings;
    _latch.initialize(*context.task, tEnvironmentID::kernelMode(), caps.timestampSupervisor, status);
    _correlation.initialize(*context.task, tEnvironmentID::userMode(), correlation.supervisorName, status);

    _latch.settings.resource.assign(context.chassis, nKVMRX100::resourceNames::timestamp, tGeneralIdentifier::anyIndex,
                                    status);
    _latch.settings.recordFlag = _event.recordFlag;
    correlation.tickMultiplier = caps.tickRatio[0];
    correlation.tickDivisor = caps.tickRatio[1];
    // Events other than the sample clock keep this pair and stay measured, since verify calls
    // chooseSource for the sample clock alone.
    _pair = {_correlation.getSettingsID(), controls::primitive::getEventTime};

    bindDeferredRoutes(_deferredRoute, context, engine, {_latch.getSettingsID(), deferredRouteSource::timestamp},
                       status);
    _route.initialize(context, {.deferred = true}, status);
    // What the route compiles to lands in the record of the deferred route, so commitMeasurement
    // must compile before it commits that record.
    _route.setCollector(_deferredRoute.settings);
}

void tChassisTimestampSubExpert::setEngine(tDeferredEnd engine)
{
    // Only the beginning of the route changes. The latch stays its end, and the change goes out
    // when commitMeasurement commits the record.
    _deferredRoute.settings.sourceDriverID = engine.settingsID;
    _deferredRoute.settings.sourceNameKind = engine.kind;
}

void tChassisTimestampSubExpert::verify(tStatus2& status)
{
    // A task without events to stamp may have switched it off.
    returnToWish(_enable, status);
    const auto timingType = valueOfAttribute<int32_t>(*_attributes, attributes::sampleTimingType, status);
    // Neither a task without a clock nor one on another host's chassis gets timestamps.
    const bool isPossible = timingType != values::sampleTimingType::onDemand && !_context->remote;
    // A conflict is reported only if the user switched timestamps on. If they are on for another
    // reason, they are just switched off below.
    if (!isPossible && _enable.isSetByUser() && _enable.userDesiredValue != 0)
        withConflict(withPremise(report(status, statuses::conflictingSettings), _enable.getID(), 1),
                     attributes::sampleTimingType, values::sampleTimingType::onDemand);
    if (!isPossible) _enable.setValueIfChanged(0, status);
    if (_event.kind == values::timestampKind::sampleClock) chooseSource(status);
}

void tChassisTimestampSubExpert::chooseSource(tStatus2& status)
{
    const bool isExternal =
        moduleValue<uint32_t>(*_attributes, attributes::sampleClockTimestampIsExternal, status).value_or(0) != 0;
    const auto* startTime = optionalAttribute<tSSTimeAbsolute>(*_attributes, attributes::absoluteStartTime, status);
    // On failure _source and _pair both keep what they had, so the two still match.
    if (status.isError()) return;
    // A time from another chassis wins over a start time that the user gave.
    if (isExternal)
    {
        _source = tSource::external;
        _pair = {valueOfAttribute<uint32_t>(*_attributes, attributes::sampleClockTimestampSettingsID, status),
                 static_cast<uint32_t>(
                     valueOfAttribute<int32_t>(*_attributes, attributes::sampleClockTimestampControlCode, status))};
    }
    else if (startTime && startTime->isSetByUser())
    {
        _source = tSource::startTime;
        // The primitive is the same as for a measured time. Only the command differs, and asks for
        // the time that commit writes into the record.
        _pair = {_correlation.getSettingsID(), controls::primitive::getSettingsTime};
    }
    else
    {
        _source = tSource::measured;
        _pair = {_correlation.getSettingsID(), controls::primitive::getEventTime};
    }
}

// A chassis has few latches, so a task that measures no time must not keep one.
void tChassisTimestampSubExpert::commit(tStatus2& status)
{
    const bool measures = isEnabled(status) && _source == tSource::measured;
    // This also takes back what an earlier commit handed over, if the source has changed since or
    // timestamps were switched off.
    if (!measures) withdraw(status);
    if (!isEnabled(status)) return;
    const bool isExcluded = valueOfAttribute<uint32_t>(*_attributes, attributes::timeSyncExcluded, status) != 0;
    if (isExcluded && _timescale.getValue(status) == values::timescale::hostTime)
        report(status, statuses::notSupported);
    if (status.isError()) return;

    if (measures) return commitMeasurement(status);
    // _pair names a primitive that isn't this object's, so there is no record to hand over.
    if (_source == tSource::external) return;
    // The record may have been filled for a measurement before.
    auto& correlation = _correlation.settings;
    // No latch lies behind a start time, so the record names no driver and no timescales to
    // convert between. The time comes from _value, which must hold it by now, since chooseSource
    // only notes that there is one.
    correlation.driverID = nKVRTL100::noRuntimePrimitiveID;
    correlation.firstTimescale = correlation.secondTimescale = {};
    correlation.timescale = values::timescale::domainTime;
    correlation.timeSeconds = static_cast<uint64_t>(_value.currentValue.seconds);
    correlation.timeFraction = _value.currentValue.fraction;
    _correlation.commit(status);
}

void tChassisTimestampSubExpert::commitMeasurement(tStatus2& status)
{
    // As the expert wrote it, with "?" for the engine: reading it would ask a runtime that isn't there yet.
    const tTextAttribute* event = typedAttribute<tCaseInsensitiveWString>(*_attributes, _event.terminalID, status);
    if (!event) return;
    tCaseInsensitiveWString latch;
    _context->terminals->qualifyTerminalName(terminalNames::anyTimestamp, _context->chassis, latch, status);
    _route.compile(event->currentValue, latch, status);

    auto& correlation = _correlation.settings;
    // Each field that commit fills for a start time is written anew here, so that a task can
    // change from one source to the other.
    correlation.driverID = _latch.getSettingsID();
    correlation.firstTimescale =
        valueOfAttribute<tCaseInsensitiveWString>(*_attributes, attributes::domainTimescaleName, status);
    correlation.secondTimescale =
        valueOfAttribute<tCaseInsensitiveWString>(*_attributes, attributes::systemTimescaleName, status);
    correlation.timescale = static_cast<uint32_t>(_timescale.getValue(status));
    correlation.timeSeconds = correlation.timeFraction = 0;
    _latch.commit(status);
    _correlation.commit(status);
    _deferredRoute.commit(status);
}

// The latch goes last, since the deferred route and the correlation both refer to it by its ID. As
// commit also calls this when nothing was handed over before, each step must do no harm then.
void tChassisTimestampSubExpert::withdraw(tStatus2& status)
{
    _route.release(status);
    for (tSettingsRegistration* record :
         std::initializer_list<tSettingsRegistration*>{&_deferredRoute, &_correlation, &_latch})
        record->uncommit(status);
}

void tChassisTimestampSubExpert::addControlOperations(tStep step, tLatchOrder order, tControlList& list,
                                                      tStatus2& status)
{
    // The latch is listed before and after its route, and exactly one of the two entries applies.
    // With beforeRoute it comes first on the way up and last on the way down. With withinRoute it
    // is last on the way up and first on the way down. With afterRoute it is last both ways.
    const bool latchGoesFirst = order == (goesUp(step) ? tLatchOrder::beforeRoute : tLatchOrder::withinRoute);
    // The deferred route takes part in these two steps only. In the others the list gets the latch
    // alone.
    const bool isRouted = step == tStep::commit || step == tStep::uncommit;
    addOperations(list,
                  {{_latch, step, latchGoesFirst}, {_deferredRoute, step, isRouted}, {_latch, step, !latchGoesFirst}},
                  status);
}

nKVRTL100::tControlOperation tChassisTimestampSubExpert::getTimestampPair(tStatus2& status)
{
    if (!isEnabled(status)) report(status, statuses::timestampNotEnabled);
    // The pair is returned even when timestamps are off, so the caller must look at the status
    // before using it.
    return _pair;
}

bool tChassisTimestampSubExpert::checkReadable(tStatus2& status)
{
    if (!isEnabled(status)) report(status, statuses::timestampNotEnabled);
    // A time from another chassis has to be asked for through getTimestampPair, as this object has
    // no access to it.
    if (_source == tSource::external) report(status, statuses::internalFault);
    return !status.isError();
}

void tChassisTimestampSubExpert::retrieve(iAttribute&, tStatus2& status)
{
    tSSTimeAbsolute time;
    // With a time-out of 0 the runtime is asked once and told not to wait, so reading the
    // attribute doesn't hold up its reader.
    if (checkReadable(status)) readTimestamp(0, false, time, status);
    _value.setValueIfChanged(time, status);
}

void tChassisTimestampSubExpert::waitForValidTimestamp(double timeoutSeconds, bool needsSync, tSSTimeAbsolute& out,
                                                       tStatus2& status)
{
    if (!checkReadable(status)) return;
    // This is checked before the source matters, so even a start time known in advance is refused
    // while there is no runtime.
    if (_context->task->isRuntimeAvailable(status))
        readTimestamp(timeoutSeconds, needsSync, out, status);
    else
        report(status, statuses::notAvailableWhileStopped);
}

void tChassisTimestampSubExpert::readTimestamp(double timeoutSeconds, bool needsSync, tSSTimeAbsolute& out,
                                               tStatus2& status)
{
    // Neither case asks the runtime, so the time-out isn't checked either. A start time is taken
    // from _value as it stands, not by reading the attribute, whose retrieval is this object.
    if (_context->simulated || _source != tSource::measured)
    {
        out = _context->simulated ? tSSTimeAbsolute() : _value.currentValue;
        return;
    }
    // The range is written as a negation so that NaN, for which both comparisons are false, is
    // refused too.
    if (timeoutSeconds != noTimeout && !(timeoutSeconds >= 0 && timeoutSeconds <= longestTimeout))
        report(status, statuses::invalidTimeout).item(reportItem::timeout, timeoutSeconds);
    // Parts of a millisecond are dropped: 2.5 s become 2500, and 0.0004 s become 0, which asks
    // once without waiting.
    waitInRounds(timeoutSeconds == noTimeout ? UINT32_MAX : floorToInteger(timeoutSeconds * 1000), needsSync, out,
                 status);
    // The time is already in `out` here. If the wait itself left a code, that one is kept and
    // synchronisation isn't looked at.
    if (status.code() == 0 && !isInStep(status)) report(status, statuses::timestampNotSynchronized);
}

// A wait of 2500 ms becomes rounds of 1000, 1000 and 500, and a wait of 0 still asks once. If the
// last round brings no time either, its timestampNotYetValid goes to the caller.
void tChassisTimestampSubExpert::waitInRounds(uint32_t milliseconds, bool needsSync, tSSTimeAbsolute& out,
                                              tStatus2& status)
{
    while (!status.isError())
    {
        const uint32_t round = std::min(milliseconds, longestRound);
        milliseconds -= round;
        // Each round has a status of its own, since one that merely ran out must neither end the
        // loop nor mark the caller's status.
        tStatus2 answer;
        askForTime(round, out, answer);
        // A time that has arrived skips this check and is passed on. readTimestamp then looks at
        // the synchronisation.
        if (answer.code() == statuses::timestampNotYetValid && needsSync)
        {
            // Asking the sync service takes time too.
            const nKVKIWANO_1_0::tTimerTimeout stopwatch(0, status);
            if (!isInStep(status)) report(status, statuses::syncLostWhileWaiting);
            const uint64_t elapsed = stopwatch.getElapsed(timerUnit::milliseconds, status);
            if (elapsed < milliseconds) milliseconds -= static_cast<uint32_t>(elapsed);
        }
        if (answer.code() == statuses::timestampNotYetValid && milliseconds > 0) continue;
        status.merge(answer);
        return;
    }
}

void tChassisTimestampSubExpert::askForTime(uint32_t waitMilliseconds, tSSTimeAbsolute& out, tStatus2& status)
{
    nKVRTL100::tFixedSizeControlParameterBlock question(sizeof(uint32_t), status), answer(2 * sizeof(uint64_t), status);
    question.writeU32(waitMilliseconds, status);
    _context->task->queryControlOperation(_pair, &question, &answer, status);
    // Members in a braced list are evaluated in order, so the fraction is read first and the
    // seconds second, as they lie in the 16 bytes of the answer.
    const tSSTimeAbsolute time{.fraction = answer.readU64(status), .seconds = answer.readI64(status)};
    // A failed request leaves `out` untouched.
    if (!status.isError()) out = time;
}

bool tChassisTimestampSubExpert::isInStep(tStatus2& status)
{
    // The coordinator is asked only if the domain has started, as && stops at the first false
    // operand.
    return valueOfAttribute<uint32_t>(*_attributes, attributes::syncDomainStarted, status) != 0 &&
           tSyncDomainCoordinator::isCoherent(
               valueOfAttribute<tCaseInsensitiveWString>(*_attributes, attributes::syncDomainName, status), status);
}

}
