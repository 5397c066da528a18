// Finds the exact frequency of a tone that lies between the bins of a spectrum. This is an *interpolated DFT*: it fits
// the spectrum that a real sinusoid has under the Hann window to the three bins around the peak,
//
//     X(f) = a H(f - v) + conj(a) H(f + v)
//
// where v is the frequency, a the complex amplitude and H the spectrum of the window. The second term is the tone's
// image at the negative frequency, which simpler interpolations leave out. Frequencies are in cycles per sample.
#pragma once

#include <array>
#include <complex>
#include <cstdint>

namespace nSignalAnalysis
{

// Three neighbouring bins of a spectrum, with the peak among them.
struct PeakRecord
{
    // The frequency of the first bin.
    double start = 0;
    // The frequency from one bin to the next.
    double step = 0;
    std::array<std::complex<double>, 3> bins{};
};

// The tone that fits best.
struct tFittedTone
{
    double frequency = 0;
    double rms = 0;
    // The phase of a cosine at the first sample, in degrees.
    double cosinePhase = 0;
};

// Answers H, the spectrum of 1 - cos(2 pi m / n) over n samples, scaled to 1 at frequency 0.
std::complex<double> hannKernel(double frequency, int32_t n);

// Fits a tone to the three bins of an n-sample spectrum. The three results always belong together. Bins that are all
// zero give NaN.
tFittedTone refineToneFrequency(const PeakRecord&, int32_t n);

}
