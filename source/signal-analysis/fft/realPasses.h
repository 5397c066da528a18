// The real passes of the radices that have a module, and the steps that they share with those of the other primes.
//
// A pass joins r half-complex blocks of length m. Their column 0 is real. Columns j and m - j are the real and
// imaginary parts of one complex column, a *pair*. The middle column of an even m is real again, but has twiddles.
#pragma once

#include "signal-analysis/fft/complexPasses.h"

namespace nSignalAnalysis
{
namespace
{

// Writes a complex column back as a pair. Bins beyond the middle of the spectrum are kept as their mirror images, which
// are their conjugates.
inline void storePair(ptrdiff_t r, const double* re, const double* im, double* column, double* mirror, ptrdiff_t step)
{
    UNROLLED for (ptrdiff_t q = 0; q < r; ++q)
    {
        const bool isBelowMiddle = 2 * q < r;
        column[q * step] = isBelowMiddle ? re[q] : -im[q];
        mirror[(r - 1 - q) * step] = isBelowMiddle ? im[q] : re[q];
    }
}

inline void loadMiddle(ptrdiff_t r, const double* column, ptrdiff_t step, tTwiddles twiddles, double* re, double* im)
{
    re[0] = column[0];
    im[0] = 0;
    for (ptrdiff_t k = 1; k < r; ++k)
    {
        re[k] = column[k * step] * twiddles(k).re;
        im[k] = column[k * step] * twiddles(k).im;
    }
}

inline void storeMiddle(ptrdiff_t r, const double* re, const double* im, double* column, ptrdiff_t step)
{
    for (ptrdiff_t q = 0; q < r; ++q) column[q * step] = 2 * q < r ? re[q] : im[r - 1 - q];
}

// Transforms one real column. It may work in place.
template <int r>
[[gnu::noinline, gnu::flatten]] void realRadixKernel(const double* in, double* out, ptrdiff_t inStride,
                                                     ptrdiff_t outStride)
{
    double x[r], X[r];
    loadColumn(r, in, inStride, x);
    realModule(tRadix<r>{}, x, X);
    storeColumn(r, X, out, outStride);
}

template <int r>
void realLeafPass(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count)
{
    for (ptrdiff_t t = 0; t < count; ++t)
        realRadixKernel<r>(in + t * inStride, out + t * r * outStride, inStride * count, outStride);
}

template <int r>
[[gnu::flatten]] void realRadixPairButterfly(double* column, double* mirror, const double* twiddleRe,
                                             const double* twiddleIm, ptrdiff_t step)
{
    double re[r], im[r];
    loadTwiddledColumn(r, column, mirror, step, tTwiddles{twiddleRe, twiddleIm}, re, im);
    complexModule(tRadix<r>{}, re, im);
    storePair(r, re, im, column, mirror, step);
}

template <int r>
void realRadixMiddleButterfly(double* column, const double* twiddleRe, const double* twiddleIm, ptrdiff_t step)
{
    if constexpr (r == 2)
    {
        // The only twiddle is -i.
        column[step] = -column[step];
    }
    else
    {
        double re[r], im[r];
        loadMiddle(r, column, step, {twiddleRe, twiddleIm}, re, im);
        complexModule(tRadix<r>{}, re, im);
        storeMiddle(r, re, im, column, step);
    }
}

template <int r>
void realRadixPass(double* data, const double* twiddleRe, const double* twiddleIm, ptrdiff_t stride, ptrdiff_t m)
{
    const ptrdiff_t step = stride * m;
    realRadixKernel<r>(data, data, step, step);
    for (ptrdiff_t j = 1; 2 * j < m; ++j, twiddleRe += r - 1, twiddleIm += r - 1)
        realRadixPairButterfly<r>(data + j * stride, data + (m - j) * stride, twiddleRe, twiddleIm, step);
    if (m % 2 == 0) realRadixMiddleButterfly<r>(data + m / 2 * stride, twiddleRe, twiddleIm, step);
}

}
}
