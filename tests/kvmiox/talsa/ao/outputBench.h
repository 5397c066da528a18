// For tests of when an analog output changes: it is given a staircase of 1, 2, 3 ... volts.
#pragma once

#include "analogOutputs.h"
#include "fixtures/chassisKinds.h"
#include "fixtures/timingCases.h"
#include "fixtures/triggeredTasks.h"

#include <cmath>
#include <numeric>

// Shared helpers for tests that play a waveform on a simulated output and then find out when each
// voltage appeared. tOutputTask opens a channel's limits to nearly the full converter range, and
// tOutputBench starts such a task, moves simulated time forward and reads the output back. Its
// times count from zero, which restartWatch and start set, so one of them has to run first unless
// the test assigns zero itself.
inline constexpr const char* fourOutputs = "kMOD-Q190";
inline constexpr const char* deltaSigmaOutputs = "kMOD-Q188 (BNC)";

using tLevels = std::vector<double>;
using tTimes = std::vector<double>;

inline const tSettings startAtPFI0{{attributes::startTriggerType, values::triggerType::digitalEdge},
                                   {attributes::startTriggerDigitalSource, u"PFI0"}};
inline const tSettings pauseByPFI1{{attributes::pauseTriggerType, values::triggerType::digitalLevel},
                                   {attributes::pauseTriggerDigitalSource, u"PFI1"}};
inline constexpr int32_t onDemand = values::sampleTimingType::onDemand;
inline constexpr int32_t singlePoints = values::acquisitionType::hardwareTimedSinglePoint;

inline tLevels staircase(size_t steps)
{
    tLevels levels(steps);
    std::iota(levels.begin(), levels.end(), 1);
    return levels;
}

// Its channels may use the whole range of their converters.
struct tOutputTask : tTestTask
{
    explicit tOutputTask(tWideView channels) { add(channels); }

    // Sets the limits of every channel in the task again, not just of the added ones, so limits
    // that a test chose before are overwritten.
    tOutputTask& add(tWideView channels)
    {
        tTestTask::add(channels);
        for (const auto* channel : task.channels())
        {
            const tScope scope = onChannels(channel->name);
            // A range of 10 V gives limits of -9.9 and 9.9. The low limit mirrors the high one, so
            // the range is taken to be symmetrical about zero.
            const auto limit = peek<double>(scope, attributes::dacRangeHigh) * 0.99;
            set(scope, attributes::aoMinimum, -limit).set(scope, attributes::aoMaximum, limit);
        }
        return *this;
    }
};

// Times are milliseconds since the last call of start or restartWatch.
struct tOutputBench : tTestBench
{
    using tTestBench::tTestBench;

    // Committing takes time.
    void restartWatch(tTestTask& task)
    {
        task.commit();
        zero = nSimulation::now();
    }

    // The samples are written before the commit, and zero is taken between commit and start, so
    // that neither delays the measured steps.
    void start(tTestTask& task, const tSamples& samples)
    {
        restartWatch(task.write(samples));
        task.start();
    }

    nSimulation::tTime at(double milliseconds) const { return zero + nSimulation::timeOf(milliseconds / 1000); }
    void runUntil(double milliseconds) { nSimulation::waitUntil(at(milliseconds)); }

    // The edges become absolute times here, so a later restartWatch doesn't move them.
    void applyEdges(std::string_view terminal, const tTimes& times, bool startsHigh = false)
    {
        std::vector<nSimulation::tTime> edges;
        for (const double time : times) edges.push_back(at(time));
        nSimulation::terminalOf(device("rack1"), terminal).apply(nSimulation::edgesAt(edges, startsHigh));
    }

    // To a tenth of a volt.
    tLevels levelsAt(const tTimes& times, const char* module = "mod1", const char* channel = "ao0")
    {
        // The last time decides how far the simulation runs, so the list may not be empty and its
        // last entry should be the latest.
        runUntil(times.back());
        tLevels levels;
        for (const double time : times)
            levels.push_back(std::round(analogOutputOf(device(module), channel).valueAt(at(time)) * 10) / 10);
        return levels;
    }

    // When the output took each step of a staircase, to a microsecond. Those that it hasn't taken in time are missing.
    tTimes stepTimes(double until, const char* module = "mod1")
    {
        runUntil(until);
        const nSimulation::tAnalogOutput& output = analogOutputOf(device(module), "ao0");
        tTimes times;
        // The threshold for step n is n - 0.5. Three steps are found at 0.5, 1.5 and 2.5; the loop
        // ends at 3.5, which 3 volts do not exceed.
        for (double level = 0.5; output.valueAt(at(until)) > level; ++level)
        {
            double early = 0, late = until;
            // Bisection for the first moment above the threshold, which relies on the output never
            // falling before until. The bound of 1e-5 ms is 10 ns, well below the microsecond of
            // the result.
            while (late - early > 1e-5)
                (output.valueAt(at((early + late) / 2)) > level ? late : early) = (early + late) / 2;
            times.push_back(std::round(late * 1000) / 1000);
        }
        return times;
    }

    nSimulation::tTime zero{};
};
