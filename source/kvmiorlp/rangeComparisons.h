// Compares a module's input ranges: which of them hold a signal, and how much of a range the signal uses. None of this
// allocates.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"

namespace nKVMRX100
{

// The ends belong to the range. A value beyond them by less than the default tolerance does too.
bool rangeContains(const tKFPXScaledRange&, double value);

// Answers the *coverage*: the share of the range that the interval takes up. The narrower the range, the larger its
// coverage and the finer its resolution. It is 0 for a range that doesn't hold the interval or has another unit.
double compareRangesWithTolerance(double low, double high, int32_t unit, const tKFPXScaledRange&, tStatus2&);

// The interval by whose coverage ranges are put in order.
struct tCoverageComparator
{
    double low = 0;
    double high = 0;
    int32_t unit = 0;
};

// Orders ranges from wide to narrow. A range that doesn't hold the interval counts as larger than any that does. Null
// ranges are never larger.
bool isRangeLarger(const tCoverageComparator&, const tKFPXScaledRange*, const tKFPXScaledRange*);
// Puts ranges that reach below zero first, and within each group the larger ones. Null ranges never come before others.
bool isRangeOrderedBefore(const tCoverageComparator&, const tKFPXScaledRange*, const tKFPXScaledRange*);

}
