// Compiled for AVX-512.
#ifdef __x86_64__

#include "signal-analysis/fft/kernelsOf.h"

namespace nSignalAnalysis
{

using tEightDoubles = double __attribute__((vector_size(64)));

// With eight lanes, a radix below 8 gets a null vector leaf pass but keeps its radix pass.
constinit const tKernels kernels8 =
    kernelsOf<tEightDoubles>(&sideBySidePasses<tEightDoubles>, &vectorPasses<tEightDoubles>);

}

#endif
