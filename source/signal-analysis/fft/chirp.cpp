// Bluestein's algorithm, also known as the chirp-z transform. Since 2 j k = j^2 + k^2 - (k - j)^2, a transform of any
// length is a convolution with a chirp, between two multiplications by the chirp's conjugate. The convolution can be
// done at any length that is long enough, so it takes one with small factors.
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"

#include <algorithm>

namespace nSignalAnalysis
{
namespace
{

constexpr ptrdiff_t doublesPerPage = 512;
// How far arrays are shifted against each other, in doubles: a quarter of a page and a cache line.
constexpr ptrdiff_t stagger = doublesPerPage / 4 + cacheLineSize / sizeof(double);

// Computes exp(-pi i k^2 / n). The squares are kept below 2 n, from which on the chirp repeats.
void computeChirp(const FFTPlan& plan)
{
    const ptrdiff_t n = plan.key.length;
    for (ptrdiff_t k = 0, square = 0; k < n; ++k)
    {
        plan.chirp.re[k] = static_cast<double>(square);
        square += 2 * k + 1;
        if (square >= 2 * n) square -= 2 * n;
    }
    plan.key.widest->computeRootsOfUnity(plan.chirp.re, plan.chirp.im, n, 2 * n);
}

}

int32_t setUpChirp(FFTPlan& plan)
{
    tChirp& chirp = plan.chirp;
    const ptrdiff_t n = plan.key.length, length = chirpConvolutionLength(n);
    chirp.convolutionPlan = findOrBuildFFTPlan({length, plan.key.widest, tPlanUse::complexSignal});
    if (!chirp.convolutionPlan) return statuses::analysisOutOfMemory;
    const tAnalysisBuffer scratch(2 * length);
    if (!scratch) return statuses::analysisOutOfMemory;
    double* const re = scratch.data();
    double* const im = re + length;

    computeChirp(plan);
    std::fill_n(re, 2 * length, 0.0);
    const double scale = 1 / static_cast<double>(length);
    for (ptrdiff_t k = 0; k < n; ++k)
    {
        // The chirp is the same on both sides of 0, and negative indexes stand at the end.
        const ptrdiff_t mirror = k == 0 ? 0 : length - k;
        re[k] = re[mirror] = scale * chirp.re[k];
        im[k] = im[mirror] = -scale * chirp.im[k];
    }
    return executeComplexFFT(chirp.convolutionPlan, re, im, chirp.kernelRe, chirp.kernelIm, 1, 1, length);
}

int32_t runChirpFFT(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm)
{
    const tChirp& chirp = plan.chirp;
    const ptrdiff_t n = plan.key.length, length = chirp.convolutionPlan->key.length;
    // Arrays a multiple of a page apart would compete for the same sets of the cache, so they are staggered.
    const ptrdiff_t spacing = (length + doublesPerPage - 1) / doublesPerPage * doublesPerPage + stagger;
    const tAnalysisBuffer scratch(4 * spacing);
    if (!scratch) return statuses::analysisOutOfMemory;
    double* const re = scratch.data();
    double* const im = re + spacing;
    double* const spectrumRe = im + spacing;
    double* const spectrumIm = spectrumRe + spacing;

    plan.key.widest->multiply(inRe, inIm, chirp.re, chirp.im, re, im, n);
    std::fill(re + n, re + length, 0.0);
    std::fill(im + n, im + length, 0.0);
    int32_t status = executeComplexFFT(chirp.convolutionPlan, re, im, spectrumRe, spectrumIm, 1, 1, length);
    if (status < 0) return status;
    plan.key.widest->multiply(spectrumRe, spectrumIm, chirp.kernelRe, chirp.kernelIm, spectrumRe, spectrumIm, length);
    // With real and imaginary parts exchanged, the forward transform is the backward one.
    status = executeComplexFFT(chirp.convolutionPlan, spectrumIm, spectrumRe, im, re, 1, 1, length);
    if (status < 0) return status;
    plan.key.widest->multiply(re, im, chirp.re, chirp.im, outRe, outIm, n);
    return 0;
}

}
