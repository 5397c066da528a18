// Chooses among the cutoffs of a module's low-pass filter, for analog inputs and counters alike.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tCutoff
{
    uint8_t index = 0;
    double hertz = 0;
};

// Where users know the two refusals to come from.
struct tCutoffRefusals
{
    const char* path;
    uint32_t lineOfNoCutoffs;
    uint32_t lineOfTooHigh;
};

// The lowest that reaches what the user has asked for, or else the highest. Zeros after an error.
tCutoff chooseCutoff(const nKVMRX100::tFilterCaps&, const tDoubleAttribute& wanted, double sampleRate,
                     const tCutoffRefusals&, tStatus2&);

}
