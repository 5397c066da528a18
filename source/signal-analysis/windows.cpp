/*
 * Looks a window up in a constant table, multiplies a block of samples by it and reports the gains
 * that go with it. A sum of cosines is applied straight to the samples, by turning phasors, and
 * takes its gains from the table. A window with a function of its own is first computed into a
 * separate buffer and measured there, and it reaches the samples only if its mean is usable.
 * Either way applyWindow divides by the mean, so that a tone keeps its level. The functions share
 * nothing but the table, so they need no order of calls.
 */
#include "signal-analysis/windows.h"

#include "numbers/others.h"
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/windowShapes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>
#include <optional>

namespace nSignalAnalysis
{
namespace
{

// A type of window. It has either coefficients of cosines, or a function that multiplies by it.
struct tWindow
{
    int32_t type;
    std::optional<WindowGains> nominalGains;
    // The list ends before the first 0.
    std::array<double, 7> coefficients{};
    // Null marks a sum of cosines. For such a row applyWindow reads nominalGains without checking,
    // so the row must have them.
    int32_t (*multiply)(double* samples, int32_t count, double parameter) = nullptr;
};

template <tWindowShape shape> int32_t shaped(double* samples, int32_t count, double)
{
    return applyWindowShape(shape, samples, count, nullptr);
}

// A single sample lies on the triangle's foot, where the window is 0, and no scale would bring it back.
int32_t triangle(double* samples, int32_t count, double)
{
    return count == 1 ? 0 : triangleWindow(samples, count);
}

// The false selects the periodic form, and binding it here gives these functions the signature
// that the table needs.
template <auto window> int32_t periodic(double* samples, int32_t count, double parameter)
{
    return window(samples, count, parameter, false);
}

// For a sum of cosines the coherent gain is the first coefficient, since the cosines average to 0.
// The bandwidth is 1 plus half the sum of the other squares over the square of the first: for
// Hamming, 1 + (0.46 / 0.54)^2 / 2 = 1.3628. So new coefficients need new gains as well.
constexpr tWindow windows[] = {
    {windowType::none, {{1.0, 1.0}}, {1.0}},
    {windowType::hann, {{1.5, 0.5}}, {0.5, 0.5}},
    {windowType::hamming, {{1.362826, 0.54}}, {0.54, 0.46}},
    {windowType::blackmanHarris3, {{1.708538, 0.42323}}, {0.42323, 0.49755, 0.07922}},
    {windowType::exactBlackman,
     {{1.693699, 0.42659071367}},
     {0.4265907136715391, 0.4965606190885641, 0.07684866723989682}},
    {windowType::blackman, {{1.726757, 0.42}}, {0.42, 0.5, 0.08}},
    {windowType::flatTop5,
     {{3.770246506303, 0.215578948}},
     {0.215578948, 0.41663158, 0.277263158, 0.083578947, 0.006947368}},
    {windowType::blackmanHarris4, {{2.004353, 0.35875}}, {0.35875, 0.48829, 0.14128, 0.01168}},
    {windowType::blackmanHarris7,
     {{2.631905, 0.27105140069342415}},
     {0.27105140069342415, 0.43329793923448606, 0.21812299954311062, 0.0659254463880309, 0.010811742098372268,
      0.0007765848252250934, 1.3887217350903198e-05}},
    {windowType::lowSideLobe5,
     {{2.215350782519, 0.323215218}},
     {0.323215218, 0.471492057, 0.17553428, 0.028497078, 0.001261367}},
    {windowType::blackmanNuttall4, {{1.9761117, 0.3635819}}, {0.3635819, 0.4891775, 0.1365995, 0.0106411}},
    {windowType::triangle, {}, {}, triangle},
    {windowType::bartlettHann, {{1.45584787, 0.5}}, {}, shaped<bartlettHannWindow>},
    {windowType::bohman, {{1.78574087544, 0.40528473457}}, {}, shaped<bohmanWindow>},
    {windowType::parzen, {{1.91746031746, 0.375}}, {}, shaped<parzenWindow>},
    {windowType::welch, {{1.2, 0.66666667}}, {}, shaped<welchWindow>},
    {windowType::kaiser, {}, {}, kaiserWindow},
    {windowType::dolphChebyshev, {}, {}, periodic<dolphChebyshevWindow>},
    {windowType::gaussian, {}, {}, periodic<gaussianWindow>},
};

const tWindow* findWindow(int32_t type)
{
    const tWindow* window = std::ranges::find(windows, type, &tWindow::type);
    return window == std::end(windows) ? nullptr : window;
}

int32_t applyComputedWindow(const tWindow& window, double* samples, int32_t count, double parameter, double* values,
                            WindowGains& gains)
{
    // The functions multiply what they find, so a block of ones turns into the window itself.
    std::fill_n(values, count, 1.0);
    if (const int32_t code = window.multiply(values, count, parameter); code < 0) return code;
    // The code needn't be looked at: each function in the table has already refused a count below
    // 1.
    measureWindowGains(values, count, gains);

    // An extreme parameter can leave nothing of a window, or nothing but NaN.
    if (gains.coherentGain == 0 || std::isnan(gains.coherentGain)) return statuses::analysisOptionNotAllowed;
    // A triangle over 4 samples is 0, 0.5, 1, 0.5 with a mean of 0.5, so the samples are
    // multiplied by 0, 1, 2, 1.
    for (int32_t i = 0; i < count; ++i) samples[i] *= values[i] / gains.coherentGain;
    return 0;
}

int32_t withoutGainsOnError(int32_t code, WindowGains& gains)
{
    if (code < 0) gains = {NAN, NAN};
    return code;
}

}

int32_t applyWindow(double* samples, int32_t count, int32_t type, double parameter, WindowGains& gains)
{
    if (count < 0) return statuses::analysisCountNegative;
    const tWindow* window = findWindow(type);
    if (!window) return withoutGainsOnError(statuses::analysisOptionNotAllowed, gains);

    if (!window->multiply)
    {
        gains = *window->nominalGains;
        // An empty block succeeds here, although the function called would refuse it. Windows with
        // a function of their own do answer an error for it.
        return count == 0 ? 0 : withoutGainsOnError(applyCosineSumWindowByType(samples, count, type, true), gains);
    }
    const tAnalysisBuffer values(count);
    if (!values) return statuses::analysisOutOfMemory;
    return withoutGainsOnError(applyComputedWindow(*window, samples, count, parameter, values.data(), gains), gains);
}

int32_t applyCosineSumWindow(double* samples, int32_t count, std::span<const double> coefficients, bool normalise)
{
    const ptrdiff_t terms = std::ssize(coefficients);
    if (count < 1 || terms < 1) return statuses::analysisCountTooSmall;
    // A single sample would lie on the window's edge, where Hann, for one, is 0.
    if (count == 1 || (terms == 1 && coefficients[0] == 1.0)) return 0;
    const tAnalysisBuffer scratch(4 * terms);
    if (!scratch) return statuses::analysisOutOfMemory;

    // Each cosine is the real part of a phasor that turns by a fixed step from sample to sample. Taking off 1 - cos of
    // the step, instead of multiplying by its cosine, keeps the precision in long blocks.
    double* const re = scratch.data();
    double* const im = re + terms;
    double* const oneMinusCos = im + terms;
    double* const sine = oneMinusCos + terms;
    for (int32_t k = 0; const double coefficient : coefficients)
    {
        const double halfStep = std::numbers::pi * k / count;
        // The alternating signs go into the starting values, so that the loop below only has to
        // add. A normalised Hann window starts with 1 and -1.
        re[k] = (k % 2 == 0 ? coefficient : -coefficient) / (normalise ? coefficients[0] : 1);
        im[k] = 0;
        // This equals 1 - cos(2 halfStep). Subtracting the cosine from 1 would cancel most digits
        // when the step is tiny.
        oneMinusCos[k] = 2 * std::sin(halfStep) * std::sin(halfStep);
        sine[k++] = std::sin(2 * halfStep);
    }

    // At the first sample all phasors are at angle 0. Its mirror would be sample `count`, outside
    // the block, so it is handled before the loop.
    samples[0] *= std::accumulate(re, re + terms, 0.0);
    for (int32_t i = 1; i <= count - i; ++i)
    {
        double value = re[0];
        for (ptrdiff_t k = 1; k < terms; ++k)
        {
            // Both updates need the real part from before the turn.
            const double previous = re[k];
            re[k] -= oneMinusCos[k] * previous + sine[k] * im[k];
            im[k] -= oneMinusCos[k] * im[k] - sine[k] * previous;
            value += re[k];
        }
        samples[i] *= value;
        // The window has the same value at i and at count - i. For a normalised Hann window over 4
        // samples, the loop finds 1 and 2, and sample 3 shares the 1. Sample 2 is its own mirror
        // and mustn't be multiplied twice.
        if (i != count - i) samples[count - i] *= value;
    }
    return 0;
}

int32_t applyCosineSumWindowByType(double* samples, int32_t count, int32_t type, bool normalise)
{
    if (count < 1) return statuses::analysisCountTooSmall;
    const std::span<const double> coefficients = getCosineSumCoefficients(type);
    if (coefficients.empty()) return statuses::analysisOptionNotAllowed;
    return applyCosineSumWindow(samples, count, coefficients, normalise);
}

std::span<const double> getCosineSumCoefficients(int32_t type)
{
    const tWindow* window = findWindow(type);
    if (!window) return {};
    // The span points into the table, so it stays valid. A window with a function has only zeros
    // here and gives an empty span, which applyCosineSumWindowByType refuses.
    return {window->coefficients.begin(), std::ranges::find(window->coefficients, 0.0)};
}

int32_t getWindowGains(int32_t type, WindowGains& gains)
{
    const tWindow* window = findWindow(type);
    if (!window || !window->nominalGains) return statuses::analysisOptionNotAllowed;
    gains = *window->nominalGains;
    return 0;
}

int32_t measureWindowGains(const double* window, int32_t count, WindowGains& gains)
{
    if (count < 1) return statuses::analysisCountTooSmall;
    const double sum = std::accumulate(window, window + count, 0.0);
    const double sumOfSquares = std::inner_product(window, window + count, window, 0.0);
    // Scaling the window changes the coherent gain but not the bandwidth. A sum of 0 makes the
    // bandwidth infinite or NaN.
    gains = {count * sumOfSquares / (sum * sum), sum / count};
    return 0;
}

}
