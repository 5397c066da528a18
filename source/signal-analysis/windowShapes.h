// The windows that are no sums of cosines. Each multiplies a block by values that peak at 1, and answers
// analysisCountTooSmall for a count below 1. Unless symmetric it is periodic: symmetric for count + 1, less the last.
#pragma once

#include <cstdint>

namespace nSignalAnalysis
{

// A window's rising half, from 0 at the edge of the block to 1 at its centre.
using tWindowShape = double (*)(double position);

double bartlettHannWindow(double position);
double bohmanWindow(double position);
double parzenWindow(double position);
double welchWindow(double position);

// In place when the output is null. A single sample passes unchanged.
int32_t applyWindowShape(tWindowShape, double* samples, int32_t count, double* output);

int32_t triangleWindow(double* samples, int32_t count);
int32_t kaiserWindow(double* samples, int32_t count, double beta);
// Sigma is a fraction of the window's length. 0 or less stands for 0.2.
int32_t gaussianWindow(double* samples, int32_t count, double sigma, bool symmetric);
// The ratio is that of the main lobe to all side lobes, as a factor of at least 1. An error leaves the samples alone.
int32_t dolphChebyshevWindow(double* samples, int32_t count, double ratio, bool symmetric);

// At most 25 terms of the series: from about 30 on the result is visibly too small.
double besselI0(double x);

}
