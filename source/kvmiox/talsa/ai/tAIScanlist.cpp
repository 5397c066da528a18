/*
 * Keeps the channels of a module and answers for them as a group. Questions about the ADC timing
 * mode go to one reference channel, whereas setting a mode writes to the whole list. Reading goes
 * from timingMode, which finds the attribute, to getADCTimingModeCode, which turns its value into
 * a code of the module's capabilities.
 */
#include "kvmiox/talsa/ai/tAIScanlist.h"

#include "kvmiorlp/timingModes.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

// Defined here because the header only declares the channel class, and the unique_ptrs in the list
// need it complete to destroy their channels.
tAIScanlist::tAIScanlist() = default;

// A channel that goes may have the task remove its companion from this very list.
tAIScanlist::~tAIScanlist()
{
    while (!empty()) take(size() - 1);
}

std::unique_ptr<tAIScanlist::tChannel> tAIScanlist::take(size_t place)
{
    // The channel leaves its place before the place is erased, so its destructor runs later, on a
    // list that has closed the gap. The place must be below size().
    std::unique_ptr<tChannel> taken = std::move(channels[place]);
    channels.erase(channels.begin() + place);
    return taken;
}

tAIScanlist::tChannel* tAIScanlist::getReferenceChannel(tStatus2& status) const
{
    if (empty()) report(status, statuses::emptyScanList, "source\\kvmiox\\ai\\tAIScanlist", 109);
    for (const auto& channel : channels)
        if (valueOfAttribute<uint32_t>(*channel, attributes::takesPartInChannelChecks, status)) return channel.get();
    return status.isError() ? nullptr : &front();
}

bool tAIScanlist::autoZeroesOnce(tStatus2& status) const
{
    return std::ranges::any_of(
        channels, [&](const auto& channel) { return channel->computeAutoZeroModeCode(status) == autoZeroCode::once; });
}

uint32_t tAIScanlist::getConversionCount(tStatus2& status) const
{
    const auto convertsInEveryScan = [&](const auto& channel) { return !channel->isCompanionChannelNeeded(status); };
    // If one of three channels answers true to isCompanionChannelNeeded, the count is 2 when the
    // ground is read once, and 3 otherwise.
    const size_t count =
        autoZeroesOnce(status) ? static_cast<size_t>(std::ranges::count_if(channels, convertsInEveryScan)) : size();
    return static_cast<uint32_t>(std::max<size_t>(count, 1));
}

tEnumAttribute* tAIScanlist::timingMode(tStatus2& status) const
{
    // getReferenceChannel reports an error for an empty list, which here only means that there is
    // no mode, so emptiness is tested first.
    tChannel* reference = empty() ? nullptr : getReferenceChannel(status);
    return reference ? optionalAttribute<int32_t>(*reference, attributes::adcTimingMode, status) : nullptr;
}

int32_t tAIScanlist::getADCTimingModeCode(const std::optional<tTimingModes>& modes, tValue which,
                                          tStatus2& status) const
{
    tEnumAttribute* mode = modes ? timingMode(status) : nullptr;
    if (!mode) return adcModeCode::none;
    const int32_t value = which == tValue::current ? mode->getValue(status) : mode->userDesiredValue;
    if (value != values::adcTimingMode::custom) return enumValueToCapsIndex(value, status);

    // The index counts from 1, so 2 picks entries[1]. Zero, as from a channel without the
    // attribute, is reported before it could be used as a place.
    const uint32_t index = getADCTimingModeIndex(status);
    if (index == 0 || index > modes->entries.size()) report(status, statuses::capabilityEntryNotFound);
    return status.isError() ? adcModeCode::none : modes->entries[index - 1].mode;
}

uint32_t tAIScanlist::getADCTimingModeIndex(tStatus2& status) const
{
    tChannel* reference = empty() ? nullptr : getReferenceChannel(status);
    auto* index = reference ? optionalAttribute<uint32_t>(*reference, attributes::adcTimingModeIndex, status) : nullptr;
    return index ? index->getValue(status) : 0;
}

bool tAIScanlist::hasADCTimingMode(tStatus2& status) const
{
    const tEnumAttribute* mode = timingMode(status);
    return mode && isSet(*mode);
}

bool tAIScanlist::isADCTimingModeSet(tStatus2& status) const
{
    const tEnumAttribute* mode = timingMode(status);
    return mode && mode->isSetByUser();
}

void tAIScanlist::setADCTimingMode(int32_t code, uint32_t index, tStatus2& status) const
{
    const int32_t value = capsIndexToEnumValue(code, status);
    for (const auto& channel : channels)
    {
        setCurrentValue<int32_t>(*channel, attributes::adcTimingMode, value, status);
        if (auto* place = optionalAttribute<uint32_t>(*channel, attributes::adcTimingModeIndex, status))
            place->setValueIfChanged(index, status);
    }
}

}
