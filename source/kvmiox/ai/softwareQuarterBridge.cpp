#include "kvmiox/ai/softwareQuarterBridge.h"

#include "kvaqxfu/iBridgeNullCalibration.h"
#include "kvaqxfu/tTask.h"
#include "kvmiox/attributeAccess.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVCLB100::iBridgeNullCalibration;
using nKVEXL200::iChannelExpert;
using nKVEXL200::tTask;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\ai\\tSoftwareQuarterBridgeCompletionBridgeNullCalibration";

// Answers the volts that feed the bridge. If the user has measured them, that value is better than the nominal one.
double excitationOf(iChannelExpert& channel, tStatus2& status)
{
    const bool isInternal =
        valueOfAttribute<int32_t>(channel, attributes::excitationSource, status) == values::excitationSource::internal;
    tDoubleAttribute* measured = typedAttribute<double>(channel, attributes::excitationValueForScaling, status);
    if (isInternal && measured && isSet(*measured)) return measured->getValue(status);
    return valueOfAttribute<double>(channel, attributes::excitationValue, status);
}

// Corrects the initial voltage that the framework has stored. It took the reading of the front end for the ratio of a
// bridge, and multiplied it by the excitation. But here that reading is the resistance of the gage.
void completeInitialVoltage(tTask& task, const tCaseInsensitiveWString& name, tStatus2& status)
{
    iChannelExpert* channel = task.getChannelExpert(name, status);
    if (!channel) report(status, statuses::channelNotInTask).item(reportItem::channelName, name);
    if (!channel || valueOfAttribute<int32_t>(*channel, attributes::bridgeConfiguration, status) !=
                        values::bridgeConfiguration::quarterBridge)
        return;
    const nKVEXL200::tAttributeScope scope = nKVEXL200::onChannels(name);
    const auto measured = task.getAttribute(scope, attributes::initialBridgeVoltage, status).convertTo<double>(status);
    const double excitation = excitationOf(*channel, status);
    const auto completion = valueOfAttribute<double>(*channel, attributes::quarterBridgeResistance, status);
    if (excitation == 0) report(status, statuses::zeroExcitation, sourceFile, 153);
    if (status.isError()) return;

    const double gage = measured / excitation;
    if (gage >= 0 && completion + gage == 0) report(status, statuses::internalFault);
    if (status.isError()) return;
    const double volts = nKVSCL100::quarterBridgeRatio(completion, gage) * excitation;
    task.setAttribute(scope, attributes::initialBridgeVoltage, volts, status);
}

// Nulls bridges for the user: the voltage of a bridge at rest is measured, and later readings leave it out.
class tSoftwareQuarterBridgeCompletionBridgeNullCalibration final : public iBridgeNullCalibration
{
public:
    static inline tClassKey<tSoftwareQuarterBridgeCompletionBridgeNullCalibration> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iBridgeNullCalibration>(this, key); }

    void performBridgeNull(tObject& task, std::span<const tCaseInsensitiveWString> names, tStatus2& status) override
    {
        const auto plain = newInstanceOf<iBridgeNullCalibration>("nKVCLB100::tSoftwareBridgeNullCalibration", status);
        if (plain) plain->performBridgeNull(task, names, status);

        tTask* user = castTo<tTask>(&task, status);
        for (size_t i = 0; i < names.size() && !status.isError(); ++i) completeInitialVoltage(*user, names[i], status);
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
