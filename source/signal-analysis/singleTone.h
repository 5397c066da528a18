// Measures the strongest sinusoid in a block of samples, as calibration does with the signal of its reference source.
#pragma once

#include <cstdint>

namespace nSignalAnalysis
{

// A band of no width, one wholly outside the spectrum and one that is NaN count as none.
struct tToneSearch
{
    double frequency = 0;
    double halfWidthInPercent = 0; // of the sample rate; its sign doesn't count
};

// The tone is amplitude * sin(2 pi frequency t + phase), with t = 0 at the first sample.
struct tSingleTone
{
    double frequency = 0;
    double amplitude = 0;
    double phase = 0; // in degrees, from -90 to 270

    // The axes of the two arrays.
    double signalInterval = 0;
    double spectrumStart = 0;
    double spectrumSpacing = 0;
};

// The mode is a toneOutput. Unless it is none, the signal receives n samples of the input, the tone or the rest, and
// the spectrum their power in (n + 1) / 2 bins, in decibels of the RMS value. Otherwise both may be null.
// Answers 0 or an analysis code; an error sets the tone and both arrays to 0. A block of zeros has a tone of NaN.
int32_t extractSingleTone(const double* samples, int32_t n, double dt, const tToneSearch* search, uint32_t mode,
                          tSingleTone& tone, double* signal = nullptr, double* spectrum = nullptr);

// The phase is in degrees, and the cycles are those of the whole block.
int32_t generateSineWave(int32_t n, double amplitude, double phase, double cycles, double* out);

}
