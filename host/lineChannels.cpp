/*
 * Maps between the value of a digital channel and the levels of its whole module, and feeds
 * signals to lines step by step. A feed combines its signals into one set of levels per module.
 * Looking up a fed value and putting steps onto the lines use the same calculation, so what is
 * expected matches what was applied. The start and the step length have to be set before either.
 */
#include "lineChannels.h"

#include "kvaqxfu/channelNames.h"
#include "numbers/others.h"
#include "simulatedProducts.h"
#include "texts.h"

#include <cmath>

using namespace nSimulation;

uint32_t tLineChannel::valueOf(uint32_t levels) const
{
    uint32_t value = 0, position = 0;
    for (const uint32_t line : linesIn(lines)) value |= (levels >> line & 1) << position++;
    return value;
}

uint32_t tLineChannel::levelsOf(uint32_t value) const
{
    uint32_t levels = 0, position = 0;
    for (const uint32_t line : linesIn(lines)) levels |= (value >> position++ & 1) << line;
    return levels;
}

void tLineChannel::addTo(nKVEXL200::tTask& task, int32_t type, tStatus2& status) const
{
    const std::u16string text = widened(name);
    task.createChannels(text, {.type = type, .name = text, .asOneChannel = true}, status);
}

std::optional<tLineChannel> findLines(tSimulation& simulation, const std::string& name)
{
    tStatus2 parsing;
    std::optional<tLineChannel> found;
    for (const tCaseInsensitiveWString& one : nKVTAI100::parseColonSyntaxStringToVectorW(widened(name), parsing))
    {
        tCaseInsensitiveWString deviceName, local;
        nKVTAI100::parseNameToComponentsW(one, deviceName, local, parsing);
        tDevice* device = simulation.findDevice("", deviceName.units());
        // One name that isn't a port or line of a digital module makes the whole text no line
        // channel, even after others were found.
        if (!device || !productOf(*device)->dioCaps.module || !local.startsWith(u"port")) return {};
        if (!found) found = {name, &linesOf(*device), 0};
        uint32_t lines = 0;
        for (const nKVMRX100::tChannelCaps& channel : productOf(*device)->channelCaps->digital)
            if (local == channel.name)
            {
                lines = channel.isPort ? found->module->all() : 1u << channel.line;
                found->onlyPutsOut |= !channel.usageTypeList->contains(lineCapability::canInput);
            }
        if (lines == 0) found->missing = narrowed(one);
        found->lines |= lines;
    }
    return found;
}

uint32_t tLineFeed::levelsAt(const tModuleLines* module, double seconds) const
{
    uint32_t levels = 0;
    for (const auto& [channel, signal] : _signals)
    {
        if (channel.module != module) continue;
        // Limited before the conversion below, as a negative or too large double has no defined
        // value as uint32_t. On two lines, 5.6 rounds to 6 and ends as 3.
        const double value = std::clamp<double>(std::round(signal(seconds)), 0, channel.largest());
        // Clears the channel's lines first, so that a later signal can also pull a line low.
        levels = (levels & ~channel.lines) | channel.levelsOf(static_cast<uint32_t>(value));
    }
    return levels;
}

void tLineFeed::begin(tTime start, double secondsPerScan)
{
    _start = start;
    _secondsPerStep = secondsPerScan;
}

uint64_t tLineFeed::stepAt(tTime time) const
{
    // Times up to the start belong to step 0. With steps of 1 ms, 2.7 ms after the start is step
    // 2.
    return _secondsPerStep > 0 && time > _start ? static_cast<uint64_t>(secondsOf(time - _start) / _secondsPerStep) : 0;
}

uint32_t tLineFeed::valueAt(const tLineChannel& channel, tTime time) const
{
    // Goes through the levels of the whole module, because a later signal may have replaced some
    // of this channel's lines.
    return channel.valueOf(levelsAt(channel.module, static_cast<double>(stepAt(time)) * _secondsPerStep));
}

void tLineFeed::apply(uint64_t firstStep, uint64_t count)
{
    // A set, so that a module with several signals gets its combined steps once.
    std::set<tModuleLines*> modules;
    for (const auto& entry : _signals) modules.insert(entry.first.module);
    for (tModuleLines* module : modules)
    {
        std::vector<std::pair<tTime, uint32_t>> steps;
        for (uint64_t step = firstStep; step < firstStep + count; ++step)
        {
            const double seconds = static_cast<double>(step) * _secondsPerStep;
            steps.emplace_back(_start + timeOf(seconds), levelsAt(module, seconds));
        }
        module->apply(steps);
    }
}
