#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/realPrimePasses.h"
#include "signal-analysis/fft/referenceTransform.h"

#include <gtest/gtest.h>

#include <functional>

using namespace nSignalAnalysis;
using namespace nReferenceTransform;

namespace
{

constexpr int radices[] = {2, 3, 4, 5, 7, 8, 9, 10, 11, 13, 14, 16, 17, 18, 19, 29, 31, 32, 37, 41, 43};
constexpr int otherPrimes[] = {23, 47, 53, 107};

// Columns beyond the last one given are NaN, so that a pass shows if it reads them.
struct tStageTwiddles
{
    tStageTwiddles(ptrdiff_t r, ptrdiff_t m, ptrdiff_t lastColumn)
    {
        for (ptrdiff_t j = 1; j < m; ++j)
        {
            for (ptrdiff_t k = 1; k < r; ++k)
            {
                const tExact root = j <= lastColumn ? rootOfUnity(j * k, r * m) : tExact(NAN, NAN);
                re.push_back(static_cast<double>(root.real()));
                im.push_back(static_cast<double>(root.imag()));
            }
        }
    }
    tSamples re, im;
};

// The four passes of a radix or of another prime, behind the same calls.
class tPassesOf
{
public:
    explicit tPassesOf(int r, const tKernels& kernels = kernels1)
        : _r(r), _passes(*kernels.sideBySide),
          _plan(
              findOrBuildFFTPlan({r, &kernels, kernels.width > 1 ? tPlanUse::signalsSideBySide : tPlanUse::anySignal})),
          _factor(_plan->factors[0]), _isDirect(_factor.kind == tFactorKind::direct)
    {}

    void realLeaf(const double* in, double* out, ptrdiff_t inStride, ptrdiff_t outStride, ptrdiff_t count) const
    {
        if (hasModule()) return realLeafPassTable.slots[_r](in, out, inStride, outStride, count);
        const auto pass = _isDirect ? realDirectTransforms : realRaderTransforms;
        EXPECT_EQ(pass(_r, in, out, _factor.record, inStride, outStride, count), 0);
    }

    void realPass(double* data, ptrdiff_t stride, ptrdiff_t m) const
    {
        tStageTwiddles twiddles(_r, m, m / 2);
        if (hasModule()) return realRadixPassTable.slots[_r](data, twiddles.re.data(), twiddles.im.data(), stride, m);
        EXPECT_EQ((_isDirect ? realDirectPass : realRaderPass)(_r, data, recordWith(twiddles), stride, m), 0);
    }

    void complexLeaf(const double* inRe, const double* inIm, double* outRe, double* outIm, ptrdiff_t inStride,
                     ptrdiff_t outStride, ptrdiff_t count) const
    {
        if (hasModule())
            return _passes.complexLeafPassTable.slots[_r](inRe, inIm, outRe, outIm, inStride, outStride, count);
        const auto pass = _isDirect ? _passes.complexDirectTransforms : _passes.complexRaderTransforms;
        EXPECT_EQ(pass(_r, inRe, inIm, outRe, outIm, _factor.record, inStride, outStride, count), 0);
    }

    void complexPass(double* re, double* im, ptrdiff_t stride, ptrdiff_t m) const
    {
        tStageTwiddles twiddles(_r, m, m);
        if (hasModule())
            return _passes.complexRadixPassTable.slots[_r](re, im, twiddles.re.data(), twiddles.im.data(), stride, m);
        const auto pass = _isDirect ? _passes.complexDirectPass : _passes.complexRaderPass;
        EXPECT_EQ(pass(_r, re, im, recordWith(twiddles), stride, m), 0);
    }

private:
    bool hasModule() const { return _factor.kind == tFactorKind::preferred; }

    FactorRecord recordWith(tStageTwiddles& twiddles) const
    {
        FactorRecord record = _factor.record;
        record.twiddleRe = twiddles.re.data();
        record.twiddleIm = twiddles.im.data();
        return record;
    }

    int _r;
    const tSideBySidePasses& _passes;
    tHeldPlan _plan;
    const tFactor& _factor;
    bool _isDirect;
};

void forEveryFactor(const std::function<void(int)>& test)
{
    for (const std::span<const int> factors : {std::span<const int>(radices), std::span<const int>(otherPrimes)})
    {
        for (const int r : factors)
        {
            SCOPED_TRACE("radix " + std::to_string(r));
            test(r);
        }
    }
}

template <class Entry> std::vector<int> filledSlots(const tDispatchTable<Entry>& table)
{
    std::vector<int> slots;
    for (int r = 0; r < std::ssize(table.slots); ++r)
        if (table.slots[r]) slots.push_back(r);
    return slots;
}

}

TEST(FFTPasses, tablesHoldThePreferredRadicesAndNoOthers)
{
    const std::vector<int> expected(std::begin(radices), std::end(radices));
    EXPECT_EQ(filledSlots(realLeafPassTable), expected);
    EXPECT_EQ(filledSlots(realRadixPassTable), expected);
    EXPECT_EQ(filledSlots(kernels1.sideBySide->complexLeafPassTable), expected);
    EXPECT_EQ(filledSlots(kernels1.sideBySide->complexRadixPassTable), expected);
}

TEST(FFTPasses, leavesTransformInterleavedSequencesIntoBlocks)
{
    forEveryFactor([](int r) {
        constexpr int count = 3;
        const tPassesOf passes(r);
        const tSignal x(r * count);
        tStrided re(x.re, 3), im(x.im, 3), half(r * count, 2), outRe(r * count, 2), outIm(r * count, 2);
        passes.realLeaf(re.data(), half.data(), 3, 2, count);
        passes.complexLeaf(re.data(), im.data(), outRe.data(), outIm.data(), 3, 2, count);
        for (int t = 0; t < count; ++t)
        {
            const tReference reference(pick(x.re, t, count, r), pick(x.im, t, count, r));
            const auto block = [&](const tStrided& out) { return pick(out.samples(), t * r, 1, r); };
            EXPECT_LT(reference.errorOfHalfComplex(block(half)), roundingError);
            EXPECT_LT(reference.errorOfComplex(block(outRe), block(outIm)), roundingError);
        }

        // No transforms, no access.
        passes.realLeaf(nullptr, nullptr, 1, 1, 0);
        passes.complexLeaf(nullptr, nullptr, nullptr, nullptr, 1, 1, -1);
    });
}

// Blocks of 1 have only column 0, of 2 a middle column too, of 5 pairs of columns, of 8 all three.
TEST(FFTPasses, realPassesJoinBlocksInPlaceAndReadHalfOfTheTwiddles)
{
    forEveryFactor([](int r) {
        for (const int m : {1, 2, 5, 8})
        {
            const tSignal x(r * m);
            tStrided data(r * m, 2);
            const tHeldPlan blockPlan(acquireFFTPlan(m));
            for (int k = 0; k < r; ++k) executeRealFFT(blockPlan.get(), &x.re[k], data.data() + 2 * k * m, r, 2, m);
            tPassesOf(r).realPass(data.data(), 2, m);
            EXPECT_LT(tReference(x.re, x.im).errorOfHalfComplex(data.samples()), roundingError) << m;
        }
    });
}

TEST(FFTPasses, complexPassesJoinBlocksInPlaceInEveryLane)
{
    for (const tKernels* kernels : availableKernels())
    {
        if (!kernels->sideBySide) continue;
        forEveryFactor([&](int r) {
            constexpr int m = 3;
            const ptrdiff_t n = r * m, stride = kernels->width + 1;
            const tSignal x(n * stride);
            tSamples re(n * stride), im(n * stride);
            tPassesOf(m, *kernels).complexLeaf(x.re.data(), x.im.data(), re.data(), im.data(), stride, stride, r);
            tPassesOf(r, *kernels).complexPass(re.data(), im.data(), stride, m);
            for (ptrdiff_t lane = 0; lane < kernels->width; ++lane)
            {
                const auto of = [&](const tSamples& samples) { return pick(samples, lane, stride, n); };
                EXPECT_LT(tReference(of(x.re), of(x.im)).errorOfComplex(of(re), of(im)), roundingError) << lane;
            }
            EXPECT_EQ(pick(re, kernels->width, stride, n), tSamples(n)) << "between the elements";
        });
    }
}
