// The complex passes of one long signal on vectors. A *group* is as many neighbouring transforms of a leaf pass, or
// columns of a radix pass, as there are lanes.
//
// There must be at least one whole group, and a leaf must be no shorter than a vector. Where the groups don't come out
// even, the last one overlaps the one before.
#pragma once

#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"
#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/columns.h"
#include "signal-analysis/fft/modules.h"

namespace nSignalAnalysis
{
namespace
{

// Answers where a group starts: a last one that would reach beyond the end starts earlier.
template <class T> ptrdiff_t startOfGroup(ptrdiff_t position, ptrdiff_t count)
{
    return position < count - widthOf<T> ? position : count - widthOf<T>;
}

// Writes the results of a leaf pass. The r numbers hold a transform in each lane, and the t-th of these becomes block
// blocks[t] of the output; so they are transposed on the way.
template <bool isInterleaved, class T> void storeAsBlocks(ptrdiff_t r, const T* x, double* out, const uint32_t* blocks)
{
    _Pragma("GCC unroll 8") for (ptrdiff_t k = 0; k < r; k += widthOf<T>)
    {
        const ptrdiff_t first = startOfGroup<T>(k, r);
        T square[widthOf<T>];
        UNROLLED for (ptrdiff_t row = 0; row < widthOf<T>; ++row) square[row] = x[first + row];
        transpose(square);
        UNROLLED for (ptrdiff_t lane = 0; lane < widthOf<T>; ++lane)
            store(out + blocks[isInterleaved ? interleavedElementIn<T>(lane) : lane] * r + first, square[lane]);
    }
}

template <int r, class T, bool isInterleaved>
[[gnu::flatten]] int32_t vectorLeafPass(const tFactor&, const double* inRe, const double* inIm, double* outRe,
                                        double* outIm, const uint32_t* blocks, ptrdiff_t count)
{
    for (ptrdiff_t position = 0; position < count; position += widthOf<T>)
    {
        const ptrdiff_t t = startOfGroup<T>(position, count);
        T re[r], im[r];
        UNROLLED for (ptrdiff_t k = 0, from = t; k < r; ++k, from += count)
        {
            const auto x = isInterleaved ? loadInterleaved<T>(inRe + 2 * from) : load<T>(inRe, inIm, from);
            re[k] = x.re;
            im[k] = x.im;
        }
        complexModule(tRadix<r>{}, re, im);
        storeAsBlocks<isInterleaved>(r, re, outRe, blocks + t);
        storeAsBlocks<isInterleaved>(r, im, outIm, blocks + t);
    }
    return 0;
}

template <class T>
[[gnu::flatten]] int32_t delegatingLeafPass(const tFactor& factor, const double* inRe, const double* inIm,
                                            double* outRe, double* outIm, const uint32_t* blocks, ptrdiff_t count)
{
    const ptrdiff_t r = factor.radix;
    const tAnalysisBuffer scratch(2 * r * widthOf<T>);
    if (!scratch) return statuses::analysisOutOfMemory;
    T* const re = asNumbers<T>(scratch.data());
    T* const im = re + r;

    for (ptrdiff_t position = 0; position < count; position += widthOf<T>)
    {
        const ptrdiff_t t = startOfGroup<T>(position, count);
        const int32_t status = executeComplexFFT(factor.columnPlan, inRe + t, inIm + t, asDoubles(re), asDoubles(im),
                                                 count, widthOf<T>, r);
        if (status < 0) return status;
        storeAsBlocks<false>(r, re, outRe, blocks + t);
        storeAsBlocks<false>(r, im, outIm, blocks + t);
    }
    return 0;
}

// The twiddles of elements 1 and up of a group of columns, from a table of either form (see
// `columnsForCompactTwiddles`).
template <class T, bool isCompact> struct tGroupTwiddles
{
    const double* re;
    const double* im;
    ptrdiff_t r;
    ptrdiff_t group;

    tComplex<T> operator()(ptrdiff_t k) const
    {
        const ptrdiff_t index = group * (r - 1) + k - 1;
        if (!isCompact) return load<T>(re, im, index * widthOf<T>);
        return load<T>(re, im, (k - 1) * widthOf<T>) * load<double>(re, im, (r - 1) * widthOf<T> + index);
    }
};

// Replaces each group of the m columns by what `read` computes from it. A last group that overlaps is read first and
// written last, since its neighbour changes some of its columns.
template <class T, class Read, class Write> void replaceGroups(ptrdiff_t m, Read read, Write write)
{
    const ptrdiff_t wholeGroups = m / widthOf<T>;
    const auto replaceWholeGroups = [=] {
        for (ptrdiff_t group = 0; group < wholeGroups; ++group)
            write(group * widthOf<T>, read(group * widthOf<T>, group));
    };
    if (m % widthOf<T> == 0) return replaceWholeGroups();
    const auto last = read(m - widthOf<T>, wholeGroups);
    replaceWholeGroups();
    write(m - widthOf<T>, last);
}

// The columns of a group, in registers.
template <int r, class T> struct tGroup
{
    T re[r], im[r];
};

template <int r, class T, bool isCompact>
[[gnu::noinline, gnu::flatten]] void joinBlocks(const FactorRecord& record, double* re, double* im, ptrdiff_t m,
                                                ptrdiff_t count)
{
    const double* const twiddleRe = record.twiddleRe;
    const double* const twiddleIm = record.twiddleIm;
    for (; count > 0; --count, re += r * m, im += r * m)
    {
        const auto read = [=](ptrdiff_t j, ptrdiff_t group) {
            tGroup<r, T> x;
            const tGroupTwiddles<T, isCompact> twiddles{twiddleRe, twiddleIm, r, group};
            loadTwiddledColumn(r, re + j, im + j, m, twiddles, x.re, x.im);
            complexModule(tRadix<r>{}, x.re, x.im);
            return x;
        };
        replaceGroups<T>(m, read, [=](ptrdiff_t j, const tGroup<r, T>& x) {
            storeColumn(r, x.re, re + j, m);
            storeColumn(r, x.im, im + j, m);
        });
    }
}

template <int r, class T>
int32_t vectorRadixPass(const tFactor& factor, double* re, double* im, ptrdiff_t m, ptrdiff_t count)
{
    (m < columnsForCompactTwiddles ? joinBlocks<r, T, false> : joinBlocks<r, T, true>)(factor.record, re, im, m, count);
    return 0;
}

template <class T>
int32_t delegatingRadixPass(const tFactor& factor, double* re, double* im, ptrdiff_t m, ptrdiff_t count)
{
    const ptrdiff_t r = factor.radix;
    const tAnalysisBuffer scratch(4 * r * widthOf<T>);
    if (!scratch) return statuses::analysisOutOfMemory;

    int32_t status = 0;
    for (; count > 0 && status == 0; --count, re += r * m, im += r * m)
    {
        const auto read = [&](ptrdiff_t j, ptrdiff_t group) {
            // An overlapping group waits in the second half of the scratch, while the others pass through the first.
            T* const x = asNumbers<T>(scratch.data()) + (j == group * widthOf<T> ? 0 : 2 * r);
            const auto loadWith = [&](auto twiddles) { loadTwiddledColumn(r, re + j, im + j, m, twiddles, x, x + r); };
            if (m < columnsForCompactTwiddles)
                loadWith(tGroupTwiddles<T, false>{factor.record.twiddleRe, factor.record.twiddleIm, r, group});
            else
                loadWith(tGroupTwiddles<T, true>{factor.record.twiddleRe, factor.record.twiddleIm, r, group});
            return x;
        };
        replaceGroups<T>(m, read, [&](ptrdiff_t j, T* x) {
            if (status < 0) return;
            status =
                executeComplexFFT(factor.columnPlan, asDoubles(x), asDoubles(x + r), re + j, im + j, widthOf<T>, m, r);
        });
    }
    return status;
}

// Separates the spectra of the even and of the odd samples, and joins them to that of the whole signal. With h = n / 2,
// bins k and h - k need the same four places that they fill, so this works in place. The twiddles are those of radix 2
// for columns 1 to h / 2.
template <class T, bool isCompact>
[[gnu::noinline, gnu::flatten]] void separateBins(double* data, const double* twiddleRe, const double* twiddleIm,
                                                  ptrdiff_t h)
{
    double* const up = data + 1;
    double* const down = data + h - widthOf<T>;
    const auto read = [=](ptrdiff_t j, ptrdiff_t group) {
        const tComplex<T> a = load<T>(up, up + h, j);
        const tComplex<T> b{reversed(load<T>(down - j)), reversed(load<T>(down + h - j))};
        const tGroupTwiddles<T, isCompact> twiddles{twiddleRe, twiddleIm, 2, group};
        // The transforms of the even and of the odd samples, the second still twice too large.
        const tComplex<T> even{0.5 * (a.re + b.re), 0.5 * (a.im - b.im)};
        const tComplex<T> odd = tComplex<T>{a.im + b.im, b.re - a.re} * twiddles(1);
        return tGroup<2, T>{{even.re + 0.5 * odd.re, even.re - 0.5 * odd.re},
                            {0.5 * odd.im + even.im, 0.5 * odd.im - even.im}};
    };
    replaceGroups<T>(h / 2, read, [=](ptrdiff_t j, const tGroup<2, T>& bins) {
        store(up + j, bins.re[0]);
        store(down + h - j, reversed(bins.im[0]));
        store(down - j, reversed(bins.re[1]));
        store(up + h + j, bins.im[1]);
    });
}

// Bins 0 and n / 2 are real and need no twiddles. All others are separated in pairs.
template <class T> void separateHalves(double* data, const double* twiddleRe, const double* twiddleIm, ptrdiff_t n)
{
    const ptrdiff_t h = n / 2;
    const double evenSum = data[0], oddSum = data[h];
    data[0] = evenSum + oddSum;
    data[h] = evenSum - oddSum;
    (h / 2 < columnsForCompactTwiddles ? separateBins<T, false> : separateBins<T, true>)(data, twiddleRe, twiddleIm, h);
}

}
}
