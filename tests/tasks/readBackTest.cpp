// What a task reads back can be set on a new one like it, and changes nothing for the hardware.
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/everyProduct.h"
#include "fixtures/taskComparison.h"

using namespace nKVMRX100;
using nKVEXL200::tAttributeScope;

namespace
{

struct tUse
{
    std::string channel;
    nKVEXL200::tChannelOptions options;
    bool isClocked;
};

std::vector<tUse> usesOf(const tProductDescriptor& product)
{
    std::vector<tUse> uses;
    for (const bool isClocked : {false, true})
    {
        if (product.aiCaps.module) uses.push_back({"ai0", {}, isClocked});
        if (product.aoCaps.module) uses.push_back({"ao0", {}, isClocked});
        if (product.dioCaps.module)
            for (const auto& options : {lineInputs, lineOutputs}) uses.push_back({"port0", options, isClocked});
        else if (product.counterCaps.module)
            uses.push_back({"ctr0", {.type = values::channelType::counterInput}, isClocked});
    }
    return uses;
}

void prepare(tTestTask& task, const tUse& use)
{
    task.add(wide("mod1/" + use.channel), use.options);
    if (use.isClocked) task.clock(1000, 100);
}

// Setting these says more than their value: the module's rate limit no longer counts, its mode no longer follows the
// rate, the pulse comes from a terminal, the user looks after the sync domain, or another task's rate counts.
constexpr uint32_t meaningful[] = {attributes::aiChannelOffset, attributes::adcTimingMode, attributes::syncPulseSource,
                                   attributes::syncDomainStarted, attributes::multiTaskSampleClockRate};

// Each on a new task. What is refused can't be set: it is read-only, the task has no use for it, or it goes only with
// something else.
void setAllThatItReads(tTestTask& before, const tUse& use)
{
    size_t accepted = 0;
    for (const tAttributeScope& scope : {onChannels(), onTiming(), onDevice()})
        for (const uint32_t id : attributeIDs())
        {
            tStatus2 reading;
            const nKVVLU100::iValue value = before.task.getAttribute(scope, id, reading);
            if (reading.isError() || std::ranges::count(meaningful, id) != 0) continue;
            tTestTask after;
            prepare(after, use);
            if (after.set(scope, id, value).verify().takeStatus().isError()) continue;
            ++accepted;
            EXPECT_EQ(differenceOfRecords(before.task, after.task), "") << "by attribute " << id;
        }
    EXPECT_GT(accepted, 20u);
}

using ReadBack = testing::TestWithParam<std::string>;

}

TEST_P(ReadBack, canBeSetAgainAndChangesNothing)
{
    for (const char* chassis : {usb, timeKeeping, controller})
    {
        tTestBench bench{chassis, GetParam()};
        for (const tUse& use : usesOf(*productOf(bench.device("mod1"))))
        {
            SCOPED_TRACE(use.channel + (use.isClocked ? " clocked on " : " on ") + chassis);
            tTestTask before;
            prepare(before, use);
            if (!before.verify().takeStatus().isError()) setAllThatItReads(before, use);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, ReadBack, testing::ValuesIn(productsThat([](const tProductDescriptor& product) {
                             return product.moduleCaps && (product.aiCaps.module || product.aoCaps.module ||
                                                           product.counterCaps.module || product.dioCaps.module);
                         })),
                         asTestName);
