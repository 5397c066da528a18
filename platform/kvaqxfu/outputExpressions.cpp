/*
 * Turns output expressions into scalers that carry a channel's value to its raw sample in a scan.
 * Each step owns the scaler of the next one, changes or checks the value and passes it on, until
 * the sample writer stores the code. One status serves to build the chain, and another comes with
 * each value to be scaled; an error in either stops the steps that follow.
 */
#include "kvaqxfu/outputExpressions.h"

#include "kvdiagu/tReport.h"

#include <cmath>
#include <cstring>

using nKVSCL100::iScalerContext;

namespace nKVEXS200
{
namespace
{

// A scaler that is one function. Each of the steps below makes such a function of its numbers and of the scaler behind
// it.
template <class Function> class tScaler final : public nKVSCL100::iOutputScaler
{
public:
    explicit tScaler(Function function) : _function(std::move(function)) {}
    void scale(double value, uint8_t* scan, tStatus2& status) override
    {
        // A step may report an error and still call the next one, because this check keeps the
        // rest of the chain from writing anything.
        if (!status.isError()) _function(value, scan, status);
    }

private:
    Function _function;
};

template <class Function> tOutputScalerPtr scalerOf(Function function, tStatus2& status)
{
    // A function built around a missing next step is dropped here, before it can be called.
    if (status.isError()) return nullptr;
    return takeNew(new tScaler<Function>(std::move(function)), status);
}

tOutputScalerPtr scalerOfNext(const iOutputExpression* next, const iScalerContext& context, tStatus2& status)
{
    if (!next) report(status, statuses::missingObject);
    return status.isError() ? nullptr : next->createScaler(context, status);
}

double keepTo(const tOutputLimits& limits, double value)
{
    // NaN passes through unchanged, since every comparison with it is false, and so reaches the
    // sample writer.
    return std::min(std::max(value, limits.low), limits.high);
}

// Writes the nearest code that the type has to its place in the scan.
template <class Sample>
tOutputScalerPtr sampleWriter(const tOutputDataSpecification& where, const iScalerContext& context, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const size_t place = context.locate(where.streamID, where.byteOffset, sizeof(Sample), status);
    const auto write = [place](double code, uint8_t* scan, tStatus2& outcome) {
        using tCodes = std::numeric_limits<Sample>;
        // Keeping to the range doesn't stop NaN, and converting it to an integer is undefined. The
        // scan keeps its former bytes in this case.
        if (std::isnan(code))
        {
            report(outcome, statuses::valueOutOfRange).item(reportItem::requestedValue, code);
            return;
        }
        // The value is limited before the conversion, which would be undefined beyond the type's
        // range. For uint16_t, 70000 becomes 65535 and -3 becomes 0; halves round away from zero,
        // so 2.5 becomes 3.
        const auto sample = static_cast<Sample>(std::round(keepTo({tCodes::min(), tCodes::max()}, code)));
        std::memcpy(scan + place, &sample, sizeof sample);
    };
    return scalerOf(write, status);
}

}

tOutputScalerPtr tOutputDataSpecification::createScaler(const iScalerContext& context, tStatus2& status) const
{
    switch (format)
    {
    case rawSampleFormat::unsigned16: return sampleWriter<uint16_t>(*this, context, status);
    case rawSampleFormat::signed16: return sampleWriter<int16_t>(*this, context, status);
    case rawSampleFormat::unsigned32: return sampleWriter<uint32_t>(*this, context, status);
    case rawSampleFormat::signed32: return sampleWriter<int32_t>(*this, context, status);
    default: report(status, statuses::unknownValue); return nullptr;
    }
}

tOutputScalerPtr tOutputLinearScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    // The scaler keeps a copy of the expression's numbers, so later changes to the expression
    // don't reach it.
    auto scale = [next = scalerOfNext(output, context, status), line = *this](double value, uint8_t* scan,
                                                                              tStatus2& outcome) {
        // With slope 2, offset 1 and a high result of 10, the value 3 gives 7, while 6 gives 13
        // and is held at 10.
        next->scale(keepTo(line.results, line.slope * value + line.offset), scan, outcome);
    };
    return scalerOf(std::move(scale), status);
}

tOutputScalerPtr tOutputLimitVerifyingExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    auto verify = [next = scalerOfNext(output, context, status), allowed = limits,
                   reached = coercedLimits](double value, uint8_t* scan, tStatus2& outcome) {
        // Written as a negation so that NaN, which fails both comparisons, is refused too.
        if (!(value >= allowed.low && value <= allowed.high))
            report(outcome, statuses::valueOutOfRange)
                .item(reportItem::requestedValue, value)
                .item(reportItem::maximum, allowed.high)
                .item(reportItem::minimum, allowed.low);
        // If 10 is allowed but only 9.99 is reached, 10 is accepted and goes on as 9.99.
        next->scale(keepTo(reached, value), scan, outcome);
    };
    return scalerOf(std::move(verify), status);
}

}
