// The delta-sigma modules of a task all run from one timebase, and one of them makes the sample clock of the chassis.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"

namespace nKVMEX100
{

struct tDeltaSigmaClocking
{
    bool hasChannels = false;
    bool usesReferenceClock = false; // a module that takes one has channels
    bool isShared = false;           // the timebase is a module's or the chassis's own, and not one from outside
    iKMODCartridgeAITimingExpert* master = nullptr; // makes the sample clock
};

// Chooses the timebase, and hands it to the modules and the chassis's own clocks. Does nothing without channels.
tDeltaSigmaClocking distributeDeltaSigmaTimebase(const tAITimingParts&, tWideView engineSampleClock, tStatus2&);

}
