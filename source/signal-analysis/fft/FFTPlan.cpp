#include "signal-analysis/fft/FFTPlan.h"

#include "numbers/statuses.h"
#include "signal-analysis/analysisBuffer.h"

#include <algorithm>
#include <new>

namespace nSignalAnalysis
{
namespace
{

// Answers the factors whose passes have twiddles: all but the leaf.
std::span<tFactor> stagesOf(FFTPlan& plan)
{
    return factorsOf(plan).first(static_cast<size_t>(std::max(plan.factorCount - 1, 0)));
}

// Tells whether real signals are transformed as complex ones of half the length.
bool needsHalves(const FFTPlan& plan)
{
    return plan.arrangement != tArrangement::stages && plan.key.use == tPlanUse::anySignal && plan.key.length % 2 == 0;
}

// Answers how many twiddles a vector pass of radix r reads; see `columnsForCompactTwiddles` for the two forms of such a
// table.
ptrdiff_t vectorTwiddleCount(ptrdiff_t r, ptrdiff_t columns, ptrdiff_t width)
{
    const ptrdiff_t groups = (columns + width - 1) / width;
    return (r - 1) * (columns < columnsForCompactTwiddles ? groups * width : width + groups);
}

// Hands out the tables of a plan, each on a cache line of its own. Without memory it only adds up their sizes, so the
// same code measures the block and lays it out.
class tTableSpace
{
public:
    explicit tTableSpace(void* memory = nullptr) : _memory(static_cast<std::byte*>(memory)) {}
    size_t size() const { return _size; }

    template <class Element> void place(ptrdiff_t count, Element*& table)
    {
        if (_memory) table = reinterpret_cast<Element*>(_memory + _size);
        _size += (static_cast<size_t>(count) * sizeof(Element) + cacheLineSize - 1) / cacheLineSize * cacheLineSize;
    }

    template <class Element> void place(ptrdiff_t count, Element*& first, Element*& second)
    {
        place(count, first);
        place(count, second);
    }

private:
    std::byte* _memory;
    size_t _size = 0;
};

void placePrimeTables(tFactor& factor, tTableSpace& space)
{
    FactorRecord& record = factor.record;
    if (factor.kind == tFactorKind::direct) space.place(factor.radix, record.cosines, record.negatedSines);
    if (factor.kind != tFactorKind::rader) return;
    space.place(factor.radix - 1, record.rader.kernelRe, record.rader.kernelIm);
    space.place(factor.radix, record.rader.inIndex, record.rader.outIndex);
}

// Answers the bytes that the tables take.
size_t placeTables(FFTPlan& plan, tTableSpace space)
{
    const ptrdiff_t length = plan.key.length;
    for (tFactor& factor : stagesOf(plan))
    {
        const ptrdiff_t r = factor.radix, m = factor.blockLength;
        const ptrdiff_t count = factor.kernels ? vectorTwiddleCount(r, m, factor.kernels->width) : (m - 1) * (r - 1);
        space.place(count, factor.record.twiddleRe, factor.record.twiddleIm);
    }
    switch (plan.arrangement)
    {
    case tArrangement::stages:
        for (tFactor& factor : factorsOf(plan)) placePrimeTables(factor, space);
        break;
    case tArrangement::vectors: space.place(plan.leafCount, plan.leafBlocks); break;
    case tArrangement::chirp:
        space.place(length, plan.chirp.re, plan.chirp.im);
        space.place(chirpConvolutionLength(length), plan.chirp.kernelRe, plan.chirp.kernelIm);
        break;
    }
    if (needsHalves(plan))
        space.place(vectorTwiddleCount(2, length / 4, plan.key.widest->width), plan.halves.twiddleRe,
                    plan.halves.twiddleIm);
    return space.size();
}

// The exponents are written where the twiddles go, which replace them.
void computeStageTwiddles(FFTPlan& plan)
{
    for (const tFactor& factor : stagesOf(plan))
    {
        const FactorRecord& record = factor.record;
        double* exponent = record.twiddleRe;
        for (ptrdiff_t j = 1; j < factor.blockLength; ++j)
            for (ptrdiff_t k = 1; k < factor.radix; ++k) *exponent++ = static_cast<double>(j * k);
        plan.key.widest->computeRootsOfUnity(record.twiddleRe, record.twiddleIm, exponent - record.twiddleRe,
                                             factor.radix * factor.blockLength);
    }
}

void computeRadixTrigTable(const tKernels& kernels, double* cosines, double* negatedSines, ptrdiff_t p)
{
    for (ptrdiff_t k = 0; k < p; ++k) cosines[k] = static_cast<double>(k);
    kernels.computeRootsOfUnity(cosines, negatedSines, p, p);
}

int32_t setUpStages(FFTPlan& plan)
{
    computeStageTwiddles(plan);
    for (const tFactor& factor : factorsOf(plan))
        if (factor.kind == tFactorKind::direct)
            computeRadixTrigTable(*plan.key.widest, factor.record.cosines, factor.record.negatedSines, factor.radix);
    return setUpRaderFactors(plan);
}

// Computes exp(-2 pi i j k / order) for the columns j from `first` on, in the order in which the vector passes read
// them.
void computeVectorTwiddles(const tKernels& kernels, ptrdiff_t r, ptrdiff_t first, ptrdiff_t columns, ptrdiff_t order,
                           double* re, double* im)
{
    double* exponent = re;
    const auto addGroup = [&](ptrdiff_t j, ptrdiff_t lanes) {
        for (ptrdiff_t k = 1; k < r; ++k)
            for (ptrdiff_t lane = 0; lane < lanes; ++lane) *exponent++ = static_cast<double>((j + lane) * k);
    };
    const ptrdiff_t width = kernels.width;
    const bool isCompact = columns >= columnsForCompactTwiddles;
    if (isCompact) addGroup(0, width);
    for (ptrdiff_t j = 0; j < columns; j += width)
        addGroup(first + std::min(j, columns - width), isCompact ? 1 : width);
    kernels.computeRootsOfUnity(re, im, exponent - re, order);
}

// Decimation in time leaves the blocks of the leaf pass in another order than the output needs. A leaf's number has a
// digit for each stage, and its block has the same digits in reverse: this is the bit reversal of a transform by twos,
// for any factors. Sorting the blocks as they are written spares a pass of its own.
void computeLeafBlocks(FFTPlan& plan)
{
    uint32_t* const blocks = plan.leafBlocks;
    blocks[0] = 0;
    ptrdiff_t known = 1, weight = plan.leafCount;
    for (const tFactor& factor : stagesOf(plan))
    {
        weight /= factor.radix;
        for (ptrdiff_t digit = 1; digit < factor.radix; ++digit)
            for (ptrdiff_t t = 0; t < known; ++t)
                blocks[digit * known + t] = blocks[t] + static_cast<uint32_t>(digit * weight);
        known *= factor.radix;
    }
}

int32_t setUpVectors(FFTPlan& plan)
{
    for (const tFactor& factor : stagesOf(plan))
        computeVectorTwiddles(*factor.kernels, factor.radix, 0, factor.blockLength, factor.radix * factor.blockLength,
                              factor.record.twiddleRe, factor.record.twiddleIm);
    computeLeafBlocks(plan);
    for (tFactor& factor : factorsOf(plan))
    {
        // A factor without vector passes needs a plan of its own length.
        if (factor.kind == tFactorKind::preferred) continue;
        factor.columnPlan = findOrBuildFFTPlan({factor.radix, factor.kernels, tPlanUse::signalsSideBySide});
        if (!factor.columnPlan) return statuses::analysisOutOfMemory;
    }
    return 0;
}

int32_t setUpHalves(FFTPlan& plan)
{
    const ptrdiff_t length = plan.key.length;
    computeVectorTwiddles(*plan.key.widest, 2, 1, length / 4, length, plan.halves.twiddleRe, plan.halves.twiddleIm);
    plan.halves.plan = findOrBuildFFTPlan({length / 2, plan.key.widest, tPlanUse::complexSignal});
    return plan.halves.plan ? 0 : statuses::analysisOutOfMemory;
}

int32_t setUp(FFTPlan& plan)
{
    if (plan.arrangement == tArrangement::stages) return setUpStages(plan);
    const int32_t status = plan.arrangement == tArrangement::vectors ? setUpVectors(plan) : setUpChirp(plan);
    return status == 0 && needsHalves(plan) ? setUpHalves(plan) : status;
}

}

FFTPlan* buildFFTPlan(const tPlanKey& key)
{
    FFTPlan draft{};
    draft.key = key;
    arrange(draft);

    // The first call measures the tables, and the second one places them behind the plan.
    const size_t tableSize = placeTables(draft, tTableSpace());
    size_t space = cacheLineSize + tableSize;
    void* block = nullptr;
    if (allocateAnalysisBuffer(sizeof(FFTPlan) + space, block) < 0) return nullptr;
    FFTPlan* const plan = new (block) FFTPlan(draft);
    void* tables = plan + 1;
    placeTables(*plan, tTableSpace(std::align(cacheLineSize, tableSize, tables, space)));

    if (setUp(*plan) == 0) return plan;
    destroyFFTPlan(plan);
    return nullptr;
}

void destroyFFTPlan(FFTPlan* plan)
{
    freeRaderData(*plan);
    for (const tFactor& factor : factorsOf(*plan)) dropFFTPlanReference(factor.columnPlan);
    dropFFTPlanReference(plan->chirp.convolutionPlan);
    dropFFTPlanReference(plan->halves.plan);
    freeAnalysisBuffer(plan);
}

ptrdiff_t lengthOf(const FFTPlan& plan)
{
    return plan.key.length;
}

}
