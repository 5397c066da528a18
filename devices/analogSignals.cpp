/*
 * Remembers which signal each input had from which time on, and evaluates the one that applies to
 * the time asked for. `analogInputOf` makes an input at its first use and gives it a default
 * signal at once, so no input it hands out has an empty history, which `valueAt` relies on.
 * `setSignal` adds to that history, while `setConverterErrors` changes the errors for all times.
 */
#include "analogSignals.h"

#include "kvmiorlp/inputConstants.h"
#include "simulatedProducts.h"

#include <cmath>
#include <numbers>

namespace nSimulation
{
namespace
{

using namespace nKVMRX100;

struct tAnalogInputs : iState
{
    std::map<std::string, tAnalogInput> byName;
};

// What a module measures on its internal channels: its calibration reference, and the voltage of its temperature
// sensor.
constexpr std::pair<std::string_view, double> internalVoltages[] = {{"_calref_vs_aignd", 5},
                                                                    {"_boardTempSensor_vs_aignd", 0.73}};

const tChannelCaps* findChannel(tChannelList channels, std::string_view name)
{
    const auto found = std::ranges::find_if(channels, [&](auto& channel) { return isSameName(name, channel.name); });
    return found == channels.end() ? nullptr : &*found;
}

// Gives each input a sine of its own frequency within its widest range, so that a reader can tell channels apart.
tAnalogSignal defaultSignal(const tProductDescriptor* product, std::string_view name)
{
    for (const auto& [internalName, volts] : internalVoltages)
        if (isSameName(name, internalName)) return constant(volts);
    const bool hasInputs = product && product->aiCaps.module;
    const tChannelCaps* channel = hasInputs ? findChannel(product->channelCaps->analogInput, name) : nullptr;
    if (!channel) return constant(0);

    // The sine fills the middle half of the range: -10 to 10 gives an offset of 0 and an amplitude
    // of 5. Adding 1 to the index keeps the first channel from standing still, so index 0 gets 10
    // Hz and index 3 gets 40 Hz.
    const tKFPXScaledRange& range = product->aiCaps.module->ranges[0];
    const double low = valueToDouble(range.low), high = valueToDouble(range.high);
    return sine((low + high) / 2, (high - low) / 4, 10 * (channel->index + 1));
}

}

tAnalogSignal constant(double value)
{
    return [value](double) { return value; };
}

tAnalogSignal sine(double offset, double amplitude, double frequency, double startSeconds)
{
    return [=](double seconds) {
        return offset + amplitude * std::sin(2 * std::numbers::pi * frequency * (seconds - startSeconds));
    };
}

void setSignal(tDevice& module, std::string_view channel, tAnalogSignal signal)
{
    // A new input gets its default signal first, and this one goes behind it. When both begin at
    // the same time, the later entry wins.
    analogInputOf(module, channel).continueWith(std::move(signal));
}

void setConverterErrors(tDevice& module, std::string_view channel, const tConverterErrors& errors)
{
    const tProductDescriptor* product = productOf(module);
    if (!product || !product->aiCaps.module) return;
    // With shared errors the name of the channel isn't looked at, and inputs that nobody has used
    // yet are made here to take them. Otherwise a name that isn't among the analog inputs changes
    // nothing.
    if (sharesInputConstants(*product->aiCaps.module))
        for (const tChannelList channels : {product->channelCaps->analogInput, product->channelCaps->internalInput})
            for (const tChannelCaps& each : channels) analogInputOf(module, nameOf(each)).errors = errors;
    else if (findChannel(product->channelCaps->analogInput, channel))
        analogInputOf(module, channel).errors = errors;
    noteSignalChange();
}

double tAnalogInput::valueAt(tTime time) const
{
    // The search runs from the newest stretch and stops at the oldest even if that begins later,
    // so a time before the first use still gets a value. With stretches from 2 and 5, time 5 takes
    // the second, and times 4 and 1 take the first.
    auto stretch = _history.rbegin();
    while (stretch + 1 != _history.rend() && stretch->first > time) ++stretch;
    return stretch->second(secondsOf(time));
}

void tAnalogInput::continueWith(tAnalogSignal signal)
{
    _history.emplace_back(now(), std::move(signal));
    noteSignalChange();
}

tAnalogInput& analogInputOf(tDevice& module, std::string_view channel)
{
    const auto [entry, isNew] = module.states.get<tAnalogInputs>().byName.try_emplace(lowerCase(channel));
    if (isNew) entry->second.continueWith(defaultSignal(productOf(module), channel));
    return entry->second;
}

}
