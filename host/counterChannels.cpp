/*
 * Works out which terminals a counter listens on, and puts square waves there. The usage of the
 * counter is read first, because a table leads from it to the attributes that name the terminals.
 * Describing a counter and feeding it share this lookup, so both need a task whose usage and
 * terminals are settled. Feeding first gathers one wave per terminal, and touches the simulation
 * only when no two counters disagree.
 */
#include "counterChannels.h"

#include "enumerations.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "options.h"
#include "taskTerminals.h"
#include "texts.h"

using namespace attributes;
using namespace nKVEXL200;
using namespace nSimulation;

namespace
{

namespace usageType = values::usageTypeCI;

// The attribute that names the terminal, for each usage. Where a usage has two, the signal of the first leads.
constexpr std::pair<int32_t, uint32_t> terminalAttributes[] = {
    {usageType::countEdges, countInputTerminal},
    {usageType::frequency, frequencyTerminal},
    {usageType::period, periodTerminal},
    {usageType::dutyCycle, dutyCycleTerminal},
    {usageType::pulseWidth, pulseWidthTerminal},
    {usageType::semiPeriod, semiPeriodTerminal},
    {usageType::twoEdgeSeparation, twoEdgeSeparationFirstTerminal},
    {usageType::twoEdgeSeparation, twoEdgeSeparationSecondTerminal},
    {usageType::angularPosition, positionATerminal},
    {usageType::angularPosition, positionBTerminal},
    {usageType::linearPosition, positionATerminal},
    {usageType::linearPosition, positionBTerminal},
    {usageType::angularVelocity, velocityATerminal},
    {usageType::angularVelocity, velocityBTerminal},
    {usageType::linearVelocity, velocityATerminal},
    {usageType::linearVelocity, velocityBTerminal}};

int32_t usageOf(tTask& task, tWideView channel, tStatus2& status)
{
    return task.getAttribute(onChannels(channel), ciUsageType, status).convertTo<int32_t>(status);
}

// Answers full names such as "/mod1/PFI0". A name without a device is one of the channel's own device.
std::vector<std::string> terminalsOf(tTask& task, tWideView channel, tStatus2& status)
{
    const int32_t usage = usageOf(task, channel, status);
    const std::string channelName = narrowed(channel), device = channelName.substr(0, channelName.find('/'));
    std::vector<std::string> names;
    // Keeps the order of the table, on which feedCounters relies: the place of a terminal in the
    // list sets the phase of its wave.
    for (const auto& [served, id] : terminalAttributes)
    {
        if (served != usage) continue;
        const std::string name =
            narrowed(task.getAttribute(onChannels(channel), id, status).convertTo<tCaseInsensitiveWString>(status));
        // For mod1/ctr0, PFI0 becomes /mod1/PFI0. feedCounters uses these names as keys, so a
        // shared terminal has to be spelled the same for each counter.
        names.push_back(name.starts_with('/') ? name : "/" + device + "/" + name);
    }
    return names;
}

}

bool namesCounters(std::string_view names)
{
    // Without a slash, find gives npos, which wraps to 0 when 1 is added, so the whole name is
    // looked at.
    const std::string_view local = names.substr(names.find('/') + 1);
    return local.starts_with("ctr") || local.starts_with("_ctr");
}

void tCounterChannel::chooseDefaults(tTask& task, tStatus2& status) const
{
    if (usageOf(task, name, status) != usageType::countEdges) return;
    // When no attribute is found, or the user has set the direction, the task stays as it is.
    const iAttribute* direction = task.findAttribute(onChannels(name), countDirection, status);
    if (direction && !direction->isSetByUser())
        task.setAttribute(onChannels(name), countDirection, values::countDirection::up, status);
}

std::string tCounterChannel::describe(tTask& task, tStatus2& status) const
{
    std::string terminals;
    for (const std::string& terminal : terminalsOf(task, name, status))
        terminals += (terminals.empty() ? " on " : " and ") + terminal;
    return std::string(enumerationName(ciUsageType, usageOf(task, name, status))) + terminals;
}

void feedCounters(std::span<tCounterChannel* const> counters, tTask& task, tSimulation& simulation, tStatus2& status)
{
    // The simulation looks at each pulse of an encoder by itself, which would take minutes at higher frequencies.
    constexpr double highestOfEncoder = 1e6;
    // Refers to the counter instead of copying its frequency, because gather may still change that
    // at the counter's second terminal.
    struct tWave
    {
        const tCounterChannel* counter;
        // The delay in quarters of a period: 1 for a counter's first terminal, 2 for its second.
        size_t quarters;
    };
    std::map<std::string, tWave> waves;
    const auto gather = [&](tCounterChannel& counter) {
        const std::vector<std::string> terminals = terminalsOf(task, counter.name, status);
        bool isSettled = counter.isChosen;
        for (size_t i = 0; i < terminals.size() && !status.isError(); ++i)
        {
            // An existing entry stays untouched, so a shared terminal keeps the counter and the
            // phase that came first.
            const tWave& present = waves.try_emplace(terminals[i], tWave{&counter, i + 1}).first->second;
            const tCounterChannel& other = *present.counter;
            if (&other == &counter) continue;
            if (isSettled && other.frequency != counter.frequency)
                throw tWrongArguments{"the signals of " + narrowed(other.name) + " and " + narrowed(counter.name) +
                                      " differ, but both come on " + terminals[i]};
            counter.frequency = other.frequency;
            isSettled = true;
        }
        // Checked after the sharing, so that a frequency taken over from another counter is held
        // to the limit too.
        if (terminals.size() > 1 && counter.frequency > highestOfEncoder)
            throw tWrongArguments{"the signal of " + narrowed(counter.name) +
                                  ", a pair of square waves, has at most 1 MHz"};
    };
    // Chosen frequencies claim their terminals first. If ctr0 has the default of 1000 and ctr1 on
    // the same terminal was given 5000, ctr0 takes over 5000. In the order of the list, ctr0 would
    // claim the terminal with 1000 and ctr1 would be refused.
    for (const bool isChosen : {true, false})
        for (tCounterChannel* counter : counters)
            if (counter->isChosen == isChosen) gather(*counter);

    // All waves count from one instant. Asking the clock for each would shift the two signals of
    // an encoder against each other.
    const tTime start = now();
    for (const auto& [name, wave] : waves)
    {
        const double frequency = wave.counter->frequency;
        tSimulatedTerminal* terminal = findTerminal(simulation, name);
        // A frequency of 0 leaves the terminal without a signal, and must not reach the division
        // below.
        if (!terminal || status.isError() || frequency == 0) continue;
        // At 1000 Hz the delay is 0.25 ms for a first terminal and 0.5 ms for a second.
        terminal->apply(squareWave(frequency, start + timeOf(static_cast<double>(wave.quarters) / 4 / frequency)));
    }
}
