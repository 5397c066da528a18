#include "kvmiox/tmx5/ctr/tTMX5CounterTimingExpert.h"

#include "kvkiwano/timeValues.h"
#include "kvmiox/settingReports.h"

#include <cmath>

namespace nKVMEX100
{
namespace
{

using namespace attributes;

constexpr char sourceFile[] = "source\\kvmiox\\tmx5\\ctr\\tTMX5CounterTimingExpert";

const tRegistration<tTMX5CounterTimingExpert> registration{"nKVMEX100::tTMX5CounterTimingExpert"};

// The attributes of this class. The last four belong to its base, and are here because the timestamps read them from
// the map.
using tHash =
    tAttributeHashOf<sampleClockTimestampEnable, sampleClockTimestampTimescale, sampleClockTimestamp,
                     armStartTriggerTimescale, armStartTriggerTime, armStartTriggerTimestampEnable,
                     armStartTriggerTimestampTimescale, armStartTriggerTimestamp, startTriggerTimestampEnable,
                     startTriggerTimestampTimescale, startTriggerTimestamp, startTriggerTimescale, startTriggerTime,
                     timeSyncExcluded, syncDomainStarted, syncDomainName, domainTimescaleName, systemTimescaleName,
                     sampleTimingType, sampleClockTerminal, startTriggerTerminal, armStartTriggerTerminal>;

constexpr tTimestampEvent firstSampleClock = [] {
    tTimestampEvent event = timestampEvents::sampleClock;
    event.recordFlag = 0;
    return event;
}();

// The fraction counts in units of 2^-64 seconds.
double secondsOf(const tSSTimeAbsolute& time)
{
    return static_cast<double>(time.seconds) + std::ldexp(static_cast<double>(time.fraction), -64);
}

}

void tTMX5CounterTimingExpert::initialize(const nKVTMX5X100::tCounterChip& chip,
                                          const nKVTMX5X100::tCounterChannels& channels, tStatus2& status)
{
    if (!_context) report(status, statuses::internalFault);
    if (status.isError()) return;
    _attributes.initialize(chip.task, tHash{}, status);
    _timeSync.initialize(*_context, _attributes,
                         {&firstSampleClock, &timestampEvents::startTrigger, &timestampEvents::armStartTrigger}, {},
                         status);
    _start.initialize(*_context, _attributes, {}, status);
    _armStart.initialize(*_context, _attributes, {}, status);

    tCounterTimingExpert::initialize(chip, channels, status);
    for (const uint32_t id : {sampleTimingType, sampleClockTerminal, startTriggerTerminal, armStartTriggerTerminal})
        if (iAttribute* attribute = _table.getAttributePtr(id, status)) _attributes.addAttribute(*attribute, status);
}

iAttribute* tTMX5CounterTimingExpert::queryTimingAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* own = _attributes.getAttributePtr(id, status);
    return own ? own : tCounterTimingExpert::queryTimingAttributePtr(id, status);
}

void tTMX5CounterTimingExpert::analyzeTiming(tStatus2& status)
{
    _timeSync.joinSyncDomain(status);
    if (!_findFirstChannel()) report(status, statuses::internalFault, sourceFile, 420);
    if (status.isError()) return;

    aimTimeTriggers(status);
    refuseTimestampsWithoutEvents(status);
    _timeSync.verifyTimestamps(status);
    const bool startIsTimed = triggerType(startTriggerType) == values::triggerType::time;
    const bool armIsTimed = triggerType(armStartTriggerType) == values::triggerType::time;
    if (startIsTimed && armIsTimed) checkArmComesFirst(status);
    startIsTimed ? _start.attach(status) : _start.detach(status);
    armIsTimed ? _armStart.attach(status) : _armStart.detach(status);

    if (valueOfAttribute<uint32_t>(_attributes, sampleClockTimestampEnable, status) != 0)
        report(status, statuses::sampleClockTimestampsEnabled, sourceFile, 634);
}

// A counter's terminals have no "?" in their names. So the records name its primitive, but nobody ever asks that.
void tTMX5CounterTimingExpert::aimTimeTriggers(tStatus2& status)
{
    const uint32_t counterID = _findFirstChannel()->getPrimitiveID();
    _start.record.settings.destinationDriverID = _armStart.record.settings.destinationDriverID = counterID;
    _timeSync.setEngine({counterID});

    tVector<tCaseInsensitiveWString> starts, arms;
    for (const auto& channel : *_channels)
    {
        // Only outputs have a start trigger.
        if (triggerType(startTriggerType) == values::triggerType::time && !channel->isInput())
            starts.append(channel->getStartTriggerDestinationTerminal(status));
        if (triggerType(armStartTriggerType) == values::triggerType::time)
            arms.append(channel->getStartArmTriggerDestinationTerminal(status));
    }
    _start.route.setDestinations(starts, status);
    _armStart.route.setDestinations(arms, status);
}

void tTMX5CounterTimingExpert::refuseTimestampsWithoutEvents(tStatus2& status)
{
    const auto refuse = [&](uint32_t enableID, uint32_t settingID, uint32_t line) {
        if (desiredValueOfAttribute<uint32_t>(_attributes, enableID, status) != 0)
            withConflict(withPremise(report(status, statuses::conflictingSettings, sourceFile, line), enableID, 1),
                         settingID, _table.at<int32_t>(settingID).currentValue);
    };
    if (_table.at<int32_t>(sampleTimingType).currentValue != values::sampleTimingType::sampleClock)
        refuse(sampleClockTimestampEnable, sampleTimingType, 521);
    if (triggerType(armStartTriggerType) == values::triggerType::none)
        refuse(armStartTriggerTimestampEnable, armStartTriggerType, 548);
    if (triggerType(startTriggerType) == values::triggerType::none)
        refuse(startTriggerTimestampEnable, startTriggerType, 548);
}

// A counter that isn't armed yet would miss its start.
void tTMX5CounterTimingExpert::checkArmComesFirst(tStatus2& status)
{
    const auto timescale = valueOfAttribute<int32_t>(_attributes, startTriggerTimescale, status);
    if (timescale != valueOfAttribute<int32_t>(_attributes, armStartTriggerTimescale, status))
        report(status, statuses::timescalesDiffer, sourceFile, 588);
    const auto arm = desiredValueOfAttribute<tSSTimeAbsolute>(_attributes, armStartTriggerTime, status);
    const auto start = desiredValueOfAttribute<tSSTimeAbsolute>(_attributes, startTriggerTime, status);
    if (!isLater(arm, start)) return;
    withPremise(withPremise(report(status, statuses::armStartAfterStart, sourceFile, 612)
                                .attribute(reportItem::firstAttributeID, armStartTriggerTime)
                                .attribute(reportItem::rangeHigh, startTriggerTime),
                            startTriggerTime, secondsOf(start)),
                armStartTriggerTime, secondsOf(arm));
}

void tTMX5CounterTimingExpert::compile(tStatus2& status)
{
    tCounterTimingExpert::compile(status);
    _start.compile(status);
    _armStart.compile(status);
    _timeSync.commitTimestamps(status);
}

void tTMX5CounterTimingExpert::addCommitControlOperations(tControlList& list, tStatus2& status)
{
    for (tRoutedTimeTrigger* trigger : {&_start, &_armStart})
    {
        addOperation(list, trigger->record, tStep::commit, status);
        trigger->addControlOperations(tStep::commit, list, status);
    }
    _timeSync.addControlOperations(tStep::commit, list, status, tLatchOrder::withinRoute);
    tCounterTimingExpert::addCommitControlOperations(list, status);
}

// A timestamp tells the first event since it was made ready. So it has to be ready before the counter starts.
void tTMX5CounterTimingExpert::addStartControlOperations(tControlList& list, tStatus2& status)
{
    for (tRoutedTimeTrigger* trigger : {&_start, &_armStart})
        trigger->addControlOperations(tStep::prepareStart, list, status);
    _timeSync.addControlOperations(tStep::prepareStart, list, status);
    tCounterTimingExpert::addStartControlOperations(list, status);
}

void tTMX5CounterTimingExpert::addStartOfTimeTriggers(tControlList& list, tStatus2& status)
{
    for (tRoutedTimeTrigger* trigger : {&_start, &_armStart}) trigger->addControlOperations(tStep::start, list, status);
}

void tTMX5CounterTimingExpert::addStopControlOperations(tControlList& list, tStatus2& status)
{
    tCounterTimingExpert::addStopControlOperations(list, status);
    _timeSync.addControlOperations(tStep::finishStop, list, status);
    for (tRoutedTimeTrigger* trigger : {&_armStart, &_start})
        trigger->addControlOperations(tStep::finishStop, list, status);
}

void tTMX5CounterTimingExpert::addUncommitControlOperations(tControlList& list, tStatus2& status)
{
    tCounterTimingExpert::addUncommitControlOperations(list, status);
    _timeSync.addControlOperations(tStep::uncommit, list, status, tLatchOrder::withinRoute);
    for (tRoutedTimeTrigger* trigger : {&_armStart, &_start})
    {
        trigger->addControlOperations(tStep::uncommit, list, status);
        addOperation(list, trigger->record, tStep::uncommit, status);
    }
}

void tTMX5CounterTimingExpert::waitForValidTimestamp(uint32_t kind, double timeoutSeconds, tSSTimeAbsolute& out,
                                                     tStatus2& status)
{
    _timeSync.waitForValidTimestamp(kind, timeoutSeconds, out, {sourceFile, 1006}, status);
}

}
