#include "signal-analysis/fft/FFTPlan.h"

#include "fixtures/refusedAllocations.h"
#include "signal-analysis/fft/referenceTransform.h"

#include <thread>

using namespace nSignalAnalysis;
using namespace nReferenceTransform;

namespace
{

using tFactors = std::vector<std::pair<ptrdiff_t, tFactorKind>>;

tFactors radicesAndKindsOf(const FFTPlan& plan)
{
    tFactors factors;
    for (int i = 0; i < plan.factorCount; ++i) factors.emplace_back(plan.factors[i].radix, plan.factors[i].kind);
    return factors;
}

const RaderData& raderDataOf(const FFTPlan& plan)
{
    return plan.factors[plan.factorCount - 1].record.rader;
}

}

TEST(FFTPlan, takesPreferredRadicesInTheirOrderAndSortsTheFactors)
{
    using enum tFactorKind;
    const std::pair<int32_t, tFactors> cases[] = {
        {1, {}},
        {40, {{4, preferred}, {10, preferred}}},
        {48, {{3, preferred}, {16, preferred}}},
        {360, {{2, preferred}, {10, preferred}, {18, preferred}}},
        {2048, {{2, preferred}, {32, preferred}, {32, preferred}}},
        {736, {{23, direct}, {32, preferred}}},
        {2209, {{47, direct}, {47, direct}}},
        {2438, {{2, preferred}, {23, direct}, {53, rader}}},
        {3127, {{53, rader}, {59, rader}}},
    };
    for (const auto& [length, factors] : cases)
        EXPECT_EQ(radicesAndKindsOf(*tHeldPlan(acquireFFTPlan(length, kernels1))), factors) << length;

    FFTPlan plan{};
    factorizeLength(std::array{2}, INT32_MAX, plan);
    EXPECT_EQ(radicesAndKindsOf(plan), (tFactors{{INT32_MAX, rader}}));
}

TEST(FFTPlan, thereIsNoneForALengthBelowOne)
{
    for (const int32_t length : {0, -1, INT32_MIN}) EXPECT_EQ(acquireFFTPlan(length), nullptr);
    releaseFFTPlan(nullptr);
}

TEST(FFTPlan, isSharedByItsHoldersAndFreedWithTheLast)
{
    const int64_t blocksBefore = nAllocationScript::blocksInUse();
    tHeldPlan oldest(acquireFFTPlan(10)), middle(acquireFFTPlan(11)), newest(acquireFFTPlan(12));
    tHeldPlan second(acquireFFTPlan(11));
    EXPECT_EQ(second, middle);

    middle.reset();
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocksBefore + 3);
    second.reset();
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocksBefore + 2);
    EXPECT_EQ(tHeldPlan(acquireFFTPlan(12)), newest);
    newest.reset();
    EXPECT_EQ(tHeldPlan(acquireFFTPlan(10)), oldest);
    oldest.reset();
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocksBefore);
}

TEST(FFTPlan, ofALargePrimeHoldsThePlanOfOneLess)
{
    const tHeldPlan plan52(acquireFFTPlan(52));
    tHeldPlan plan107(acquireFFTPlan(107));
    const FFTPlan& plan106 = *raderDataOf(*plan107).subPlan;
    EXPECT_EQ(lengthOf(plan106), 106);
    EXPECT_EQ(raderDataOf(plan106).subPlan, plan52.get());
    EXPECT_EQ(plan52->referenceCount, 2);
    plan107.reset();
    EXPECT_EQ(plan52->referenceCount, 1);
}

TEST(FFTPlan, ordersALargePrimeByItsSmallestPrimitiveRoot)
{
    const tHeldPlan plan53(acquireFFTPlan(53)), plan71(acquireFFTPlan(71));
    const auto firstSix = [](const uint32_t* index) { return std::vector(index, index + 6); };
    EXPECT_EQ(firstSix(raderDataOf(*plan53).outIndex), (std::vector<uint32_t>{0, 1, 2, 4, 8, 16}));
    EXPECT_EQ(firstSix(raderDataOf(*plan53).inIndex), (std::vector<uint32_t>{0, 1, 27, 40, 20, 10}));
    EXPECT_EQ(raderDataOf(*plan71).outIndex[2], 7u);
}

TEST(FFTPlan, isBuiltUsedAndReleasedOnSeveralThreadsAtOnce)
{
    const int64_t blocksBefore = nAllocationScript::blocksInUse();
    // Several of these hold others as their sub-plans.
    constexpr int32_t lengths[] = {52, 53, 106, 107, 256, 257, 359, 424};
    const auto work = [&](size_t first) {
        for (size_t round = 0; round < 40; ++round)
        {
            const int32_t n = lengths[(first + round / 2) % std::size(lengths)];
            const tSignal x(n);
            tSamples half(n);
            EXPECT_EQ(executeRealFFT(tHeldPlan(acquireFFTPlan(n)).get(), x.re.data(), half.data(), 1, 1, n), 0);
            EXPECT_LT(tReference(x.re, x.im).errorOfHalfComplex(half), roundingError) << n;
        }
    };
    {
        std::vector<std::jthread> threads;
        for (size_t i = 0; i < 4; ++i) threads.emplace_back(work, i / 2);
    }
    EXPECT_EQ(nAllocationScript::blocksInUse(), blocksBefore);
}
