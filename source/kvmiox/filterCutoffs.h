// Chooses among the cutoffs of a module's low-pass filter, for analog inputs and counters alike. A filter offers either
// fixed frequencies or fractions of the sample rate.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"
#include "kvmiox/attributeAccess.h"

namespace nKVMEX100
{

struct tCutoff
{
    uint8_t index = 0; // The place in the filter's list, which is also the hardware's code for the cutoff.
    double hertz = 0;
};

// The places by which users know the two errors of chooseCutoff.
struct tCutoffRefusals
{
    const char* path;
    uint32_t lineOfNoCutoffs;
    uint32_t lineOfTooHigh;
};

// Answers the lowest cutoff that isn't below the one that the user has asked for. Without a wish it is the highest.
// After an error the answer is all zeros.
tCutoff chooseCutoff(const nKVMRX100::tFilterCaps&, const tDoubleAttribute& wanted, double sampleRate,
                     const tCutoffRefusals&, tStatus2&);

}
