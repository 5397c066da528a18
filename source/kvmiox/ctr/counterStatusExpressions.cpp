/*
 * Builds the scalers that put a user's number in place of a timed-out counter's value, narrowing
 * the status sample to the one word that holds the counter's bit.
 */
#include "kvmiox/ctr/counterStatusExpressions.h"

#include "kvdiagu/tReport.h"

using namespace nKVEXS200;
using namespace nKVSCL100;

namespace nKVMEX100
{

tInputDataSpecification wordOf(const tInputDataSpecification& sample, uint32_t word, uint32_t format)
{
    tInputDataSpecification part = sample;
    part.byteOffset += word * uint32_t{sizeof(uint32_t)};
    part.format = format;
    return part;
}

// The status is a number of 64 bits, of which each counter has seven. The module sends its high word first.
tScalerPtr tCounterStatusScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    if (!statusSample) report(status, statuses::missingObject);
    if (status.isError()) return nullptr;
    // Adding 32 swaps the halves, so bit / 32 is the word's place in the sample: counter 0 has bit
    // 12 and gives 44, word 1; counter 3 has bit 33 and gives 1, word 0.
    const uint32_t bit = (12 + 7 * counter + 32) % 64;
    return tScalerFactory::createCounterStatusScaler(
        1u << bit % 32, wordOf(*statusSample, bit / 32).createScaler(context, status), status);
}

tScalerPtr tInputMaskingScaleExpression::createScaler(const iScalerContext& context, tStatus2& status) const
{
    if (!value) report(status, statuses::missingObject);
    tScalerPtr flag = timedOut.createScaler(context, status);
    if (status.isError()) return nullptr;
    return tScalerFactory::createInputMaskingScaler(mask, value->createScaler(context, status), std::move(flag),
                                                    status);
}

}
