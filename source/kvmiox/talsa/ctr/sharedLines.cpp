/*
 * Checks what the users of a module's input lines want before their settings are committed.
 * checkSharedLines goes through a list that its caller has filled with compiled settings. It tests
 * the hysteresis of a user, then compares that user with the later ones on the same line.
 * Differences go into the caller's status, and the walk ends before the next user once that holds
 * an error.
 */
#include "kvmiox/talsa/ctr/sharedLines.h"

#include "kvdiagu/tReport.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/values.h"

using nKVMRX100::tCounterInput;

namespace nKVMEX100
{
namespace
{

// The hysteresis lies below the threshold of a rising edge, and above that of a falling one.
void checkHysteresis(const tLineUse& use, const nKVMRX100::tModuleCounterCaps& caps, tStatus2& status)
{
    // The arm-start trigger has no input, hence no attribute that an error could name.
    if (!caps.secondThreshold || !use.input) return;
    // The settings count in steps, while the range in the caps is in volts, so both values are
    // converted first.
    const double level = use.settings.levels.threshold / counterInput::thresholdStepsPerVolt;
    const double hysteresis = use.settings.levels.hysteresis / counterInput::thresholdStepsPerVolt;
    // The margin is the room between the threshold and the end of the range on the side of the
    // hysteresis. With a range from 0 V and a rising edge at 1 V it is 1 V, so a hysteresis of 1.5
    // V is refused and 1 V is named as the upper limit.
    const double margin = use.settings.inverted ? caps.firstThreshold.high - level : level - caps.firstThreshold.low;
    if (margin < hysteresis)
        report(status, statuses::valueOutOfRange)
            .continuousRangeError(use.input->hysteresis.getID(), hysteresis, caps.secondThreshold->low, margin);
}

// Tells both users and what each of them wants. The setting answers the ID and the value of what differs.
template <class Setting>
void refuseDifference(const tLineUser& one, const tLineUser& other, Setting setting, tStatus2& status)
{
    auto error = report(status, statuses::terminalThresholdOrEdgeDiffers);
    for (const tLineUser* user : {&one, &other})
    {
        if (user == &other) error.newline();
        error.header(reportItem::entryHeader).item(reportItem::terminalName, user->terminal);
        // For the arm-start trigger the entry ends with its terminal, since the setting functions
        // read the input.
        if (!user->use.input) continue;
        const auto [id, value] = setting(user->use);
        error.item(reportItem::entryChannelName, user->channel)
            .attribute(reportItem::firstAttributeID, id)
            .valueOf(reportItem::attributeValue, id, value);
    }
}

std::pair<uint32_t, double> thresholdOf(const tLineUse& use)
{
    return {use.input->threshold.getID(), use.input->threshold.currentValue};
}

std::pair<uint32_t, double> hysteresisOf(const tLineUse& use)
{
    return {use.input->hysteresis.getID(), use.input->hysteresis.currentValue};
}

std::pair<uint32_t, int32_t> edgeOf(const tLineUse& use)
{
    return {use.input->edgeIDInConflicts(), use.settings.inverted ? values::edge::falling : values::edge::rising};
}

// Refuses any difference between two users of one line.
void compare(const tLineUser& one, const tLineUser& other, tStatus2& status)
{
    // Compares the compiled settings, not the attributes, so two thresholds that come to the same
    // number of steps agree.
    const tCounterInput &a = one.use.settings, &b = other.use.settings;
    if (a.terminalConfiguration != b.terminalConfiguration) report(status, statuses::terminalConfigurationDiffers);
    if (a.logicLevel != b.logicLevel) report(status, statuses::terminalLogicLevelDiffers);
    if (a.levels.filterState != b.levels.filterState || a.levels.filterCount != b.levels.filterCount)
        report(status, statuses::terminalFilterDiffers);
    if (a.levels.threshold != b.levels.threshold) refuseDifference(one, other, thresholdOf, status);
    if (a.levels.hysteresis != b.levels.hysteresis) refuseDifference(one, other, hysteresisOf, status);
    if (a.inverted != b.inverted) refuseDifference(one, other, edgeOf, status);
}

}

void checkSharedLines(std::span<const tLineUser> users, const nKVMRX100::tModuleCounterCaps& caps, tStatus2& status)
{
    // Takes each pair once: of three users, 0 is compared with 1 and 2, then 1 with 2. The earlier
    // one in the list is named first in an error.
    for (size_t i = 0; i < users.size() && !status.isError(); ++i)
    {
        checkHysteresis(users[i].use, caps, status);
        for (const tLineUser& later : users.subspan(i + 1))
            if (later.use.settings.pfiLine == users[i].use.settings.pfiLine) compare(users[i], later, status);
    }
}

}
