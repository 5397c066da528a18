/*
 * Finds the terminals of simulated devices by name and walks along the rising edges of a task's
 * sample clock, where _from is the time from which edges still count.
 */
#include "taskTerminals.h"

#include "numbers/attributes.h"
#include "options.h"
#include "texts.h"

using namespace nSimulation;

tSimulatedTerminal* findTerminal(tSimulation& simulation, std::string_view fullName)
{
    // Searches behind the leading slash: "/rack1/te0/SampleClock" gives the device "rack1" and its
    // terminal "te0/SampleClock".
    const size_t slash = fullName.find('/', 1);
    if (!fullName.starts_with('/') || slash == fullName.npos) return nullptr;
    tDevice* device = simulation.findDevice("", widened(fullName.substr(1, slash - 1)));
    return device ? &terminalOf(*device, fullName.substr(slash + 1)) : nullptr;
}

// Time-outs are told in 32 bits of milliseconds, which end after 49 days, and the simulated clock after 53.
void checkDuration(uint64_t samples, double rate)
{
    constexpr double secondsOfDay = 86400, mostDays = 46;
    // For example, 1000000 samples at 0.1 per second take about 116 days and are refused.
    if (const double days = static_cast<double>(samples) / rate / secondsOfDay; days > mostDays)
        throw tWrongArguments{"the task would take " + rounded(days, 3) +
                              " days, and the simulated clock is good for " + rounded(mostDays)};
}

tSampleTicks::tSampleTicks(nKVEXL200::tTask& task, tSimulation& simulation, tStatus2& status)
    : _clock(findTerminal(simulation,
                          narrowed(task.getAttribute(nKVEXL200::onTiming(), attributes::sampleClockTerminal, status)
                                       .convertTo<tCaseInsensitiveWString>(status))))
{}

tEdges tSampleTicks::count(tTime until, uint64_t most) const
{
    // Without a clock there are no edges, so next answers nothing.
    return _clock ? _clock->signal().countEdges(tEdge::rising, _from, until, most) : tEdges();
}

std::optional<tTime> tSampleTicks::next(tTime until)
{
    const tEdges tick = count(until, 1);
    if (tick.count == 0) return {};
    // Moves just past the tick, or the next call would find it again.
    _from = tick.last + instant;
    return tick.last;
}

void tSampleTicks::skip(uint64_t ticks)
{
    // Skipping none must leave _from alone, as there is no last edge then.
    if (ticks != 0) _from = count(never, ticks).last + instant;
}
