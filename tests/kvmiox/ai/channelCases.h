// What the tests of a module's analog-input channel share.
#pragma once

#include "fixtures/tasks.h"
#include "kvmior/records/analogInputRecords.h"

namespace channelCases
{

using namespace attributes;
namespace coupling = values::coupling;
namespace usageTypeAI = values::usageTypeAI;

using tFrontEndChannel = nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel;

// Usage types without a name.
inline constexpr int32_t rtd = 10301, excitedVoltage = 10323, soundPressure = 10354;

struct tSetting
{
    uint32_t id;
    double value;
    const char16_t* channels = u""; // all
};
using tSettings = std::vector<tSetting>;

inline tTestTask& apply(tTestTask& task, const tSettings& settings)
{
    for (const auto& [id, value, channels] : settings) task.set(onChannels(channels), id, value);
    return task;
}

inline const nKVMRX100::tAIScanningFrontEndSettings::tFrontEndConfiguration& frontEndOf(const tTestTask& task)
{
    return task.records<nKVMRX100::tAIScanningFrontEndSettings>().at(0)->frontEnd;
}

inline void expectRefusal(const tStatus2& status, int32_t code, const std::string& explanation)
{
    EXPECT_EQ(status.code(), code) << descriptionText(status);
    EXPECT_TRUE(mentions(status, explanation));
}

}
