// Signals for the tests of the transform, and its definition in extended precision to hold results against.
#pragma once

#include <complex>
#include <cstddef>
#include <functional>
#include <vector>

namespace nReferenceTransform
{

using tExact = std::complex<long double>;
using tSamples = std::vector<double>;

// Enough for any single transform; a wrong one is off by far more.
inline constexpr double roundingError = 2e-15;

// Noise, the same for the same length.
struct tSignal
{
    explicit tSignal(ptrdiff_t n);
    tSamples re, im;
};

tExact rootOfUnity(ptrdiff_t k, ptrdiff_t n);

// Every stride-th sample from the first given, `count` of them.
tSamples pick(const tSamples& samples, ptrdiff_t first, ptrdiff_t stride, ptrdiff_t count);

// The direct sums for all bins of a short signal, or some fifty of a long one.
class tReference
{
public:
    tReference(const tSamples& re, const tSamples& im);

    // Root mean square errors, relative to the spectrum's. A half-complex one is that of the real parts alone.
    double errorOfComplex(const tSamples& re, const tSamples& im) const;
    double errorOfHalfComplex(const tSamples& half) const;

private:
    struct tBin
    {
        ptrdiff_t k;
        tExact ofRe, ofIm;
    };

    double error(const std::function<tExact(ptrdiff_t)>& result, tExact weightOfIm) const;

    std::vector<tBin> _bins;
};

// Samples at a stride, in memory that ends with the last of them. What lies between spoils any result that reads it,
// and fails the test if it is written.
class tStrided
{
public:
    tStrided(ptrdiff_t n, ptrdiff_t stride);
    tStrided(const tSamples& samples, ptrdiff_t stride);

    double* data() { return _memory.data(); }
    tSamples samples() const;

private:
    ptrdiff_t _n, _stride;
    tSamples _memory;
};

}
