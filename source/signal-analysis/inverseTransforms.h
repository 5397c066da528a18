// From a spectrum back to real samples, by way of the transforms of `fft.h`. Strides and codes are the same as there.
#pragma once

#include "signal-analysis/fft.h"

namespace nSignalAnalysis
{

// Undoes `executeRealFFT`. The half-complex input is overwritten.
int32_t inverseRealFFT(const FFTPlan* plan, double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n);

// Answers the length of the plan that `inverseDCT` needs for m samples.
constexpr ptrdiff_t planLengthOfInverseDCT(ptrdiff_t m)
{
    return m % 2 == 0 ? m : 2 * m;
}

// The orthonormal DCT-III: y[t] = x[0] / sqrt(m) + sqrt(2 / m) * sum over k > 0 of x[k] cos(pi k (2t + 1) / 2m). The
// scratch holds 4m doubles.
int32_t inverseDCT(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t m, double* scratch,
                   const FFTPlan* plan);

}
