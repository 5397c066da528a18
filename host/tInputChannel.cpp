/*
 * Sets up one analog input of a task and converts its volts to the unit of its range. The choosing
 * functions write attributes to the task. learnRange later reads the range and the shunt or
 * excitation back, and derives the unit and the two factors on which fromVolts and describe rely.
 * Errors gather in the status that the constructor was given, while mere probes for an attribute
 * use one that is dropped.
 */
#include "tInputChannel.h"

#include "enumerations.h"
#include "kvkiwano/codeOf.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/tModuleAICaps.h"
#include "numbers/attributes.h"
#include "texts.h"

using namespace nKVEXL200;
using namespace nKVMRX100;

namespace
{

// Like the other lists, this holds positions in measurementTypes, which usageIsIn translates to
// usage types.
constexpr tUsageTypeList resistances{usagePosition::resistance, usagePosition::rtd, 6};

}

// Drops the status, so that a missing attribute is an answer here and not an error of the task.
bool tInputChannel::has(uint32_t id)
{
    return withDroppedStatus([&](tStatus2& dropped) { return _task.findAttribute(onChannels(_name), id, dropped); });
}

// Probes first, because the second search reports to the real status. A missing attribute counts
// as not set.
bool tInputChannel::isSet(uint32_t id)
{
    const iAttribute* attribute = has(id) ? _task.findAttribute(onChannels(_name), id, _status) : nullptr;
    return attribute && attribute->isSetByUser();
}

template <class T> T tInputChannel::get(uint32_t id)
{
    return _task.getAttribute(onChannels(_name), id, _status).convertTo<T>(_status);
}

// Leaves a user's value alone and passes silently over an attribute that the channel lacks.
void tInputChannel::set(uint32_t id, const nKVVLU100::iValue& value)
{
    if (has(id) && !isSet(id)) _task.setAttribute(onChannels(_name), id, value, _status);
}

bool tInputChannel::usageIsIn(const tUsageTypeList& positions)
{
    const auto usage = get<int32_t>(attributes::aiUsageType);
    return std::ranges::any_of(positions, [&](uint8_t at) { return measurementTypes[at].usageType == usage; });
}

// Chooses the first usage type that the channel offers, except for a plain voltage input. That lists currents first,
// but for a shunt that the user brings; its range is in volts either way.
void tInputChannel::chooseUsageType()
{
    // Compares the address of the list, not its content. Other lists need at least one entry.
    const uint8_t first =
        _caps.usageTypeList == &usageTypeLists::general ? usagePosition::voltage : (*_caps.usageTypeList)[0];
    _task.setAttribute(onChannels(_name), attributes::aiUsageType, measurementTypes[first].usageType, _status);
}

void tInputChannel::chooseExcitation()
{
    const bool isBridge = usageIsIn(usageTypeLists::bridge);
    // Once the user has given a value, the source and the kind of excitation are left alone too.
    if (!_ai.excitation || !(isBridge || usageIsIn(resistances)) || isSet(attributes::excitationValue)) return;
    // A bridge takes the first fixed value in volts, a resistance the first in another unit. If
    // none fits, nothing is set.
    for (const tExcitationCapsEntry* entry : _ai.excitation->supported)
        if (entry->kind == excitationKind::fixedValue && (entry->value.unit == rangeUnit::volts) == isBridge)
        {
            namespace kind = values::excitationVoltageOrCurrent;
            set(attributes::excitationSource, values::excitationSource::internal);
            set(attributes::excitationVoltageOrCurrent, isBridge ? kind::voltage : kind::current);
            return set(attributes::excitationValue, valueToDouble(entry->value));
        }
}

void tInputChannel::learnRange()
{
    // Both ends stay 0 then, which at and describe take as having no range.
    if (!has(attributes::aiRangeLow)) return;
    _low = get<double>(attributes::aiRangeLow);
    _high = get<double>(attributes::aiRangeHigh);
    const bool isBridge = usageIsIn(usageTypeLists::bridge);
    // Ranges of different units may have the same ends, so the usage tells which one is meant.
    const auto servesUsage = [&](int16_t unit) {
        if (unit == rangeUnit::amperes) return usageIsIn(usageTypeLists::current);
        return unit == rangeUnit::ohms ? isBridge || usageIsIn(resistances)
                                       : unit == rangeUnit::voltsPerVolt && isBridge;
    };
    // Volts serve no usage here, since _unit starts as volts and keeps that when nothing else
    // matches.
    for (const tKFPXScaledRange& range : _ai.ranges)
        if (hasLimits(range, _low, _high) && servesUsage(range.high.unit)) _unit = range.high.unit;

    // The current shows as volts across the shunt: with 250 ohms, 0.02 A gives 5 V, and 5 / 250
    // leads back to 0.02.
    if (_unit == rangeUnit::amperes && _ai.currentMeasurement) _voltsPerUnit = _ai.currentMeasurement->shuntResistance;
    if (_unit == rangeUnit::amperes || _unit == rangeUnit::volts || !_ai.excitation) return;
    const uint32_t forScaling = attributes::excitationValueForScaling;
    // For the other units the volts are taken relative to the excitation. A value that the user
    // gave for scaling goes before the one that is put out.
    _voltsPerUnit = get<double>(isSet(forScaling) ? forScaling : attributes::excitationValue);
    if (_unit == rangeUnit::ohms && isBridge) _completionOhms = get<double>(attributes::quarterBridgeResistance);
}

// With a completion resistor of 350 ohms, a ratio of 0 gives 350 / 0.5 - 350 = 350 ohms, and a
// ratio of -0.1 gives 350 / 0.4 - 350 = 525.
double tInputChannel::fromVolts(double volts) const
{
    const double value = volts / _voltsPerUnit;
    return _completionOhms == 0 ? value : _completionOhms / (value + 0.5) - _completionOhms;
}

// Needs learnRange before it, or the text ends after the usage type.
std::string tInputChannel::describe()
{
    constexpr std::pair<int16_t, const char*> symbols[] = {
        {rangeUnit::amperes, " A"}, {rangeUnit::ohms, " ohms"}, {rangeUnit::voltsPerVolt, " V/V"}};
    const auto usage = get<int32_t>(attributes::aiUsageType);
    std::string text(enumerationName(attributes::aiUsageType, usage));
    if (text.empty()) text = "usage type " + std::to_string(usage);
    if (_low == _high) return text;
    return text + " from " + rounded(_low) + " to " + rounded(_high) + codeOf(symbols, _unit, " V");
}
