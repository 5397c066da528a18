// What the framework's installer has left in the registry of the simulated computer. The registry's file goes first.
#pragma once

#include "sim/tStates.h"

namespace nSimulation
{

// Of the simulation.
struct tInstallation : iState
{
    static constexpr char key[] = "Software\\Korvane\\KV-Acquix\\CurrentVersion";

    // By name.
    std::map<std::string, std::string> texts;
};

}
