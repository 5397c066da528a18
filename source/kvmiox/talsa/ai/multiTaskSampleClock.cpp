/*
 * Decides whether an analog-input task can follow a sample clock chosen for several tasks, and
 * writes down what its modules could do. The check compares the user's settings with what such a
 * clock allows and reports the first one in its way, while the description gathers one entry per
 * module and turns the list into JSON. Both work on the parts passed in and keep nothing between
 * calls.
 */
#include "kvmiox/talsa/ai/multiTaskSampleClock.h"

#include "kvmiox/tExpertContext.h"
#include "kvmiox/tTerminalNameBuilder.h"
#include "kvmiox/talsa/ai/tKMODChassisAISampleClockSubExpert.h"
#include "kvmiox/talsa/ai/tMultiTaskSyncUtility.h"
#include "kvmiox/terminalNames.h"

namespace nKVMEX100
{
namespace
{

// Whether the user has named a source that isn't a timebase of this chassis.
bool namesNoChassisTimebase(const tAITimingParts& parts, const tTextAttribute& source, tStatus2& status)
{
    // A source left unset, or set to the onboard clock, answers false before any name is looked
    // up.
    return namesOtherThanOnboardClock(source) && !tTerminalNameBuilder(parts.context, parts.segment)
                                                      .findTimebaseRateByName(source.userDesiredValue, status)
                                                      .isSet();
}

bool isReferenceClockOfModule(const tAITimingParts& parts, tStatus2& status)
{
    // Asks the modules with a reference clock one after another and stops at the first match, so a
    // task without such modules answers false.
    return std::ranges::any_of(parts.modules.withReferenceClock, [&](const auto* module) {
        return offersReferenceClock(*module, parts.timebase.getSecondSourceSelection(), status);
    });
}

}

void checkSampleClockIsFree(const tAITimingParts& parts, tStatus2& status)
{
    constexpr int32_t byClock = values::sampleTimingType::sampleClock;
    const int32_t role = readSyncRole(parts.attributes, status);
    const int32_t timingType = valueOfAttribute<int32_t>(parts.attributes, attributes::sampleTimingType, status);
    const auto refuseSource = [&](const tTextAttribute& source) {
        return report(status, statuses::multiTaskClockFixed)
            .attributeWithValue(source.getID(), source.userDesiredValue);
    };
    // Takes over a finished report, so that every refusal below carries the same explanation.
    const auto explain = [](nKVDIAG100::tReport refusal) {
        refusal.item(reportItem::explanation, u"multi-task-config-sample-clock-rate");
    };

    // The branches form one chain, so at most one setting is refused per call. For dsaSource it is
    // enough that a module offers the selected reference clock or that the name is a timebase of
    // the chassis, whereas the timebase source has to be such a timebase.
    if (role != values::syncRole::none)
        explain(report(status, statuses::multiTaskNeedsNoSyncRole));
    else if (timingType != byClock)
        explain(report(status, statuses::multiTaskClockFixed)
                    .attributeWithValue(attributes::sampleTimingType, timingType)
                    .valueOf(reportItem::attributeAllowedValues, attributes::sampleTimingType, byClock));
    else if (namesOtherThanOnboardClock(parts.clock.source))
        explain(refuseSource(parts.clock.source).item(reportItem::attributeAllowedValues, terminalNames::onboardClock));
    else if (!isReferenceClockOfModule(parts, status) &&
             namesNoChassisTimebase(parts, parts.timebase.dsaSource, status))
        explain(refuseSource(parts.timebase.dsaSource));
    else if (namesNoChassisTimebase(parts, parts.timebase.source, status))
        explain(refuseSource(parts.timebase.source));
    else if (parts.clock.divisor.isSetByUser())
        explain(report(status, statuses::multiTaskDivisorSet)
                    .attribute(reportItem::attributeID, parts.clock.divisor.getID()));
}

void describeTimingCaps(const tAITimingParts& parts, tTextAttribute& caps, tStatus2& status)
{
    if (status.isError()) return;
    const tMultiTaskSyncUtility::tChassisClock chassis{parts.context.name, *parts.context.product, parts.timebase.rate,
                                                       parts.timebase.source, parts.clock.getRateLimit()};
    tVector<tTaskTimingCaps> ofModules;
    for (iKMODCartridgeAITimingExpert* module : parts.modules.all)
    {
        tVector<tCaseInsensitiveWString> names;
        module->appendChannelNames(names, status);
        const tMultiTaskSyncUtility::tModuleScan scan{*module->getContext().product, names,
                                                      channelCountOf(*module, status),
                                                      module->getFirstChannelADCTimingModeCode(true, status)};
        // The entry is appended empty and filled in place, so the check for memory has to come
        // before back() is used.
        ofModules.append({});
        if (!checkAllocation(ofModules, status)) return;
        tMultiTaskSyncUtility::fillModuleCaps(ofModules.back(), chassis, scan, status);
    }
    tCaseInsensitiveWString json;
    tMultiTaskSyncUtility::writeCapsJSON(ofModules, json, status);
    caps.setValueIfChanged(json, status);
}

}
