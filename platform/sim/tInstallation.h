// What the framework's installer has left in the registry of the simulated computer. Entries of the registry's file go
// before these.
#pragma once

#include "sim/tStates.h"

namespace nSimulation
{

// The state of the simulation.
struct tInstallation : iState
{
    static constexpr char key[] = "Software\\Korvane\\KV-Acquix\\CurrentVersion";

    // Texts by the names of their entries.
    std::map<std::string, std::string> texts;
};

}
