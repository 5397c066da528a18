/*
 * Answers for each accessory which pins a channel uses and which settings it accepts. A mode is
 * looked up to its model, the model's family picks one row of rules, and the checks read that row,
 * so the forms of one accessory can't differ. The wiring takes one step more: the family's ranges
 * lead to an index, and the index to a row of labels. Forbidden settings are reported through the
 * status, while a differing resistance or excitation is answered to the caller.
 */
#include "kvmiop/tKFPXQ158Enums.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/codeOf.h"
#include "kvmiorlp/bridgeCodes.h"
#include "numbers/attributes.h"

namespace nKVMRX100::tKFPXQ158Enums
{
namespace
{

namespace usage = values::usageTypeAI;
namespace bridge = values::bridgeConfiguration;
namespace shunt = values::currentShuntLocation;

// No row of labels has this index, so it must be caught before the table is read.
constexpr int32_t noIndex = -1;

// The labels stand at the index of their range.
constexpr tTerminalLabels terminalLabels[] = {
    {u"6", u"3", u"1", u"3"},      // 16 V
    {u"6", u"7", u"1", u"3"},      // current
    {u"6", u"3"},                  // Q233
    {u"6", u"3,7", u"1", u"3"},    // 65 mV
    {u"6", u"7", u"1", u"3"},      // full bridge
    {u"6", u"", u"1", u"3"},       // Q232
    {u"2", u"3", u"2", u"3"},      // 5 V
    {u"6", u"", u"1", u"", u"3a"}, // quarter bridge
};

// Ties a range to its row in `terminalLabels`. Moving a row there means changing the indexes here
// and in `families`.
struct tIndexedRange
{
    tKFPXScaledRange range;
    int32_t index;
};

constexpr tIndexedRange currentRange[] = {{plusMinus(0.020, rangeUnit::amperes), 1}};
constexpr tIndexedRange everyRange[] = {{plusMinus(5, rangeUnit::volts), 6},
                                        {plusMinus(16, rangeUnit::volts), 0},
                                        {plusMinus(0.065, rangeUnit::volts), 3},
                                        {plusMinus(0.022, rangeUnit::voltsPerVolt), 4},
                                        currentRange[0]};

constexpr int32_t currentUsage[] = {usage::current};
constexpr int32_t bridgeUsages[] = {15908, 15899, 15902, usage::strainGage, 15905, 10323};
constexpr int32_t voltageUsages[] = {usage::voltage,      usage::current, usage::resistance, usage::thermocouple, 10302,
                                     usage::coldJunction, 10301,          usage::strainGage};

constexpr int32_t quarterBridge[] = {bridge::quarterBridge};
constexpr int32_t quarterOrHalfBridge[] = {bridge::quarterBridge, bridge::halfBridge};

// The rules that the accessories of one family share.
struct tFamily
{
    // With an empty list, each range gets `otherRangesIndex`, as for Q232 and Q233.
    std::span<const tIndexedRange> ranges{};
    int32_t otherRangesIndex = 7;          // It is for all ranges that aren't listed.
    std::span<const int32_t> usageTypes{}; // An empty list allows any.
    bool hasShunt = false;
    // Whether this is empty also decides which check a channel gets: that of its bridge or that of
    // its shunt.
    std::span<const int32_t> bridges{}; // A family without any completes no bridge.
    std::optional<double> bridgeResistance{};
    std::optional<double> excitation{};
};

// The families stand in the order of tFamilyName.
constexpr tFamily families[] = {
    {.ranges = everyRange},
    {.ranges = currentRange, .usageTypes = currentUsage, .hasShunt = true},
    {.usageTypes = bridgeUsages, .bridges = quarterBridge, .bridgeResistance = 120, .excitation = 2},
    {.usageTypes = bridgeUsages, .bridges = quarterBridge, .bridgeResistance = 350},
    {.otherRangesIndex = 5, .usageTypes = bridgeUsages, .bridges = quarterOrHalfBridge},
    {.otherRangesIndex = 2, .usageTypes = voltageUsages},
};

// Without an accessory the module is wired as through a Q228.
constexpr tModel noAccessory{0, u"None", tFamilyName::q228};

// The enumerator is used as an index without a check, so a new family needs its row at the same
// position.
const tFamily& familyOf(const tModel& model)
{
    return families[static_cast<size_t>(model.family)];
}

// Answers null for an unknown mode and reports nothing, which lets `getRangeIndex` stay silent.
// Mode 0 is handled apart because `models` has no entry for it.
const tModel* findModel(uint32_t mode)
{
    if (mode == noAccessory.mode) return &noAccessory;
    const tModel* found = std::ranges::find(models, mode, &tModel::mode);
    return found != std::end(models) ? found : nullptr;
}

// Also answers null when the status already held an error, even for a known mode. A caller that
// gets a model can therefore rely on a status without error.
const tModel* requireModel(uint32_t mode, tStatus2& status)
{
    const tModel* model = findModel(mode);
    if (!model) report(status, statuses::internalFault);
    return status.isError() ? nullptr : model;
}

// One channel with the accessory that it is connected to.
struct tConnection
{
    tWideView channelName;
    const tModel& model;

    // An empty list refuses every value, so callers for which empty means "any" must test that
    // first.
    void require(uint32_t attributeID, int32_t value, std::span<const int32_t> allowed, tStatus2& status) const
    {
        if (std::ranges::count(allowed, value) != 0) return;
        report(status, statuses::notAllowedWithAccessory)
            .discreteRangeError(attributeID, value, allowed)
            .item(reportItem::channelName, channelName)
            .item(reportItem::accessoryName, model.name);
    }
};

void checkShunt(const tConnection& connection, const tChannelConfiguration& channel, tStatus2& status)
{
    // For the user, an "internal" shunt is the one in the accessory.
    const auto refuse = [&](int32_t location, int32_t allowed) {
        connection.require(attributes::currentShuntLocation, location, {&allowed, 1}, status);
    };
    // The two cases aren't symmetrical. An accessory with a shunt refuses an external one whatever
    // is measured. One without refuses an internal one only when current is measured, so a voltage
    // channel on a Q228 may keep that setting. Other shunt codes pass.
    const bool hasShunt = familyOf(connection.model).hasShunt;
    if (hasShunt && channel.shuntCode == shuntCode::external) refuse(shunt::external, shunt::internal);
    if (!hasShunt && channel.shuntCode == shuntCode::internal && channel.usageType == usage::current)
        refuse(shunt::internal, shunt::external);
}

tRequiredValues checkBridge(const tConnection& connection, const tChannelConfiguration& channel, tStatus2& status)
{
    const tFamily& family = familyOf(connection.model);
    const int32_t configuration = valueOfCode(bridgeCode::table, channel.bridgeCode, 0);
    if (configuration == 0) report(status, statuses::unknownValue);
    connection.require(attributes::bridgeConfiguration, configuration, family.bridges, status);
    // Resistance and excitation are compared only once the bridge itself is accepted.
    if (status.isError()) return {};

    // Only one value is answered at a time, the resistance first. A Q230 channel with 350 and 5
    // gets 120 back; once that is set, the next call answers 2 for the excitation.
    if (family.bridgeResistance && channel.bridgeResistance != family.bridgeResistance)
        return {.bridgeResistance = family.bridgeResistance};
    // An empty optional differs from every number, so a family without an excitation gets here
    // too, but what it answers is then empty as well.
    if (channel.excitation != family.excitation) return {.excitation = family.excitation};
    return {};
}

}

tWideView getModeName(uint32_t mode, tStatus2& status)
{
    const tModel* model = requireModel(mode, status);
    return model ? model->name : u"";
}

// The first equal range of the family wins. A null range equals none and gets the index for other
// ranges: 7 on a Q228, 2 on a Q233.
int32_t getRangeIndex(uint32_t mode, const tKFPXScaledRange* range, tStatus2& status)
{
    const tModel* model = findModel(mode);
    if (status.isError() || !model) return noIndex;
    for (const tIndexedRange& known : familyOf(*model).ranges)
        if (range && tKFPXScaledRange::isEqual(*range, known.range, status)) return known.index;
    return familyOf(*model).otherRangesIndex;
}

void getTerminalLabels(uint32_t mode, const tKFPXScaledRange* range, double excitation, tTerminalLabels& labels,
                       tStatus2& status)
{
    const int32_t index = getRangeIndex(mode, range, status);
    // Here an unknown mode is an error, unlike in `getRangeIndex`. The labels stay untouched then.
    if (index == noIndex) report(status, statuses::internalFault);
    if (status.isError()) return;

    const tTerminalLabels& row = terminalLabels[index];
    labels.positiveInput = row.positiveInput;
    labels.negativeInput = row.negativeInput;
    // Most rows have no fifth label, so this also clears one left from an earlier call.
    labels.fifth = row.fifth;
    if (excitation == 0) return;
    labels.positiveExcitation = row.positiveExcitation;
    labels.negativeExcitation = row.negativeExcitation;
}

void checkMeasurementType(tWideView channelName, uint32_t mode, int32_t usageType, tStatus2& status)
{
    const tModel* model = requireModel(mode, status);
    // An empty list allows any usage type here, so it must not reach `require`.
    if (!model || familyOf(*model).usageTypes.empty()) return;
    tConnection{channelName, *model}.require(attributes::aiUsageType, usageType, familyOf(*model).usageTypes, status);
}

tRequiredValues checkChannelConfiguration(tWideView channelName, uint32_t mode, const tChannelConfiguration& channel,
                                          tStatus2& status)
{
    const tModel* model = requireModel(mode, status);
    if (!model) return {};
    const tConnection connection{channelName, *model};
    // Families that complete a bridge skip the shunt check, so their shunt code is ignored. The
    // usage type isn't checked against the family's list on either way; that is left to
    // `checkMeasurementType`.
    if (!familyOf(*model).bridges.empty()) return checkBridge(connection, channel, status);
    checkShunt(connection, channel, status);
    return {};
}

}
