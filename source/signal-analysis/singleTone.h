// Measures the strongest sinusoid in a block of samples, as calibration does with the signal of its reference source.
// The frequency needn't fall on a bin of the spectrum.
#pragma once

#include <cstdint>

namespace nSignalAnalysis
{

// The band in which to search. A band of no width, one wholly outside the spectrum and one that is NaN count as none:
// then the whole spectrum is searched.
struct tToneSearch
{
    double frequency = 0;
    // Half the width of the band, in percent of the sample rate. Its sign doesn't count.
    double halfWidthInPercent = 0;
};

// What was found: amplitude * sin(2 pi frequency t + phase), with t = 0 at the first sample.
struct tSingleTone
{
    double frequency = 0;
    double amplitude = 0;
    // In degrees, from -90 to 270.
    double phase = 0;

    // The time between two samples, for the axis of the signal that is returned.
    double signalInterval = 0;
    // The frequency of the first bin, for the axis of the spectrum that is returned.
    double spectrumStart = 0;
    // The frequency between two bins, for the same axis.
    double spectrumSpacing = 0;
};

// Finds the tone among n samples that are dt seconds apart. Answers 0 or an analysis code; an error sets the tone and
// both arrays to 0. A block of zeros has a tone of NaN.
//
// The mode is a `toneOutput`. Unless it is `none`, `signal` receives n samples of the input, of the tone alone, or of
// the rest; and `spectrum` receives their power in (n + 1) / 2 bins, in decibels of the RMS value. With `none`, both
// may be null.
int32_t extractSingleTone(const double* samples, int32_t n, double dt, const tToneSearch* search, uint32_t mode,
                          tSingleTone& tone, double* signal = nullptr, double* spectrum = nullptr);

// Fills a block with a sine. The phase is in degrees, and the cycles are those of the whole block.
int32_t generateSineWave(int32_t n, double amplitude, double phase, double cycles, double* out);

}
