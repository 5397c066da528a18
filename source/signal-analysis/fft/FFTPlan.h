// What a plan holds, and the steps that build it. Once it is built, nothing of it changes but its reference count and
// its links to other plans.
//
// The transform is a mixed-radix Cooley-Tukey FFT with decimation in time. The length is split into factors. The last
// one is the *leaf*: its short transforms are done first, on elements that lie far apart in the input. Each factor
// before it then has a *pass*, which joins neighbouring blocks to longer ones, until the first factor joins the whole.
// Before they are joined, elements are multiplied by *twiddles*, which are complex roots of unity.
#pragma once

#include "signal-analysis/fft.h"
#include "signal-analysis/fft/kernels.h"

#include <span>

namespace nSignalAnalysis
{

// How the short transforms of a factor's length are done.
enum class tFactorKind
{
    // By a module: straight-line code for just that length.
    preferred,
    // By the definition, for another prime below `smallestRaderPrime`.
    direct,
    // By Rader's algorithm, for a larger prime.
    rader
};
inline constexpr ptrdiff_t smallestRaderPrime = 50;

// What Rader's algorithm needs for a prime p, with g the smallest primitive root of p. In the order of the powers of g,
// a transform of length p is a cyclic convolution of length p - 1, which is done by transforms of that length.
struct RaderData
{
    // The plan of length p - 1.
    const FFTPlan* subPlan;
    // The transform of exp(-2 pi i g^k / p), divided by p - 1.
    double* kernelRe;
    double* kernelIm;
    // The order in which inputs are taken: 0, then g^0, g^-1, g^-2 ...
    uint32_t* inIndex;
    // The order in which outputs come: 0, then g^0, g^1, g^2 ...
    uint32_t* outIndex;
};

// The tables of one factor.
struct FactorRecord
{
    // The cosines of 2 pi k / p, for a direct factor only.
    double* cosines;
    double* negatedSines;
    // Every factor but the leaf has twiddles.
    double* twiddleRe;
    double* twiddleIm;
    RaderData rader;
};

// One factor of the length, with the functions that do its work.
struct tFactor
{
    ptrdiff_t radix;
    tFactorKind kind;
    // The length of the blocks that the factor's pass joins, which is the product of the factors after it.
    ptrdiff_t blockLength;
    FactorRecord record;

    // This and the other three passes are for a preferred radix in stages.
    tRealLeafPass* realLeafPass;
    tRealRadixPass* realRadixPass;
    tComplexLeafPass* complexLeafPass;
    tComplexRadixPass* complexRadixPass;

    // The functions for a certain width of vector, when the plan works on vectors.
    const tKernels* kernels;
    // On vectors, a radix without passes of its own hands each group of columns to a plan of that length.
    const FFTPlan* columnPlan;
};

// What Bluestein's algorithm needs. It does a transform of any length as a convolution with a chirp, exp(pi i k^2 / n),
// and that at a longer length which has only small factors.
struct tChirp
{
    const FFTPlan* convolutionPlan;
    // The chirp's conjugate, exp(-pi i k^2 / n).
    double* re;
    double* im;
    // The transform of the chirp, divided by the longer length.
    double* kernelRe;
    double* kernelIm;
};

// A real signal of even length is transformed as a complex one of half the length, whose real and imaginary parts are
// the even and the odd samples. These twiddles separate the two afterwards.
struct tHalves
{
    const FFTPlan* plan;
    double* twiddleRe;
    double* twiddleIm;
};

// What a plan has to be good for.
enum class tPlanUse
{
    anySignal,
    complexSignal,
    // Several complex signals at once, one in each lane of the widest vector.
    signalsSideBySide
};

// What tells the plans in the cache apart. Those that callers acquire differ only in length.
struct tPlanKey
{
    ptrdiff_t length;
    const tKernels* widest;
    tPlanUse use;

    bool operator==(const tPlanKey&) const = default;
};

// How the whole transform goes about its work.
enum class tArrangement
{
    // Depth first through the factors, element by element.
    stages,
    // The same factors, but on groups of neighbouring columns that fill a vector.
    vectors,
    // By Bluestein's algorithm.
    chirp
};

// The plan of one length. The next three members are for the cache.
struct FFTPlan
{
    tPlanKey key;
    int32_t referenceCount;
    FFTPlan* previous;
    FFTPlan* next;

    tArrangement arrangement;
    // The factors of the length. The last is the leaf, whose transforms come first.
    tFactor factors[20];
    int factorCount;

    // Only used in stages.
    const tSideBySidePasses* passes;
    // Only used on vectors: to which block of the output each transform of the leaf pass goes.
    uint32_t* leafBlocks;
    ptrdiff_t leafCount;
    tChirp chirp;
    // For any signal of even length, unless the plan works in stages.
    tHalves halves;
};

inline std::span<tFactor> factorsOf(FFTPlan& plan)
{
    return {plan.factors, plan.factors + plan.factorCount};
}

// Answers the plan that a machine without wider vectors would get. Tests and benchmarks compare widths with it.
const FFTPlan* acquireFFTPlan(int32_t length, const tKernels& widest);

// Finds a plan for a part of another one, or builds it, while the cache is locked.
const FFTPlan* findOrBuildFFTPlan(tPlanKey key);
// Releases a plan that another one held, while the cache is locked. Takes null.
void dropFFTPlanReference(const FFTPlan* plan);

// Builds a plan and its tables in one block of memory. Answers null when that is refused.
FFTPlan* buildFFTPlan(const tPlanKey& key);
void destroyFFTPlan(FFTPlan* plan);

// Takes out the preferred radices in their order, then the other primes, and sorts the factors. The largest becomes the
// leaf, since that has no twiddles.
void factorizeLength(std::span<const int> preferredRadices, ptrdiff_t length, FFTPlan& plan);
// Decides the arrangement and the factors for the plan's key.
void arrange(FFTPlan& plan);
// Answers the longer length at which Bluestein's algorithm works.
ptrdiff_t chirpConvolutionLength(ptrdiff_t length);

// Fills the tables of all factors that take Rader's algorithm, which are laid out already. Answers 0 or
// `analysisOutOfMemory`.
int32_t setUpRaderFactors(FFTPlan& plan);
// Fills the tables of Bluestein's algorithm, which are laid out already. Answers 0 or `analysisOutOfMemory`.
int32_t setUpChirp(FFTPlan& plan);

// Releases the plans that Rader's algorithm uses. The tables go with the plan's own block.
void freeRaderData(FFTPlan& plan);

// Transforms a signal by Bluestein's algorithm, on arrays without gaps.
int32_t runChirpFFT(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm);

}
