// Tables of tasks that differ in a few settings.
#pragma once

#include "fixtures/tasks.h"
#include "sim/routing.h"

struct tTimingSetting
{
    uint32_t id;
    nKVVLU100::iValue value;
    const char16_t* module = nullptr; // for an attribute of that module's timing
};

using tTimingSettings = std::vector<tTimingSetting>;

inline tTestTask& apply(tTestTask& task, const tTimingSettings& settings)
{
    for (const auto& [id, value, module] : settings)
        module ? task.set(onTiming(module), id, value) : task.set(id, value);
    return task;
}

inline nKVVLU100::iValue terminalList(const char16_t* terminal)
{
    return tVector<tCaseInsensitiveWString>{terminal};
}

struct tTimingRefusal
{
    tTimingSettings settings;
    int32_t code;
    std::string description{};
};

// Each case is a task of 100 samples at the rate, with its settings on top. Its description starts as told.
inline void expectRefusals(const char16_t* channels, double rate, const std::vector<tTimingRefusal>& cases)
{
    for (const tTimingRefusal& refusal : cases)
    {
        SCOPED_TRACE("case " + std::to_string(&refusal - cases.data()));
        tTestTask task(channels);
        const tStatus2 status = apply(task.clock(rate, 100), refusal.settings).verify().takeStatus();
        EXPECT_EQ(status.code(), refusal.code);
        EXPECT_EQ(descriptionText(status).substr(0, refusal.description.size()), refusal.description);
    }
}

// Such as "/rack1/PFI0 -> /rack1/SyncPulse0", with any polarity.
inline testing::AssertionResult isConnected(const std::string& connection)
{
    const std::vector<std::string> all = nSimulation::connections();
    for (const std::string& made : all)
        if (made == connection || made.starts_with(connection + " ")) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "there are only " << testing::PrintToString(all);
}
