/*
 * Decides whether a task's modules pass on their samples by means of the cartridge timer, and how
 * many records the task then takes. decide has to run first: it weighs the user's choice against
 * rate, triggers and acquisition type, and keeps the outcome in _isInUse. verifyRecords reads
 * that, then takes the durations from the one configured trigger and settles the record count by
 * what fits into the module's memory. A task on the timer without a trigger takes one record.
 */
#include "kvmiox/talsa/ai/tCartridgeTimer.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/timingModes.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tAIScanlist.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"

namespace nKVMEX100
{
namespace
{

using nKVDIAG100::tReport;

constexpr int32_t withoutTimer = values::inputDataTransferCondition::standard;
constexpr int32_t withTimer = values::inputDataTransferCondition::cartridgeTimer;

struct tTriggerIDs
{
    uint32_t type, firstDuration, secondDuration, recordCount, recordSwitch;
};

constexpr tTriggerIDs startTrigger{attributes::startTriggerType, attributes::startTriggerFirstDuration,
                                   attributes::startTriggerSecondDuration, attributes::startTriggerRecordCount,
                                   attributes::startTriggerRecordSwitch};
constexpr tTriggerIDs referenceTrigger{attributes::referenceTriggerType, attributes::referenceTriggerFirstDuration,
                                       attributes::referenceTriggerSecondDuration,
                                       attributes::referenceTriggerRecordCount,
                                       attributes::referenceTriggerRecordSwitch};

// What a trigger asks for that only the timer can do.
struct tTriggerWishes
{
    // Type and duration are current values, but the counts are what the user asked for. decide
    // runs before forgetRecords, so current counts could still be those that an earlier
    // verification settled.
    tTriggerWishes(const tTriggerIDs& itsIDs, tMIOAttributeMap& map, tStatus2& status)
        : ids(itsIDs), type(valueOfAttribute<int32_t>(map, ids.type, status)),
          duration(valueOfAttribute<double>(map, ids.firstDuration, status)),
          records(desiredValueOfAttribute<uint32_t>(map, ids.recordCount, status)),
          recordSwitch(desiredValueOfAttribute<uint32_t>(map, ids.recordSwitch, status))
    {}

    bool isConfigured() const { return type != values::triggerType::none; }
    // A count of 0 or 1 asks for nothing special, while the switch asks for several records even
    // without a count.
    bool wantsRecords() const { return records > 1 || recordSwitch != 0; }
    bool wantsEdges() const
    {
        return type == values::triggerType::analogEdge || type == values::triggerType::analogMultiEdge;
    }
    bool wantsDuration() const { return isConfigured() && duration != tCartridgeTimer::noDuration; }
    bool needsTimer() const { return wantsRecords() || wantsEdges() || wantsDuration(); }

    // Has to stay first, since members are initialized in the order of their declaration and the
    // others read their identifiers through it.
    const tTriggerIDs& ids;
    int32_t type;
    double duration; // seconds
    uint32_t records;
    uint32_t recordSwitch;
};

using tBothTriggers = std::array<tTriggerWishes, 2>;

// Names the settings of the first kind that needs the timer.
void addWhatNeedsTimer(tReport conflict, const tBothTriggers& triggers)
{
    // Callers have found that some trigger needs the timer. So where neither records nor edges are
    // wanted, a duration is what is left.
    if (std::ranges::any_of(triggers, &tTriggerWishes::wantsRecords))
    {
        for (const tTriggerWishes& trigger : triggers)
            if (trigger.records > 1) withConflict(conflict, trigger.ids.recordCount, trigger.records);
        for (const tTriggerWishes& trigger : triggers)
            if (trigger.recordSwitch != 0) withConflict(conflict, trigger.ids.recordSwitch, trigger.recordSwitch);
    }
    else if (std::ranges::any_of(triggers, &tTriggerWishes::wantsEdges))
    {
        for (const tTriggerWishes& trigger : triggers)
            if (trigger.wantsEdges()) withConflict(conflict, trigger.ids.type, trigger.type);
    }
    else
    {
        for (const tTriggerWishes& trigger : triggers)
            if (trigger.isConfigured()) withConflict(conflict, trigger.ids.firstDuration, trigger.duration);
    }
}

// The rate up to which the module can send its scans over the backplane as it takes them. Sending takes a number of
// ticks for each channel, and the module samples only at multiples of its mode's divisor.
double fastestWithoutTimer(iKMODCartridgeAITimingExpert& module, tStatus2& status)
{
    constexpr double unlimited = std::numeric_limits<double>::max();
    const nKVMRX100::tModuleAICaps& caps = aiCapsOf(module);
    double granularity = 1;
    if (caps.timingModes)
    {
        // Any mode but a fastest one set for the module is reckoned with the divisor of
        // unfiltered. Without modes the granularity stays 1.
        const bool isFastest = module.isADCTimingModeSet(status) &&
                               module.getFirstChannelADCTimingModeCode(false, status) == adcModeCode::fastest;
        const auto* mode = nKVMRX100::findCapsEntryByID(
            caps.timingModes->entries, isFastest ? adcModeCode::fastest : adcModeCode::unfiltered, status);
        if (mode) granularity = mode->divisor;
    }

    const uint32_t channels = channelCountOf(module, status);
    // Such a module sets no limit, and the largest double drops out when wantsTimer takes the
    // minimum.
    if (channels == 0 || !caps.channelTicks) return unlimited;
    if (channels > caps.channelCount) report(status, statuses::capabilityEntryNotFound);
    const double scanTicks = static_cast<double>(*caps.channelTicks) * channels;
    // The ticks are rounded up to a multiple of the divisor. With 10 ticks per channel, 3 channels
    // and a divisor of 8, 30 ticks become 32, and a base rate of 12.8 MHz would allow 400 kHz.
    return module.getContext().product->timebaseCaps->baseRate / (ceilToInteger(scanTicks / granularity) * granularity);
}

// All channels share one transfer, so what the user has told one of them counts for all.
std::optional<int32_t> choiceOfUser(const tChassisChannels& channels, tStatus2& status)
{
    for (const auto& channel : channels)
    {
        const auto* condition = typedAttribute<int32_t>(*channel, attributes::aiTransferCondition, status);
        if (condition && condition->isSetByUser()) return condition->userDesiredValue;
    }
    // No value means that the user left it open, which wantsTimer treats differently from an
    // explicit choice of withoutTimer.
    return {};
}

bool hasTimer(const iKMODCartridgeAITimingExpert* module)
{
    // checkRecordLength reads through this pointer, and may do so because decide puts a task on
    // the timer only if all its modules pass this test.
    return aiCapsOf(*module).timerLimits != nullptr;
}

void refuseChoiceAmongMixedModules(const tModuleTimingList& modules, int32_t choice, tStatus2& status)
{
    tReport refusal = report(status, statuses::transferConditionNotAllowed);
    for (const auto* module : modules)
        if (!hasTimer(module)) refusal.item(reportItem::deviceGUID, module->getContext().device);
    refusal.discreteRangeError(attributes::aiTransferCondition, choice, std::array{withoutTimer});
}

// Whether a task whose modules all have the timer runs on it. The user may choose. Otherwise the timer is used only
// where the task can't do without. Either way, a task on the timer has to be finite.
bool wantsTimer(const tAITimingParts& parts, std::optional<int32_t> choice, tStatus2& status)
{
    double fastest = std::numeric_limits<double>::max();
    for (auto* module : parts.modules.all) fastest = std::min(fastest, fastestWithoutTimer(*module, status));
    const f64k requested = parts.clock.getRequestedRate(status);
    // A rate that isn't set counts as 0, which is below any limit, so it can't call for the timer.
    const double rate = requested.isSet() ? requested.getValue(status) : 0.0;
    const tBothTriggers triggers{
        {{startTrigger, parts.attributes, status}, {referenceTrigger, parts.attributes, status}}};
    const int32_t acquisition = valueOfAttribute<int32_t>(parts.attributes, attributes::acquisitionType, status);
    if (status.isError()) return false;

    const bool isTooFast = rate > fastest;
    const bool triggersNeedIt = std::ranges::any_of(triggers, &tTriggerWishes::needsTimer);
    const bool isFinite = acquisition == values::acquisitionType::finite;
    const auto refuseRate = [&] {
        return withPremise(report(status, statuses::sampleClockRateTooHigh), attributes::maximumModuleRate, rate)
            .item(reportItem::maximum, fastest);
    };
    const auto refuse = [&](uint32_t id, int32_t value) {
        return withPremise(report(status, statuses::conflictingSettings), id, value);
    };

    // Without a choice, a finite task gets the timer as soon as something needs it. At a limit of
    // 400 kHz, 500 kHz puts it on the timer, whereas a continuous task is refused at that rate. A
    // rate of exactly 400 kHz doesn't call for the timer.
    if (!choice)
    {
        if (isFinite) return isTooFast || triggersNeedIt;
        if (isTooFast)
            withPremise(refuseRate(), attributes::acquisitionType, values::acquisitionType::continuous);
        else if (triggersNeedIt)
            addWhatNeedsTimer(refuse(attributes::acquisitionType, values::acquisitionType::continuous), triggers);
    }
    else if (*choice == withTimer)
    {
        if (isFinite) return true;
        withConflict(refuse(attributes::aiTransferCondition, withTimer), attributes::acquisitionType, acquisition);
    }
    else if (*choice != withoutTimer)
        report(status, statuses::transferConditionNotAllowed)
            .discreteRangeError(attributes::aiTransferCondition, *choice, std::array{withoutTimer, withTimer});
    else if (triggersNeedIt)
        addWhatNeedsTimer(refuse(attributes::aiTransferCondition, withoutTimer), triggers);
    else if (isTooFast)
        withConflict(refuseRate(), attributes::aiTransferCondition, withoutTimer);
    return false;
}

// Leaves the user's wishes of the records that an earlier verification has settled.
void forgetRecords(tMIOAttributeMap& map, tStatus2& status)
{
    // Both triggers are put back, since the one settled last time may no longer be the one that is
    // configured.
    for (const tTriggerIDs& trigger : {startTrigger, referenceTrigger})
        for (const uint32_t id : {trigger.recordCount, trigger.recordSwitch})
            if (auto* attribute = typedAttribute<uint32_t>(map, id, status)) returnToWish(*attribute, status);
}

// A word of the module's memory holds two samples, and each record takes one word more. Answers how many records fit.
uint32_t checkRecordLength(const tModuleTimingList& modules, uint64_t samples, tStatus2& status)
{
    // The list can't be empty here, since decide turns the timer on only where some module has
    // one.
    const nKVMRX100::tTimerLimits& limits = *aiCapsOf(*modules.front()).timerLimits;
    uint32_t channels = 0;
    // The module with the most channels needs the most words per record, so it sets the limit for
    // the task.
    for (auto* module : modules) channels = std::max(channels, channelCountOf(*module, status));

    // One word is set aside for the record itself. A capacity of 1025 words and 4 channels allow 2
    // * 1024 / 4 = 512 samples.
    const uint32_t mostSamples = channels == 0 ? UINT32_MAX : floorToInteger(2.0 * (limits.capacity - 1.0) / channels);
    if (samples < limits.fewestSamples || samples > mostSamples)
    {
        report(status, statuses::valueOutOfRange)
            .continuousRangeError<uint64_t>(attributes::samplesPerChannel, samples, limits.fewestSamples, mostSamples);
        // The range error makes verifyRecords stop before it uses this 0.
        return 0;
    }
    // An odd number of samples is rounded up to a whole word. For 100 samples of 4 channels that
    // makes 200 + 1 = 201 words, so 5 records fit into 1025. The range check above keeps the
    // quotient at 1 or more.
    const uint64_t wordsPerRecord = (samples * channels + 1) / 2 + 1;
    return std::min(static_cast<uint32_t>(limits.capacity / wordsPerRecord), limits.mostRecords);
}

}

void tCartridgeTimer::installDefaults(tStatus2& status)
{
    _referenceRecordSwitch.setAllValues(0, status);
    _startRecordSwitch.setAllValues(0, status);
}

void tCartridgeTimer::decide(const tAITimingParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    const tModuleTimingList& modules = parts.modules.all;
    bool usesTimer = false;
    if (std::ranges::any_of(modules, hasTimer))
    {
        const std::optional<int32_t> choice = choiceOfUser(parts.channels, status);
        // Where only some modules have the timer, the task does without it, and a choice of the
        // user is refused unless it is withoutTimer.
        if (std::ranges::all_of(modules, hasTimer))
            usesTimer = wantsTimer(parts, choice, status);
        else if (choice && *choice != withoutTimer)
            refuseChoiceAmongMixedModules(modules, *choice, status);
    }
    // After an error, _isInUse and the channels keep the outcome of an earlier call.
    if (status.isError()) return;

    _isInUse = usesTimer;
    for (const auto& channel : parts.channels)
        setCurrentValue<int32_t>(*channel, attributes::aiTransferCondition, usesTimer ? withTimer : withoutTimer,
                                 status);
}

void tCartridgeTimer::verifyRecords(const tAITimingParts& parts, tStatus2& status)
{
    if (status.isError()) return;
    // The results are cleared before _isInUse is looked at, so a task that has left the timer
    // keeps no records or durations from before.
    _recordCount = 0;
    _firstDuration = _secondDuration = noDuration;
    tMIOAttributeMap& map = parts.attributes;
    forgetRecords(map, status);
    if (!_isInUse) return;
    const auto samples = desiredValueOfAttribute<uint64_t>(map, attributes::samplesPerChannel, status);
    const uint32_t mostRecords = checkRecordLength(parts.modules.all, samples, status);
    const tTriggerWishes start(startTrigger, map, status);
    const tTriggerWishes reference(referenceTrigger, map, status);
    if (start.isConfigured() && reference.isConfigured())
    {
        const tReport conflict = report(status, statuses::twoTriggersWithTimer).conflictingSettings();
        withSetting(withSetting(conflict, reference.ids.type, reference.type), start.ids.type, start.type);
    }
    if (status.isError()) return;
    if (!start.isConfigured() && !reference.isConfigured())
    {
        _recordCount = 1;
        return;
    }

    const tTriggerWishes& trigger = start.isConfigured() ? start : reference;
    _firstDuration = trigger.duration;
    _secondDuration = valueOfAttribute<double>(map, trigger.ids.secondDuration, status);
    if (auto* count = typedAttribute<uint32_t>(map, trigger.ids.recordCount, status))
        resolveRecordCount(mostRecords, samples, *count,
                           start.isConfigured() ? _startRecordSwitch : _referenceRecordSwitch, status);
}

// The user may tell the number of records, or only that there are several, and then as many are taken as fit. Without
// either there is one.
void tCartridgeTimer::resolveRecordCount(uint32_t most, uint64_t samples, tU32Attribute& count, tU32Attribute& several,
                                         tStatus2& status)
{
    const uint32_t asked = count.isSetByUser() ? count.userDesiredValue : 0; // 0 leaves it open
    const bool isOn = several.isSetByUser() && several.userDesiredValue != 0;
    const bool isOff = several.isSetByUser() && !isOn;
    const auto refuseSwitch = [&] {
        return report(status, statuses::conflictingSettings)
            .conflictingSettings()
            .setting(several.getID(), several.userDesiredValue);
    };

    // The chain refuses a count above what fits, a switch that is on where only one record fits,
    // and a switch that contradicts the count, such as off with 3 records or on with 1.
    if (count.userDesiredValue > most)
        report(status, statuses::valueOutOfRange).continuousRangeError(count.getID(), count.userDesiredValue, 0u, most);
    else if (most == 1 && isOn && several.userDesiredValue == 1)
        refuseSwitch().setting(attributes::samplesPerChannel, samples);
    else if ((isOff && asked > 1) || (isOn && asked == 1))
        refuseSwitch().setting(count.getID(), asked);
    if (status.isError()) return;

    // If 5 records fit, a count of 3 gives 3, the switch alone gives 5, and neither gives 1.
    _recordCount = asked != 0 ? asked : isOn ? most : 1;
    count.setValueIfChanged(_recordCount, status);
    several.setValueIfChanged(_recordCount > 1, status);
}

}
