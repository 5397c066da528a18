// Discrete Fourier transforms of any length: X[k] = sum of x[j] exp(-2 pi i j k / n).
//
// The usual fast algorithms are all here, and `fft/arrangement.cpp` picks among them by the length: mixed-radix
// Cooley-Tukey with Winograd's small transforms, Rader's algorithm for large prime factors, and Bluestein's for what is
// left. So no length is slow.
//
// Element k of an array stands at k * stride. Input and output must not overlap; the input is never written.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace nSignalAnalysis
{

// All that can be worked out about a length before the data come. Plans are shared: whoever acquires one holds it, on
// any thread, and the last one who releases it frees it.
struct FFTPlan;

// Answers null when the length is below 1 or memory is refused.
const FFTPlan* acquireFFTPlan(int32_t length);
void releaseFFTPlan(const FFTPlan* plan);
ptrdiff_t lengthOf(const FFTPlan& plan);

struct tPlanReleaser
{
    void operator()(const FFTPlan* plan) const { releaseFFTPlan(plan); }
};
using tHeldPlan = std::unique_ptr<const FFTPlan, tPlanReleaser>;

// Transforms a real signal into *half-complex* order, which has no redundant bins: Re X[k] stands at k for k <= n / 2,
// and Im X[k] at n - k for 0 < k < n / 2. Answers `analysisNotPossible` for a plan of another length, and
// `analysisOutOfMemory` when the plan is null or scratch memory is refused.
int32_t executeRealFFT(const FFTPlan* plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n);

// Transforms a complex signal. Answers `complexPlanLengthMismatch` for a plan of another length, and
// `analysisOutOfMemory` when the plan is null or scratch memory is refused.
int32_t executeComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                          ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n);
// Undoes `executeComplexFFT`, and so scales by 1 / n. Answers the same codes.
int32_t executeInverseComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe,
                                 double* outIm, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n);

}
