#include "kvaqxfu/inputExpressions.h"

#include "fixtures/refusedAllocations.h"
#include "kvdiagu/tReport.h"

using namespace nKVEXS200;

namespace
{

constexpr uint8_t scan[] = {0xAA, 0xFE, 0xFF, 0xFF, 0xFF, 0x03, 0x00, 0x00, 0x00};

// The stream begins behind one byte of another.
struct tScanLayout final : nKVSCL100::iScalerContext
{
    size_t locate(uint32_t, size_t offset, size_t bytes, tStatus2& status) const override
    {
        if (1 + offset + bytes > sizeof scan) report(status, statuses::internalFault);
        return 1 + offset;
    }
};

tInputDataSpecification sample(uint32_t format, uint32_t offset = 0)
{
    tInputDataSpecification specification;
    specification.format = format;
    specification.byteOffset = offset;
    return specification;
}

double valueOf(const iInputExpression& expression, tStatus2& status)
{
    const tScalerPtr scaler = expression.createScaler(tScanLayout(), status);
    return scaler ? scaler->scale(scan) : 0;
}

}

TEST(InputExpressions, samplesAreReadInTheirWidthAndSign)
{
    tStatus2 status;
    using namespace rawSampleFormat;
    for (const auto& [format, value] : {std::pair{unsigned16, 65534.},
                                        {signed16, -2.},
                                        {unsigned32, 4294967294.},
                                        {signed32, -2.},
                                        {wide64, 17179869182.}})
        EXPECT_EQ(valueOf(sample(format), status), value);

    const tInputDataSpecification wide = sample(wide64);
    tInputPowerScaleExpression power;
    power.input = &wide;
    power.currentCoefficients = {0, 0.25};
    power.voltageCoefficients = {0, 0.5};
    EXPECT_EQ(valueOf(power, status), 1.5);
    EXPECT_EQ(power.createCodeScaler(true, tScanLayout(), status)->scale(scan), -2);
}

TEST(InputExpressions, aChainIsWholeOrReportsWhatItLacks)
{
    const tInputDataSpecification minusTwo = sample(rawSampleFormat::signed16),
                                  three = sample(rawSampleFormat::signed16, 4);
    tInputPolynomialScaleExpression polynomial;
    polynomial.input = &minusTwo;
    polynomial.coefficients = {1, 10, 100};
    tInputSubtractExpression difference;
    difference.minuend = &polynomial;
    tInputLinearScaleExpression line;
    line.input = &difference;
    line.slope = 2;
    line.offset = 0.5;

    tStatus2 incomplete;
    valueOf(line, incomplete);
    EXPECT_EQ(incomplete.code(), statuses::missingObject);
    incomplete.clear();

    difference.subtrahend = &three;
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        const double value = valueOf(line, status);
        EXPECT_EQ(value, status.isError() ? 0 : 2 * (381 - 3) + 0.5);
        return status.code();
    });
}
