// The terminals of simulated devices that a task measures or ticks on.
#pragma once

#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"
#include "sim/terminals.h"

// By its full name, such as "/rack1/te0/SampleClock". Null when there is no such device.
nSimulation::tSimulatedTerminal* findTerminal(nSimulation::tSimulation&, std::string_view fullName);

// The ticks of a task's sample clock: each takes a scan, or puts one out.
class tSampleTicks
{
public:
    // Of a committed task, from now on.
    tSampleTicks(nKVEXL200::tTask&, nSimulation::tSimulation&, tStatus2&);

    // What the signals of now will bring counts too.
    nSimulation::tEdges count(nSimulation::tTime until, uint64_t most = nSimulation::countless) const;
    // The first that hasn't been answered or skipped yet.
    std::optional<nSimulation::tTime> next(nSimulation::tTime until);
    void skip(uint64_t ticks);

private:
    const nSimulation::tSimulatedTerminal* _clock;
    nSimulation::tTime _from = nSimulation::now();
};
