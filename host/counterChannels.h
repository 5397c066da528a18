// Counters as the command line names them: "mod1/ctr0", "mod1/ctr0:3" or "rack1/_ctr0".
#pragma once

#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"

bool namesCounters(std::string_view names);

struct tCounterChannel
{
    // For what the user has left open. Call it after the usage is set: a module's counter keeps the usage that it has
    // when it is first asked for an attribute of its measurement.
    void chooseDefaults(nKVEXL200::tTask&, tStatus2&) const;
    // Both need a verified task.
    std::string describe(nKVEXL200::tTask&, tStatus2&) const;
    // A square wave onto the terminal that it measures, and for an encoder a second one, a quarter of a period later.
    void feed(nKVEXL200::tTask&, nSimulation::tSimulation&, tStatus2&) const;

    tCaseInsensitiveWString name;
    double frequency = 1000;
};
