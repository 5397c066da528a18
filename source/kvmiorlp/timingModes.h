// How the clock experts of a module choose among its ADC timing modes.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

// Finding no mode is an error in all four. Of equal ones the first is taken. A divisor fits when count, rounded up to a
// multiple of it, stays within limit.
const tTimingMode* findCapsEntryByID(std::span<const tTimingMode>, int32_t mode, tStatus2&);
const tTimingMode* findEntryWithSmallestDivisor(std::span<const tTimingMode>, tStatus2&);
// The largest divisor that fits.
const tTimingMode* findEntryForDivisor(std::span<const tTimingMode>, uint32_t limit, uint32_t count, tStatus2&);
// The first that fits and reaches the rate. A mode without a rate ends the search with null and no error.
const tTimingMode* findEntryForRateAndDivisor(std::span<const tTimingMode>, uint32_t limit, uint32_t count, double rate,
                                              tStatus2&);

// Between values::adcTimingMode and tTimingMode::mode. "Custom" stands for two modes, so it only maps one way.
int32_t enumValueToCapsIndex(int32_t value, tStatus2&);
int32_t capsIndexToEnumValue(int32_t index, tStatus2&);

}
