// Which of a module's ranges holds a signal, and how much of it the signal uses. None of this allocates.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100
{

// The ends count, within the default tolerance.
bool rangeContains(const tKFPXScaledRange&, double value);

// The share of the range that the interval covers: the narrower the range, the more. 0 for a range that doesn't hold
// the interval or has another unit.
double compareRangesWithTolerance(double low, double high, int32_t unit, const tKFPXScaledRange&, tStatus2&);

// The interval by whose coverage ranges are ordered.
struct tCoverageComparator
{
    double low = 0;
    double high = 0;
    int32_t unit = 0;
};

// A range that misses the interval counts as larger than any that holds it. Both are false for a null range.
bool isRangeLarger(const tCoverageComparator&, const tKFPXScaledRange*, const tKFPXScaledRange*);
// Ranges that reach below zero come first; within each group the larger one does.
bool isRangeOrderedBefore(const tCoverageComparator&, const tKFPXScaledRange*, const tKFPXScaledRange*);

}
