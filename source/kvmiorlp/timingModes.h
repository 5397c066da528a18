// Chooses among the ADC timing modes of a module, for the module's clock experts. Each mode has a divisor, and some
// have a rate.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMRX100
{

// Finds a mode by its caps index. Finding none is an error.
const tTimingMode* findCapsEntryByID(std::span<const tTimingMode>, int32_t mode, tStatus2&);
// Finds the mode with the smallest divisor, the first of equal ones. Finding none is an error.
const tTimingMode* findEntryWithSmallestDivisor(std::span<const tTimingMode>, tStatus2&);
// Finds the mode with the largest divisor that fits, the first of equal ones. A divisor fits when `count`, rounded up
// to a multiple of it, stays within `limit`. Finding none is an error.
const tTimingMode* findEntryForDivisor(std::span<const tTimingMode>, uint32_t limit, uint32_t count, tStatus2&);
// Finds the first mode that reaches the rate and whose divisor fits as in `findEntryForDivisor`. Finding none is an
// error, but a mode without a rate ends the search with null and no error.
const tTimingMode* findEntryForRateAndDivisor(std::span<const tTimingMode>, uint32_t limit, uint32_t count, double rate,
                                              tStatus2&);

// Converts a `values::adcTimingMode` to the index that `tTimingMode::mode` has for it. "Custom" is refused, because it
// stands for two modes.
int32_t enumValueToCapsIndex(int32_t value, tStatus2&);
// Converts the index of `tTimingMode::mode` to a `values::adcTimingMode`.
int32_t capsIndexToEnumValue(int32_t index, tStatus2&);

}
