/*
 * Picks the excitation for a measurement from a table of entries, and works out the factor by
 * which it scales the signal. In coerceExcitation, measurements that are never fed get the entry
 * for none. For the others the table is narrowed to candidates, and the user's source, unit and
 * value select one of them. A request that no candidate meets is refused along with what would be
 * allowed. The outcome stays in _chosen and _scale, and verifyModuleExcitation compares _chosen
 * between channels, so it has to run after coerceExcitation.
 */
#include "kvmiox/ai/tAIExcitationSubExpert.h"

#include "kvkiwano/codeOf.h"
#include "kvkiwano/numbers.h"
#include "kvmiox/ai/tAllowedValues.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

namespace sources = values::excitationSource;
namespace quantities = values::excitationVoltageOrCurrent;
namespace idle = values::idleOutputBehavior;

using tEntry = tExcitationCapsEntry;
using tCandidates = decltype(tExcitationCaps::supported);

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tAIExcitationSubExpert";
constexpr uint32_t alwaysCurrentFed = 11; // The usagePosition of a measurement that needs a current.
constexpr std::pair<int32_t, int16_t> units[] = {{quantities::voltage, rangeUnit::volts},
                                                 {quantities::current, rangeUnit::amperes}};

bool isFixedIn(const tEntry* entry, int16_t unit)
{
    return entry->kind == excitationKind::fixedValue && entry->value.unit == unit;
}

// Each kind of rule compares its key with another property of the measurement: one of the two
// selectors in its caps, or its type index. A rule of an unknown kind excludes nothing.
bool applies(const tExcitationRestriction& rule, const tMeasurement& measurement)
{
    using enum tExcitationRestriction::tKind;
    switch (rule.kind)
    {
    case forFirstSelector: return rule.key == measurement.caps->excitationSelectors[0];
    case forSecondSelector: return rule.key == measurement.caps->excitationSelectors[1];
    case forUsageType: return rule.key == measurement.typeIndex;
    }
    return false;
}

// Answers what the module can feed for this measurement, in the order of the table.
tCandidates candidatesFor(const tExcitationCaps& caps, const tMeasurement& measurement)
{
    tCandidates candidates;
    for (const tEntry& entry : excitations::table)
    {
        // Entries are told apart by address, so the restrictions and the supported list have to
        // point into this same table. One rule that applies is enough to exclude an entry.
        const auto excludes = [&](const auto& rule) { return rule.entry == &entry && applies(rule, measurement); };
        if (caps.supported.contains(&entry) && std::ranges::none_of(caps.restrictions, excludes))
            candidates.append(&entry);
    }
    return candidates;
}

// Answers the module's limit for a unit, or without one the largest value that it offers.
double maximumOf(const tEntry* limit, const tCandidates& candidates)
{
    if (limit->kind != excitationKind::empty) return valueToDouble(limit->value);
    double largest = 0;
    for (const tEntry* entry : candidates) largest = std::max(largest, valueToDouble(entry->value));
    return largest;
}

// The nearest fixed value at or above the requested one for direction 1, at or below it for -1. Of equal ones the last
// is taken.
const tEntry* nearest(const tCandidates& candidates, int16_t unit, double requested, double direction)
{
    // Multiplying by the direction turns both searches into one for the smallest position that
    // isn't below the request. For direction -1, a request of 4 and the values 2.5, 3.3 and 10,
    // the positions are -2.5, -3.3 and -10. The first two aren't below -4, and the smaller of them
    // selects 3.3. If no value qualifies, the answer is null.
    const auto position = [&](const tEntry* entry) { return direction * valueToDouble(entry->value); };
    const tEntry* best = nullptr;
    for (const tEntry* entry : candidates)
        if (isFixedIn(entry, unit) && tTolerantDouble{position(entry)} >= direction * requested &&
            (!best || position(entry) <= position(best)))
            best = entry;
    return best;
}

}

void tAIExcitationSubExpert::initialize(const tModuleAICaps& ai, tMIOAttributeMap& map, tStatus2& status)
{
    _ai = &ai;
    map.addAttributes(attributeList(), status);
}

void tAIExcitationSubExpert::coerceExcitation(const tMeasurement& measurement, tStatus2& status)
{
    if (status.isError()) return;
    // A request that is refused must not leave the entry of an earlier call behind.
    _chosen = excitations::empty;
    // Only the default gives way to a current. A voltage that the user has set stays, and is
    // refused later if the module has no internal voltage to offer. This has to come before
    // chooseOffered, which derives the unit from the attribute.
    if (measurement.typeIndex == alwaysCurrentFed && voltageOrCurrent.userDesiredValue == quantities::voltage &&
        !voltageOrCurrent.isSetByUser())
        voltageOrCurrent.set(attributeState::setByExpert, quantities::current, status);

    const bool hasAccessories = _ai->accessoryPerChannel;
    const double shunt = _ai->currentMeasurement ? _ai->currentMeasurement->shuntResistance : 0;
    // Here the factor is the shunt's resistance: over 250 ohms, 0.02 A reaches the front end as 5
    // V. Modules with accessories don't take this way, because there the accessory decides whether
    // a shunt is present.
    if (_ai->currentMeasurement && measurement.kind == measurementClass::current && !hasAccessories &&
        hasOwnShunt(*measurement.caps))
        chooseNone({true, shunt, shunt}, status);
    else if (!_ai->excitation || (hasAccessories && measurement.kind == measurementClass::resistance))
        chooseNone({}, status);
    else
    {
        chooseOffered(measurement, status);
        // This replaces the factor that chooseOffered has just stored, so it has to come after it.
        if (hasAccessories && measurement.accessoryHasShunt()) _scale = {true, shunt, shunt};
    }

    checkIdleBehavior(status);
    markVerified(attributeList(), status);
}

void tAIExcitationSubExpert::chooseNone(tExcitationScale scale, tStatus2& status)
{
    _scale = scale;
    _chosen = excitations::none;
    value.setValueIfChanged(0, status);
}

void tAIExcitationSubExpert::chooseOffered(const tMeasurement& measurement, tStatus2& status)
{
    // The 0 stands for a quantity that isn't in the list of units.
    const int16_t unit = codeOf(units, voltageOrCurrent.userDesiredValue, 0);
    if (unit == 0) report(status, statuses::internalFault, sourceFile, 178);
    if (status.isError()) return;

    const tCandidates candidates = candidatesFor(*_ai->excitation, measurement);
    // With a single candidate and no value from the user, that candidate's value counts as the
    // request, so that a default which doesn't match it isn't refused.
    const bool hasNoChoice = candidates.size() == 1 && !isSet(value);
    const double requested = hasNoChoice ? valueToDouble(candidates[0]->value) : value.userDesiredValue;

    const tEntry* entry = nullptr;
    if (source.userDesiredValue == sources::internal)
        entry = chooseInternal(candidates, requested, unit, status);
    else if (source.userDesiredValue == sources::external && candidates.contains(excitations::external))
        entry = excitations::external;
    else if (source.userDesiredValue == sources::none && candidates.contains(excitations::none))
        entry = excitations::none;
    else
        refuseSource(candidates, status);
    if (!entry) return;

    _chosen = entry;
    // For an external source the table can't know the value, so the user's number is kept.
    // Otherwise the entry's own value replaces it.
    const double chosenValue = entry == excitations::external ? requested : valueToDouble(entry->value);
    value.setValueIfChanged(chosenValue, status);

    const bool isBridge = measurement.kind == measurementClass::bridge;
    if (isBridge && isSet(setting) && setting.userDesiredValue == 0)
        report(status, statuses::bridgeNeedsExcitation, sourceFile, 343);
    // A value that the user has given along with "none" feeds nothing.
    const double wanted = entry == excitations::none ? 0 : value.userDesiredValue;
    // If the user asks for 3 V and the module feeds 2.5 V, requested is 3 and coerced is 2.5.
    // Other kinds of measurement get these numbers too, but with scalesRange false.
    _scale = {isBridge || measurement.kind == measurementClass::resistance, wanted, chosenValue};
    // A value given for scaling takes the place of both numbers, so the difference between request
    // and outcome disappears from the factor.
    if (isSet(valueForScaling)) _scale.requested = _scale.coerced = valueForScaling.getValue(status);
}

// Finds the module's own source for a value. It is rounded down, to spare the sensor. Only currents from a threshold on
// are rounded up.
const tEntry* tAIExcitationSubExpert::chooseInternal(const tCandidates& candidates, double requested, int16_t unit,
                                                     tStatus2& status) const
{
    const tExcitationCaps& caps = *_ai->excitation;
    const bool offersNone = candidates.contains(excitations::none);
    const bool offersUnit =
        std::ranges::any_of(candidates, [&](const tEntry* entry) { return isFixedIn(entry, unit); });
    // A module that offers nothing but none passes this check with either unit, so that a request
    // of 0 can still succeed below.
    if (!offersUnit && !(offersNone && candidates.size() == 1))
    {
        refuseUnit(candidates, status);
        return nullptr;
    }

    const bool isCurrent = unit == rangeUnit::amperes;
    const tTolerantDouble wanted{requested};
    const tEntry* entry = nullptr;
    // A request of 0 means no excitation, and is refused if none isn't offered. A negative one
    // meets neither branch and is refused too.
    if (wanted == 0.0)
        entry = offersNone ? excitations::none : nullptr;
    else if (wanted > 0.0 && wanted <= maximumOf(isCurrent ? caps.currentLimit : caps.voltageLimit, candidates))
    {
        // With currents of 0.001 and 0.004 A and a threshold of 0.001 A, a request of 0.003 A
        // gives 0.004 A. If there is nothing above the request but it is within the limit, the
        // search below still rounds it down.
        if (isCurrent && caps.currentThreshold != excitations::empty &&
            wanted >= valueToDouble(caps.currentThreshold->value))
            entry = nearest(candidates, unit, requested, 1);
        if (!entry) entry = nearest(candidates, unit, requested, -1);
    }
    if (!entry) refuseValue(candidates, unit, status);
    return entry;
}

void tAIExcitationSubExpert::refuseSource(const tCandidates& candidates, tStatus2& status) const
{
    tAllowedValues<int32_t> allowed;
    for (const tEntry* entry : candidates)
    {
        if (entry->kind == excitationKind::empty) report(status, statuses::internalFault, sourceFile, 542);
        // None is listed under internal as well, because chooseInternal answers it for a value of
        // 0.
        allowed.add(entry->kind == excitationKind::external ? sources::external : sources::internal);
        if (entry->kind == excitationKind::none) allowed.add(sources::none);
    }
    allowed.refuse(source.getID(), source.userDesiredValue, sourceFile, 557, status);
}

void tAIExcitationSubExpert::refuseUnit(const tCandidates& candidates, tStatus2& status) const
{
    tAllowedValues<int32_t> allowed;
    for (const auto& [quantity, unit] : units)
        for (const tEntry* entry : candidates)
            if (isFixedIn(entry, unit)) allowed.add(quantity);
    allowed.refuse(voltageOrCurrent.getID(), voltageOrCurrent.userDesiredValue, sourceFile, 597, status);
}

void tAIExcitationSubExpert::refuseValue(const tCandidates& candidates, int16_t unit, tStatus2& status) const
{
    tAllowedValues<double> allowed;
    // None belongs in the list whatever the unit, since a request of 0 selects it.
    for (const tEntry* entry : candidates)
        if (isFixedIn(entry, unit) || entry == excitations::none) allowed.add(valueToDouble(entry->value));
    allowed.refuse(value.getID(), value.userDesiredValue, sourceFile, 632, status);
}

// A module without "none" among its sources can't switch the excitation off while no task runs.
void tAIExcitationSubExpert::checkIdleBehavior(tStatus2& status) const
{
    const tExcitationCaps* caps = _ai->excitation;
    // A list that holds only none doesn't count, as there is no excitation to switch off.
    const bool canSwitchOff = caps && caps->supported.size() > 1 && caps->supported.contains(excitations::none);
    if (!canSwitchOff && idleBehavior.userDesiredValue == idle::off)
        report(status, statuses::valueOutOfRange, sourceFile, 379)
            .discreteRangeError(idleBehavior.getID(), idle::off, std::array{idle::leftOn});
}

void tAIExcitationSubExpert::verifyModuleExcitation(bool isFirst, const tEntry*& common, tStatus2& status) const
{
    if (status.isError()) return;
    // If each channel has its own excitation, the common entry simply follows the current channel,
    // and the comparison below can't fail. Otherwise the first channel has to be passed with
    // isFirst, because the common entry is read through its pointer later on.
    if (isFirst || (_ai->excitation && _ai->excitation->perChannel)) common = _chosen;
    if (!_ai->excitation || common == _chosen) return;

    auto explanation = report(status, statuses::excitationsDiffer, sourceFile, 432).conflictingSettings();
    // Only settings that differ are named: source and value together, and the quantity if the
    // units aren't the same.
    if (common->kind != _chosen->kind || tTolerantDouble{valueToDouble(common->value)} != valueToDouble(_chosen->value))
        explanation.setting(source.getID(), source.userDesiredValue).setting(value.getID(), value.userDesiredValue);
    if (common->value.unit != _chosen->value.unit)
        explanation.setting(voltageOrCurrent.getID(), voltageOrCurrent.userDesiredValue);
}

}
