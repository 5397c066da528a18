#include "signal-analysis/inverseTransforms.h"

#include "numbers/statuses.h"

#include <complex>
#include <numbers>

namespace nSignalAnalysis
{
namespace
{

// Turns a half-complex spectrum into a Hartley transform, or back. That transform is its own inverse, and differs from
// the Fourier transform only by this step; so a forward transform can serve as an inverse one.
void halfComplexToHartley(double* x, ptrdiff_t stride, ptrdiff_t n)
{
    for (ptrdiff_t k = 1; k < n - k; ++k)
    {
        const double re = x[k * stride];
        const double im = x[(n - k) * stride];
        x[k * stride] = re - im;
        x[(n - k) * stride] = re + im;
    }
}

// The factor between element k of a DCT and bin k of a Fourier transform.
std::complex<double> dctTwiddle(ptrdiff_t m, ptrdiff_t k)
{
    const auto length = static_cast<double>(m);
    return std::polar(std::sqrt(k == 0 ? length : 2 * length),
                      std::numbers::pi * static_cast<double>(k) / (2 * length));
}

// Makhoul's algorithm: a DCT of m samples is a Fourier transform of the same length, if the samples are put in another
// order first.
int32_t inverseDCTEvenLength(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t m,
                             double* scratch, const FFTPlan* plan)
{
    double* const re = scratch;
    double* const im = scratch + m;
    double* const result = scratch + 2 * m;
    for (ptrdiff_t k = 0; k < m; ++k)
    {
        const std::complex<double> z = in[k * inStride] * dctTwiddle(m, k);
        re[k] = z.real();
        im[k] = z.imag();
    }
    if (const int32_t code = executeInverseComplexFFT(plan, re, im, result, result + m, 1, 1, m); code < 0) return code;

    // The even samples come first, then the odd ones backwards.
    for (ptrdiff_t t = 0; t < m; ++t) out[t * outStride] = result[t % 2 == 0 ? t / 2 : m - 1 - t / 2];
    return 0;
}

// A DCT of m samples is also the Fourier transform of these samples followed by their mirror image. That is twice as
// long, but real.
int32_t inverseDCTOddLength(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t m,
                            double* scratch, const FFTPlan* plan)
{
    double* const spectrum = scratch + 2 * m;
    spectrum[0] = 2 * in[0] * dctTwiddle(m, 0).real();
    spectrum[m] = 0;
    for (ptrdiff_t k = 1; k < m; ++k)
    {
        const std::complex<double> z = in[k * inStride] * dctTwiddle(m, k);
        spectrum[k] = z.real();
        spectrum[2 * m - k] = z.imag();
    }
    if (const int32_t code = inverseRealFFT(plan, spectrum, scratch, 1, 1, 2 * m); code < 0) return code;

    for (ptrdiff_t t = 0; t < m; ++t) out[t * outStride] = scratch[t];
    return 0;
}

}

int32_t inverseRealFFT(const FFTPlan* plan, double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride,
                       ptrdiff_t n)
{
    if (!plan) return statuses::analysisOutOfMemory;
    if (lengthOf(*plan) != n) return statuses::analysisNotPossible;

    const double scale = 1 / static_cast<double>(n);
    for (ptrdiff_t k = 0; k < n; ++k) in[k * inStride] *= scale;
    halfComplexToHartley(in, inStride, n);
    if (const int32_t code = executeRealFFT(plan, in, out, inStride, outStride, n); code < 0) return code;
    halfComplexToHartley(out, outStride, n);
    return 0;
}

int32_t inverseDCT(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t m, double* scratch,
                   const FFTPlan* plan)
{
    if (m < 1) return statuses::analysisCountTooSmall;
    return (m % 2 == 0 ? inverseDCTEvenLength : inverseDCTOddLength)(in, out, inStride, outStride, m, scratch, plan);
}

}
