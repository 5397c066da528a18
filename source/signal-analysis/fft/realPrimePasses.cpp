/*
 * Transforms columns of prime length, and joins blocks in place, for primes without a module. A
 * pass runs a real butterfly on column 0, then its complex counterpart on the pairs and, when m is
 * even, on the middle column. Both methods share one signature, so the same two drivers serve
 * them, and a failing status ends the work.
 */
#include "signal-analysis/fft/realPrimePasses.h"

#include "signal-analysis/fft/primePasses.h"
#include "signal-analysis/fft/realPasses.h"

namespace nSignalAnalysis
{
namespace
{

int32_t realPrimeTransforms(tRealButterfly butterfly, ptrdiff_t workSize, ptrdiff_t p, const double* in, double* out,
                            const FactorRecord& record, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count)
{
    const tAnalysisBuffer scratch(2 * workSize);
    if (!scratch) return statuses::analysisOutOfMemory;

    int32_t status = 0;
    // The samples of one transform lie count apart, its results side by side: with p = 11 and
    // count = 3, transform 1 reads samples 1, 4, 7 and so on, and fills places 11 to 21.
    for (ptrdiff_t t = 0; t < count && status == 0; ++t)
        status = butterfly(p, in + t * inStride, out + t * p * outStride, record, inStride * count, outStride,
                           scratch.data(), scratch.data() + workSize);
    return status;
}

// The steps of one pass on columns with twiddles. Its 4 r doubles of scratch hold a complex column and two work arrays.
template <auto complexButterfly> struct tTwiddledSteps
{
    ptrdiff_t r;
    const FactorRecord& record;
    ptrdiff_t step;
    double* re;
    // Members are initialised in the order of declaration, so this must stay below `re`.
    double* im = re + r;

    int32_t pairButterfly(ptrdiff_t j, double* column, double* mirror) const
    {
        loadTwiddledColumn(r, column, mirror, step, twiddles(j), re, im);
        const int32_t status = transform();
        storePair(r, re, im, column, mirror, step);
        return status;
    }

    int32_t middleButterfly(ptrdiff_t j, double* column) const
    {
        loadMiddle(r, column, step, twiddles(j), re, im);
        const int32_t status = transform();
        storeMiddle(r, re, im, column, step);
        return status;
    }

    tTwiddles twiddles(ptrdiff_t j) const { return twiddlesOfColumn(record, r, j); }
    int32_t transform() const { return complexButterfly(r, re, im, re, im, record, 1, 1, re + 2 * r, re + 3 * r); }
};

template <tRealButterfly realButterfly, auto complexButterfly>
int32_t realPrimePass(ptrdiff_t r, double* data, const FactorRecord& record, ptrdiff_t stride, ptrdiff_t m)
{
    const tAnalysisBuffer scratch(4 * r);
    if (!scratch) return statuses::analysisOutOfMemory;

    const ptrdiff_t step = stride * m;
    const tTwiddledSteps<complexButterfly> steps{r, record, step, scratch.data()};
    // Column 0 is real and needs no twiddles. It borrows the scratch of the later steps, as
    // nothing there has to outlive a butterfly.
    int32_t status = realButterfly(r, data, data, record, step, step, scratch.data(), scratch.data() + 2 * r);
    for (ptrdiff_t j = 1; 2 * j < m && status == 0; ++j)
        status = steps.pairButterfly(j, data + j * stride, data + (m - j) * stride);
    // With m = 4 the loop joins columns 1 and 3 and leaves column 2 for the middle step; with m =
    // 5 nothing is left.
    if (status < 0 || m % 2 != 0) return status;
    return steps.middleButterfly(m / 2, data + m / 2 * stride);
}

// Writes out all bins of a half-complex spectrum of even length.
void expandHalfComplex(const double* half, ptrdiff_t length, double* re, double* im)
{
    re[0] = half[0];
    re[length / 2] = half[length / 2];
    im[0] = im[length / 2] = 0;
    for (ptrdiff_t k = 1; k < length / 2; ++k)
    {
        re[k] = re[length - k] = half[k];
        // Bin length - k is the conjugate of bin k: with length 6, half[1] and half[5] give both
        // bins 1 and 5.
        im[k] = half[length - k];
        im[length - k] = -half[length - k];
    }
}

}

int32_t realDirectButterfly(ptrdiff_t p, const double* in, double* out, const FactorRecord& record, ptrdiff_t inStride,
                            ptrdiff_t outStride, double* sums, double* differences)
{
    const ptrdiff_t h = p / 2;
    const double first = in[0];
    double total = first;
    // Samples k + 1 and p - 1 - k meet equal cosines and opposite sines, so each two share a
    // multiplication. All input is read before the first output, which allows working in place.
    for (ptrdiff_t k = 0; k < h; ++k)
    {
        const double a = in[(k + 1) * inStride], b = in[(p - 1 - k) * inStride];
        total += sums[k] = a + b;
        differences[k] = a - b;
    }
    for (ptrdiff_t j = 1; j <= h; ++j)
    {
        double re = first, im = 0;
        // Index i is j (k + 1) modulo p without a division: for p = 7 and j = 3 it runs 3, 6, 2.
        for (ptrdiff_t k = 0, i = j; k < h; ++k, i += i + j < p ? j : j - p)
        {
            re += record.cosines[i] * sums[k];
            im += record.negatedSines[i] * differences[k];
        }
        out[j * outStride] = re;
        out[(p - j) * outStride] = im;
    }
    out[0] = total;
    return 0;
}

int32_t realRaderButterfly(ptrdiff_t p, const double* in, double* out, const FactorRecord& record, ptrdiff_t inStride,
                           ptrdiff_t outStride, double* work1, double* work2)
{
    const RaderData& rader = record.rader;
    const double first = in[0];
    // In Rader's order, the sums over samples 1 to p - 1 become a cyclic convolution, which two
    // transforms of length p - 1 compute.
    for (ptrdiff_t t = 1; t < p; ++t) work1[t - 1] = in[rader.inIndex[t] * inStride];
    int32_t status = executeRealFFT(rader.subPlan, work1, work1 + p, 1, 1, p - 1);
    if (status < 0) return status;
    out[0] = first + work1[p];

    // The spectrum must leave work1 before the second transform writes there. The expansion needs
    // an even length, which p - 1 is for odd p.
    expandHalfComplex(work1 + p, p - 1, work2, work2 + p);
    multiplyByRaderKernel<double>(rader, work2, work2 + p, 1);
    status = executeComplexFFT(rader.subPlan, work2, work2 + p, work1, work1 + p, 1, 1, p - 1);
    if (status < 0) return status;
    for (ptrdiff_t t = 1; t < p; ++t)
    {
        const ptrdiff_t q = rader.outIndex[t];
        // Real input makes the bins above p / 2 conjugates of those below: for p = 7 only q = 1, 2
        // and 3 are stored.
        if (q > p / 2) continue;
        out[q * outStride] = first + work1[t - 1];
        out[(p - q) * outStride] = -work1[p + t - 1];
    }
    return 0;
}

int32_t realDirectTransforms(ptrdiff_t p, const double* in, double* out, const FactorRecord& record, ptrdiff_t inStride,
                             ptrdiff_t outStride, ptrdiff_t count)
{
    return realPrimeTransforms(realDirectButterfly, p / 2, p, in, out, record, inStride, outStride, count);
}

int32_t realRaderTransforms(ptrdiff_t p, const double* in, double* out, const FactorRecord& record, ptrdiff_t inStride,
                            ptrdiff_t outStride, ptrdiff_t count)
{
    return realPrimeTransforms(realRaderButterfly, 2 * p, p, in, out, record, inStride, outStride, count);
}

int32_t realDirectPass(ptrdiff_t r, double* data, const FactorRecord& record, ptrdiff_t stride, ptrdiff_t m)
{
    return realPrimePass<realDirectButterfly, complexDirectButterfly<double>>(r, data, record, stride, m);
}

int32_t realRaderPass(ptrdiff_t r, double* data, const FactorRecord& record, ptrdiff_t stride, ptrdiff_t m)
{
    return realPrimePass<realRaderButterfly, complexRaderButterfly<double>>(r, data, record, stride, m);
}

}
