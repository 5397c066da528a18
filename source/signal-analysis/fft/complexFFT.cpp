// Runs a plan on a complex signal: first the leaves, then the passes that join their blocks.
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/copyStrided.h"

namespace nSignalAnalysis
{
namespace
{

// So many complex elements fit the nearest cache together with their twiddles.
constexpr ptrdiff_t longestBreadthFirst = 1280;

// Does `count` transforms of the leaf's length.
int32_t runLeaves(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                  ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count)
{
    const tFactor& leaf = plan.factors[plan.factorCount - 1];
    if (leaf.kind == tFactorKind::preferred)
    {
        leaf.complexLeafPass(inRe, inIm, outRe, outIm, inStride, outStride, count);
        return 0;
    }
    const auto transforms =
        leaf.kind == tFactorKind::direct ? plan.passes->complexDirectTransforms : plan.passes->complexRaderTransforms;
    return transforms(leaf.radix, inRe, inIm, outRe, outIm, leaf.record, inStride, outStride, count);
}

// Joins the blocks of one factor, in place.
int32_t runPass(const FFTPlan& plan, const tFactor& factor, double* re, double* im, ptrdiff_t stride, ptrdiff_t m)
{
    if (factor.kind == tFactorKind::preferred)
    {
        factor.complexRadixPass(re, im, factor.record.twiddleRe, factor.record.twiddleIm, stride, m);
        return 0;
    }
    const auto pass =
        factor.kind == tFactorKind::direct ? plan.passes->complexDirectPass : plan.passes->complexRaderPass;
    return pass(factor.radix, re, im, factor.record, stride, m);
}

// Transforms the r parts of the signal that belong to a stage's factor, each depth first, and then joins them. In this
// order a part is joined soon after it was computed, while it is still in the cache.
int32_t runComplexFFTStage(const FFTPlan& plan, int stage, const double* inRe, const double* inIm, double* outRe,
                           double* outIm, ptrdiff_t inStride, ptrdiff_t outStride)
{
    const ptrdiff_t r = plan.factors[stage].radix, m = plan.factors[stage].blockLength;
    int32_t status = 0;
    if (stage == plan.factorCount - 2)
    {
        status = runLeaves(plan, inRe, inIm, outRe, outIm, inStride, outStride, r);
    }
    else
    {
        for (ptrdiff_t j = 0, from = 0, to = 0; j < r && status == 0; ++j, from += inStride, to += m * outStride)
            status = runComplexFFTStage(plan, stage + 1, inRe + from, inIm + from, outRe + to, outIm + to, inStride * r,
                                        outStride);
    }
    return status < 0 ? status : runPass(plan, plan.factors[stage], outRe, outIm, outStride, m);
}

int32_t runInStages(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                    ptrdiff_t inStride, ptrdiff_t outStride)
{
    if (plan.factorCount > 1) return runComplexFFTStage(plan, 0, inRe, inIm, outRe, outIm, inStride, outStride);
    if (plan.factorCount == 1) return runLeaves(plan, inRe, inIm, outRe, outIm, inStride, outStride, 1);
    *outRe = *inRe;
    *outIm = *inIm;
    return 0;
}

// Joins the leaves of `count` neighbouring transforms. It goes depth first until one of them fits the nearest cache,
// and from there on does each pass for all of them.
int32_t runVectorStage(const FFTPlan& plan, int stage, double* re, double* im, ptrdiff_t count)
{
    const tFactor& factor = plan.factors[stage];
    const ptrdiff_t r = factor.radix, m = factor.blockLength;
    if (stage < plan.factorCount - 2)
    {
        const ptrdiff_t blocks = count * r, atOnce = r * m <= longestBreadthFirst ? blocks : 1;
        for (ptrdiff_t block = 0; block < blocks; block += atOnce)
        {
            const int32_t status = runVectorStage(plan, stage + 1, re + block * m, im + block * m, atOnce);
            if (status < 0) return status;
        }
    }
    const tVectorPasses& passes = *factor.kernels->vectorPasses;
    return (factor.columnPlan ? passes.delegatingRadixPass : passes.radixPassTable.slots[r])(factor, re, im, m, count);
}

// Answers the leaf pass that can read the input as it lies, or null when there is none. Real and imaginary parts may
// alternate in one array, as the two halves of a real signal do.
tVectorLeafPass* vectorLeafPassFor(const FFTPlan& plan, const double* inRe, const double* inIm, ptrdiff_t inStride)
{
    if (plan.arrangement != tArrangement::vectors) return nullptr;
    const tFactor& leaf = plan.factors[plan.factorCount - 1];
    const tVectorPasses& passes = *leaf.kernels->vectorPasses;
    if (inStride == 1) return leaf.columnPlan ? passes.delegatingLeafPass : passes.leafPassTable.slots[leaf.radix];
    const bool isInterleaved = inStride == 2 && inIm == inRe + 1;
    return isInterleaved && !leaf.columnPlan ? passes.interleavedLeafPassTable.slots[leaf.radix] : nullptr;
}

int32_t runOnVectors(const FFTPlan& plan, tVectorLeafPass leafPass, const double* inRe, const double* inIm,
                     double* outRe, double* outIm)
{
    const tFactor& leaf = plan.factors[plan.factorCount - 1];
    const int32_t status = leafPass(leaf, inRe, inIm, outRe, outIm, plan.leafBlocks, plan.leafCount);
    return status < 0 ? status : runVectorStage(plan, 0, outRe, outIm, 1);
}

// Vectors need elements without gaps, so a signal with a stride is copied first, and its transform is scattered.
int32_t runOnCopies(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                    ptrdiff_t inStride, ptrdiff_t outStride)
{
    const ptrdiff_t n = plan.key.length;
    const tAnalysisBuffer scratch(outStride == 1 ? 2 * n : 4 * n);
    if (!scratch) return statuses::analysisOutOfMemory;
    double* const in = scratch.data();
    copyStrided(inRe, in, inStride, 1, n);
    copyStrided(inIm, in + n, inStride, 1, n);
    if (outStride == 1) return executeComplexFFT(&plan, in, in + n, outRe, outIm, 1, 1, n);

    double* const out = in + 2 * n;
    const int32_t status = executeComplexFFT(&plan, in, in + n, out, out + n, 1, 1, n);
    if (status < 0) return status;
    copyStrided(out, outRe, 1, outStride, n);
    copyStrided(out + n, outIm, 1, outStride, n);
    return 0;
}

// The inverse transform's element k is the forward one's element n - k, so the inverse takes no code of its own.
void reverseAndScale(double* data, ptrdiff_t stride, ptrdiff_t n)
{
    const double scale = 1 / static_cast<double>(n);
    data[0] *= scale;
    for (ptrdiff_t k = 1; 2 * k <= n; ++k)
    {
        const double low = data[k * stride], high = data[(n - k) * stride];
        data[k * stride] = high * scale;
        data[(n - k) * stride] = low * scale;
    }
}

}

int32_t executeComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                          ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n)
{
    if (!plan) return statuses::analysisOutOfMemory;
    if (plan->key.length != n) return statuses::complexPlanLengthMismatch;

    if (plan->arrangement == tArrangement::stages)
        return runInStages(*plan, inRe, inIm, outRe, outIm, inStride, outStride);
    if (plan->arrangement == tArrangement::chirp && inStride == 1 && outStride == 1)
        return runChirpFFT(*plan, inRe, inIm, outRe, outIm);
    tVectorLeafPass* const leafPass = vectorLeafPassFor(*plan, inRe, inIm, inStride);
    if (leafPass && outStride == 1) return runOnVectors(*plan, leafPass, inRe, inIm, outRe, outIm);
    return runOnCopies(*plan, inRe, inIm, outRe, outIm, inStride, outStride);
}

int32_t executeInverseComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe,
                                 double* outIm, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n)
{
    const int32_t status = executeComplexFFT(plan, inRe, inIm, outRe, outIm, inStride, outStride, n);
    if (status < 0) return status;
    reverseAndScale(outRe, outStride, n);
    reverseAndScale(outIm, outStride, n);
    return 0;
}

}
