// The spectral windows that are no sums of cosines: Bartlett-Hann, Bohman, Parzen, Welch, triangle, Kaiser, Gauss and
// Dolph-Chebyshev. Each multiplies a block by values that peak at 1.
//
// A window is *symmetric*, or it is *periodic*: that is the symmetric one for count + 1 samples without its last. All
// functions answer `analysisCountTooSmall` for a count below 1.
#pragma once

#include <cstdint>

namespace nSignalAnalysis
{

// The rising half of a window, from 0 at the edge of the block to 1 at its centre.
using tWindowShape = double (*)(double position);

double bartlettHannWindow(double position);
double bohmanWindow(double position);
double parzenWindow(double position);
double welchWindow(double position);

// Multiplies a block by the periodic window of that shape, in place when the output is null. A single sample passes
// unchanged.
int32_t applyWindowShape(tWindowShape, double* samples, int32_t count, double* output);

int32_t triangleWindow(double* samples, int32_t count);
// A larger beta lowers the side lobes and widens the main one.
int32_t kaiserWindow(double* samples, int32_t count, double beta);
// Sigma is a fraction of the window's length. 0 or less stands for 0.2.
int32_t gaussianWindow(double* samples, int32_t count, double sigma, bool symmetric);
// This window has the narrowest main lobe for side lobes of a given height. The ratio is that of the main lobe to all
// side lobes, as a factor of at least 1. An error leaves the samples alone.
int32_t dolphChebyshevWindow(double* samples, int32_t count, double ratio, bool symmetric);

// The modified Bessel function of order 0, for Kaiser's window. It takes at most 25 terms of the series, so from about
// 30 on the result is visibly too small.
double besselI0(double x);

}
