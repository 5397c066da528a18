/*
 * Turns input expressions into scalers, which are chains of function objects that compute a
 * channel's value from the bytes of a scan. Building runs from the channel's last step back to the
 * raw sample: each createScaler first has its inputs make their scalers, then wraps them in a
 * function that owns them. Scaling follows the same path, with each step calling its inputs on the
 * same scan until a sample reader fetches a number. The status matters only while building;
 * scaling reports no errors, so whatever can fail is checked beforehand.
 */
#include "kvaqxfu/inputExpressions.h"

#include "kvdiagu/tReport.h"

#include <cstring>

using nKVEXS200::tScalerPtr;
using nKVSCL100::iScalerContext;

namespace
{

// A scaler that is one function. Each of the steps below makes such a function of its numbers and of the scalers before
// it.
template <class Function> class tScaler final : public nKVSCL100::iInputScaler
{
public:
    explicit tScaler(Function function) : _function(std::move(function)) {}
    double scale(const uint8_t* scan) override { return _function(scan); }

private:
    Function _function;
};

template <class Function> tScalerPtr scalerOf(Function function, tStatus2& status)
{
    // The callers build their function before this check, even from inputs that are null. On an
    // error the function is dropped here without ever being called, which is why the steps don't
    // test their inputs themselves.
    if (status.isError()) return nullptr;
    return takeNew(new tScaler<Function>(std::move(function)), status);
}

tScalerPtr scalerOfInput(const nKVEXS200::iInputExpression* input, const iScalerContext& context, tStatus2& status)
{
    // An earlier error is kept and stops the walk down the chain, so a step with two inputs
    // doesn't build the second once the first has failed.
    if (!input) report(status, statuses::missingObject);
    return status.isError() ? nullptr : input->createScaler(context, status);
}

// Reads a number of this type at its place in the scan.
template <class Sample>
tScalerPtr sampleReader(const iScalerContext& context, uint32_t streamID, size_t byteOffset, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // The place is worked out once, when the scaler is made, so reading a sample costs only a
    // copy. If locate fails, scalerOf discards the reader and the place goes unused.
    const size_t place = context.locate(streamID, byteOffset, sizeof(Sample), status);
    const auto read = [place](const uint8_t* scan) {
        Sample sample;
        // Copying the bytes works at any offset, whereas reading through a cast pointer would need
        // the sample to be aligned.
        std::memcpy(&sample, scan + place, sizeof sample);
        return static_cast<double>(sample);
    };
    return scalerOf(read, status);
}

// Evaluates by Horner's rule, from the highest power down.
tScalerPtr polynomialOf(tScalerPtr input, tVector<double> coefficients, tStatus2& status)
{
    // The coefficients arrive as a copy, so the scaler doesn't depend on the expression later.
    // That copy needs memory, and its failure must be found before the values are used.
    checkAllocation(coefficients, status);
    // Without this check, back() below would be called on an empty vector.
    if (coefficients.empty()) report(status, statuses::missingObject);
    auto evaluate = [input = std::move(input), coefficients = std::move(coefficients)](const uint8_t* scan) {
        const double x = input->scale(scan);
        double sum = coefficients.back();
        // The coefficients {1, 2, 3} at x = 2 give 3, then 3 * 2 + 2 = 8, then 8 * 2 + 1 = 17.
        // With a single coefficient the loop doesn't run and the result is that constant.
        for (size_t power = coefficients.size() - 1; power-- > 0;) sum = sum * x + coefficients[power];
        return sum;
    };
    return scalerOf(std::move(evaluate), status);
}

// Reads one of the two readings in a power sample: 0 is the current, 1 the voltage.
tScalerPtr halfReader(const nKVEXS200::iInputExpression* input, size_t half, const iScalerContext& context,
                      tStatus2& status)
{
    // The two halves can only be found from the stream and offset of the sample itself, so the
    // input must be the data specification and not a further step. A null input also fails this
    // cast, and is reported as wrongInterface.
    const auto* sample = dynamic_cast<const nKVEXS200::tInputDataSpecification*>(input);
    // The format gives only the width here, and each half is read as signed. With a byteOffset of
    // 8, the voltage lies at 12 in a wide64 sample and at 10 in an unsigned32 one.
    if (sample && sample->format == rawSampleFormat::wide64)
        return sampleReader<int32_t>(context, sample->streamID, sample->byteOffset + half * sizeof(int32_t), status);
    if (sample && sample->format == rawSampleFormat::unsigned32)
        return sampleReader<int16_t>(context, sample->streamID, sample->byteOffset + half * sizeof(int16_t), status);
    report(status, sample ? statuses::unknownValue : statuses::wrongInterface);
    return nullptr;
}

}

namespace nKVEXS200
{

tScalerPtr tInputDataSpecification::createScaler(const iScalerContext& context, tStatus2& status) const
{
    switch (format)
    {
    case rawSampleFormat::unsigned16: return sampleReader<uint16_t>(context, streamID, byteOffset, status);
    case rawSampleFormat::signed16: return sampleReader<int16_t>(context, streamID, byteOffset, status);
    case rawSampleFormat::unsigned32: return sampleReader<uint32_t>(context, streamID, byteOffset, status);
    case rawSampleFormat::signed32: return sampleReader<int32_t>(context, streamID, byteOffset, status);
    // A double holds whole numbers exactly only up to 2^53, so larger counts are rounded.
    case rawSampleFormat::wide64: return sampleReader<uint64_t>(context, streamID, byteOffset, status);
    default: report(status, statuses::unknownValue); return nullptr;
    }
}

tScalerPtr tInputPolynomialScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    return polynomialOf(scalerOfInput(input, context, status), coefficients, status);
}

tScalerPtr tInputLinearScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    // The offset goes first because polynomialOf expects the lowest power first: slope 2 and
    // offset 1 turn 3 into 7.
    return polynomialOf(scalerOfInput(input, context, status), {offset, slope}, status);
}

tScalerPtr tInputSubtractExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    auto subtract = [a = scalerOfInput(minuend, context, status), b = scalerOfInput(subtrahend, context, status)](
                        const uint8_t* scan) { return a->scale(scan) - b->scale(scan); };
    return scalerOf(std::move(subtract), status);
}

tScalerPtr tInputCounterAddExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    auto add = [a = scalerOfInput(left, context, status), b = scalerOfInput(right, context, status)](
                   const uint8_t* scan) { return a->scale(scan) + b->scale(scan); };
    return scalerOf(std::move(add), status);
}

tScalerPtr tInputDividingExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    auto divide = [a = scalerOfInput(numerator, context, status),
                   b = scalerOfInput(denominator, context, status)](const uint8_t* scan) {
        const double dividend = a->scale(scan), divisor = b->scale(scan);
        // The test keeps infinity and NaN from a zero divisor out of the channel's values.
        return divisor == 0 ? 0 : dividend / divisor;
    };
    return scalerOf(std::move(divide), status);
}

tScalerPtr tInputPowerScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    return polynomialOf(halfReader(input, 1, context, status), voltageCoefficients, status);
}

tScalerPtr tInputPowerScaleExpression::createCurrentScaler(const iScalerContext& context, tStatus2& status) const
{
    return polynomialOf(halfReader(input, 0, context, status), currentCoefficients, status);
}

tScalerPtr tInputPowerScaleExpression::createCodeScaler(bool ofCurrent, const iScalerContext& context,
                                                        tStatus2& status) const
{
    // No polynomial is applied, so the code comes out as read, merely converted to double.
    return halfReader(input, ofCurrent ? 0 : 1, context, status);
}

}

tScalerPtr nKVSCL100::tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(double completionResistance,
                                                                                  tScalerPtr gageResistance,
                                                                                  tStatus2& status)
{
    if (!gageResistance) report(status, statuses::missingObject);
    auto complete = [completionResistance, gage = std::move(gageResistance)](const uint8_t* scan) {
        // With a completion of 350, a gage of 350 gives 0 and one of 1050 gives 350 / 1400 - 0.5 =
        // -0.25. A negative resistance gives 0.5.
        return quarterBridgeRatio(completionResistance, gage->scale(scan));
    };
    return scalerOf(std::move(complete), status);
}

tScalerPtr nKVSCL100::tScalerFactory::createCounterStatusScaler(uint32_t bits, tScalerPtr word, tStatus2& status)
{
    if (!word) report(status, statuses::missingObject);
    auto test = [bits, word = std::move(word)](const uint8_t* scan) {
        // A double carries a 32-bit word exactly, so its bits survive the way back. The word must
        // lie between 0 and 2^32 - 1, as converting any other value is undefined. For bits 6, a
        // word of 4 gives 1 and a word of 8 gives 0.
        return (static_cast<uint32_t>(word->scale(scan)) & bits) != 0 ? 1.0 : 0.0;
    };
    return scalerOf(std::move(test), status);
}

tScalerPtr nKVSCL100::tScalerFactory::createInputMaskingScaler(int32_t mask, tScalerPtr value, tScalerPtr flag,
                                                               tStatus2& status)
{
    if (!value || !flag) report(status, statuses::missingObject);
    auto choose = [mask, value = std::move(value), flag = std::move(flag)](const uint8_t* scan) {
        const double measured = value->scale(scan);
        // The mask replaces the value as a number and isn't combined with its bits: mask -1 and
        // value 7.5 give -1 while the flag is set, else 7.5.
        return flag->scale(scan) != 0 ? mask : measured;
    };
    return scalerOf(std::move(choose), status);
}
