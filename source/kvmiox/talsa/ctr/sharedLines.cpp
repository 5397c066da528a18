#include "kvmiox/talsa/ctr/sharedLines.h"

#include "kvdiagu/tReport.h"

using nKVMRX100::tCounterInput;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODCartridgeCIDeviceExpert";

// The hysteresis lies below the threshold of a rising edge, and above that of a falling one.
void checkHysteresis(const tLineUse& use, const nKVMRX100::tModuleCounterCaps& caps, tStatus2& status)
{
    if (!caps.secondThreshold || !use.input) return;
    const double level = use.settings.levels.threshold / counterInput::thresholdStepsPerVolt;
    const double hysteresis = use.settings.levels.hysteresis / counterInput::thresholdStepsPerVolt;
    const double margin = use.settings.inverted ? caps.firstThreshold.high - level : level - caps.firstThreshold.low;
    if (margin < hysteresis)
        report(status, statuses::valueOutOfRange, sourceFile)
            .continuousRangeError(use.input->hysteresis.getID(), hysteresis, caps.secondThreshold->low, margin);
}

template <class T>
void refuseDifference(const tLineUser& one, const tLineUser& other, tAttribute<T> tCounterInputAttributes::*setting,
                      tStatus2& status)
{
    auto error = report(status, statuses::terminalThresholdOrEdgeDiffers, sourceFile);
    for (const tLineUser* user : {&one, &other})
    {
        if (user == &other) error.newline();
        error.header(reportItem::entryHeader).item(reportItem::terminalName, user->terminal);
        if (!user->use.input) continue;
        error.item(reportItem::entryChannelName, user->channel);
        if (const tAttribute<T>& attribute = user->use.input->*setting; attribute.getID() != 0)
            error.attribute(reportItem::firstAttributeID, attribute.getID())
                .valueOf(reportItem::attributeValue, attribute.getID(), attribute.currentValue);
    }
}

void compare(const tLineUser& one, const tLineUser& other, tStatus2& status)
{
    const tCounterInput &a = one.use.settings, &b = other.use.settings;
    if (a.terminalConfiguration != b.terminalConfiguration)
        report(status, statuses::terminalConfigurationDiffers, sourceFile);
    if (a.logicLevel != b.logicLevel) report(status, statuses::terminalLogicLevelDiffers, sourceFile);
    if (a.levels.filterState != b.levels.filterState || a.levels.filterCount != b.levels.filterCount)
        report(status, statuses::terminalFilterDiffers, sourceFile);
    if (a.levels.threshold != b.levels.threshold)
        refuseDifference(one, other, &tCounterInputAttributes::threshold, status);
    if (a.levels.hysteresis != b.levels.hysteresis)
        refuseDifference(one, other, &tCounterInputAttributes::hysteresis, status);
    if (a.inverted != b.inverted) refuseDifference(one, other, &tCounterInputAttributes::polarity, status);
}

}

void checkSharedLines(std::span<const tLineUser> users, const nKVMRX100::tModuleCounterCaps& caps, tStatus2& status)
{
    for (size_t i = 0; i < users.size() && !status.isError(); ++i)
    {
        checkHysteresis(users[i].use, caps, status);
        for (const tLineUser& later : users.subspan(i + 1))
            if (later.use.settings.pfiLine == users[i].use.settings.pfiLine) compare(users[i], later, status);
    }
}

}
