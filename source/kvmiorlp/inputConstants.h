// Where the calibration constants of a module's analog inputs stand in its calibration data: a list of entries, each a
// signed offset and an unsigned gain of four bytes, so that signal = gain x code - offset.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

inline constexpr uint32_t constantsEntryBytes = 8;

// One converter that is switched between several ranges has one entry for each, which all channels share.
constexpr bool sharesInputConstants(const tModuleAICaps& ai)
{
    return ai.multiplexed && ai.ranges.size() > 1;
}

// The range by its position in the module's list.
constexpr size_t inputConstantsEntry(const tModuleAICaps& ai, size_t range, size_t channel)
{
    return sharesInputConstants(ai) ? range : range * ai.channelCount + channel;
}

}
