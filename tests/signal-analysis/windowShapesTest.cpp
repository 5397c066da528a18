/*
 * Checks the window functions one by one, mostly by multiplying a block of ones, which leaves the
 * window itself in the block. Where a window is defined by its spectrum, responseOf computes that
 * spectrum at chosen angles. The other tests compare windows with each other or with values worked
 * out by hand.
 */
#include "signal-analysis/windowShapes.h"

#include "signal-analysis/expectNear.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace nSignalAnalysis;
using std::numbers::pi;

namespace
{

std::vector<double> windowOf(decltype(gaussianWindow) multiply, int count, double parameter, bool symmetric)
{
    std::vector<double> window(count, 1.0);
    EXPECT_EQ(multiply(window.data(), count, parameter, symmetric), 0);
    return window;
}

// Of a symmetric window, at an angle in radians per sample.
double responseOf(const std::vector<double>& window, double angle)
{
    double sum = 0;
    // Angles count from the middle of the block, between two samples if the length is even. The
    // sine parts of a symmetric window cancel there, so the cosines suffice.
    for (size_t i = 0; i < window.size(); ++i) sum += window[i] * std::cos(angle * (i - (window.size() - 1) / 2.0));
    return sum;
}

TEST(WindowShapes, chebyshevSideLobesAllLieAtTheRatio)
{
    constexpr double ratio = 1000;
    // Odd lengths, and even ones with an odd and an even half, each take another transform.
    for (const int m : {3, 4, 5, 6, 16, 17, 18, 4096, 4097, 4098})
    {
        SCOPED_TRACE(m);
        const std::vector<double> window = windowOf(dolphChebyshevWindow, m, ratio, true);
        EXPECT_EQ(*std::ranges::max_element(window), 1.0);
        EXPECT_TRUE(std::equal(window.begin(), window.end(), window.rbegin()));

        // The response is the Chebyshev polynomial of degree m - 1 at stretch * cos(angle / 2). It
        // equals the ratio at angle 0, and 1 or -1 wherever that argument is cos(pi * lobe / (m -
        // 1)), which is solved for the angle below. For m = 3, lobe 1 gives cos(pi / 2) = 0, an
        // angle of pi and a response of -1.
        const double stretch = std::cosh(std::acosh(ratio) / (m - 1));
        const double mainLobe = responseOf(window, 0);
        for (int lobe = 1; 2 * lobe < m; lobe += 1 + m / 50)
        {
            const double crest = 2 * std::acos(std::cos(pi * lobe / (m - 1)) / stretch);
            ASSERT_NEAR(responseOf(window, crest) / mainLobe * ratio, lobe % 2 ? -1 : 1, 1e-5) << "lobe " << lobe;
        }
    }
}

TEST(WindowShapes, aPeriodicWindowIsALongerSymmetricOneWithoutItsLastSample)
{
    for (const auto& [multiply, parameter] : {std::pair(&gaussianWindow, 0.3), std::pair(&dolphChebyshevWindow, 50.0)})
        for (const int count : {2, 7, 8})
        {
            std::vector<double> longer = windowOf(multiply, count + 1, parameter, true);
            longer.pop_back();
            EXPECT_EQ(windowOf(multiply, count, parameter, false), longer);
        }
}

TEST(WindowShapes, parametersOutOfRangeStandForUsableOnes)
{
    EXPECT_EQ(windowOf(gaussianWindow, 9, -3, false), windowOf(gaussianWindow, 9, 0.2, false));
    EXPECT_EQ(windowOf(gaussianWindow, 9, 0, false), windowOf(gaussianWindow, 9, 0.2, false));
    // The two end samples alone respond with 2 * cos(2 * angle), whose crests are all as high as
    // the main lobe: the window for a ratio of 1.
    expectNear(windowOf(dolphChebyshevWindow, 5, 0.5, true), {1, 0, 0, 0, 1}, 1e-14);
}

TEST(WindowShapes, anOutputArrayLeavesTheSamplesAlone)
{
    std::vector<double> samples{1, 2, 3, 4}, output(4);
    EXPECT_EQ(applyWindowShape(welchWindow, samples.data(), 4, output.data()), 0);
    // The periodic Welch window of 4 is 0, 0.75, 1, 0.75, so the samples become 0, 1.5, 3 and 3.
    EXPECT_EQ(output, (std::vector{0.0, 1.5, 3.0, 3.0}));
    EXPECT_EQ(samples, (std::vector{1.0, 2.0, 3.0, 4.0}));
}

TEST(WindowShapes, theBesselSeriesEndsAfter25Terms)
{
    for (const double x : {0.0, 0.5, 8.0, 15.0}) EXPECT_NEAR(besselI0(x) / std::cyl_bessel_i(0.0, x), 1, 1e-9) << x;
    // At 50 the largest terms of the series lie around the 25th, so the sum stops at some 59 % of
    // the true value. More or fewer terms would change that share.
    EXPECT_NEAR(besselI0(50) / std::cyl_bessel_i(0.0, 50.0), 0.593142, 1e-6);
}

}
