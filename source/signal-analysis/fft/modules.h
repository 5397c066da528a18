// Transforms of one small length r as straight-line arithmetic, from x to X. These are the kernels of the Cooley-Tukey
// passes. Odd primes come from Winograd's algorithm (`primeModules.h`); the lengths here are powers of two, 9, and
// twice an odd length.
//
// Real modules give half-complex order. Only they know anything about their length: a complex transform is two real
// ones, of the real and of the imaginary parts.
#pragma once

#include "signal-analysis/fft/lanes.h"
#include "signal-analysis/fft/primeModules.h"

namespace nSignalAnalysis
{
namespace
{

constexpr double rootOfHalf = 0.7071067811865476;
// The cosines of k pi / 16. Read backwards, they are the sines.
constexpr double cosineOf16ths[] = {1,          0.9807852804032304, 0.9238795325112867, 0.8314696123025452,
                                    rootOfHalf, 0.5555702330196022, 0.3826834323650898, 0.19509032201612828,
                                    0};

// Answers exp(-2 pi i k / 32) for k below 16.
constexpr tComplex<double> rootOf32(int k)
{
    if (k <= 8) return {cosineOf16ths[k], -cosineOf16ths[8 - k]};
    return {-cosineOf16ths[16 - k], -cosineOf16ths[k - 8]};
}

template <class T> void realModule(tRadix<2>, const T* x, T* X)
{
    X[0] = x[0] + x[1];
    X[1] = x[0] - x[1];
}

template <class T> void realModule(tRadix<4>, const T* x, T* X)
{
    const T even = x[0] + x[2], odd = x[1] + x[3];
    X[0] = even + odd;
    X[1] = x[0] - x[2];
    X[2] = even - odd;
    X[3] = x[3] - x[1];
}

template <class T> void realModule(tRadix<8>, const T* x, T* X)
{
    const T sum04 = x[0] + x[4], difference04 = x[0] - x[4];
    const T sum26 = x[2] + x[6], difference62 = x[6] - x[2];
    const T sum15 = x[1] + x[5], difference15 = x[1] - x[5];
    const T sum37 = x[3] + x[7], difference37 = x[3] - x[7];
    const T even = sum04 + sum26, odd = sum15 + sum37;
    const T u = rootOfHalf * (difference15 - difference37);
    const T v = -rootOfHalf * (difference15 + difference37);
    X[0] = even + odd;
    X[1] = difference04 + u;
    X[2] = sum04 - sum26;
    X[3] = difference04 - u;
    X[4] = even - odd;
    X[5] = v - difference62;
    X[6] = sum37 - sum15;
    X[7] = v + difference62;
}

template <class T> void realModule(tRadix<9>, const T* x, T* X)
{
    constexpr double cos20 = 0.93969262078590838405, cos40 = 0.76604444311897803520, cos100 = -0.17364817766693034885;
    constexpr double sin20 = 0.34202014332566873304, sin40 = 0.64278760968653932632, sin80 = 0.98480775301220805937;
    constexpr double sin60 = 0.86602540378443864676;

    const T u1 = x[1] + x[8], u2 = x[2] + x[7], u3 = x[3] + x[6], u4 = x[4] + x[5];
    const T thirds = x[0] + u3, others = u1 + u2 + u4;
    const T t = thirds - 1.5 * u3;
    const T c1 = cos20 * (u2 - u4), c2 = cos40 * (u1 - u2), c3 = cos100 * (u4 - u1);
    X[0] = thirds + others;
    X[1] = t + c1 + c2;
    X[2] = t - c1 + c3;
    X[3] = thirds - 0.5 * others;
    X[4] = t - c2 - c3;

    const T v1 = x[1] - x[8], v2 = x[2] - x[7], v3 = x[3] - x[6], v4 = x[4] - x[5];
    const T p = -sin60 * v3;
    const T s1 = -sin20 * (v2 + v4), s2 = -sin40 * (v1 + v2), s3 = sin80 * (v1 - v4);
    X[5] = p - s2 - s3;
    X[6] = -sin60 * (v1 - v2 + v4);
    X[7] = s1 - p - s3;
    X[8] = p + s1 + s2;
}

template <class T> void realModule(tRadix<16>, const T* x, T* X)
{
    constexpr double c = cosineOf16ths[2], s = cosineOf16ths[6];
    constexpr double cPlusS = 1.30656296487637652786, cMinusS = 0.54119610014619698440;
    T u[8], v[8];
    u[0] = x[0] + x[8];
    v[0] = x[0] - x[8];
    UNROLLED for (int j = 1; j < 8; ++j)
    {
        u[j] = x[j] + x[16 - j];
        v[j] = x[j] - x[16 - j];
    }

    const T u04 = u[0] + u[4], u26 = u[2] + u[6], u17 = u[1] + u[7], u35 = u[3] + u[5];
    const T a1 = rootOfHalf * (u[2] - u[6]), a2 = rootOfHalf * (u17 - u35);
    const T a4 = s * ((u[1] - u[7]) + (u[5] - u[3]));
    const T a34 = cPlusS * (u[1] - u[7]) - a4, a45 = a4 + cMinusS * (u[5] - u[3]);
    X[0] = (u04 + u26) + (u17 + u35);
    X[8] = (u04 + u26) - (u17 + u35);
    X[4] = u04 - u26;
    X[2] = (u[0] - u[4]) + a2;
    X[6] = (u[0] - u[4]) - a2;
    X[1] = (v[0] + a1) + a34;
    X[7] = (v[0] + a1) - a34;
    X[3] = (v[0] - a1) + a45;
    X[5] = (v[0] - a1) - a45;

    const T v17 = v[1] + v[7], v35 = v[3] + v[5];
    const T b1 = rootOfHalf * (v[2] + v[6]), b2 = -rootOfHalf * ((v[1] - v[7]) + (v[3] - v[5]));
    const T b3 = c * (v17 + v35);
    const T b43 = cMinusS * v17 - b3, b53 = cPlusS * v35 - b3;
    X[12] = (v[3] - v[5]) - (v[1] - v[7]);
    X[14] = b2 - (v[2] - v[6]);
    X[10] = b2 + (v[2] - v[6]);
    X[15] = b43 - (b1 + v[4]);
    X[9] = b43 + (b1 + v[4]);
    X[13] = b53 - (b1 - v[4]);
    X[11] = b53 + (b1 - v[4]);
}

// Takes every second of the r elements, from the first given on and round the end.
template <int r, class T> void everySecond(const T* x, int first, T* half)
{
    UNROLLED for (int t = 0; t < r / 2; ++t) half[t] = x[(first + 2 * t) % r];
}

template <int r, class T> void realModuleOfEverySecond(const T* x, int first, T* X)
{
    T half[r / 2];
    everySecond<r>(x, first, half);
    realModule(tRadix<r / 2>{}, half, X);
}

// The prime-factor algorithm of Good and Thomas, for twice an odd length: the two factors have nothing in common, so no
// twiddles stand between their transforms.
template <int r, class T>
requires(r == 10 || r == 14 || r == 18) void realModule(tRadix<r>, const T* x, T* X)
{
    constexpr int q = r / 2;
    T A[q], B[q];
    realModuleOfEverySecond<r>(x, 0, A);
    realModuleOfEverySecond<r>(x, q, B);
    X[0] = A[0] + B[0];
    X[q] = A[0] - B[0];
    UNROLLED for (int k = 1; k <= q / 2; ++k)
    {
        const T re = k % 2 ? -B[k] : B[k], im = k % 2 ? -B[q - k] : B[q - k];
        X[k] = A[k] + re;
        X[r - k] = A[q - k] + im;
        X[q - k] = A[k] - re;
        X[q + k] = im - A[q - k];
    }
}

// A step of Cooley and Tukey: the transforms of the even and the odd elements, with twiddles between them.
template <class T> void realModule(tRadix<32>, const T* x, T* X)
{
    T E[16], O[16];
    realModuleOfEverySecond<32>(x, 0, E);
    realModuleOfEverySecond<32>(x, 1, O);
    X[0] = E[0] + O[0];
    X[16] = E[0] - O[0];
    X[8] = E[8];
    X[24] = -O[8];
    UNROLLED for (int k = 1; k < 8; ++k)
    {
        const tComplex<T> odd{O[k], O[16 - k]};
        const tComplex<T> turned =
            k == 4 ? tComplex<T>{rootOfHalf * (odd.re + odd.im), rootOfHalf * (odd.im - odd.re)} : odd * rootOf32(k);
        X[k] = E[k] + turned.re;
        X[32 - k] = E[16 - k] + turned.im;
        X[16 - k] = E[k] - turned.re;
        X[16 + k] = turned.im - E[16 - k];
    }
}

// Transforms the real and the imaginary parts each as a real signal, and puts the two spectra together. It works in
// place.
template <int r, class T> void complexModule(tRadix<r> radix, T* re, T* im)
{
    T A[r], B[r];
    realModule(radix, re, A);
    realModule(radix, im, B);
    re[0] = A[0];
    im[0] = B[0];
    UNROLLED for (int k = 1; k < (r + 1) / 2; ++k)
    {
        re[k] = A[k] - B[r - k];
        im[k] = B[k] + A[r - k];
        re[r - k] = A[k] + B[r - k];
        im[r - k] = B[k] - A[r - k];
    }
    if constexpr (r % 2 == 0)
    {
        re[r / 2] = A[r / 2];
        im[r / 2] = B[r / 2];
    }
}

// A step of Cooley and Tukey, as for the real module of this length.
template <class T> [[gnu::noinline, gnu::flatten]] void complexModule(tRadix<32>, T* re, T* im)
{
    T halfRe[2][16], halfIm[2][16];
    for (int first = 0; first < 2; ++first)
    {
        everySecond<32>(re, first, halfRe[first]);
        everySecond<32>(im, first, halfIm[first]);
        complexModule(tRadix<16>{}, halfRe[first], halfIm[first]);
    }
    UNROLLED for (int k = 0; k < 16; ++k)
    {
        const tComplex<T> odd{halfRe[1][k], halfIm[1][k]};
        const tComplex<T> turned = k == 0 ? odd : odd * rootOf32(k);
        re[k] = halfRe[0][k] + turned.re;
        im[k] = halfIm[0][k] + turned.im;
        re[k + 16] = halfRe[0][k] - turned.re;
        im[k + 16] = halfIm[0][k] - turned.im;
    }
}

}
}
