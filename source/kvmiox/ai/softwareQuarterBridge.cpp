#include "kvmiox/ai/softwareQuarterBridge.h"

#include "kvdiagu/tReport.h"

namespace nKVMEX100
{

nKVEXS200::tScalerPtr tSoftwareQuarterBridgeCompletionScaleExpression::createScaler(
    const nKVSCL100::iScalerContext& context, tStatus2& status) const
{
    return nKVSCL100::tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(
        completionResistance, input ? input->createScaler(context, status) : nullptr, status);
}

}
