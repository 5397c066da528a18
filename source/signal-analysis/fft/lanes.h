// The numbers that the transform computes on: T is a double, or a vector of doubles that are neighbours in memory.
//
// The templates over T are compiled once for each width, with that width's instructions. They stand in anonymous
// namespaces and call no inline function of a library, or the linker might keep a wide copy for every machine.
#pragma once

#include <cstddef>
#include <cstring>
#include <utility>

// The arrays of a butterfly can live in registers only when the loops over them are unrolled.
#define UNROLLED _Pragma("GCC unroll 16")

namespace nSignalAnalysis
{
namespace
{

template <class T> constexpr ptrdiff_t widthOf = sizeof(T) / sizeof(double);
template <class T> using tLanes = std::make_integer_sequence<int, widthOf<T>>;

template <class T> T load(const double* from)
{
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template <class T> void store(double* to, T value)
{
    std::memcpy(to, &value, sizeof value);
}

template <class T> struct tComplex
{
    T re, im;
};

template <class T> tComplex<T> load(const double* re, const double* im, ptrdiff_t index)
{
    return {load<T>(re + index), load<T>(im + index)};
}

template <class T> void store(double* re, double* im, ptrdiff_t index, tComplex<T> value)
{
    store(re + index, value.re);
    store(im + index, value.im);
}

template <class T, class U> tComplex<T> operator*(tComplex<T> a, tComplex<U> b)
{
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}

// Answers the lanes in reverse order.
template <class T, int... lane> T reversed(T value, std::integer_sequence<int, lane...>)
{
    if constexpr (widthOf<T> == 1)
        return value;
    else
        return __builtin_shufflevector(value, value, (widthOf<T> - 1 - lane)...);
}

template <class T> T reversed(T value)
{
    return reversed(value, tLanes<T>{});
}

// Exchanges the lanes of two vectors that lie that distance apart, as a step of `transpose`.
template <int distance, class T, int... lane> void exchange(T& a, T& b, std::integer_sequence<int, lane...>)
{
    const T first = __builtin_shufflevector(a, b, (lane & distance ? widthOf<T> + lane - distance : lane)...);
    b = __builtin_shufflevector(a, b, (lane & distance ? widthOf<T> + lane : lane + distance)...);
    a = first;
}

// Loads complex numbers whose real and imaginary parts alternate in memory. The cheapest shuffle leaves the first half
// of the elements in the even lanes.
template <class T> tComplex<T> loadInterleaved(const double* from)
{
    tComplex<T> value = load<T>(from, from + widthOf<T>, 0);
    exchange<1>(value.re, value.im, tLanes<T>{});
    return value;
}

// Answers which element `loadInterleaved` has put into a lane.
template <class T> ptrdiff_t interleavedElementIn(ptrdiff_t lane)
{
    return lane / 2 + lane % 2 * widthOf<T> / 2;
}

// Transposes a square, which has as many vectors as each has lanes. It exchanges single elements first, then pairs,
// then groups of four.
template <class T, int distance = 1> void transpose(T* rows)
{
    if constexpr (distance < widthOf<T>)
    {
        UNROLLED for (int k = 0; k < widthOf<T>; ++k)
        {
            if ((k & distance) == 0) exchange<distance>(rows[k], rows[k + distance], tLanes<T>{});
        }
        transpose<T, 2 * distance>(rows);
    }
}

}
}
