// Discrete Fourier transforms of any length: X[k] = sum of x[j] exp(-2 pi i j k / n).
// Element k of an array stands at k * stride. Input and output must not overlap; the input is never written.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace nSignalAnalysis
{

// What is known of a length before the data come. Its holders share it, on any thread; the last one frees it.
struct FFTPlan;

// Null when the length is below 1 or memory is refused.
const FFTPlan* acquireFFTPlan(int32_t length);
void releaseFFTPlan(const FFTPlan* plan);
ptrdiff_t lengthOf(const FFTPlan& plan);

struct tPlanReleaser
{
    void operator()(const FFTPlan* plan) const { releaseFFTPlan(plan); }
};
using tHeldPlan = std::unique_ptr<const FFTPlan, tPlanReleaser>;

// All transforms answer analysisOutOfMemory when the plan is null or scratch memory is refused.

// Half-complex output: Re X[k] at k for k <= n / 2, Im X[k] at n - k for 0 < k < n / 2.
// A plan of another length is analysisNotPossible.
int32_t executeRealFFT(const FFTPlan* plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n);

// A plan of another length is complexPlanLengthMismatch. Only the inverse scales, by 1 / n.
int32_t executeComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                          ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n);
int32_t executeInverseComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe,
                                 double* outIm, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n);

}
