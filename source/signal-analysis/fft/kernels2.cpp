#include "signal-analysis/fft/kernelsOf.h"

namespace nSignalAnalysis
{

using tTwoDoubles = double __attribute__((vector_size(16)));

// Two lanes gain too little on the large modules to be worth another copy of them.
constinit const tKernels kernels2 = kernelsOf<tTwoDoubles>(nullptr, &vectorPasses<tTwoDoubles>);

}
