#include "kvmiox/talsa/sync/tSignalSharing.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/settingReports.h"
#include "numbers/values.h"

using nKVTMX5X100::tTriggerIDs;
namespace channelType = values::channelType;

namespace nKVMEX100
{
namespace
{

using tText = tCaseInsensitiveWString;

// How long the master waits from its start to its first sample, in ticks of its timebase. Meanwhile the others hear of
// the start, so that they are ready for the first tick of its sample clock.
constexpr double masterStartDelayTicks = 22;

bool isOutput(int32_t type)
{
    return type == channelType::analogOutput || type == channelType::digitalOutput;
}

}

// Any free engine can serve an analog input, and on a controller any kind of task. Every other task has its fixed
// engine.
bool tSignalSharing::chooseEngine(int32_t type, tStatus2& status)
{
    const tSyncDevice& master = _strategy.master();
    const nKVMRX100::tProductDescriptor* product = productOf(master, status);
    if (!product) return false;
    const uint32_t scheme = product->chassisCaps->engineScheme;
    const bool isFixed = type != channelType::analogInput && scheme != chassisKind::controller;
    const auto* index = typedAttribute<uint32_t>(
        *master.timing, isFixed ? attributes::timingEngineInUse : attributes::requestedTimingEngine, status);
    if (!index) return false;
    const bool isChosen = isFixed || index->isSetByUser();
    _engine = (isOutput(type) ? outputEngineTerminal : inputEngineTerminal)(
        tEngineSignal::engine, scheme, isChosen ? index->userDesiredValue : anyEngine, status);
    return isChosen;
}

// Where a terminal of the master has a "?", the others have to ask a primitive of the master at run time what it stands
// for. This tells them which.
void tSignalSharing::passOn(tSyncDevices group, uint32_t ofMaster, uint32_t ofOthers, tStatus2& status)
{
    const auto settingsID = valueOfAttribute<uint32_t>(*group.front().timing, ofMaster, status);
    for (const tSyncDevice& device : group.subspan(1))
        _strategy.setIfPresent<uint32_t>(device, ofOthers, settingsID, status);
}

void tSignalSharing::assignRoles(tSyncDevices group, tStatus2& status)
{
    for (const tSyncDevice& device : group)
        _strategy.setIfPresent<int32_t>(device, attributes::syncRole,
                                        &device == group.data() ? values::syncRole::master : values::syncRole::slave,
                                        status);
}

void tSignalSharing::shareSampleClock(tSyncDevices group, int32_t type, tStatus2& status)
{
    const bool isEngineChosen = chooseEngine(type, status);
    const bool isAnalogInput = type == channelType::analogInput;
    if (!isAnalogInput || !isEngineChosen)
        passOn(group, attributes::timingControllerSettingsID, attributes::sourceTimingControllerSettingsID, status);
    if (isAnalogInput) assignRoles(group, status);

    collectOtherRates(group, status);
    addSampleClock(group, status);
    // A clock from a terminal can't be held back.
    if (hasChosenSource(group.front(), attributes::sampleClockSource, status)) return;
    _strategy.setForUser<int32_t>(group.front(), attributes::startDelayUnits, values::digitalWidthUnits::timebaseTicks,
                                  status);
    _strategy.setForUser<double>(group.front(), attributes::startDelay, masterStartDelayTicks, status);
}

// The others sample at the master's rate, so they can't have one of their own. Chassis with a clock of their own can.
void tSignalSharing::collectOtherRates(tSyncDevices group, tStatus2& status)
{
    constexpr uint32_t rateID = attributes::sampleClockRate, sourceID = attributes::sampleClockSource;
    const tSyncDevice& master = group.front();
    _otherRates.clear();
    // Nobody knows the rate of a clock from a terminal, unless the user tells it.
    if (hasChosenSource(master, sourceID, status) && !isSetByUser(master, rateID, status)) return;
    const auto ofMaster = desiredValueOfAttribute<double>(*master.timing, rateID, status);
    for (const tSyncDevice& device : group.subspan(1))
    {
        const bool hasOwnClock =
            hasChosenSource(device, sourceID, status) && !_strategy.task().isSetOnTask(sourceID, device);
        if (hasOwnClock || !isSetByUser(device, rateID, status)) continue;
        const auto rate = desiredValueOfAttribute<double>(*device.timing, rateID, status);
        if (rate != ofMaster) _otherRates.append(rate);
    }
    checkAllocation(_otherRates, status);
}

// A user may ask the others for the rate that the master tells, or for any other that it would coerce to that one.
void tSignalSharing::errorIfRatesDiffer(tStatus2& status) const
{
    if (_otherRates.empty()) return;
    const tSyncDevice& master = _strategy.master();
    const tTolerantDouble ofMaster{valueOfAttribute<double>(*master.timing, attributes::sampleClockRate, status)};
    const auto timebase = valueOfAttribute<double>(*master.timing, attributes::sampleClockTimebaseRate, status);
    // A clock from a terminal isn't divided.
    const bool isDivided = !hasChosenSource(master, attributes::sampleClockSource, status);
    for (const double rate : _otherRates)
        if (ofMaster != (isDivided ? timebase / floorToUInt32(timebase / rate) : rate))
            report(status, statuses::taskChannelsDiffer)
                .attribute(reportItem::firstAttributeID, attributes::sampleClockRate);
}

void tSignalSharing::addSampleClock(tSyncDevices group, tStatus2& status)
{
    const tText clock = _strategy.terminalOfMaster({_engine, u"/SampleClock"}, status);
    for (const tSyncDevice& device : group.subspan(1))
        if (!hasChosenSource(device, attributes::sampleClockSource, status))
        {
            _strategy.setForUser<tText>(device, attributes::sampleClockSource, clock, status);
            _strategy.switchOffFilter(device, attributes::sampleClockFilterEnable, status);
            _strategy.setIfPresent<int32_t>(device, attributes::sampleClockActiveEdge, values::edge::rising, status);
        }
}

void tSignalSharing::shareTimebaseAndSyncPulse(tSyncDevices group, int32_t type, tStatus2& status)
{
    shareTimebase(group, status);
    chooseEngine(type, status);
    passOn(group, attributes::timingControllerSettingsID, attributes::sourceTimingControllerSettingsID, status);
    passOn(group, attributes::syncPulseGeneratorSettingsID, attributes::sourceSyncPulseGeneratorSettingsID, status);
    assignRoles(group, status);
    shareSyncPulse(group, status);
}

// The one that the user has chosen on the task, if any chassis can have it from the master.
const nKVMRX100::tReferenceClock* tSignalSharing::chosenTimebase(const tSyncDevice& master, tStatus2& status) const
{
    constexpr uint32_t sourceID = attributes::sampleClockTimebaseSource, rateID = attributes::sampleClockTimebaseRate;
    const auto wish = _strategy.timebaseWish(status);
    const auto isForAll = [&](uint32_t id) { return _strategy.task().isSetOnTask(id, master); };
    const nKVMRX100::tReferenceClock* chosen = nullptr;
    if (wish.source && wish.isOnMaster && isForAll(sourceID)) chosen = clockNamed(masterTimebases, *wish.source);
    if (!wish.source && wish.rate && isForAll(rateID)) chosen = clockOfRate(masterTimebases, *wish.rate);
    if (!chosen) return nullptr;
    _strategy.errorIfRateIsOfAnother(*chosen, wish, status);

    // Only chassis that keep time have this one, and sync modules don't.
    if (chosen->rate != clockRate::timebase10MHz || keepsTime(master, status)) return chosen;
    if (wish.source)
        withSetting(report(status, statuses::timebaseSourceNotPossible), sourceID, *wish.source);
    else
        withSetting(report(status, statuses::timebaseRateNotPossible), rateID, *wish.rate);
    return nullptr;
}

// A master that keeps time has the oscillator itself. Any other shares the one on its sync module.
void tSignalSharing::shareTimebase(tSyncDevices group, tStatus2& status)
{
    constexpr uint32_t sourceID = attributes::sampleClockTimebaseSource, rateID = attributes::sampleClockTimebaseRate;
    const nKVMRX100::tReferenceClock* chosen = chosenTimebase(group.front(), status);
    const nKVMRX100::tReferenceClock& clock = chosen ? *chosen : usualTimebase;
    const tText owner = keepsTime(group.front(), status) ? tText(group.front().name) : _strategy.findSyncModule(status);
    const tText timebase = tText::joined({u"/", owner, u"/", clock.name});
    for (const tSyncDevice& device : group)
    {
        // A source that the user has named for this chassis stays. One that was named for all of them, without a
        // device, becomes the master's terminal of that name.
        const bool hasOwn = hasChosenSource(device, sourceID, status) &&
                            desiredValueOfAttribute<tText>(*device.timing, sourceID, status) != u"SampleClockTimebase";
        if (hasOwn && !(chosen && _strategy.task().isSetOnTask(sourceID, device)))
        {
            const tText ofMaster = _strategy.terminalMeantForAll(sourceID, device, status);
            if (!ofMaster.empty()) _strategy.setForUser<tText>(device, sourceID, ofMaster, status);
            continue;
        }
        // The choice stays marked as the user's: a hybrid strategy reads it once more, for the chassis that keep time.
        if (chosen)
            _strategy.setForUser<tText>(device, sourceID, timebase, status);
        else
            _strategy.setForDriver<tText>(device, sourceID, timebase, status);
        _strategy.setForDriver<double>(device, rateID, clock.rate, status);
    }
}

void tSignalSharing::shareSyncPulse(tSyncDevices group, tStatus2& status)
{
    constexpr uint32_t id = attributes::syncPulseSource;
    tText pulse = _strategy.terminalOfMaster({terminalNames::anySyncPulse}, status);
    for (const tSyncDevice& device : group)
    {
        const bool isChosen = isSetByUser(device, id, status);
        const tText chosen = isChosen ? desiredValueOfAttribute<tText>(*device.timing, id, status) : tText();
        const bool isSecondLine = chosen == terminalNames::syncPulseLines[1];
        // The second line then counts for this chassis and for all after it.
        if (isSecondLine) pulse = _strategy.terminalOfMaster({terminalNames::syncPulseLines[1]}, status);
        const bool follows =
            isChosen ? isSecondLine || chosen == terminalNames::syncPulseLines[0] : &device != group.data();
        if (!follows || !hasAttribute(device, id, status)) continue;
        // A master without delta-sigma modules makes no pulse.
        if (!hasAttribute(group.front(), id, status)) report(status, statuses::noSyncPulseSource);
        _strategy.setForDriver<tText>(device, id, pulse, status);
    }
}

// The terminal at which the master's engine puts out its trigger.
tText tSignalSharing::triggerTerminal(const tTriggerIDs& ids, tStatus2& status) const
{
    return _strategy.terminalOfMaster({_engine, &ids == &tTriggerIDs::start ? u"/StartTrigger" : u"/ReferenceTrigger"},
                                      status);
}

// The trigger goes to the master from wherever it comes in, and from the master to all others. A chassis that watches a
// channel for it keeps its analog trigger, which compileAnalogTrigger redirects later.
void tSignalSharing::shareTrigger(tSyncDevices group, const tTriggerIDs& ids, const tTriggerMaster& from,
                                  tStatus2& status)
{
    const bool isAnalog = from && from->isAnalog;
    const tWideView analogModule = isAnalog ? _strategy.task().findChannel(from->source, status).module : tWideView();
    if (from && from->device != 0)
        _strategy.setUpDigitalTrigger(
            group.front(), ids,
            isAnalog ? tText::joined({u"/", analogModule, u"/", terminalNames::analogComparisonEvent}) : from->source,
            status);

    const tText terminal = triggerTerminal(ids, status);
    for (size_t i = 1; i < group.size(); ++i)
        if (!isAnalog || i != from->device) _strategy.setUpDigitalTrigger(group[i], ids, terminal, status);
}

void tSignalSharing::shareTriggers(tSyncDevices group, int32_t type, const tTriggerMaster& start,
                                   const tTriggerMaster& reference, tStatus2& status)
{
    shareTrigger(group, tTriggerIDs::start, start, status);
    if (reference) shareTrigger(group, tTriggerIDs::reference, reference, status);
    if (type == channelType::digitalInput && reference && !start)
        _strategy.setIfPresent<tText>(group.front(), attributes::startTriggerDigitalSource,
                                      tText::joined({u"/", group.front().name, u"/", terminalNames::software}), status);
}

void tSignalSharing::compileAnalogTrigger(tStatus2& status)
{
    for (const tTriggerIDs* ids : {&tTriggerIDs::reference, &tTriggerIDs::start})
    {
        const tText terminal = triggerTerminal(*ids, status);
        for (const tSyncDevice& device : _strategy.devices().subspan(1))
            _strategy.redirectAnalogTrigger(device, *ids, terminal, status);
    }
}

}
