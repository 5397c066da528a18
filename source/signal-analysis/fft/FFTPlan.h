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
    ptrdiff_t blockLength; // of the transforms that its pass joins: the product of the factors after it
    FactorRecord record;

    // For a preferred radix in stages.
    tRealLeafPass* realLeafPass;
    tRealRadixPass* realRadixPass;
    tComplexLeafPass* complexLeafPass;
    tComplexRadixPass* complexRadixPass;

    // On vectors. A radix without passes of its own there delegates each group of columns to a plan of that length.
    const tKernels* kernels;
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
    // The last is the leaf, whose transforms come first.
    tFactor factors[20];
    int factorCount;

    const tSideBySidePasses* passes; // in stages
    uint32_t* leafBlocks;            // on vectors
    ptrdiff_t leafCount;
    tChirp chirp;
    tHalves halves; // for any signal of even length, unless in stages
};

inline std::span<tFactor> factorsOf(FFTPlan& plan)
{
    return {plan.factors, plan.factors + plan.factorCount};
}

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
// Decides the arrangement and the factors for the plan's key.
void arrange(FFTPlan& plan);
ptrdiff_t chirpConvolutionLength(ptrdiff_t length);

// They fill tables that are laid out already, and answer 0 or analysisOutOfMemory.
int32_t setUpRaderFactors(FFTPlan& plan);
int32_t setUpChirp(FFTPlan& plan);

// The tables go with the plan's block, which leaves the sub-plans.
void freeRaderData(FFTPlan& plan);

// On contiguous arrays.
int32_t runChirpFFT(const FFTPlan& plan, const double* inRe, const double* inIm, double* outRe, double* outIm);

}
