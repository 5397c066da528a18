// Gathers a signal into contiguous memory, which vectors need, or scatters it back.
#pragma once

#include <cstddef>

namespace nSignalAnalysis
{

inline void copyStrided(const double* from, double* to, ptrdiff_t fromStride, ptrdiff_t toStride, ptrdiff_t count)
{
    for (ptrdiff_t k = 0; k < count; ++k) to[k * toStride] = from[k * fromStride];
}

}
