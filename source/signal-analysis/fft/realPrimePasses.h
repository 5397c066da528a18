// The real butterflies and passes of the primes that have no module: by the definition for small ones, by Rader's
// algorithm for large ones. The passes answer 0 or `analysisOutOfMemory`.
#pragma once

#include "signal-analysis/fft/FFTPlan.h"

namespace nSignalAnalysis
{

// Transforms one column into half-complex order, and may do so in place. Each work array holds p / 2 doubles for the
// direct butterfly, which never fails, and 2 p for Rader's.
using tRealButterfly = int32_t(ptrdiff_t p, const double* in, double* out, const FactorRecord& record,
                               ptrdiff_t inStride, ptrdiff_t outStride, double* work1, double* work2);
tRealButterfly realDirectButterfly, realRaderButterfly;

using tRealPrimeTransforms = int32_t(ptrdiff_t p, const double* in, double* out, const FactorRecord& record,
                                     ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count);
tRealPrimeTransforms realDirectTransforms, realRaderTransforms;

using tRealPrimePass = int32_t(ptrdiff_t r, double* data, const FactorRecord& record, ptrdiff_t stride, ptrdiff_t m);
tRealPrimePass realDirectPass, realRaderPass;

}
