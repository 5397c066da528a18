#include "signal-analysis/windowShapes.h"

#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/inverseTransforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi;

namespace nSignalAnalysis
{
namespace
{

constexpr double defaultGaussianSigma = 0.2;

// Answers the length of the symmetric window of which the block takes its first samples.
ptrdiff_t fullLength(int32_t count, bool symmetric)
{
    return ptrdiff_t{count} + (symmetric ? 0 : 1);
}

// Computes each value of the window once, and uses it on both sides of the centre.
template <class Shape> int32_t multiplyByShape(double* samples, int32_t count, bool symmetric, Shape shape)
{
    if (count < 1) return statuses::analysisCountTooSmall;
    const ptrdiff_t last = fullLength(count, symmetric) - 1;
    for (ptrdiff_t i = 0; i <= last - i; ++i)
    {
        const double value = shape(static_cast<double>(2 * i) / static_cast<double>(last));
        const ptrdiff_t mirror = last - i;
        samples[i] *= value;
        if (mirror != i && mirror < count) samples[mirror] *= value;
    }
    return 0;
}

// Writes the lower half of the window's spectrum. That is the Chebyshev polynomial of degree m - 1, stretched so that
// it reaches the ratio at bin 0; the window is its inverse transform.
void chebyshevSpectrum(double* spectrum, ptrdiff_t m, double ratio)
{
    const auto degree = static_cast<double>(m - 1);
    const double stretch = std::cosh(std::acosh(ratio) / degree);
    spectrum[0] = ratio;
    for (ptrdiff_t k = 1; k < m - k; ++k)
    {
        // The degree magnifies any error of this cosine, so a recurrence won't do for long windows.
        const double x = stretch * std::cos(pi * static_cast<double>(k) / static_cast<double>(m));
        spectrum[k] = x > 1 ? std::cosh(degree * std::acosh(x)) : std::cos(degree * std::acos(x));
    }
}

// Computes the symmetric window of m samples, at any scale. The centre of an even one lies between two samples, and the
// inverse transform that allows for this is a DCT.
int32_t dolphChebyshevSamples(double* window, ptrdiff_t m, double ratio)
{
    const bool isOdd = m % 2 != 0;
    const ptrdiff_t half = (m + 1) / 2;
    const ptrdiff_t planLength = isOdd ? m : planLengthOfInverseDCT(half);
    const tHeldPlan plan(planLength <= INT32_MAX ? acquireFFTPlan(static_cast<int32_t>(planLength)) : nullptr);
    if (!plan) return statuses::analysisOutOfMemory;
    const tAnalysisBuffer buffer(isOdd ? m : half + 4 * half);
    if (!buffer) return statuses::analysisOutOfMemory;

    double* const spectrum = buffer.data();
    chebyshevSpectrum(spectrum, m, ratio);
    if (isOdd)
        std::fill(spectrum + half, spectrum + m, 0.0);
    else
        spectrum[0] *= std::sqrt(0.5);
    const int32_t code = isOdd ? inverseRealFFT(plan.get(), spectrum, window, 1, 1, m)
                               : inverseDCT(spectrum, window, 1, 1, half, spectrum + half, plan.get());
    if (code < 0) return code;

    // Both transforms start at the window's centre, so the right half comes first and the left one is its mirror image.
    std::copy(window + m % 2, window + half, window + half);
    std::reverse(window, window + half);
    return 0;
}

}

double bartlettHannWindow(double position)
{
    return 0.24 * position + 0.38 * (1 - std::cos(pi * position));
}

double bohmanWindow(double position)
{
    return std::sin(pi * position) / pi - position * std::cos(pi * position);
}

double parzenWindow(double position)
{
    const double distance = 1 - position;
    return distance <= 0.5 ? 1 - 6 * distance * distance * position : 2 * position * position * position;
}

double welchWindow(double position)
{
    return position * (2 - position);
}

int32_t applyWindowShape(tWindowShape shape, double* samples, int32_t count, double* output)
{
    if (output && output != samples) std::copy_n(samples, count, output);
    return count == 1 ? 0 : multiplyByShape(output ? output : samples, count, false, shape);
}

int32_t triangleWindow(double* samples, int32_t count)
{
    return multiplyByShape(samples, count, false, [](double position) { return position; });
}

int32_t kaiserWindow(double* samples, int32_t count, double beta)
{
    const double peak = besselI0(beta);
    return multiplyByShape(samples, count, false,
                           [&](double position) { return besselI0(beta * std::sqrt(welchWindow(position))) / peak; });
}

int32_t gaussianWindow(double* samples, int32_t count, double sigma, bool symmetric)
{
    if (count == 1) return 0;
    const auto length = static_cast<double>(fullLength(count, symmetric));
    const double width = (sigma <= 0 ? defaultGaussianSigma : sigma) * length;
    return multiplyByShape(samples, count, symmetric, [&](double position) {
        const double deviations = (1 - position) * (length - 1) / 2 / width;
        return std::exp(-0.5 * deviations * deviations);
    });
}

int32_t dolphChebyshevWindow(double* samples, int32_t count, double ratio, bool symmetric)
{
    if (count < 1) return statuses::analysisCountTooSmall;
    if (count == 1) return 0;

    const ptrdiff_t length = fullLength(count, symmetric);
    const tAnalysisBuffer buffer(length);
    if (!buffer) return statuses::analysisOutOfMemory;
    double* const window = buffer.data();
    if (const int32_t code = dolphChebyshevSamples(window, length, std::max(1.0, ratio)); code < 0) return code;

    // The peak is at the centre, except with a low ratio, where it is at the edges.
    const double peak = *std::max_element(window, window + (length + 1) / 2);
    for (ptrdiff_t i = 0; i < count; ++i) samples[i] *= window[i] / peak;
    return 0;
}

double besselI0(double x)
{
    constexpr int mostTerms = 25;
    constexpr double negligible = 1e-8;
    double term = 1;
    double sum = 1;
    for (int j = 1; j <= mostTerms && term > negligible; ++j)
    {
        term *= x * x / (4 * j * j);
        sum += term;
    }
    return sum;
}

}
