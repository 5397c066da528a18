#include "kvmiox/talsa/sync/tCommonStart.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/timeValues.h"
#include "kvmiox/talsa/chassisTiming.h"
#include "numbers/values.h"

using nKVMRX100::makeTimeFromUnitCount;
using nKVRTL100::tEnvironmentID;
namespace timescale = values::timescale;

namespace nKVMEX100
{
namespace
{

// How long after the commit of the task, or after the command to start it late or again, the coordinators have the
// chassis start. That is time enough to command all of them, even if a second passes between commit and start.
constexpr uint64_t secondsUntilStart = 3;

int64_t wholeNanoseconds(double nanoseconds, tStatus2& status)
{
    // Callers add two of these numbers, and the sum has to fit the type.
    if (!(nanoseconds >= 0 && nanoseconds < 0x1p61)) report(status, statuses::internalFault);
    return status.isError() ? 0 : static_cast<int64_t>(std::round(nanoseconds));
}

double checkedRate(double rate, tStatus2& status)
{
    if (!(rate > 0) || std::isinf(rate)) report(status, statuses::internalFault);
    return status.isError() ? 1 : rate;
}

tSSTimeAbsolute later(const tSSTimeAbsolute& time, int64_t nanoseconds, tStatus2& status)
{
    return addTime(time, makeTimeFromUnitCount(nanoseconds), status);
}

}

void tCommonStart::initialize(tStatus2& status)
{
    if (status.isError()) return;
    nKVEXL200::iTaskFacade& task = _strategy.task().getTask();
    constexpr const char* twin = "nKVMRX100::tKernelModeTimeTriggerCoordinatorSupervisor";
    _startTicks.initialize(task, tEnvironmentID::kernelMode(), twin, status);
    _startCoordinator.initialize(task, tEnvironmentID::userMode(),
                                 "nKVMRX100::tUserModeTimeTriggerCoordinatorSupervisor", status);
    if (!_hasSyncPulse) return;
    _syncPulseTicks.initialize(task, tEnvironmentID::kernelMode(), twin, status);
    _syncPulseCoordinator.initialize(task, tEnvironmentID::userMode(),
                                     "nKVMRX100::tUserModeTimeSyncPulseCoordinatorSupervisor", status);
}

// Finds out whether the user has given the master this trigger at a time of its own. If so, the timescale of that time
// counts for all triggers, and is written to `scale`. The time of a first sample leaves no room for such a trigger.
bool tCommonStart::takeUsersTime(uint32_t typeID, uint32_t timescaleID, uint32_t timeID, int32_t& scale,
                                 tStatus2& status)
{
    const tSyncDevice& device = _strategy.master();
    if (!isSetByUser(device, typeID, status) ||
        desiredValueOfAttribute<int32_t>(master(), typeID, status) != values::triggerType::time)
        return false;
    const auto chosen = valueOfAttribute<int32_t>(master(), timescaleID, status);
    if (_hasStartTime && chosen != scale) report(status, statuses::timescalesDiffer);
    if (!_hasAbsoluteStart)
    {
        scale = chosen;
        return true;
    }

    const auto conflictWith = [&](uint32_t id) {
        return report(status, statuses::conflictingSettings)
            .attribute(reportItem::firstAttributeID, attributes::absoluteStartTime)
            .attribute(reportItem::conflictingAttributeID, id);
    };
    if (isSetByUser(device, timescaleID, status) && chosen != timescale::domainTime)
        conflictWith(timescaleID).valueOf(reportItem::firstAttributeValue, timescaleID, chosen);
    if (isSetByUser(device, timeID, status)) conflictWith(timeID);
    return false;
}

void tCommonStart::configureTriggers(tSyncDevices group, tStatus2& status)
{
    int32_t scale = timescale::domainTime;
    _hasStartTime = false;
    _hasAbsoluteStart = isSetByUser(_strategy.master(), attributes::absoluteStartTime, status);
    _hasStartTime = takeUsersTime(attributes::startTriggerType, attributes::startTriggerTimescale,
                                  attributes::startTriggerTime, scale, status);
    _hasSyncPulseTime = _hasSyncPulse && takeUsersTime(attributes::syncPulseType, attributes::syncPulseTimescale,
                                                       attributes::syncPulseTime, scale, status);
    for (const tSyncDevice& device : group)
    {
        // What the user has given the master stays as it is, the other chassis follow it.
        const bool isMaster = &device == group.data();
        if (_hasSyncPulse && !(isMaster && _hasSyncPulseTime))
        {
            _strategy.setIfPresent<int32_t>(device, attributes::syncPulseType, values::syncPulseType::time, status);
            _strategy.setIfPresent<int32_t>(device, attributes::syncPulseTimescale, scale, status);
        }
        if (isMaster && _hasStartTime) continue;
        _strategy.setForDriver<int32_t>(device, attributes::startTriggerType, values::triggerType::time, status);
        _strategy.setForDriver<int32_t>(device, attributes::startTriggerTimescale, scale, status);
    }
}

// Answers the time in the domain's timescale. The master also gets the user's time as the timestamp of its first
// sample, in the timescale in which that is asked for.
tSSTimeAbsolute tCommonStart::timeOfFirstSample(tStatus2& status)
{
    const auto offset = valueOfAttribute<double>(master(), attributes::absoluteStartTimeOffset, status);
    const auto given = valueOfAttribute<tSSTimeAbsolute>(master(), attributes::absoluteStartTime, status);
    const bool isOfHost =
        valueOfAttribute<int32_t>(master(), attributes::absoluteStartTimescale, status) == timescale::hostTime;
    const bool tellsOfHost =
        valueOfAttribute<int32_t>(master(), attributes::sampleClockTimestampTimescale, status) == timescale::hostTime;
    if (status.isError()) return {};

    const tSSTimeAbsolute converted =
        isOfHost || tellsOfHost ? _domain.convert(given, isOfHost ? timescale::hostTime : timescale::domainTime, status)
                                : given;
    _strategy.setForDriver<tSSTimeAbsolute>(_strategy.master(), attributes::sampleClockTimestamp,
                                            isOfHost == tellsOfHost ? given : converted, status);
    return later(isOfHost ? converted : given, clampedCast<int64_t>(std::floor(offset * 1e9 + 0.5)), status);
}

int64_t tCommonStart::startDelayOfMaster(tStatus2& status) const
{
    const auto sampleRate = valueOfAttribute<double>(master(), attributes::sampleClockRate, status);
    const auto timebaseRate = valueOfAttribute<double>(master(), attributes::sampleClockTimebaseRate, status);
    return wholeNanoseconds(startDelayNanoseconds(master(), sampleRate, timebaseRate, status), status);
}

// The converters need their delay from the sync pulse to their first sample, and the start falls in the middle between
// two samples:
//
//    sync pulse ── module delay ──► sample ── half a period ──► start ── half a period ──► first sample of the task
//
// So one time of the user gives the others. When the user has given both the pulse and the start, they only need to be
// far enough apart.
auto tCommonStart::timesAroundSyncPulse(int64_t moduleDelay, int64_t halfPeriod, tStatus2& status) -> tTimes
{
    const int64_t lead = moduleDelay + halfPeriod;
    tTimes times;
    if (_hasAbsoluteStart)
        times.start = later(timeOfFirstSample(status), -halfPeriod, status);
    else if (_hasStartTime)
        times.start = desiredValueOfAttribute<tSSTimeAbsolute>(master(), attributes::startTriggerTime, status);
    if (!_hasSyncPulseTime) return {times.start, later(times.start, -lead, status)};

    times.syncPulse = desiredValueOfAttribute<tSSTimeAbsolute>(master(), attributes::syncPulseTime, status);
    if (!_hasStartTime) return {later(times.syncPulse, lead, status), times.syncPulse};
    if (!isLater(times.start, times.syncPulse) || isLater(later(times.syncPulse, moduleDelay, status), times.start))
        report(status, statuses::startTimeTooCloseToSyncPulse);
    return times;
}

void tCommonStart::compile(tSyncDevices group, double moduleDelay, tStatus2& status)
{
    int64_t delay = 0, halfPeriod = 0;
    if (_hasSyncPulse)
    {
        const double rate =
            checkedRate(valueOfAttribute<double>(master(), attributes::sampleClockRate, status), status);
        delay = wholeNanoseconds(moduleDelay * 1e9, status);
        halfPeriod = wholeNanoseconds(0.5e9 / rate, status);
    }
    // The coordinators know the times only when the task runs.
    if (usesCoordinators()) return commitCoordinators(delay + halfPeriod, status);
    for (tSettingsRegistration* record : std::initializer_list<tSettingsRegistration*>{
             &_startCoordinator, &_syncPulseCoordinator, &_startTicks, &_syncPulseTicks})
        record->uncommit(status);

    tTimes times;
    if (_hasSyncPulse)
        times = timesAroundSyncPulse(delay, halfPeriod, status);
    else if (_hasAbsoluteStart)
    {
        const tSSTimeAbsolute firstSample = timeOfFirstSample(status);
        times.start = later(firstSample, -startDelayOfMaster(status), status);
    }
    else
        times.start = desiredValueOfAttribute<tSSTimeAbsolute>(master(), attributes::startTriggerTime, status);

    for (const tSyncDevice& device : group)
    {
        const bool isMaster = &device == group.data();
        if (_hasSyncPulse && !(isMaster && _hasSyncPulseTime))
            _strategy.setIfPresent<tSSTimeAbsolute>(device, attributes::syncPulseTime, times.syncPulse, status);
        if (!(isMaster && _hasStartTime))
            _strategy.setIfPresent<tSSTimeAbsolute>(device, attributes::startTriggerTime, times.start, status);
    }
}

// The coordinators aim at the start, and put the sync pulse before it by the lead. Adding the lead to the start leaves
// the pulse the full secondsUntilStart.
void tCommonStart::commitCoordinators(int64_t syncPulseLead, tStatus2& status)
{
    if (status.isError()) return;
    auto& pulse = _syncPulseCoordinator.settings;
    pulse.driverID = _syncPulseTicks.getSettingsID();
    pulse.triggerCoordinatorID = _startCoordinator.getSettingsID();
    pulse.seconds = static_cast<uint64_t>(syncPulseLead / std::nano::den);
    pulse.nanoseconds = static_cast<uint32_t>(syncPulseLead % std::nano::den);

    auto& start = _startCoordinator.settings;
    start.driverID = _startTicks.getSettingsID();
    start.timescale = pulse.timescale = _domain.timescale();
    start.seconds = pulse.seconds + secondsUntilStart;
    start.nanoseconds = pulse.nanoseconds;
    start.tickNumerators.clear();
    start.tickDenominators.clear();
    // Chassis count their time in ticks of different lengths, and the coordinator works out the times for each.
    for (const tSyncDevice& device : _strategy.devices())
        if (const auto* product = productOf(device, status); product && product->chassisCaps->timeSync)
        {
            start.tickNumerators.append(product->chassisCaps->timeSync->tickRatio[0]);
            start.tickDenominators.append(product->chassisCaps->timeSync->tickRatio[1]);
        }

    _startCoordinator.commit(status);
    if (_hasSyncPulse) _syncPulseCoordinator.commit(status);
    _startTicks.commit(status);
    if (_hasSyncPulse) _syncPulseTicks.commit(status);
    // The time triggers of the chassis then go by the coordinators, and not by a time of their own.
    for (const tSyncDevice& device : _strategy.devices())
    {
        _strategy.setIfPresent<uint32_t>(device, attributes::triggerCoordinatorSettingsID, _startTicks.getSettingsID(),
                                         status);
        if (_hasSyncPulse)
            _strategy.setIfPresent<uint32_t>(device, attributes::syncPulseCoordinatorSettingsID,
                                             _syncPulseTicks.getSettingsID(), status);
    }
}

void tCommonStart::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    addOperations(list, {{_startCoordinator, step}, {_syncPulseCoordinator, step}}, status);
}

}
