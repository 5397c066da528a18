// Finds a tone between the bins, by fitting the exact spectrum of a real sinusoid under the Hann window to the three
// bins around its peak: X(f) = a H(f - v) + conj(a) H(f + v). Frequencies are in cycles per sample.
#pragma once

#include <array>
#include <complex>
#include <cstdint>

namespace nSignalAnalysis
{

struct PeakRecord
{
    double start = 0; // the frequency of the first bin
    double step = 0;
    std::array<std::complex<double>, 3> bins{};
};

struct tFittedTone
{
    double frequency = 0;
    double rms = 0;
    double cosinePhase = 0; // in degrees
};

// H: the spectrum of 1 - cos(2 pi m / n) over n samples, which is 1 at frequency 0.
std::complex<double> hannKernel(double frequency, int32_t n);

// The three results always belong together. Bins that are all zero give NaN.
tFittedTone refineToneFrequency(const PeakRecord&, int32_t n);

}
