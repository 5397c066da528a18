// The converters of delta-sigma modules run freely, so they stay in step only when all of them run from one timebase.
// One module, the master, also makes the sample clock of the whole task from it.
#pragma once

#include "kvmiox/talsa/ai/tAITimingParts.h"

namespace nKVMEX100
{

struct tDeltaSigmaClocking
{
    bool hasChannels = false;
    bool usesReferenceClock = false; // a module that makes its timebase from a reference clock has channels
    bool isShared = false;           // the timebase comes from a module or the chassis, and not from outside
    iKMODCartridgeAITimingExpert* master = nullptr; // the module that makes the sample clock
};

// Chooses the timebase, and hands it to the modules and to the clock and timebase of the chassis. Does nothing when no
// delta-sigma module has channels.
tDeltaSigmaClocking distributeDeltaSigmaTimebase(const tAITimingParts&, tWideView engineSampleClock, tStatus2&);

}
