// The steps from a raw sample to a channel's value. An expression only points to its inputs, which belong to the same
// expert or to another of the task; one that lacks an input makes no scaler.
#pragma once

#include "kvaqxfu/iExpression.h"
#include "os/tVector.h"

namespace nKVEXS200
{

using tScalerPtr = std::unique_ptr<nKVSCL100::iInputScaler>;

// Where a channel's raw sample lies in the scans of a stream. It is the first step of every analog or counter input.
struct tInputDataSpecification final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    uint32_t streamID = 0xFFFFFFFF;
    uint32_t byteOffset = 0;
    // One of rawSampleFormat.
    uint32_t format = 0;
};

// Applies a polynomial, as a calibration does.
struct tInputPolynomialScaleExpression final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iInputExpression* towardsSample() const override { return input; }

    const iInputExpression* input = nullptr;
    // The lowest power comes first.
    tVector<double> coefficients;
};

// Multiplies and adds.
struct tInputLinearScaleExpression final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iInputExpression* towardsSample() const override { return input; }

    const iInputExpression* input = nullptr;
    double slope = 1;
    double offset = 0;
};

// Subtracts another channel, such as one that measures the module's zero.
struct tInputSubtractExpression final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iInputExpression* towardsSample() const override { return minuend; }

    const iInputExpression* minuend = nullptr;
    const iInputExpression* subtrahend = nullptr;
};

// Adds two readings of a counter.
struct tInputCounterAddExpression final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    const iInputExpression* left = nullptr;
    const iInputExpression* right = nullptr;
};

// Divides two readings of a counter. A counter that has measured nothing has 0 for a denominator, and the quotient is 0
// then.
struct tInputDividingExpression final : iInputExpression
{
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    const iInputExpression* numerator = nullptr;
    const iInputExpression* denominator = nullptr;
};

// Takes a power sample apart, which is two signed readings: the current in its low half, the voltage in its high half.
struct tInputPowerScaleExpression final : iInputExpression
{
    // Gives the voltage, which is the channel's value.
    tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    // Gives the current.
    tScalerPtr createCurrentScaler(const nKVSCL100::iScalerContext&, tStatus2&) const;
    // Gives one of the two readings as the converter's own number.
    tScalerPtr createCodeScaler(bool ofCurrent, const nKVSCL100::iScalerContext&, tStatus2&) const;

    // A tInputDataSpecification of 32 or 64 bits.
    const iInputExpression* input = nullptr;
    tVector<double> currentCoefficients;
    tVector<double> voltageCoefficients;
};

}

namespace nKVSCL100
{

// What a quarter bridge would put out for each volt of excitation, from the resistance of its gage alone.
constexpr double quarterBridgeRatio(double completionResistance, double gageResistance)
{
    return gageResistance < 0 ? 0.5 : completionResistance / (completionResistance + gageResistance) - 0.5;
}

namespace tScalerFactory
{
// Turns the resistance of a gage into the output of a bridge that the module doesn't complete itself.
nKVEXS200::tScalerPtr createSoftwareQuarterBridgeCompletionScaler(double completionResistance,
                                                                  nKVEXS200::tScalerPtr gageResistance, tStatus2&);
// Gives 1 while one of the bits is set in the 32-bit word, else 0.
nKVEXS200::tScalerPtr createCounterStatusScaler(uint32_t bits, nKVEXS200::tScalerPtr word, tStatus2&);
// Gives the value, or the mask in its place while the flag isn't 0.
nKVEXS200::tScalerPtr createInputMaskingScaler(int32_t mask, nKVEXS200::tScalerPtr value, nKVEXS200::tScalerPtr flag,
                                               tStatus2&);
}

}
