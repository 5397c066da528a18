// The arithmetic of the transforms, as tables of functions. There is one set for each width of vector, and a plan picks
// its functions from the widest that the machine can run.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

namespace nSignalAnalysis
{

struct FactorRecord;
struct tFactor;

template <int... r> using tRadices = std::integer_sequence<int, r...>;

// The radices with a module, in the order in which they are tried as factors.
using tPreferredRadices = tRadices<10, 43, 41, 37, 32, 31, 29, 19, 18, 17, 16, 14, 13, 11, 9, 8, 7, 5, 4, 3, 2>;
// The radices whose modules are small enough to stay in vector registers. A leaf, which has no twiddles, may be 16 too.
using tVectorRadices = tRadices<9, 8, 7, 5, 4, 3, 2>;

// Functions by their radix. The slot of a radix without one is null.
template <class Entry> struct tDispatchTable
{
    Entry* slots[44];
};

template <int... r, class Entry, class... Others>
constexpr tDispatchTable<Entry> tableOf(Entry* first, Others... others)
{
    Entry* const entries[] = {first, others...};
    tDispatchTable<Entry> table{};
    int next = 0;
    ((table.slots[r] = entries[next++]), ...);
    return table;
}

// A leaf pass does `count` transforms of its radix r. Transform t reads elements t, t + count ... and fills block t of
// the output. Strides count doubles.
using tRealLeafPass = void(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count);
// A radix pass joins r blocks of length m, in place, to the transform of length r m. Its twiddles are exp(-2 pi i j k /
// (r m)) at (j - 1)(r - 1) + k - 1, for element k of column j. Strides count doubles.
using tRealRadixPass = void(double* data, const double* twiddleRe, const double* twiddleIm, ptrdiff_t stride,
                            ptrdiff_t m);
using tComplexLeafPass = void(const double* inRe, const double* inIm, double* outRe, double* outIm, ptrdiff_t inStride,
                              ptrdiff_t outStride, ptrdiff_t count);
using tComplexRadixPass = void(double* re, double* im, const double* twiddleRe, const double* twiddleIm,
                               ptrdiff_t stride, ptrdiff_t m);

// A leaf pass for a prime without a module. Answers 0 or `analysisOutOfMemory`.
using tComplexPrimeTransforms = int32_t(ptrdiff_t p, const double* inRe, const double* inIm, double* outRe,
                                        double* outIm, const FactorRecord& record, ptrdiff_t inStride,
                                        ptrdiff_t outStride, ptrdiff_t count);
// A radix pass for a prime without a module. Answers 0 or `analysisOutOfMemory`.
using tComplexPrimePass = int32_t(ptrdiff_t r, double* re, double* im, const FactorRecord& record, ptrdiff_t stride,
                                  ptrdiff_t m);

// A leaf pass with neighbouring transforms of one signal in the lanes (see `vectorPasses.h`). Transform t fills block
// blocks[t] of the output.
using tVectorLeafPass = int32_t(const tFactor& factor, const double* inRe, const double* inIm, double* outRe,
                                double* outIm, const uint32_t* blocks, ptrdiff_t count);
// A radix pass with neighbouring columns of one signal in the lanes. It does `count` neighbouring transforms.
using tVectorRadixPass = int32_t(const tFactor& factor, double* re, double* im, ptrdiff_t m, ptrdiff_t count);

// From this many columns on, a table of vector twiddles has two parts: those of the lanes of the first group, then one
// for each group to multiply these by. Fetching all twiddles would take longer than multiplying.
inline constexpr ptrdiff_t columnsForCompactTwiddles = 1024;

// The passes with a transform of its own in each lane.
struct tSideBySidePasses
{
    tDispatchTable<tComplexLeafPass> complexLeafPassTable;
    tDispatchTable<tComplexRadixPass> complexRadixPassTable;
    tComplexPrimeTransforms* complexDirectTransforms;
    tComplexPrimeTransforms* complexRaderTransforms;
    tComplexPrimePass* complexDirectPass;
    tComplexPrimePass* complexRaderPass;
};

// The passes with neighbouring elements of one signal in the lanes.
struct tVectorPasses
{
    tDispatchTable<tVectorLeafPass> leafPassTable;
    // These leaf passes take input whose real and imaginary parts alternate in one array.
    tDispatchTable<tVectorLeafPass> interleavedLeafPassTable;
    tDispatchTable<tVectorRadixPass> radixPassTable;
    // This leaf pass serves a factor that the tables lack, by way of the factor's `columnPlan`.
    tVectorLeafPass* delegatingLeafPass;
    // This radix pass serves a factor that the tables lack, by way of the factor's `columnPlan`.
    tVectorRadixPass* delegatingRadixPass;
};

// All functions for one width of vector.
struct tKernels
{
    // The number of doubles in a vector.
    ptrdiff_t width;
    // Replaces each whole number k in `re`, 0 <= k <= order, by exp(-2 pi i k / order).
    void (*computeRootsOfUnity)(double* re, double* im, ptrdiff_t count, ptrdiff_t order);
    // Multiplies complex numbers element by element. The product may replace a.
    void (*multiply)(const double* aRe, const double* aIm, const double* bRe, const double* bIm, double* productRe,
                     double* productIm, ptrdiff_t count);
    // Makes the half-complex transform of a real signal x, in place, from the complex one of x[2 j] + i x[2 j + 1],
    // whose real parts come first.
    void (*separateHalves)(double* data, const double* twiddleRe, const double* twiddleIm, ptrdiff_t n);
    // Null when this width has none.
    const tSideBySidePasses* sideBySide;
    // Null when this width has none.
    const tVectorPasses* vectorPasses;
};

extern const tDispatchTable<tRealLeafPass> realLeafPassTable;
extern const tDispatchTable<tRealRadixPass> realRadixPassTable;
extern const tKernels kernels1, kernels2, kernels4, kernels8;

// Answers the sets that this machine can run, the widest first. The last is always `kernels1`.
std::span<const tKernels* const> availableKernels();

}
