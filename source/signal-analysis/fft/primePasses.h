// The complex butterflies and passes of the primes that have no module: by the definition for small ones, by Rader's
// algorithm for large ones. With vectors as T they do one transform in each lane.
//
// A butterfly may work in place. Each of its two work arrays holds p - 1 numbers.
#pragma once

#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/columns.h"

namespace nSignalAnalysis
{
namespace
{

inline tTwiddles twiddlesOfColumn(const FactorRecord& record, ptrdiff_t r, ptrdiff_t j)
{
    return {record.twiddleRe + (j - 1) * (r - 1), record.twiddleIm + (j - 1) * (r - 1)};
}

// Computes a transform by its definition, with elements k and p - k paired, because they share their cosines and sines.
// It never fails.
template <class T>
int32_t complexDirectButterfly(ptrdiff_t p, const double* inRe, const double* inIm, double* outRe, double* outIm,
                               const FactorRecord& record, ptrdiff_t inStride, ptrdiff_t outStride, T* workRe,
                               T* workIm)
{
    const ptrdiff_t h = p / 2;
    const tComplex<T> first = load<T>(inRe, inIm, 0);
    tComplex<T> total = first;
    for (ptrdiff_t k = 0; k < h; ++k)
    {
        const tComplex<T> a = load<T>(inRe, inIm, (k + 1) * inStride), b = load<T>(inRe, inIm, (p - 1 - k) * inStride);
        total.re += workRe[k] = a.re + b.re;
        total.im += workIm[k] = a.im + b.im;
        workRe[h + k] = a.re - b.re;
        workIm[h + k] = a.im - b.im;
    }
    for (ptrdiff_t j = 1; j <= h; ++j)
    {
        tComplex<T> even = first, odd{};
        for (ptrdiff_t k = 0, i = j; k < h; ++k, i += i + j < p ? j : j - p)
        {
            even.re += record.cosines[i] * workRe[k];
            even.im += record.cosines[i] * workIm[k];
            odd.re += record.negatedSines[i] * workRe[h + k];
            odd.im += record.negatedSines[i] * workIm[h + k];
        }
        store<T>(outRe, outIm, j * outStride, {even.re - odd.im, even.im + odd.re});
        store<T>(outRe, outIm, (p - j) * outStride, {even.re + odd.im, even.im - odd.re});
    }
    store(outRe, outIm, 0, total);
    return 0;
}

// Multiplies two spectra, which convolves the signals. The product is conjugated, so that a second forward transform
// completes the convolution.
template <class T> void multiplyByRaderKernel(const RaderData& rader, double* re, double* im, ptrdiff_t stride)
{
    for (ptrdiff_t t = 0, length = lengthOf(*rader.subPlan); t < length; ++t)
    {
        const tComplex<T> product = load<T>(re, im, t * stride) * load<double>(rader.kernelRe, rader.kernelIm, t);
        store<T>(re, im, t * stride, {product.re, -product.im});
    }
}

// Computes a transform by Rader's algorithm. In the order of the powers of a primitive root, all bins but 0 are a
// cyclic convolution of length p - 1.
template <class T>
int32_t complexRaderButterfly(ptrdiff_t p, const double* inRe, const double* inIm, double* outRe, double* outIm,
                              const FactorRecord& record, ptrdiff_t inStride, ptrdiff_t outStride, T* workRe, T* workIm)
{
    const RaderData rader = record.rader;
    const tComplex<T> first = load<T>(inRe, inIm, 0);
    for (ptrdiff_t t = 1; t < p; ++t)
    {
        workRe[t - 1] = load<T>(inRe + rader.inIndex[t] * inStride);
        workIm[t - 1] = load<T>(inIm + rader.inIndex[t] * inStride);
    }
    double* const spectrumRe = outRe + outStride;
    double* const spectrumIm = outIm + outStride;
    int32_t status = executeComplexFFT(rader.subPlan, asDoubles(workRe), asDoubles(workIm), spectrumRe, spectrumIm,
                                       widthOf<T>, outStride, p - 1);
    if (status < 0) return status;

    // Bin 0 is the sum of all elements. The transform's own sum is far more exact than a running one.
    const tComplex<T> others = load<T>(spectrumRe, spectrumIm, 0);
    store<T>(outRe, outIm, 0, {first.re + others.re, first.im + others.im});

    multiplyByRaderKernel<T>(rader, spectrumRe, spectrumIm, outStride);
    status = executeComplexFFT(rader.subPlan, spectrumRe, spectrumIm, asDoubles(workRe), asDoubles(workIm), outStride,
                               widthOf<T>, p - 1);
    if (status < 0) return status;
    for (ptrdiff_t t = 1; t < p; ++t)
        store<T>(outRe, outIm, rader.outIndex[t] * outStride, {first.re + workRe[t - 1], first.im - workIm[t - 1]});
    return 0;
}

template <class T, auto butterfly>
int32_t complexPrimeTransforms(ptrdiff_t p, const double* inRe, const double* inIm, double* outRe, double* outIm,
                               const FactorRecord& record, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count)
{
    const tAnalysisBuffer scratch(2 * p * widthOf<T>);
    if (!scratch) return statuses::analysisOutOfMemory;
    T* const work = asNumbers<T>(scratch.data());

    int32_t status = 0;
    for (ptrdiff_t t = 0; t < count && status == 0; ++t)
    {
        const ptrdiff_t from = t * inStride, to = t * p * outStride;
        status = butterfly(p, inRe + from, inIm + from, outRe + to, outIm + to, record, inStride * count, outStride,
                           work, work + p);
    }
    return status;
}

template <class T, auto butterfly>
int32_t complexPrimePass(ptrdiff_t r, double* re, double* im, const FactorRecord& record, ptrdiff_t stride, ptrdiff_t m)
{
    const tAnalysisBuffer scratch(4 * r * widthOf<T>);
    if (!scratch) return statuses::analysisOutOfMemory;
    T* const work = asNumbers<T>(scratch.data());
    T* const xRe = work + 2 * r;
    T* const xIm = work + 3 * r;

    const ptrdiff_t step = stride * m;
    int32_t status = butterfly(r, re, im, re, im, record, step, step, work, work + r);
    for (ptrdiff_t j = 1; j < m && status == 0; ++j)
    {
        re += stride;
        im += stride;
        loadTwiddledColumn(r, re, im, step, twiddlesOfColumn(record, r, j), xRe, xIm);
        status = butterfly(r, asDoubles(xRe), asDoubles(xIm), re, im, record, widthOf<T>, step, work, work + r);
    }
    return status;
}

}
}
