// The timebases that the timing chip has itself, and counts in for its counters and filters.
#pragma once

#include "kvaqxfu/tAttribute.h"

namespace nKVTMX5X100
{

// The rate of the timebase that the source names, in hertz. The chip knows that of its own timebases, and refuses any
// other. The rate of a foreign one has to come from the user.
double settleTimebaseRate(const nKVEXL200::tAttribute<tCaseInsensitiveWString>& source,
                          nKVEXL200::tAttribute<double>& rate, tStatus2&);

}
