// Where the calibration constants of a module's analog inputs stand in its EEPROM: in a list of entries, each a signed
// offset and an unsigned gain of four bytes, so that signal = gain x code - offset.
#pragma once

#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

inline constexpr uint32_t constantsEntryBytes = 8;

// A module that switches one converter between several ranges has one entry for each range, and all channels share it.
// Any other module has an entry for each range and channel.
constexpr bool sharesInputConstants(const tModuleAICaps& ai)
{
    return ai.multiplexed && ai.ranges.size() > 1;
}

// Answers the number of the entry for a channel on a range. The range is given by its position in the module's list.
constexpr size_t inputConstantsEntry(const tModuleAICaps& ai, size_t range, size_t channel)
{
    return sharesInputConstants(ai) ? range : range * ai.channelCount + channel;
}

}
