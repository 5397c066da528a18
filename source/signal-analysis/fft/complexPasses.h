// The complex passes of the radices that have a module (`modules.h`). With vectors as T they do one transform in each
// lane.
#pragma once

#include "signal-analysis/fft/columns.h"
#include "signal-analysis/fft/modules.h"

namespace nSignalAnalysis
{
namespace
{

// Transforms one column. It may work in place.
template <int r, class T = double>
void complexRadixKernel(const double* inRe, const double* inIm, double* outRe, double* outIm, ptrdiff_t inStride,
                        ptrdiff_t outStride)
{
    T re[r], im[r];
    loadColumn(r, inRe, inStride, re);
    loadColumn(r, inIm, inStride, im);
    complexModule(tRadix<r>{}, re, im);
    storeColumn(r, re, outRe, outStride);
    storeColumn(r, im, outIm, outStride);
}

template <int r, class T>
[[gnu::noinline, gnu::flatten]] void complexLeafPass(const double* inRe, const double* inIm, double* outRe,
                                                     double* outIm, ptrdiff_t inStride, ptrdiff_t outStride,
                                                     ptrdiff_t count)
{
    for (ptrdiff_t t = 0; t < count; ++t)
    {
        const ptrdiff_t from = t * inStride, to = t * r * outStride;
        complexRadixKernel<r, T>(inRe + from, inIm + from, outRe + to, outIm + to, inStride * count, outStride);
    }
}

template <int r, class T>
[[gnu::flatten]] void complexRadixPass(double* re, double* im, const double* twiddleRe, const double* twiddleIm,
                                       ptrdiff_t stride, ptrdiff_t m)
{
    const ptrdiff_t step = stride * m;
    // Column 0 has no twiddles. Borrowing the leaf's kernel for it spares a copy of the module.
    complexLeafPass<r, T>(re, im, re, im, step, step, 1);
    for (ptrdiff_t j = 1; j < m; ++j, twiddleRe += r - 1, twiddleIm += r - 1)
    {
        re += stride;
        im += stride;
        T xRe[r], xIm[r];
        loadTwiddledColumn(r, re, im, step, tTwiddles{twiddleRe, twiddleIm}, xRe, xIm);
        complexModule(tRadix<r>{}, xRe, xIm);
        storeColumn(r, xRe, re, step);
        storeColumn(r, xIm, im, step);
    }
}

}
}
