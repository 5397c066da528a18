/*
 * Builds the one-lane kernels, which plans shorter than 64 use unless signals lie side by side.
 */
#include "signal-analysis/fft/kernelsOf.h"

namespace nSignalAnalysis
{

constinit const tKernels kernels1 = kernelsOf<double>(&sideBySidePasses<double>, nullptr);

}
