// The mathematics that calibrations share.
#pragma once

#include "kvdiagu/tReport.h"

#include <numeric>

namespace nKVCLBG100
{

// The mean of a list. An empty one is an internal fault. 0 under an error.
inline double doubleMean(std::span<const double> values, tStatus2& status)
{
    if (values.empty()) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

}
