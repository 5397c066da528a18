/*
 * Turns the time a user has set into a tick count of the chassis clock, and routes the resulting
 * trigger. After initialize, attach names the trigger as the source of the deferred routes,
 * configureRoute computes the ticks and commits route and trigger, and detach takes both back.
 * Times of the chassis's own timescale are converted directly, those of the host first go through
 * a correlation of the two timescales. All steps share the trigger record, whose tick ratio both
 * conversions use.
 */
#include "kvmiox/talsa/tChassisTimeTriggerSubExpert.h"

#include "kvkiwano/timeValues.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/terminalNames.h"
#include "kvnws/tSyncDomainCoordinator.h"
#include "numbers/values.h"
#include "os/iClock.h"

namespace nKVMEX100
{
namespace
{

using tU128 = unsigned __int128;
using tTriggerRecord = nKVMRX100::tChassisPeltoTimeTriggerSettings::tTriggerRecord;

// The first tick that isn't before the time. A tick lasts tickNumerator / tickDenominator nanoseconds.
uint64_t timeToTicks(tTimescaleTime time, const tTriggerRecord& clock, tStatus2& status)
{
    // The chassis counts nanoseconds in 63 bits.
    if (time.seconds < 0 || time.seconds >= INT64_MAX / std::nano::den) report(status, statuses::numberTooLarge);
    if (status.isError()) return 0;
    // The check above lets through at most 9223372035 seconds. Even with 999999999 nanoseconds
    // added, the sum stays below INT64_MAX, so the signed arithmetic can't overflow.
    const tU128 nanoseconds = static_cast<uint64_t>(time.seconds * std::nano::den + time.nanoseconds);
    // Adding the numerator less one rounds up, so the trigger never fires early. With a ratio of
    // 10 / 3, 5 ns give (15 + 9) / 10 = 2 ticks. The product can outgrow 64 bits, hence the wide
    // type.
    return static_cast<uint64_t>((nanoseconds * clock.tickDenominator + clock.tickNumerator - 1) / clock.tickNumerator);
}

tSSTimeAbsolute ticksToTime(uint64_t ticks, const tTriggerRecord& clock, tStatus2& status)
{
    // Rounds down to whole nanoseconds: 2 ticks at a ratio of 10 / 3 are 20 / 3, thus 6 ns.
    const auto nanoseconds = static_cast<int64_t>(tU128{ticks} * clock.tickNumerator / clock.tickDenominator);
    return nKVMRX100::makeTimeFromEpochValue(nanoseconds, epoch::year1970, timeUnit::nanoseconds, status);
}

}

void tChassisTimeTriggerSubExpert::initialize(const tExpertContext& context, tMIOAttributeMap& attributes,
                                              tRoute& route, nKVMRX100::tDeferredRoutingSettings& deferredRoutes,
                                              tStatus2& status)
{
    if (status.isError()) return;
    _context = &context;
    _attributes = &attributes;
    _route = &route;
    _deferredRoutes = &deferredRoutes;
    attributes.addAttributes(listOf(&_timescale, &_time), status);

    // Needs a chassis whose capabilities include time synchronisation, as the pointer is
    // dereferenced unchecked.
    const nKVMRX100::tTimeSyncCaps& caps = *context.chassisCaps().timeSync;
    _trigger.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), caps.timeTriggerSupervisor, status);
    tTriggerRecord& record = _trigger.settings.trigger;
    record.resource.assign(context.chassis, nKVMRX100::resourceNames::timeTrigger, tGeneralIdentifier::anyIndex,
                           status);
    record.device = context.chassis;
    // The ratio is nanoseconds per tick. Neither part may be zero, for timeToTicks divides by the
    // numerator and ticksToTime by the denominator.
    record.tickNumerator = caps.tickRatio[0];
    record.tickDenominator = caps.tickRatio[1];
}

void tChassisTimeTriggerSubExpert::attach(tStatus2& status)
{
    if (status.isError()) return;
    _deferredRoutes->sourceDriverID = _trigger.getSettingsID();
    _deferredRoutes->sourceNameKind = deferredRouteSource::timeTrigger;
}

void tChassisTimeTriggerSubExpert::configureRoute(tStatus2& status)
{
    if (status.isError()) return;
    auto* coordinator = castTo<tU32Attribute>(_attributes->getAttributePtr(_coordinatorID, status));
    auto& record = _trigger.settings;
    // If the lookup yields no attribute, the task counts as having no coordinator.
    record.trigger.coordinatorID = coordinator ? coordinator->getValue(status) : nKVRTL100::noRuntimePrimitiveID;
    // With simulation or a coordinator, the user's time is neither read nor checked, so a time in
    // the past raises no error here.
    if (_context->simulated || record.trigger.coordinatorID != nKVRTL100::noRuntimePrimitiveID)
        // A coordinator, if there is one, picks the time anew at each start.
        record.triggerTicks = 0;
    else if (_timescale.getValue(status) == values::timescale::domainTime)
        record.triggerTicks = ticksOfDomainTime(status);
    else
        record.triggerTicks = ticksOfHostTime(status);

    tCaseInsensitiveWString terminal;
    _context->terminals->qualifyTerminalName(terminalNames::anyTimeTrigger, _context->chassis, terminal, status);
    // The route has to know its source before it is compiled. The trigger is committed last, when
    // its ticks and coordinator are already in the settings.
    _route->setSource(terminal, status);
    _route->compile(status);
    _trigger.commit(status);
}

void tChassisTimeTriggerSubExpert::detach(tStatus2& status)
{
    if (!_trigger.isAdded()) return;
    // Undoes configureRoute backwards: the route lets go of the trigger's terminal before the
    // trigger itself is withdrawn.
    _route->release(status);
    _trigger.uncommit(status);
}

uint64_t tChassisTimeTriggerSubExpert::ticksOfDomainTime(tStatus2& status)
{
    const tSSTimeAbsolute time = _time.getValue(status);
    // The time is compared with the start of 1970, from which the ticks are counted, and not with
    // the present. Exactly that start is refused too.
    if (!isLater(time, {0, epochOffset::from1904To1970})) report(status, statuses::triggerTimePast);
    const tTriggerRecord& clock = _trigger.settings.trigger;
    const uint64_t ticks = timeToTicks(splitTime(time, epoch::year1970, rounding::down, status), clock, status);
    // The user is told the time at which the trigger really fires.
    _time.setValueIfChanged(ticksToTime(ticks, clock, status), status);
    return ticks;
}

uint64_t tChassisTimeTriggerSubExpert::ticksOfHostTime(tStatus2& status)
{
    const tSSTimeAbsolute time = _time.getValue(status);
    if (valueOfAttribute<uint32_t>(*_attributes, attributes::timeSyncExcluded, status) != 0)
        report(status, statuses::notSupported);
    // A time equal to the present is already too late.
    if (!isLater(time, clockInUse().absoluteTime())) report(status, statuses::triggerTimePast);
    const tTimescaleTime ofHost = splitTime(time, epoch::year1601, rounding::down, status);
    const auto host = valueOfAttribute<tCaseInsensitiveWString>(*_attributes, attributes::systemTimescaleName, status);
    const auto domain =
        valueOfAttribute<tCaseInsensitiveWString>(*_attributes, attributes::domainTimescaleName, status);
    // Correlating makes sense only if the time and both timescale names were read without error.
    if (status.isError()) return 0;

    // A status of its own lets the code of this one call be examined. A missing correlation is
    // reported as a failed conversion before the original status is merged in.
    tStatus2 correlation;
    tTimescaleTime ofDomain;
    tSyncDomainCoordinator::correlate(ofHost, ofDomain, host, domain, correlation);
    if (correlation.code() == statuses::noTimeCorrelation) report(status, statuses::timeConversionFailed);
    status.merge(correlation);
    // The user's time isn't adjusted to the tick here, unlike in ticksOfDomainTime: the ticks
    // belong to the domain's timescale, the attribute to the host's. After a failed correlation
    // the result is 0.
    return timeToTicks(ofDomain, _trigger.settings.trigger, status);
}

void tChassisTimeTriggerSubExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    addInTurn(step, list, status, _trigger, *_route);
}

}
