// Counters as the command line names them: "mod1/ctr0", "mod1/ctr0:3" or "rack1/_ctr0".
#pragma once

#include "kvaqxfu/tTask.h"
#include "sim/tSimulation.h"

bool namesCounters(std::string_view names);

// A counter of a task, and the frequency of the signal that it gets.
struct tCounterChannel
{
    // Fills in what the user has left open. Call it after the usage is set, because a module's counter keeps the usage
    // that it has when it is first asked for an attribute of its measurement.
    void chooseDefaults(nKVEXL200::tTask&, tStatus2&) const;
    // Answers what the counter measures, and on which terminals. The task has to be verified.
    std::string describe(nKVEXL200::tTask&, tStatus2&) const;

    tCaseInsensitiveWString name;
    double frequency = 1000;
    // Whether the user has chosen the frequency.
    bool isChosen = false;
};

// Puts a square wave onto the terminal of each counter. An encoder gets a second one, a quarter of a period later. Two
// counters on one terminal get the signal that was chosen for either, and are refused when those differ. The task has
// to be verified.
void feedCounters(std::span<tCounterChannel* const>, nKVEXL200::tTask&, nSimulation::tSimulation&, tStatus2&);
