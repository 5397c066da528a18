// Rader's algorithm for large prime factors: the part that can be worked out before the data come. In the order of the
// powers of a primitive root, a transform of prime length is a cyclic convolution; `primePasses.h` does that.
#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"

namespace nSignalAnalysis
{
namespace
{

// Fills both index tables with the powers of g. Answers false when these come back to 1 before they have passed every
// residue, because g is no primitive root then.
bool tryPrimitiveRoot(uint64_t g, uint64_t p, uint32_t* inIndex, uint32_t* outIndex)
{
    uint64_t power = 1;
    for (uint64_t t = 1; t < p - 1; ++t)
    {
        power = power * g % p;
        if (power == 1) return false;
        outIndex[t + 1] = inIndex[p - t] = static_cast<uint32_t>(power);
    }
    return true;
}

void buildRaderIndexTables(ptrdiff_t p, uint32_t* inIndex, uint32_t* outIndex)
{
    inIndex[0] = outIndex[0] = 0;
    inIndex[1] = outIndex[1] = 1;
    uint64_t g = 2;
    while (!tryPrimitiveRoot(g, static_cast<uint64_t>(p), inIndex, outIndex)) ++g;
}

int32_t computeRaderKernel(const FFTPlan& subPlan, double* kernelRe, double* kernelIm, const uint32_t* outIndex)
{
    const ptrdiff_t length = subPlan.key.length;
    const tAnalysisBuffer scratch(2 * length);
    if (!scratch) return statuses::analysisOutOfMemory;
    double* const re = scratch.data();
    double* const im = re + length;

    for (ptrdiff_t k = 0; k < length; ++k) re[k] = outIndex[k + 1];
    subPlan.key.widest->computeRootsOfUnity(re, im, length, length + 1);
    for (ptrdiff_t k = 0; k < 2 * length; ++k) re[k] /= static_cast<double>(length);
    return executeComplexFFT(&subPlan, re, im, kernelRe, kernelIm, 1, 1, length);
}

int32_t setUpRaderFactor(const tPlanKey& key, ptrdiff_t p, RaderData& rader)
{
    const bool isSideBySide = key.use == tPlanUse::signalsSideBySide;
    rader.subPlan = findOrBuildFFTPlan({p - 1, key.widest, isSideBySide ? key.use : tPlanUse::anySignal});
    if (!rader.subPlan) return statuses::analysisOutOfMemory;
    // The kernel is a single signal, even where the sub-plan is for several side by side.
    const FFTPlan* const kernelPlan = findOrBuildFFTPlan({p - 1, key.widest, tPlanUse::anySignal});
    if (!kernelPlan) return statuses::analysisOutOfMemory;

    buildRaderIndexTables(p, rader.inIndex, rader.outIndex);
    const int32_t status = computeRaderKernel(*kernelPlan, rader.kernelRe, rader.kernelIm, rader.outIndex);
    dropFFTPlanReference(kernelPlan);
    return status;
}

}

int32_t setUpRaderFactors(FFTPlan& plan)
{
    for (tFactor& factor : factorsOf(plan))
    {
        if (factor.kind != tFactorKind::rader) continue;
        const int32_t status = setUpRaderFactor(plan.key, factor.radix, factor.record.rader);
        if (status < 0) return status;
    }
    return 0;
}

void freeRaderData(FFTPlan& plan)
{
    for (tFactor& factor : factorsOf(plan)) dropFFTPlanReference(std::exchange(factor.record.rader, {}).subPlan);
}

}
