#include "channelCases.h"
#include "kvaqxfu/iBridgeNullCalibration.h"
#include "kvmiox/tChannelExpert.h"

using namespace channelCases;
using namespace nKVMEX100;
using nKVCLB100::iBridgeNullCalibration;

namespace
{

// The framework's link that keeps a bridge's initial voltage.
struct tSensorLink final : tChannelExpert
{
    iAttribute* queryChannelAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2& status) override
    {
        return id == initialBridgeVoltage ? &initial : _parent->queryChannelAttributePtr(id, status);
    }
    void exportChannelAttributes(iObjectWriter&, tStatus2&) override {}
    tObject* _queryOwnInterface(const tClass&, tStatus2&) override { return nullptr; }

    tDoubleAttribute initial{initialBridgeVoltage};
};

double measuredVolts;

struct tPlainNull final : iBridgeNullCalibration
{
    static inline tClassKey<tPlainNull> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iBridgeNullCalibration>(this, key); }

    void performBridgeNull(tObject& task, std::span<const tCaseInsensitiveWString> names, tStatus2& status) override
    {
        for (const auto& name : names)
            setByExpert<double>(*castTo<nKVEXL200::iChannelTaskFacade>(&task)->getChannelExpert(name, status),
                                initialBridgeVoltage, measuredVolts, status);
    }
};

}

TEST(SoftwareQuarterBridge, nullingTurnsTheGagesResistanceIntoTheBridgesVoltage)
{
    const tRegistration<tPlainNull> plain{"nKVCLB100::tSoftwareBridgeNullCalibration"};
    constexpr double quarter = values::bridgeConfiguration::quarterBridge;
    const struct
    {
        tSettings settings;
        double measured, expected;
        int32_t code = 0;
    } cases[] = {
        {{{bridgeConfiguration, quarter}}, 2.5 * 150, 2.5 * 0.2},
        {{{bridgeConfiguration, quarter}, {excitationValueForScaling, 2}}, 2 * 150, 2 * 0.2},
        {{{bridgeConfiguration, quarter}}, -1, 1.25},
        {{{bridgeConfiguration, values::bridgeConfiguration::halfBridge}}, 0.01, 0.01},
        {{{bridgeConfiguration, quarter}, {excitationValue, 0}}, 7, 7, -201182},
    };
    for (const auto& [settings, measured, expected, code] : cases)
    {
        tTestBench bench{"kMOD-Q159"};
        tTestTask task(u"mod1/ai0", {.usage = usageTypeAI::strainGage});
        apply(task.set(excitationValue, 2.5), settings);
        auto& channel = *task.task.channels()[0];
        tSensorLink link;
        link.initialize(channel.name, task.task, channel.expert, task.status);
        channel.expert = &link;

        measuredVolts = measured;
        newInstanceOf<iBridgeNullCalibration>("nKVMEX100::tSoftwareQuarterBridgeCompletionBridgeNullCalibration",
                                              task.status)
            ->performBridgeNull(task.task, {&channel.name, 1}, task.status);
        EXPECT_EQ(task.takeCode(), code);
        EXPECT_NEAR(link.initial.currentValue, expected, 1e-12);
        channel.expert = link.getParent();
    }
}
