/*
 * Compares hannKernel with the sum that it stands for, and feeds refineToneFrequency bins that
 * belong to no tone to see that its answer stays in range.
 */
#include "signal-analysis/toneModel.h"

#include <gtest/gtest.h>

#include <numbers>

using namespace nSignalAnalysis;
using std::numbers::pi;

TEST(ToneModel, theKernelIsTheSpectrumOfTheWindowAlsoAtWholeCycles)
{
    for (const int n : {3, 7, 100})
        for (const double frequency : {0.0, 1.0 / n, -0.013, 0.5, 0.77, 1 - 1.0 / n, 1.0})
        {
            std::complex<double> sum;
            // The Hann weights are divided by n and so add up to 1. The frequency is in cycles per
            // sample, and 0, 1 / n and 1 are among the whole cycles.
            for (int m = 0; m < n; ++m)
                sum += (1 - std::cos(2 * pi * m / n)) / n * std::polar(1.0, -2 * pi * frequency * m);
            EXPECT_LT(std::abs(hannKernel(frequency, n) - sum), 1e-13) << n << " samples at " << frequency;
        }
}

TEST(ToneModel, staysBetweenTheOuterBinsWhenNoToneFitsThem)
{
    constexpr int n = 64;
    for (int i = 0; i < 200; ++i)
    {
        // The record begins at bin 10 with a spacing of one bin, so its three bins are 10, 11 and
        // 12.
        PeakRecord peak{10.0 / n, 1.0 / n};
        for (int j = 0; j < 3; ++j) peak.bins[j] = {std::sin(i * i + j), std::cos(i * j * j + 1)};
        const tFittedTone fit = refineToneFrequency(peak, n);
        ASSERT_GE(fit.frequency * n, 10) << i;
        ASSERT_LE(fit.frequency * n, 12) << i;
    }
}
