// Decides how a length is best transformed, and by which factors. Whoever changes a figure here should time it with
// `./run-benchmarks compare-transform`.
#include "signal-analysis/fft/FFTPlan.h"

#include <algorithm>
#include <array>
#include <bit>

namespace nSignalAnalysis
{
namespace
{

template <int... r> constexpr std::array<int, sizeof...(r)> arrayOf(tRadices<r...>)
{
    return {r...};
}

constexpr std::array preferredRadices = arrayOf(tPreferredRadices{});
constexpr std::array vectorRadices = arrayOf(tVectorRadices{});

// Below this length Rader's algorithm nests once at most, which does no harm to the precision.
constexpr ptrdiff_t shortestForChirp = 128;

void append(FFTPlan& plan, ptrdiff_t radix, tFactorKind kind)
{
    tFactor& factor = plan.factors[plan.factorCount++];
    factor.radix = radix;
    factor.kind = kind;
}

void appendPrime(FFTPlan& plan, ptrdiff_t prime)
{
    append(plan, prime, prime < smallestRaderPrime ? tFactorKind::direct : tFactorKind::rader);
}

// Answers how often the length can be halved.
int twosIn(ptrdiff_t length)
{
    return std::countr_zero(static_cast<size_t>(length));
}

bool hasPrimeFactorAbove(ptrdiff_t limit, ptrdiff_t number)
{
    for (ptrdiff_t divisor = 2; divisor <= limit; ++divisor)
        while (number % divisor == 0) number /= divisor;
    return number > 1;
}

// Rader's algorithm takes three transforms of length p - 1, and their errors add up. They grow too large when these
// transforms need the algorithm again, or are long enough for several of the modules from 29 on, which are the least
// exact. Bluestein's algorithm does better then.
bool isTooInexactByRader(const tFactor& factor)
{
    const ptrdiff_t largestAllowed = factor.radix < 2 * 29 * 29 ? smallestRaderPrime : 28;
    return factor.kind == tFactorKind::rader && hasPrimeFactorAbove(largestAllowed, factor.radix - 1);
}

bool needsChirp(FFTPlan& plan)
{
    if (plan.key.length < shortestForChirp || plan.key.use == tPlanUse::signalsSideBySide) return false;
    return std::ranges::any_of(factorsOf(plan), isTooInexactByRader);
}

// Chooses the factors around a leaf that is a power of two. From the leaf outwards these are the odd factors, at most
// two eights, then fours. Further out the rows of a column are whole pages apart and fall into one set of the cache,
// for which the sixteen rows of an eight are too many.
void factorizeAroundLeaf(FFTPlan& plan, int twosOfLeaf)
{
    const int allTwos = twosIn(plan.key.length), twos = allTwos - twosOfLeaf;
    const int eights = twos % 2 != 0 ? 1 : (twos >= 6 ? 2 : 0);

    factorizeLength(vectorRadices, plan.key.length >> allTwos, plan);
    const int oddCount = plan.factorCount;
    for (int i = 0; i < (twos - 3 * eights) / 2; ++i) append(plan, 4, tFactorKind::preferred);
    for (int i = 0; i < eights; ++i) append(plan, 8, tFactorKind::preferred);
    std::rotate(plan.factors, plan.factors + oddCount, plan.factors + plan.factorCount);
    append(plan, 1 << twosOfLeaf, tFactorKind::preferred);
}

// Chooses the factors for vectors of this width. Answers false when the length has no use for them.
bool factorizeForVectors(FFTPlan& plan, const tKernels& kernels)
{
    const ptrdiff_t length = plan.key.length, width = kernels.width;
    // Factors without vector passes of their own are handed to plans that work side by side, so these have to exist.
    if (!kernels.vectorPasses || (!kernels.sideBySide && hasPrimeFactorAbove(7, length))) return false;

    // A leaf of whole vectors keeps the columns of all passes aligned. Sixteen is the best leaf, unless eight spares a
    // pass of two, or turns a pass of four into one of eight.
    const int twos = twosIn(length);
    const int twosOfLeaf = twos == 5 || twos == 6 || twos == 8 ? 3 : std::min(twos, 4);
    if (twosOfLeaf >= 2 && 1 << twosOfLeaf >= width && length >> twosOfLeaf >= width)
    {
        factorizeAroundLeaf(plan, twosOfLeaf);
        return true;
    }
    factorizeLength(vectorRadices, length, plan);
    const ptrdiff_t leaf = plan.factors[plan.factorCount - 1].radix;
    return leaf >= width && length / leaf >= width;
}

void computeBlockLengths(FFTPlan& plan)
{
    ptrdiff_t length = plan.key.length;
    for (tFactor& factor : factorsOf(plan)) factor.blockLength = length /= factor.radix;
}

bool arrangeOnVectors(FFTPlan& plan)
{
    if (plan.key.use == tPlanUse::signalsSideBySide) return false;
    const tKernels* const widest = plan.key.widest;
    for (const tKernels* kernels : availableKernels())
    {
        if (kernels->width > widest->width || !factorizeForVectors(plan, *kernels)) continue;
        plan.arrangement = tArrangement::vectors;
        plan.leafCount = plan.key.length / factorsOf(plan).back().radix;
        computeBlockLengths(plan);
        // A short leaf needn't hold back the passes that have columns enough.
        for (tFactor& factor : factorsOf(plan))
            factor.kernels = factor.blockLength >= 2 * widest->width ? widest : kernels;
        return true;
    }
    return false;
}

void arrangeInStages(FFTPlan& plan)
{
    plan.arrangement = tArrangement::stages;
    plan.passes = (plan.key.use == tPlanUse::signalsSideBySide ? *plan.key.widest : kernels1).sideBySide;
    factorizeLength(preferredRadices, plan.key.length, plan);
    computeBlockLengths(plan);
    for (tFactor& factor : factorsOf(plan))
    {
        if (factor.kind != tFactorKind::preferred) continue;
        factor.realLeafPass = realLeafPassTable.slots[factor.radix];
        factor.realRadixPass = realRadixPassTable.slots[factor.radix];
        factor.complexLeafPass = plan.passes->complexLeafPassTable.slots[factor.radix];
        factor.complexRadixPass = plan.passes->complexRadixPassTable.slots[factor.radix];
    }
}

}

void factorizeLength(std::span<const int> radices, ptrdiff_t length, FFTPlan& plan)
{
    plan.factorCount = 0;
    if (length < 2) return;
    for (const int radix : radices)
        for (; length >= radix && length % radix == 0; length /= radix) append(plan, radix, tFactorKind::preferred);
    for (ptrdiff_t divisor = 3; divisor * divisor <= length; divisor += 2)
        for (; length % divisor == 0; length /= divisor) appendPrime(plan, divisor);
    if (length > 1) appendPrime(plan, length);
    std::ranges::sort(plan.factors, plan.factors + plan.factorCount, {}, &tFactor::radix);
}

void arrange(FFTPlan& plan)
{
    factorizeLength(vectorRadices, plan.key.length, plan);
    if (needsChirp(plan))
    {
        plan.arrangement = tArrangement::chirp;
        plan.factorCount = 0;
    }
    else if (!arrangeOnVectors(plan))
    {
        arrangeInStages(plan);
    }
}

ptrdiff_t chirpConvolutionLength(ptrdiff_t length)
{
    // One of these is within a fifth of any length, and all of them are fast.
    const ptrdiff_t least = 2 * length - 1;
    ptrdiff_t best = PTRDIFF_MAX;
    for (const ptrdiff_t odd : {1, 3, 5, 7, 9, 15, 25, 45})
    {
        ptrdiff_t candidate = 16 * odd;
        while (candidate < least) candidate *= 2;
        best = std::min(best, candidate);
    }
    return best;
}

}
