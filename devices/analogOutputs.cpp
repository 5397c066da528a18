/*
 * Keeps for each converter a history of stretches, each a start time with a source of codes, and
 * searches it backwards for the code at a given time. `put` hands a fixed code to `follow`, so an
 * overruling holds off both alike. A planned overruling has to stay at the end, so `follow` takes
 * it off and `_planOverruling` adds it again.
 */
#include "analogOutputs.h"

#include "kvmiorlp/moduleCaps.h"
#include "simulatedProducts.h"

#include <cmath>

namespace nSimulation
{
namespace
{

struct tAnalogOutputs : iState
{
    void deviceWasReset() override
    {
        for (auto& [index, output] : byIndex) output.put(0);
    }

    std::map<uint32_t, tAnalogOutput> byIndex;
};

}

// With -10 to 10 V and 16 bits, one code weighs 20 / 65536 V, about 0.3 mV.
tAnalogOutput::tAnalogOutput(double low, double high, uint32_t bits)
    : _weight((high - low) / std::exp2(bits)), _bits(bits), _isSigned(low < 0)
{}

int32_t tAnalogOutput::codeAt(tTime time) const
{
    auto stretch = std::ranges::upper_bound(_history, time, {}, &std::pair<tTime, tCodeSource>::first);
    while (stretch != _history.begin())
    {
        // A source without a code yet passes the question to the stretch before it, but for the
        // moment of the takeover. If a task takes over at 5 and has no code at 7, the answer is
        // what the earlier source gave at 5.
        const auto& [from, source] = *--stretch;
        if (const std::optional<int32_t> code = source(time)) return *code;
        time = from;
    }
    return 0;
}

int32_t tAnalogOutput::codeOf(uint32_t sample) const
{
    // Shifting up and down again drops the high bits, and the signed shift copies the sign bit
    // down. With 16 bits, 0x1FFFF becomes -1, or 65535 without a sign.
    const uint32_t unused = 32 - _bits;
    return _isSigned ? static_cast<int32_t>(sample << unused) >> unused
                     : static_cast<int32_t>(sample << unused >> unused);
}

void tAnalogOutput::put(uint32_t sample)
{
    follow([code = codeOf(sample)](tTime) { return code; });
}

void tAnalogOutput::follow(tCodeSource source)
{
    // While the output is overruled, new codes don't reach it. One that is planned is put behind them again.
    if (_overruledFrom <= now()) return;
    if (_overruledFrom != never) _history.pop_back();
    _history.emplace_back(now(), std::move(source));
    _planOverruling();
}

void tAnalogOutput::overrule(tTime from, uint32_t sample)
{
    if (_overruledFrom != never && _overruledFrom > now()) _history.pop_back();
    // A time in the past becomes now, so codes that have already gone out stay and the history
    // keeps its order.
    _overruledFrom = std::max(from, now());
    _overrulingCode = codeOf(sample);
    _planOverruling();
}

// The overruling is the last stretch, and the only one that may lie in the future.
void tAnalogOutput::_planOverruling()
{
    if (_overruledFrom != never)
        _history.emplace_back(_overruledFrom, [code = _overrulingCode](tTime) { return code; });
    noteSignalChange();
}

tAnalogOutput& analogOutputOf(tDevice& module, uint32_t channelIndex)
{
    const nKVMRX100::tModuleAOCaps* ao = productOf(module) ? productOf(module)->aoCaps.module : nullptr;
    const bool exists = ao && channelIndex < ao->channelCount;
    const nKVMRX100::tLimits limits = exists ? ao->outputLimits : nKVMRX100::tLimits();
    auto& outputs = module.states.get<tAnalogOutputs>().byIndex;
    return outputs.try_emplace(channelIndex, limits.low, limits.high, exists ? ao->resolution : 16).first->second;
}

tAnalogOutput& analogOutputOf(tDevice& module, std::string_view channel)
{
    if (const nKVMRX100::tProductDescriptor* product = productOf(module); product && product->channelCaps)
        for (const nKVMRX100::tChannelCaps& caps : product->channelCaps->analogOutput)
            if (isSameName(channel, caps.name)) return analogOutputOf(module, static_cast<uint32_t>(caps.index));
    return analogOutputOf(module, UINT32_MAX);
}

tAnalogSignal wiredTo(const tAnalogOutput& output)
{
    return [&output](double seconds) { return output.valueAt(timeOf(seconds)); };
}

}
