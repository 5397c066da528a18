// What the tests of a module's analog-input channel share.
#pragma once

#include "fixtures/taskSettings.h"
#include "kvmior/records/analogInputRecords.h"

namespace channelCases
{

using namespace attributes;
namespace coupling = values::coupling;
namespace usageTypeAI = values::usageTypeAI;

using tFrontEndChannel = nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel;

// Usage types without a name.
inline constexpr int32_t rtd = 10301, excitedVoltage = 10323, soundPressure = 10354;

// Looks at the first scanning record alone, so a task with further records shows nothing of them
// here.
inline const nKVMRX100::tAIScanningFrontEndSettings::tFrontEndConfiguration& frontEndOf(const tTestTask& task)
{
    return task.records<nKVMRX100::tAIScanningFrontEndSettings>().at(0)->frontEnd;
}

// Code 0 with an empty explanation serves as the expectation of success, which lets one table mix
// accepted and refused cases. The status is not cleared.
inline void expectRefusal(const tStatus2& status, int32_t code, const std::string& explanation)
{
    EXPECT_EQ(status.code(), code) << descriptionText(status);
    EXPECT_TRUE(mentions(status, explanation));
}

}
