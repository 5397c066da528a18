/*
 * Finds the module of a chassis that can serve an analog trigger's source, and words the errors
 * when there is none. Modules are asked in the order of the list, through an interface that not
 * every one has to offer, and the first that serves the source supplies the trigger. If none does,
 * an error with an empty list of sources is reported first, and that list is then filled from all
 * modules. For triggers with several sources, the lengths of the lists of settings are checked as
 * well.
 */
#include "kvmiox/talsa/input/iKMODCartridgeAnalogTriggerSubExpert.h"

#include "kvdiagu/tStatus2Description.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

namespace nKVMEX100
{
namespace
{

const tAbstractRegistration<iKMODCartridgeAnalogTriggerSubExpert> registration{
    "nKVMEX100::iKMODCartridgeAnalogTriggerSubExpert"};

iKMODCartridgeAnalogTriggerSubExpert* triggerOf(iKMODCartridgeAITimingExpert& module, tStatus2& status)
{
    return castTo<iKMODCartridgeAnalogTriggerSubExpert>(
        module.queryInterface(staticGetClass<iKMODCartridgeAnalogTriggerSubExpert>(), status));
}

// Fills in the list that reportSourceNotServed has left empty.
void listValidSources(const tModuleTimingList& modules, uint32_t sourceID, tStatus2& status)
{
    const auto* description = status.description();
    // Without a description, or without the placeholder in it, there is nothing to fill in, and
    // the error stays as it is.
    const auto place = description ? description->findMatchingUsageType(reportItem::attributeInText) : std::nullopt;
    if (!place) return;
    nKVDIAG100::tIntrinsicTypeReportable<tCaseInsensitiveWString> names;
    for (iKMODCartridgeAITimingExpert* module : modules)
        withDroppedStatus([&](tStatus2& own) {
            if (auto* trigger = triggerOf(*module, own))
                trigger->appendValidTriggerSources(sourceID, names.values, own);
        });
    tStatus2 dropped;
    status.editDescription()->replaceReportItemAtIndex(*place, reportItem::attributeInText, std::move(names), dropped);
}

bool comparesSamples(const iKMODCartridgeAITimingExpert* module)
{
    const nKVMRX100::tAnalogTriggerCaps* caps = module->getContext().product->aiCaps.module->analogTrigger;
    // A module without analog trigger capabilities counts as one that doesn't compare samples.
    return caps && caps->sampleCompare;
}

// Modules that compare samples can trigger only their own kind.
void checkAllCompareSamples(const tModuleTimingList& modules, tStatus2& status)
{
    if (std::ranges::all_of(modules, comparesSamples)) return;
    auto error = report(status, statuses::triggerNeedsSameModuleModel);
    // Names every module that stands in the way, not just the first.
    for (const iKMODCartridgeAITimingExpert* module : modules)
        if (!comparesSamples(module)) error.item(reportItem::deviceGUID, module->getContext().device);
}

}

bool tMultiEdgeRegistration::checkLengths(tStatus2& status) const
{
    const std::pair<uint32_t, size_t> lists[] = {{couplings->getID(), couplings->userDesiredValue.size()},
                                                 {hystereses->getID(), hystereses->userDesiredValue.size()},
                                                 {levels->getID(), levels->userDesiredValue.size()},
                                                 {slopes->getID(), slopes->userDesiredValue.size()}};
    // Each source needs one entry in every list. An error from before still makes the result
    // false, though the lengths agree.
    if (std::ranges::all_of(lists, [&](const auto& list) { return list.second == sourceCount; }))
        return !status.isError();

    auto error = report(status, statuses::multiEdgeListLengthsDiffer);
    const auto add = [&](uint32_t id, size_t length) {
        error.attribute(reportItem::firstAttributeID, id).item(reportItem::channelCount, static_cast<uint32_t>(length));
    };
    // The sources come first as the measure for the rest, followed by the lists that differ. With
    // 3 sources, 2 levels and 3 entries elsewhere, the error shows 3 for the sources and 2 for the
    // levels.
    add(sources->getID(), sourceCount);
    for (const auto& [id, length] : lists)
        if (length != sourceCount) add(id, length);
    return false;
}

void reportSourceNotServed(uint32_t sourceID, const tCaseInsensitiveWString& name, tStatus2& status)
{
    withSetting(report(status, statuses::triggerSourceNotServed), sourceID, name)
        .newline()
        .items(reportItem::attributeInText, std::span<const tCaseInsensitiveWString>());
}

iKMODCartridgeAnalogTriggerSubExpert* findCartridgeAnalogTriggerSubExpert(const tModuleTimingList& modules,
                                                                          const tTextAttribute& source,
                                                                          tStatus2& status)
{
    // After an earlier error no module is asked, and the caller gets null without a second report.
    if (status.isError()) return nullptr;
    for (iKMODCartridgeAITimingExpert* module : modules)
    {
        iKMODCartridgeAnalogTriggerSubExpert* trigger = triggerOf(*module, status);
        if (!trigger || !trigger->isTriggerSourceServed(source, status)) continue;
        // The check is needed only if the module found compares samples. Then all modules in the
        // task have to, or the trigger is refused although its source is served.
        if (comparesSamples(module)) checkAllCompareSamples(modules, status);
        return status.isError() ? nullptr : trigger;
    }
    // The order matters: the second call looks in the status for the empty list that the first has
    // put there.
    reportSourceNotServed(source.getID(), source.userDesiredValue, status);
    listValidSources(modules, source.getID(), status);
    return nullptr;
}

}
