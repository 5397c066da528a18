/*
 * Compares the windows with formulas and coefficients written out here, and their reported gains
 * with nominal or measured ones. The types fall into two groups: the sums of cosines in the table,
 * whose gains follow from the coefficients, and the computed shapes, whose gains are measured on
 * the block. expectScaledWindow serves both; the tests after it cover long blocks, the shortest
 * blocks, wrong arguments and refused memory.
 */
#include "signal-analysis/windows.h"

#include "fixtures/refusedAllocations.h"
#include "numbers/others.h"
#include "signal-analysis/expectNear.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <numeric>

using namespace nSignalAnalysis;
using namespace windowType;
using std::numbers::pi;

namespace
{

// The coefficients as they are published.
const std::map<int32_t, std::vector<double>> cosineSums = {
    {none, {1}},
    {hann, {0.5, 0.5}},
    {hamming, {0.54, 0.46}},
    {blackmanHarris3, {0.42323, 0.49755, 0.07922}},
    {exactBlackman, {7938.0 / 18608, 9240.0 / 18608, 1430.0 / 18608}},
    {blackman, {0.42, 0.5, 0.08}},
    {flatTop5, {0.215578948, 0.41663158, 0.277263158, 0.083578947, 0.006947368}},
    {blackmanHarris4, {0.35875, 0.48829, 0.14128, 0.01168}},
    {blackmanHarris7,
     {0.27105140069342415, 0.43329793923448606, 0.21812299954311062, 0.0659254463880309, 0.010811742098372268,
      0.0007765848252250934, 1.3887217350903198e-05}},
    {lowSideLobe5, {0.323215218, 0.471492057, 0.17553428, 0.028497078, 0.001261367}},
    {blackmanNuttall4, {0.3635819, 0.4891775, 0.1365995, 0.0106411}},
};
constexpr int32_t computed[] = {triangle, bartlettHann, bohman, parzen, welch, kaiser, dolphChebyshev, gaussian};

std::vector<double> ramp(int count)
{
    std::vector<double> samples(count);
    // Starts at 1 and never repeats, so that no sample hides a wrong factor by being 0 and no two
    // can be exchanged unnoticed.
    std::iota(samples.begin(), samples.end(), 1.0);
    return samples;
}

// Answers the gains that were reported. The formula gets the sample's number and the count.
WindowGains expectScaledWindow(int32_t type, double parameter, int n, std::function<double(double, double)> formula)
{
    SCOPED_TRACE(testing::Message() << "type " << type << ", " << n << " samples");
    std::vector<double> samples = ramp(n), expected = ramp(n);
    WindowGains gains;
    EXPECT_EQ(applyWindow(samples.data(), n, type, parameter, gains), 0);
    // applyWindow also divides by the coherent gain, which brings the mean of the window to 1.
    for (int i = 0; i < n; ++i) expected[i] *= formula(i, n) / gains.coherentGain;
    // The tolerance grows with the length because the last sample is n.
    expectNear(samples, expected, 1e-8 * n);
    return gains;
}

TEST(Windows, cosineSumsHaveThePublishedCoefficients)
{
    for (const auto& [type, published] : cosineSums)
    {
        SCOPED_TRACE(type);
        const std::span<const double> coefficients = getCosineSumCoefficients(type);
        // Must stop here on a mismatch, since the loop would index past the end of a shorter span.
        ASSERT_EQ(coefficients.size(), published.size());
        for (size_t k = 0; k < published.size(); ++k) EXPECT_DOUBLE_EQ(coefficients[k], published[k]);
    }
}

TEST(Windows, cosineSumsFollowTheirCoefficientsAndAlwaysReportNominalGains)
{
    for (const auto& window : cosineSums)
        for (const int count : {2, 3, 4, 101, 1000})
        {
            const int32_t type = window.first;
            const WindowGains gains = expectScaledWindow(type, 0, count, [&](double i, double n) {
                double sum = 0;
                // The added pi alternates the signs of the terms, so the table can hold positive
                // coefficients. For the Hann window the first sample gets 0.5 - 0.5 = 0, and the
                // middle one 0.5 + 0.5 = 1.
                for (int k = 0; const double a : window.second) sum += a * std::cos(k++ * (2 * pi * i / n + pi));
                return sum;
            });
            WindowGains nominal;
            ASSERT_EQ(getWindowGains(type, nominal), 0);
            // Exactly equal, however short the block. Two samples of a Hann window are 0 and 1 and
            // would measure a noise bandwidth of 2, where the nominal one is 1.5.
            EXPECT_EQ(gains.coherentGain, nominal.coherentGain);
            EXPECT_EQ(gains.equivalentNoiseBandwidth, nominal.equivalentNoiseBandwidth);
        }
}

TEST(Windows, computedShapesFollowTheTextbookAndReportMeasuredGains)
{
    using std::abs, std::cos, std::pow;
    const struct
    {
        int32_t type;
        double parameter;
        double (*formula)(double d, double n); // d: from 0 at the centre to 1 at the edge
    } shapes[] = {
        {triangle, 0, [](double d, double) { return 1 - d; }},
        {bartlettHann, 0, [](double d, double) { return 0.62 - 0.24 * d + 0.38 * cos(pi * d); }},
        {bohman, 0, [](double d, double) { return (1 - d) * cos(pi * d) + std::sin(pi * d) / pi; }},
        {parzen, 0, [](double d, double) { return d <= 0.5 ? 1 - 6 * d * d + 6 * pow(d, 3) : 2 * pow(1 - d, 3); }},
        {welch, 0, [](double d, double) { return 1 - d * d; }},
        {kaiser, 0, [](double, double) { return 1.0; }},
        {kaiser, 6,
         [](double d, double) { return std::cyl_bessel_i(0, 6 * std::sqrt(1 - d * d)) / std::cyl_bessel_i(0, 6); }},
        {gaussian, 0.3, [](double d, double n) { return std::exp(-0.5 * pow(d * n / 2 / (0.3 * (n + 1)), 2)); }},
    };
    for (const auto& shape : shapes)
        for (const int count : {2, 3, 4, 101})
        {
            // The windows are periodic: for 4 samples the distances are 1, 0.5, 0 and 0.5, so the
            // edge occurs only at the start and the centre at n / 2.
            const auto formula = [&](double i, double n) { return shape.formula(abs(1 - 2 * i / n), n); };
            const WindowGains gains = expectScaledWindow(shape.type, shape.parameter, count, formula);

            double mean = 0, meanSquare = 0;
            for (int i = 0; i < count; ++i)
            {
                mean += formula(i, count) / count;
                meanSquare += pow(formula(i, count), 2) / count;
            }
            EXPECT_NEAR(gains.coherentGain, mean, 1e-9);
            // The noise bandwidth is the mean square over the squared mean, so the scaling of the
            // window doesn't matter to it.
            EXPECT_NEAR(gains.equivalentNoiseBandwidth, meanSquare / (mean * mean), 1e-8);
        }
    // Two periodic samples are the first two of a symmetric window of 3. For a ratio of 1000 its
    // response is 499.5 + 500.5 * cos(angle), which is 1000 at angle 0 and -1 at pi. The middle
    // sample is thus 499.5 and each outer one half of 500.5, 250.25.
    expectScaledWindow(dolphChebyshev, 1000, 2, [](double i, double) { return i == 0 ? 250.25 / 499.5 : 1; });
}

TEST(Windows, longBlocksHaveTheNominalGains)
{
    constexpr int n = 65536;
    std::vector<int32_t> types{bartlettHann, bohman, parzen, welch};
    for (const auto& window : cosineSums) types.push_back(window.first);
    for (const int32_t type : types)
    {
        SCOPED_TRACE(type);
        // Ones turn into the window divided by its gain. Measuring that gives a coherent gain of
        // 1, while the noise bandwidth is that of the window itself.
        std::vector<double> window(n, 1.0);
        WindowGains nominal, reported, measured;
        ASSERT_EQ(getWindowGains(type, nominal), 0);
        ASSERT_EQ(applyWindow(window.data(), n, type, 0, reported), 0);
        ASSERT_EQ(measureWindowGains(window.data(), n, measured), 0);
        EXPECT_NEAR(measured.coherentGain, 1, 1e-12);
        EXPECT_NEAR(measured.equivalentNoiseBandwidth, nominal.equivalentNoiseBandwidth, 3e-6);
        EXPECT_NEAR(reported.coherentGain, nominal.coherentGain, 3e-6);
    }
}

TEST(Windows, aCosineSumIsScaledOnlyOnRequest)
{
    std::vector<double> samples(4, 1.0);
    EXPECT_EQ(applyCosineSumWindowByType(samples.data(), 4, hann, false), 0);
    // With scaling these would be divided by the gain of 0.5 and come out as 0, 1, 2, 1.
    expectNear(samples, {0, 0.5, 1, 0.5}, 1e-15);
}

TEST(Windows, noSampleOrOneIsLeftAsItIs)
{
    double sample = 0.7;
    WindowGains gains;
    for (const auto& [type, coefficients] : cosineSums)
        for (const int count : {0, 1})
        {
            EXPECT_EQ(applyWindow(&sample, count, type, 0, gains), 0) << type;
            // Sums of cosines accept even an empty block, as their gain is the first coefficient
            // and needs no samples.
            EXPECT_NEAR(gains.coherentGain, getCosineSumCoefficients(type)[0], 1e-11) << type;
        }
    for (const int32_t type : computed)
    {
        SCOPED_TRACE(type);
        EXPECT_EQ(applyWindow(&sample, 1, type, 2, gains), 0);
        EXPECT_EQ(gains.equivalentNoiseBandwidth, 1);
        // The one sample lies at the edge, where the Kaiser window is 1 / I0(2), about 0.439. The
        // other shapes report 1 for it.
        EXPECT_NEAR(gains.coherentGain, type == kaiser ? 1 / std::cyl_bessel_i(0, 2) : 1, 1e-9);
        EXPECT_EQ(applyWindow(&sample, 0, type, 2, gains), statuses::analysisCountTooSmall);
        EXPECT_TRUE(std::isnan(gains.coherentGain));
    }
    // One check suffices for all the calls above, since they share this sample.
    EXPECT_EQ(sample, 0.7);
}

TEST(Windows, whatIsNoWindowLeavesTheSamplesAndGivesNoGains)
{
    // The first four are no types at all. The Gaussian and Kaiser windows exist but get parameters
    // they can't use; the two calls without a parameter refuse them as well, because they are no
    // sums of cosines and have no nominal gains.
    const std::pair<int32_t, double> cases[] = {{-1, 0}, {10, 0}, {12, 0}, {63, 0}, {gaussian, 1e-6}, {kaiser, NAN}};
    for (const auto& [type, parameter] : cases)
    {
        SCOPED_TRACE(type);
        std::vector<double> samples = ramp(5);
        WindowGains gains;
        EXPECT_EQ(applyWindow(samples.data(), 5, type, parameter, gains), statuses::analysisOptionNotAllowed);
        EXPECT_TRUE(std::isnan(gains.coherentGain) && std::isnan(gains.equivalentNoiseBandwidth));
        EXPECT_EQ(applyCosineSumWindowByType(samples.data(), 5, type, true), statuses::analysisOptionNotAllowed);
        EXPECT_EQ(getWindowGains(type, gains), statuses::analysisOptionNotAllowed);
        EXPECT_EQ(samples, ramp(5));
    }
}

TEST(Windows, badCountsComeFirstAndLeaveTheGains)
{
    double sample = 1;
    // Sevens show that a bad count leaves the gains alone, whereas a bad type sets them to NaN.
    WindowGains gains{7, 7};
    // Type 63 doesn't exist either, so the code tells which check comes first.
    EXPECT_EQ(applyWindow(&sample, -1, 63, 0, gains), statuses::analysisCountNegative);
    EXPECT_EQ(applyCosineSumWindowByType(&sample, 0, 63, true), statuses::analysisCountTooSmall);
    // Here the count that is too small is that of the coefficients.
    EXPECT_EQ(applyCosineSumWindow(&sample, 1, {}, true), statuses::analysisCountTooSmall);
    EXPECT_EQ(measureWindowGains(&sample, 0, gains), statuses::analysisCountTooSmall);
    EXPECT_EQ(gains.coherentGain, 7);
}

TEST(Windows, refusedMemoryLeavesTheSamples)
{
    const std::pair<int32_t, int> cases[] = {
        {blackmanHarris7, 8}, {bohman, 8}, {dolphChebyshev, 106}, {dolphChebyshev, 105}, {dolphChebyshev, 211}};
    for (const auto& [type, count] : cases)
    {
        // For the computed shapes the first failing attempt is expected to leave the gains as they
        // were, and later ones to set them to NaN. The sum of cosines is expected to give NaN on
        // each failure.
        bool isWindowsOwnBuffer = type != blackmanHarris7;
        const auto apply = [&, type = type, count = count] {
            std::vector<double> samples = ramp(count);
            WindowGains gains;
            const int32_t code = applyWindow(samples.data(), count, type, 1000, gains);
            // Holds both ways: a failure leaves the samples untouched, and a success must have
            // changed them.
            EXPECT_EQ(samples == ramp(count), code < 0);
            // The flag is consumed only by a failure, because && doesn't reach the exchange when
            // the code is 0.
            EXPECT_EQ(std::isnan(gains.coherentGain), code < 0 && !std::exchange(isWindowsOwnBuffer, false));
            return code;
        };
        expectEveryRefusedAllocationReported(apply, statuses::analysisOutOfMemory);
    }
}

}
