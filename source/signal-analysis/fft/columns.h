// A *column* is the r elements that one short transform (a butterfly) combines. They stand `step` doubles apart in the
// signal. These functions move a column between the signal and the arrays on which the butterfly works.
//
// They step their addresses. Multiples of the step would be computed ahead, and take more registers than there are.
#pragma once

#include "signal-analysis/fft/lanes.h"

namespace nSignalAnalysis
{
namespace
{

template <class T> void loadColumn(ptrdiff_t r, const double* from, ptrdiff_t step, T* x)
{
    x[0] = load<T>(from);
    UNROLLED for (ptrdiff_t k = 1; k < r; ++k) x[k] = load<T>(from += step);
}

template <class T> void storeColumn(ptrdiff_t r, const T* x, double* to, ptrdiff_t step)
{
    store(to, x[0]);
    UNROLLED for (ptrdiff_t k = 1; k < r; ++k) store(to += step, x[k]);
}

// The twiddles of elements 1 and up of a column, which are the same in every lane. Element 0 has none.
struct tTwiddles
{
    const double* re;
    const double* im;

    tComplex<double> operator()(ptrdiff_t k) const { return {re[k - 1], im[k - 1]}; }
};

template <class T, class Twiddles>
void loadTwiddledColumn(ptrdiff_t r, const double* re, const double* im, ptrdiff_t step, Twiddles twiddles, T* xRe,
                        T* xIm)
{
    xRe[0] = load<T>(re);
    xIm[0] = load<T>(im);
    UNROLLED for (ptrdiff_t k = 1; k < r; ++k)
    {
        const tComplex<T> value = load<T>(re, im, k * step) * twiddles(k);
        xRe[k] = value.re;
        xIm[k] = value.im;
    }
}

// Takes scratch memory as numbers of any width, which it can hold because it starts on a cache line.
template <class T> T* asNumbers(double* scratch)
{
    return reinterpret_cast<T*>(scratch);
}

template <class T> double* asDoubles(T* numbers)
{
    return reinterpret_cast<double*>(numbers);
}

}
}
