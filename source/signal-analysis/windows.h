// Spectral windows by their windowType, and the two figures that turn a windowed spectrum back into levels.
// All of them are periodic. Every function that can fail answers 0 or an analysis code.
#pragma once

#include <cstdint>
#include <span>

namespace nSignalAnalysis
{

struct WindowGains
{
    double equivalentNoiseBandwidth = 0; // in bins
    double coherentGain = 0;             // the window's mean
};

// Multiplies the samples by the window, scaled to a mean of 1. The gains are those before the scaling: nominal for a
// cosine sum, measured for the others. The parameter is Kaiser's beta, Chebyshev's ratio or Gauss's sigma.
// An error leaves the samples alone. It makes the gains NaN, unless the count was negative or the window had no room.
int32_t applyWindow(double* samples, int32_t count, int32_t type, double parameter, WindowGains&);

// The window is a[0] - a[1] cos(2 pi i / count) + a[2] cos(4 pi i / count) - ..., over a[0] when normalised.
int32_t applyCosineSumWindow(double* samples, int32_t count, std::span<const double> coefficients, bool normalise);
int32_t applyCosineSumWindowByType(double* samples, int32_t count, int32_t type, bool normalise);
// Empty for a type that is no cosine sum.
std::span<const double> getCosineSumCoefficients(int32_t type);

// The nominal gains, of a long block. The triangle and the windows with a parameter have none.
int32_t getWindowGains(int32_t type, WindowGains&);
int32_t measureWindowGains(const double* window, int32_t count, WindowGains&);

}
