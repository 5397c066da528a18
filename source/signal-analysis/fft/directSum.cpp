// The transforms by their definition: right for every length, but quadratic in time.
#include "signal-analysis/fft.h"

#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"

#include <cmath>
#include <complex>
#include <numbers>

namespace nSignalAnalysis
{

struct FFTPlan
{
    ptrdiff_t length;
    // Points just behind the struct, into the same allocation, so freeing the plan frees the roots
    // too.
    std::complex<double>* roots;
};

namespace
{

std::complex<double> bin(const FFTPlan& plan, const double* in, ptrdiff_t stride, ptrdiff_t k)
{
    std::complex<double> sum;
    // The roots repeat after `length`, so the exponent is reduced: for length 8, j = 3 and k = 5
    // take root 15 % 8 = 7.
    for (ptrdiff_t j = 0; j < plan.length; ++j) sum += in[j * stride] * plan.roots[j * k % plan.length];
    return sum;
}

}

// Answers null for a length below 1 as for failed memory, and the execute functions report both as
// `analysisOutOfMemory`.
const FFTPlan* acquireFFTPlan(int32_t length)
{
    void* block = nullptr;
    if (length < 1 || allocateAnalysisBuffer(sizeof(FFTPlan) + size_t(length) * 16, block) < 0) return nullptr;
    auto* plan = static_cast<FFTPlan*>(block);
    *plan = {length, reinterpret_cast<std::complex<double>*>(plan + 1)};
    for (int32_t k = 0; k < length; ++k) plan->roots[k] = std::polar(1.0, -2 * std::numbers::pi * k / length);
    return plan;
}

void releaseFFTPlan(const FFTPlan* plan)
{
    freeAnalysisBuffer(const_cast<FFTPlan*>(plan));
}

ptrdiff_t lengthOf(const FFTPlan& plan)
{
    return plan.length;
}

int32_t executeRealFFT(const FFTPlan* plan, const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n)
{
    if (!plan) return statuses::analysisOutOfMemory;
    if (plan->length != n) return statuses::analysisNotPossible;
    // Real parts go up from the front, imaginary ones down from the back: n = 4 gives re0, re1,
    // re2, im1. `out` must not overlap `in`, which every bin reads in full.
    for (ptrdiff_t k = 0; 2 * k <= n; ++k)
    {
        const std::complex<double> value = bin(*plan, in, inStride, k);
        // For k = 0 this slot would lie past the end. For even n the last k has one slot for both
        // parts, so the real part must be written second.
        if (k > 0) out[(n - k) * outStride] = value.imag();
        out[k * outStride] = value.real();
    }
    return 0;
}

int32_t executeComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe, double* outIm,
                          ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n)
{
    if (!plan) return statuses::analysisOutOfMemory;
    if (plan->length != n) return statuses::complexPlanLengthMismatch;
    for (ptrdiff_t k = 0; k < n; ++k)
    {
        // By linearity the transform is a + i b, where a and b are complex themselves.
        const std::complex<double> a = bin(*plan, inRe, inStride, k), b = bin(*plan, inIm, inStride, k);
        outRe[k * outStride] = a.real() - b.imag();
        outIm[k * outStride] = a.imag() + b.real();
    }
    return 0;
}

int32_t executeInverseComplexFFT(const FFTPlan* plan, const double* inRe, const double* inIm, double* outRe,
                                 double* outIm, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t n)
{
    // With real and imaginary parts exchanged on both sides, the forward transform is the inverse
    // times n.
    const int32_t status = executeComplexFFT(plan, inIm, inRe, outIm, outRe, inStride, outStride, n);
    if (status < 0) return status;
    for (ptrdiff_t k = 0; k < n; ++k)
    {
        outRe[k * outStride] /= double(n);
        outIm[k * outStride] /= double(n);
    }
    return 0;
}

}
