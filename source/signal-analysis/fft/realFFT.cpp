// Runs a plan on a real signal. In stages this is done in real arithmetic. The other two arrangements work only on
// complex signals: one of even length is made a complex signal of half the length, and one of odd length gets imaginary
// parts of zero.
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/copyStrided.h"
#include "signal-analysis/fft/realPrimePasses.h"

#include <algorithm>

namespace nSignalAnalysis
{
namespace
{

int32_t runLeaves(const FFTPlan& plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                  ptrdiff_t count)
{
    const tFactor& leaf = plan.factors[plan.factorCount - 1];
    if (leaf.kind == tFactorKind::preferred)
    {
        leaf.realLeafPass(in, out, inStride, outStride, count);
        return 0;
    }
    const auto transforms = leaf.kind == tFactorKind::direct ? realDirectTransforms : realRaderTransforms;
    return transforms(leaf.radix, in, out, leaf.record, inStride, outStride, count);
}

int32_t runPass(const tFactor& factor, double* data, ptrdiff_t stride, ptrdiff_t m)
{
    if (factor.kind == tFactorKind::preferred)
    {
        factor.realRadixPass(data, factor.record.twiddleRe, factor.record.twiddleIm, stride, m);
        return 0;
    }
    const auto pass = factor.kind == tFactorKind::direct ? realDirectPass : realRaderPass;
    return pass(factor.radix, data, factor.record, stride, m);
}

int32_t runRealFFTStage(const FFTPlan& plan, int stage, const double* in, double* out, ptrdiff_t inStride,
                        ptrdiff_t outStride)
{
    const ptrdiff_t r = plan.factors[stage].radix, m = plan.factors[stage].blockLength;
    int32_t status = 0;
    if (stage == plan.factorCount - 2)
    {
        status = runLeaves(plan, in, out, inStride, outStride, r);
    }
    else
    {
        for (ptrdiff_t j = 0; j < r && status == 0; ++j)
            status =
                runRealFFTStage(plan, stage + 1, in + j * inStride, out + j * m * outStride, inStride * r, outStride);
    }
    return status < 0 ? status : runPass(plan.factors[stage], out, outStride, m);
}

int32_t runInStages(const FFTPlan& plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride)
{
    if (plan.factorCount > 1) return runRealFFTStage(plan, 0, in, out, inStride, outStride);
    if (plan.factorCount == 1) return runLeaves(plan, in, out, inStride, outStride, 1);
    *out = *in;
    return 0;
}

// Takes the even samples as real and the odd ones as imaginary parts of a complex signal, and separates the two in its
// spectrum.
int32_t runByHalves(const FFTPlan& plan, const double* in, double* out, ptrdiff_t inStride)
{
    const ptrdiff_t h = plan.key.length / 2;
    const int32_t status = executeComplexFFT(plan.halves.plan, in, in + inStride, out, out + h, 2 * inStride, 1, h);
    if (status < 0) return status;
    plan.key.widest->separateHalves(out, plan.halves.twiddleRe, plan.halves.twiddleIm, plan.key.length);
    return 0;
}

int32_t runByHalvesAndScatter(const FFTPlan& plan, const double* in, double* out, ptrdiff_t inStride,
                              ptrdiff_t outStride)
{
    const tAnalysisBuffer spectrum(plan.key.length);
    if (!spectrum) return statuses::analysisOutOfMemory;
    const int32_t status = runByHalves(plan, in, spectrum.data(), inStride);
    if (status == 0) copyStrided(spectrum.data(), out, 1, outStride, plan.key.length);
    return status;
}

// This is for odd lengths. Twice the work on vectors still beats the real passes on doubles.
int32_t runAsComplex(const FFTPlan& plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride)
{
    const ptrdiff_t n = plan.key.length;
    const tAnalysisBuffer scratch(inStride == 1 ? 3 * n : 4 * n);
    if (!scratch) return statuses::analysisOutOfMemory;
    double* const re = scratch.data();
    double* const im = re + n;
    double* const zeros = im + n;
    std::fill_n(zeros, n, 0.0);
    if (inStride != 1)
    {
        copyStrided(in, zeros + n, inStride, 1, n);
        in = zeros + n;
    }

    const int32_t status = executeComplexFFT(&plan, in, zeros, re, im, 1, 1, n);
    if (status < 0) return status;
    copyStrided(re, out, 1, outStride, n / 2 + 1);
    copyStrided(im + 1, out + (n - 1) * outStride, 1, -outStride, n / 2);
    return 0;
}

}

int32_t executeRealFFT(const FFTPlan* plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n)
{
    if (!plan) return statuses::analysisOutOfMemory;
    if (plan->key.length != n) return statuses::analysisNotPossible;

    if (plan->arrangement == tArrangement::stages) return runInStages(*plan, in, out, inStride, outStride);
    if (!plan->halves.plan) return runAsComplex(*plan, in, out, inStride, outStride);
    if (outStride == 1) return runByHalves(*plan, in, out, inStride);
    return runByHalvesAndScatter(*plan, in, out, inStride, outStride);
}

}
