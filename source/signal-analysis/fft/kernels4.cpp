// Compiled for AVX2 and FMA.
#ifdef __x86_64__

#include "signal-analysis/fft/kernelsOf.h"

namespace nSignalAnalysis
{

using tFourDoubles = double __attribute__((vector_size(32)));

// Constant initialization leaves no start-up code here, which could run AVX2 instructions on a
// machine without them.
constinit const tKernels kernels4 =
    kernelsOf<tFourDoubles>(&sideBySidePasses<tFourDoubles>, &vectorPasses<tFourDoubles>);

}

#endif
