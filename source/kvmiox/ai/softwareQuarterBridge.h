// Some modules measure only the resistance of a quarter bridge's gage. This expression calculates what the whole bridge
// would put out for each volt of excitation. The module's channel expert puts it behind that of the resistance.
#pragma once

#include "kvaqxfu/inputExpressions.h"

namespace nKVMEX100
{

struct tSoftwareQuarterBridgeCompletionScaleExpression final : nKVEXS200::iInputExpression
{
    nKVEXS200::tScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iInputExpression* towardsSample() const override { return input; }

    const iInputExpression* input = nullptr;
    double completionResistance = 0;
};

}
