// How a length is best transformed, and by which factors.
#include "signal-analysis/fft/FFTPlan.h"

#include <algorithm>
#include <array>

namespace nSignalAnalysis
{
namespace
{

template <int... r> constexpr std::array<int, sizeof...(r)> arrayOf(tRadices<r...>)
{
    return {r...};
}

constexpr std::array preferredRadices = arrayOf(tPreferredRadices{});
constexpr std::array vectorRadices = {8, 9, 7, 5, 4, 3, 2};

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

bool hasPrimeFactorAbove(ptrdiff_t limit, ptrdiff_t number)
{
    for (ptrdiff_t divisor = 2; divisor <= limit; ++divisor)
        while (number % divisor == 0) number /= divisor;
    return number > 1;
}

// Each level of Rader's algorithm inside another doubles the work and adds to the error.
bool needsChirp(const FFTPlan& plan)
{
    if (plan.key.length < shortestForChirp || plan.key.use == tPlanUse::signalsSideBySide) return false;
    return std::any_of(plan.factors, plan.factors + plan.factorCount, [](const tFactor& factor) {
        return factor.kind == tFactorKind::rader && hasPrimeFactorAbove(smallestRaderPrime, factor.radix - 1);
    });
}

// False when the length has no use for vectors of this width.
bool factorizeForVectors(FFTPlan& plan, const tKernels& kernels)
{
    const ptrdiff_t length = plan.key.length, width = kernels.width;
    if (!kernels.vectorPasses || (!kernels.sideBySide && hasPrimeFactorAbove(7, length))) return false;

    // A leaf of whole vectors keeps the columns of all passes aligned.
    for (const ptrdiff_t leaf : {16, 8, 4})
    {
        if (length % leaf != 0 || leaf < width || length / leaf < width) continue;
        factorizeLength(vectorRadices, length / leaf, plan);
        append(plan, leaf, tFactorKind::preferred);
        return true;
    }
    factorizeLength(vectorRadices, length, plan);
    const ptrdiff_t leaf = plan.factors[plan.factorCount - 1].radix;
    return leaf >= width && length / leaf >= width;
}

bool arrangeOnVectors(FFTPlan& plan)
{
    if (plan.key.use == tPlanUse::signalsSideBySide) return false;
    for (const tKernels* kernels : availableKernels())
    {
        if (kernels->width > plan.key.widest->width || !factorizeForVectors(plan, *kernels)) continue;
        plan.arrangement = tArrangement::vectors;
        plan.kernels = kernels;
        return true;
    }
    return false;
}

void arrangeInStages(FFTPlan& plan)
{
    plan.arrangement = tArrangement::stages;
    plan.passes = (plan.key.use == tPlanUse::signalsSideBySide ? *plan.key.widest : kernels1).sideBySide;
    factorizeLength(preferredRadices, plan.key.length, plan);
    for (tFactor& factor : std::span(plan.factors, plan.factors + plan.factorCount))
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
    plan.kernels = plan.key.widest;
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
