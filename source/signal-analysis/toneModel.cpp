#include "signal-analysis/toneModel.h"

#include <numbers>

using std::numbers::pi;

// The one routine that the library takes from BLAS, declared as the GNU Fortran compiler builds it: it takes every
// argument by address, and returns a complex number as C does.
extern "C" __complex__ double zdotc_(const int* count, const std::complex<double>* x, const int* xStride,
                                     const std::complex<double>* y, const int* yStride);

namespace nSignalAnalysis
{
namespace
{

using tComplex = std::complex<double>;
using tBins = std::array<tComplex, 3>;

constexpr int mostPasses = 100;
constexpr double relativeTolerance = 1e-7;
constexpr double edgeToleranceInBins = 1e-6;

// Answers the derivative by a central difference.
template <class Function> double slopeAt(double v, Function function)
{
    constexpr double h = 0x1p-30;
    return (function(v + h) - function(v - h)) / (2 * h);
}

// Answers the sum of conj(x) y over the first bins.
tComplex complexDotProduct(int count, const tBins& x, const tBins& y)
{
    const int stride = 1;
    return zdotc_(&count, x.data(), &stride, y.data(), &stride);
}

// Answers the spectrum of n samples of 1 / n, which is the Dirichlet kernel. The Hann window is three of these.
tComplex dirichletKernel(double frequency, int32_t n)
{
    // The kernel repeats with the sample rate, and at a whole cycle both sines would be nothing but rounding.
    const double x = pi * (frequency - std::round(frequency));
    const double ratio = x == 0 ? 1 : std::sin(n * x) / (n * std::sin(x));
    const double angle = (1 - n) * x;
    return {ratio * std::cos(angle), ratio * std::sin(angle)};
}

// Answers what a complex tone of frequency v leaves in the three bins.
tBins kernelOfTone(const PeakRecord& peak, int32_t n, double v)
{
    const auto inBin = [&](int j) { return hannKernel(peak.start + j * peak.step - v, n); };
    return {inBin(0), inBin(1), inBin(2)};
}

// Is zero where the first two bins have the same share of the magnitudes as they would for a tone at v. It knows
// nothing of the tone's image, so it gives only a first estimate.
double magnitudeRatioFunction(const PeakRecord& peak, int32_t n, double v)
{
    const tBins kernel = kernelOfTone(peak, n, v);
    const double measured = std::abs(peak.bins[0]) + std::abs(peak.bins[1]);
    const double modelled = std::abs(kernel[0]) + std::abs(kernel[1]);
    return modelled * (measured + std::abs(peak.bins[2])) - (modelled + std::abs(kernel[2])) * measured;
}

// A first estimate, and the range that later ones mustn't leave.
struct tBracket
{
    double estimate, lower, upper;

    // Answers false for NaN.
    bool excludes(double v) const { return v < lower || v > upper; }
};

// Makes a first estimate from the magnitudes alone. It takes a secant over a quarter of a bin, on a side of the middle
// bin where the slope keeps its sign.
tBracket bracketToneFrequency(const PeakRecord& peak, int32_t n)
{
    const auto g = [&](double v) { return magnitudeRatioFunction(peak, n, v); };
    const auto at = [&](double bins) { return peak.start + bins * peak.step; };

    const bool isSmoothBelow = slopeAt(at(0.75), g) * slopeAt(at(1), g) >= 0;
    const double from = isSmoothBelow ? at(0.75) : at(1);
    const double to = isSmoothBelow ? at(1) : at(1.25);
    const double gFrom = g(from);

    tBracket bracket{from + gFrom / (gFrom - g(to)) * (to - from), at(0), at(2)};
    if (bracket.excludes(bracket.estimate)) bracket.estimate = at(1);
    return bracket;
}

// How well a frequency fits, and the amplitude that goes with it.
struct tModelFit
{
    tComplex amplitude;
    // Zero where two bins and three bins agree on the amplitude, which they do at the tone's frequency.
    double objective;
};

tModelFit evaluateToneModel(const PeakRecord& peak, int32_t n, double v)
{
    const tBins tone = kernelOfTone(peak, n, v);
    const tBins image = kernelOfTone(peak, n, -v);
    // In these differences the image cancels: for a tone at v the first is the amplitude times the second.
    const auto projection = [&](int bins) {
        return complexDotProduct(bins, tone, peak.bins) - complexDotProduct(bins, peak.bins, image);
    };
    const auto energy = [&](int bins) {
        return (complexDotProduct(bins, tone, tone) - complexDotProduct(bins, image, image)).real();
    };
    const tComplex projectionOfAll = projection(3);
    const double energyOfAll = energy(3);
    const double objective = std::abs(projectionOfAll * energy(2)) - std::abs(projection(2) * energyOfAll);

    // An outer bin is the peak only at 0 and at half the sample rate. There the tone is its own image, both differences
    // vanish, and each of the two accounts for half.
    const auto liesOn = [&](int j) {
        return std::abs(v - peak.start - j * peak.step) <= edgeToleranceInBins * peak.step;
    };
    if (liesOn(0) || liesOn(2))
        return {complexDotProduct(3, tone, peak.bins) / 2.0 / complexDotProduct(3, tone, tone).real(), objective};
    return {projectionOfAll / energyOfAll, objective};
}

}

tComplex hannKernel(double frequency, int32_t n)
{
    const double bin = 1.0 / n;
    return dirichletKernel(frequency, n) -
           0.5 * (dirichletKernel(frequency - bin, n) + dirichletKernel(frequency + bin, n));
}

tFittedTone refineToneFrequency(const PeakRecord& peak, int32_t n)
{
    const tBracket bracket = bracketToneFrequency(peak, n);
    const auto objective = [&](double v) { return evaluateToneModel(peak, n, v).objective; };

    // Newton's method finds the zero of the objective. The step that ends it isn't taken, since the amplitude belongs
    // to the frequency before it.
    double v = bracket.estimate;
    for (int pass = 1;; ++pass)
    {
        const tModelFit fit = evaluateToneModel(peak, n, v);
        const double step = fit.objective / slopeAt(v, objective);
        const double next = v - step;
        // A constant signal fits so exactly that objective and slope can both be 0.
        const bool isSettled = std::isnan(step) || std::abs(step) <= relativeTolerance * std::abs(next);
        if (isSettled || bracket.excludes(next) || pass == mostPasses)
            return {v, std::abs(fit.amplitude), std::arg(fit.amplitude) * 180 / pi};
        v = next;
    }
}

}
