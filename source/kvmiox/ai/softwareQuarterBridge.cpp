#include "kvmiox/ai/softwareQuarterBridge.h"

#include "kvaqxfu/iBridgeNullCalibration.h"
#include "kvaqxfu/iChannelExpert.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVCLB100::iBridgeNullCalibration;
using nKVEXL200::iChannelExpert;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tSoftwareQuarterBridgeCompletionBridgeNullCalibration";

double excitationOf(iChannelExpert& channel, tStatus2& status)
{
    const bool isInternal =
        valueOfAttribute<int32_t>(channel, attributes::excitationSource, status) == values::excitationSource::internal;
    tDoubleAttribute* measured = typedAttribute<double>(channel, attributes::excitationValueForScaling, status);
    if (isInternal && measured && measured->state != attributeState::installedDefault)
        return measured->getValue(status);
    return valueOfAttribute<double>(channel, attributes::excitationValue, status);
}

// The framework's null takes the front end's reading for a ratio, and here it is the resistance of the gage.
void completeInitialVoltage(iChannelExpert& channel, tStatus2& status)
{
    if (valueOfAttribute<int32_t>(channel, attributes::bridgeConfiguration, status) !=
        values::bridgeConfiguration::quarterBridge)
        return;
    tDoubleAttribute* initial = typedAttribute<double>(channel, attributes::initialBridgeVoltage, status);
    const double excitation = excitationOf(channel, status);
    const auto completion = valueOfAttribute<double>(channel, attributes::quarterBridgeResistance, status);
    if (excitation == 0) report(status, statuses::zeroExcitation, sourceFile, 153);
    if (status.isError()) return;

    const double gage = initial->getValue(status) / excitation;
    if (gage >= 0 && completion + gage == 0) report(status, statuses::internalFault);
    initial->set(attributeState::setByUser, nKVSCL100::quarterBridgeRatio(completion, gage) * excitation, status);
}

class tSoftwareQuarterBridgeCompletionBridgeNullCalibration final : public iBridgeNullCalibration
{
public:
    static inline tClassKey<tSoftwareQuarterBridgeCompletionBridgeNullCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iBridgeNullCalibration>(this, key); }

    void performBridgeNull(tObject& task, std::span<const tCaseInsensitiveWString> names, tStatus2& status) override
    {
        const auto plain = newInstanceOf<iBridgeNullCalibration>("nKVCLB100::tSoftwareBridgeNullCalibration", status);
        if (plain) plain->performBridgeNull(task, names, status);

        auto* channels = castTo<nKVEXL200::iChannelTaskFacade>(&task, status);
        for (const tCaseInsensitiveWString& name : names)
        {
            if (status.isError()) return;
            if (iChannelExpert* channel = channels->getChannelExpert(name, status))
                completeInitialVoltage(*channel, status);
            else
                report(status, statuses::channelNotInTask).item(reportItem::channelName, name);
        }
    }
};

const tRegistration<tSoftwareQuarterBridgeCompletionBridgeNullCalibration> registration{
    "nKVMEX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration"};

}

nKVEXS200::tScalerPtr tSoftwareQuarterBridgeCompletionScaleExpression::createScaler(
    const nKVSCL100::iScalerContext& context, tStatus2& status) const
{
    return nKVSCL100::tScalerFactory::createSoftwareQuarterBridgeCompletionScaler(
        completionResistance, input ? input->createScaler(context, status) : nullptr, status);
}

}
