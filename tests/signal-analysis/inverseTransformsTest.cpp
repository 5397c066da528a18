/*
 * Checks the inverse real transform by a round trip and the inverse cosine transform against a sum
 * written out from its definition, both with unequal strides. The last test collects the codes for
 * plans and counts that don't fit.
 */
#include "signal-analysis/inverseTransforms.h"

#include "numbers/statuses.h"
#include "signal-analysis/expectNear.h"

#include <cmath>
#include <numbers>

using namespace nSignalAnalysis;

namespace
{

std::vector<double> irregular(int count)
{
    std::vector<double> values(count);
    for (int i = 0; i < count; ++i) values[i] = std::sin(1.0 + i * i);
    return values;
}

TEST(InverseTransforms, theRealOneUndoesTheForwardOneWithStrides)
{
    for (const int n : {1, 2, 3, 8, 15, 100})
    {
        SCOPED_TRACE(n);
        const tHeldPlan plan(acquireFFTPlan(n));
        const std::vector<double> samples = irregular(3 * n);
        std::vector<double> spectrum(2 * n), restored = samples;
        // Only the elements at the stride become NaN. The others keep their samples, so comparing
        // whole arrays finds an element left out as well as a write in between.
        for (int i = 0; i < n; ++i) restored[3 * i] = NAN;

        ASSERT_EQ(executeRealFFT(plan.get(), samples.data(), spectrum.data(), 3, 2, n), 0);
        ASSERT_EQ(inverseRealFFT(plan.get(), spectrum.data(), restored.data(), 2, 3, n), 0);
        expectNear(restored, samples, 1e-14);
    }
}

TEST(InverseTransforms, theCosineOneAgreesWithItsDefinitionWithStrides)
{
    for (const int m : {1, 2, 3, 4, 5, 30, 33})
    {
        SCOPED_TRACE(m);
        const std::vector<double> x = irregular(2 * m);
        // NaN in the scratch spoils the result if it is read before it is written.
        std::vector<double> expected(3 * m), y(3 * m), scratch(4 * m, NAN);
        // The orthonormal form: the first coefficient weighs sqrt(1 / m), the others sqrt(2 / m).
        // With m = 1 it returns x[0].
        for (int t = 0; t < m; ++t)
            for (int k = 0; k < m; ++k)
                expected[3 * t] +=
                    std::sqrt((k ? 2.0 : 1.0) / m) * x[2 * k] * std::cos(std::numbers::pi * k * (2 * t + 1) / (2 * m));

        const tHeldPlan plan(acquireFFTPlan(planLengthOfInverseDCT(m)));
        ASSERT_EQ(inverseDCT(x.data(), y.data(), 2, 3, m, scratch.data(), plan.get()), 0);
        expectNear(y, expected, 1e-13);
    }
}

TEST(InverseTransforms, refuseAPlanOfAnotherLengthAndNoPlan)
{
    const tHeldPlan plan(acquireFFTPlan(3));
    double in[4] = {1}, out[4], scratch[16];
    EXPECT_EQ(inverseRealFFT(plan.get(), in, out, 1, 1, 4), statuses::analysisNotPossible);
    EXPECT_EQ(inverseRealFFT(nullptr, in, out, 1, 1, 4), statuses::analysisOutOfMemory);
    EXPECT_EQ(in[0], 1);
    // The plan must have the length that planLengthOfInverseDCT gives, so one of 3 points is
    // refused for 3 values too, though with another code than for 4.
    EXPECT_EQ(inverseDCT(in, out, 1, 1, 3, scratch, plan.get()), statuses::analysisNotPossible);
    EXPECT_EQ(inverseDCT(in, out, 1, 1, 4, scratch, plan.get()), statuses::complexPlanLengthMismatch);
    EXPECT_EQ(inverseDCT(in, out, 1, 1, 0, scratch, plan.get()), statuses::analysisCountTooSmall);
}

}
