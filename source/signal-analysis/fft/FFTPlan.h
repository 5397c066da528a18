// What a plan holds, and the steps that build it. Nothing but its reference count and links changes once it is built.
#pragma once

#include "signal-analysis/fft.h"
#include "signal-analysis/fft/kernels.h"

#include <span>

namespace nSignalAnalysis
{

enum class tFactorKind
{
    preferred, // has passes of its own in the dispatch tables
    direct,    // another prime below smallestRaderPrime
    rader
};
inline constexpr ptrdiff_t smallestRaderPrime = 50;

// With g the smallest primitive root of the prime p.
struct RaderData
{
    const FFTPlan* subPlan; // of length p - 1
    double* kernelRe;       // the transform of exp(-2 pi i g^k / p), divided by p - 1
    double* kernelIm;
    uint32_t* inIndex;  // 0, then g^0, g^-1, g^-2 ...
    uint32_t* outIndex; // 0, then g^0, g^1, g^2 ...
};

struct FactorRecord
{
    double* cosines; // of 2 pi k / p, for a direct factor
    double* negatedSines;
    double* twiddleRe; // for every factor but the last
    double* twiddleIm;
    RaderData rader;
};

struct tFactor
{
    ptrdiff_t radix;
    tFactorKind kind;
    FactorRecord record;

    // For a preferred radix in stages.
    tRealLeafPass* realLeafPass;
    tRealRadixPass* realRadixPass;
    tComplexLeafPass* complexLeafPass;
    tComplexRadixPass* complexRadixPass;

    // For any other on vectors: transforms a group of columns side by side.
    const FFTPlan* columnPlan;
};

// The transform as a convolution with exp(pi i k^2 / n), done at a longer length that has only small factors.
struct tChirp
{
    const FFTPlan* convolutionPlan;
    double* re; // exp(-pi i k^2 / n)
    double* im;
    double* kernelRe; // the transform of its conjugate, divided by the longer length
    double* kernelIm;
};

// A real signal of even length, as a complex one of half the length.
struct tHalves
{
    const FFTPlan* plan;
    double* twiddleRe;
    double* twiddleIm;
};

enum class tPlanUse
{
    anySignal,
    complexSignal,
    signalsSideBySide // complex ones, as many as the widest vector has lanes
};

// What tells the plans in the cache apart. Those that callers acquire differ only in length.
struct tPlanKey
{
    ptrdiff_t length;
    const tKernels* widest;
    tPlanUse use;

    bool operator==(const tPlanKey&) const = default;
};

enum class tArrangement
{
    stages,  // depth first through the factors, element by element
    vectors, // the same stages, on groups of neighbouring columns
    chirp
};

struct FFTPlan
{
    tPlanKey key;
    int32_t referenceCount;
    FFTPlan* previous;
    FFTPlan* next;

    tArrangement arrangement;
    const tKernels* kernels;
    // The last is the leaf, whose transforms come first.
    tFactor factors[20];
    int factorCount;

    const tSideBySidePasses* passes; // in stages
    uint32_t* leafBlocks;            // on vectors
    tChirp chirp;
    tHalves halves; // for any signal of even length, unless in stages
};

// For comparing widths: the plan that a machine without wider vectors would get.
const FFTPlan* acquireFFTPlan(int32_t length, const tKernels& widest);

// For the building and tearing down of other plans, while the cache is locked.
const FFTPlan* findOrBuildFFTPlan(tPlanKey key);
void dropFFTPlanReference(const FFTPlan* plan);

// One block of memory, or null.
FFTPlan* buildFFTPlan(const tPlanKey& key);
void destroyFFTPlan(FFTPlan* plan);

// Takes out the preferred radices in their order, then the other primes, and sorts the factors.
void factorizeLength(std::span<const int> preferredRadices, ptrdiff_t length, FFTPlan& plan);
// Decides the arrangement, kernels and factors for the plan's key.
void arrange(FFTPlan& plan);
ptrdiff_t chirpConvolutionLength(ptrdiff_t length);

// They fill tables that are laid out already, and answer 0 or analysisOutOfMemory.
int32_t setUpRaderFactors(FFTPlan& plan);
int32_t setUpChirp(FFTPlan& plan);

// On contiguous arrays.
int32_t runChirpFFT(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm);

}
