/*
 * Holds the forward transforms against the reference sums and the inverse against the signal it
 * should restore. The tests acquire a plan for a length, keep it in a tHeldPlan while they execute
 * it, and expect status 0 before they look at the numbers. The later ones turn to what surrounds
 * the arithmetic: strides, plans that don't fit, scratch memory and refused allocations.
 */
#include "signal-analysis/fft.h"

#include "fixtures/refusedAllocations.h"
#include "signal-analysis/fft/FFTPlan.h"
#include "signal-analysis/fft/referenceTransform.h"

using namespace nSignalAnalysis;
using namespace nReferenceTransform;

namespace
{

// A length for each way that a transform can take: short, with each kind of factor, on vectors with and without groups
// that overlap or primes that are delegated, by halves of odd and even length, and by a chirp.
constexpr int32_t everyArrangement[] = {1, 2, 12, 46, 53, 107, 250, 256, 257, 315, 359, 718, 736, 848, 3127};

// Divides out 2, 3, 5 and 7 and looks whether anything is left: 360 ends at 1, 22 at 11. Zero
// would never leave the loop.
bool hasOnlySmallFactors(int32_t n)
{
    for (const int32_t prime : {2, 3, 5, 7})
        while (n % prime == 0) n /= prime;
    return n == 1;
}

void expectAccurateAtEveryWidth(int32_t n)
{
    const double bound = hasOnlySmallFactors(n) ? 6e-16 : 1.5e-15;
    const tSignal x(n);
    const tReference reference(x.re, x.im);
    for (const tKernels* kernels : availableKernels())
    {
        SCOPED_TRACE(std::to_string(n) + " points, " + std::to_string(kernels->width) + " lanes");
        const tHeldPlan plan(acquireFFTPlan(n, *kernels));
        tSamples half(n), re(n), im(n);
        // A failed ASSERT leaves only this function, so the callers' loops go on with the next
        // length.
        ASSERT_EQ(executeRealFFT(plan.get(), x.re.data(), half.data(), 1, 1, n), 0);
        ASSERT_EQ(executeComplexFFT(plan.get(), x.re.data(), x.im.data(), re.data(), im.data(), 1, 1, n), 0);
        EXPECT_LE(reference.errorOfHalfComplex(half), bound);
        EXPECT_LE(reference.errorOfComplex(re, im), bound);
    }
}

}

TEST(FFT, isAccurateAtEveryLengthUpTo2048)
{
    for (int32_t n = 1; n <= 2048; ++n) expectAccurateAtEveryWidth(n);
}

TEST(FFT, isAccurateAtLongLengthsWithSmallFactors)
{
    // Powers of 7 are the least exact.
    for (const int32_t n : {4096, 10000, 19683, 51200, 78125, 823543, 1 << 20}) expectAccurateAtEveryWidth(n);
}

TEST(FFT, isAccurateAtLongLengthsWithLargeFactors)
{
    // 576889 - 1 holds 43 twice, the least exact of the modules. 2879 - 1 is twice a prime, and so on, six times.
    for (const int32_t n : {2438, 2879, 9999, 10007, 53 * 59 * 16, 11 * 67 * 16, 65537, 576889})
        expectAccurateAtEveryWidth(n);
}

TEST(FFT, touchesOnlyTheElementsAtItsStrides)
{
    // Input and output strides: both spread out, then only the output, then only the input.
    const std::pair<int, int> strides[] = {{3, 2}, {1, 2}, {2, 1}};
    for (const int32_t n : everyArrangement)
    {
        const tSignal x(n);
        const tReference reference(x.re, x.im);
        const tHeldPlan plan(acquireFFTPlan(n));
        for (const auto& [in, out] : strides)
        {
            SCOPED_TRACE(std::to_string(n) + " points, strides " + std::to_string(in) + ", " + std::to_string(out));
            tStrided re(x.re, in), im(x.im, in), half(n, out), outRe(n, out), outIm(n, out);
            EXPECT_EQ(executeRealFFT(plan.get(), re.data(), half.data(), in, out, n), 0);
            EXPECT_EQ(executeComplexFFT(plan.get(), re.data(), im.data(), outRe.data(), outIm.data(), in, out, n), 0);
            EXPECT_LT(reference.errorOfHalfComplex(half.samples()), roundingError);
            EXPECT_LT(reference.errorOfComplex(outRe.samples(), outIm.samples()), roundingError);
            // The input has to be exactly as before, and samples() also looks at the gaps between
            // its elements.
            EXPECT_EQ(re.samples(), x.re);
            EXPECT_EQ(im.samples(), x.im);
        }
    }
}

TEST(FFT, inverseRestoresTheSignal)
{
    for (const int32_t n : everyArrangement)
    {
        const tSignal x(n);
        const tHeldPlan plan(acquireFFTPlan(n));
        tSamples re(n), im(n);
        tStrided backRe(n, 2), backIm(n, 2);
        ASSERT_EQ(executeComplexFFT(plan.get(), x.re.data(), x.im.data(), re.data(), im.data(), 1, 1, n), 0);
        ASSERT_EQ(executeInverseComplexFFT(plan.get(), re.data(), im.data(), backRe.data(), backIm.data(), 1, 2, n), 0);
        re = backRe.samples();
        im = backIm.samples();
        // Nothing is divided by n here, so the inverse has to include that factor.
        for (int32_t j = 0; j < n; ++j) ASSERT_LT(std::hypot(re[j] - x.re[j], im[j] - x.im[j]), 1e-14) << n;
    }
}

TEST(FFT, writesNothingWithoutAPlanOfItsLength)
{
    const tHeldPlan other(acquireFFTPlan(5));
    // A plan for 5 points asked for 4 gives -20999 from the real transform and -1 from the complex
    // ones; no plan gives -20001 from all three.
    const struct
    {
        const FFTPlan* plan;
        int32_t real, complex;
    } cases[] = {{other.get(), -20999, -1}, {nullptr, -20001, -20001}};
    for (const auto& [plan, real, complex] : cases)
    {
        const tSignal x(4);
        // Sevens, so that even a cleared output would count as written.
        tSamples re(4, 7), im(4, 7);
        EXPECT_EQ(executeRealFFT(plan, x.re.data(), re.data(), 1, 1, 4), real);
        EXPECT_EQ(executeComplexFFT(plan, x.re.data(), x.im.data(), re.data(), im.data(), 1, 1, 4), complex);
        EXPECT_EQ(executeInverseComplexFFT(plan, x.re.data(), x.im.data(), re.data(), im.data(), 1, 1, 4), complex);
        EXPECT_EQ(re, tSamples(4, 7));
        EXPECT_EQ(im, tSamples(4, 7));
    }
}

TEST(FFT, needsNoScratchForSmallFactorsAndContiguousSignals)
{
    for (const int32_t n : {43, 60, 1000, 4096})
    {
        const tSignal x(n);
        const tHeldPlan plan(acquireFFTPlan(n));
        tSamples re(n), im(n);
        // Taken after the signal, plan and outputs have made their own requests, so that only
        // those of the transforms count.
        const uint64_t requests = nAllocationScript::askedByThisThread().requests;
        EXPECT_EQ(executeRealFFT(plan.get(), x.re.data(), re.data(), 1, 1, n), 0);
        EXPECT_EQ(executeComplexFFT(plan.get(), x.re.data(), x.im.data(), re.data(), im.data(), 1, 1, n), 0);
        EXPECT_EQ(nAllocationScript::askedByThisThread().requests, requests) << n;
    }
}

TEST(FFT, reportsEveryRefusedAllocationAndLeavesTheCacheUsable)
{
    // 52 is 53 - 1, the length of the convolution in Rader's algorithm for the factor 53 of the
    // last two lengths below. This plan is held throughout, and a count of 1 at the end shows that
    // no attempt, complete or broken off, has kept a reference to it.
    const tHeldPlan shared(acquireFFTPlan(52));
    for (const tKernels* kernels : {availableKernels().front(), &kernels1})
    {
        // 139 - 1 holds 23, whose scratch is asked for inside Rader's algorithm.
        for (const int32_t n : {46, 107, 139, 256, 315, 359, 718, 736, 8 * 139, 23 * 53, 53 * 53})
        {
            SCOPED_TRACE(std::to_string(n) + " points, " + std::to_string(kernels->width) + " lanes");
            const tSignal x(n);
            // Twice the length for the output stride of 2, and outside the lambda, so that these
            // aren't among the allocations refused.
            tSamples re(2 * n), im(2 * n);
            const auto transformBothWays = [&] {
                // Acquired within each attempt, so that refusals can strike here too. It goes on
                // unchecked, since executeRealFFT answers a null plan with an error.
                const tHeldPlan plan(acquireFFTPlan(n, *kernels));
                const int32_t status = executeRealFFT(plan.get(), x.re.data(), re.data(), 1, 2, n);
                // The first error is the one to report; the result of the inverse would replace
                // it.
                if (status < 0) return status;
                return executeInverseComplexFFT(plan.get(), x.re.data(), x.im.data(), re.data(), im.data(), 1, 2, n);
            };
            expectEveryRefusedAllocationReported(transformBothWays, statuses::analysisOutOfMemory);
        }
    }
    EXPECT_EQ(shared->referenceCount, 1);
}
