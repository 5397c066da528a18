// A module tells in its status channel which counters have timed out. The user then reads a number of their own choice.
#pragma once

#include "kvaqxfu/inputExpressions.h"
#include "numbers/others.h"

namespace nKVMEX100
{

struct tCounterStatusScaleExpression final : nKVEXS200::iInputExpression
{
    nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    uint32_t counter = 0;
    const nKVEXS200::tInputDataSpecification* statusSample = nullptr;
};

struct tInputMaskingScaleExpression final : nKVEXS200::iInputExpression
{
    nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    int32_t mask = 0;
    const iInputExpression* value = nullptr;
    tCounterStatusScaleExpression timedOut;
};

// One of the two 32-bit words of a counter's sample.
nKVEXS200::tInputDataSpecification wordOf(const nKVEXS200::tInputDataSpecification& sample, uint32_t word,
                                          uint32_t format = rawSampleFormat::unsigned32);

}
