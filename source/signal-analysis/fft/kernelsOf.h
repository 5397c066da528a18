// Puts the functions of one width together. It is included only by the files kernels1.cpp to kernels8.cpp, each of
// which is compiled with the instructions of its width.
#pragma once

#include "signal-analysis/fft/complexPasses.h"
#include "signal-analysis/fft/kernels.h"
#include "signal-analysis/fft/primePasses.h"
#include "signal-analysis/fft/vectorPasses.h"

#include <numbers>

namespace nSignalAnalysis
{
namespace
{

// Calls `operation` with a T and an index for each whole vector, and with a double for each element left over.
template <class T, class Operation> void forEachElement(ptrdiff_t count, Operation operation)
{
    ptrdiff_t k = 0;
    for (; k + widthOf<T> <= count; k += widthOf<T>) operation(T{}, k);
    for (; k < count; ++k) operation(double{}, k);
}

// Computes 1 / n! - x^2 / (n + 2)! + x^4 / (n + 4)! ..., as far as an angle of pi / 4 needs it. With n = 0 this is the
// cosine, and with n = 3 most of the sine.
template <int n, class T> T taylorSeries(T square)
{
    constexpr double coefficient = [] {
        double factorial = 1;
        for (int k = 2; k <= n; ++k) factorial *= k;
        return 1 / factorial;
    }();
    if constexpr (n >= 16)
        return T{} + coefficient;
    else
        return coefficient - square * taylorSeries<n + 2>(square);
}

// Quarter turns are taken off in whole numbers, and a Taylor series does the rest. So the error is the same all round
// the circle, whatever the order.
template <class T> [[gnu::flatten]] void computeRootsOfUnity(double* re, double* im, ptrdiff_t count, ptrdiff_t order)
{
    // Adding this number and taking it off again rounds to a whole number, because it leaves no bits for a fraction.
    constexpr double rounder = 0x1.8p52;
    const double quarter = static_cast<double>(order) / 4, perQuarter = 1 / quarter;
    const double unit = static_cast<double>(std::numbers::pi_v<long double> / 2 / quarter);
    forEachElement<T>(count, [=]<class U>(U, ptrdiff_t index) {
        const U k = load<U>(re + index);
        const U quarters = (k * perQuarter + rounder) - rounder;
        const U x = (quarters * quarter - k) * unit, square = x * x;
        const tComplex<U> rest{taylorSeries<0>(square), x - x * square * taylorSeries<3>(square)};
        // Puts the quarters back: (-i)^quarters is 1, 0, -1, 0, 1 in its real part and 0, -1, 0, 1, 0 in its imaginary
        // part, for 0 to 4 quarters.
        const U fromHalf = quarters - 2, distance = fromHalf < 0 ? -fromHalf : fromHalf;
        store(re, im, index, rest * tComplex<U>{distance - 1, fromHalf * (2 - distance)});
    });
}

template <class T>
[[gnu::flatten]] void multiply(const double* aRe, const double* aIm, const double* bRe, const double* bIm,
                               double* productRe, double* productIm, ptrdiff_t count)
{
    forEachElement<T>(count, [=]<class U>(U, ptrdiff_t k) {
        store(productRe, productIm, k, load<U>(aRe, aIm, k) * load<U>(bRe, bIm, k));
    });
}

template <class T, int... r> constexpr tSideBySidePasses sideBySidePassesOf(tRadices<r...>)
{
    return {tableOf<r...>(complexLeafPass<r, T>...),
            tableOf<r...>(complexRadixPass<r, T>...),
            complexPrimeTransforms<T, complexDirectButterfly<T>>,
            complexPrimeTransforms<T, complexRaderButterfly<T>>,
            complexPrimePass<T, complexDirectButterfly<T>>,
            complexPrimePass<T, complexRaderButterfly<T>>};
}

// A leaf must be no shorter than a vector.
template <int r, class T, bool isInterleaved> constexpr tVectorLeafPass* leafPassIfLongEnough()
{
    if constexpr (r >= widthOf<T>)
        return vectorLeafPass<r, T, isInterleaved>;
    else
        return nullptr;
}

template <class T, int... r> constexpr tVectorPasses vectorPassesOf(tRadices<r...>)
{
    return {tableOf<16, r...>(vectorLeafPass<16, T, false>, leafPassIfLongEnough<r, T, false>()...),
            tableOf<16, r...>(vectorLeafPass<16, T, true>, leafPassIfLongEnough<r, T, true>()...),
            tableOf<r...>(vectorRadixPass<r, T>...), delegatingLeafPass<T>, delegatingRadixPass<T>};
}

template <class T> constexpr tSideBySidePasses sideBySidePasses = sideBySidePassesOf<T>(tPreferredRadices{});
template <class T> constexpr tVectorPasses vectorPasses = vectorPassesOf<T>(tVectorRadices{});

template <class T> constexpr tKernels kernelsOf(const tSideBySidePasses* sideBySide, const tVectorPasses* vectors)
{
    return {widthOf<T>, computeRootsOfUnity<T>, multiply<T>, separateHalves<T>, sideBySide, vectors};
}

}
}
