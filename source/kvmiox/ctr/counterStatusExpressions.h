// What a user reads from a counter that has timed out: a number of their own choice in place of the value. A module
// tells in a hidden status channel, the companion of its counters, which of them have timed out.
#pragma once

#include "kvaqxfu/inputExpressions.h"
#include "numbers/others.h"

namespace nKVMEX100
{

// Reads a sample of the status channel, and gives 1 when the counter has timed out, else 0.
struct tCounterStatusScaleExpression final : nKVEXS200::iInputExpression
{
    nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    uint32_t counter = 0;
    const nKVEXS200::tInputDataSpecification* statusSample = nullptr;
};

// Gives the counter's value, or the user's number while the counter has timed out.
struct tInputMaskingScaleExpression final : nKVEXS200::iInputExpression
{
    nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    int32_t mask = 0;
    const iInputExpression* value = nullptr;
    tCounterStatusScaleExpression timedOut;
};

// Answers how to read one of the two 32-bit words of a counter's sample.
nKVEXS200::tInputDataSpecification wordOf(const nKVEXS200::tInputDataSpecification& sample, uint32_t word,
                                          uint32_t format = rawSampleFormat::unsigned32);

}
