// Spectral windows by their `windowType`, and the two figures that turn a windowed spectrum back into levels. All of
// these windows are periodic. Every function that can fail answers 0 or an analysis code.
#pragma once

#include <cstdint>
#include <span>

namespace nSignalAnalysis
{

// What a window does to levels in a spectrum.
struct WindowGains
{
    // How much wider than a bin the window makes noise appear.
    double equivalentNoiseBandwidth = 0;
    // The mean of the window, which is its factor on the amplitude of a tone.
    double coherentGain = 0;
};

// Multiplies the samples by the window, scaled to a mean of 1. The parameter is Kaiser's beta, Chebyshev's ratio or
// Gauss's sigma.
//
// The gains are those before the scaling: nominal for a sum of cosines, measured for the others. An error leaves the
// samples alone. It makes the gains NaN, unless the count was negative or memory was refused.
int32_t applyWindow(double* samples, int32_t count, int32_t type, double parameter, WindowGains&);

// Multiplies the samples by a[0] - a[1] cos(2 pi i / count) + a[2] cos(4 pi i / count) - ..., divided by a[0] when
// normalised. The Hann, Hamming and Blackman windows and their kin are of this form.
int32_t applyCosineSumWindow(double* samples, int32_t count, std::span<const double> coefficients, bool normalise);
int32_t applyCosineSumWindowByType(double* samples, int32_t count, int32_t type, bool normalise);
// Answers nothing for a type that is no sum of cosines.
std::span<const double> getCosineSumCoefficients(int32_t type);

// Answers the nominal gains, which are those of a long block. The triangle and the windows with a parameter have none.
int32_t getWindowGains(int32_t type, WindowGains&);
int32_t measureWindowGains(const double* window, int32_t count, WindowGains&);

}
