// The terminals of simulated devices on which a task measures or ticks.
#pragma once

#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"
#include "sim/terminals.h"

// Finds a terminal by its full name, such as "/rack1/te0/SampleClock". Answers null when there is no such device.
nSimulation::tSimulatedTerminal* findTerminal(nSimulation::tSimulation&, std::string_view fullName);

// Throws `tWrongArguments` for a task that outlasts the simulated clock.
void checkDuration(uint64_t samples, double rate);

// The ticks of a task's sample clock, each of which takes a scan or puts one out.
class tSampleTicks
{
public:
    // Counts from now on. The task has to be committed.
    tSampleTicks(nKVEXL200::tTask&, nSimulation::tSimulation&, tStatus2&);

    // Counts the ticks until a time. That may lie in the future: the present signals tell what will come.
    nSimulation::tEdges count(nSimulation::tTime until, uint64_t most = nSimulation::countless) const;
    // Answers the first tick that hasn't been answered or skipped yet.
    std::optional<nSimulation::tTime> next(nSimulation::tTime until);
    void skip(uint64_t ticks);

private:
    const nSimulation::tSimulatedTerminal* _clock;
    nSimulation::tTime _from = nSimulation::now();
};
